/*
 * Gives a test a complete program folder in a temporary directory, with the project opened from
 * text and an editor ready on it. The test appends its own fields, objects or further pages to
 * page A and reads results through box or places.
 */
#pragma once

#include "editor/pageeditor.h"
#include "folders.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QtTest>

// Runs the call once and shows its error text on failure. QVERIFY2 returns from the function
// around it, so that function must return void.
#define VERIFY_DONE(call)                                                                                              \
    do {                                                                                                               \
        const auto outcome = (call);                                                                                   \
        QVERIFY2(outcome, qPrintable(outcome ? QString() : outcome.error().text));                                     \
    } while (false)

// An open project with one page, margins of 30 and 20 dots, and an editor on it.
struct OpenPage
{
    // The program folder is set first, since the tables are looked up below it. Failures end the
    // process: a failed QVERIFY would leave just the constructor, and the test would go on without
    // a project.
    explicit OpenPage(const QByteArray &objects = {})
    {
        setProgramFolder(home.path());
        const QString tables = home.filePath("TABLES");
        const auto preferences = readTableText(SOURCE_FOLDER "/tables/PrefObjects.table");
        if (!QDir().mkpath(tables) || !preferences || !writeTable(**preferences, tables) ||
            !QFile::copy(SOURCE_FOLDER "/tables/none.bmp", tables + "/none.bmp"))
            qFatal("The reference tables can't be written");
        const QByteArray text = QByteArray("project P\npage A\n    margins = 30 20 30 20\n") + objects;
        QFile file(home.filePath("project.txt"));
        if (!file.open(QIODevice::WriteOnly) || file.write(text) < 0)
            qFatal("The project can't be written");
        // Closing writes out what is still buffered, before the project is read by its path.
        file.close();
        if (const auto opened = openProjectText(session, home.path()); !opened)
            qFatal("%s", qPrintable(opened.error().text));
        QCoreApplication::processEvents();
    }

    // "1:30,20 2:40,50": code and place of each object, in drawing order.
    QString places() const
    {
        QStringList found;
        for (const ObjectRecord &object : editor.objects())
            found += QStringLiteral("%1:%2,%3").arg(object.code).arg(object.left).arg(object.top);
        return found.join(u' ');
    }
    // An unknown code gives an empty rectangle, whose size is 0 by 0.
    QRect box(int code) const
    {
        const ObjectRecord *object = editor.object(code);
        return object ? QRect(object->left, object->top, object->width, object->height) : QRect();
    }

    // The order matters: session refers to host, editor to session and settings. Destruction runs
    // backwards, so the directory goes last.
    QTemporaryDir home;
    Host host;
    ProjectSession session{host};
    DesignerSettings settings;
    PageEditor editor{session, settings};
};
