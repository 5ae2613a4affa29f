#include "pageforms.h"

#include <QLabel>
#include <QPainter>

TFrmInserePagina::TFrmInserePagina(const QStringList &kinds, int &kind, bool &isBefore, QWidget *owner)
    : Form(kinds.isEmpty() ? QStringLiteral("Inserir Documento") : QStringLiteral("Inserir Página"), owner)
{
    if (owner) {
        setWindowFlags(Qt::SubWindow);
        setAutoFillBackground(true);
        QLabel *const title = note(windowTitle());
        QFont bold = title->font();
        bold.setBold(true);
        title->setFont(bold);
    }
    if (!kinds.isEmpty())
        choice("vtpagina", "&Página:", kinds, kind)->setFocus();
    radio("vtlugar", "Posição", {"&Depois da página atual", "&Antes da página atual"},
          {[&isBefore] { return int(isBefore); }, [&isBefore](int place) { isBefore = place == 1; }});
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

void TFrmInserePagina::block(bool isBlocked)
{
    for (QWidget *beside : parentWidget()->findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        if (beside != this && !beside->isWindow())
            beside->setEnabled(!isBlocked);
}

void TFrmInserePagina::showEvent(QShowEvent *event)
{
    if (!isWindow()) {
        adjustSize();
        centre();
        parentWidget()->installEventFilter(this);
        raise();
        (focusWidget() ? focusWidget() : this)->setFocus();
        block(true);
    }
    Form::showEvent(event);
}

void TFrmInserePagina::centre()
{
    move(parentWidget()->rect().center() - rect().center());
}

bool TFrmInserePagina::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == parent() && event->type() == QEvent::Resize)
        centre();
    return Form::eventFilter(watched, event);
}

void TFrmInserePagina::hideEvent(QHideEvent *event)
{
    if (!isWindow())
        block(false);
    Form::hideEvent(event);
}

void TFrmInserePagina::paintEvent(QPaintEvent *event)
{
    Form::paintEvent(event);
    if (isWindow())
        return;
    QPainter frame(this);
    frame.setPen(palette().color(QPalette::Dark));
    frame.drawRect(rect().adjusted(0, 0, -1, -1));
}

TFrmLocalizaPagina::TFrmLocalizaPagina(int &page, int pages, QWidget *owner) : Form("Localiza Página", owner)
{
    auto *number = Form::number("SpinEdit1", "&Página:", page, 1, pages);
    number->setFocus();
    number->selectAll();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}
