#include "formats/chartsettings.h"

#include "platform/numberformat.h"
#include "platform/text.h"

#include <QHash>
#include <QStringBuilder>

namespace {

constexpr int White = 16777215;
constexpr QStringView Start = u"@CNFGRAPH@", Values = u"@VALUES@", LineBreak = u"@$";

QString withoutCommas(QString text)
{
    return text.remove(u',').remove(u'\r').remove(u'\n');
}

QChar letterOf(bool yes)
{
    return yes ? u'S' : u'N';
}

// Each key of the format once, in its order: reading and writing walk the same list. The spelling is the format's.

template <class Caption, class Visit> void eachCaptionKey(QStringView prefix, Caption &caption, Visit &visit)
{
    visit.lines(prefix % u"DESC", caption.text);
    visit(prefix % u"VISIBLE", caption.visible);
    visit(prefix % u"AJTFRAME", caption.floating);
    visit(prefix % u"ALIN", caption.alignment);
    visit(prefix % u"FONT", caption.font);
    visit(prefix % u"BVISIBLE", caption.border.visible);
    visit(prefix % u"BWIDTH", caption.border.width);
    visit(prefix % u"BCOLOR", caption.border.color);
    visit(prefix % u"BSTYLE", caption.border.style);
    visit(prefix % u"BACKCOLOR", caption.backColor);
    visit(prefix % u"BRUSHCOLOR", caption.brushColor);
    visit(prefix % u"BRUSHSTYLE", caption.brushStyle);
}

template <class Axis, class Visit> void eachAxisKey(QStringView prefix, Axis &axis, Visit &visit)
{
    visit(prefix % u"VISIVEL", axis.visible);
    visit(prefix % u"VALUESFORMAT", axis.valuesFormat);
    visit(prefix % u"DATETIMEFORMAT", axis.dateFormat);
    if (prefix == u"X") {
        visit(prefix % u"LABELTAM", axis.labelSize);
        visit(prefix % u"LABELSTRECH", axis.labelStretch);
    }
    visit(prefix % u"EAUTOMATICA", axis.automatic);
    visit(prefix % u"EMINIMOAUTOMATICO", axis.automaticMinimum);
    visit(prefix % u"EMAXIMOAUTOMATICO", axis.automaticMaximum);
    visit(prefix % u"MINIMUM", axis.minimum);
    visit(prefix % u"MAXIMUM", axis.maximum);
    visit(prefix % u"INCREMENT", axis.increment);
    visit(prefix % u"TITULO", axis.title);
    visit(prefix % u"TITULOFONT", axis.titleFont);
    visit(prefix % u"LABELVISIVEL", axis.labelsVisible);
    visit(prefix % u"LABELSFONT", axis.labelFont);
    visit(prefix % u"LABELESPVERTIVAL", axis.labelSpace);
    visit(prefix % u"LABELANGULO", axis.labelAngle);
    visit(prefix % u"LABELMINHORIZONTAL", axis.labelMinimumSpace);
    visit(prefix % u"TICKGRID", axis.grid);
    visit(prefix % u"TICKGRIDCENTER", axis.gridCentred);
    visit(prefix % u"TICKTAM", axis.tickLength);
    visit(prefix % u"TICKMINORTAM", axis.minorTickLength);
    visit(prefix % u"TICKMINORQTD", axis.minorTicks);
    visit(prefix % u"POSPOS", axis.position);
    visit(prefix % u"POSINI", axis.start);
    visit(prefix % u"POSFIM", axis.end);
}

template <class Settings, class Visit> void eachKey(Settings &chart, Visit visit)
{
    visit("ECONFIG", chart.valueTypes);
    visit("ELINHAS", chart.rows);
    visit("ESERIES", chart.seriesCount);
    visit("EBARWIDTH", chart.barWidth);
    visit("EBAROFFSET", chart.barOffset);
    visit.digit("EBARSIDES", chart.stacked);
    visit("EBARSIDEMARGIN", chart.sideMargin);
    for (size_t i = 0; i < chart.series.size(); ++i)
        visit("ESERIE" + QString::number(i + 1), chart.series[i]);

    visit("GMLEFT", chart.left);
    visit("GMRIGHT", chart.right);
    visit("GMTOP", chart.top);
    visit("GMBOTTOM", chart.bottom);
    eachCaptionKey(u"GT", chart.title, visit);
    eachCaptionKey(u"GR", chart.footer, visit);

    visit("GPGRAFICO", chart.chartBorder);
    visit("GPBORDA", chart.panelBorder);
    visit("GPCOLOR", chart.panelColor);
    visit("GPGVISIVEL", chart.gradient);
    visit("GPGCOLORINI", chart.gradientStart);
    visit("GPGCOLORFIM", chart.gradientEnd);
    visit("GPPEVISIVEL", chart.leftWall.visible);
    visit("GPPECOLOR", chart.leftWall.color);
    visit("GPPIVISIVEL", chart.bottomWall.visible);
    visit("GPPICOLOR", chart.bottomWall.color);
    visit("GPPFVISIVEL", chart.backWall.visible);
    visit("GPPFCOLOR", chart.backWall.color);
    visit("GP3DVISIVEL", chart.threeD);
    visit("GP3D3D", chart.depth);
    visit("GP3DORTOGONAL", chart.orthogonal);
    visit("GP3DZOOMTEXT", chart.zoomText);
    visit("GP3DZOOM", chart.zoom);
    visit("GP3DROTACAO", chart.rotation);
    visit("GP3DELEVACAO", chart.elevation);
    visit("GP3DHORIZONTAL", chart.horizontal);
    visit("GP3DVERTICAL", chart.vertical);
    visit("GP3DPERSPECTIVA", chart.legendShadow);

    visit("GLVISIBLE", chart.legendVisible);
    visit("GLBACKCOLOR", chart.legendBackColor);
    visit("GLFONT", chart.legendFont);
    visit("GLBVISIBLE", chart.legendBorder.visible);
    visit("GLBWIDTH", chart.legendBorder.width);
    visit("GLBCOLOR", chart.legendBorder.color);
    visit("GLBSTYLE", chart.legendBorder.style);
    visit("GLPOSICAO", chart.legendPosition);
    visit("GLAFASTAMENTO", chart.legendDistance);
    visit("GLTIPO", chart.legendKind);
    visit("GLDIST", chart.legendMargin);
    visit("GLLARGURA", chart.legendColorWidth);
    visit("GLMAXPOINTPERPAGE", chart.pointsPerPage);
    visit("GLAJUSTALASTPAGE", chart.adjustLastPage);

    eachAxisKey(u"X", chart.x, visit);
    eachAxisKey(u"Y", chart.y, visit);
}

class Reader
{
public:
    explicit Reader(const QHash<QString, QString> &values) : values(values) {}

    template <class Value> void operator()(const QString &key, Value &value) const
    {
        if (const auto found = values.find(key); found != values.end())
            read(*found, value);
    }
    void lines(const QString &key, QString &value) const
    {
        (*this)(key, value);
        value.replace(LineBreak.toString(), QStringLiteral("\n"));
    }
    void digit(const QString &key, bool &value) const { value = values.value(key) == u"1"; }

private:
    static void read(const QString &text, QString &value) { value = text; }
    static void read(const QString &text, bool &value) { value = text == u"TRUE"; }
    static void read(const QString &text, int &value) { value = intOr(text, value); }
    static void read(const QString &text, ChartFont &value) { value = ChartFont::parse(text); }
    static void read(const QString &text, ChartSeries &value) { value = ChartSeries::parse(text); }

    const QHash<QString, QString> &values;
};

class Writer // of lines, "KEY=value"
{
public:
    explicit Writer(QStringList &text) : text(text) {}

    template <class Value> void operator()(const QString &key, const Value &value) const
    {
        text += key % u'=' % written(value);
    }
    void lines(const QString &key, QString value) const
    {
        value.replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
        (*this)(key, value.replace(u'\n', LineBreak.toString()));
    }
    void digit(const QString &key, bool value) const { (*this)(key, int(value)); }

private:
    static QString written(QString value) { return value.remove(u'\r').remove(u'\n'); } // it would open a line
    static QString written(bool value) { return value ? QStringLiteral("TRUE") : QStringLiteral("FALSE"); }
    static QString written(int value) { return QString::number(value); }
    static QString written(const ChartFont &value) { return value.text(); }
    static QString written(const ChartSeries &value) { return value.text(); }

    QStringList &text;
};

QStringList settingLines(const ChartSettings &chart)
{
    QStringList lines;
    eachKey(chart, Writer(lines));
    return lines;
}

qsizetype endOfLine(const QString &text, qsizetype at) // behind its line break
{
    while (at < text.size() && text[at] != u'\r' && text[at] != u'\n')
        ++at;
    at += at < text.size() && text[at] == u'\r';
    return at + (at < text.size() && text[at] == u'\n');
}

// Where the line begins that readers take a key from: the first one, in any letter case. The key ends with "=".
qsizetype lineOf(const QString &text, QStringView key)
{
    for (qsizetype at = 0; at < text.size(); at = endOfLine(text, at)) {
        const QStringView line = QStringView(text).sliced(at);
        if (line.startsWith(Values))
            break;
        if (line.startsWith(key, Qt::CaseInsensitive))
            return at;
    }
    return -1;
}

// Whole numbers become 1 and switches are off; texts stay.
struct Emptier
{
    template <class Value> void operator()(const QString &, Value &) const {}
    void operator()(const QString &, int &value) const { value = 1; }
    void operator()(const QString &, bool &value) const { value = false; }
    void operator()(const QString &, ChartFont &value) const { value = {}; }
    void operator()(const QString &, ChartSeries &value) const { value = ChartSeries::parse({}); }
    void lines(const QString &, QString &) const {}
    void digit(const QString &, bool &value) const { value = false; }
};

// With a line for each key, in its place and with the default that the chart was drawn with. What it has stays.
QString completed(QStringView text)
{
    if (text.trimmed().isEmpty())
        return ChartSettings().text();
    QString result = text.toString();
    qsizetype next = result.startsWith(Start) ? endOfLine(result, 0) : 0;
    for (const QString &line : settingLines(ChartSettings())) {
        const QStringView key = QStringView(line).first(line.indexOf(u'=') + 1);
        if (const qsizetype at = lineOf(result, key); at >= 0) {
            next = endOfLine(result, at);
            continue;
        }
        const bool isCut = next > 0 && result[next - 1] != u'\n' && result[next - 1] != u'\r'; // the last line
        const QString added = (isCut ? u"\r\n" : u"") % line % u"\r\n";
        result.insert(next, added);
        next += added.size();
    }
    return result;
}

} // namespace

ChartFont ChartFont::parse(QStringView text)
{
    const QList<QStringView> parts = text.split(u',');
    const QStringView name = parts.value(1), style = parts.value(3);
    ChartFont font;
    font.color = intOr(parts.value(0), 0);
    if (!name.isEmpty())
        font.name = name.toString();
    font.size = intOr(parts.value(2), 10);
    font.bold = style.contains(u'B');
    font.italic = style.contains(u'I');
    font.underline = style.contains(u'U');
    font.strikeOut = style.contains(u'S');
    return font;
}

QString ChartFont::text() const
{
    QString style;
    for (const auto &[active, letter] : {std::pair{bold, u'B'}, {italic, u'I'}, {underline, u'U'}, {strikeOut, u'S'}})
        if (active)
            style += letter;
    return QString::number(color) % u',' % withoutCommas(name) % u',' % QString::number(size) % u',' % style;
}

ChartSeries ChartSeries::parse(QStringView text)
{
    // Where no comma is left, a field is empty and the rest stays for the last one.
    const auto next = [&text] {
        const qsizetype comma = text.indexOf(u',');
        const QStringView field = text.first(qMax<qsizetype>(0, comma));
        text = text.sliced(comma + 1);
        return field;
    };
    const auto number = [&] { return intOr(next(), 1); };
    const auto yes = [&] { return next() == u"S"; };

    ChartSeries series;
    series.description = next().toString();
    series.type = number();
    if (series.type != Bar && series.type != Line)
        series.type = Pie;
    series.color = number();
    series.inLegend = yes();
    series.marksVisible = yes();
    series.markColor = number();
    series.markBorder = yes();
    QString font = next().toString();
    for (int i = 0; i < 3; ++i)
        font += u',' % next();
    series.markFont = ChartFont::parse(font);
    series.patternColor = number();
    series.patternStyle = number();
    series.minimumLine = yes();
    series.averageLine = yes();
    series.maximumLine = yes();
    series.barBorder = yes();
    return series;
}

QString ChartSeries::text() const
{
    return withoutCommas(description) % u',' % QString::number(type) % u',' % QString::number(color) % u',' %
           letterOf(inLegend) % u',' % letterOf(marksVisible) % u',' % QString::number(markColor) % u',' %
           letterOf(markBorder) % u',' % markFont.text() % u',' % QString::number(patternColor) % u',' %
           QString::number(patternStyle) % u',' % letterOf(minimumLine) % u',' % letterOf(averageLine) % u',' %
           letterOf(maximumLine) % u',' % letterOf(barBorder) % u",N,N";
}

ChartSettings::ChartSettings()
{
    static constexpr int Colors[] = {12632256, 8421504, 0, 255, 16711680, 32768, 128, 32896, 65280, 8388736};
    for (size_t i = 0; i < series.size(); ++i) {
        series[i].description = QStringLiteral("Serie %1").arg(i + 1);
        series[i].color = Colors[i];
    }
    title.font.size = 14;
    title.font.bold = true;
    x.valuesFormat = QStringLiteral("d/M/yyyy");
    x.dateFormat = QStringLiteral("DD/MM/AAAA");
    y.valuesFormat = QStringLiteral("#,##0.00");
    y.labelMinimumSpace = 10;
}

const ChartSettings &ChartSettings::dialogStandIn()
{
    static const ChartSettings known = [] {
        const ChartSettings fresh;
        ChartSettings chart;
        eachKey(chart, Emptier());
        chart.barWidth = fresh.barWidth;
        chart.barOffset = fresh.barOffset;
        chart.left = chart.right = chart.top = chart.bottom = fresh.left;
        for (ChartCaption *const caption : {&chart.title, &chart.footer}) {
            caption->alignment = 0;
            caption->backColor = White;
        }
        for (int *const color : {&chart.panelColor, &chart.gradientStart, &chart.gradientEnd, &chart.leftWall.color,
                                 &chart.bottomWall.color, &chart.backWall.color, &chart.legendBackColor})
            *color = White;
        chart.depth = fresh.depth;
        chart.zoom = fresh.zoom;
        chart.pointsPerPage = 0;
        chart.legendMargin = chart.legendColorWidth = fresh.legendMargin;
        chart.legendShadow = fresh.legendShadow;
        chart.x.labelSize = 0;
        return chart;
    }();
    return known;
}

ChartSettings ChartSettings::parse(QStringView text, const ChartSettings &standIn)
{
    ChartSettings chart = standIn;
    QHash<QString, QString> values;
    const QStringList lines = linesOf(text);
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QString &line = lines[i];
        if (line == Values) {
            for (const QString &row : lines.sliced(i + 1))
                chart.sampleRows += row % u"\r\n";
            break;
        }
        const qsizetype sign = line.indexOf(u'=');
        if (sign < 0)
            continue;
        if (const QString key = upper(QStringView(line).first(sign)); !values.contains(key)) // the first one counts
            values.insert(key, line.sliced(sign + 1));
    }
    eachKey(chart, Reader(values));
    chart.seriesCount = qBound(1, chart.seriesCount, int(chart.series.size()));
    return chart;
}

QString ChartSettings::text() const
{
    return Start % u"\r\n" % settingLines(*this).join(QStringLiteral("\r\n")) % u"\r\n" % Values % u"\r\n" % sampleRows;
}

QString withChartChanges(QStringView text, const ChartSettings &before, const ChartSettings &after)
{
    QString result = completed(text);
    const QStringList was = settingLines(before), now = settingLines(after);
    for (qsizetype i = 0; i < now.size(); ++i) {
        if (now[i] == was[i])
            continue;
        const qsizetype at = lineOf(result, QStringView(now[i]).first(now[i].indexOf(u'=') + 1));
        qsizetype end = at;
        while (end < result.size() && result[end] != u'\r' && result[end] != u'\n')
            ++end;
        result.replace(at, end - at, now[i]);
    }
    return result;
}

QString shownChartValue(QStringView stored)
{
    return stored.startsWith(u'[') ? stored.toString()
                                   : fixedNumber(chartValue(stored), 2, NumberFormat::brazilian(), true);
}

double chartValue(QStringView stored)
{
    double value = 0;
    return parseNumber(stored, value) ? value : 0;
}

QStringView chartField(QStringView value)
{
    return value.startsWith(u'[') && value.size() > 2 ? value.sliced(1, value.size() - 2) : QStringView();
}
