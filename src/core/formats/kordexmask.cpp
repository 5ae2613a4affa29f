#include "formats/kordexmask.h"

#include "platform/canvas.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QIODevice>

#include <algorithm>
#include <cmath>

namespace {

constexpr int Grey = 0xC0C0C0, NoLine = int(PenStyle::Clear);
constexpr int LongestLine = 0x10000; // a file that is no text may have no line ends

int whole(double number)
{
    constexpr double Farthest = 1e6; // beyond any page, and margins can still be added
    return int(roundHalfEven(std::clamp(number, -Farthest, Farthest)));
}

int dots(double inches)
{
    return whole(inches * 96);
}

QString collapsed(QStringView line)
{
    QString text;
    for (const QChar c : line) {
        const bool isBlank = c == u' ' || c == u'\t';
        if (!isBlank || !text.endsWith(u' '))
            text += isBlank ? QChar(u' ') : c;
    }
    return text;
}

struct Typeface
{
    const char *codes, *name;
    bool bold = false, italic = false;
};
constexpr Typeface Typefaces[] = {
    {"lt11/", "Courier New"},
    {"lt12/lt14/", "Courier New", true},
    {"lt13/", "Courier New", false, true},
    {"lt101/", "Times New Roman"},
    {"lt102/", "Times New Roman", true},
    {"lt103/", "Times New Roman", false, true},
    {"lt104/", "Times New Roman", true, true},
    {"lt22/lt24/lt32/lt62/lt66/lt72/lt82/lt112/lt122/lt132/", "Arial", true},
    {"lt23/lt63/lt67/lt73/lt83/lt113/lt123/lt133/", "Arial", false, true},
    {"lt33/lt34/lt35/lt36/lt64/lt68/lt84/lt114/lt124/lt134/", "Arial", true, true},
};

} // namespace

class TTradutor::Tokens
{
public:
    explicit Tokens(const QString &text) : text(collapsed(text))
    {
        constexpr int Shortest = 4; // a shorter line is never taken apart
        if (this->text.size() < Shortest)
            all = {this->text};
        else
            all = this->text.split(u' ', Qt::SkipEmptyParts);
    }

    QString text; // with single blanks
    qsizetype count() const { return all.size(); }
    QString at(int place) const { return all.value(place); }
    QString from(int place) const { return all.mid(place).join(u' '); }

    std::optional<double> number(int place) const
    {
        bool ok = false;
        const double value = at(place).toDouble(&ok);
        return ok && std::isfinite(value) ? std::optional(value) : std::nullopt;
    }
    std::optional<QPointF> point(int place) const
    {
        const auto x = number(place), y = number(place + 1);
        return x && y ? std::optional(QPointF(*x, *y)) : std::nullopt;
    }
    std::optional<int> integer(int place) const
    {
        bool ok = false;
        const int value = at(place).toInt(&ok);
        return ok ? std::optional(value) : std::nullopt;
    }

private:
    QStringList all;
};

struct TTradutor::Command
{
    const char *name;
    Result<> (TTradutor::*run)(const Tokens &, const Events &);
};

Result<> TTradutor::Translate(QIODevice &mask, const Events &events)
{
    constexpr char EndOfText = 0x1A; // editors of older days close their files with it
    for (int number = 1; !mask.atEnd(); ++number) {
        QByteArray bytes = mask.readLine(LongestLine);
        if (bytes.isEmpty())
            return Error{QStringLiteral("A máscara não pôde ser lida: %1").arg(mask.errorString())};
        const qsizetype end = bytes.indexOf(EndOfText);
        if (end >= 0)
            bytes.truncate(end);
        while (bytes.endsWith('\n') || bytes.endsWith('\r'))
            bytes.chop(1);
        if (auto read = events.OnLineRead(); !read)
            return read;
        if (const auto done = interpret(fromAnsi(bytes), events); !done)
            return done.error().silent ? done
                                       : Error{QStringLiteral("Linha %1: %2").arg(number).arg(done.error().text)};
        if (end >= 0)
            break;
    }
    return {};
}

Result<> TTradutor::interpret(const QString &line, const Events &events)
{
    static constexpr Command commands[] = {
        {".fgline", &TTradutor::line},       {".fgmold", &TTradutor::box},       {".fgbox", &TTradutor::box},
        {".froundmold", &TTradutor::box},    {".froundbox", &TTradutor::box},    {".flabel", &TTradutor::label},
        {".fhdvd", &TTradutor::setPosition}, {".frot", &TTradutor::setRotation}, {".foffset", &TTradutor::setOffset},
        {".flt", &TTradutor::setFont},
    };
    const Tokens tokens(line);
    const QString first = tokens.at(0);
    if (first.trimmed().isEmpty() || first.startsWith(u'#'))
        return {};
    if (!first.startsWith(u'.'))
        return textLine(tokens, events);
    // The others draw nothing on the page; all lengths are inches, whatever ".fgesc" says.
    const auto command = std::ranges::find(commands, first, [](const Command &c) { return QLatin1String(c.name); });
    return command == std::end(commands) ? Result<>() : (this->*command->run)(tokens, events);
}

Result<> TTradutor::line(const Tokens &tokens, const Events &events)
{
    VTOBLINE line;
    static_cast<VTOBMASC &>(line) = next;
    constexpr int Least = 6;
    if (tokens.count() >= Least) {
        const auto place = tokens.point(1);
        const auto direction = tokens.integer(3), thickness = tokens.integer(5), style = tokens.integer(6);
        const auto length = tokens.number(4);
        line.place = {};
        if (place && direction && length && thickness && style) {
            line.place = {dots(place->x() + offset.x()), dots(place->y() + offset.y())};
            line.isVertical = *direction != 0;
            line.size = line.isVertical ? QSize(1, dots(*length)) : QSize(dots(*length), 1);
            line.thickness = *thickness;
            line.style = *style;
        }
    }
    return events.OnLine(line);
}

//     .fgmold      x y w h thickness style
//     .fgbox       x y w h fill - border
//     .froundmold  x y w h corners thickness
//     .froundbox   x y w h shade corners border
Result<> TTradutor::box(const Tokens &tokens, const Events &events)
{
    const QString command = tokens.at(0);
    const bool isRound = command.startsWith(QLatin1String(".fround")),
               isFilled = command.endsWith(QLatin1String("box"));
    VTOBBOX box;
    static_cast<VTOBMASC &>(box) = next;
    const auto corner = tokens.point(1), size = tokens.point(3);
    const bool isPlaced = corner && size;
    const QPointF place = (isPlaced ? *corner : QPointF()) + offset;
    box.place = {dots(place.x()), dots(place.y())};
    box.size = isPlaced ? QSize(dots(size->x()), dots(size->y())) : QSize(0, 0);

    const auto missing = [&] { return Error{QStringLiteral("faltam números no comando %1").arg(command)}; };
    if (isFilled) {
        const auto shade = tokens.integer(5), border = tokens.integer(7);
        if (!shade || !border)
            return missing();
        if (isRound)
            box.fillColor = *shade == 0 ? White : *shade == 100 ? Black : Grey;
        else
            box.fillColor = *shade == 0 ? Black : *shade == 2 || *shade == 3 ? Grey : White;
        if (*border == 0)
            box.style = NoLine;
    } else {
        const auto thickness = tokens.integer(isRound ? 6 : 5), style = isRound ? 0 : tokens.integer(6);
        if (!thickness || !style)
            return missing();
        box.thickness = *thickness;
        box.style = *style;
    }
    if (isRound) {
        const QString corners = tokens.at(isFilled ? 6 : 5);
        const auto isCut = [&](int place) { return corners.mid(place, 1) == u"0"; };
        box.roundLU = isCut(isFilled ? 0 : 3);
        box.roundRU = isCut(isFilled ? 1 : 2);
        box.roundRD = isCut(isFilled ? 2 : 1);
        box.roundLD = isCut(isFilled ? 3 : 0);
    }
    return events.OnBox(box);
}

Result<> TTradutor::textLine(const Tokens &tokens, const Events &events)
{
    VTOBLABEL label = next;
    label.text = decodeEscapes(tokens.text, SymbolSet);
    return events.OnLabel(label);
}

//     .flabel x y [w h] [alignment 1 to 9] [text]
Result<> TTradutor::label(const Tokens &tokens, const Events &events)
{
    constexpr int Top = 1, Bottom = 2, Middle = 3, Left = 1, Right = 2, Centred = 3;
    static constexpr std::pair<int, int> alignments[] = {{Left, Top},    {Left, Middle},    {Left, Bottom},
                                                         {Centred, Top}, {Centred, Middle}, {Centred, Bottom},
                                                         {Right, Top},   {Right, Middle},   {Right, Bottom}};
    VTOBLABEL label = next;
    if (tokens.count() > 2) {
        const QPointF place = tokens.point(1).value_or(QPointF()) + offset;
        label.place = {dots(place.x()), dots(place.y())};
        const int alignment = tokens.integer(5).value_or(1);
        std::tie(label.alignment, label.vAlignment) = alignments[alignment >= 1 && alignment <= 9 ? alignment - 1 : 0];
        label.text = tokens.from(6);
        if (label.text.startsWith(u'"') && label.text.endsWith(u'"'))
            label.text = label.text.mid(1).chopped(label.text.size() > 1 ? 1 : 0);
    }
    return events.OnLabel(label);
}

Result<> TTradutor::setPosition(const Tokens &tokens, const Events &)
{
    const QPointF place = tokens.point(1).value_or(QPointF()) + offset;
    next.place = {dots(place.x()), dots(place.y())};
    return {};
}

Result<> TTradutor::setRotation(const Tokens &tokens, const Events &)
{
    next.rotation = whole(tokens.number(1).value_or(0));
    return {};
}

Result<> TTradutor::setOffset(const Tokens &tokens, const Events &)
{
    offset = tokens.point(1).value_or(QPointF());
    return {};
}

Result<> TTradutor::setFont(const Tokens &tokens, const Events &)
{
    const VTOBLABEL plain;
    next.fontName = plain.fontName;
    next.fontSize = plain.fontSize;
    next.bold = next.italic = false;
    SymbolSet = QStringLiteral("10U");
    if (tokens.count() < 4)
        return {};
    const QString code = lower(tokens.at(1)) + u'/';
    SymbolSet = upper(tokens.at(2));
    if (const int size = whole(tokens.number(3).value_or(0)); size > 0)
        next.fontSize = size;
    for (const Typeface &face : Typefaces)
        if (QLatin1String(face.codes).contains(code)) {
            next.fontName = QLatin1String(face.name);
            next.bold = face.bold;
            next.italic = face.italic;
            break;
        }
    return {};
}
