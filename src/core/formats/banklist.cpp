/*
 * Holds the choice of bank, kind of text and item lines while a bank text or barcode is being
 * edited. BankList::open reads the stored form or starts from the first bank offered, and text()
 * writes the same form again. Changing the bank or the kind goes through ask() to the library and
 * then build(), which replaces the lines. The state changes only after the library has answered,
 * so a failed call leaves the list as it was.
 */
#include "formats/banklist.h"

#include "platform/text.h"

#include <QStringBuilder>

#include <algorithm>

namespace {

constexpr int ItemWidth = 37; // what of a line says which item it is
// BankItem::parse reads a leading asterisk as no association.
constexpr QStringView None = u"*************************";

// Filled up to the full width, so that a stored line that lost its trailing blanks still compares
// equal, and an association put behind it begins in its column.
QString itemOf(QStringView line)
{
    return line.first(qMin<qsizetype>(ItemWidth, line.size())).toString().leftJustified(ItemWidth);
}

} // namespace

// The list is taken by value because the library writes its answer over the question.
Result<QStringList> BankList::ask(Function function, QStringList list) const
{
    if ((slips->*function)(list))
        return list;
    const QStringView name = function == &BankLibrary::Monta_Bank         ? u"monta_bank"
                             : function == &BankLibrary::Monta_Tipos_Text ? u"monta_Tipos_Text"
                             : function == &BankLibrary::Monta_Campos     ? u"monta_campos"
                                                                          : u"monta_campos_bar";
    return Error{u"lvbank.dll: Erro Fatal função " % name};
}

// Stored lines of a known bank and kind are taken as they are, without asking for the items again;
// that is what refresh() does. An unknown bank gives up the stored lines for those of the first
// bank, an unknown kind for those of the bank's first kind.
Result<BankList> BankList::open(QStringView stored, BankText::Mode mode, const BankLibrary &library)
{
    BankList list;
    list.slips = &library;
    list.mode = mode;
    const auto banks = list.ask(&BankLibrary::Monta_Bank, {});
    if (!banks)
        return banks.error();
    list.offeredBanks = *banks;

    const QStringList given = linesOf(stored);
    const qsizetype heads = mode == BankText::Text ? 2 : 1;
    // The count comes first, as given[0] needs a line to be there.
    if (given.size() < heads || !list.offeredBanks.contains(given[0])) {
        if (const auto built = list.chooseBank(list.offeredBanks.value(0)); !built)
            return built.error();
        return list;
    }
    if (mode == BankText::Text) {
        const auto kinds = list.ask(&BankLibrary::Monta_Tipos_Text, {given[0]});
        if (!kinds)
            return kinds.error();
        if (!(*kinds).contains(given[1])) {
            if (const auto built = list.build(given[0], (*kinds).value(0), *kinds); !built)
                return built.error();
            return list;
        }
        list.offeredKinds = *kinds;
        list.chosenKind = given[1];
    }
    list.chosenBank = given[0];
    list.lines = given.sliced(heads);
    return list;
}

// The new lines come without associations. Callers may pass the members themselves, as refresh()
// does, since each is merely assigned to itself.
Result<> BankList::build(const QString &bank, const QString &kind, const QStringList &kinds)
{
    const bool isText = mode == BankText::Text;
    const auto built =
        isText ? ask(&BankLibrary::Monta_Campos, {bank, kind}) : ask(&BankLibrary::Monta_Campos_Bar, {bank});
    if (!built)
        return built.error();
    // The answer still begins with the heads of the question: bank and kind for a text, the bank
    // alone for a barcode.
    lines = (*built).sliced(qMin<qsizetype>(isText ? 2 : 1, (*built).size()));
    chosenBank = bank;
    chosenKind = kind;
    offeredKinds = kinds;
    return {};
}

Result<> BankList::chooseBank(const QString &name)
{
    // Choosing the same bank again must not wipe the associations. An empty name goes on to the
    // library, so that a list without banks ends in an error and not in silence.
    if (name == chosenBank && !name.isEmpty())
        return {};
    if (mode != BankText::Text)
        return build(name, {}, {});
    const auto kinds = ask(&BankLibrary::Monta_Tipos_Text, {name});
    return kinds ? build(name, (*kinds).value(0), *kinds) : kinds.error();
}

Result<> BankList::chooseKind(const QString &name)
{
    // The same kind keeps its lines, and with them the associations.
    return name == chosenKind ? Result<>() : build(chosenBank, name, offeredKinds);
}

bool BankList::hasAssociations() const
{
    return std::ranges::any_of(lines, [](const QString &line) { return !BankItem::parse(line).association.isEmpty(); });
}

// The item must be an index within lines. What was associated before is replaced.
void BankList::associate(qsizetype item, const QString &association)
{
    lines[item] = itemOf(lines[item]) % (association.isEmpty() ? None : QStringView(association));
}

Result<> BankList::refresh()
{
    // Copied before build() overwrites the lines.
    const QStringList before = lines;
    if (const auto built = build(chosenBank, chosenKind, offeredKinds); !built)
        return built;
    for (QString &line : lines) {
        const auto known =
            std::ranges::find_if(before, [&](const QString &old) { return itemOf(old) == itemOf(line); });
        // The whole old line returns, with its association. An item whose description, type or
        // size has changed, say from N(07) to N(10), differs within the first 37 columns and
        // starts without one.
        if (known != before.end())
            line = *known;
    }
    return {};
}

// Answers the index of the first item whose field isn't on the page, or -1; the message is set
// just in the first case. Fixed values don't begin with a bracket and are passed over.
qsizetype BankList::missingField(const QStringList &fieldsOfPage, QString &message) const
{
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QString association = item(i).association;
        if (!association.startsWith(u'['))
            continue;
        // In "[Valor]" the bracket closes at 6, which leaves five characters from 1 on. Without a
        // closing bracket the name is empty.
        const QString name = association.sliced(1, qMax<qsizetype>(association.indexOf(u']'), 1) - 1);
        if (fieldsOfPage.contains(name, Qt::CaseInsensitive))
            continue;
        message = u"Campo de Dados " % name % u" não foi Localizado";
        return i;
    }
    return -1;
}

// Bank, then the kind for a text, then the items, with a line break behind the last one too.
QString BankList::text() const
{
    QStringList all{chosenBank};
    if (mode == BankText::Text)
        all += chosenKind;
    return (all + lines).join(QStringLiteral("\r\n")) % u"\r\n";
}
