#pragma once

#include "engine/pageindex.h"

#include <vector>

// The value of one field in one record of a page.
struct FieldValue
{
    bool isThere = false;
    bool isWrongNumber = false; // that its field can't show: the value is the text as it stands in the file
    bool isCut = false;         // a String without its last digits
    Reading reading = Reading::AsWritten;
    bool hasLetters = false; // a number for which letters or blanks became zeros
    QString source;          // what a script has read as this value
    QString text;            // its line in the data file; not of a Memo or Graphic
    QString value;           // cut and normalised for its type; of a Memo or Graphic the field's own design value
    QString formatted;       // by the print mask
    QString lines;           // of a Memo or Graphic all lines; of a two-dimensional barcode the whole line
    int imageItem = 0;       // code of the item that an Image names

    QString readingFault(const QString &field) const; // how the value differs from the data
    bool saysSomething() const { return !text.trimmed().isEmpty() || !lines.trimmed().isEmpty(); }
};

struct PageCommand
{
    int record;
    QString line; // the record in two digits and the command
};

// The values of one page, read from its block of the data file. The same object is filled again for each page.
class PageData
{
public:
    // What is wrong with the data is the error. Whoever searches for the values of one field has the others left out.
    Result<> parse(const ProjectLayout &layout, const TFileIndex &entry, int pageNumber, QByteArrayView block,
                   int onlySlot = -1);

    const PageLayout &layout() const { return *page; }
    bool isEmpty() const { return empty; } // the page has no data: its fixed objects are drawn in every cell
    bool hasRecord(int record) const;      // from 1
    const FieldValue *field(int record, int slot) const; // nullptr when the record has none
    int recordConvert(int record) const;                 // the number that the data file gives to a record
    const std::vector<PageCommand> &commands() const { return commandLines; }
    bool hasOtherValues() const { return anyOther; } // than the data say

    // The formatted value of a field by its name, from the last record that has one; null when no record has.
    QString captured(QStringView fieldName) const;

private:
    Result<> formattedLines(QByteArrayView block);
    Result<> plainLines(QByteArrayView block);
    Result<> beginRecord(QStringView rest);
    Result<> take(size_t slot, QByteArrayView line, bool formatted);
    FieldValue &valueAt(int record, size_t slot) { return values[size_t(record - 1) * page->fields.size() + slot]; }
    Error inconsistent(const QString &reason = {}) const;

    const ProjectLayout *project = nullptr;
    const PageLayout *page = nullptr;
    int pageNumber = 0;
    int wanted = -1; // the only field that is read
    bool empty = true, anyOther = false;
    int record = 1;
    std::vector<FieldValue> values; // record by record
    std::vector<bool> records;      // that the data file has
    std::vector<std::pair<int, int>> converts;
    std::vector<PageCommand> commandLines;
};

// The blocks of a data file's pages. Pages come mostly in order, so the file is read ahead. One object for each thread.
class PageBlocks
{
public:
    static constexpr quint32 Longest = 65534; // of a page

    explicit PageBlocks(std::shared_ptr<const SourceFile> data) : file(std::move(data)) {}
    Result<QByteArrayView> read(const TFileIndex &entry); // stays readable until the next call

private:
    std::shared_ptr<const SourceFile> file;
    QByteArray buffer;
    qint64 start = 0; // of the buffer in the file
};

// Values that came in the character set of old hosts ("12U" in symbol.txt).
QString ConvertSymbolSet(const QString &text);
