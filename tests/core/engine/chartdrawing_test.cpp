#include "engine/chart.h"
#include "platform/imagecanvas.h"
#include "recordingcanvas.h"

#include <QRandomGenerator>
#include <QTest>

namespace {

// Nothing but what stands for the values.
TobGraphic plainChart(const QString &rows, int series)
{
    TobGraphic chart;
    chart.Width = 400;
    chart.Height = 300;
    chart.Settings.valueTypes = "String,Float";
    chart.Settings.rows = 20;
    chart.Settings.seriesCount = series;
    chart.Settings.legendVisible = chart.Settings.x.visible = chart.Settings.y.visible = false;
    for (ChartSeries &each : chart.Settings.series)
        each.barBorder = false;
    chart.Values = rows;
    return chart;
}

QList<QRect> columns(const TobGraphic &chart, int color)
{
    RecordingCanvas canvas;
    RenderState state;
    DrawChart(state, chart, canvas);
    QList<QRect> found;
    for (const RecordingCanvas::Filled &filled : canvas.fills)
        if (filled.color == color && !filled.box.isEmpty())
            found += filled.box;
    return found;
}

} // namespace

class ChartDrawingTest : public QObject
{
    Q_OBJECT

    const int first = ChartSettings().series[0].color, second = ChartSettings().series[1].color;

private slots:
    void columnsAreAsHighAsTheirValues()
    {
        TobGraphic chart = plainChart("\"a\";40;-1;20;-1\r\n\"b\";-20;-1;80;255", 2);
        const QList<QRect> one = columns(chart, first), two = columns(chart, second), own = columns(chart, 255);
        QCOMPARE(one.size(), 2);
        QCOMPARE(two.size(), 1);
        QCOMPARE(own.size(), 1);
        QVERIFY(qAbs(one[0].height() - 2 * two[0].height()) <= 2);
        QVERIFY(qAbs(own[0].height() - 2 * one[0].height()) <= 2);
        QVERIFY(qAbs(one[1].y() - one[0].y() - one[0].height()) <= 1); // downwards from zero
        QVERIFY(one[0].x() + one[0].width() <= two[0].x());            // side by side

        chart.Settings.stacked = true;
        const QRect below = columns(chart, first)[0], above = columns(chart, second)[0];
        QCOMPARE(below.x(), above.x());
        QVERIFY(qAbs(above.y() + above.height() - below.y()) <= 1);

        // A line among them stands for itself, and takes no height from them.
        chart = plainChart("\"a\";1000;-1;10;-1;500;255", 3);
        chart.Settings.stacked = true;
        chart.Settings.series[1].type = ChartSeries::Line;
        QVERIFY(qAbs(columns(chart, first)[0].height() - 2 * columns(chart, 255)[0].height()) <= 2);
    }

    void fixedScale()
    {
        TobGraphic chart = plainChart("\"a\";150\r\n\"b\";50", 1);
        chart.Settings.y.automatic = chart.Settings.y.automaticMaximum = false;
        chart.Settings.y.maximum = "100.00";
        const QList<QRect> found = columns(chart, first);
        QVERIFY(qAbs(found[0].height() - 2 * found[1].height()) <= 2); // what is higher is cut
    }

    void turnedCharts()
    {
        TobGraphic chart = plainChart("\"a\";40\r\n\"b\";20", 1);
        const QRect upright = columns(chart, first)[0];
        std::swap(chart.Width, chart.Height);
        chart.Rotation = 90; // its top is on the right
        const QRect turned = columns(chart, first)[0];
        QCOMPARE(turned.size(), upright.size().transposed());
        QCOMPARE(turned.topLeft(), QPoint(300 - upright.y() - upright.height(), upright.x()));
    }

    void textsOfALegend()
    {
        TobGraphic chart = plainChart("\"Energia\";40\r\n\"Impostos\";20", 1);
        chart.Settings.legendVisible = true;
        chart.Settings.series[0].description = "Valores";
        const auto texts = [&chart] {
            RecordingCanvas canvas;
            RenderState state;
            DrawChart(state, chart, canvas);
            return canvas.textsOnly();
        };
        QCOMPARE(texts(), QStringList{"Valores"});
        chart.Settings.series[0].type = ChartSeries::Pie;
        QCOMPARE(texts(), QStringList({"Energia", "Impostos"}));
        chart.Settings.legendKind = 2;
        QCOMPARE(texts(), QStringList({"40,00 Energia", "20,00 Impostos"}));
    }

    void roomForLabels()
    {
        TobGraphic chart =
            plainChart("\"Janeiro\";40\r\n\"Fevereiro\";20\r\n\"Março\";80\r\n\"Abril\";20\r\n\"Maio\";100\r\n"
                       "\"Junho\";20\r\n\"Julho\";20\r\n\"Agosto\";20\r\n\"Setembro\";20\r\n\"Outubro\";20",
                       1);
        const auto labels = [&chart] {
            RecordingCanvas canvas;
            RenderState state;
            DrawChart(state, chart, canvas);
            return canvas.textsOnly();
        };
        ChartAxis &x = chart.Settings.x, &y = chart.Settings.y;
        y.visible = true;
        const qsizetype usual = labels().size();
        QVERIFY(usual >= 6);
        y.labelMinimumSpace = 100;
        QVERIFY(labels().size() <= usual / 2);
        y.labelMinimumSpace = 10;
        y.labelSpace = 40;
        QVERIFY(labels().size() <= usual / 2);

        y.visible = false;
        x.visible = true;
        x.labelFont.size = 12;
        QVERIFY(labels().size() < 10);
        x.labelStretch = true;
        QCOMPARE(labels().size(), 10);

        x.visible = false;
        y.visible = true;
        y.labelSpace = 0;
        y.increment = "50.00"; // also where the ends of the scale are left to the values
        QCOMPARE(labels(), QStringList({"0,00", "50,00", "100,00"}));
        y.increment = "1.00";
        y.labelAngle = 90; // each takes its length
        QVERIFY(labels().size() < usual);
    }

    // An amount keeps all of its digits, and the title can be read where the amounts have other room.
    void amountsAtTheEdges()
    {
        TobGraphic chart = plainChart(QString("\"a\";1234567.89\r\n").repeated(12), 1);
        ChartSettings &settings = chart.Settings;
        settings.left = settings.right = 0;
        settings.sideMargin = settings.y.automatic = false;
        settings.y.automaticMinimum = settings.y.automaticMaximum = false;
        settings.y.maximum = "1234567.89";
        settings.series[0].type = ChartSeries::Line;
        settings.series[0].marksVisible = true;
        settings.title.text = "Vendas";
        RecordingCanvas canvas;
        RenderState state;
        DrawChart(state, chart, canvas);
        const int title = canvas.texts[0].at.y();
        const QList<QRect> marks = columns(chart, settings.series[0].markColor);
        QCOMPARE(marks.size(), 12);
        for (const QRect &mark : marks) {
            QVERIFY(mark.x() >= 0 && mark.x() + mark.width() <= chart.Width);
            QVERIFY(mark.y() > title + 10);
        }
    }

    void labelsOfThePreviewArePrinted()
    {
        QString months;
        for (const char *month : {"JAN", "FEV", "MAR", "ABR", "MAI", "JUN", "JUL", "AGO", "SET", "OUT", "NOV", "DEZ"})
            months += QStringLiteral("\"%1\";100\r\n").arg(QLatin1String(month));
        TobGraphic chart = plainChart(months, 1);
        chart.Settings.x.visible = true;
        const auto labels = [&chart](int width, int dpi) {
            chart.Width = width * dpi / 96;
            chart.Height = 200 * dpi / 96;
            RecordingCanvas canvas(dpi);
            RenderState state;
            DrawChart(state, chart, canvas);
            return canvas.texts.size();
        };
        QCOMPARE(labels(320, 600), 12);
        for (const int width : {130, 260, 280, 320})
            QCOMPARE(labels(width, 96), labels(width, 600));
    }

    // Whatever stands in a project, the chart is drawn or left away.
    void oddSettings()
    {
        QRandomGenerator random(42);
        const QStringList lines = ChartSettings().text().split("\r\n", Qt::SkipEmptyParts);
        const QStringList values{"-1", "0", "1", "3", "100", "32000", "TRUE", "FALSE", "", "x"};
        const QStringList series{"a,1,255,S,S,1,S,0,Arial,8,,5,3,S,S,S,S,N,N", "b,2,0,S,S", "c,3,0,S,S,1,S", "d"};
        QImage image(200, 150, QImage::Format_RGB32);
        ImageCanvas canvas(image, 96);
        for (int i = 0; i < 300; ++i) {
            QStringList changed = lines;
            for (int change = 0; change < 12; ++change) {
                QString &line = changed[random.bounded(int(changed.size()))];
                const QStringList &from = line.startsWith("ESERIE") && !line.startsWith("ESERIES") ? series : values;
                line = line.section('=', 0, 0) + '=' + from[random.bounded(int(from.size()))];
            }
            TobGraphic chart = plainChart("1;5;-1;-7;3;1e300\r\n2;-8\r\n;\r\n9;0;0;0", 1);
            chart.Settings = ChartSettings::parse(changed.join("\r\n"));
            chart.Settings.rows = i % 6;
            chart.Rotation = i % 4 * 90;
            chart.Width = 1 + random.bounded(200);
            chart.Height = 1 + random.bounded(150);
            RenderState state;
            DrawChart(state, chart, canvas);
        }
    }
};

QTEST_MAIN(ChartDrawingTest)
#include "chartdrawing_test.moc"
