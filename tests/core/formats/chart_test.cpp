#include "folders.h"
#include "formats/chartrows.h"
#include "formats/chartsettings.h"

#include <QFile>
#include <QTest>

class ChartTest : public QObject
{
    Q_OBJECT

private slots:
    // The file holds the settings of a new chart as they are stored: every key, in its order, with its default.
    void newChart()
    {
        QFile file(SOURCE_FOLDER "/tests/core/formats/newchart.txt");
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QString stored = QString::fromLatin1(file.readAll()).replace("\n", "\r\n");
        ChartSettings chart;
        chart.valueTypes = "String,Float";
        chart.rows = 2;
        chart.sampleRows = "\"Jan\";1.00;-1\r\n\"Fev\";2.00;255\r\n";
        QCOMPARE(chart.text(), stored);
        QCOMPARE(stored.count('='), 131);
        QCOMPARE(ChartSettings::parse(stored).text(), stored);
    }

    void changedSettings()
    {
        const ChartSettings chart =
            ChartSettings::parse(u"@CNFGRAPH@\r\nesERIES=3\r\nESERIES=4\r\nEBARSIDES=1\r\n"
                                 "EBARWIDTH=wide\r\nGTDESC=Vendas@$por mês\r\nGTVISIBLE=no\r\n"
                                 "YMAXIMUM=[Total]\r\nYTITULO=a=b\r\n@VALUES@\r\nYTITULO=c\r\n");
        QCOMPARE(chart.seriesCount, 3);
        QVERIFY(chart.stacked);
        QCOMPARE(chart.barWidth, 80); // the default stands in for what is no number
        QCOMPARE(chart.title.text, "Vendas\npor mês");
        QVERIFY(!chart.title.visible);
        QCOMPARE(chartField(chart.y.maximum), u"Total");
        QCOMPARE(chartField(chart.y.minimum), u"");
        QCOMPARE(chart.y.title, "a=b");
        QCOMPARE(chart.sampleRows, "YTITULO=c\r\n");
        QCOMPARE(ChartSettings::parse(chart.text()).title.text, chart.title.text);
    }

    // A dialog writes the lines of what was changed, and leaves every other byte alone.
    void changesInPlace()
    {
        const QString stored = ChartSettings()
                                   .text()
                                   .replace("@CNFGRAPH@\r\n", "@CNFGRAPH@\r\nOTHER=1\r\n")
                                   .replace("GMLEFT=5", "GMLEFT=wide")
                                   .replace("GMTOP=5", "GMTOP=007")
                                   .replace("GMRIGHT=5", "gmright=5")
                                   .replace("XTICKTAM=6", "XTICKTAM=")
                                   .replace("GPCOLOR=16777215", "GPCOLOR=x")
                                   .replace("N,N,N,S,N,N", "S,S,S,S,S,S") +
                               "1;2\r\nGTDESC=\r\n";
        const ChartSettings before = ChartSettings::parse(stored, ChartSettings::dialogStandIn());
        QCOMPARE(before.left, 5);
        QCOMPARE(before.x.tickLength, 1);
        QCOMPARE(before.panelColor, 16777215);
        QCOMPARE(withChartChanges(stored, before, before), stored);
        ChartSettings after = before;
        after.left = 6;
        after.right = 8; // its line is found as readers find it
        after.title.text = "Vendas\nde 2024";
        after.series[0].description = "a,b";
        QString expected = stored;
        expected.replace("GMLEFT=wide", "GMLEFT=6").replace("gmright=5", "GMRIGHT=8").replace("=Serie 1,", "=ab,");
        expected.replace(expected.indexOf("GTDESC="), 7, "GTDESC=Vendas@$de 2024");
        expected.replace(expected.indexOf("S,S,S,S,S,S"), 11, "S,S,S,S,N,N");
        QCOMPARE(withChartChanges(stored, before, after), expected);
    }

    // A change to an older chart must not get lost because its text has no line for it.
    void missingKeys()
    {
        const ChartSettings fresh;
        const auto complete = [&](const QString &text) { return withChartChanges(text, fresh, fresh); };
        QCOMPARE(complete(""), fresh.text());
        const QString rows = "1;2\r\nGTVISIBLE=x\r\n";
        for (const char *lost : {"ECONFIG", "ESERIE3", "GTVISIBLE", "YPOSFIM"}) {
            QString cut = fresh.text();
            const qsizetype at = cut.indexOf(QLatin1String(lost) + "=");
            cut.remove(at, cut.indexOf('\n', at) + 1 - at);
            QCOMPARE(complete(cut + rows), fresh.text() + rows);
        }
        const QString old = "@CNFGRAPH@\r\nOTHER=1\r\ngmleft=7\r\nGTDESC=a\r\n@VALUES@\r\n1;2\r\n";
        const QString whole = complete(old);
        QCOMPARE(whole.count('='), 132);
        QCOMPARE(ChartSettings::parse(whole).text(), ChartSettings::parse(old).text()); // it looks as it did
        for (const QString &line : old.split("\r\n", Qt::SkipEmptyParts))
            QVERIFY(whole.contains(line + "\r\n"));
    }

    void scaleValues()
    {
        QCOMPARE(shownChartValue(u"1234.5"), "1.234,50");
        QCOMPARE(shownChartValue(u"[Total]"), "[Total]");
        QCOMPARE(shownChartValue(u"x"), "0,00");
        QCOMPARE(chartValue(u"[Total]"), 0.0);
    }

    void fonts()
    {
        const ChartFont red = ChartFont::parse(u"255,Courier New,12,BIU");
        QCOMPARE(red, (ChartFont{255, "Courier New", 12, true, true, true, false}));
        QCOMPARE(red.text(), "255,Courier New,12,BIU");
        QCOMPARE(ChartFont::parse(u"x,,,"), ChartFont());
        QCOMPARE((ChartFont{0, "A,B", 8}).text(), "0,AB,8,");
    }

    void series()
    {
        const ChartSeries cut = ChartSeries::parse(u"Serie 1,1,255");
        QCOMPARE(cut.description, "Serie 1");
        QCOMPARE(cut.type, int(ChartSeries::Bar));
        QCOMPARE(cut.color, 1);
        QCOMPARE(cut.markFont, ChartFont());
        QVERIFY(!cut.barBorder);

        ChartSeries own;
        own.description = "Norte, Sul";
        own.type = ChartSeries::Pie;
        own.color = 255;
        QCOMPARE(own.text(), "Norte Sul,3,255,N,N,65535,S,0,Arial,8,,16777215,0,N,N,N,S,N,N");
    }

    void canonicalRows_data()
    {
        QTest::addColumn<QString>("types");
        QTest::addColumn<int>("series");
        QTest::addColumn<int>("count");
        QTest::addColumn<bool>("pad");
        QTest::addColumn<QString>("rows");
        QTest::addColumn<QString>("result");
        QTest::newRow("missing values") << "Numeric,Float" << 2 << 3 << false << "5;12.5"
                                        << "5;12.50;-1;0.00;-1";
        QTest::newRow("missing rows") << "Numeric,Float" << 2 << 2 << true << "5;12.5"
                                      << "5;12.50;-1;0.00;-1\r\n0;0.00;-1;0.00;-1";
        QTest::newRow("what is no number") << "Numeric,Float" << 1 << 2 << true << "5;abc"
                                           << "5;0.00;-1\r\n0;0.00;-1";
        QTest::newRow("surplus rows and values") << "Numeric,Numeric" << 1 << 1 << false << " 1 ; 2 ;3;4;5\r\n6;7"
                                                 << "1;2;3";
        QTest::newRow("text without quotes") << "String,Numeric" << 1 << 2 << false << "abc;1\r\n\"abc\";1"
                                             << "\"\";1;-1\r\n\"abc\";1;-1";
        QTest::newRow("decimals where none may be") << "Float,Numeric" << 1 << 1 << false << "1;12.00"
                                                    << "1.00;0;-1";
        QTest::newRow("dates") << "Date,Numeric" << 1 << 3 << true << "31022024;1\r\n29022024;1"
                               << "05032024;1;-1\r\n29022024;1;-1\r\n05032024;0;-1";
        QTest::newRow("no lines") << "Numeric,Float" << 1 << 3 << false << " \r\n"
                                  << "";
        QTest::newRow("no rows") << "Numeric,Float" << 1 << 0 << true << "5;1"
                                 << "";
    }
    void canonicalRows()
    {
        QFETCH(QString, types);
        QFETCH(int, series);
        QFETCH(int, count);
        QFETCH(bool, pad);
        QFETCH(QString, rows);
        QTEST(NormaliseGraphRows(rows, types, series, count, pad, QDate(2024, 3, 5)), "result");
    }

    void editedRows_data()
    {
        QTest::addColumn<QString>("types");
        QTest::addColumn<QString>("row");
        QTest::addColumn<QString>("x");
        QTest::addColumn<QString>("stored");
        QTest::newRow("text") << "String,Float"
                              << "\"Jan\";2.5;255"
                              << "Jan"
                              << "\"Jan\";2.50;255;0.00;-1";
        QTest::newRow("text without quotes") << "String,Numeric"
                                             << "Jan;2"
                                             << "Jan"
                                             << "\"Jan\";2;-1;0;-1";
        QTest::newRow("number") << "Numeric,Numeric"
                                << "x;12.5;red"
                                << "0"
                                << "0;0;-1;0;-1";
        QTest::newRow("new row") << "Date,Float"
                                 << ";0;-1;0;-1"
                                 << "05032024"
                                 << "05032024;0.00;-1;0.00;-1";
    }
    void editedRows()
    {
        QFETCH(QString, types);
        QFETCH(QString, row);
        const ChartRow edited = editedChartRow(row, types, 2, QDate(2024, 3, 5));
        QTEST(edited.x, "x");
        QTEST(storedChartRow(edited, types), "stored");
    }

    void textsThatWouldPartARow()
    {
        QCOMPARE(storedChartRow({"a;\"b\"", {{1, -1}}}, u"String,Numeric"), "\"ab\";1;-1");
        QVERIFY(!fitsChartRow(u"a;b"));
        QVERIFY(!fitsChartRow(u"\""));
        QVERIFY(fitsChartRow(u"São Paulo, SP"));
    }

    void rowsToDraw()
    {
        const auto rows =
            chartRows(u"\"Jan\"; 1000.5 ;255\r\nFev;inf\r\n\"Mar\";3", u"String,Float", 2, 2, QDate(2024, 3, 5));
        QCOMPARE(rows.size(), 2);
        QCOMPARE(rows[0].x, "Jan");
        QCOMPARE(rows[0].points[0].value, 1000.5);
        QCOMPARE(rows[0].points[0].color, 255);
        QCOMPARE(rows[1].points[0].value, 0.0);
        QCOMPARE(rows[1].points[1].color, -1);

        QStringList wrong;
        const QList<ChartRow> amounts = chartRows(u"\"a\";74,14\r\n\"b\";1.234,50\r\n\"c\";1.234.567\r\n\"d\"",
                                                  u"String,Float", 1, 4, QDate(2024, 3, 5), &wrong);
        QCOMPARE(amounts[0].points[0].value, 74.14);
        QCOMPARE(amounts[1].points[0].value, 1234.5);
        QCOMPARE(wrong, QStringList("1.234.567"));
    }

    void labelsToDraw_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("x");
        QTest::addColumn<QString>("drawn"); // with "?" in front when it's none of its type
        const auto row = [](const char *type, const char *x, const char *drawn) {
            QTest::addRow("%s %s", type, x) << type << x << QString(drawn);
        };
        row("String", "Jan", "Jan");
        row("Numeric", "-12", "-12");
        row("Numeric", "", "0");
        row("Numeric", "1.234", "?1.234");
        row("Numeric", "jan", "?jan");
        row("Float", "12,5", "12.50");
        row("Float", "1.234,50", "1234.50");
        row("Float", "N/D", "?N/D");
        row("Date", "30112024", "30112024");
        row("Date", "2024-11-30", "30112024");
        row("Date", "30/11/2024", "?30/11/2024");
        row("Date", "31022024", "?31022024");
        row("Date", "", "05032024");
        row("Date", "00000000", "05032024");
    }
    void labelsToDraw()
    {
        QFETCH(QString, type);
        QFETCH(QString, x);
        const ChartRow row = chartRows(QString(x + ";1"), QString(type + ",Numeric"), 1, 1, QDate(2024, 3, 5)).value(0);
        QTEST((row.isUnread ? "?" : "") + row.x, "drawn");
    }

    // "1.234" may be a thousand or a little more than one.
    void wholeValues()
    {
        QStringList wrong;
        const auto rows = chartRows(u"a;1234\nb;1.234\nc;12.50\nd;1.234,50\ne;0.125\nf;-1.234", u"String,Numeric", 1, 6,
                                    QDate(2024, 3, 5), &wrong);
        QList<double> values;
        for (const ChartRow &row : rows)
            values += row.points[0].value;
        QCOMPARE(values, QList<double>({1234, 0, 12.5, 1234.5, 0.125, 0}));
        QCOMPARE(wrong, QStringList({"1.234", "-1.234"}));
    }
};

QTEST_GUILESS_MAIN(ChartTest)
#include "chart_test.moc"
