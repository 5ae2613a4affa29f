#pragma once

#include "platform/result.h"
#include "store/objectkinds.h"

#include <map>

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
    void addPage(int page); // without objects; counting starts anew when the page is known
    void countObject(const ObjectRecord &object);
    void removePage(int page);

    // Takes the numbers. A page or kind that is not known is an error.
    Result<ObjectNumbers> NextObjectNumbers(int page, ObjectKind kind);

private:
    struct Counters
    {
        int code = 1, order = 16001;
        std::array<int, objectKinds.size()> names{};
    };
    std::map<int, Counters> pages;
};
