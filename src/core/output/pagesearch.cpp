#include "output/pagesearch.h"

#include "formats/datafile_lines.h"
#include "formats/fieldvalues.h"
#include "platform/text.h"

namespace {

bool startsWith(QByteArrayView line, const char *word)
{
    const size_t length = qstrlen(word);
    return size_t(line.size()) >= length && qstrnicmp(line.data(), word, length) == 0;
}

template <class Value> bool compares(const Value &page, PageCondition::Sign sign, const Value &wanted)
{
    switch (sign) {
    case PageCondition::Equal:
        return page == wanted;
    case PageCondition::Different:
        return page != wanted;
    case PageCondition::Greater:
        return page > wanted;
    case PageCondition::GreaterOrEqual:
        return page >= wanted;
    case PageCondition::Less:
        return page < wanted;
    case PageCondition::LessOrEqual:
        return page <= wanted;
    default:
        return false;
    }
}

class Search
{
public:
    Search(const DocumentRun &document, const PageCondition &condition)
        : document(document), wanted(condition), layout(document.layout().pages[size_t(condition.layoutPage)]),
          field(condition.field < 0 ? nullptr : &layout.fields[size_t(condition.field)]),
          text(upper(condition.text.trimmed())), blocks(document.index().data)
    {
    }

    Result<bool> matches(int page, QString &value);

private:
    enum class Answer { Yes, No, Unusable }; // a value that is none ends the page
    Answer test(const QString &raw, QString &value) const;
    bool anyOf(const QStringList &values, QString &value) const;
    QStringList formattedValues(QByteArrayView block) const;
    QStringList plainValues(QByteArrayView block) const;

    const DocumentRun &document;
    const PageCondition &wanted;
    const PageLayout &layout;
    const FieldLayout *field;
    const QString text;
    PageBlocks blocks;
};

Search::Answer Search::test(const QString &raw, QString &value) const
{
    const int size = field->record.size;
    value = upper(raw.trimmed());
    if (field->type == FieldType::String) {
        value.truncate(size);
        const bool met = wanted.sign == PageCondition::In ? !text.isEmpty() && value.contains(text)
                                                          : compares(value, wanted.sign, text);
        return met ? Answer::Yes : Answer::No;
    }
    bool isValue = false, met = false;
    if (field->type == FieldType::Date) {
        value = NormalizeIntegerText(value, size).value_or(QString());
        const QDate date(value.mid(4, 4).toInt(), value.mid(2, 2).toInt(), value.left(2).toInt());
        isValue = date.isValid();
        met = compares(date, wanted.sign, wanted.date);
    } else {
        value = (field->type == FieldType::Float ? NormalizeDecimalText(value, size, field->record.decimals)
                                                 : NormalizeIntegerText(value, size))
                    .value_or(QString());
        met = compares(value.toDouble(&isValue), wanted.sign, wanted.number);
    }
    return !isValue ? Answer::Unusable : met ? Answer::Yes : Answer::No;
}

bool Search::anyOf(const QStringList &values, QString &value) const
{
    for (const QString &each : values)
        if (const Answer answer = test(each, value); answer != Answer::No)
            return answer == Answer::Yes;
    return false;
}

QStringList Search::formattedValues(QByteArrayView block) const
{
    QStringList values;
    size_t slot = 0;
    int gathered = 0; // lines of the field at the slot
    bool isFirst = true;
    while (!block.isEmpty()) {
        const qsizetype end = block.indexOf('\n');
        const QByteArrayView line = block.first(end < 0 ? block.size() : end);
        block = block.sliced(end < 0 ? block.size() : end + 1);
        if (line.startsWith("@@") || std::exchange(isFirst, false))
            continue;
        const QByteArrayView trimmed = line.trimmed();
        if (startsWith(trimmed, DataFile::EndPage))
            break;
        if (startsWith(trimmed, DataFile::BeginRecord) || startsWith(trimmed, DataFile::EndRecord)) {
            slot = 0;
            gathered = 0;
            continue;
        }
        while (slot < layout.fields.size() && layout.fields[slot].lines == 0)
            ++slot;
        if (slot == layout.fields.size())
            continue;
        if (int(slot) == wanted.field)
            values += fromAnsi(trimmed);
        if (++gathered == layout.fields[slot].lines) {
            ++slot;
            gathered = 0;
        }
    }
    return values;
}

QStringList Search::plainValues(QByteArrayView block) const
{
    int before = 0; // lines of a record that come before the field's
    for (int slot = 0; slot < wanted.field; ++slot)
        before += layout.fields[size_t(slot)].lines;
    QStringList values;
    for (int line = 0; !block.isEmpty() && layout.recordLines > 0; ++line) {
        const qsizetype end = block.indexOf('\n');
        if (line % layout.recordLines == before)
            values += fromAnsi(block.first(end < 0 ? block.size() : end).trimmed());
        block = block.sliced(end < 0 ? block.size() : end + 1);
    }
    return values;
}

Result<bool> Search::matches(int page, QString &value)
{
    const TFileIndex &entry = document.index()[page];
    if (entry.Page != wanted.layoutPage || entry.Via != 1)
        return false;
    // The index holds the keys; any of a page's keys may match.
    if (field && field->record.keyCode == QLatin1String("PK")) {
        QStringList keys = document.index().key(page).split(u'@');
        keys.removeLast(); // behind the last "@"
        return anyOf(keys, value);
    }
    if (entry.Length == 0 || entry.Length > PageBlocks::Longest) // which can't be drawn either
        return false;
    const auto block = blocks.read(entry);
    if (!block)
        return block.error();
    if (field)
        return anyOf(document.layout().isFormatted() ? formattedValues(*block) : plainValues(*block), value);
    return !text.isEmpty() && upper(fromAnsi(*block)).remove(QChar(u'\0')).contains(text);
}

} // namespace

QList<PageCondition::Sign> signsFor(const FieldLayout *field)
{
    using enum PageCondition::Sign;
    if (!field)
        return {In};
    switch (field->type) {
    case FieldType::String:
        return {Equal, Different, In};
    case FieldType::Numeric:
    case FieldType::Float:
    case FieldType::Date:
        return {Equal, Different, Greater, GreaterOrEqual, Less, LessOrEqual};
    default:
        return {};
    }
}

QString signText(PageCondition::Sign sign)
{
    static constexpr const char *Texts[] = {"=", "<>", ">", ">=", "<", "<=", "In"};
    return QLatin1String(Texts[sign]);
}

QString PageMatch::line() const
{
    const QString number = QStringLiteral("%1").arg(page + 1, 5, 10, QChar(u'0'));
    return value.isNull() ? number : number + QLatin1String(" - ") + value.left(30);
}

Result<PageMatches> findPages(const DocumentRun &document, const PageCondition &condition,
                              const std::function<bool(int seen, int found)> &progress)
{
    constexpr int PagesAtOnce = 100;
    Search search(document, condition);
    PageMatches found;
    for (int page = 0; page < document.pageCount(); ++page) {
        if (page % PagesAtOnce == 0 && !progress(page, int(found.pages.size())))
            break;
        QString value;
        const auto met = search.matches(page, value);
        if (!met)
            return met.error();
        if (!*met)
            continue;
        if (found.pages.size() == PageMatches::Most) {
            found.isCut = true;
            break;
        }
        found.pages.append({page, condition.field < 0 ? QString() : value});
    }
    return found;
}
