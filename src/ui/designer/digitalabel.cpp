#include "designer/digitalabel.h"

#include "controls/textrule.h"
#include "window/pagecanvas.h"

#include <QLineEdit>
#include <QVBoxLayout>

namespace lvdesign {

TFrmDigitaLabel::TFrmDigitaLabel(QWidget *owner)
    : QDialog(owner, Qt::Dialog | Qt::FramelessWindowHint), Edit1(new QLineEdit(this))
{
    setObjectName("FrmDigitaLabel");
    Edit1->setObjectName("Edit1");
    Edit1->setMaxLength(255);
    Edit1->setValidator(new TextRule(Edit1));
    Edit1->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    Edit1->setPlaceholderText("Texto; Enter confirma, Esc desiste");
    auto *whole = new QVBoxLayout(this);
    whole->setContentsMargins(1, 1, 1, 1);
    whole->addWidget(Edit1);
    connect(Edit1, &QLineEdit::returnPressed, this, &QDialog::accept);
}

std::optional<QString> TFrmDigitaLabel::ask(PageCanvas &page, QPoint at, const QString &text)
{
    TFrmDigitaLabel box(page.window());
    box.Edit1->setText(text);
    box.move(page.mapToGlobal(page.toWidget(QPointF(at)).toPoint()));
    if (box.exec() != QDialog::Accepted)
        return std::nullopt;
    return box.Edit1->text();
}

} // namespace lvdesign
