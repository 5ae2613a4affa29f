/*
 * Checks two helpers around the script: TextLines, which hands out the lines of a file by number
 * from 1, and htmlPage, which turns an HtmlForm into page text. The parameter table sends one
 * parameter at a time through htmlPage and looks for fragments in their order, while the last test
 * pins the frame around the inputs.
 */
#include "conversionfixture.h"
#include "platform/settings.h"
#include "script/htmlform.h"
#include "script/textlines.h"

#include <QTest>

// What the script editors show and write beside the script: a sample of the input, and the page for browsers.
class EditorTextsTest : public QObject
{
    Q_OBJECT

    Conversion place;

private slots:
    void linesOfAFile()
    {
        const QByteArray middle(3 << 20, 'x'); // longer than a block
        QVERIFY(replaceFile(place.file("a.txt"), "um\r\n\n" + QByteArray("d\0o\fis\n", 7) + middle + "\nfim"));
        TextLines lines;
        QVERIFY(lines.open(place.file("a.txt")));
        QCOMPARE(lines.count(), 5);
        QCOMPARE(*lines.line(1), "um");
        QCOMPARE(*lines.line(2), "");
        QCOMPARE(*lines.line(3), "dois");
        QCOMPARE(lines.line(4)->size(), middle.size());
        QCOMPARE(*lines.line(5), "fim");
        QCOMPARE(*lines.line(6), "");
        // A failed open also discards the lines of the file opened before.
        QVERIFY(!lines.open(place.file("nada")));
        QCOMPARE(lines.count(), 0);
    }

    void htmlInputs_data()
    {
        QTest::addColumn<QString>("parameter");
        QTest::addColumn<bool>("fromSql");
        QTest::addColumn<QString>("expected");
        const auto row = [](const char *parameter, bool fromSql, const char *expected) {
            QTest::addRow("%s, %s", parameter, fromSql ? "SQL" : "text")
                << QString(parameter) << fromSql << QString(expected);
        };
        // A star separates fragments that must follow each other in the page. Two decimals turn
        // 1.5 into 1.50 and admit the point as a key; with none, the point is missing from the
        // list.
        row("V=@FLOAT,9,2,,1.5", false, "value=\"1.50\" size=\"22\" maxlength=\"14\"*1234567890.')\"> (9999.99)");
        row("V=@FLOAT,9,0,,2", false, "value=\"2\" size=\"22\" maxlength=\"14\"*1234567890')\"> (99999999)");
        row("V=@INTEGER,9,4,,0", false, "value=\"0\" size=\"22\" maxlength=\"4\"*(99999999)");
        row("V=@INTEGER,9,4,,0", true, "maxlength=\"4\"*(9999)");
        row("V=@NUMERIC,9,0,,7", true, "value=\"7\"*maxlength=\"14\"*(99999999999999)");
        row("V=@DATE,9,0,,0.0", false, "value=\"\"*(DD/MM/AAAA)");
        // Dates are day counts from 30/12/1899, so 45351 is 29/02/2024, while 0.0 above means no
        // date.
        row("V=@DATE,9,0,,45351", false, "value=\"29/02/2024\"*");
        row("V=@STRING,9,0,,@SQL=select", false, "size=\"44\" maxlength=\"50\"> (Texto)");
        row("V=@STRING,9,0,,@SQL=select", true, "<option value=\"a&lt;b\"> a&lt;b</option>");
        row("V=@STRING,9,0,A \"B\" & C,", false, "<td align=\"left\" width=\"100%\">A &quot;B&quot; &amp; C:</td>");
    }
    void htmlInputs()
    {
        QFETCH(QString, parameter);
        QFETCH(bool, fromSql);
        QFETCH(QString, expected);
        HtmlForm form;
        form.extPar = QStringList(parameter);
        form.source = fromSql ? ScriptSource::Sql : ScriptSource::Text;
        form.valuesOf = [](const QString &) { return QStringList(" a<b"); };
        const QString page = htmlPage(form);
        qsizetype at = 0;
        for (const QString &part : expected.split('*')) {
            // The search resumes where the last fragment began, which enforces order. The empty
            // piece behind a trailing star matches at once.
            at = page.indexOf(part, at);
            QVERIFY2(at >= 0, qPrintable(page.mid(page.indexOf("<form"))));
        }
    }

    void htmlWhole()
    {
        HtmlForm form{.title = "Notas <1>", .projectFile = "/home/u/.forms/ficha.a.lvd", .extPar = {"A=$STRING,1,0,,"}};
        const QString empty = htmlPage(form);
        QVERIFY(empty.startsWith("<html>\r\n<head>\r\n<title>Notas &lt;1&gt;</title>\r\n"));
        QVERIFY(empty.endsWith("</script></p>\r\n"));
        // The first parameter, marked $, yields no form; this one, marked @, brings the form and
        // takes the focus.
        form.extPar += "B=@STRING,1,0,,";
        form.user = "ana";
        const QString page = htmlPage(form);
        QVERIFY(page.contains("action=\"../cgi-bin/lvcgi.exe\">\r\n<body onload=\"document.fconsult.B.focus();\">"));
        QVERIFY(page.contains("name=\"LVUSER\" value=\"ana\""));
        QVERIFY(page.contains("name=\"LVPASSWORD\" value=\"\""));
        QVERIFY(page.contains("name=\"LVFORMULARIO\" value=\"ficha.a.lvr\""));
        QVERIFY(page.endsWith("</form>\r\n</html>\r\n"));
        // A name that would break out of the onload statement leaves the body without one.
        form.extPar = {"B;alert(1)=@STRING,1,0,,"};
        QVERIFY(htmlPage(form).contains("\r\n<body>\r\n"));
        // The dot in the folder name must not be taken for the start of a suffix.
        QCOMPARE(runArchiveOf("/home/u/.forms/a"), "/home/u/.forms/a");
    }
};

QTEST_GUILESS_MAIN(EditorTextsTest)
#include "editortexts_test.moc"
