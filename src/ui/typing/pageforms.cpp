#include "pageforms.h"

#include <QLabel>
#include <QPainter>

EntryQuestion::EntryQuestion(const QString &title, QWidget *owner)
    : Form(title, owner), editor(owner ? owner->focusWidget() : nullptr)
{
    if (!owner)
        return;
    setWindowFlags(Qt::SubWindow);
    setAutoFillBackground(true);
    QLabel *const heading = note(title);
    QFont bold = heading->font();
    bold.setBold(true);
    heading->setFont(bold);
}

void EntryQuestion::ask(const Handler &confirmed)
{
    QWidget *const window = parentWidget();
    setAttribute(Qt::WA_DeleteOnClose);
    connect(this, &QDialog::finished, window, [this, window, confirmed](int answer) {
        block(false);
        if (editor)
            editor->setFocus(Qt::PopupFocusReason); // who cancels types on
        if (answer == Accepted)
            attempt(window, confirmed);
    });
    window->installEventFilter(this);
    block(true);
    show();
    adjustSize();
    centre();
    raise();
    (focusWidget() ? focusWidget() : this)->setFocus();
}

void EntryQuestion::block(bool isBlocked)
{
    for (QWidget *beside : parentWidget()->findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        if (beside != this && !beside->isWindow())
            beside->setEnabled(!isBlocked);
}

void EntryQuestion::centre()
{
    move(parentWidget()->rect().center() - rect().center());
}

bool EntryQuestion::eventFilter(QObject *watched, QEvent *event)
{
    if (watched != parent())
        return Form::eventFilter(watched, event);
    if (event->type() == QEvent::Resize)
        centre();
    else if (event->type() == QEvent::Close && isVisible())
        reject();
    return false;
}

void EntryQuestion::paintEvent(QPaintEvent *event)
{
    Form::paintEvent(event);
    if (isWindow())
        return;
    QPainter frame(this);
    frame.setPen(palette().color(QPalette::Dark));
    frame.drawRect(rect().adjusted(0, 0, -1, -1));
}

TFrmInserePagina::TFrmInserePagina(const QStringList &kinds, int current, QWidget *owner)
    : EntryQuestion(kinds.isEmpty() ? QStringLiteral("Inserir Documento") : QStringLiteral("Inserir Página"), owner),
      kind(current)
{
    if (!kinds.isEmpty())
        choice("vtpagina", "&Página:", kinds, kind)->setFocus();
    radio("vtlugar", "Posição", {"&Depois da página atual", "&Antes da página atual"},
          {[this] { return int(isBefore); }, [this](int place) { isBefore = place == 1; }});
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

TFrmLocalizaPagina::TFrmLocalizaPagina(int current, int pages, QWidget *owner)
    : EntryQuestion("Localiza Página", owner), page(current)
{
    auto *number = Form::number("SpinEdit1", "&Página:", page, 1, pages);
    number->setFocus();
    number->selectAll();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}
