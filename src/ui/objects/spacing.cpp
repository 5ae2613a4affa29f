#include "objects/spacing.h"

#include <QLabel>

TFrmespacejamento::TFrmespacejamento(PageEditor &editor, const FieldSpacing &spacing, const QList<int> &fields,
                                     QWidget *owner)
    : Form("Espacejamento entre os Campos", owner), editor(editor), spacing(spacing), fields(fields),
      arranges(fields.isEmpty()), together(editor)
{
    setWindowFlag(Qt::Tool); // above the designer, which stays in use
    setAttribute(Qt::WA_DeleteOnClose);
    FieldSpacing &now = this->spacing;
    radio("RadioGroup1", "Tipo de Espacejamento ", {"Vertical", "Horizontal", "Âncora"}, now.kind, 3);
    const auto chosen = [&now]() -> int & {
        return now.kind == FieldSpacing::Horizontal ? now.horizontal : now.vertical;
    };
    distance = number("VTFIELDSIZE", "Espacejamento Horizontal",
                      {[chosen] { return chosen(); }, [chosen](int dots) { chosen() = dots; }}, 1, 9999);
    const PageGeometry &x = editor.page().x;
    left = number("NumEdit1", "Left",
                  {[this, &now] { return atAnchors() ? this->editor.settings.AnchorList[0] : now.start.x(); },
                   [&now](int dots) { now.start.setX(dots); }},
                  x.leftMargin, x.width);
    QSpinBox *top =
        number("NumEdit2", "Top", {[&now] { return now.start.y(); }, [&now](int dots) { now.start.setY(dots); }},
               x.topMargin, x.height);
    for (QSpinBox *box : {distance, left, top}) // objects don't jump with each digit
        box->setKeyboardTracking(false);

    fontHeight = action("SpeedButton1", "Altura da &Fonte", [&now]() -> Result<> {
        now.vertical = now.fontHeight;
        return {};
    });
    fontHeight->setToolTip("Vertical Font Size");
    anchors = action("SpeedButton2", "Âncoras &±", [this]() -> Result<> {
        TFrmAncoras(
            this->editor, [this] { return apply(); }, this)
            .exec();
        return {};
    });
    anchors->setToolTip("Ajustar posição das Âncoras");
    confirm("BtnConfirma", "OK", [this] { return arranges ? apply() : Result<>(); }); // also when nothing was changed
    onChange([this] { return apply(); });
}

Result<> TFrmespacejamento::apply()
{
    return ApplySpacing(editor, spacing, arranges ? UndoJournal::Moved : 0);
}

bool TFrmespacejamento::atAnchors() const
{
    return spacing.kind == FieldSpacing::AtAnchors && !editor.settings.AnchorList.isEmpty();
}

void TFrmespacejamento::refresh()
{
    captionOf(distance)->setText(spacing.kind == FieldSpacing::Horizontal ? QStringLiteral("Espacejamento Horizontal")
                                                                          : QStringLiteral("Espacejamento Vertical"));
    left->setEnabled(!atAnchors());
    fontHeight->setVisible(spacing.kind != FieldSpacing::Horizontal);
    anchors->setVisible(spacing.kind == FieldSpacing::AtAnchors);
    anchors->setEnabled(atAnchors());
}

void TFrmespacejamento::showEvent(QShowEvent *event)
{
    Form::showEvent(event);
    if (!fields.isEmpty())
        attempt([this] { return PlaceFields(editor, spacing, std::exchange(fields, {})); });
}

void TFrmespacejamento::done(int result)
{
    together.reset();
    attempt([this] { return rememberSpacing(editor, spacing); });
    Form::done(result);
}

TFrmAncoras::TFrmAncoras(PageEditor &editor, const Handler &follow, QWidget *owner)
    : Form("Âncoras", owner), editor(editor)
{
    constexpr int Rows = 10;
    beginColumns();
    for (int i = 0; i < editor.settings.AnchorList.size(); ++i) {
        if (i > 0 && i % Rows == 0)
            nextColumn();
        QSpinBox *box = number(QStringLiteral("ED%1").arg(i + 1), QString::number(i + 1),
                               {[&editor, i] { return shownAnchor(editor, i); },
                                [this, i](int to) {
                                    moved = {i, to};
                                }},
                               0, 9999);
        box->setSingleStep(6);
        box->findChild<QLineEdit *>()->setReadOnly(true); // the arrows keep them in step
        boxes += box;
    }
    endColumns();
    finish("Button1", "OK");
    helpTopic("janela");
    findChild<QPushButton *>("Button1")->setDefault(true);
    onChange([this, &editor, follow]() -> Result<> {
        if (auto done = moveAnchor(editor, moved.first, moved.second); !done)
            return done;
        changed(); // the neighbours have other limits now
        return follow();
    });
}

void TFrmAncoras::refresh()
{
    for (int i = 0; i < boxes.size(); ++i) {
        const auto [lowest, highest] = anchorLimits(editor, i);
        boxes[i]->setRange(lowest, highest);
    }
}
