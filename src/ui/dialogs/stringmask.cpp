#include "dialogs/masks.h"

#include <QLabel>
#include <QListWidget>
#include <QTabWidget>

TFrmStringEditMask::TFrmStringEditMask(QString &MaskString, const QString &EditString, QWidget *owner)
    : Form("Máscara de Impressão (String)", owner), mask(MaskString), value(EditString),
      single(StringMaskParts::parse(MaskString)), groups(maskGroups(MaskString))
{
    keepValue(mask);
    beginTab("tabSingle", "Single Field");
    radio("RadioGroup1", "CharCase", {"Normal", "UpperCase", "LowerCase"},
          {[this] { return single.letters == u'U'   ? 1
                           : single.letters == u'L' ? 2
                                                    : 0; },
           [this](int chosen) { single.letters = QStringLiteral("NUL")[chosen]; }},
          3);
    yesNo("RadioGroup2", "SubString", single.cut);
    first = number("SpinEdit1", "Posição &Inicial", single.first, 1, 1024);
    last = number("SpinEdit2", "Posição Fi&nal", single.last, 1, 1024);
    text("MaskString", "EditMask", mask)->setReadOnly(true);
    text("EditString", "Valor do Campo", value, 1024)->setReadOnly(true);
    text("exemplo", "Exemplo:", example, 1024)->setReadOnly(true);
    endTab();

    QWidget *several = beginTab("tabMulti", "Multi Fields");
    beginColumns();
    vtfields = new QListWidget(this);
    field("vtfields", {}, vtfields);
    connect(vtfields, &QListWidget::currentRowChanged, this, [this](int row) {
        if (row >= 0 && std::exchange(current, row) != row)
            changed();
    });
    nextColumn();
    const auto group = [this](auto Tfd::*part, auto fallback) {
        return [this, part, fallback] { return current < groups.size() ? groups[current].*part : fallback; };
    };
    const auto setGroup = [this](auto Tfd::*part) {
        return [this, part](auto now) {
            if (current < groups.size())
                groups[current].*part = now;
        };
    };
    QSpinBox *width = number("vttamanho", "&Tamanho", {group(&Tfd::size, 1), setGroup(&Tfd::size)}, 1, 255);
    const QList<QChar> sides{u'C', u'R', u'L'}; // any other letter is left
    choice("vtalinhamento", "A&linhamanto", {"Center", "Right", "Left"},
           coded<QChar>({group(&Tfd::alignment, QChar(u'L')), setGroup(&Tfd::alignment)}, sides));
    number("vtespaco", "E&spaço", {group(&Tfd::spacing, 1), setGroup(&Tfd::spacing)}, 0, 255);
    beginLine();
    QPushButton *add = button("btnincluir", "Incl&uir", [this]() -> Result<> {
        groups += Tfd();
        current = int(groups.size()) - 1;
        return {};
    });
    connect(add, &QPushButton::clicked, width, [width] {
        width->setFocus();
        width->selectAll();
    });
    button("btnexcluir", "E&xcluir", [this]() -> Result<> {
        if (current < groups.size())
            groups.removeAt(current);
        current = qMax(0, qMin(current, int(groups.size()) - 1));
        return {};
    });
    endLine();
    endColumns();
    endTab();

    if (mask.trimmed().startsWith(u'@'))
        findChild<QTabWidget *>()->setCurrentWidget(several);
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

bool TFrmStringEditMask::isSeveral() const
{
    return findChild<QTabWidget *>()->currentIndex() == 1;
}

void TFrmStringEditMask::refresh()
{
    mask = !isSeveral() ? single.mask() : groups.isEmpty() ? QString() : maskOfGroups(groups);
    example = isSeveral() ? QString() : FormatStringMask(mask, value);
    first->setEnabled(single.cut);
    last->setEnabled(single.cut);
    for (const char *name : {"vttamanho", "vtalinhamento", "vtespaco", "btnexcluir"})
        findChild<QWidget *>(QLatin1String(name))->setEnabled(!groups.isEmpty());
    while (vtfields->count() > groups.size())
        delete vtfields->takeItem(vtfields->count() - 1);
    while (vtfields->count() < groups.size())
        vtfields->addItem(QString());
    for (int i = 0; i < groups.size(); ++i) {
        const Tfd &group = groups[i];
        vtfields->item(i)->setText(
            QStringLiteral("Field %1 = %2,%3,%4").arg(i + 1).arg(group.size).arg(group.alignment).arg(group.spacing));
    }
    vtfields->setCurrentRow(groups.isEmpty() ? -1 : current);
}
