#pragma once

#include "store/records.h"

// The numbers that the next new object of a page gets.
struct ObjectNumbers
{
    int code = 1;      // CODOBJECT
    int order = 16001; // OBJECTORDER
    int name = 1;      // "Label12"
};

class ObjectCounters
{
public:
    void clear() { pages.clear(); }
    void addPage(int page);
    void countObject(const ObjectRecord &object); // an object that exists
    void removePage(int page);

    // Takes the numbers. A page or kind that is not known is an error.
    Result<ObjectNumbers> NextObjectNumbers(int page, int kind);

private:
    struct Counters
    {
        int page = 0, code = 1, order = 16001;
        std::array<int, 17> names{};
    };
    Counters *find(int page);
    std::vector<Counters> pages;
};

// The name under which an object of a kind is counted and created: "Box", "Edit", "CheckBox" ...
QString objectKindName(int kind);
