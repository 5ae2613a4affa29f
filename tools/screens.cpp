// Writes a picture of every window of the programs, with its sample data, into a folder: screens FOLDER [NAME ...]
// A name may be followed by a size: lvdesign=940x630
#include "allforms.h"
#include "window/look.h"

#include <QApplication>
#include <QDir>
#include <QWidget>

#include <algorithm>

int main(int count, char **arguments)
{
    QApplication application(count, arguments);
    prepareWindows(application);
    const QStringList names = QCoreApplication::arguments().mid(2);
    const QDir folder(QCoreApplication::arguments().value(1, QStringLiteral(".")));
    folder.mkpath(QStringLiteral("."));
    int missing = 0;
    for (const FormSample &sample : allForms()) {
        const auto name = std::ranges::find_if(
            names, [&](const QString &wanted) { return wanted.section(u'=', 0, 0) == sample.name; });
        if (!names.isEmpty() && name == names.end())
            continue;
        const std::unique_ptr<QWidget> form(sample.make());
        if (name != names.end())
            if (const QStringList size = name->section(u'=', 1).split(u'x'); size.size() == 2)
                form->resize(size[0].toInt(), size[1].toInt());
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
