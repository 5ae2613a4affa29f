#pragma once

#include "engine/layout.h"

#include <QByteArrayList>

// The lines of one page as the data file has them, and which of them hold the value of a field.
class PageLines
{
public:
    PageLines(const PageLayout &layout, bool formatted, const QByteArray &block);

    bool hasRecord(int record) const;
    QString value(int record, int slot) const;
    void setValue(int record, int slot, const QByteArrayList &value); // lines that are missing are made first
    void dropRecordsBehind(int record);
    QByteArray block() const;

private:
    struct Record
    {
        int number = 1;
        qsizetype begin = 0, end = 0; // where a label before it, and a further value of it, would be inserted
        QList<qsizetype> values;
    };

    void read();
    void readFormatted();
    void readPlain();
    const Record *find(int record) const;
    int lineOf(int slot) const;
    void makeRoom(int record, int line);
    void insertLines(qsizetype at, const QByteArrayList &added);

    const PageLayout &layout;
    const bool formatted;
    QByteArrayList lines;  // with their ends
    bool formFeed = false; // ends a plain page early
    qsizetype pageEnd = 0; // the line that ends the page
    std::vector<Record> records;
};
