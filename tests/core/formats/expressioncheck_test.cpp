#include "formats/expressioncheck.h"

#include "pagevalues.h"

#include <QRandomGenerator>
#include <QTest>

namespace {

TestPage page()
{
    TestPage page;
    page.add("CODBAR", FieldType::BarCode, "123");
    page.add("FOTO", FieldType::Image, "ITEM1");
    return page;
}

} // namespace

class ExpressionCheckTest : public QObject
{
    Q_OBJECT

private slots:
    // The mark ^ shows where the caret goes; it is no part of the text.
    void mistakes_data()
    {
        QTest::addColumn<QString>("marked");
        QTest::addColumn<QString>("message");
        const auto row = [](const char *marked, const char *message = "") {
            QTest::newRow(marked) << QString(marked) << QString(message);
        };
        row("");
        row(" \r\n");
        row("[VALOR] * 2");
        row("[NOME] & ' - ' & ^[VALOR]", "Tipos de Dados Incompatíveis");
        row("[NOME] & ' - ' & Format_Float([VALOR],'9.999,99')");
        row("[NOME] + ^'x'", "Tipos de Dados Incompatíveis");
        row("10-2");
        row("10 -\r\n2 * -3");
        row("-2 * [QTD]");
        row("^- [QTD]", "Faltando Operando");
        row("^12.5.1", "Constante Float Incorreta");
        row("^N.5", "Constante Flaot Incorreta");
        row("^-.5", "Faltando Operando");
        row("5.");
        row("123456789012345");
        row("1 + ^1234567890123456", "Constante Numérica Incorreta (máxiomo 15 bytes)");
        row("^123456789.123456", "Constante Flaot Incorreta (máxiomo 15 bytes)");
        row("[NOME] & ^'abc", "Constante String não Terminada");
        row("'it'^'s'", "Faltando Operador");
        row("([QTD] + ^Format_Numeric([QTD],'000'))",
            "Funcão não pode ser utilizada dentro de Agrupamentos: Format_Numeric");
        row("Format_Numeric(([QTD] + 1) * 2,'000')");
        row("^Format_Date ([DATA],'DD/MM/AAAA')", "Função Inexistente: Format_Date");
        row("format_date([DATA],'DD/MM/AAAA')");
        row("Format_Date([DATA],'DD/MM/AA')");
        row("Format_Date([DATA],'MMMM DD AAAA')");
        row("Format_Date([DATA],'AAAA-MM-DD')");
        row("Format_Date([DATA],^'AAA-MM-DD')", "Parâmetro Inválido para Funcão");
        row("Format_Date([DATA],^'MM/MM/AAAA')", "Parâmetro Inválido para Funcão");
        row("Format_Time([Sys_Time],'HH:MM')");
        row("Format_Time([Sys_Time],^'HH:mm')", "Parâmetro Inválido para Funcão");
        row("Format_Time([Sys_Time],^'HH:')", "Parâmetro Inválido para Funcão");
        row("Format_DateTime([Sys_DateTime], 'DD/MM/AAAA HH:MM:SS' )");
        row("Format_DateTime([Sys_DateTime],^'DD/MM/AAAAHH:MM:SS')", "Parâmetro Inválido para Funcão");
        row("Format_Float([VALOR],^'0.0')", "Parâmetro Inválido para Funcão");
        row("Format_String('abc','X')");
        row("Format_String('a,b','U,N')");
        row("Format_Numeric([QTD],^'')", "Parâmetro Inválido para Funcão"); // it would print "<???>"
        row("Format_Numeric(^'abc','0')", "Parâmetro Inválido para Funcão");
        row("Format_Numeric([QTD]^)", ") não esperado");
        row("Format_Numeric([QTD],^000)", "Parâmtro de Funcão Incorreto");
        row("Format_Numeric([QTD],'000' ^+ 1)", "Parâmtro de Funcão Incorreto");
        row("Format_Numeric([QTD],'000'^", "Faltando )");
        row("Format_String(^Format_Numeric([QTD],'0'),'U,N')", "Chamda Incorreta de Função: Format_Numeric");
        row("Format_String([CODBAR]^,'N,N')", ", não esperada: [CODBAR]");
        row("Format_String(([CODBAR]),'N,N')");
        row("[QTD]^, 1", ", não esperada");
        row("[Sys_Date] + 1");
        row("[sys_date]");
        row("^[ NOME ]", "Variável/Campo Inexistente: [ NOME ]");
        row("^[FOTO]", "Variável/Campo Inexistente: [FOTO]");
        row("^[NOME", "Variável/Campo não Terminada");
        row("[QTD]^\t+ 1", "Caracter Inválido para Expressão");
        row("[VALOR] ^r 2", "Caracter Inválido para Expressão"); // only R and T can be worked out
        row("[VALOR] ^t 2", "Caracter Inválido para Expressão");
        row("[VALOR] p 2");
        row("[QTD] +^", "Faltando Operando");
        row("([QTD] + 1^", "Faltando )");
        row("[QTD]^)", ") não esperado");
        row("('a' & ^2) & 'b'", "Tipos de Dados Incompatíveis");
        row("'a' & ^([QTD] + 1)", "Tipos de Dados Incompatíveis");
    }
    void mistakes()
    {
        QFETCH(QString, marked);
        const qsizetype caret = marked.indexOf('^');
        const auto mistake = CheckExpression(marked.remove('^'), page().fields);
        QTEST(mistake ? mistake->text : QString(""), "message");
        QCOMPARE(mistake ? mistake->position : -1, caret);
    }

    // Nothing that the checker lets pass fails in print.
    void whatPassesIsPrinted()
    {
        const TestPage values = page();
        const QStringList pieces{"[NOME]",
                                 "[QTD]",
                                 "[VALOR]",
                                 "'a - 1'",
                                 "2",
                                 "-3",
                                 "1.5",
                                 "N4",
                                 " + ",
                                 " - ",
                                 " * ",
                                 " & ",
                                 " R ",
                                 " T ",
                                 " p ",
                                 " P ",
                                 "(",
                                 ")",
                                 "\r\n",
                                 "-",
                                 "r",
                                 "f",
                                 "[Sys_Date]",
                                 "Format_Date(",
                                 ",'D.M.A')",
                                 "Format_Numeric(",
                                 ",'00 '",
                                 ",' ')",
                                 "Format_String("};
        QRandomGenerator random(7);
        int passed = 0;
        for (int i = 0; i < 200000; ++i) {
            QString text;
            for (int count = 1 + random.bounded(7); count > 0; --count)
                text += pieces[random.bounded(int(pieces.size()))];
            if (CheckExpression(text, values.fields))
                continue;
            ++passed;
            const Evaluated answer = TextExpression(text, values.fields).ResolveText(values);
            QVERIFY2(answer, qPrintable(text));
        }
        QVERIFY(passed > 1000);
    }

    void conditions()
    {
        const QList<FieldSlot> fields = page().fields;
        const auto check = [&](const ConditionText &condition) {
            const auto mistake = CheckCondition(condition, fields);
            return mistake ? QString("%1 %2 %3").arg(mistake->part).arg(mistake->position).arg(mistake->text) : "";
        };
        const QString call = "Format_Numeric([QTD],'000')";
        QCOMPARE(check({"", "=", "", "", ""}), "");
        QCOMPARE(check({"[QTD]", "=", "[Page_Number]", call, "'x'"}), "");
        QCOMPARE(check({call, "=", "1", "", ""}), "0 0 Expressão 1: Função Inexistente: Format_Numeric");
        QCOMPARE(check({"1", "=", "1 +", "", ""}), "1 3 Expressão 2: Faltando Operando");
        QCOMPARE(check({"1", "=", "1", "1 + [Page_Max]", ""}), "2 4 THEN: Variável/Campo Inexistente: [Page_Max]");
        QCOMPARE(check({"1", "=", "1", "", "[CODBAR]"}), "3 0 ELSE: Variável/Campo Inexistente: [CODBAR]");
    }

    void constants()
    {
        QCOMPARE(*expressionConstant(FieldType::String, u"a b"), "'a b'");
        QCOMPARE(*expressionConstant(FieldType::Float, u" -007.50"), "-7.5");
        QCOMPARE(*expressionConstant(FieldType::Float, u".5"), "0.5");
        QCOMPARE(*expressionConstant(FieldType::Numeric, u"5.0"), "5");
        for (const char *wrong : {"", "1.5", "1.2.3", "-", ".", "x", "1234567890123456"})
            QVERIFY2(!expressionConstant(FieldType::Numeric, QString(wrong)), wrong);
        QVERIFY(!expressionConstant(FieldType::String, u"it's"));
    }
};

QTEST_GUILESS_MAIN(ExpressionCheckTest)
#include "expressioncheck_test.moc"
