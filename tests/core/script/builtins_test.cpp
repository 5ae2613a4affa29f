#include "script/builtins.h"
#include "script/extenso.h"

#include <QTest>

// Every built-in function that needs no file, called as scripts call it.
class BuiltInsTest : public QObject
{
    Q_OBJECT

private slots:
    void results_data();
    void results();
    void wrapText();
    void amountsInWords_data();
    void amountsInWords();
    void taxNumbers();
    void datesRoundTrip();
};

struct Program
{
    Program()
    {
        for (const char *name : {"EXIT", "FORMATDATETIME", "TRUNC", "ROUND", "FRAC", "INT"})
            functions.Remove(name);
        AddBuiltIns(functions, host);
        script.SetConstant("NL", "\r\n");
        script.SetVariable("Half", 0.5);
        script.SetConstant("Moment", 44260 + (15 * 3600 + 7 * 60 + 9) / 86400.0); // 05/03/2021 15:07:09
    }
    // The value as text, or the message.
    QString operator()(const QString &expression)
    {
        TDataItem &x = script.SetVariable("x", {});
        script.SetText("x := " + expression);
        return script.Run() ? x.Value().toText() : script.error().message;
    }

    BuiltInHost host;
    TFuncs functions;
    TScript script{functions};
};

void BuiltInsTest::results_data()
{
    QTest::addColumn<QString>("expression");
    QTest::addColumn<QString>("expected");
    auto row = [](const char *expression, const QString &expected) {
        QTest::newRow(expression) << expression << expected;
    };

    // Numbers
    row("StrToNumeric('R$ -1.234,56')", "-1");
    row("StrToNumeric('2.5') * 10 + StrToNumeric('-2.5')", "27");
    row("StrToNumeric('12-') + StrToNumeric('12345678901')", "0");
    row("StrToFloat('R$ 1,234.56-')", "-1234.56");
    row("StrToFloat('3000000000.25')", "3000000000.25");
    row("StrToDate('05/03/2021') + StrToDate('29/02/2021')", "44260");
    row("StrToTime('12:00:00') + StrToTime('36:xx')", "2");
    row("FormatDateTime(StrToDateTime('05/03/2021 15:07:09'))", "05/03/2021 15:07:09");
    row("Round(2.5) + Round(-2.5) + Round(2.51) * 10 + Round(7) * 100 + Round(1e15)", "730");
    row("Ceil(-1.5) + Ceil(2.0) * 10 + Floor(-1.5) * 100", "-181");
    row("Ceil(3586.80 / 6 * 100) + FloatToInt(0.29 * 100) + Frac(0.29 * 100) + Floor(12.9999999) * 100000", "1259809");
    row("NumericToInt(-1.9) + FloatToInt(5) * 10", "49");
    row("IntToNumeric(2.5) + IntToFloat(1) + Frac(-2.75)", "3.25");
    row("FormatFloat(IntToNumeric(12.345 * 100) / 100, '9.99')", "12.35");
    row("Ceil(Half + 1)", "2"); // a sum is typed by its value
    row("IntToStrBin(5, 8) + IntToStrBin(16.0, 4) + IntToStrBin('x', 2) + IntToStrBin(5, 0)", "00000101100000");

    // Texts
    row("Chr(65) + Chr(321)", "AA");
    row("PosStr('b', 'abc') * 10 + PosStr('abc', 'b') + PosStr('', 'b')", "20");
    row("UpperStr('ação ÿß') + LowerStr('AÇÃO')", "AÇÃO Ÿßação");
    row("'<' + TrimStr(#9'  a b '#13#10' ') + '>'", "<a b>");
    row("SubStr('abcdef', 0, 3) + SubStr('abcdef', 2, 0) + SubStr('abcdef', 5, 10) + SubStr('abcdef', -2, 1)",
        "abcdefbcdefefa");
    row("FixedStr('ab', 5, 0) + '|' + FixedStr('ab', 5, 1) + '|' + FixedStr('ab', 5, 2) + '|' + FixedStr('abcdef', 3, "
        "0)",
        "ab   |   ab| ab  |abc");
    row("InListStr('A', 'a', 'A') AND InListStr(1, '1') AND NOT InListStr('A') AND NOT InListStr('A', 'AB')", "True");

    // Lists of lines
    row("MultLineCount('') + MultLineCount('a') * 10 + MultLineCount('a' + NL) * 100 + MultLineCount('a'#10#13'b') * "
        "1000",
        "3110");
    row("MultLineAdd('', 'x') + MultLineSet('a', 2, 'c') + MultLineDelete('a'#10'b'#13'c', 1)",
        "x\r\na\r\n\r\nc\r\na\r\nc\r\n");
    row("MultLineItem('a'#10'b', 1) + MultLineItem('a', 5) + MultLineClear('z')", "b");
    row("MultLineItem('a', -1)", "List index out of bounds (-1)");

    // Dates
    row("FormatDate(44260, 'DD/MM/AAAA') + FormatDate(44260, ' D/M/AA')", "05/03/20215/3/21");
    row("FormatDate(44260, 'DD de MMMM de AAAA')", "05 Março 2021");
    row("FormatDate(44260, 'DD/MM') + FormatDate(44260, ' MM/DD') + FormatDate(44260, 'DDMM') + ' ' + "
        "FormatDate(44260, 'DDMMAAAA')",
        "05/0303/050305 05032021");
    row("FormatDate(44260, 'd/MMM/AAAA') + FormatDate(44260, 'MM-DD-aaaa') + FormatDate(44260, 'AAAA.MM.DD')",
        "MAR/202103-052021.03.05");
    row("FormatDate(0) + FormatDate(-3.0, 'DD') + FormatDate(44259.75)", "04032021");
    row("FormatTime(Moment, 'hh:mm') + FormatTime(Moment, 'HH') + FormatTime(Moment) + FormatTime(0.5, 'h')",
        "03:07 pm1515070912 am");
    row("FormatDateTime(Moment, 'DD/MM/AAAA') + '|' + FormatDateTime(Moment, '') + FormatDateTime(Moment, 'HHMM')",
        "05/03/2021 |05032021150709 15:07");
    row("FormatDateTime(0) + FormatDateTime(0, ' HH:MM') + FormatDateTime(Half, ' DD/MM/AAAA HH')",
        " 00:0030/12/1899 12");

    // Numbers with masks
    row("FormatFloat(1234.567, '#,##0.00') + ' ' + FormatFloat(1234.567, '9.999,99') + ' ' + FormatFloat(-5, "
        "'#,##0.00')",
        "1,234.56 1.234,56 -5.00");
    row("FormatFloat(0, '#,##0.00') + FormatFloat(0, '9,990.00') + FormatFloat(2.5)", "0.002.500000");
    row("FormatFloat(1234, '#.###') + ' ' + FormatFloat(1234.5, '#.##') + ' ' + FormatFloat(1234567.5, '\"R$ "
        "\"#,##0.00')",
        "1.234 1234.50 R$ 1,234,567.50");
    row("FormatFloat(1.15, '#,##0.00') + FormatFloat(0.1 + 0.2, '0.00000000')", "1.150.30000000");
    row("FormatNumeric(123, '000.000') + ' ' + FormatNumeric(123, '###.###') + ' ' + FormatNumeric(12345, '###') + ' ' "
        "+ FormatNumeric(2.5)",
        "000.123 .123 123 3");
    row("FormatNumeric(-5, '0##') + ' ' + FormatNumeric(-5, '###') + FormatNumeric(-1234, '####0')", "-05 -5-1234");
    row("StrNumeric('12.345-6', 10) + ' ' + StrNumeric('123456', 3) + StrNumeric('1', 0)", "0000123456 123");
    row("FormatString('abcdef', 'U,2,3') + FormatString('abcdef', 'U,2,0') + FormatString('abcdef', 'x,3') + "
        "FormatString('aB', 'l') + FormatString('abcdef', 'U,S,2,3') + FormatString('a|b', '@2,R,1')",
        "BCDABCDEFcdefabBC a b");
    row("Extenso(1.5, 255, 'centavo', 'centavos', 'real', 'reais', '', '')", "Um Real e Cinquenta Centavos");
    row("Extenso(1.5, 10, 'centavo', 'centavos', 'real', 'reais', '*', '') + Extenso(1, 10, 'c', 'c', 'real', 'reais', "
        "'*', 'U')",
        "Um Real e UM REAL***");
    row("Extenso(-1.5, 10, 'c', 'c', 'real', 'reais', '*', '')",
        "Extenso não escreve valores negativos, como -1.50. Use 'menos ' + Extenso(-VALOR, ...)");

    // Bank slips: two published examples, the restart of the due-date factor, and fields of the wrong size.
    row("LinhaBBC18('001', '9', StrToDate('31/12/2007'), 1.00, '050094', '01448160606809350', '31')",
        "00190.50095  40144.816069  06809.350314  3  37370000000100");
    row("BarraBBC18('001', '9', StrToDate('31/12/2007'), 1.00, '050094', '01448160606809350', '31')",
        "00193373700000001000500940144816060680935031");
    row("SubStr(BarraBBC18('1', '9', StrToDate('21/02/2025'), 1.00, '5', '1', '3'), 6, 4) + SubStr(BarraBBC18('1', "
        "'9', StrToDate('22/02/2025'), 1.00, '5', '1', '3'), 6, 4)",
        "99991000");
    row("SubStr(BarraBBC18('1', '9', 0, 1.00, '5', '1', '3'), 6, 4) + SubStr(BarraBBC18('1', '9', 45710.75, 1.00, '5', "
        "'1', '3'), 6, 4)",
        "00001000");
    row("SubStr(BarraBBC18('1', '9', 0, -5.00, '5', '1', '3'), 10, 10)", "0000000000"); // a credit
    row("BarraBBC18('1', '9', 0, 123456789.00, '5', '1', '3')", "O valor 123456789.00 não cabe no código de barras");
    row("LinhaFEB1('8', '3', '6', 133.12, '0138', '0008128846271108013618155')",
        "83640000001-1  33120138000-2  81288462711-6  08013618155-1");
    // The check digits of an amount in the currency, and of a quantity.
    row("LinhaFEB1('8', '2', '8', 150.75, '1234', '987')",
        "82880000001-4  50751234987-7  00000000000-0  00000000000-0");
    row("LinhaFEB2('8', '4', '9', 78.90, '42', 46402, '123456')",
        "84960000000-5  78900042202-5  70115123456-9  00000000000-0");
    row("SubStr(BarraFEB1('8', '3', '6', 123.456, '138', '7'), 5, 0)", "0000001234601387000000000000000000000000");
    row("SubStr(BarraFEB2('8', '3', '6', 1.00, '1', 44260, '7'), 20, 0) + SubStr(BarraFEB2('8', '3', '6', 1.00, '1', "
        "0.0, ''), 20, 8)",
        "202103057000000000000000000000000");
    row("Length(LinhaFEB2('8', '3', '6', 1.00, '1', 44260, '7'))", "58");
    row("BarCodeEmbratel(98.76, '21', 3, 44260, '12345678901')",
        "84690000000-7  98760021003-1  20210305000-3  12345678901-5");
    row("BarCodeEmbratel(1.5, 1, 1, 0, 1.5)", "'1.5' is not a valid integer value");
    row("CampoLivreEletro(1, 2.9, 345, 4, 5, 'x')", "2901002000000345040500000");

    row("ValidaCGCCPF('111.444.777-35') AND ValidaCGCCPF(11144477735.0) AND ValidaCGCCPF('11.222.333/0001-81') AND "
        "ValidaCGCCPF('191') AND ValidaCGCCPF('12.ABC.345/01DE-35') AND ValidaCGCCPF('00.004.223/0001-27')",
        "True");
    row("ValidaCGCCPF('000.000.000-00') OR ValidaCGCCPF('') OR ValidaCGCCPF('11.222.333/0001-82') OR "
        "ValidaCGCCPF('911222333000181')",
        "False");
    row("FormatCEP('01310-100') + FormatCEP('') + FormatCEP('123456789')", "131010012345678");
    row("GetNumero('Rua das Flores, 1.234 - apto 56', 10) + ' ' + GetNumero('Casa 007', 5) + GetNumero('Praça', 5)",
        "1234 7");
    row("GetLastName('  Ana de Souza ') + GetLastName('') + GetLastName('Ana')", "SouzaAna");
}

void BuiltInsTest::results()
{
    QFETCH(QString, expression);
    QFETCH(QString, expected);
    QCOMPARE(Program()(expression), expected);
}

void BuiltInsTest::wrapText()
{
    Program program;
    QCOMPARE(program("MultLineWW('a b', 10, 'Arial', 12, TRUE)"), "a b");
    program.host.WrapText = [](const QString &text, int width, const QString &font, int size, bool bold) {
        return QString("%1|%2|%3|%4|%5").arg(text, font).arg(width).arg(size).arg(bold);
    };
    QCOMPARE(program("MultLineWW('a b', 10, 'Arial', 12, TRUE)"), "a b|Arial|10|12|1");
}

void BuiltInsTest::amountsInWords_data()
{
    QTest::addColumn<double>("amount");
    QTest::addColumn<QString>("expected");
    auto row = [](double amount, const char *expected) { QTest::addRow("%.3f", amount) << amount << expected; };
    row(0, "");
    row(0.001, "");
    row(0.01, "um centavo");
    row(0.5, "cinquenta centavos");
    row(0.999, "um real");
    row(1.01, "um real e um centavo");
    row(1.999, "dois reais");
    row(16, "dezesseis reais");
    row(100, "cem reais");
    row(110, "cento e dez reais");
    row(123.45, "cento e vinte e três reais e quarenta e cinco centavos");
    row(1000, "um mil reais");
    row(1001, "um mil e um reais");
    row(1150, "um mil, cento e cinquenta reais");
    row(1200, "um mil e duzentos reais");
    row(1000000, "um milhão de reais");
    row(1001001, "um milhão, um mil e um reais");
    row(1000001, "um milhão e um reais");
    row(2500000, "dois milhões e quinhentos mil reais");
    row(1500000000, "um bilhão e quinhentos milhões de reais");
    row(1000000000000, "");
}

void BuiltInsTest::amountsInWords()
{
    QFETCH(double, amount);
    QFETCH(QString, expected);
    const Result<QString> words = TExtenso().AmountText(amount);
    QVERIFY(words);
    QCOMPARE(*words, expected);
}

void BuiltInsTest::taxNumbers()
{
    QVERIFY(IsValidCGC(u"11.222.333/0001-81"));
    QVERIFY(IsValidCGC(u"12.ABC.345/01DE-35"));
    QVERIFY(!IsValidCPF(u"1A1.444.777-35"));
    QVERIFY(IsValidCPF(u"111.444.777-35"));
    QVERIFY(IsValidCPF(u" - ")); // a number that was not filled in
    QVERIFY(!IsValidCGC(u"11.222.333/0001-91"));
    QVERIFY(!IsValidCPF(u"111.444.777-3"));
    QVERIFY(!IsValidCPF(u"111444777/35"));
    QVERIFY(!IsValidCGC(u"11222333000181x"));
}

void BuiltInsTest::datesRoundTrip()
{
    const int last = daySerial(9999, 12, 31);
    QCOMPARE(daySerial(1899, 12, 30), 0);
    QCOMPARE(last, 2958465);
    for (int serial = daySerial(1, 1, 1); serial <= last; serial += 97) {
        const CalendarTime date = calendarTime(serial);
        QVERIFY(isDate(date.year, date.month, date.day));
        QCOMPARE(daySerial(date.year, date.month, date.day), serial);
        QCOMPARE(QDate(1899, 12, 30).addDays(serial), QDate(date.year, date.month, date.day));
    }
    QCOMPARE(ParseDateText("311224", "DDMMAA"), 45657);
    QCOMPARE(ParseDateText("3112  ", "DDMMAA"), 0); // no year is not the year 2000
    QCOMPARE(calendarTime(-1.25).day, 29);          // before the first day the time of day still counts forwards
    QCOMPARE(calendarTime(-1.25).hour, 6);
    QCOMPARE(calendarTime(1e300).year, 0);
}

QTEST_GUILESS_MAIN(BuiltInsTest)
#include "builtins_test.moc"
