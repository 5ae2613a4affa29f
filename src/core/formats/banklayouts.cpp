/*
 * Makes the texts and the barcode digits of bank slips from one table of bank layouts. The Monta_
 * methods write the item lines that a bank and a kind of text call for, and the Processa_ methods
 * get such lines back with values in them. Request finds the values by item and puts them, in full
 * size, into a Values array with the same indexes as the table, and the functions of the layout
 * join them. When an item is at fault, its description takes the place of the answer and the
 * result is false. Nothing is kept between calls.
 */
#include "formats/bankslips.h"
#include "formats/fieldvalues.h"
#include "formats/slipdigits.h"
#include "platform/dates.h"

#include <QStringBuilder>

#include <array>

namespace {

// A request names its kind of text by these very words, so what is offered and what is compared
// must stay the same. An empty kind stands for the barcode.
constexpr QStringView TypeableLine = u"Linha Digitável", BankCode = u"Código do Banco", OurNumber = u"Nosso Número";

// The constant form of a BankItem, which lets the whole table be constexpr.
struct ItemLayout
{
    QStringView description;
    // Among the bank's own items, N gets its zeros in front and other types get them behind; D and
    // F are converted by Request::barcode.
    char16_t type;
    int size;
    int decimals = 0;
    bool inOurNumber = false; // the printed number is made of these

    // The empty association comes out of line() as asterisks, an item still without a value.
    BankItem item() const { return {description.toString(), type, size, decimals, {}}; }
};

// The digits of the bank's own items, in the order of its table, each in its full size.
using Values = std::array<QString, 4>;

struct BankLayout
{
    QStringView name;
    QStringView code; // empty: an item gives it, with currency and free field
    // The place of an item is its index in Values, and the functions below use these indexes as
    // bare numbers: moving an item means changing them too. Unused places have an empty
    // description, by which isNeeded skips them.
    std::array<ItemLayout, 4> items;
    QString (*freeField)(const Values &); // empty for what the layout can't carry
    QString (*ourNumber)(const Values &); // null when the free field doesn't tell it
};

constexpr ItemLayout DueDate{u"Data de Vencimento", u'D', 8};
constexpr ItemLayout Amount{u"Valor do Documento", u'F', 11, 2}; // "99999999.99", the ten digits of the barcode

// Takes 0 to 9; anything beyond would give a character that is no digit.
QChar digit(int value)
{
    return QChar(u'0' + value);
}

// 6 zeros + 7 + 10 + 2 make the 25 digits of the free field.
QString bancoDoBrasilFree(const Values &v)
{
    return u"000000" % v[0] % v[1] % v[2];
}
QString bancoDoBrasilNumber(const Values &v)
{
    return v[0] + v[1];
}

// 4 + 2 + 11 + 7 + 1 make 25 digits, in the order of the table.
QString bradescoFree(const Values &v)
{
    return v[0] % v[1] % v[2] % v[3] % u'0';
}
QString bradescoNumber(const Values &v)
{
    // A remainder of 4 gives the digit 7. 11 less the remainder would be 11 for 0 and 10 for 1,
    // which don't fit in one character, so these print as 0 and P.
    const int rest = modulo11Remainder(v[1] + v[2], 7);
    return v[1] % u'/' % v[2] % u'-' % (rest == 1 ? QChar(u'P') : digit(rest == 0 ? 0 : 11 - rest));
}

// Some wallets leave agency and account out of the digit.
QChar itauDigit(const Values &v)
{
    static constexpr QStringView WalletAlone[] = {u"126", u"131", u"146", u"150", u"168"};
    const bool alone = std::find(std::begin(WalletAlone), std::end(WalletAlone), v[0]) != std::end(WalletAlone);
    // The order of the digits counts for the weights: agency and account go before wallet and
    // number, although the table has them behind.
    return digit(modulo10Digit(alone ? v[0] + v[1] : v[2] + v[3] + v[0] + v[1]));
}
QString itauFree(const Values &v)
{
    // These wallets have a free field of their own, with a number of the customer's in it.
    static constexpr QStringView Others[] = {u"107", u"122", u"142", u"143", u"196", u"198"};
    // The empty answer makes barcode() report the wallet as the wrong item.
    if (std::find(std::begin(Others), std::end(Others), v[0]) != std::end(Others))
        return {};
    // 3 + 8 + 1 + 4 + 5 + 1 + 3 make 25 digits, with one check digit behind the number and another
    // behind the account.
    return v[0] % v[1] % itauDigit(v) % v[2] % v[3] % digit(modulo10Digit(v[2] + v[3])) % u"000";
}
// Agency and account aren't printed, but the digit may depend on them, so the table marks all four
// items as part of the number.
QString itauNumber(const Values &v)
{
    return v[0] % u'/' % v[1] % u'-' % itauDigit(v);
}

QString santanderFree(const Values &v)
{
    // 1 + 7 + 12 + 1 + 1 + 3 make 25 digits. The check digit is the same that santanderNumber
    // prints.
    return u'9' % v[0] % v[1] % modulo11Digit(v[1], SmallIsZero) % u'0' % v[2];
}
QString santanderNumber(const Values &v)
{
    return v[1] % u'-' % modulo11Digit(v[1], SmallIsZero);
}

// 7 of the code, 17 of the number and a check digit over these 24 make 25. Both ways of writing
// the code give seven digits: "0123456" loses its first one and gains a check digit, made from all
// seven. Comparing as text works because inSize has brought the code to seven digits.
QString caixaFree(const Values &v)
{
    // Codes of seven digits begin here, and have no check digit.
    const QString code = v[0] < u"1100000" ? v[0].sliced(1) + modulo11Digit(v[0], TenIsZero) : v[0];
    const QStringView number = v[1];
    // The first two digits of the number move in between its groups: "14123456789012345" becomes
    // 123 1 456 4 789012345.
    const QString free = code % number.sliced(2, 3) % number[0] % number.sliced(5, 3) % number[1] % number.sliced(8);
    return free + modulo11Digit(free, TenIsZero);
}
QString caixaNumber(const Values &v)
{
    return v[1] % u'-' % modulo11Digit(v[1], TenIsZero);
}

// The order here is the order in which Monta_Bank offers the banks, and BankList falls back on the
// first. The general layout has no code and no functions, so barcode() takes its three items by
// index: bank, currency and free field must stay in this order.
constexpr BankLayout Banks[] = {
    {u"Geral", u"", {{{u"Banco", u'N', 3}, {u"Moeda", u'N', 1}, {u"Campo Livre", u'S', 25}}}, nullptr, nullptr},
    {u"001 - Banco do Brasil",
     u"001",
     {{{u"Convênio", u'N', 7, 0, true}, {u"Nosso Número", u'N', 10, 0, true}, {u"Carteira", u'N', 2}}},
     bancoDoBrasilFree,
     bancoDoBrasilNumber},
    {u"033 - Santander",
     u"033",
     {{{u"Código do Beneficiário", u'N', 7}, {u"Nosso Número", u'N', 12, 0, true}, {u"Carteira", u'N', 3}}},
     santanderFree,
     santanderNumber},
    {u"104 - Caixa Econômica Federal",
     u"104",
     {{{u"Código do Beneficiário", u'N', 7}, {u"Nosso Número", u'N', 17, 0, true}}},
     caixaFree,
     caixaNumber},
    {u"237 - Bradesco",
     u"237",
     {{{u"Agência", u'N', 4},
       {u"Carteira", u'N', 2, 0, true},
       {u"Nosso Número", u'N', 11, 0, true},
       {u"Conta", u'N', 7}}},
     bradescoFree,
     bradescoNumber},
    {u"341 - Itaú",
     u"341",
     {{{u"Carteira", u'N', 3, 0, true},
       {u"Nosso Número", u'N', 8, 0, true},
       {u"Agência", u'N', 4, 0, true},
       {u"Conta", u'N', 5, 0, true}}},
     itauFree,
     itauNumber},
};

// Only the exact name will do; null for any other.
const BankLayout *bankNamed(QStringView name)
{
    for (const BankLayout &bank : Banks)
        if (bank.name == name)
            return &bank;
    return nullptr;
}

// What a text or the barcode needs of the bank's own items.
bool isNeeded(const BankLayout &bank, const ItemLayout &item, QStringView kind)
{
    // The item is known by its address, so it has to be a reference into the table and not a copy.
    if (kind == BankCode)
        return bank.code.isEmpty() && &item == bank.items.data();
    return !item.description.isEmpty() && (kind != OurNumber || item.inOurNumber);
}

bool isWholeSlip(QStringView kind)
{
    return kind.isEmpty() || kind == TypeableLine;
}

// The first entry of the list names the bank, and the lines go behind what is already there. The
// kind may be a view of list[1]: growing the list moves the QString, but not the characters that
// the view points to.
bool appendItems(QStringList &list, QStringView kind)
{
    const BankLayout *bank = list.isEmpty() ? nullptr : bankNamed(list[0]);
    if (!bank)
        return false;
    for (const ItemLayout &item : bank->items)
        if (isNeeded(*bank, item, kind))
            list += item.item().line();
    if (isWholeSlip(kind))
        list << DueDate.item().line() << Amount.item().line();
    return true;
}

// QChar::isDigit would let digits of other scripts through. True for an empty text, so callers
// that mind have to ask for that themselves.
bool allDigits(QStringView text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

// The digits of an amount in cents. A third decimal is refused: "1.000" may stand for a thousand.
std::optional<QString> cents(QStringView value)
{
    // With a comma, the points are taken as separators of thousands: "1.234,5" gives "123450".
    // Without one, the point is the decimal sign: "12.5" gives "1250". An empty amount gives "00",
    // a slip with the amount zero. A minus sign is refused, being no digit.
    const qsizetype comma = value.indexOf(u','), point = comma < 0 ? value.indexOf(u'.') : comma;
    QString whole = (point < 0 ? value : value.first(point)).toString();
    const QStringView part = point < 0 ? QStringView() : value.sliced(point + 1);
    if (comma >= 0)
        whole.remove(u'.');
    if (!allDigits(whole) || !allDigits(part) || part.size() > 2)
        return {};
    return whole + part.toString().leftJustified(2, u'0');
}

// Nothing for a date that is none, or that lies before the first factor.
std::optional<QString> factorOf(QStringView due)
{
    if (due.isEmpty())
        return dueDateFactor({});
    const std::optional<double> serial = DateTextToSerial(FieldType::Date, due);
    // A text without a serial becomes DayZero, and the comparison below has to turn it away.
    const QDate date = DayZero.addDays(qint64(serial.value_or(0)));
    return date < QDate(1997, 10, 7) ? std::nullopt : std::optional(dueDateFactor(date));
}

// A value in the full size of its item. Zeros in front of a number may go; a digit that counts never does.
std::optional<QString> inSize(QString digits, int size, bool isNumber = true)
{
    // Other texts grow behind, so their first digits keep their places.
    if (!isNumber)
        digits = digits.leftJustified(size, u'0');
    // For a size of 4, "00123" becomes "0123" while "12345" stays too long and is refused below.
    // An empty number passes and comes out as zeros, which is why read() asks for empty texts
    // itself.
    while (isNumber && digits.size() > size && digits.startsWith(u'0'))
        digits.remove(0, 1);
    if (digits.size() > size || !allDigits(digits))
        return {};
    return digits.rightJustified(size, u'0');
}

// Keeps a reference to the lines and hands out views of them, so the list must outlive both the
// Request and its values.
class Request
{
public:
    explicit Request(const QStringList &lines) : lines(lines) {}

    // The first line of the item counts. Nothing means that there is no such line, an empty view
    // that the line has no value: barcode() accepts an empty date or amount, but not a missing
    // line.
    std::optional<QStringView> value(const ItemLayout &layout) const
    {
        // The size is checked first, because isLineOf reads fixed columns without looking at the
        // end of the line.
        for (const QString &line : lines)
            if (line.size() >= ValueAt && isLineOf(line, layout))
                return QStringView(line).sliced(ValueAt).trimmed();
        return {};
    }

    // Answers the item that is missing or wrong, null when there is none.
    const ItemLayout *read(const BankLayout &bank, QStringView kind, Values &values) const
    {
        // Items that the kind doesn't need leave their value empty, so that the others keep their
        // indexes.
        for (size_t i = 0; i < values.size(); ++i) {
            const ItemLayout &item = bank.items[i];
            if (!isNeeded(bank, item, kind))
                continue;
            const std::optional<QStringView> text = value(item);
            const std::optional<QString> digits =
                text ? inSize(text->toString(), item.size, item.type == u'N') : std::nullopt;
            // inSize turns an empty number into zeros, so the text itself has to be looked at.
            if (!digits || text->isEmpty())
                return &item;
            values[i] = *digits;
        }
        return nullptr;
    }

    // The 44 digits of the slip; answers as read does.
    const ItemLayout *barcode(const BankLayout &bank, QString &digits) const
    {
        Values values;
        if (const ItemLayout *wrong = read(bank, {}, values))
            return wrong;
        const std::optional<QStringView> due = value(DueDate), amount = value(Amount);
        const std::optional<QString> factor = due ? factorOf(*due) : std::nullopt;
        const std::optional<QString> paid = amount ? cents(*amount) : std::nullopt;
        const std::optional<QString> money = paid ? inSize(*paid, 10) : std::nullopt;
        // With both wrong, the due date is reported first.
        if (!factor || !money)
            return factor ? &Amount : &DueDate;
        // Four digits either way: three of the bank and one of the currency. With a factor of
        // four, ten of money and 25 of the free field they are 43, and slipBarcode makes the 44 of
        // them.
        const QString start = bank.code.isEmpty() ? values[0] + values[1] : bank.code.toString() + u'9';
        const QString free = bank.freeField ? bank.freeField(values) : values[2];
        // The first item gets the blame, so a layout whose free field may be empty must have the
        // deciding item in front.
        if (free.isEmpty()) // only the wallet decides on the layout
            return bank.items.data();
        digits = slipBarcode(QString(start % *factor % *money % free));
        return nullptr;
    }

private:
    static constexpr int DescriptionWidth = 29, ValueAt = 37; // the columns of an item line

    // Every bank text of every page comes through here: no texts are built to compare.
    static bool isLineOf(QStringView line, const ItemLayout &layout)
    {
        // The type stands in column 29 and the two digits of the size in 31 and 32, as in "N(07)".
        // Comparing the length of the trimmed description keeps an item from matching a longer one
        // that begins alike. A line with another size isn't found either.
        return line.startsWith(layout.description) && line[DescriptionWidth] == layout.type &&
               line[DescriptionWidth + 2] == digit(layout.size / 10) &&
               line[DescriptionWidth + 3] == digit(layout.size % 10) &&
               line.first(DescriptionWidth).trimmed().size() == layout.description.size();
    }

    const QStringList &lines;
};

// The overrides are private, so they are called through BankLibrary. Their lists are both question
// and answer.
class BankSlips : public BankLibrary
{
    bool Monta_Bank(QStringList &list) const override
    {
        list.clear();
        for (const BankLayout &bank : Banks)
            list += bank.name.toString();
        return true;
    }

    bool Monta_Tipos_Text(QStringList &list) const override
    {
        // The bank points into the table and not into the list, so the list can be overwritten
        // below. The first kind put there is the one that BankList chooses for a new bank.
        const BankLayout *bank = list.isEmpty() ? nullptr : bankNamed(list[0]);
        if (!bank)
            return false;
        list = {TypeableLine.toString(), BankCode.toString()};
        if (bank->ourNumber)
            list += OurNumber.toString();
        return true;
    }

    bool Monta_Campos(QStringList &list) const override
    {
        // Makes sure that there is a list[1]; a kind that wasn't given is empty and gets the items
        // of the whole slip. Both heads stay in front of the answer, and BankList::build cuts them
        // off.
        list.resize(2);
        return appendItems(list, list[1]);
    }

    bool Monta_Campos_Bar(QStringList &list) const override
    {
        list.resize(1);
        return appendItems(list, {});
    }

    bool Processa_TextBank(const QStringList &request, QString &text) const override
    {
        const BankLayout *bank = bankOf(request);
        const QString kind = request.value(1);
        const Request items(request);
        Values values;
        if (!bank)
            return false;
        if (kind == TypeableLine) {
            QString digits;
            if (const ItemLayout *wrong = items.barcode(*bank, digits))
                return fail(*wrong, text);
            text = slipLine(digits);
            return true;
        }
        // Comes before the test for an unknown kind, so a wrong item is reported first.
        if (const ItemLayout *wrong = items.read(*bank, kind, values))
            return fail(*wrong, text);
        if (kind == BankCode) {
            // For this kind read() has filled at most the first value, the bank of the general
            // layout.
            const QString code = bank->code.isEmpty() ? values[0] : bank->code.toString();
            text = code % u'-' % modulo11Digit(code, TenIsZero);
            return true;
        }
        // The text is left as it came in; BankText passes an empty one and takes that for a layout
        // that doesn't exist.
        if (kind != OurNumber || !bank->ourNumber)
            return false;
        text = bank->ourNumber(values);
        return true;
    }

    bool Processa_BarCodeBank(const QStringList &request, QString &digits) const override
    {
        const BankLayout *bank = bankOf(request);
        const ItemLayout *wrong = bank ? Request(request).barcode(*bank, digits) : nullptr;
        // No wrong item can also mean that there was no bank to ask, hence the second test.
        return wrong ? fail(*wrong, digits) : bank != nullptr;
    }

    static bool fail(const ItemLayout &item, QString &answer)
    {
        answer = item.description.toString();
        return false;
    }

    static const BankLayout *bankOf(const QStringList &request)
    {
        // Skips the two characters that BankText puts before the name, whatever they are. A
        // shorter entry gives an empty name, which no bank has.
        return request.isEmpty() ? nullptr
                                 : bankNamed(QStringView(request[0]).sliced(qMin<qsizetype>(2, request[0].size())));
    }
};

} // namespace

// One instance for everybody, made at the first call and alive until the program ends, so that
// BankList and BankText can keep a pointer to it.
const BankLibrary &bankSlips()
{
    static const BankSlips library;
    return library;
}
