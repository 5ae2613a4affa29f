#include "deadkeys.h"

#ifdef Q_OS_UNIX
#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

#include <xkbcommon/xkbcommon-compose.h>

// As the user's language and ~/.XCompose have it.
static xkb_compose_state *startComposing()
{
    QByteArray language = "C"; // also where the system doesn't have it
    for (const char *name : {"LANG", "LC_CTYPE", "LC_ALL"})
        if (const QByteArray chosen = qgetenv(name); !chosen.isEmpty())
            language = chosen;
    xkb_context *context = xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    xkb_compose_table *table = xkb_compose_table_new_from_locale(context, language.constData(), XKB_COMPOSE_COMPILE_NO_FLAGS);
    xkb_compose_state *state = table ? xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS) : nullptr;
    xkb_compose_table_unref(table); // the state keeps what it needs
    xkb_context_unref(context);
    return state;
}

DeadKeys::~DeadKeys()
{
    xkb_compose_state_unref(state);
}

bool DeadKeys::eventFilter(QObject *watched, QEvent *event)
{
    QWidget *const box = QApplication::focusWidget();
    if (event->type() != QEvent::KeyPress || !watched->isWindowType() || !box) // the window hears of each key once
        return false;
    QInputMethodQueryEvent takesText(Qt::ImEnabled);
    QApplication::sendEvent(box, &takesText);
    if (!takesText.value(Qt::ImEnabled).toBool() || !(state || (state = startComposing())))
        return false;
    if (xkb_compose_state_feed(state, static_cast<QKeyEvent *>(event)->nativeVirtualKey()) == XKB_COMPOSE_FEED_IGNORED)
        return false; // Shift, which leaves all as it is
    const xkb_compose_status status = xkb_compose_state_get_status(state);
    if (status == XKB_COMPOSE_COMPOSED) {
        QByteArray letters(xkb_compose_state_get_utf8(state, nullptr, 0) + 1, '\0');
        xkb_compose_state_get_utf8(state, letters.data(), size_t(letters.size()));
        QInputMethodEvent typed;
        typed.setCommitString(QString::fromUtf8(letters.constData()));
        QApplication::sendEvent(box, &typed);
    }
    return status == XKB_COMPOSE_COMPOSING || status == XKB_COMPOSE_COMPOSED;
}
#endif
