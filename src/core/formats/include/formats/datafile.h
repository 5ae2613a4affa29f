#pragma once

#include <QByteArray>
#include <QString>

// The data file carries the field values of all documents of a run as Windows-1252 lines that end with CR LF. The
// pages of a formatted project stand between marker lines:
//     @BEGIN_PAGE NOTA
//     @BEGIN_RECORD 1          only on pages with more than one record
//     value lines, field by field
//     @END_RECORD
//     @END_PAGE
// A plain-text project has the value lines alone. Everything here appends to the lines written so far.
namespace DataFile {

inline constexpr char BeginPage[] = "@BEGIN_PAGE", EndPage[] = "@END_PAGE";
inline constexpr char BeginRecord[] = "@BEGIN_RECORD", EndRecord[] = "@END_RECORD";
inline constexpr char Command[] = "@COMMAND@"; // in a first line that holds a command line and no data

// A line without the bytes that readers drop: 0, 12 and 13. The spare is used when there are any.
QByteArrayView cleaned(QByteArrayView line, QByteArray &spare);
// Old hosts print a plain-text line over itself where it is bold: what stands there once.
QByteArrayView printedOnce(QByteArrayView line, bool *isBold = nullptr);
// The text of a value's line, with blanks for its tabs.
QString valueText(QByteArrayView line, bool formatted, bool *isBold = nullptr);
// Whether the reader of a formatted project takes a line for a marker or a drawing command, and not for a value.
bool isCommand(QByteArrayView line);
// Puts a no-break blank in front of the values written from this place on that would be taken for commands. Answers
// whether there were any.
bool keepAsValues(QByteArray &lines, qsizetype from);

void appendLine(QByteArray &lines, QByteArrayView text);
void appendBeginPage(QByteArray &lines, QByteArrayView page);
void appendEndPage(QByteArray &lines);
void appendBeginRecord(QByteArray &lines, int record);
void appendEndRecord(QByteArray &lines);

// How the value of a field is written, by its field type.
enum class ValueForm {
    Text, // one line, cut to the size: String, CheckBox, GroupBox, Image, FileImage, BarCode
    Date,
    Time,
    DateTime,
    Numeric,
    Float,
    Lines, // a fixed count of lines: Memo, Graphic
    Plain, // one line, not cut
};
ValueForm valueForm(QStringView fieldType); // letter case ignored

// A text is one line: its breaks become blanks, and one at its end goes.
void appendText(QByteArray &lines, QByteArrayView value, qsizetype size = -1);
// Dates and times are days since 30 December 1899.
void appendNumber(QByteArray &lines, ValueForm form, double value);
// Each line break in the text counts; missing lines are empty, lines beyond the count are left out.
void appendLines(QByteArray &lines, QByteArrayView text, int count);

} // namespace DataFile
