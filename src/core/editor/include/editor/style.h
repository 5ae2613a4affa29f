#pragma once

#include "editor/pageeditor.h"

// How the selected objects look. A dialog begins with the values of the reference object; what it answers goes into
// every selected object that has such a thing. None of this is in the undo journal.

// Turns the objects to an angle (0, 90, 180, 270), each by its own difference, within the box around all of them.
Result<> rotate(PageEditor &editor, int angle);

struct FontChoice
{
    QString name;
    int size = 10, color = 0;
    bool bold = false, italic = false, underline = false, strikeOut = false;
};
FontChoice fontOf(const ObjectRecord &object);
Result<> setFont(PageEditor &editor, const FontChoice &font); // character sets stay
Result<> setFontColor(PageEditor &editor, int color);

// Which of the text style's controls fit an object.
enum class TextClass { BoxTitle = 1, Memo = 2, Text = 3 };
TextClass textClassOf(const ObjectRecord &object);
struct TextObjectStyle
{
    char transparent = 'S'; // FONTTRANSPARENT
    char border = 'N';      // 'S', 'N' or 'X'
    char wordWrap = 'N';    // 'S', 'X' with dots, 'N'; titles of boxes have none
    int fillColor = 0xFFFFFF, borderColor = 0;
    int formatBorder = 0;
    char autoSize = 'N';
    std::optional<std::pair<int, int>> spacing; // of characters and lines; of Memo, Edit, Label, Expression and ViaText
};
TextObjectStyle textStyleOf(const ObjectRecord &object);
Result<> setTextStyle(PageEditor &editor, const TextObjectStyle &style);

struct BoxStyle
{
    char cornerSize = 'G'; // 'P', 'M' or 'G'
    char roundLU = 'N', roundRU = 'N', roundRD = 'N', roundLD = 'N';
    int brushColor = 0xFFFFFF, brushStyle = 1;
    std::array<LineRecord, 5> lines; // four sides and the inner grid
    int columns = 1, rows = 1;
};
BoxStyle boxStyleOf(const ObjectRecord &object);
Result<> setBoxStyle(PageEditor &editor, const BoxStyle &style); // of boxes and group boxes

Result<> setLineStyle(PageEditor &editor, const LineRecord &style); // of lines
// Of lines: 0 horizontal, 1 vertical, 2 falling, 3 rising. They keep their length as far as the page has room for it.
Result<> setLineDirection(PageEditor &editor, int direction);

// Codes whose bubbles a machine reads. Their columns mean something else than those of other barcodes.
struct BubbleStyle
{
    bool outline = false;
    int color = 0;
    int size = 0; // 0 large, 1 medium, 2 small
    std::optional<QString> text{};
};
bool hasBubbles(const ObjectRecord &object);
BubbleStyle bubbleStyleOf(const ObjectRecord &object);
Result<> setBubbleStyle(PageEditor &editor, const BubbleStyle &style);

struct ImageStyle
{
    QSize size;
    char stretch = 'N'; // 'S', 'N' or 'A'
    QByteArray picture; // of an Image
};
ImageStyle imageStyleOf(const ObjectRecord &object);
Result<> setImageStyle(PageEditor &editor, const ImageStyle &style); // of pictures; charts have a dialog of their own

// The column setting of texts: 0 none, n x 100 + hundredths for columns of a fixed size, -n for spacing. Boxes keep the
// thickness of a side there.
bool hasColumnSpace(const ObjectRecord &object);
Result<> setColumnSpace(PageEditor &editor, int value);
