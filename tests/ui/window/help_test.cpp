#include "window/help.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QTest>

class HelpTest : public QObject
{
    Q_OBJECT
private slots:
    void everyTopicIsReached();
};

// From the table of contents, and no link leads nowhere.
void HelpTest::everyTopicIsReached()
{
    QStringList reached{QStringLiteral("conteudo")}, lost;
    for (qsizetype i = 0; i < reached.size(); ++i) {
        QFile file(QStringLiteral(":/help/%1.md").arg(reached[i]));
        QVERIFY(file.open(QIODevice::ReadOnly));
        static const QRegularExpression link(QStringLiteral("\\]\\((\\w+)\\.md\\)"));
        const QString text = QString::fromUtf8(file.readAll());
        for (auto found = link.globalMatch(text); found.hasNext();)
            if (const QString topic = found.next().captured(1); !hasHelp(topic))
                lost += reached[i] + " -> " + topic;
            else if (!reached.contains(topic))
                reached += topic;
    }
    QCOMPARE(lost, QStringList());
    for (QDirIterator files(QStringLiteral(":/help")); files.hasNext();)
        if (const QString topic = QFileInfo(files.next()).baseName(); !reached.contains(topic))
            lost += topic;
    QCOMPARE(lost, QStringList());
}

QTEST_MAIN(HelpTest)
#include "help_test.moc"
