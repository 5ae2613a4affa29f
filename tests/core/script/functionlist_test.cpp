/*
 * Holds the editors' function list, help texts and insertions against the real engine. The set-up
 * prepares one record with the same columns twice, as delimited text and as an SQL row, so that
 * help examples can run from either source. Each offered function then becomes a test row that is
 * called, explained and, where the help has an example, executed. The conversion is shared by the
 * tests, so a changed request setting has to be put back.
 */
#include "conversionfixture.h"
#include "folders.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"
#include "script/functionlist.h"

#include <QDir>
#include <QSqlDatabase>
#include <QTest>

// What the editors offer and explain exists in the engine.
class FunctionListTest : public QObject
{
    Q_OBJECT

    Conversion conversion;

    // Runs a script of the kind. Its tables don't exist, which single queries forgive.
    QString run(ScriptSource source, const QString &script)
    {
        // The query of an earlier SQL run would otherwise stay in the shared conversion when a
        // text script follows.
        conversion.sql.clear();
        if (source == ScriptSource::Sql)
            conversion.sql = "@DATABASE=TESTE\n@COMMAND=select 1 as codigo, 'Ana' as nome, '2024-02-29' as dtemiss, "
                             "'13:05' as hremiss, '2024-02-29 13:05' as dthremiss, 1.5 as valor\n"
                             "CODIGO=Integer\nNOME=String\nDTEMISS=Date\nHREMISS=Time\nDTHREMISS=DateTime\nVALOR=Float";
        return conversion.run(script);
    }

private slots:
    void initTestCase()
    {
        // The field names equal the column aliases of the query in run(), so an example that fills
        // PAGE1.REC1 works with both sources.
        conversion.layout = "PROJECT=Teste,F\nPAGE=PAGE1,N,1,1,1,1,1\n"
                            "FIELD=PAGE1,CODIGO,NUMERIC,9,1,0,\nFIELD=PAGE1,NOME,STRING,30,1,0,\n"
                            "FIELD=PAGE1,DTEMISS,DATE,8,1,0,\nFIELD=PAGE1,HREMISS,TIME,6,1,0,\n"
                            "FIELD=PAGE1,DTHREMISS,DATETIME,14,1,0,\nFIELD=PAGE1,VALOR,FLOAT,12,1,2,\n";
        conversion.intPar = "FIELDS_SEP=;";
        // One record whose values stand in the order of the fields above, separated by the
        // FIELDS_SEP character.
        conversion.input = "1;Ana;29022024;130500;29022024130500;150\n";
        conversion.put("conexoes.ini", "[TESTE]\nDRIVER=SQLITE\nDATABASE=vazio.sqlite\n");
        // SQLite takes an empty file for a database without tables, which is enough for a query
        // that selects constants.
        conversion.put("vazio.sqlite", {});
        setStartFolder(conversion.folder.path());
        const auto table = readTableText(SOURCE_FOLDER "/tables/FaixaCep.table");
        QVERIFY(table);
        // The folder has to exist before writeTable puts the table, read from its text form in the
        // source tree, into it.
        QDir(conversion.folder.path()).mkdir("TABLES");
        QVERIFY(writeTable(**table, conversion.file("TABLES")));
    }

    void functions_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<bool>("fromText");
        for (const bool fromText : {true, false}) {
            const QStringList items = scriptFunctionItems(fromText ? ScriptSource::Text : ScriptSource::Sql, false);
            // The counts pin the lists: an item added to or taken from an editor's list has to be
            // counted here too. They include items that are no functions, which the null check
            // below skips.
            QCOMPARE(items.size(), fromText ? 92 : 101);
            for (const QString &item : items) {
                const ScriptFunction *const function = scriptFunctionNamed(item);
                // What both editors say in the same words is tried once.
                if (function && (fromText || !(function->places & ScriptFunction::InText) ||
                                 scriptHelp(*function, ScriptSource::Text) != scriptHelp(*function, ScriptSource::Sql)))
                    QTest::addRow("%s from %s", qPrintable(item), fromText ? "text" : "SQL") << item << fromText;
            }
        }
    }
    void functions()
    {
        QFETCH(QString, name);
        QFETCH(bool, fromText);
        const ScriptSource source = fromText ? ScriptSource::Text : ScriptSource::Sql;
        const ScriptFunction &function = *scriptFunctionNamed(name);

        // Tries the function in a normal script and in a library. Where the library's list doesn't
        // offer it, the engine must not know it either.
        for (const bool fromLibrary : {false, true}) {
            const bool offered = !fromLibrary || scriptFunctionItems(source, true).contains(name);
            conversion.request.fromLibrary = fromLibrary;
            const QString result = run(source, name + "(1)");
            // The single argument 1 often doesn't fit, but other complaints still prove that the
            // name is known. An unknown name gives "Function FOO not found" or "Function X is not
            // defined". The blank after the name keeps a longer name with the same beginning from
            // matching.
            const bool known = !result.contains("Function " + name.toUpper() + " ");
            QVERIFY2(known == offered, qPrintable(result));
        }
        // The example below, and the rows after this one, need the setting of a normal script.
        conversion.request.fromLibrary = false;

        // Everything that follows "Exemplo:" in the help, without the lines that stand for more.
        const QString help = scriptHelp(function, source);
        QVERIFY(help.startsWith("Função " + name + "\n=="));
        const qsizetype place = help.indexOf("  Exemplo: ");
        if (place < 0)
            return;
        // The label "  Exemplo: " is 11 characters long, so the first line starts with code. The
        // lines after it keep the indent of the help, which the script language ignores.
        QStringList example = help.mid(place + 11).split('\n');
        example.removeIf([](const QString &line) { return line.trimmed() == "..."; });
        const QString result = run(source, example.join('\n'));
        QVERIFY2(result.startsWith("<ok>"), qPrintable(result + '\n' + help));
    }

    // Pins the layout to the letter: text starts at column 12, behind labels and parameter names
    // that are right-aligned in front of it, and continuation lines are indented by 11 blanks.
    void layoutOfATopic()
    {
        QCOMPARE(scriptHelp(*scriptFunctionNamed("GetString"), ScriptSource::Text),
                 "Função GetString\n"
                 "================\n\n"
                 "Descrição: Extrai uma Substring de uma String.\n"
                 "           Utiliza o parametro \"FIELDS_SEP\" para\n"
                 "           determinar se a String possui ou não\n"
                 "           delimitador de campo.\n\n"
                 "  Sintaxe: GetString(S: String; ini: Integer; tam: Integer): String;\n\n"
                 "        S: String a ser acessada.\n"
                 "      ini: Se o parâmetro FIELDS_SEP foi informado\n"
                 "           \"ini\" refere-se a posição de um campo\n"
                 "           no registro de dados \"reg\".\n"
                 "           Se o parâmetro FIELDS_SEP não foi\n"
                 "           informado \"ini\" refere-se a posição\n"
                 "           inicial em bytes no registro de dados.\n"
                 "      tam: Tamanho em bytes a ser extradido.\n"
                 "           Se o parâmetro FIELDS_SEP foi informado\n"
                 "           tamanho = zero significa todo o campo.\n\n"
                 "  Retorno: String\n\n"
                 "  Exemplo: while ReadLn(S) <> EOF do\n"
                 "           Begin\n"
                 "              PAGE1.REC1.NOME := GetString(S,1,0);\n"
                 "              ...\n"
                 "           End;\n");
    }

    void otherTopics()
    {
        for (const ScriptSource source : {ScriptSource::Text, ScriptSource::Sql}) {
            for (const QString &name : scriptInternalVariables(source)) {
                QVERIFY2(scriptHelp(name, source).contains("Interna " + name + "\n="), qPrintable(name));
                // Reading an undefined variable is an error, so the bare "<ok>|" shows that the
                // engine defines the name for this source.
                QCOMPARE(run(source, "x := " + name), "<ok>|");
            }
        }
        QVERIFY(scriptHelp("Script", ScriptSource::Sql).contains("\nwhile ReadSQL <> EOF do\n"));
        // A name without a topic for the source gives an empty text instead of an error.
        QVERIFY(scriptHelp("FIELDS_SEP", ScriptSource::Sql).isEmpty());
    }

    void insertions()
    {
        // Marks the caret with a bar in the inserted text, so that one comparison covers both the
        // text and the caret's position.
        const auto inserted = [](const char *name, const QStringList &answers = {}) {
            const ScriptInsertion insertion = scriptInsertion(*scriptFunctionNamed(name), answers);
            return QString(insertion.text).insert(insertion.caret, '|');
        };
        QCOMPARE(inserted("If"), "If | then\r\nBegin\r\n\r\nEnd\r\nElse\r\nBegin\r\n\r\nEnd;\r\n");
        QCOMPARE(inserted("Round"), "Round(|)");
        QCOMPARE(inserted("SQLDate"), "SQLDate('')|");
        // The answers fill the parameters behind S, and with nothing left to type the caret goes
        // to the end.
        QCOMPARE(inserted("GetDate", {"3", "8"}), "GetDate(S,3,8)|");
        // The first parameter isn't asked for, so its place stays empty and receives the caret.
        // The comma inside the answer must not split it into two arguments.
        QCOMPARE(inserted("FormatString", {"%1,2"}), "FormatString(|,'%1,2')");
        // The first answer serves twice, as the variable assigned to and as the first argument. Of
        // the others, just the font name is quoted.
        QCOMPARE(inserted("MultLineWW", {"vwaux", "100", "Arial", "10", "false"}),
                 "vwaux := MultLineWW(vwaux,100,'Arial',10,false)|");
    }
};

QTEST_GUILESS_MAIN(FunctionListTest)
#include "functionlist_test.moc"
