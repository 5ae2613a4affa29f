#include "folders.h"
#include "window/help.h"

#include <QApplication>
#include <QDialog>
#include <QDirIterator>
#include <QRegularExpression>
#include <QTest>
#include <QTimer>
#include <QWindow>

class HelpTest : public QObject
{
    Q_OBJECT
private slots:
    void linksLeadSomewhere();
    void windowsHaveTheirTopics();
    void belongsToWhoAsks();
};

void HelpTest::linksLeadSomewhere()
{
    static const QRegularExpression link(QStringLiteral("\\]\\(([^)]*)\\)"));
    QStringList lost;
    int topics = 0;
    for (QDirIterator files(QStringLiteral(":/help")); files.hasNext(); ++topics) {
        QFile file(files.next());
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QString text = QString::fromUtf8(file.readAll());
        if (!text.startsWith(u"# "))
            lost += file.fileName() + " has no title";
        for (auto found = link.globalMatch(text); found.hasNext();)
            if (const QString topic = found.next().captured(1); !hasHelp(topic.chopped(3)))
                lost += file.fileName() + " -> " + topic;
    }
    QVERIFY(topics > 0);
    QCOMPARE(lost, QStringList());
}

// An unknown topic shows the table of contents, which nobody would notice.
void HelpTest::windowsHaveTheirTopics()
{
    static const QRegularExpression name(
        QStringLiteral("\"((?:hkp|veja)\\w+)\"|(?:helpTopic|showHelp)\\(\\w*\\(?\"(\\w+)\""));
    QStringList lost;
    int topics = 0;
    for (QDirIterator files(QStringLiteral(SOURCE_FOLDER "/src"), {QStringLiteral("*.cpp")}, QDir::Files,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        QVERIFY(file.open(QIODevice::ReadOnly));
        for (auto found = name.globalMatch(QString::fromUtf8(file.readAll())); found.hasNext(); ++topics) {
            const QRegularExpressionMatch match = found.next();
            if (const QString topic = match.captured(1) + match.captured(2); !hasHelp(topic))
                lost += file.fileName() + " -> " + topic;
        }
    }
    QVERIFY(topics > 40);
    QCOMPARE(lost, QStringList());
}

// A dialog blocks every window that isn't its own, and takes its own with it.
void HelpTest::belongsToWhoAsks()
{
    QWidget main;
    main.show();
    const auto help = [] {
        for (QWidget *window : QApplication::topLevelWidgets())
            if (window->objectName() == u"help" && window->isVisible())
                return window;
        return static_cast<QWidget *>(nullptr);
    };
    {
        QDialog dialog(&main);
        QTimer::singleShot(0, &dialog, [&] {
            showHelp({});
            QVERIFY(help());
            QCOMPARE(help()->windowHandle()->transientParent(), dialog.windowHandle());
            dialog.reject();
        });
        dialog.exec();
    }
    QVERIFY(help());
    QCOMPARE(help()->windowHandle()->transientParent(), main.windowHandle());
    main.close();
    QVERIFY(!help()); // or the program would go on without its window
}

QTEST_MAIN(HelpTest)
#include "help_test.moc"
