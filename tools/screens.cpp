// Writes a picture of every window of the programs, with its sample data, into a folder: screens FOLDER [NAME ...]
#include "allforms.h"
#include "window/look.h"

#include <QApplication>
#include <QDir>
#include <QWidget>

int main(int count, char **arguments)
{
    QApplication application(count, arguments);
    prepareWindows(application);
    const QStringList names = QCoreApplication::arguments().mid(2);
    const QDir folder(QCoreApplication::arguments().value(1, QStringLiteral(".")));
    folder.mkpath(QStringLiteral("."));
    int missing = 0;
    for (const FormSample &sample : allForms()) {
        if (!names.isEmpty() && !names.contains(sample.name))
            continue;
        const std::unique_ptr<QWidget> form(sample.make());
        form->show();
        for (int i = 0; i < 5; ++i) // layouts settle, and what is done when a window is shown
            QCoreApplication::processEvents();
        const QString file = folder.filePath(sample.name + QStringLiteral(".png"));
        if (!form->grab().save(file)) {
            qWarning("%s could not be written.", qPrintable(file));
            ++missing;
        }
    }
    return missing ? 1 : 0;
}
