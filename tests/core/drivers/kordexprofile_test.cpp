#include "drivers/kordexprofile.h"
#include "folders.h"
#include "platform/files.h"
#include "platform/text.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QTest>

// What the print system finds in the folder of an extracted project, line by line as its own programs read it.
class KordexProfileTest : public QObject
{
    Q_OBJECT
private slots:
    void profileAndData();
    void softFontsAndPlainData();
    void acrossThePaper();
    void batchFile_data();
    void batchFile();
};

static const QString Cases = QStringLiteral(SOURCE_FOLDER "/tests/core/drivers/kordex/");

static PclExtraction extraction(const ProjectContent &project)
{
    PclExtraction extracted;
    extracted.masks = {{1, project.pages[0].page.order, "CAPA", "MASC1.prn"}};
    extracted.items = {{ExtractedItem::SoftFont, 64, "Arial_0_0_10_B_s", "FONT64.prn", {"Arial", 0, 0, 10, 'S', 'N'}},
                       {ExtractedItem::SoftFont, 65, "Arial_0_0_10_n_s", "FONT65.prn", {"Arial", 0, 0, 10, 'N', 'N'}},
                       {ExtractedItem::ListPicture, 66, "LOGOS_A", "ILIST66.prn", {}, 1, 1}};
    return extracted;
}

void KordexProfileTest::profileAndData()
{
    const auto project = readProjectText(Cases);
    QVERIFY2(project, qPrintable(project ? QString() : project.error().text));
    PclExtraction extracted = extraction(*project);
    extracted.softFonts = false;

    QTemporaryDir folder;
    const QString profile = folder.filePath("profile.txt"), samples = folder.filePath("relat.txt");
    QVERIFY(WriteProfile(*project, extracted, profile, samples));
    for (const QString &name : {profile, samples}) {
        const QString stored = Cases + QFileInfo(name).fileName();
        const auto written = readFile(name), expected = readFile(stored);
        QVERIFY(written && expected && written->endsWith("\r\n"));
        const QStringList lines = linesOf(fromAnsi(*written)), wanted = linesOf(QString::fromUtf8(*expected));
        for (qsizetype i = 0; i < qMax(lines.size(), wanted.size()); ++i)
            QVERIFY2(lines.value(i) == wanted.value(i),
                     qPrintable(QStringLiteral("%1:%2: %3").arg(stored).arg(i + 1).arg(lines.value(i))));
    }
}

void KordexProfileTest::softFontsAndPlainData()
{
    auto project = readProjectText(Cases);
    QVERIFY(project);
    project->project.typeProject = 'T';
    QTemporaryDir folder;
    const QString profile = folder.filePath("profile.txt"), samples = folder.filePath("relat.txt");
    QVERIFY(WriteProfile(*project, extraction(*project), profile, samples));
    const QStringList lines = linesOf(fromAnsi(*readFile(profile)));
    const qsizetype font = lines.indexOf("# Carga da Fonte: Arial_0_0_10_n_s ");
    QCOMPARE(lines.mid(font + 1, 3), QStringList({".fcmd mfid 65", ".fimpgr prn FONT65.prn", ".fcmd mfoper 5"}));
    QCOMPARE(lines.filter(".pfunc").mid(0, 2), QStringList({".pfunc 1 firstexec autopage", ".pfunc 2 multexec"}));
    QCOMPARE(lines.filter(".pfunc").last(), ".pfunc 7 multexec autopage");
    // Those of the first field's four objects; two of them have a font that wasn't extracted.
    QCOMPARE(lines.filter("mfsel").mid(0, 4),
             QStringList({".fcmd mfsel 64", ".fcmd mfsel -1", ".fcmd mfsel -1", ".fcmd mfsel 65"}));
    const QStringList data = linesOf(fromAnsi(*readFile(samples)));
    QCOMPARE(data.value(0), "Joao Éva");
    QCOMPARE(data.filter(".").size(), 1); // no commands, only the name of a picture file
}

void KordexProfileTest::acrossThePaper()
{
    auto project = readProjectText(Cases);
    QVERIFY(project);
    project->project.orientation = 2;
    const PageContent &page = project->pages[0];
    const double left = page.page.x.leftMin / 96.0, top = page.page.x.topMin / 58.0;
    const QStringList lines = WriteFieldCommands(*project, page, extraction(*project), {2, -3}).CommandList;
    const qsizetype call = lines.indexOf(".fmcrcall \"%0\"");
    QVERIFY(call > 0);
    // Right becomes down, and down to the left of the sheet's other corner.
    QCOMPARE(lines[call - 1], QStringLiteral(".foffset %1 %2").arg(1 - top + 2.13, 0, 'f', 2).arg(left - 4, 0, 'f', 2));
    QCOMPARE(lines[call + 1], ".foffset 2.00 -3.00");
}

void KordexProfileTest::batchFile_data()
{
    QTest::addColumn<QString>("folder");
    QTest::addColumn<QString>("port");
    QTest::addColumn<QString>("change");
    QTest::addColumn<QString>("print");
    QTest::newRow("plain names") << "C:\\forms\\fatura_masc"
                                 << "LPT2:"
                                 << "cd C:\\forms\\fatura_masc"
                                 << "-wLPT2";
    QTest::newRow("no port") << "C:\\a"
                             << ""
                             << "cd C:\\a"
                             << "-wlpt1";
    QTest::newRow("what could be a command") << "C:\\a&b %TEMP%"
                                             << "LPT1&del"
                                             << "cd \"C:\\a&b %%TEMP%%\""
                                             << "-w\"LPT1&del\"";
    QTest::newRow("what ends a quotation") << "C:\\a\"&b\r\nc"
                                           << "a b"
                                           << "cd \"C:\\a&bc\""
                                           << "-w\"a b\"";
}

void KordexProfileTest::batchFile()
{
    QFETCH(QString, folder);
    QFETCH(QString, port);
    QFETCH(QString, change);
    QFETCH(QString, print);
    QTemporaryDir target;
    const QString file = target.filePath("demo.bat");
    PclExtraction extracted;
    extracted.folder = folder;
    extracted.port = port;
    QVERIFY(WriteDemoBatch(extracted, file));
    QCOMPARE(*readFile(file), toAnsi("echo off\r\nREM # Comando para impressao do formulario\r\n\r\n" + change +
                                     "\r\nkordex -dlaser -irelat.txt -pprofile.txt " + print + "\r\npause\r\n"));
}

QTEST_MAIN(KordexProfileTest)
#include "kordexprofile_test.moc"
