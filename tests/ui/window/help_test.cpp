#include "window/help.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QTest>

class HelpTest : public QObject
{
    Q_OBJECT
private slots:
    void linksLeadSomewhere();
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

QTEST_MAIN(HelpTest)
#include "help_test.moc"
