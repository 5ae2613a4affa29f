#include "store/objectcounters.h"

#include "platform/text.h"

#include <limits>

// A number at the end of what can be counted is a damaged one, and no other may follow it.
static void countPast(int &next, int used)
{
    if (used < std::numeric_limits<int>::max() / 2)
        next = std::max(next, used + 1);
}

void ObjectCounters::addPage(int page)
{
    Counters &counters = pages[page];
    counters = {};
    counters.names.fill(1);
}

void ObjectCounters::removePage(int page)
{
    pages.erase(page);
}

void ObjectCounters::countObject(const ObjectRecord &object)
{
    const auto page = pages.find(object.page);
    if (page == pages.end())
        return;
    Counters &counters = page->second;
    countPast(counters.code, object.code);
    countPast(counters.order, object.order);

    const QString name = kindName(object.type);
    if (name.isEmpty() || !upper(object.description).startsWith(upper(name)))
        return;
    countPast(counters.names[size_t(object.type)], intOr(QStringView(object.description).sliced(name.size()), 0));
}

Result<ObjectNumbers> ObjectCounters::NextObjectNumbers(int page, ObjectKind kind)
{
    const auto found = pages.find(page);
    if (found == pages.end() || kind == ObjectKind::None)
        return Error{QStringLiteral("Página ou tipo de objeto inexistente no projeto")};
    Counters &counters = found->second;
    return ObjectNumbers{counters.code++, counters.order++, counters.names[size_t(kind)]++};
}
