#include "lvscript.h"

#include <QApplication>

#include <cstdio>
#include <thread>

// The toolkit's windows answer only on the thread that it takes for the main one, which is the first that it meets. A
// script that runs without windows must leave that open, for the library's own windows and for a caller's application.
static int remarks = 0;

int main(int count, char **arguments)
{
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &text) {
        if (text.contains("main()")) {
            std::fprintf(stderr, "%s\n", qPrintable(text));
            ++remarks;
        }
    });
    unsigned char result[256] = {};
    fscript(nullptr, nullptr, nullptr, nullptr, 0, 0, nullptr, nullptr, nullptr, nullptr, result);
    std::thread([&] { const QApplication application(count, arguments); }).join();
    return result[0] == 0 || remarks != 0;
}
