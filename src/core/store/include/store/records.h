#pragma once

#include "platform/table.h"
#include "store/schemas.h"

#include <QByteArray>
#include <QString>

#include <array>
#include <optional>
#include <vector>

class Dataset;
class Row;

// The rows of a project as plain structs. Whoever draws many pages or edits reads these and no columns by name.
// Lengths are dots of the 96-dpi page unless said otherwise. Flags are letters as they are stored: 'S' is yes, and an
// empty column is 0. Colours are platform/canvas.h's. The defaults are those of a new row.

struct ProjectRecord
{
    QString description;
    QString printerName, printerDriver;
    int orientation = 1; // 1 portrait, 2 landscape
    int paperSize = 9;
    QString paperName{QStringLiteral("A4")};
    int width = 794, height = 1123;
    int widthUtil = 762, heightUtil = 1091; // what the printer can reach
    int topMin = 16, bottomMin = 16, leftMin = 16, rightMin = 16;
    int topMax = 364, bottomMax = 364, leftMax = 254, rightMax = 254;
    int binSource = 7; // see DecodeBinSource
    int duplex = 255;  // 1 simplex, 2 vertical, 3 horizontal, 255 the printer's own setting
    int copies = 1;
    int dataEntry = 1;                   // XCOLLATE: 0 allowed, 1 not allowed, 2 allowed with its own settings
    int resolution = 600;                // dpi
    char typeProject = 'F';              // data file: 'F' with page and record markers, 'T' plain lines
    int widthMm = 2100, heightMm = 2970; // 1/10 mm
    int scale = 0;                       // ESCALA, of the designer
    char grid = 'N';
    int version = 21;
    QString pdfOptions{QStringLiteral("2@S@G@V@0@V@@@J")}; // USERNAME, see ParsePdfOptions
    QString scriptAllowed{QStringLiteral("0")};            // SENHA: "1" runs the conversion script
    QString printOffset{QStringLiteral("0@0")};            // COMANDO, see ParseOffset
    QString trayList;                                      // DIRRET: a line "PPCC=tray" for each page and copy
    int gridSpacing = 12;
    int gridMode = 0;

    int measureDpi() const { return resolution > 0 ? resolution : 600; } // text is fitted at it
};

// The page as it is printed: a turned page, and one with its own paper, differ from the project's row.
struct PageGeometry
{
    int paperSize = 9;
    int rotation = 0;    // 0, 1 upside down, 90 the other orientation
    int orientation = 1; // 1 portrait, 2 landscape, 3 and 4 the same upside down
    int width = 0, height = 0, widthUtil = 0, heightUtil = 0;
    int topMin = 0, bottomMin = 0, leftMin = 0, rightMin = 0;
    int topMax = 0, bottomMax = 0, leftMax = 0, rightMax = 0;
    int topMargin = 0, bottomMargin = 0, leftMargin = 0, rightMargin = 0;
    int formTop = 0, formLeft = 0, formWidth = 0, formHeight = 0;

    bool operator==(const PageGeometry &) const = default;
};

struct PageRecord
{
    int code = 0; // CODPAGE
    QString description;
    int rotation = 0; // with 1000 x paper code when the page has its own paper
    int topMargin = 0, bottomMargin = 0, leftMargin = 0, rightMargin = 0;
    int order = 0;
    char onlyFirst = 'N';
    int labelLines = 1, labelColumns = 1; // at least 1 each
    char labelOrder = 'S';                // 'S' numbers the cells row by row
    char printLines = 'N';                // IMPLINES: division lines between the cells
    int lineColor = 0, lineStyle = 2, lineHeight = 1;
    int copies = 1;                                               // VIAS
    int formTop = 0, formLeft = 0, formWidth = 0, formHeight = 0; // the first cell
    int lineHor = -1, lineVer = -1;                               // guides, -1 none
    char frame = 'N';                                             // MOLDURA
    int frameColor = 0, frameStyle = 0, frameHeight = 1;
    QString adjustEach; // SUMARY: "1" for columns and lines whose labels move each by so much more, not once
    char adjustLeft = 'N', adjustTop = 'N';
    int adjustLeftBy = 0, adjustTopBy = 0;

    PageGeometry x; // the columns XWIDTH, XHEIGHT ...: worked out with the project's row, never stored

    int cells() const { return labelLines * labelColumns; }
};

struct FieldRecord
{
    int page = 0, code = 0; // CODPAGE, CODFIELD
    QString description;
    QString type{QStringLiteral("String")}; // TYPEFIELD
    QString value;                          // FIELDVALUE
    QString printMask;                      // EDITMASK
    QString sample;                         // RESULTMASK: the value as it is printed
    int size = 20, lines = 1, decimals = 0;
    int imageList = 0, imageItem = 0;
    QString barcodeType; // TYPECODBAR
    int order = 0;
    QString valueText; // FIELDVALUETEXT
    QString summary;   // SUMARY
    char isEntry = 'S';
    QString instructions;
    char required = 'S'; // OBRIGATORIO
    std::optional<double> rangeMin, rangeMax;
    int typedCase = 1, singleChoice = 0, aux3 = 0; // AUX1 to AUX3, see store/entrysettings.h
    QString combo;
    QString keyCode; // CONSISTFUNC: "PK", "AK1" to "AK9" or empty

    QString imageListName, imageItemName; // of the codes above
};

struct LineRecord
{
    int color = 0, style = 0, height = 0; // height in 1/290 inch, 0 the thinnest
};

// The numbers of stored files. What is known of each kind stands in store/objectkinds.h.
enum class ObjectKind : int {
    None,
    Box,
    Edit,
    CheckBox,
    Memo,
    Image,
    BarCode,
    Line,
    Label,
    VarImage,
    Expression,
    ViaText,
    GroupBox,
    TextBank,
    BarCodeBank,
    FileImage,
    Iif,
    Graphic,
    Last = Graphic
};
ObjectKind objectKindFrom(int stored); // None for a number that no kind has

struct ObjectRecord
{
    int page = 0, code = 0; // CODPAGE, CODOBJECT
    char editType = 0;      // 'V' for a text that is worked out
    QString description;
    ObjectKind type{};
    int rotation = 0;
    int order = 0;
    int left = 0, top = 0, width = 0, height = 0;
    int alignment = 1, vAlignment = 1;
    QString fontName{QStringLiteral("Arial")};
    int fontCharset = 0, fontColor = 0, fontSize = 10;
    char fontBold = 'N', fontItalic = 'N', fontUnderline = 'N', fontStrikeOut = 'N';
    char fontTransparent = 'S';
    char wordWrap = 'N'; // of a box: the size of its round corners
    int fontFillColor = 0xFFFFFF, fontBorderColor = 0;
    QString text;
    char boxRoundLU = 'N', boxRoundRU = 'N', boxRoundRD = 'N', boxRoundLD = 'N';
    int brushColor = 0xFFFFFF, brushStyle = 1;
    int lineDirection = 0;
    std::array<LineRecord, 5> lines; // the four sides of a box and its inner grid
    int boxColumns = 1, boxLines = 1;
    char border = 'N';
    int formatBorder = 0;
    QByteArray picture; // PICTUREDATA
    int resolution = 0;
    int field = 0; // CODFIELD, 0 none
    QString fieldName;
    QString sample; // RESULTMASK, of the field
    int imageList = 0, imageItem = 0;
    int fieldLines = 1;
    QString barcodeType;
    QString varLabel; // what belongs to the kind: expression, condition, chart, bank items ...
    char autoSize = 'N', stretch = 'N';
    char visible = 'S'; // 'N' hidden, 'P' hidden when printing
    QString visibleFunc, colorFunc, fontFunc, sizeFunc, styleFunc;

    // A text has two sides at most; its spacing is stored as the height of the others.
    int characterSpacing() const { return lines[2].height; }
    int lineSpacing() const { return lines[3].height; }
    void setSpacing(int ofCharacters, int ofLines)
    {
        lines[2].height = ofCharacters;
        lines[3].height = ofLines;
    }
};

struct ImageItemRecord
{
    int list = 0, code = 0;
    QString description;
    int width = 0, height = 0;
    QByteArray picture;
    int resolution = 0;
    int order = 0;
    char stretch = 'N';
};

struct ImageListRecord
{
    int code = 0;
    QString description;
    std::vector<ImageItemRecord> items; // in their order
};

ProjectRecord projectFrom(const Row &row);
PageRecord pageFrom(const Row &row); // without x
PageRecord pageFrom(const Row &row, const ProjectRecord &project);
FieldRecord fieldFrom(const Row &row);
ObjectRecord objectFrom(const Row &row);
ImageItemRecord imageItemFrom(const Row &row);

// Into the row under the cursor, which is edited from then on; posting it is the caller's. A new row takes all values,
// another one those that differ, so that a row nothing was changed in stays as it was.
template <class Record> void setRow(Dataset &to, const Record &record);

PageGeometry pageGeometry(const PageRecord &page, const ProjectRecord &project);
// The first cell begins at the margins, and the cells share what they leave.
void fitCells(PageRecord &page, const ProjectRecord &project);

// All of a project, in the order of drawing.
struct PageContent
{
    PageRecord page;
    std::vector<FieldRecord> fields;
    std::vector<ObjectRecord> objects;
};

struct ProjectContent
{
    ProjectRecord project;
    std::vector<PageContent> pages;
    std::vector<ImageListRecord> imageLists;
};

struct ProjectTables
{
    std::array<TablePointer, ProjectTableCount> all;

    TablePointer &operator[](ProjectTable table) { return all[size_t(table)]; }
    const TablePointer &operator[](ProjectTable table) const { return all[size_t(table)]; }
};

ProjectContent readProject(const ProjectTables &tables);
Result<> fillTables(const ProjectTables &tables, const ProjectContent &project); // adds to empty ones

template <class Record> QVariantList cellsOf(const Record &record); // a row for Table::appendRow

// Gives numbers from outside the nearest ones that their columns take.
template <class Record> void limit(Record &record);
