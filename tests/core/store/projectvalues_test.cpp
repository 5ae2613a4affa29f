#include "folders.h"
#include "platform/paths.h"
#include "store/layoutindex.h"
#include "store/objectcounters.h"
#include "store/projecttext.h"
#include "store/projectvalues.h"
#include "store/runlog.h"

#include <QTemporaryDir>
#include <QtTest>

class ProjectValuesTest : public QObject
{
    Q_OBJECT
private slots:
    void codedValues();
    void pdfOptions();
    void pageGeometry_data();
    void pageGeometry();
    void objectNumbers();
    void layoutIndexAndSample();
    void runLogs();
};

void ProjectValuesTest::codedValues()
{
    QCOMPARE(ParseOffset("700@-20"), QPoint(500, -20));
    QCOMPARE(ParseOffset("abc@5"), QPoint(0, 5));
    QCOMPARE(ParseOffset("15"), QPoint(0, 0));
    QCOMPARE(FormatOffset({-3, 20}), QStringLiteral("-3@20"));
    const TBinSource both{.Bin = 7, .AuxBin = 15, .Interleave = true, .Every = 3};
    QCOMPARE(EncodeBinSource(both), 131507);
    QCOMPARE(DecodeBinSource(131507), both);
    QCOMPARE(DecodeBinSource(260), (TBinSource{.Bin = 60}));
}

void ProjectValuesTest::pdfOptions()
{
    QCOMPARE(FormatPdfOptions({}), QStringLiteral("2@S@G@V@0@V@@@J"));
    for (const char *text : {"", "0@", "2@S@G@V@0@V@@@J", "1@N@S@S@3@N@@@S"})
        QCOMPARE(ParsePdfOptions(text), tpdfconv());
    tpdfconv options;
    options.Encrypt = true;
    options.AllowPrint = false;
    options.Compression = 1;
    options.OwnerPassword = "dono12";
    options.UserPassword = "abc";
    QCOMPARE(ParsePdfOptions(FormatPdfOptions(options)), options);
    // The third item is not ended by "@", so it is not read.
    QCOMPARE(ParsePdfOptions("1@S@N").Encrypt, true);
    QCOMPARE(ParsePdfOptions("1@S@N").AllowPrint, true);
    QCOMPARE(ParsePdfOptions("1@S@S@S@x@N@1234567@ ab @S").OwnerPassword, QStringLiteral("123456"));
}

void ProjectValuesTest::pageGeometry_data()
{
    QTest::addColumn<int>("orientation"); // of a Letter project
    QTest::addColumn<int>("rotation");
    QTest::addColumn<QList<int>>("expected"); // paper, rotation, orientation, size, margins left and top, cell
    QTest::newRow("as the project") << 1 << 0 << QList{1, 0, 1, 816, 1056, 10, 20, 390, 500};
    QTest::newRow("upside down") << 1 << 1 << QList{1, 1, 3, 816, 1056, 10, 20, 390, 500};
    QTest::newRow("turned") << 1 << 90 << QList{1, 90, 2, 1056, 816, 20, 10, 500, 390};
    QTest::newRow("own paper, turned") << 1 << 9090 << QList{9, 90, 2, 1122, 794, 20, 10, 361, 764};
    QTest::newRow("own paper, turned, of a landscape project")
        << 2 << 9090 << QList{9, 90, 1, 794, 1122, 20, 10, 251, 1092};
    QTest::newRow("1000 is no paper") << 1 << 1000 << QList{1, 1000, 1, 816, 1056, 10, 20, 390, 500};
}

void ProjectValuesTest::pageGeometry()
{
    QFETCH(int, orientation);
    QFETCH(int, rotation);
    QFETCH(QList<int>, expected);
    ProjectRecord project;
    project.paperSize = 1;
    project.orientation = orientation;
    project.width = 816;
    project.height = 1056;
    PageRecord page;
    page.rotation = rotation;
    page.leftMargin = 10;
    page.rightMargin = 20;
    page.topMargin = 20;
    page.bottomMargin = 20;
    page.formWidth = 390;
    page.formHeight = 500;
    page.labelLines = 3;
    const PageGeometry x = ::pageGeometry(page, project);
    QCOMPARE((QList{x.paperSize, x.rotation, x.orientation, x.width, x.height, x.leftMargin, x.topMargin, x.formWidth,
                    x.formHeight}),
             expected);
}

void ProjectValuesTest::objectNumbers()
{
    ObjectCounters counters;
    counters.addPage(4);
    ObjectRecord label;
    label.page = 4;
    label.type = ObjectKind::Label;
    label.code = 9;
    label.order = 16005;
    for (const char *name : {"Label2", "label7", "Caption", "LabelXI"}) {
        label.description = QLatin1String(name);
        counters.countObject(label);
    }
    const auto next = counters.NextObjectNumbers(4, ObjectKind::Label);
    QCOMPARE(next->code, 10);
    QCOMPARE(next->order, 16006);
    QCOMPARE(next->name, 8);
    QCOMPARE(counters.NextObjectNumbers(4, ObjectKind::Box)->name, 1);
    QVERIFY(!counters.NextObjectNumbers(5, ObjectKind::Box));
    QVERIFY(!counters.NextObjectNumbers(4, objectKindFrom(18)));
}

void ProjectValuesTest::layoutIndexAndSample()
{
    const auto project = readProjectText(QStringLiteral(SOURCE_FOLDER "/tests/core/store/sample"));
    QCOMPARE(layoutIndex(*project), QByteArray("PROJECT=Vendas,F\r\n"
                                               "PAGE=NOTA,N,1,1,1,1,1\r\n"
                                               "FIELD=NOTA,CLIENTE,STRING,40,1,0,\r\n"
                                               "FIELD=NOTA,VALOR,FLOAT,12,1,2,PK\r\n"
                                               "FIELD=NOTA,OBS,MEMO,60,3,0,\r\n"
                                               "FIELD=NOTA,PAIS,IMAGE,20,1,0,\r\n"
                                               "FIELD=NOTA,SEM,STRING,5,1,0,\r\n"
                                               "PAGE=ETIQUETA,N,3,2,1,2,2\r\n"
                                               "FIELD=ETIQUETA,NOME,STRING,30,1,0,\r\n"
                                               "PAGE=CAPA,S,1,1,1,3,3\r\n"));

    // The memo has more lines than its field, the last field isn't wanted, and the cover has no data.
    QByteArray records;
    for (int record = 1; record <= 6; ++record)
        records += "@BEGIN_RECORD " + QByteArray::number(record) + "\r\nJo\xE3o\r\n@END_RECORD\r\n";
    QCOMPARE(sampleDataFile(*project),
             "@BEGIN_PAGE Nota\r\nMaria \r\n1234.50\r\nPrimeira\r\nsegunda\tlinha\r\n\xC7\xC3O\r\nBRASIL\r\n\r\n"
             "@END_PAGE\r\n@BEGIN_PAGE ETIQUETA\r\n" +
                 records + "@END_PAGE\r\n");
}

void ProjectValuesTest::runLogs()
{
    const QTemporaryDir home;
    setProgramFolder(home.path());
    QDir(home.path()).mkpath("TEMP/CREALOG");
    const ProgramSwitches found = startProgramLogs({"lvrun", "PRINT", "-q5", "-TABC_12.TXT"});
    QVERIFY(found.RunLogSwitch);
    QCOMPARE(found.RunLogNumber, 5);
    QCOMPARE(found.CreationLogNumber, 12);
    WriteRunLog(5, " passo ", 12, " criação ");
    WriteRunLog(6, "nobody asked for this one", -1, {});

    const auto last = [&](const QString &name) {
        QFile file(name);
        return file.open(QIODevice::ReadOnly) ? file.readAll().trimmed().split('\n').last() : QByteArray("missing");
    };
    const QByteArray line = last(home.filePath("lvrun_5.log"));
    QVERIFY2(QRegularExpression("^passo <\\d{5}\\.\\d{6}>$").match(QString::fromLatin1(line)).hasMatch(),
             line.constData());
    QCOMPARE(last(home.filePath("TEMP/CREALOG/" + QDate::currentDate().toString("yyyyMMdd") + "/00012.log")),
             QByteArray("cria\xE7\xE3o"));
    QVERIFY(!QFileInfo::exists(home.filePath("lvrun_6.log")));
    QCOMPARE(startProgramLogs({"lvrun", "-TABC.TXT"}).CreationLogNumber, -1);
}

QTEST_MAIN(ProjectValuesTest)
#include "projectvalues_test.moc"
