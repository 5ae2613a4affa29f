#pragma once

#include "engine/pageindex.h"

#include <vector>

// The value of one field in one record of a page.
struct FieldValue
{
    bool isThere = false;
    Reading reading = Reading::AsWritten;
    QString source;    // what a script has misread as this value
    QString text;      // its line in the data file; not of a Memo or Graphic
    QString value;     // cut and normalised for its type; of a Memo or Graphic the field's own design value
    QString formatted; // by the print mask
    QString lines;     // of a Memo or Graphic all lines; of a two-dimensional barcode the whole line
    int imageItem = 0; // code of the item that an Image names

    bool isRefusedBySlips() const { return reading == Reading::Credit && source.isNull(); }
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
    Result<> parse(const ProjectLayout &layout, const PageIndex &index, int page, QByteArrayView block,
                   int onlySlot = -1);

    const PageLayout &layout() const { return *page; }
    bool isEmpty() const { return empty; } // the page has no data: its fixed objects are drawn in every cell
    bool hasRecord(int record) const;      // from 1
    const FieldValue *field(int record, int slot) const; // nullptr when the record has none
    int recordConvert(int record) const;                 // the number that the data file gives to a record
    const std::vector<PageCommand> &commands() const { return commandLines; }
    bool hasMisreadValues() const { return anyMisread; }

    // The formatted value of a field, from the first record where it is filled in.
    QString captured(QStringView fieldName) const;

private:
    Result<> formattedLines(QByteArrayView block);
    Result<> plainLines(QByteArrayView block);
    Result<> beginRecord(QStringView rest);
    void takeReading(FieldValue &value); // of the script that has written its line
    Result<> take(size_t slot, QByteArrayView line, bool formatted);
    FieldValue &valueAt(int record, size_t slot) { return values[size_t(record - 1) * page->fields.size() + slot]; }
    Error inconsistent(const QString &reason) const;

    const ProjectLayout *project = nullptr;
    const PageLayout *page = nullptr;
    int pageNumber = 0;
    int firstLine = 0, linesRead = 0; // of the page in the data file; 0 where nobody can look for a line
    int wanted = -1;                  // the only field that is read
    bool empty = true, anyMisread = false;
    int record = 1;
    const MisreadLines *misread = nullptr;
    std::span<const MisreadLines::Line> misreadLines; // that are still to come
    qint64 place = 0, pageEnd = 0;                    // of the current line in the data file, and of the page
    std::vector<FieldValue> values;                   // record by record
    std::vector<bool> records;                        // that the data file has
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
