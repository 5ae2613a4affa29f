#include "conversionfixture.h"
#include "folders.h"
#include "platform/log.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"

#include <QTest>

#include <sys/stat.h>

// The functions of text conversions, one at a time.
class ConversionFunctionsTest : public QObject
{
    Q_OBJECT

private slots:
    // Each line of the script writes what it finds.
    void reading_data()
    {
        QTest::addColumn<QString>("settings");
        QTest::addColumn<QString>("input");
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("output");

        const QString all =
            "n := ReadLn(L); WHILE n <> EOF DO BEGIN WriteLn(IntToStr(n) + ':' + L); n := ReadLn(L) END";
        QTest::newRow("bytes taken, with line end") << ""
                                                    << "ab\n\nc" << all << "4:ab\n2:\n1:c\n";
        QTest::newRow("a command line is no data") << ""
                                                   << "x @Command@ y\nab\n"
                                                   << all << "4:ab\n";
        QTest::newRow("form feeds and NUL go") << ""
                                               << "a\fb" + QString(QChar(0)) + "c\n"
                                               << all << "7:abc\n";
        QTest::newRow("marks of files that were put together go") << ""
                                                                  << "\x1Aï»¿ab\n\x1A" << all << "8:ab\n1:\x1A\n";
        QTest::newRow("from the start again")
            << ""
            << "a\nb\n"
            << "ReadLn(L); ReadLn(L); ResetFile; ReadLn(L); WriteLn(L + FormatFloat(COUNT_LINE, '#'))"
            << "a1\n";
        QTest::newRow("the last line stays out of the way") << ""
                                                            << "a\n"
                                                            << "ReadLn(L); ReadLn(L); WriteLn('<' + L + '>')"
                                                            << "<>\n";

        const QString fields = "ReadLn(L); FOR i := 1 TO 4 DO WriteLn(GetString(L, i, 2))";
        QTest::newRow("fields by separator") << "FIELDS_SEP=;"
                                             << "Abc;;C" << fields << "Ab\n\nC\n\n";
        QTest::newRow("# is a tab") << "FIELDS_SEP=#"
                                    << "A\tB" << fields << "A\nB\n\n\n";
        QTest::newRow("by position") << ""
                                     << "ABC" << fields << "AB\nBC\nC\n\n";
        QTest::newRow("the separator may change on the way")
            << "FIELDS_SEP=;"
            << "A;B"
            << "ReadLn(L); WriteLn(GetString(L, 2)); FIELDS_SEP := ''; WriteLn(GetString(L, 2, 2))"
            << "B\n;B\n";

        QTest::newRow("into a field that held a number") << ""
                                                         << "a\n"
                                                         << "ReadLn(NOTA.REC1.VALOR); WriteLn(NOTA.REC1.VALOR)"
                                                         << "a\n";
        QTest::newRow("values")
            << "DECIMAL_POINT=,\nDATE_MASK=DDMMAA\nDECIMALS=2\nFIELDS_SEP=;"
            << "3.000.000.000,25-;311224;310224;12.5;13:05:09"
            << "ReadLn(L); WriteLn(FormatFloat(GetFloat(L, 1))); WriteLn(FormatDate(GetDate(L, 2), 'DD/MM/AAAA'));"
               "WriteLn(FormatFloat(GetDate(L, 3), '9')); WriteLn(FormatFloat(GetNumeric(L, 4), '9'));"
               "TIME_MASK := 'HH:MM:SS'; WriteLn(FormatTime(GetTime(L, 5), 'HH:MM:SS'))"
            << "-3000000000.250000\n31/12/2024\n0\n13\n13:05:09\n";
    }
    void reading()
    {
        QFETCH(QString, settings);
        QFETCH(QString, input);
        QFETCH(QString, script);
        Conversion conversion;
        conversion.intPar = settings;
        conversion.input = input;
        QCOMPARE(conversion.run(script), "<ok>|");
        QTEST(conversion.output(), "output");
    }

    void writing_data()
    {
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("result");
        QTest::addColumn<QString>("output");

        QTest::newRow("a page")
            << "NOTA.REC1.NOME := 'ABCDEFG'; NOTA.REC1.VALOR := 1.5; NOTA.REC1.OBS[1] := 'a' + NL + 'b';"
               "NOTA.REC1.OBS[2] := 'c'; BeginPage('nota'); WriteRecord(NOTA, ''); EndPage(Nota)"
            << "<ok>|"
            << "@BEGIN_PAGE NOTA\nABCDE\n1.500000\na\nb\n@END_PAGE\n";
        QTest::newRow("an amount is rounded as slips and words round it")
            << "NOTA.REC1.VALOR := 12.345; BeginPage(NOTA); WriteRecord(NOTA, REC1)"
            << "<ok>|"
            << "@BEGIN_PAGE NOTA\n\n12.350000\n\n\n";
        QTest::newRow("two records")
            << "CARTAO.REC2.NOME := 'B'; BeginPage(CARTAO); WriteRecord(CARTAO, rec2); WriteRecord(CARTAO, 'REC1')"
            << "<ok>|"
            << "@BEGIN_PAGE CARTAO\n@BEGIN_RECORD 2\nB\n@END_RECORD\n@BEGIN_RECORD 1\n\n@END_RECORD\n";
        QTest::newRow("fields are cleared whatever the case")
            << "NOTA.REC1.NOME := 'A'; NOTA.REC1.OBS[1] := 'B'; ClearFields('nota', 'rec1'); BeginPage(NOTA);"
               "WriteRecord(NOTA, REC1)"
            << "<ok>|"
            << "@BEGIN_PAGE NOTA\n\n0.000000\n\n\n";
        QTest::newRow("free lines") << "WriteLn('a' + NL + 'b'); WriteLn(''); WriteLn(FF); WriteLn('c')"
                                    << "<ok>|"
                                    << "a b\n\n \fc\n";
        QTest::newRow("the end on the way") << "WriteLn('a'); Exit; WriteLn('b')"
                                            << "<ok>"
                                            << "a\n";

        const auto refusal = [](const char *name, const char *script, const char *result) {
            QTest::newRow(name) << QString(script) << QString(result) << QString();
        };
        refusal("a page in a page", "BeginPage(NOTA);\nBeginPage(NOTA)", "<error3>|<19>|BeginPage not expected");
        refusal("an unknown page", "BeginPage('X')", "<error3>|<1>|BeginPage: Page not defined");
        refusal("no page to end", "EndPage(NOTA)", "<error3>|<1>|EndPage not expected");
        refusal("another page to end", "BeginPage(NOTA); EndPage(CARTAO)",
                "<error3>|<18>|EndPage: Page Name not Begined");
        refusal("no page for the record", "WriteRecord(NOTA, REC1)", "<error3>|<1>|WriteRecord not expected");
        refusal("a record too many", "BeginPage(CARTAO); WriteRecord(CARTAO, 'REC3')",
                "<error3>|<20>|WriteRecord: invalid Record Number");
        refusal("nothing to clear", "ClearFields(NOTA, 'REC2')", "<error3>|<1>|ClearFields: Record not defined");
        refusal("given up by the script", "Abort('Sem dados')", "<error3>|<1>|Sem dados");
        refusal("given up without a word", "Abort('')", "<error3>|<1>|Runtimeerror: Operation aborted ");
        refusal("a mistake in the script", "x := 1; x := 'a'",
                "<error3>|<9>|Runtimeerror: Variable X expects type INTEGER instead of type STRING. ");
        refusal("a field that is none", "x := 1; NOTA.REC1.NADA := 1", "<error4>|<14>|Invalid field Name");
        refusal("also between quotes", "WriteLn('nota.txt')", "<error4>|<15>|Invalid field Name");
        refusal("reading into a variable of its own", "SetArray(a, STRING, 2); ReadLn(a[1])",
                "<error3>|<25>|ReadLn: Variavel not expected");
    }
    void writing()
    {
        QFETCH(QString, script);
        Conversion conversion;
        conversion.input = "x\n";
        QTEST(conversion.run(script), "result");
        QFETCH(QString, output);
        if (!output.isNull())
            QCOMPARE(conversion.output(), output);
    }

    void theLibraryKnowsFewerFunctions()
    {
        Conversion conversion;
        conversion.input = "";
        QCOMPARE(conversion.run("WriteLn(Chr(65))"), "<ok>|");
        conversion.request.fromLibrary = true;
        QCOMPARE(conversion.run("WriteLn(Chr(65))"), "<error3>|<9>|Syntaxerror: Function CHR not found ");
    }

    void misreadValues_data()
    {
        QTest::addColumn<QString>("function");
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("isTold");
        const auto rows = [](const char *function, std::initializer_list<const char *> texts, bool isTold) {
            for (const char *text : texts)
                QTest::addRow("%s %s", function, text) << function << text << isTold;
        };
        rows("GetFloat",
             {"1.234,50", "R$ 1.234.567,89", "-12,5", "12.345", "33,333333333333336", "0,00", "ISENTO", "-",
              "1.234, 50", "12,50 por mês", "08H", "0000341D"},
             false);
        rows("GetFloat",
             {"1234.50", "704.8100000", "1,234.50", "12345678901234567,89", "(1.234,50)", "R$ (12,50)", "– 12,50",
              "120m2", "*****", "#####", "#DIV/0!", "55 mil", "05/jan", "jan-27", "0000341K", "1234{"},
             true);
        rows("GetNumeric",
             {"529982247", "12.00", "4111111111111111", "12 A", "120KG", "R$-12", "ISENTO", "ABC123", "220 V", "(11)",
              "C"},
             false);
        rows("GetNumeric",
             {"1.234", "12.000", "12,000", "1234,50", "13010-041", "12-A", "12A", "A-12", "A101", "0012B",
              "00000003319}", "12CR", "8O26", "12 CASA 2", "7E+05"},
             true);
        rows("GetDate",
             {"05/01/2027", " 5/01/2027", "05/01/2027 09:35", "00/00/0000", "99999999", "A VISTA", "30/12/1899",
              "01/01/0001"},
             false);
        rows("GetDate", {"2027-01-05", "31/02/2027", "5/1/2027", "05012027", "05/01/27", "15/03/1888"}, true);
        rows("GetTime", {"09:35", "09:35:10", "", "00:00"}, false);
        rows("GetTime", {"9:35", "0935", "25:10"}, true);
    }
    // What a script reads as something else is told where it stands in a field, and not while the script tries a line.
    void misreadValues()
    {
        QFETCH(QString, function);
        QFETCH(QString, text);
        QFETCH(bool, isTold);
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.layout += "PAGE=FICHA,N,1,1,1,1,1\nFIELD=FICHA,V,FLOAT,20,1,2,\n";
        conversion.intPar = "FIELDS_SEP=;\nDECIMAL_POINT=,\nDATE_MASK=DD/MM/AAAA\nTIME_MASK=HH:MM";
        conversion.input = text + '\n';
        const QString read = "ReadLn(L); v := " + function + "(L, 1); IF v > 5.0 THEN x := v * 2.0; ",
                      write = "BeginPage(FICHA); WriteRecord(FICHA, REC1); EndPage(FICHA)";
        QCOMPARE(conversion.run(read + write), "<ok>|");
        QCOMPARE(conversion.marks(), QString());
        QCOMPARE(conversion.run(read + "FICHA.REC1.V := v; " + write), "<ok>|");
        QVERIFY2(isTold ? conversion.marks().endsWith(' ' + text.trimmed()) : conversion.marks().isEmpty(),
                 qPrintable(conversion.marks()));
    }

    // What is made of 1: 1234.50 (where the decimal sign is a comma), 2: (10,00), 3: 12,50CR, 4: 1234,50, 5: no date,
    // 6: 100,00, 7: 12-A, 8: 50,00C
    void whatIsMadeOfMisreadValues_data()
    {
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("mark"); // of the field NOME or VALOR, with its text
        const auto add = [](const char *mark, std::initializer_list<const char *> scripts) {
            for (const char *script : scripts)
                QTest::newRow(script) << QString(script) << mark;
        };
        add("value 1234.50",
            {"t := 0.0; t := t + GetFloat(L, 1); t := t + 1.0; VALOR := t",
             "NOME := 'R$ ' + FormatFloat(GetFloat(L, 1), '9,99')", "VALOR := - GetFloat(L, 1)",
             "SetArray(a, FLOAT, 2); a[1] := GetFloat(L, 1); VALOR := a[1]",
             "v := 1.0; Inc(v, GetFloat(L, 1)); VALOR := v",
             "s := 'a'; s := s + IntToStr(Round(GetFloat(L, 1))) + 'b'; NOME := s",
             "NOME := Extenso(GetFloat(L, 1), 99, 'real', 'reais', 'centavo', 'centavos', '', '')",
             "NOME := LinhaBBC18('001', '9', 0, GetFloat(L, 1), '1', '1', '1')", "VALOR := GetFloat(L, 1) / 10.0"});
        add("value (10,00)", {"VALOR := GetFloat(L, 6) + GetFloat(L, 2)", "VALOR := GetFloat(L, 2) - 1.0",
                              "NOME := LinhaBBC18('001', '9', 0, GetFloat(L, 2), '1', '1', '1')"});
        add("credit 12,50CR", {"VALOR := GetFloat(L, 3)", "t := 0.0; t := t + GetFloat(L, 3); VALOR := t"});
        add("value data em branco", {"VALOR := GetDate(L, 5) + 10.0",
                                     "NOME := LinhaBBC18('001', '9', StrToDate('') + 10.0, 1.0, '1', '1', '1')"});
        add("value 1234.50 e outros", {"VALOR := (GetFloat(L, 1) + GetNumeric(L, 7)) / 100.0"});
        add("value 1234.50", {"VALOR := StrToFloat(Replace(Replace(GetString(L, 1), '.', ''), ',', '.')) + 1.0"});
        add("code 12-A", {"VALOR := GetNumeric(L, 7) / 100.0"});
        add("value 50,00C", {"VALOR := GetFloat(L, 6) + GetFloat(L, 8)",
                             "NOME := LinhaBBC18('001', '9', 0, GetFloat(L, 8), '1', '1', '1')"});
        add("code 1,23457E+13", {"NOME := FormatCGCCPF('1,23457E+13')"});
        add("code 52998224725.0", {"NOME := FormatCGCCPF('52998224725.0')"});
        add("code 12ABC34501DE36", {"NOME := FormatCGCCPF('12ABC34501DE36')"});
        add("value 28,080", {"VALOR := StrToFloat('28,080')"});
        add("value 05/01/2027", {"L := '05/01/2027'; DATE_MASK := 'DD/MM/YYYY'; VALOR := GetDate(L, 1)"});
        add("code 12345678901234568", {"L := '12345678901234568'; NOME := FormatNumeric(GetNumeric(L, 1), '0')"});
        add("", {"L := '50000000000000000'; NOME := FormatNumeric(GetNumeric(L, 1), '0')"});
        add("", {"v := GetFloat(L, 1); v := 2.0; VALOR := v", "NOME := IntToStr(Length(FormatFloat(GetFloat(L, 1))))",
                 "NOME := FormatFloat(GetFloat(L, 3), '9,9') + 'C'", "IF GetFloat(L, 1) > 5.0 THEN VALOR := 1.0",
                 "VALOR := (GetNumeric(L, 4) + GetNumeric(L, 4)) / 100.0", "VALOR := GetFloat(L, 1) * 3.0 * 0.01",
                 "NOME := IntToStr(StrToNumeric(GetString(L, 4)) DIV 100)",
                 "NOME := FormatNumeric(GetNumeric(L, 4), '####,##')", "NOME := Replace(GetString(L, 1), '.', '')",
                 "VALOR := StrToFloat(Replace(GetString(L, 1), '.', '')) / 100.0",
                 "VALOR := StrToFloat(Replace(Replace('1.234,50', '.', ''), ',', '.')) + 1.0",
                 "d := GetFloat(L, 2) + GetFloat(L, 3); NOME := LinhaBBC18('001', '9', 0, GetFloat(L, 6) - d, '1', "
                 "'1', '1')",
                 "v := GetFloat(L, 6); Dec(v, GetFloat(L, 2)); VALOR := v", "VALOR := - GetFloat(L, 3)",
                 "NOME := StrNumeric('BL 2 AP 31', 8)",
                 "NOME := FormatCGCCPF('529.982.247-25') + FormatCGCCPF('0,00') + FormatCGCCPF('CPF 529.982.247.00')",
                 "VALOR := GetDate(L, 5)", "NOME := FormatDate(GetDate(L, 5), 'DD/MM/AAAA')",
                 "NOME := LinhaBBC18('001', '9', GetDate(L, 5), 1.0, '1', '1', '1')"});
    }
    void whatIsMadeOfMisreadValues()
    {
        QFETCH(QString, script);
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.intPar = "FIELDS_SEP=;\nDECIMAL_POINT=,\nDATE_MASK=DD/MM/AAAA";
        conversion.layout.replace("NOME,STRING,5", "NOME,STRING,60");
        conversion.input = "1234.50;(10,00);12,50CR;1234,50;;100,00;12-A;50,00C\n";
        script.replace("NOME :=", "NOTA.REC1.NOME :=").replace("VALOR :=", "NOTA.REC1.VALOR :=");
        QCOMPARE(conversion.run("ReadLn(L); " + script + "; BeginPage(NOTA); WriteRecord(NOTA, REC1); EndPage(NOTA)"),
                 "<ok>|");
        QTEST(conversion.marks(), "mark");
    }

    void linesInUtf8_data()
    {
        QTest::addColumn<bool>("isForPages");
        QTest::addColumn<QString>("input");
        QTest::addColumn<QString>("output");
        QTest::newRow("beside others") << true << "TÃ­tulo\nJosé;2\nâ€œJoÃ£oâ€\u009D;3\n"
                                       << "Título\nJosé;2\n“João”;3\n";
        QTest::newRow("signs that look like it") << true << "3×¼;Ø½\nMANHÃ;LÃ\nLibâ;TUPÃ–SP;ROMÃ®;TUPÃ\u00A0\n"
                                                 << "3×¼;Ø½\nMANHÃ;LÃ\nLibâ;TUPÃ–SP;ROMÃ®;TUPÃ\u00A0\n";
        for (const char *alone : {"à vista", "14 M²", "3 × 4", "Köhler", "Loïc", "Škoda"})
            QTest::newRow(alone) << true << fromAnsi(alone) + ";1\n" << QString(alone) + ";1\n";
        QTest::newRow("half an ã is left of a cut name") << true << "ConceiÃ§Ã;TUPÃ\n\"JosÃ©\";\"JoÃ\"\n"
                                                         << "Conceiç;TUPÃ\n\"José\";\"Jo\"\n";
        QTest::newRow("cut signs, and blanks behind") << true << "JosÃ©;Rua JoÃ£o, NÂ;JoÃ  ;SÃ£o â€\n"
                                                      << "José;Rua João, N;Jo  ;São \n";
        QTest::newRow("cells of two systems") << true << "JosÃ© Silva;TUPÃ;TUPÃ–SP;São Paulo\n"
                                              << "José Silva;TUPÃ;TUPÃ–SP;São Paulo\n";
        QTest::newRow("accents apart, other alphabets, a minus sign, a blank without width")
            << true << "JosÃ©\nZoeÌ\u0081;Î©;âˆ’1;co\u00C2\u00ADopâ€‹\n"
            << "José\nZoé;?;-1;co\u00ADop\n";
        QTest::newRow("columns are places") << true << "JosÃ©  12\n"
                                            << "JosÃ©  12\n";
        QTest::newRow("of a program that calls the library") << false << "JosÃ©;1\n"
                                                             << "JosÃ©;1\n";
    }
    void linesInUtf8()
    {
        QFETCH(bool, isForPages);
        QFETCH(QString, input);
        Conversion conversion;
        conversion.request.isForPages = isForPages;
        conversion.intPar = "FIELDS_SEP=;";
        conversion.input = input;
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO WriteLn(L)"), "<ok>|");
        QTEST(conversion.output(), "output");
    }

    void scriptThatKnowsUtf8()
    {
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.intPar = "FIELDS_SEP=;";
        conversion.input = "CrÃ©dito;1\n";
        QCOMPARE(conversion.run("ReadLn(L); IF GetString(L, 1) = 'CrÃ©dito' THEN WriteLn('C')"), "<ok>|");
        QCOMPARE(conversion.output(), "C\n");
    }

    void lostLetters()
    {
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.intPar = "FIELDS_SEP=;";
        conversion.input = "Î©;Â½;1\nJosÃ©;1;Î©\nAna;2;\n";
        const auto run = [&](const QString &value) {
            conversion.losses.clear();
            conversion.run("ReadLn(L); WHILE ReadLn(L) <> EOF DO WriteLn(" + value + ")");
            return conversion.losses.join(u'/').section(": ", 1);
        };
        QCOMPARE(run("GetString(L, 2)"), "");
        QCOMPARE(run("GetString(L, 3)"), "linha 2 da entrada");
        QCOMPARE(run("L"), "linha 1 da entrada e mais 1");
    }

    // By a separator or a line break in a quoted text that the script has left alone.
    void movedValues()
    {
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.intPar = "FIELDS_SEP=;";
        conversion.input = "\"Tubo 3/4\" PVC\";1\n\"Casa\" Azul;1\n\"Ana; Bia\";1\n\"Rua 7\ncasa 2\";1\n"
                           "\"Eva; Lia\";1\n1;2;\"Olá; tudo bem\"\n\"Bar \"\"Zé\"\"; filial\";1\n";
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO x := GetString(Replace(L, 'Eva;', 'Eva,'), 2)"), "<ok>|");
        QCOMPARE(conversion.losses.size(), 1);
        QVERIFY2(conversion.losses[0].endsWith(": linha 3 da entrada e mais 2"), qPrintable(conversion.losses[0]));
    }

    void lineBreaksInTexts_data()
    {
        QTest::addColumn<QString>("input");
        QTest::addColumn<QString>("script"); // for each line
        QTest::addColumn<QString>("told");
        const QString write = "WriteLn(GetString(L, 1))";
        QTest::newRow("the rest is a record") << "1;2;\"Ligar\n\ncedo\"\n2;3;\n" << write << "linha 3 da entrada";
        QTest::newRow("in the heading") << "Nr;\"Valor\n(R$)\"\n1;2\n"
                                        << "IF COUNT_LINE > 1.0 THEN " + write << "linha 2 da entrada";
        QTest::newRow("in front") << "1;2;\"\nLigar\"\n2;3;\"\n3;4;\"\n4;5;6\n" << write << "linha 2 da entrada";
        QTest::newRow("half a text") << "1;\"Rua 7; casa 2\nfundos\"\n2;Ana\n"
                                     << "x := GetString(L, 2)"
                                     << "linha 1 da entrada";
        QTest::newRow("two texts of one record") << "1;\"Rua 7\nfundos\";5;\"Ligar\ncedo\"\n2;Ana;3;\n"
                                                 << write << "linha 2 da entrada e mais 1";
        QTest::newRow("the script passes over the rest") << "1;2;\"Ligar\ncedo\"\n2;3;\n"
                                                         << "IF GetString(L, 2) <> '' THEN " + write << "";
        const QString join =
            "BEGIN IF COUNT_LINE < 2.0 THEN BEGIN M := L; ReadLn(L); L := M + L END; " + write + " END";
        QTest::newRow("the script joins them") << "1;\"Ligar\ncedo\";3\n2;3;\n" << join << "";
        QTest::newRow("also in the first column") << "\"Ana\nMaria\";3\n" << join << "";
        QTest::newRow("the script takes whole lines") << "1;2;\"Ligar\ncedo\"\n"
                                                      << "WriteLn(L)"
                                                      << "";
        QTest::newRow("at the end") << "1;2;\"Ligar\n\"\n2;3;\n"
                                    << "x := GetString(L, 3)"
                                    << "";
        QTest::newRow("a sign alone, and a column that is missing") << "1;Tubo;\"\n2;Cano;cm\n"
                                                                    << "x := GetString(L, 4)"
                                                                    << "";
        QTest::newRow("signs for inches") << "1;\"Tubo 3/4\"\"\n2;\"Tubo 1/2\"\"\n\"Tubo 1\"\";3\n\"Cabo;4\nFio;5\n"
                                          << "WriteLn(GetString(L, 2))"
                                          << "";
    }
    void lineBreaksInTexts()
    {
        QFETCH(QString, input);
        QFETCH(QString, script);
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.intPar = "FIELDS_SEP=;";
        conversion.input = input;
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO " + script), "<ok>|");
        QTEST(conversion.losses.join(u'/').section(": ", 1), "told");
    }

    // Of amounts and slips alone: texts and codes are cut on purpose.
    void cutAmounts()
    {
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.layout += "PAGE=FICHA,N,1,1,1,1,1\nFIELD=FICHA,V,STRING,8,1,0,\n";
        conversion.input = "1.234.567,89\n123.456,78\n12,34567\n1.234,5000\n12.345.678/0001-95\nRua 7, 1234,50\n"
                           "23793.38128 60000.000003 00000.000405 1 84660000010000\n";
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO BEGIN FICHA.REC1.V := L; BeginPage(FICHA); "
                                "WriteRecord(FICHA, REC1); EndPage(FICHA) END"),
                 "<ok>|");
        QCOMPARE(conversion.marks(), "code 1.234.567,89, code 123.456,78, "
                                     "code 23793.38128 60000.000003 00000.000405 1 84660000010000");
    }

    // Other programs get the values alone.
    void misreadValuesOfOtherPrograms()
    {
        Conversion conversion;
        conversion.intPar = "DECIMAL_POINT=,\nFIELDS_SEP=;";
        conversion.input = "a\n1234.50\n";
        QCOMPARE(conversion.run("ReadLn(L); ReadLn(L); NOTA.REC1.VALOR := GetFloat(L, 1); BeginPage(NOTA); "
                                "WriteRecord(NOTA, REC1); EndPage(NOTA); WriteLn(FormatFloat(GetFloat(L, 1)))"),
                 "<ok>|");
        QCOMPARE(conversion.marks(), QString());
        QCOMPARE(conversion.losses,
                 (QStringList{"NOTA.REC1.VALOR: \"1234.50\" foi lido como 123450 (linha 2 da entrada)",
                              "WriteLn: \"1234.50\" foi lido como 123450 (linha 2 da entrada)"}));
    }

    void errorsNameTheLineOfTheirData()
    {
        Conversion conversion;
        conversion.request.isForPages = true;
        conversion.input = "1\n99999999999\n";
        const QString result = conversion.run("WHILE ReadLn(L) <> EOF DO "
                                              "WriteLn(LinhaBBC18('001', '9', 0, StrToFloat(L), '1', '1', '1'))");
        QVERIFY2(result.endsWith("não cabe no código de barras (linha 2 da entrada)"), qPrintable(result));
    }

    void impossibleSettings()
    {
        Conversion conversion;
        conversion.input = "01022020\n";
        conversion.extPar = "DATE_MASK=$FLOAT,9,2,,5";
        QCOMPARE(conversion.run("ReadLn(L); WriteLn(FormatDate(GetDate(L, 1, 8)))"), "<ok>|");
        const QString layout = conversion.layout;
        for (const char *damaged : {"FIELD=NOTA,ENORME,MEMO,40,99999999,0,", "PAGE=ENORME,N,50000,50000,1,1,1"}) {
            conversion.layout = layout + damaged;
            QCOMPARE(conversion.run(""), "<error4>|<0>|Layout do projeto danificado: " + QString(damaged));
        }
    }

    // Each took half a minute, or all of the stack.
    void longScripts()
    {
        Conversion conversion;
        conversion.input = "";
        const QString chain = QString("IF x = 1 THEN y := 1 ELSE ").repeated(20000) + "y := 2;";
        QCOMPARE(conversion.run("{x" + QString(80000, '.') + "} x := 2; " + chain + " WriteLn(IntToStr(y))"), "<ok>|");
        QCOMPARE(conversion.output(), "2\n");
    }

    void plainTextProject()
    {
        Conversion conversion;
        conversion.layout.replace(",F\n", ",T\n");
        conversion.input = "";
        QCOMPARE(
            conversion.run("CARTAO.REC2.NOME := 'B'; BeginPage(CARTAO); WriteRecord(CARTAO, REC2); EndPage(CARTAO)"),
            "<ok>|");
        QCOMPARE(conversion.output(), "B\n");

        // Pages follow each other in a fixed order, and whoever leaves one out moves all customers behind it.
        conversion.request.isForPages = true;
        const QString card = "BeginPage(CARTAO); WriteRecord(CARTAO, REC1); EndPage(CARTAO);",
                      note = QString(card).replace("CARTAO", "NOTA");
        for (const auto &[script, result] :
             {std::pair(card, "<ok>|"),
              {card + card, "<error4>|<0>|O script não grava a página NOTA, que tem campos"},
              {note + card + note + card, "<ok>|"},
              {card + card + "WriteLn('Ana')", "<ok>|"}}) // lines of its own may be the other page
            QCOMPARE(conversion.run(script), result);
        conversion.layout.replace("=Teste,T\n", "=Contas, 2027,F\n");
        QCOMPARE(conversion.run(card + card), "<ok>|");
        QVERIFY(conversion.output().startsWith("@BEGIN_PAGE CARTAO\n"));
    }

    // Customers have names that nobody foresaw.
    void valuesThatLookLikeCommands()
    {
        Conversion conversion;
        conversion.input = "";
        const QString script = "NOTA.REC1.NOME := '@@a'; NOTA.REC1.OBS[1] := ' @end_page'; BeginPage(NOTA); "
                               "WriteRecord(NOTA, REC1); EndPage(NOTA); WriteLn('@@F,Arial')";
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.output(),
                 "@BEGIN_PAGE NOTA\n\u00A0@@a\n0.000000\n\u00A0 @end_page\n\n@END_PAGE\n@@F,Arial\n");
        conversion.layout.replace("NOME,STRING", "NOME,BARCODE");
        QVERIFY(conversion.run(script).contains("NOTA_REC1_NOME"));
    }

    // A page cuts a barcode itself and tells it; a symbol takes any length.
    void longBarcodes()
    {
        Conversion conversion;
        conversion.input = "";
        conversion.layout.replace("NOME,STRING", "NOME,BARCODE");
        const QString code(157, u'7');
        QCOMPARE(
            conversion.run("NOTA.REC1.NOME := '" + code + "'; BeginPage(NOTA); WriteRecord(NOTA, REC1); EndPage(NOTA)"),
            "<ok>|");
        QVERIFY(conversion.output().contains(code + '\n'));
    }

    void externalParameters()
    {
        Conversion conversion;
        conversion.input = "";
        conversion.extPar = "Texto=$STRING,50,1,Texto,a,b\nInteiro=@INTEGER,9,0,Número,7\nDia=@DATE,8,0,Dia,0\n"
                            "VALOR=@FLOAT,9,2,Valor,x\nLISTA=@STRING,50,0,Lista,@SQL=select nome from cidade";
        const QString script = "WriteLn(TEXTO + LISTA + IntToStr(INTEIRO) + FormatDate(DIA) + FormatFloat(VALOR))";
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.output(), "A,B70.000000\n");
        conversion.request.ExtParValues = "valor=2,5";
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.output(), "A,B72.500000\n");
        conversion.request.ExtParValues = "texto=c,d\nINTEIRO=8\ndia=5/3/2021\nvalor=2.5\nnada=1";
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.output(), "C,D8050320212.500000\n");
        QVERIFY(conversion.losses.isEmpty() && LastErrorMessage().endsWith(" nada"));
        conversion.request.ExtParValues = "valor=12x\ninteiro=9999999999";
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.output(), "A,B012.000000\n");
        QCOMPARE(conversion.losses.value(0), "A variável Inteiro ficou vazia: \"9999999999\" não é um número");
        conversion.request.isForPages = true;
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.marks(), "value 9999999999");
        conversion.request.ExtParValues = "dia=2026-12-10\nvalor=dois\ninteiro=0";
        QCOMPARE(conversion.run(script), "<ok>|");
        QCOMPARE(conversion.losses.size(), 2);

        struct Asked : Host
        {
            std::optional<QStringList> askParameters(const ParameterRequest &request) override
            {
                lines = request.lines;
                return std::nullopt;
            }
            QStringList lines;
        } host;
        conversion.host = &host;
        conversion.request.AskParameters = true;
        QCOMPARE(conversion.run(script), "<error4>|<0>|Processamento interrompido pelo operador");
        QCOMPARE(host.lines.value(1), "Inteiro=@INTEGER,9,0,Número,0");
    }

    void cutLines()
    {
        Conversion conversion;
        conversion.input = QString(255, 'a') + "\n" + QString(254, 'b') + "\r\n" + QString(255, 'c') + "   \n" +
                           QString(256, 'd') + "\n" + QString(300, 'e');
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO WriteLn(L)"), "<ok>|");
        QCOMPARE(conversion.losses.size(), 1);
        QVERIFY2(conversion.losses[0].endsWith(": linha 4 da entrada e mais 1"), qPrintable(conversion.losses[0]));
        QVERIFY(conversion.output().endsWith("\n" + QString(255, 'e') + "\n"));
    }

    void otherSeparators_data()
    {
        QTest::addColumn<QString>("separator");
        QTest::addColumn<QString>("input");
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("told"); // part of it
        const auto add = [](const char *name, const char *separator, const char *input, const char *script,
                            const char *told = "") {
            QTest::newRow(name) << QString(separator) << QString(input) << QString(script) << QString::fromUtf8(told);
        };
        add("another", ";", "Ana,5\nEva,6", "x := GetFloat(L, 2)", "script, \";\"");
        add("no tabs", "#", "Ana;Rua 5", "WriteLn(GetString(L, 2))", "script, a tabulação");
        add("a column behind the last", ";", "Ana;5", "x := GetFloat(L, 3)");
        add("only in the heading", ";", "NOME;VALOR\nAna", "IF COUNT_LINE > 1.0 THEN x := GetFloat(L, 2)");
        add("the first column alone", ";", "Ana,5", "WriteLn(GetString(L, 1))");
        add("values taken apart", ";", "Ana;5,5", "WriteLn(GetString(L, 2)); FIELDS_SEP := '/'; x := GetFloat(L, 2)");
        add("fixed width", "", "Ana,5", "x := GetFloat(L, 5, 1)");
        add("neither separator nor width", "", "Ana;5", "WriteLn(GetString(L, 1))", "não tem separador");
    }
    void otherSeparators()
    {
        QFETCH(QString, separator);
        QFETCH(QString, input);
        QFETCH(QString, script);
        QFETCH(QString, told);
        Conversion conversion;
        conversion.intPar = "FIELDS_SEP=" + separator;
        conversion.input = input;
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO BEGIN " + script + " END"), "<ok>|");
        QCOMPARE(conversion.losses.size(), told.isEmpty() ? 0 : 1);
        QVERIFY2(told.isEmpty() || conversion.losses[0].contains(told), qPrintable(conversion.losses.value(0)));
    }

    // Without the check a script would take all customers for one.
    void lineEnds()
    {
        Conversion conversion;
        const auto run = [&conversion](const QByteArray &input) {
            return replaceFile(conversion.file("entrada.txt"), input)
                       ? conversion.run("WHILE ReadLn(L) <> EOF DO WriteLn(L)")
                       : QString();
        };
        QVERIFY(run("Ana;5\rEva;6\r").contains("terminam só com CR"));
        for (const char *right : {"Ana;5\rAna;5\r\nEva;6\r", "Ana;5\r", "\r\r"})
            QCOMPARE(run(right), "<ok>|");
    }

    void utilities_data()
    {
        QTest::addColumn<QString>("expression");
        QTest::addColumn<QString>("value");

        QTest::newRow("chained replacement") << "Replace('aaaa', 'aa', 'a')"
                                             << "a";
        QTest::newRow("one pass when it would never end") << "Replace('a-a', 'a', 'aa')"
                                                          << "aa-aa";
        QTest::newRow("nothing to look for") << "Replace('abc', '', 'x')"
                                             << "abc";
        QTest::newRow("numbers of a first start")
            << "IntToStr(Random(100)) + ',' + IntToStr(Random(0)) + ',' + IntToStr(Random(100))"
            << "0,0,3";
        QTest::newRow("a person's number") << "FormatCGCCPF('123')"
                                           << "000.000.001-23";
        QTest::newRow("a company's number") << "FormatCGCCPF('12.345.678/9012-34')"
                                            << "12.345.678/9012-34";
        QTest::newRow("a new company's number") << "FormatCGCCPF('12ABC34501DE35')"
                                                << "12.ABC.345/01DE-35";
        QTest::newRow("a remark behind a number") << "FormatCGCCPF('11222333000181 MATRIZ 1')"
                                                  << "11.222.333/0001-81";
        QTest::newRow("an old company's number") << "FormatCGCCPF('00.004.223/0001-27')"
                                                 << "00.004.223/0001-27";
        QTest::newRow("no number") << "FormatCGCCPF('000')"
                                   << "";
        QTest::newRow("a postal code") << "FaixaCep('01310-100')"
                                       << "01000000" + QString("São Paulo - SP").leftJustified(50) + "05999999" +
                                              QString("São Paulo - SP").leftJustified(50);
        QTest::newRow("as a number, outside the cities") << "TrimStr(Copy(FaixaCep(99700000), 9, 50))"
                                                         << "Rio Grande do Sul (estado)";
        QTest::newRow("an unknown one") << "FaixaCep('')"
                                        << "00000000" + QString("FAIXA DESCONHECIDA").leftJustified(50) + "00000000" +
                                               QString("FAIXA DESCONHECIDA").leftJustified(50);
        QTest::newRow("the input's name") << "RetornaNomeArqEntrada(0)"
                                          << "entrada.txt";
    }
    void utilities()
    {
        QFETCH(QString, expression);
        Conversion conversion;
        conversion.input = "";
        if (expression.contains("FaixaCep")) {
            const auto table = readTableText(SOURCE_FOLDER "/tables/FaixaCep.table");
            QVERIFY(table);
            QDir(conversion.folder.path()).mkdir("TABLES");
            QVERIFY(writeTable(**table, conversion.file("TABLES")));
        }
        QCOMPARE(conversion.run("WriteLn(" + expression + ")"), "<ok>|");
        QTEST(conversion.output().chopped(1), "value");
    }

    void logFiles()
    {
        Conversion conversion;
        conversion.input = "";
        conversion.put("registro.txt", "old");
        const QString name = '\'' + conversion.file("registro.txt") + '\'';
        QCOMPARE(conversion.run("WriteLn(CreateFileLog(" + name + ")); WritelnFileLog(" + name + ", 'um');" +
                                "WritelnFileLog(" + name + "); IF NOT WritelnFileLog THEN WriteLn(CreateFileLog)"),
                 "<ok>|");
        QCOMPARE(conversion.output(), conversion.file("registro.txt") + "\nERROR\n");
        QCOMPARE(conversion.text("registro.txt"), "um\n\n");

        // What a stranger's script would rather write than a log, also by a link that came with it.
        conversion.put(".profile", "old");
        QVERIFY(QFile::link(conversion.file(".profile"), conversion.file("ligado.txt")));
        for (const char *file : {".profile", "ligado.txt"}) {
            const QString profile = '\'' + conversion.file(file) + '\'';
            QCOMPARE(conversion.run("WriteLn(CreateFileLog(" + profile + ")); IF NOT WritelnFileLog(" + profile +
                                    ", 'um') THEN WriteLn('no')"),
                     "<ok>|");
            QCOMPARE(conversion.output(), "ERROR\nno\n");
            QVERIFY2(LastErrorMessage().contains(file), qPrintable(LastErrorMessage()));
            QCOMPARE(conversion.text(".profile"), "old");
        }

        const QString pipe = conversion.file("cano.txt"); // that nobody reads
        QCOMPARE(::mkfifo(QFile::encodeName(pipe).constData(), 0600), 0);
        QCOMPARE(conversion.run("WriteLn(CreateFileLog('" + pipe + "'))"), "<ok>|");
        QCOMPARE(conversion.output(), "ERROR\n");
    }

    void nothingIsLost()
    {
        Conversion conversion;
        conversion.input = "um\n";
        const QString copy = "WHILE ReadLn(L) <> EOF DO WriteLn(L)";
        conversion.request.OutputFile = conversion.file("./ENTRADA.TXT"); // the same file under another name
        QCOMPARE(conversion.run(copy), "<error4>|<0>|Erro de criação do arquivo saida");
        QCOMPARE(conversion.text("entrada.txt"), "um\n");
        conversion.request.OutputFile = conversion.request.ScriptFile;
        QCOMPARE(conversion.run(copy), "<error4>|<0>|Erro de criação do arquivo saida");

        conversion.request.OutputFile = "/dev/full";
        QVERIFY2(conversion.run(copy).startsWith("<error4>|<0>|Não foi possível gravar o arquivo "),
                 "at the last block");
        QVERIFY2(
            conversion.run(copy + "; FOR i := 1 TO 9000 DO WriteLn(FixedStr('x', 250, 0))").startsWith("<error3>|"),
            "on the way");

        conversion.request.OutputFile = conversion.file("saida.txt");
        conversion.request.InputFile = conversion.folder.path();
        QCOMPARE(conversion.run(copy), "<error4>|<0>|Erro de abertura do arquivo entrada");
        conversion.request.InputFile = conversion.file("nada.txt");
        QCOMPARE(conversion.run(copy), "<error4>|<0>|Erro de abertura do arquivo entrada");
    }

    void givenUpByTheOperator()
    {
        struct Impatient : Host
        {
            void showProgress(const Progress &progress) override { titles += progress.title; }
            bool cancelRequested() override { return !titles.isEmpty() && titles.last() != "hidden"; }
            void hideProgress() override { titles += "hidden"; }
            QStringList titles;
        } host;
        Conversion conversion;
        conversion.host = &host;
        conversion.input = "a\n";
        conversion.request.ShowProgress = true;
        QCOMPARE(conversion.run("ReadLn(L)"), "<error3>|<1>|Processamento interrompido pelo operador");
        QCOMPARE(conversion.run("s := UpperStr('a')"), "<error3>|<6>|Runtimeerror: Operation aborted ");
        QCOMPARE(host.titles.value(0), "Aguarde, executando script ...");
        QCOMPARE(host.titles.last(), "hidden");
    }
};

QTEST_GUILESS_MAIN(ConversionFunctionsTest)
#include "conversion_functions_test.moc"
