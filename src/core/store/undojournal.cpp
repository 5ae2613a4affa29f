#include "store/undojournal.h"

#include <algorithm>

void UndoJournal::save(char kind, const ObjectRecord &object)
{
    auto &[number, rows] = journal[{object.page, kind}];
    number = ++last;
    if (std::ranges::find(rows, object.code, &ObjectRecord::code) == rows.end())
        rows.push_back(object);
}

const std::vector<ObjectRecord> &UndoJournal::rows(int page, char kind) const
{
    static const std::vector<ObjectRecord> none;
    const auto found = journal.find({page, kind});
    return found == journal.end() ? none : found->second.rows;
}

char UndoJournal::latest(int page) const
{
    char kind = 0;
    int newest = 0;
    for (const auto &[key, change] : journal)
        if (key.first == page && key.second != ResizedByMove && change.number > newest) {
            newest = change.number;
            kind = key.second;
        }
    return kind;
}

bool UndoJournal::isEmpty(int page) const
{
    const auto next = journal.lower_bound({page, '\0'});
    return next == journal.end() || next->first.first != page;
}

void UndoJournal::clear(int page)
{
    std::erase_if(journal, [page](const auto &entry) { return entry.first.first == page; });
}

void UndoJournal::keepPages(const std::vector<int> &pages)
{
    std::erase_if(journal,
                  [&](const auto &entry) { return std::ranges::find(pages, entry.first.first) == pages.end(); });
}

void UndoJournal::clear(int page, char kind)
{
    journal.erase({page, kind});
}

void UndoJournal::forget(int page, int object, char kind)
{
    const auto found = journal.find({page, kind});
    if (found == journal.end())
        return;
    std::erase_if(found->second.rows, [object](const ObjectRecord &row) { return row.code == object; });
    if (found->second.rows.empty())
        journal.erase(found);
}
