#pragma once

#include "store/records.h"

#include <map>

// What the designer can take back: objects as they were before a change, by page and kind of change.
class UndoJournal
{
public:
    // A move that changes sizes too keeps them apart, so that one that doesn't leaves later sizes alone.
    enum Kind : char { Deleted = 'D', Moved = 'M', Resized = 'R', ResizedByMove = 'S' };

    // The row of an object that has one already stays: a command that changes an object twice is undone as a whole.
    void save(char kind, const ObjectRecord &object);
    const std::vector<ObjectRecord> &rows(int page, char kind) const; // in the order in which they were saved
    char latest(int page) const;                                      // the kind of the last change, 0 without one
    bool isEmpty(int page) const;

    void clear() { journal.clear(); }
    void clear(int page);
    void keepPages(const std::vector<int> &pages); // those that exist
    void clear(int page, char kind);
    void forget(int page, int object, char kind);

private:
    struct Change
    {
        int number = 0; // grows with each row that is saved
        std::vector<ObjectRecord> rows;
    };
    std::map<std::pair<int, char>, Change> journal; // none without rows
    int last = 0;
};
