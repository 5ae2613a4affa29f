#include "formats/condition.h"

#include "pagevalues.h"

#include <QTest>

class ConditionTest : public QObject
{
    Q_OBJECT

private slots:
    void comparisons_data()
    {
        QTest::addColumn<QString>("a");
        QTest::addColumn<QString>("comparison");
        QTest::addColumn<QString>("b");
        QTest::addColumn<bool>("holds");
        const auto row = [](const char *name, const char *a, const char *comparison, const char *b, bool holds) {
            QTest::newRow(name) << QString(a) << QString(comparison) << QString(b) << holds;
        };
        row("numbers", "10", ">", "9", true);
        row("numbers written differently", "010.50", "=", "10.5", true);
        row("decimals", "0.5", "<", "0.51", true);
        row("numbers of seventeen digits", "12345678901234567", "=", "12345678901234568", false);
        row("codes with points", "1.2.3", "=", "4.5.6", false);
        row("nothing is equal to nothing", "", "=", "", true);
        row("nothing is 0", "", "<=", "0", true);
        row("a debt is below a credit", "-5", "<", "3", true);
        row("the larger debt is the smaller number", "-50", "<", "-4", true);
        row("debts with decimals", "-4.05", ">", "-4.5", true);
        row("no debt", "-0.00", "=", "0", true);
        row("blanks behind a text", "SIM       ", "=", "SIM", true);
        row("blanks behind a number", "10  ", ">", "9", true);
        row("blanks before a text", " SIM", "=", "SIM", false);
        row("blanks are no 0", "   ", "=", "0", false);
        row("blanks are nothing", "   ", "=", "", true);
        row("letter case counts", "a", "=", "A", false);
        row("the shorter text is first", "AB", "<", "ABC", true);
        row("characters by their byte", "€", "<", "À", true);
        row("different", "a", "<>", "b", true);
        row("at least", "2", ">=", "2.0", true);
        row("a day that was written out", "46387", "<", "01/01/2027", true);
        row("a written day is this day", "01/01/2027", "=", "46388", true);
        row("a day without zeros", "46387", "<", "1/1/2027", true);
        row("noon is half a day", "0.5", "=", "12:00", true);
        row("an hour beside a text", "18:30", ">=", "18", true);
        row("two written days are texts", "31/12/2026", ">", "01/01/2027", true);
        row("no comparison", "1", "", "1", false);
    }
    void comparisons()
    {
        QFETCH(QString, a);
        QFETCH(QString, comparison);
        QFETCH(QString, b);
        QTEST(CompareValues(a, b, comparison), "holds");
    }

    void conditions_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("result");
        QTest::addColumn<int>("error");
        const auto row = [](const char *name, const char *text, const char *result, int error = 0) {
            QTest::newRow(name) << QString(text) << QString(result) << error;
        };
        row("true", "@EXP1=[QTD]@OPER=>@EXP2=9@THEN='yes'@ELSE='no'@END", "yes");
        row("on several lines", "@EXP1=[QTD]\r\n@OPER=>@EXP2=9 \r\n + 1@THEN='yes'@ELSE=\r\n'no'@END", "no");
        row("without a comparison", "@EXP1=1@EXP2=1@THEN='yes'@ELSE='no'@END", "no");
        row("without parts", "@EXP1=@OPER==@EXP2=@THEN='yes'@ELSE=@END", "yes");
        row("parts in another order", "@ELSE='no'@THEN='yes'@EXP2=1@OPER==@EXP1=1@END", "yes");
        row("mail address", "@EXP1=1@OPER==@EXP2=1@THEN='ana@casa.com'@ELSE='no'@END", "ana@casa.com");
        row("address that looks like the end", "@EXP1=1@OPER==@EXP2=2@THEN=''@ELSE='X@ENDURO.COM'@END", "X@ENDURO.COM");
        row("text without its end", "@EXP1=1@OPER==@EXP2=2@THEN=''@ELSE='no'", "no");
        row("failing branch", "@EXP1=1@OPER==@EXP2=1@THEN=5 / 0@ELSE='no'@END", "erro", 22);
        row("data that reads erro", "@EXP1=1@OPER==@EXP2=1@THEN=[ERRO]@ELSE='no'@END", "erro");
        row("failing side", "@EXP1=5 / 0@OPER==@EXP2=1@THEN='yes'@ELSE='no'@END", "no");
        row("who hasn't paid yet", "@EXP1=[SEMDATA]@OPER=<=@EXP2=[DATA]@THEN='yes'@ELSE='no'@END", "yes");
        row("days of who hasn't", "@EXP1=[DATA] - [SEMDATA]@OPER=>@EXP2=40000@THEN='yes'@ELSE='no'@END", "yes");
        row("late, but not without a date",
            "@EXP1=[SEMDATA] * ([SEMDATA] - [SYS_DATE])@OPER=<@EXP2=0@THEN='yes'@ELSE='no'@END", "no");
        row("no condition", "", "");
    }
    void conditions()
    {
        QFETCH(QString, text);
        const TestPage page;
        const Evaluated answer = Condition(text, page.fields).EvaluateIif(page);
        QTEST(answer.text, "result");
        QTEST(answer.error, "error");
    }

    void textsAreWrittenAgain()
    {
        const QString condition = "@EXP1=[A]@OPER=<>@EXP2=[B]@THEN='x@y'@ELSE=@END";
        QCOMPARE(ConditionText::parse(condition).text(), condition);

        const QString rule = "@EXP1=[CPF]@OPER=CPF@EXP2=@MSG=Escreva a ana@casa.com (@EXP1=)";
        const RuleText parts = RuleText::parse(rule);
        QCOMPARE(parts.right, "");
        QVERIFY(!parts.right.isNull());
        QCOMPARE(parts.message, "Escreva a ana@casa.com (@EXP1=)");
        QCOMPARE(parts.text(), rule);
        QVERIFY(RuleText::parse(u"@EXP1=[A]@MSG=x").comparison.isNull());
    }
};

QTEST_GUILESS_MAIN(ConditionTest)
#include "condition_test.moc"
