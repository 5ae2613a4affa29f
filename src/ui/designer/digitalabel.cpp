#include "designer/digitalabel.h"

#include "controls/linebox.h"
#include "controls/textrule.h"
#include "window/pagecanvas.h"

#include <QStatusBar>
#include <QVBoxLayout>

namespace lvdesign {

TFrmDigitaLabel::TFrmDigitaLabel(QWidget *owner)
    : QDialog(owner, Qt::Tool | Qt::FramelessWindowHint), Edit1(new LineBox(this))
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
    // The window behind hears nothing meanwhile, and the hint in the box goes with the first letter.
    auto *status = page.window()->findChild<QStatusBar *>();
    status->showMessage("Enter confirma o texto, Esc desiste");
    const bool isTaken = box.exec() == QDialog::Accepted;
    status->clearMessage();
    return isTaken ? std::optional(box.Edit1->text()) : std::nullopt;
}

} // namespace lvdesign
