#pragma once

#include <QHash>
#include <QStringList>

#include <functional>
#include <vector>

// What is wrong with the pages of a document, as a log tells it: pages in a row that share a fault have one line.
class PageFaults
{
public:
    void add(int page, const QString &text); // in the order of pages, which count from 0
    // "Páginas 2 a 9: ...", or "Página 2 (Ana): ..." where the page has a name.
    QStringList lines(const std::function<QString(int page)> &nameOf = {}) const;

private:
    struct Fault
    {
        int first, last;
        QString text;
    };
    std::vector<Fault> faults;
    QHash<QString, size_t> latest; // fault of each text
};
