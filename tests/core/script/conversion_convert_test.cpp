#include "conversionfixture.h"

#include <QRegularExpression>
#include <QTest>

// Convert: documents sorted by their keys and put together on pages.
class ConversionConvertTest : public QObject
{
    Q_OBJECT

    // One document a name, marked with a key.
    static QString documents(const QString &loop, const QString &call)
    {
        return "FOR i := " + loop +
               " DO BEGIN CARTAO.REC1.NOME := IntToStr(i); BeginPage(CARTAO); WriteRecord(CARTAO, REC1); "
               "EndPage(CARTAO);"
               "MarkUp(CARTAO.REC1.NOME) END; " +
               call;
    }
    // "page | position sequence name, ..." of the records, one page after the other
    static QString pages(QString output)
    {
        output.remove("@END_RECORD\n").remove("@END_PAGE\n").replace("@BEGIN_PAGE CARTAO\n", "|");
        output.replace(QRegularExpression("@BEGIN_RECORD (.*)\n(.*)\n"), "\\1=\\2 ");
        return output.trimmed();
    }

private slots:
    void merging_data()
    {
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("expected");

        QTest::newRow("in order") << documents("1 TO 10", "Convert(4, FALSE, FALSE)")
                                  << "|1 1=1 2 2=2 3 3=3 4 4=4 |1 5=5 2 6=6 3 7=7 4 8=8 |1 9=9 2 10=10";
        QTest::newRow("interleaved") << documents("1 TO 10", "Convert(4, TRUE, FALSE)")
                                     << "|1 1=1 2 4=4 3 7=7 4 10=10 |1 2=2 2 5=5 3 8=8 |1 3=3 2 6=6 3 9=9";
        QTest::newRow("in blocks") << documents("1 TO 7", "Convert(2, FALSE, FALSE, FALSE, 3)")
                                   << "|1 1=1 2 2=2 |1 3=3 |1 4=4 2 5=5 |1 6=6 |1 7=7";
        QTest::newRow("in blocks with numbers of their own")
            << documents("1 TO 7", "Convert(2, FALSE, FALSE, FALSE, 3, TRUE)")
            << "|1 1=1 2 2=2 |1 3=3 |1 1=4 2 2=5 |1 3=6 |1 1=7";
        QTest::newRow("sorted first") << documents("3 DOWNTO 1", "Convert(2, FALSE, FALSE, TRUE)")
                                      << "|1 1=1 2 2=2 |1 3=3";
        QTest::newRow("the run goes on writing")
            << documents("1 TO 2", "Convert(2, FALSE, FALSE); BeginPage(CARTAO); EndPage(CARTAO)") << "|1 1=1 2 2=2 |";
        QTest::newRow("nothing to do") << "WriteLn('a'); IF Convert(1, FALSE, FALSE) THEN WriteLn('b')"
                                       << "a\nb";
    }
    void merging()
    {
        QFETCH(QString, script);
        Conversion conversion;
        conversion.input = "";
        QCOMPARE(conversion.run(script), "<ok>|");
        QTEST(pages(conversion.output()), "expected");
        QCOMPARE(filesIn(conversion.folder.path(), "saida*"), QStringList("saida.txt"));
    }

    void mirroredBacks()
    {
        Conversion conversion;
        conversion.input = "";
        const QString both = "BeginPage(CARTAO); WriteRecord(CARTAO, REC1); EndPage(CARTAO);";
        QCOMPARE(conversion.run("CARTAO.REC1.NOME := 'A';" + both + both + "MarkUp; CARTAO.REC1.NOME := 'B';" + both +
                                both + "MarkUp; Convert(2, FALSE, TRUE)"),
                 "<ok>|");
        QCOMPARE(pages(conversion.output()), "|1 1=A 2 2=B |2 1=A 1 2=B");
    }

    // Its lines would come out on the page of the others.
    void anotherKindOfPage()
    {
        Conversion conversion;
        conversion.input = "";
        conversion.layout += "PAGE=RECIBO,N,3,1,1,3,3\nFIELD=RECIBO,NOME,STRING,20,1,0,\n";
        QCOMPARE(conversion.run(documents("1 TO 2", "BeginPage(RECIBO); WriteRecord(RECIBO, REC1); EndPage(RECIBO); "
                                                    "MarkUp; Convert(3, FALSE, FALSE)")),
                 "<ok>|");
        QCOMPARE(pages(conversion.output()), "|1 1=1 2 2=2");
        QVERIFY2(conversion.losses.join('|').contains("1 registro"), qPrintable(conversion.losses.join('|')));
    }

    void sortedByBrazilianRules()
    {
        Conversion conversion;
        conversion.input = "zebra\nÁgua\nabril\nçedilha\nCasa\nagua\nÂmbar\nb\n";
        QCOMPARE(
            conversion.run("WHILE ReadLn(L) <> EOF DO BEGIN WriteLn(L); MarkUp(L) END; Convert(1, FALSE, FALSE, TRUE)"),
            "<ok>|");
        QCOMPARE(conversion.output(), "abril\nagua\nÁgua\nÂmbar\nb\nCasa\nçedilha\nzebra\n");

        QString sheets; // of one customer
        for (int i = 1; i <= 300; ++i)
            sheets += QString::number(i) + '\n';
        conversion.input = sheets;
        QCOMPARE(conversion.run("WHILE ReadLn(L) <> EOF DO BEGIN WriteLn(L); MarkUp('Ana') END; "
                                "Convert(1, FALSE, FALSE, TRUE)"),
                 "<ok>|");
        QCOMPARE(conversion.output(), sheets);
    }

    void refusals()
    {
        Conversion conversion;
        conversion.input = "";
        QCOMPARE(conversion.run("WriteLn('a'); MarkUp; Convert(33, FALSE, FALSE)"),
                 "<error3>|<23>|Convert: Quantidade máxima = 32");
        QCOMPARE(conversion.output(), "a\n");
    }

    void aForeignFileBearsTheTemporaryName()
    {
        Conversion conversion;
        conversion.input = "";
        conversion.put("saida.xxx", "meu");
        QCOMPARE(conversion.run(documents("2 DOWNTO 1", "Convert(1, FALSE, FALSE, TRUE)")), "<ok>|");
        QCOMPARE(conversion.text("saida.xxx"), "meu");
        QVERIFY(conversion.output().startsWith("@BEGIN_PAGE CARTAO\n@BEGIN_RECORD 1\n1\n"));
    }
};

QTEST_GUILESS_MAIN(ConversionConvertTest)
#include "conversion_convert_test.moc"
