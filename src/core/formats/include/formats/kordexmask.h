#pragma once

#include "platform/result.h"

#include <QPointF>
#include <QSize>

#include <functional>

class QIODevice;

// What a mask text of the print system KORDEX draws on a page. Places are dots of the 96-dpi page, counted from the
// corner of its margins; they may lie anywhere, also outside the page.
struct VTOBMASC
{
    QPoint place;
    QSize size{0, 0};
    int rotation = 0;
};

struct VTOBLINE : VTOBMASC
{
    bool isVertical = false;
    int style = 0, thickness = 1;
};

struct VTOBBOX : VTOBMASC
{
    bool roundLU = false, roundRU = false, roundRD = false, roundLD = false;
    std::optional<int> fillColor;
    int style = 0, thickness = 1; // of its frame
};

struct VTOBLABEL : VTOBMASC // the place is where its base line begins
{
    QString fontName{QStringLiteral("Arial")};
    int fontSize = 10;
    bool bold = false, italic = false;
    int alignment = 1, vAlignment = 1; // as objects have them
    QString text;
};

// Reads mask texts, one after another: font, offset, rotation and position hold on from each to the next, as they do
// in the printer.
class TTradutor
{
public:
    // An error ends the translation and comes back from it; a silent one gives it up.
    struct Events
    {
        std::function<Result<>()> OnLineRead; // before each line of the text takes effect
        std::function<Result<>(const VTOBLINE &)> OnLine;
        std::function<Result<>(const VTOBBOX &)> OnBox;
        std::function<Result<>(const VTOBLABEL &)> OnLabel;
    };
    Result<> Translate(QIODevice &mask, const Events &events);

private:
    class Tokens;
    struct Command;

    Result<> interpret(const QString &line, const Events &events);

    Result<> line(const Tokens &tokens, const Events &events);
    Result<> box(const Tokens &tokens, const Events &events);
    Result<> label(const Tokens &tokens, const Events &events);
    Result<> textLine(const Tokens &tokens, const Events &events);
    Result<> setPosition(const Tokens &tokens, const Events &events);
    Result<> setRotation(const Tokens &tokens, const Events &events);
    Result<> setOffset(const Tokens &tokens, const Events &events);
    Result<> setFont(const Tokens &tokens, const Events &events);

    QPointF offset; // inches
    VTOBLABEL next; // position, rotation and font of what is drawn next
    QString SymbolSet;
};

// A text line as it is printed: "\135" is the character 135 of the printer's symbol set.
QString decodeEscapes(QStringView text, QStringView symbolSet);
