#include "controls/refusal.h"

#include <QLineEdit>

QWidget *reachedFrom(const QWidget &window, QWidget *control)
{
    while (control != &window &&
           (!(control->focusPolicy() & Qt::TabFocus) || !control->isEnabled() || !control->isVisibleTo(&window)))
        control = control->nextInFocusChain();
    return control;
}

QWidget *typedInFrom(const QWidget &window, QWidget *control)
{
    const auto isFilled = [](const QWidget *box) {
        const auto *line = qobject_cast<const QLineEdit *>(box);
        return line && line->isReadOnly();
    };
    for (control = reachedFrom(window, control); isFilled(control);)
        control = reachedFrom(window, control->nextInFocusChain());
    return control;
}

Error refusalAt(const QWidget &window, const QString &field, const QString &text)
{
    if (auto *control = window.findChild<QWidget *>(field); control && control->isEnabled())
        typedInFrom(window, control)->setFocus(Qt::TabFocusReason);
    return {text};
}
