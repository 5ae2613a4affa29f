#include "deadkeys.h"

#include <QApplication>

#ifdef Q_OS_UNIX
#include <QKeyEvent>
#include <QWidget>

#include <xkbcommon/xkbcommon-compose.h>

#include <utility>

namespace {

// As ~/.XCompose has it, else as in Brazil, whatever the system speaks: elsewhere an acute accent and c are no ç. For
// as long as the program runs.
xkb_compose_state *startComposing()
{
    xkb_context *const context = xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    xkb_compose_table *const table =
        xkb_compose_table_new_from_locale(context, "pt_BR.UTF-8", XKB_COMPOSE_COMPILE_NO_FLAGS);
    return table ? xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS) : nullptr;
}

class DeadKeys : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // An accent without its letter ends with the field, and with a command, whose key doesn't come here.
        isGivenUp = isGivenUp || event->type() == QEvent::FocusOut || event->type() == QEvent::Shortcut;
        if (event->type() != QEvent::KeyPress || !watched->isWindowType()) // which hears of each key once
            return false;
        const QWidget *const names = QApplication::activePopupWidget(); // offered for what is typed in a box
        QObject *const box = names && names->focusProxy() ? names->focusProxy() : QGuiApplication::focusObject();
        QInputMethodQueryEvent takesText(Qt::ImEnabled);
        if (!box || !QCoreApplication::sendEvent(box, &takesText) || !takesText.value(Qt::ImEnabled).toBool())
            return false;
        static xkb_compose_state *const state = startComposing();
        if (std::exchange(isGivenUp, false) && state)
            xkb_compose_state_reset(state);
        const quint32 key = static_cast<const QKeyEvent *>(event)->nativeVirtualKey();
        if (!state || xkb_compose_state_feed(state, key) == XKB_COMPOSE_FEED_IGNORED) // as Shift, which changes nothing
            return false;
        const xkb_compose_status status = xkb_compose_state_get_status(state);
        if (status == XKB_COMPOSE_COMPOSED) {
            char letters[64];
            xkb_compose_state_get_utf8(state, letters, sizeof letters);
            QInputMethodEvent typed;
            typed.setCommitString(QString::fromUtf8(letters));
            QCoreApplication::sendEvent(box, &typed);
        }
        return status == XKB_COMPOSE_COMPOSING || status == XKB_COMPOSE_COMPOSED;
    }

private:
    bool isGivenUp = false;
};

} // namespace

void composeDeadKeys(QApplication &application)
{
    application.installEventFilter(new DeadKeys(&application));
}
#else
void composeDeadKeys(QApplication &) {}
#endif
