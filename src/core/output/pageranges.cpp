#include "output/exportrun.h"

std::vector<PageRange> documentsByKey(const PageIndex &index, PageRange range,
                                      const std::function<bool(int page)> &isAddressedAsBefore)
{
    // Scripts make a 0 of a blank code.
    const auto isBlank = [](const QString &key) { return key.count(u'@') + key.count(u'0') == key.size(); };
    // A sheet of slips has the key of each, and the last one of a customer isn't always full.
    const auto keyOf = [&](int page) {
        const QString all = index.key(page - 1);
        QStringList keys = all.split(u'@');
        keys.removeIf(isBlank);
        keys.removeDuplicates();
        return keys.isEmpty() ? all : keys.join(u'@');
    };
    std::vector<PageRange> documents;
    QString key;
    for (int page = range.first; page <= range.last; ++page) {
        const QString own = keyOf(page);
        const bool isCopy = index[page - 1].Via > 1 && own == key; // archives of odd pages lack some firsts
        const bool isSame =
            own.isEmpty() || (own == key && (!isBlank(own) || (isAddressedAsBefore && isAddressedAsBefore(page))));
        if (!documents.empty() && (isCopy || (!key.isEmpty() && isSame))) {
            documents.back().last = page;
        } else {
            documents.push_back({page, page});
            key = own;
        }
    }
    return documents;
}

std::vector<PageRange> splitPages(PageRange range, int pagesEach, bool even, bool odd)
{
    std::vector<PageRange> parts;
    int count = 0;
    for (const int page : chosenPages(range.first, range.last, even, odd)) {
        if (count++ % pagesEach == 0)
            parts.push_back({page + 1, page + 1});
        parts.back().last = page + 1;
    }
    return parts;
}
