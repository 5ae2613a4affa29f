#include "formats/expression.h"

#include "pagevalues.h"

#include <QTest>

namespace {

struct Case
{
    const char *name, *text, *result;
    int error = 0;
};

constexpr Case Cases[] = {
    {"nothing", "", ""},
    {"line ends and blanks between tokens", " [NOME]\r\n & \r\n' x\r\ny' ",
     "Ana x"
     "y"},
    {"texts joined", "[NOME] & ' - ' & [CIDADE]", "Ana - São Paulo"},
    {"field name in small letters", "[nome]", "Ana"},
    {"field that the page doesn't have", "[OUTRO]", "0"},
    {"record without a value for the field", "[VAZIO] + 1", "1"},
    {"from left to right", "2 + 3 * 4", "20"},
    {"from left to right, product first", "3 * 4 + 2", "14"},
    {"group", "2 + (3 * 4)", "14"},
    {"groups in groups", "((1 + 2) * (3 + 4)) - 1", "20"},
    {"sign", "-5", "-5"},
    {"a minus behind an operand subtracts", "[QTD] -1", "9"},
    {"also without blanks", "(10-2)-3--1", "6"},
    {"sign as a letter", "N5 + n1", "-6"},
    {"difference with a blank", "[QTD] - 1", "9"},
    {"difference of a negative number", "5 - -3", "8"},
    {"constant as it is written", "12.50", "12.50"},
    {"calculated number", "12.50 + 0", "12.5"},
    {"decimals without noise", "0.1 + 0.2 - 0.3", "0"},
    {"difference to the cent", "Format_Float(844.39 - 776.32,'9.999,99')", "68,07"},
    {"account that is even", "844.39 - 776.32 - 68.07", "0"},
    {"large and small", "123456789012.34 + 0.01", "123456789012.35"},
    {"decimal field", "[VALOR] * 2", "2469"},
    {"negative field", "[SALDO] + 1", "-2.5"},
    {"number too long to calculate with", "[CHAVE]", "12345678901234567890"},
    {"sum of a number that is too long", "[CHAVE] + 1", "erro", 22},
    {"sum of a number with too many decimals", "-123456789.123456789 + 1", "-123456788.123457"},
    {"empty numeric field", "[NADA] + 1", "1"},

    {"first instalment", "100 P 3", "33.34"},
    {"first instalment to the cent", "5210.83 P 12", "434.3"},
    {"other instalments", "100 p 3", "33.33"},
    {"only one instalment", "100 p 1", "0"},
    {"no instalment", "100 P 0", "0"},
    {"round", "2.125 R 2", "2.13"},
    {"round what has no exact binary form", "1.005 R 2", "1.01"},
    {"round to an integer", "-2.5 R 0", "-3"},
    {"cut", "2.349 T 2", "2.34"},
    {"cut to an integer", "2.999 T 0", "2"},
    {"cut what has no exact binary form", "(0.1 + 0.2) * 10 T 0", "3"},

    {"run date as a day number", "[SYS_DATE]", "45356"},
    {"time of day", "[Sys_Time] * 24", "13.75"},
    {"page and copy", "[PAGE_NUMBER] * 100 + [Via_Number]", "702"},
    {"date field", "[DATA] + 1", "45357"},
    {"empty date field", "[SEMDATA]", "0"},

    {"date", "Format_Date([SYS_DATE],'DD/MM/AAAA')", "05/03/2024"},
    {"date thirty days on", "format_date([DATA] + 30,'D-MMM-AAAA')", "4-ABR-2024"},
    {"an empty date prints as its field does", "'Pago: ' & Format_Date(([SEMDATA]),'DD/MM/AAAA')", "Pago: "},
    {"thirty days after no date", "Format_Date([SEMDATA] + 30,'DD/MM/AAAA')", ""},
    {"days since no date", "[DATA] - [SEMDATA]", ""},
    {"days since no date in a text", "Format_Numeric(([DATA] - [ZEROS]) * 2,'0000') & ' dias'", " dias"},
    {"date of zeros", "Format_Date([ZEROS],'DD/MM/AAAA')", ""},
    {"date of blanks", "Format_Date([BRANCOS],'DD/MM/AAAA')", ""},
    {"no time counts as 0", "Format_DateTime([DATA] + [SEMHORA],'DD/MM/AAAA HH:MM')", "05/03/2024 00:00"},
    {"date and time", "Format_DateTime([SYS_DATETIME],'DD/MM/AAAA HH:MM:SS')", "05/03/2024 13:45:00"},
    {"time", "Format_Time([SYS_TIME], 'HH:MM')", "13:45"},
    {"number in text", "'N. ' & Format_Numeric([QTD] * 2.5,'00000') & '.'", "N. 00025."},
    {"group in a call", "Format_Numeric(([QTD] + 1) * 2,'000')", "022"},
    {"amount", "Format_Float([VALOR],'9.999,99')", "1.234,50"},
    {"typed zeros in front", "Format_Numeric(007,'00')", "07"},
    {"very small amount", "Format_Float(0.0000001 * 1,'9,999999999')", "0,000000100"},
    {"capitals", "Format_String([NOME],'U,N')", "ANA"},
    {"comma in the text", "Format_String('a,b','U,N')", "A,B"},
    {"parentheses in the mask", "Format_Numeric(1140028922,'(00) 0000-0000')", "(11) 4002-8922"},
    {"parentheses in the text count as they are printed", "Format_String('(abc','U,S,1,2')", "(A"},
    {"long number", "Format_Numeric([CHAVE],'0000.0000.0000.0000.0000')", "1234.5678.9012.3456.7890"},

    {"signs of the language in data", "[SINAIS] & '!'", "a(b)[c]'d'!"},
    {"words of the language in data", "[MARCAS]", "A{1}A @A@ FORMAT_DATE("},
    {"data that reads erro", "[ERRO]", "erro"},

    {"open text", "'abc", "erro", 1},
    {"quote in a text", "'it''s'", "erro", 22},
    {"open reference", "[NOME", "erro", 2},
    {"open reference at the end", "1 + [", "erro", 2},
    {"empty reference", "[]", "erro", 3},
    {"reversed reference", "] & [NOME]", "erro", 3},
    {"wrong date", "[RUIM]", "erro", 6},
    {"the first failing reference counts", "[RUIM] & [LISTA] & ')'", "erro", 6},
    {"field without a printable value", "[LISTA]", "erro", 9},
    {"open call", "Format_Date([DATA],'DD/MM/AAAA'", "erro", 10},
    {"group that isn't open", "1 + 2)", "erro", 11},
    {"division by zero in a group", "(5 / 0) + 1", "erro", 12},
    {"text and number in a group", "('a' & 1)", "erro", 12},
    {"call in a group", "('a' & Format_Numeric(1,'0'))", "erro", 12},
    {"call without a value", "Format_Date(,'DD/MM/AAAA')", "erro", 14},
    {"date of a text", "Format_Date([NOME],'DD/MM/AAAA')", "erro", 15},
    {"failing value", "Format_String(1 & 'a','U,N')", "erro", 15},
    {"call without a mask", "Format_Date([DATA])", "erro", 16},
    {"mask without quotes", "Format_String([NOME],U,N)", "erro", 16},
    {"empty mask", "Format_Date([DATA],' ')", "erro", 17},
    {"no such date", "Format_Date(99999999,'DD/MM/AAAA')", "erro", 18},
    {"no such date and time", "Format_DateTime(99999999,'DD/MM/AAAA HH')", "erro", 19},
    {"nothing left of a number", "Format_Numeric(0,'###')", "erro", 21},
    {"division by zero", "5 / 0", "erro", 22},
    {"text and number", "[NOME] & [QTD]", "erro", 22},
    {"sum of texts", "[NOME] + [CIDADE]", "erro", 22},
    {"operator at the end", "1 +", "erro", 22},
    {"operator in front", "- [QTD]", "erro", 22},
    {"missing operator", "[QTD] [QTD]", "erro", 22},
    {"open group", "(1 + 2", "erro", 22},
    {"small letter that is no operator", "1 r 2", "erro", 22},
    {"character of no meaning", "1 = 1", "erro", 22},
};

} // namespace

class ExpressionTest : public QObject
{
    Q_OBJECT

private slots:
    void expressions_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("result");
        QTest::addColumn<int>("error");
        for (const Case &one : Cases)
            QTest::newRow(one.name) << one.text << one.result << one.error;
    }
    void expressions()
    {
        QFETCH(QString, text);
        const TestPage page;
        const Evaluated answer = TextExpression(text, page.fields).ResolveText(page);
        QTEST(answer.text, "result");
        QTEST(answer.error, "error");
    }

    // The texts outgrow the buffer that they are put together in.
    void longTexts()
    {
        TestPage page;
        const QString part(300, u'x');
        QString text = "'" + part + "'", expected = part;
        for (int i = 0; i < 20; ++i) {
            text = "(" + text + " & '" + part + "')";
            expected += part;
        }
        QCOMPARE(TextExpression(text, page.fields).ResolveText(page).text, expected);
    }

    void deepNesting()
    {
        const TestPage page;
        const QString text = QString("(").repeated(200'000) + "7" + QString(")").repeated(200'000);
        QCOMPARE(TextExpression(text, page.fields).ResolveText(page).text, "7");
    }

    void multipliedSums()
    {
        const auto isOne = [](const char *text) { return TextExpression(QString(text), {}).multipliesSums(); };
        for (const char *text : {"[A]*[B]+[C]*[D]", "Format_Float([A] - [B] / 2,'9,99')", "(1 + 2 * 3) & 'a'"})
            QVERIFY2(isOne(text), text);
        for (const char *text : {"[A]*[B]+[C]", "([A]*[B])+([C]*[D])", "([A]+[B])*2", "-1*2", "'1+2*3'"})
            QVERIFY2(!isOne(text), text);
    }

    void fieldLists()
    {
        TestPage page;
        QCOMPARE(ExpandFieldList("plain", page.fields, page), "plain");
        QCOMPARE(ExpandFieldList(" @exp=nome, ,OUTRO,texto", page.fields, page), "Ana\r\n\r\non\r\ntw\r\n\r\n");
        page.fields = page.fields.first(2);
        QCOMPARE(ExpandFieldList("@EXP=ALL", page.fields, page), "Ana\r\nSão Paulo\r\n");
    }
};

QTEST_GUILESS_MAIN(ExpressionTest)
#include "expression_test.moc"
