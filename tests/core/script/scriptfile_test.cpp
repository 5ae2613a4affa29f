/*
 * Checks how script files are read, written and created, and how the lines of their SQL section
 * become commands with columns. The tests share one path in a temporary folder, and put() and
 * written() go past the code under test, converting between plain text and the ANSI bytes with
 * CRLF on disk.
 */
#include "platform/files.h"
#include "platform/text.h"
#include "script/scriptfile.h"

#include <QTemporaryDir>
#include <QTest>

class ScriptFileTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    // Initialized from folder, which therefore has to be declared first.
    const QString path = folder.path() + "/script.sct";

    void put(const QString &text) const { QVERIFY(replaceFile(path, toAnsi(withCrLf(text)))); }
    QString written() const { return fromAnsi(*readFile(path)).replace("\r\n", "\n"); }

private slots:
    void newScripts()
    {
        for (const ScriptKind kind : {ScriptKind::Text, ScriptKind::Sql, ScriptKind::Dozoruvoror}) {
            QVERIFY(CreateScript(path, kind));
            QVERIFY(*ReadScriptKind(path) == kind);
            QCOMPARE(valueNamed(readScriptFile(path)->typePar, u"typefile"), scriptKindName(kind));
        }
        // The file left by the loop is that of the last kind.
        QCOMPARE(readScriptFile(path)->extPar.size(), 7);
    }

    void sectionsInAnyOrder()
    {
        // An end marker closes the section whatever its name, so b is dropped, and a begin marker
        // closes an open one. A repeated section adds to the first. The final line e lacks a line
        // end, and a run leaves it out.
        put("x\n@BEGIN_EXTPAR\na\n@END_SQL\nb\n@BEGIN_EXTPAR\nc\n@BEGIN_SCRIPT\nd\ne");
        const auto run = readScriptFile(path, LastLine::IsLeftOut), editor = readScriptFile(path);
        QCOMPARE(run->extPar, QStringList({"a", "c"}));
        QCOMPARE(run->script, QStringList("d"));
        QCOMPARE(editor->script, QStringList({"d", "e"}));
    }

    // An editor that knows one kind of script must not drop what belongs to another.
    void nothingIsLost()
    {
        // The unknown section keeps its place and its blank line, and the unknown marker within
        // the script stays part of the script.
        const QString text = "@BEGIN_TYPEPAR\nTYPEFILE=DOZORUVOROR\nTITLE=Ação\n@END_TYPEPAR\n\n"
                             "@BEGIN_INTPAR\nDECIMALS=3\n@END_INTPAR\n\n"
                             "@BEGIN_SQL\n@COMMAND=DOZORUVOROR\n@END_SQL\n\n"
                             "@BEGIN_EXTPAR\n@END_EXTPAR\n\n"
                             "@BEGIN_NOVA\nA=1\n\n@END_NOVA\n\n"
                             "@BEGIN_SCRIPT\n  x := 1;\n\n@BEGIN_NOVA\n@END_SCRIPT\n";
        put(text);
        QVERIFY(writeScriptFile(path, *readScriptFile(path)));
        QCOMPARE(written(), text);

        ScriptFile file;
        file.typePar = QStringList("TYPEFILE=SQL");
        QVERIFY(writeScriptFile(path, file));
        // TYPEPAR, SQL, EXTPAR and SCRIPT are written even when empty; INTPAR is left out.
        QCOMPARE(written(), "@BEGIN_TYPEPAR\nTYPEFILE=SQL\n@END_TYPEPAR\n\n@BEGIN_SQL\n@END_SQL\n\n@BEGIN_EXTPAR\n"
                            "@END_EXTPAR\n\n@BEGIN_SCRIPT\n@END_SCRIPT\n");
    }

    void refusals()
    {
        put("old");
        ScriptFile file;
        // Markers and a line break would change the structure on reading back, and the last text
        // has letters that ANSI lacks. A refusal leaves the old file untouched.
        for (const char *line : {"@END_SCRIPT", "@BEGIN_SQL", "a\nb", "Łódź"}) {
            file.script = {"x := 1;", QString(line)};
            QVERIFY2(!writeScriptFile(path, file), line);
            QCOMPARE(markerIn(file.script), line[0] == '@' ? 1 : -1);
        }
        QCOMPARE(written(), "old");
        // An indented or lower-case marker is ordinary script text.
        file.script = {" @END_SCRIPT", "@end_script"};
        QVERIFY(writeScriptFile(path, file));
        QCOMPARE(readScriptFile(path)->script, file.script);
    }

    void sqlSection()
    {
        const QStringList lines = {"@USER=ana",       "@PASSWORD=a=b", "@DATABASE=VENDAS",     "@COMMAND=select *",
                                   "@COMMAND=  from", "NUM=Integer",   "@DETAIL1=select nome", "NOME=String"};
        const SqlSection section = SqlSection::fromLines(lines);
        // The first equals sign splits name and value; later ones belong to the value.
        QCOMPARE(section.password, "a=b");
        QCOMPARE(section.commands[0].lines, QStringList({"select *", "  from"}));
        QCOMPARE(section.commands[2].columns, QStringList("NOME=String"));
        QCOMPARE(section.lines(), lines);
        // Place 0 holds @COMMAND and DETAILn stands at n + 1, so DETAIL4 below is place 5 and
        // keeps the column although @DETAIL comes between them.
        QCOMPARE(SqlSection::name(2), "DETAIL1");
        // A column belongs to the deepest command above it.
        QCOMPARE(SqlSection::fromLines({"@DETAIL4=x", "@DETAIL=y", " A = String "}).commands[5].columns,
                 QStringList("A=String"));
    }
};

QTEST_GUILESS_MAIN(ScriptFileTest)
#include "scriptfile_test.moc"
