#pragma once

#include <QHash>
#include <QStringList>

#include <vector>

// What is wrong with the pages of a document, as a log tells it: pages in a row that share a fault have one line.
class PageFaults
{
public:
    void add(int page, const QString &text); // in the order of pages, which count from 0
    QStringList lines() const;               // "Páginas 2 a 9: ..."

private:
    struct Fault
    {
        int first, last;
        QString text;
    };
    std::vector<Fault> faults;
    QHash<QString, size_t> latest; // fault of each text
};
