#include "entry/fieldinput.h"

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

// What becomes of a text; nullptr where it is refused.
struct Written
{
    const char *text, *typed;
};

const Written amounts[] = {
    // Float, 12 with 2 decimals
    {"1234,56", "1234.56"},      {"1.234,56", "1234.56"}, {"1234.56", "1234.56"},    {"1,234.56", "1234.56"},
    {"1.234", "1234.00"},        {"88.5", "88.50"},       {"-88,5", "-88.50"},       {",5", "0.50"},
    {"1.234.567", "1234567.00"}, {"1.23.4", nullptr},     {"1,234", nullptr},        {"12,3,4", nullptr},
    {"12 50", nullptr},          {"12-5", nullptr},       {"123456789012", nullptr},
};

const Written codes[] = {
    // Numeric, 11
    {"52998224725", "52998224725"},
    {"529982247-25", "52998224725"},
    {"529.982.247-25", "52998224725"},
    {"01310-100", "01310100"},
    {"1.234", "1234"},
    {"-12", "-12"},
    {"88,5", nullptr},
    {"88.5", nullptr},
    {"88,5-2", nullptr},
    {"529982247251", nullptr},
};

const Written days[] = {
    {"31122010", "31122010"}, {"31/12/2010", "31122010"}, {"20101231", "31122010"}, {"2010/12/31", "31122010"},
    {"20102010", "20102010"}, {"20/10/0205", nullptr},    {"31/12/10", nullptr},
};

} // namespace

void WrittenValuesTest::values_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("decimals");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("typed");
    const auto rows = [](const char *type, int size, int decimals, std::span<const Written> values) {
        for (const Written &value : values)
            QTest::addRow("%s %s", type, value.text) << type << size << decimals << value.text << value.typed;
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
}

QTEST_GUILESS_MAIN(WrittenValuesTest)
#include "writtenvalues_test.moc"
