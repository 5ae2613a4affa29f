#include "dialogs/masks.h"

#include <QLabel>
#include <QListWidget>
#include <QTabWidget>

TFrmStringEditMask::TFrmStringEditMask(QString &MaskString, const QString &EditString, QWidget *owner)
    : Form(QStringLiteral("Máscara de Impressão (String)"), owner), mask(MaskString), value(EditString),
      single(StringMaskParts::parse(MaskString)), groups(maskGroups(MaskString))
{
    keepValue(mask);
    beginTab(QStringLiteral("tabSingle"), QStringLiteral("Single Field"));
    radio(QStringLiteral("RadioGroup1"), QStringLiteral("CharCase"),
          {QStringLiteral("Normal"), QStringLiteral("UpperCase"), QStringLiteral("LowerCase")},
          {[this] { return single.letters == u'U'   ? 1
                           : single.letters == u'L' ? 2
                                                    : 0; },
           [this](int chosen) { single.letters = QStringLiteral("NUL")[chosen]; }},
          3);
    yesNo(QStringLiteral("RadioGroup2"), QStringLiteral("SubString"), single.cut);
    first = number(QStringLiteral("SpinEdit1"), QStringLiteral("Posição &Inicial"), single.first, 1, 1024);
    last = number(QStringLiteral("SpinEdit2"), QStringLiteral("Posição Fi&nal"), single.last, 1, 1024);
    text(QStringLiteral("MaskString"), QStringLiteral("EditMask"), mask)->setReadOnly(true);
    text(QStringLiteral("EditString"), QStringLiteral("Valor do Campo"), value, 1024)->setReadOnly(true);
    text(QStringLiteral("exemplo"), QStringLiteral("Exemplo:"), example, 1024)->setReadOnly(true);
    endTab();

    QWidget *several = beginTab(QStringLiteral("tabMulti"), QStringLiteral("Multi Fields"));
    beginColumns();
    vtfields = new QListWidget(this);
    field(QStringLiteral("vtfields"), {}, vtfields);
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
    QSpinBox *width = number(QStringLiteral("vttamanho"), QStringLiteral("&Tamanho"),
                             {group(&Tfd::size, 1), setGroup(&Tfd::size)}, 1, 255);
    const QList<QChar> sides{u'C', u'R', u'L'}; // any other letter is left
    choice(QStringLiteral("vtalinhamento"), QStringLiteral("A&linhamanto"),
           {QStringLiteral("Center"), QStringLiteral("Right"), QStringLiteral("Left")},
           coded<QChar>({group(&Tfd::alignment, QChar(u'L')), setGroup(&Tfd::alignment)}, sides));
    number(QStringLiteral("vtespaco"), QStringLiteral("E&spaço"), {group(&Tfd::spacing, 1), setGroup(&Tfd::spacing)}, 0,
           255);
    beginLine();
    QPushButton *add = button(QStringLiteral("btnincluir"), QStringLiteral("Incl&uir"), [this]() -> Result<> {
        groups += Tfd();
        current = int(groups.size()) - 1;
        return {};
    });
    connect(add, &QPushButton::clicked, width, [width] {
        width->setFocus();
        width->selectAll();
    });
    button(QStringLiteral("btnexcluir"), QStringLiteral("E&xcluir"), [this]() -> Result<> {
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
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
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
