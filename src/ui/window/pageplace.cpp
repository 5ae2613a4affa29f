#include "window/pageplace.h"

#include <QAction>
#include <QMainWindow>
#include <QToolButton>

void showPagePlace(QMainWindow &window, int number, int count)
{
    auto *button = window.findChild<QToolButton *>("btnlocpage");
    if (!button) // the tool bar is not filled yet
        return;
    const auto show = [button](int page, int last) {
        button->defaultAction()->setIconText(QStringLiteral("%1 de %2").arg(page).arg(last));
    };
    const int widest = qMax(count, 999); // also when pages are added
    show(widest, widest);
    button->setFixedWidth(button->sizeHint().width());
    show(number, count);
}
