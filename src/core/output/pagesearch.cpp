#include "output/pagesearch.h"

#include "formats/fieldvalues.h"
#include "platform/text.h"

namespace {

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

    const DocumentRun &document;
    const PageCondition &wanted;
    const PageLayout &layout;
    const FieldLayout *field;
    const QString text;
    PageBlocks blocks;
    PageData data;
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
        value = NormalizeIntegerText(field->momentOf(value), size).value_or(QString());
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

Result<bool> Search::matches(int page, QString &value)
{
    const TFileIndex &entry = document.index()[page];
    if (entry.Page != wanted.layoutPage || entry.Via != 1)
        return false;
    if (entry.Length == 0 || entry.Length > PageBlocks::Longest) // which can't be drawn either
        return false;
    const auto block = blocks.read(entry);
    if (!block)
        return block.error();
    if (field) {
        QStringList values;
        if (data.parse(document.layout(), document.index(), page, *block, wanted.field))
            for (int record = 1; record <= layout.page.cells(); ++record)
                if (const FieldValue *each = data.field(record, wanted.field))
                    values += each->text;
        return anyOf(values, value);
    }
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
