/*
 * Turns stored item lines into BankItems and back, checks values typed for them, and makes the
 * text or barcode of a slip for a page. BankText reads its lines once, when it is made, and
 * remembers the first fault instead of reporting it. BankText::evaluate then fills in the fields
 * of a page, sends the request to the library and either cuts the result to its longest size or
 * explains the failure through faultOf.
 */
#include "formats/bankslips.h"

#include "formats/fieldvalues.h"
#include "platform/text.h"
#include "textbuffer.h"

#include <QStringBuilder>

#include <algorithm>

namespace {

// The fixed columns of an item line.
constexpr int DescriptionWidth = 29, TypeWidth = 7, ValueAt = 37, AssociationWidth = 25;
// The limit for results and for amounts while they are being normalised.
constexpr int LongestText = 255;
const QString NoLayout = QStringLiteral("o banco ou o tipo de texto não existe");

// A line that ends before these columns gives an empty view, so short lines need no test of their
// own.
QStringView columns(QStringView line, int from, int count)
{
    return firstOf(line.sliced(qMin<qsizetype>(from, line.size())), count);
}

QString describedBy(QStringView line)
{
    return columns(line, 0, DescriptionWidth).trimmed().toString();
}

} // namespace

// Reads what line() writes. In "F(11,2)" the type is at 0, the size at 2 and the decimals at 5. A
// line that ends before the type counts as N.
BankItem BankItem::parse(QStringView line)
{
    const QStringView kind = columns(line, DescriptionWidth, TypeWidth);
    BankItem item;
    item.description = describedBy(line);
    item.type = kind.isEmpty() ? QChar(u'N') : kind[0];
    item.size = intOr(columns(kind, 2, 2), 1);
    item.decimals = item.type == u'F' ? intOr(columns(kind, 5, 1), 0) : 0;
    const QStringView association = columns(line, ValueAt, AssociationWidth).trimmed();
    if (!association.startsWith(u'*'))
        item.association = association.toString();
    return item;
}

// Description, type and a blank take 29 + 7 + 1 columns, so the association begins at 37.
// leftJustified doesn't cut: a longer description, or a size of three digits, would push what
// follows out of its columns.
QString BankItem::line() const
{
    const QString width = QString::number(size).rightJustified(2, u'0');
    const QString kind = type % u'(' % width % (type == u'F' ? u',' + QString::number(decimals) : QString()) % u')';
    return description.leftJustified(DescriptionWidth) % kind.leftJustified(TypeWidth) % u' ' %
           (association.isEmpty() ? QString(AssociationWidth, u'*') : association);
}

// Answers the value as it goes into the line, or nothing if the item can't take it. For a size of
// 7, "123" becomes "0000123" as N and "1230000" as S. An empty N or S becomes zeros, while an
// empty date stays empty.
std::optional<QString> fixedBankValue(const BankItem &item, QStringView typed)
{
    QString value = typed.trimmed().toString();
    if (item.type == u'F') {
        value = NormaliseFloatText(value, LongestText, item.decimals);
    } else if (item.type == u'S') {
        value = value.replace(u' ', u'0').leftJustified(item.size, u'0');
    } else if (item.type == u'N') {
        value = value.rightJustified(item.size, u'0');
    } else if (!value.isEmpty() && !IsValidDateText(value)) {
        return {};
    }
    // Applies to dates as well: they must be valid and also consist of digits alone, without
    // separators.
    const bool isNumber = std::ranges::all_of(value, [&item](QChar c) {
        return (c >= u'0' && c <= u'9') || (item.type == u'F' && (c == u'.' || c == u'-'));
    });
    // What doesn't fit into the columns of its line would lose digits when it is read.
    if (!isNumber || value.size() > qMin(item.size, AssociationWidth))
        return {};
    return value;
}

// Nothing is thrown for a bad text: complete and missing keep the fault until evaluate() is
// called. Of several faults the first stays.
BankText::BankText(QStringView text, Mode mode, const QList<FieldSlot> &fields, const BankLibrary &library)
    : library(&library), mode(mode)
{
    const QStringList lines = linesOf(text);
    const qsizetype heads = mode == Text ? 2 : 1;
    complete = lines.size() >= heads;
    if (!complete)
        return;
    head = lines.first(heads);
    // BankSlips::bankOf skips these two characters before it looks for the name, so both places
    // must agree.
    head[0].prepend(u"@5");
    for (const QString &line : lines.sliced(heads)) {
        const QStringView association = columns(line, ValueAt, AssociationWidth).trimmed();
        Item item{columns(line, 0, ValueAt).toString()};
        if (association.startsWith(u'[')) {
            // In "[Valor]" the bracket closes at 6, so five characters are taken. Without a
            // closing bracket the name is empty.
            const QStringView name = firstOf(association.sliced(1), qMax<qsizetype>(0, association.indexOf(u']') - 1));
            item.slot = slotNamed(fields, name);
            if (item.slot < 0 && missing.isEmpty())
                missing = QStringLiteral("o campo %1, do item %2, não existe na página").arg(name, describedBy(line));
            // The value of the page is cut to the size of its field, not to that of the item.
            item.size = fields.value(item.slot).size;
        } else {
            if (association.startsWith(u'*') && missing.isEmpty())
                missing = QStringLiteral("o item %1 não tem valor").arg(describedBy(line));
            // A fixed value is joined to its line here once, so evaluate() has nothing left to
            // fetch for it; a negative slot marks such items.
            item.start += association;
        }
        items += item;
    }
}

Evaluated BankText::evaluate(const PageValues &page) const
{
    // Without a library there is no bank text at all, which is not a failure.
    if (!library)
        return {};
    // What is shown in place of the result whenever something below fails.
    Evaluated failure{mode == Text ? QStringLiteral("erro") : QStringLiteral("00"), 1};
    if (!complete || !missing.isEmpty()) {
        failure.wrongItem = complete ? missing : NoLayout;
        return failure;
    }
    // Works on a copy, so that the same BankText can serve one page after another.
    QStringList request = head;
    request.reserve(head.size() + items.size());
    for (const Item &item : items) {
        QStringView value;
        const PageValues::Has has = item.slot < 0 ? PageValues::Value : page.fieldValue(item.slot, value);
        if (has != PageValues::Value) {
            failure.wrongSlot = item.slot;
            failure.wrongItem = QStringLiteral("o item %1 não tem valor").arg(describedBy(item.start));
            return failure;
        }
        // One line for each item, in the same order: faultOf finds the line of an item by its
        // index behind the heads.
        request += item.start % firstOf(value, item.size);
    }
    QString result;
    if (!(mode == Text ? library->Processa_TextBank(request, result)
                       : library->Processa_BarCodeBank(request, result))) {
        // After a failure the result holds the description of the item at fault, or is still empty
        // when the bank or the kind is unknown.
        failure.wrongItem = faultOf(result, request, failure.wrongSlot);
        return failure;
    }
    return {result.left(LongestText)};
}

// In the order of the items; a field that serves two of them is there twice.
QList<int> BankText::fieldSlots() const
{
    QList<int> found;
    for (const Item &item : items)
        if (item.slot >= 0)
            found += item.slot;
    return found;
}

// Looks for the item that the library named. If it is there, its value was empty or not accepted,
// and slot tells which field it came from; if not, the line itself is missing and slot stays
// untouched.
QString BankText::faultOf(const QString &description, const QStringList &request, int &slot) const
{
    for (qsizetype i = 0; i < items.size(); ++i) {
        if (description.isEmpty() || describedBy(items[i].start) != description)
            continue;
        slot = items[i].slot;
        const QStringView value = QStringView(request[head.size() + i]).sliced(ValueAt).trimmed();
        return value.isEmpty() ? QStringLiteral("o item %1 está vazio").arg(description)
                               : QStringLiteral("o item %1 não aceita \"%2\"").arg(description, value);
    }
    return description.isEmpty() ? NoLayout : QStringLiteral("falta o item %1").arg(description);
}
