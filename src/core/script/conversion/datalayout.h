#pragma once

#include "formats/datafile.h"
#include "platform/result.h"
#include "script/script.h"

#include <QSet>

#include <map>

// The pages and fields that a data file must carry, as the layout index of the project tells them, and the script
// variables that hold the values: PAGE_RECn_FIELD for each record of a page.
class DataLayout
{
public:
    struct Field
    {
        TDataItem *variable;
        DataFile::ValueForm form;
        int decimals = 6;  // of a number
        int size = 100;    // of a text
        int lines = 0;     // of a memo
        int lastIndex = 1; // of the array that holds it; element 0 is not written
        bool isBarcode = false;
    };

    struct Page
    {
        QByteArray name; // upper case
        int count = 1;   // records on one page
        std::map<int, std::vector<Field>> records;
        int written = 0; // times
    };

    // Defines the constants and variables in the script.
    Result<> read(const QString &indexFile, TScript &script);

    bool formatted() const { return isFormatted; } // pages and records stand between marker lines
    bool hasPages() const { return !pages.empty(); }
    QSet<QString> pageNames() const;                                // upper case
    Page *page(const QByteArray &name);                             // letter case ignored
    const QSet<QString> &fieldNames() const { return names; }       // of all records
    const std::vector<Field> &record(Page &page, int number) const; // in the order of the layout
    QString missingPage(); // without marker lines, the next document would begin on a page that is left out

    static void appendValue(QByteArray &lines, const Field &field); // its value as lines of the data file
    static void clearValue(const Field &field);

private:
    bool addPage(const QStringList &values, TScript &script); // false for numbers that no project has
    bool addField(const QStringList &values, TScript &script);

    bool isFormatted = false;
    std::vector<Page> pages;
    std::vector<Field> fields;
    QSet<QString> names; // of the variables
    qint64 valueCount = 0;
};
