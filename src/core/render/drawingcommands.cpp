#include "render/drawingcommands.h"

#include "platform/rounding.h"
#include "render/renderers.h"

namespace {

int ParseIntParam(QStringView text)
{
    return text.trimmed().toInt(); // 0 for what is no number
}

Color ParseColourParam(QStringView text)
{
    const QStringView digits = text.trimmed();
    const auto part = [&](int at) { return ParseIntParam(digits.mid(at, 3)) & 0xFF; };
    return part(0) | part(3) << 8 | part(6) << 16;
}

// Inches with up to three decimals, in 1/96 inch.
int ParseMeasureParam(QStringView text)
{
    constexpr int Farthest = 100'000; // inches: whatever a data file says, places stay numbers
    const QStringView number = text.trimmed();
    const qsizetype point = number.indexOf(u'.');
    const int whole = qBound(-Farthest, ParseIntParam(point < 0 ? number : number.first(point)), Farthest);
    int thousandths = 0;
    if (point >= 0) {
        const QStringView decimals = number.sliced(point + 1).left(3);
        thousandths = qAbs(ParseIntParam(decimals));
        for (qsizetype i = decimals.size(); i < 3; ++i)
            thousandths *= 10;
    }
    return int(scaleHalfEven(whole * 1000 + (number.startsWith(u'-') ? -thousandths : thousandths), 96, 1000));
}

char ParseFlagParam(QStringView text)
{
    return text.trimmed().compare(u"S", Qt::CaseInsensitive) == 0 ? 'S' : 'N';
}

int thicknessFrom(QStringView text)
{
    return qBound(1, ParseIntParam(text), 16);
}

// The parameters of a command. One that stands before a comma is given, even when it is empty.
class Parameters
{
public:
    explicit Parameters(QStringView line) : rest(line.sliced(4)) {}

    template <class Value, class Reader> void read(Value &value, Reader reader)
    {
        if (rest.isEmpty()) {
            closed = true;
            return;
        }
        const qsizetype comma = rest.indexOf(u',');
        value = reader(comma < 0 ? rest : rest.first(comma));
        rest = comma < 0 ? QStringView() : rest.sliced(comma + 1);
        closed = comma < 0;
    }
    // The last parameter of some commands takes the rest of the line, commas included.
    template <class Value, class Reader> void readRest(Value &value, Reader reader)
    {
        if (!closed)
            value = reader(rest);
    }

private:
    QStringView rest;
    bool closed = false;
};

char16_t commandOf(QStringView line)
{
    return line.size() >= 4 && line[3] == u',' ? line[2].toUpper().unicode() : u'\0';
}

void readFont(DrawCommandState &command, Parameters parameters)
{
    command.Face = nullptr;
    parameters.read(command.FontName, [](QStringView text) { return text.trimmed().toString(); });
    parameters.read(command.FontCharset, ParseIntParam);
    parameters.read(command.FontColor, ParseColourParam);
    parameters.read(command.FontSize, ParseIntParam);
    for (char *flag : {&command.Bold, &command.Italic, &command.Underline, &command.StrikeOut})
        parameters.read(*flag, ParseFlagParam);
}

struct TextPlace
{
    int x = 0, y = 0, alignment = 1;
};

TextPlace readText(DrawCommandState &command, Parameters parameters)
{
    TextPlace place;
    parameters.read(place.x, ParseMeasureParam);
    parameters.read(place.y, ParseMeasureParam);
    parameters.read(place.alignment, ParseIntParam);
    parameters.readRest(command.Text, [](QStringView text) { return text.toString(); });
    if (command.FontName.isEmpty()) {
        static_cast<ObjectFont &>(command) = ObjectFont();
        command.FontName = QStringLiteral("Arial");
    }
    return place;
}

// From 1/96 inch of the record to dots of the page.
struct Placement
{
    const RenderState &state;
    const CommandPlace &place;

    int width(int units) const { return int(scaleCeil(units, state.RenderDpiX, 96)); }
    int height(int units) const { return int(scaleCeil(units, state.RenderDpiY, 96)); }
    QPoint at(int x, int y) const
    {
        return {width(x) + place.OriginX - place.MarginX, height(y) + place.OriginY - place.MarginY};
    }
    template <class Record> void put(Record &record, QPoint corner, QSize size) const
    {
        if (place.UpsideDown)
            corner = {place.PageWidth - corner.x() - size.width() - 2 * place.MarginX,
                      place.PageHeight - corner.y() - size.height() - 2 * place.MarginY};
        record.Left = corner.x();
        record.Top = corner.y();
        record.Width = size.width();
        record.Height = size.height();
    }
    int rotation() const { return place.UpsideDown ? 180 : 0; }
};

void drawText(RenderState &state, DrawCommandState &command, const Placement &placement, QStringView line,
              Canvas &canvas)
{
    const TextPlace place = readText(command, Parameters(line));
    TobLabel label;
    static_cast<ObjectFont &>(label) = command;
    if (label.FontSize < 1) // left empty
        label.FontSize = ObjectFont().FontSize;
    label.Text = command.Text;
    label.Rotation = placement.rotation();
    const QSize size = MeasureText(state, label, label.Text);
    QPoint corner = placement.at(place.x, place.y);
    if (place.alignment == 2)
        corner.rx() -= size.width();
    else if (place.alignment == 3)
        corner.rx() -= size.width() / 2;
    placement.put(label, corner, size);
    DrawLabel(state, label, canvas);
}

struct Corners
{
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    BoxSide pen{Black, 0, 1};
};

Corners readCorners(Parameters &parameters)
{
    Corners corners;
    for (int *measure : {&corners.x1, &corners.y1, &corners.x2, &corners.y2})
        parameters.read(*measure, ParseMeasureParam);
    parameters.read(corners.pen.Thickness, thicknessFrom);
    parameters.read(corners.pen.Color, ParseColourParam);
    return corners;
}

void drawLine(RenderState &state, const Placement &placement, QStringView line, Canvas &canvas)
{
    Parameters parameters(line);
    const Corners c = readCorners(parameters);
    TobLine record;
    record.Color = c.pen.Color;
    record.Thickness = c.pen.Thickness;
    record.Direction = c.y1 == c.y2 ? 0 : c.x1 == c.x2 ? 1 : c.y1 < c.y2 ? 2 : 3;
    const bool rising = record.Direction == 3;
    placement.put(record, placement.at(c.x1, rising ? c.y2 : c.y1),
                  {record.Direction == 1 ? 1 : placement.width(c.x2 - c.x1),
                   record.Direction == 0 ? 1 : placement.height(rising ? c.y1 - c.y2 : c.y2 - c.y1)});
    DrawLine(state, record, canvas);
}

void drawBox(RenderState &state, const Placement &placement, QStringView line, bool filled, Canvas &canvas)
{
    Parameters parameters(line);
    const Corners c = readCorners(parameters);
    TobBox box;
    box.Rotation = placement.rotation();
    box.Top1 = box.Right2 = box.Bottom3 = box.Left4 = c.pen;
    if (filled) {
        box.BrushColor = Black;
        box.BrushStyle = int(BrushStyle::Solid);
        box.CornerSize = 'P';
        parameters.read(box.BrushColor, ParseColourParam);
        for (char *corner : {&box.RoundLU, &box.RoundRU, &box.RoundRD, &box.RoundLD})
            parameters.read(*corner, ParseFlagParam);
        parameters.readRest(box.CornerSize, [](QStringView text) {
            return text == u"M" ? 'M' : text == u"G" ? 'G' : 'P';
        });
    }
    // The corners may be given in any order.
    placement.put(box, placement.at(qMin(c.x1, c.x2), qMin(c.y1, c.y2)),
                  {placement.width(qAbs(c.x2 - c.x1)), placement.height(qAbs(c.y2 - c.y1))});
    DrawBox(state, box, canvas);
}

} // namespace

void FollowCommandLine(DrawCommandState &command, QStringView line)
{
    switch (commandOf(line)) {
    case u'F':
        return readFont(command, Parameters(line));
    case u'T':
        readText(command, Parameters(line));
    }
}

void DrawCommandLine(RenderState &state, DrawCommandState &command, const CommandPlace &place, QStringView line,
                     Canvas &canvas)
{
    const Placement placement{state, place};
    switch (commandOf(line)) {
    case u'F':
        return readFont(command, Parameters(line));
    case u'T':
        return drawText(state, command, placement, line, canvas);
    case u'L':
        return drawLine(state, placement, line, canvas);
    case u'R':
    case u'B':
        return drawBox(state, placement, line, commandOf(line) == u'B', canvas);
    }
}
