#include "controls/windowmessages.h"
#include "platform/paths.h"
#include "platform/processes.h"

#include <QApplication>

#include <cstdio>

namespace {

// The caller's program need have no windows.
class CallerMessages : public WindowMessages
{
public:
    void tell(QWidget *owner, MessageKind kind, const QString &text, const QString &title) override
    {
        if (qobject_cast<QApplication *>(QCoreApplication::instance()))
            WindowMessages::tell(owner, kind, text, title);
        else
            std::fprintf(stderr, "%s\n", qPrintable(text));
    }
};

// The runtime and its settings are beside this library, wherever the caller's program is.
const bool isReady = [] {
    setProgramFile(fileOfCode(&isReady));
    installMessages(std::make_unique<CallerMessages>());
    return true;
}();

} // namespace
