#include "entry/fieldinput.h"
#include "formats/datafile.h"
#include "formats/fieldvalues.h"
#include "formats/readings.h"
#include "platform/text.h"
#include "script/texts.h"

#include <QTest>

#include <span>

// Numbers and dates as people, spreadsheets and other programs write them, and what each reader makes of them. They
// differ on purpose in what they forgive, and never in the value.
class WrittenValuesTest : public QObject
{
    Q_OBJECT
private slots:
    void values_data();
    void values();
};

namespace {

// What becomes of a text that somebody types, of a line of a data file, and of a field that a script with
// DECIMAL_POINT=, reads; nullptr where it is refused or, in scripts, told. A lone point stands before decimals in a
// file, and units may follow an amount there.
struct Written
{
    const char *text, *typed, *inFile, *inScript;
};

const Written amounts[] = {
    // Float, 12 with 2 decimals
    {"1234,56", "1234.56", "1234.56", "1234.56"},
    {"1.234,56", "1234.56", "1234.56", "1234.56"},
    {"1234.56", "1234.56", "1234.56", nullptr},
    {"1,234.56", "1234.56", nullptr, nullptr},
    {"1.234", "1234.00", "1.23", "1234.00"},
    {"88.5", "88.50", "88.50", nullptr},
    {"-88,5", "-88.50", "-88.50", "-88.50"},
    {",5", "0.50", "0.50", "0.50"},
    {"1.234.567", "1234567.00", nullptr, "1234567.00"},
    {"1.23.4", nullptr, nullptr, nullptr},
    {"1,234", nullptr, "1.23", "1.23"},
    {"12,3,4", nullptr, nullptr, nullptr},
    {"12 50", nullptr, nullptr, nullptr},
    {"12-5", nullptr, nullptr, nullptr},
    {"123456789012", nullptr, nullptr, "123456789012.00"},
    {"1.234, 50", nullptr, "1234.50", "1234.50"},
    {"17308.85CR", nullptr, "17308.85", nullptr},
    {"120m2", nullptr, "120.00", nullptr},
    {"1’234.50", nullptr, nullptr, nullptr},
};

const Written codes[] = {
    // Numeric, 11. A dash is a sign in a file, wherever hosts put it, and longer codes are cut.
    {"52998224725", "52998224725", "52998224725", "52998224725"},
    {"529982247-25", "52998224725", "-5299822472", nullptr},
    {"529.982.247-25", "52998224725", nullptr, nullptr},
    {"01310-100", "01310100", "-01310100", nullptr},
    {"1.234", "1234", nullptr, nullptr},
    {"-12", "-12", "-12", "-12"},
    {"88,5", nullptr, nullptr, nullptr},
    {"88.5", nullptr, nullptr, nullptr},
    {"88,5-2", nullptr, nullptr, nullptr},
    {"529982247251", nullptr, "52998224725", "529982247251"},
    {"          12", "12", "12", "12"},
};

const Written days[] = {
    {"31122010", "31122010", "31122010", "31122010"}, {"31/12/2010", "31122010", nullptr, nullptr},
    {"20101231", "31122010", "31122010", nullptr},    {"2010-12-31", "31122010", "31122010", nullptr},
    {"2010/12/31", "31122010", nullptr, nullptr},     {"20102010", "20102010", "20102010", "20102010"},
    {"20/10/0205", nullptr, nullptr, nullptr},        {"31/12/10", nullptr, nullptr, nullptr},
    {"1112027", nullptr, nullptr, nullptr},
};

} // namespace

void WrittenValuesTest::values_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("decimals");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("inFile");
    QTest::addColumn<QString>("inScript");
    const auto rows = [](const char *type, int size, int decimals, std::span<const Written> values) {
        for (const Written &value : values)
            QTest::addRow("%s %s", type, value.text)
                << type << size << decimals << value.text << value.typed << value.inFile << value.inScript;
    };
    rows("Float", 12, 2, amounts);
    rows("Numeric", 11, 0, codes);
    rows("Date", 8, 0, days);
}

void WrittenValuesTest::values()
{
    QFETCH(QString, type);
    QFETCH(QString, text);
    QFETCH(int, size);
    QFETCH(int, decimals);
    FieldLayout field;
    field.record.type = type;
    field.record.size = size;
    field.record.decimals = decimals;
    field.type = fieldTypeOf(type);
    const auto typed = storedValue(field, text);
    QTEST(typed ? *typed : QString(), "typed");
    const QString date = field.momentOf(text);
    const auto read = field.type != FieldType::Date ? field.numberOf(text)
                      : isDate(date)                ? std::optional(date)
                                                    : std::nullopt;
    QTEST(read.value_or(QString()), "inFile");

    const QByteArray bytes = toAnsi(text);
    const bool isFloat = field.type == FieldType::Float, isDay = field.type == FieldType::Date;
    const double value = isFloat ? ParseDecimalText(bytes, ",", 2)
                         : isDay ? ParseDateText(bytes, "DDMMAAAA")
                                 : ParseIntegerText(bytes);
    const Reading reading = isFloat ? readingOfAmount(bytes, value, ",")
                            : isDay ? readingOfMoment(bytes, value, "DDMMAAAA")
                                    : readingOfCode(bytes, value);
    QByteArray written;
    DataFile::appendNumber(written, isDay ? DataFile::ValueForm::Date : DataFile::ValueForm::Numeric, value);
    QTEST(reading != Reading::AsWritten ? QString()
          : isFloat                     ? fromAnsi(fixedDecimals(value, 2))
                                        : fromAnsi(written.trimmed()),
          "inScript");
}

QTEST_GUILESS_MAIN(WrittenValuesTest)
#include "writtenvalues_test.moc"
