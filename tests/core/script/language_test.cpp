/*
 * Pins the script language by running short scripts and comparing what they leave behind. A small
 * Host supplies functions through a declaration table; Program joins it with a function table and
 * a TScript, and keeps hold of the variable X. One table of scripts lists the type and value that
 * X must end with, another the exact error text with its position, counted from 1. The remaining
 * tests cover what outlives a run, changes to the function table, and stopping a script from
 * outside.
 */
#include "script/script.h"

#include <QTest>

#include <thread>

// A host with functions of every form of declaration.
class Host : public ScriptHost
{
public:
    bool AbortRequested() override { return stop; }

    bool stop = false;
    QStringList calls;
};

// Returns the index of the declared pattern that fitted the call: 0 for an integer, 1 for a
// string, 2 for no argument.
static ScriptValue which(Host &, TArgList &args)
{
    return args.Pattern();
}
static ScriptValue count(Host &, TArgList &args)
{
    return args.Count();
}
// Succeeds three times with 4 and then returns -1, like a file of three lines. The variable is set
// on the failing call as well.
static ScriptValue readLine(Host &host, TArgList &args)
{
    host.calls << args.Item(0).Name;
    args.Assign(0, "line");
    return host.calls.size() > 3 ? -1 : 4;
}
// Returns no value. That suits Show, which declares no result, but makes Wrong fail, since it
// promises an integer.
static ScriptValue nothing(Host &, TArgList &)
{
    return {};
}
// A "func" parameter arrives unevaluated, so each Evaluate runs the argument again. With ReadLn as
// argument, one call of Twice reads two lines.
static ScriptValue twice(Host &, TArgList &args)
{
    args.Evaluate(0);
    return args.Evaluate(0);
}

// A declaration is a name, its alternative parameter patterns in brackets and, behind a colon, the
// result type. The order of the patterns decides what Pattern() returns.
static const HostFunction<Host> Functions[] = {
    {"Which (integer), (string), () : integer", &which, SetsNothing},
    {"Count (all open) : integer", &count, SetsNothing},
    {"ReadLn (var string void) : integer", &readLine, Unasked},
    {"Wrong (integer) : integer", &nothing},
    {"Show (all open)", &nothing},
    {"Twice (func all) : integer", &twice},
};

class LanguageTest : public QObject
{
    Q_OBJECT

private slots:
    void results_data();
    void results();
    void errors_data();
    void errors();
    void hostItemsKeepTheirValues();
    void tableOfFunctions();
    void controlFromOutside();
};

// What the script leaves in X: its type and its value.
void LanguageTest::results_data()
{
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("expected");
    auto row = [](const char *script, const char *expected) { QTest::newRow(script) << script << expected; };

    // Tokens
    row("x:=$FF;", "INTEGER 255");
    // Eight hexadecimal digits fill the 32 bits of an INTEGER, so the top bit makes the value
    // negative.
    row("x := $FFFFFFFF", "INTEGER -1");
    // A doubled quote stands for one, #65 and #$42 are A and B, and a carriage return alone ends
    // the // comment.
    row("x := 'It''s' {a comment} + #65#$42'c'#13 // to the end\r+ '!'", "STRING It'sABc\r!");
    row("x := 2.5e-3", "FLOAT 0.0025");
    row("X := 1.", "FLOAT 1");
    row("x := 'a' { a comment that never ends", "STRING a");

    // Expressions
    row("x := 10 - 2 - 3", "INTEGER 5");
    row("x := 12 / 2 * 3", "FLOAT 18");
    row("x := 2 * 3 + 4", "INTEGER 10");
    // Division cuts towards zero and the remainder takes the sign of the dividend: -3 * 2 - 1 =
    // -7.
    row("x := -7 div 2", "INTEGER -3");
    row("x := -7 mod 2", "INTEGER -1");
    row("x := 2147483647 + 1", "INTEGER -2147483648");
    // The true quotient, 2147483648, doesn't fit 32 bits, so it wraps like the sum above. C++
    // leaves this division undefined, and the engine needs a path of its own for -1.
    row("a := -2147483647 - 1; x := a div -1", "INTEGER -2147483648");
    row("a := -2147483647 - 1; x := a mod -1", "INTEGER 0");
    // The brackets are needed because AND binds tighter than a comparison. Without them, as in the
    // THEN error further down, x > 1 AND x < 2 starts as x > (1 AND x) and stops at the second
    // sign.
    row("x := (1 < 2) AND ('ab' < 'abc') AND ('B' < 'a') AND NOT (TRUE < FALSE) XOR FALSE", "BOOLEAN True");
    row("x := 1 = 1.0", "BOOLEAN True");
    row("a := 1; b := 2.5; x := a + b", "FLOAT 3.5");
    row("a := 'b'; x := 'a' + a + 'c'", "STRING abc");
    row("x := INTEGER + STRING", "INTEGER 20");
    // The sum reads x again after its first parts are joined, and b must keep the old value. The
    // steps give aba1, aba1a and caba1a.
    row("x := 'a'; b := x; x := x + 'b' + x + IntToStr(1); x := x + b; x := 'c' + x", "STRING caba1a");
    // The left operand is taken before ReadLn overwrites x with "line", so the result starts with
    // the old 'a'.
    row("x := 'a'; x := x + IntToStr(ReadLn(x)) + 'b'", "STRING a4b");
    row("CONST A = 2; CONST B = A * 3; x := B", "INTEGER 6");
    // A constant of the host wins over one of the same name in the script.
    row("CONST Known = 5; x := Known", "STRING of the host");

    // Statements
    row("x := 0; IF FALSE THEN IF TRUE THEN x := 1 ELSE x := 2", "INTEGER 0");
    row("x := 0; IF TRUE THEN IF FALSE THEN x := 1 ELSE x := 2", "INTEGER 2");
    // After the loop the counter stands one step past the limit, here 4, and 0 when counting down.
    row("x := ''; FOR i := 1 TO 3 DO x := x + IntToStr(i); x := x + IntToStr(i)", "STRING 1234");
    row("x := ''; FOR i := 3 DOWNTO 1 DO x := x + IntToStr(i); x := x + IntToStr(i)", "STRING 3210");
    row("FOR x := 3 TO 1 DO Show()", "INTEGER 3");
    // The body may change the counter: 100 is stepped to 101, which is past the limit.
    row("FOR x := 1 TO 10 DO IF x = 4 THEN x := 100", "INTEGER 101");
    // Continue skips 3 and Break ends the loop at 6, which leaves 1 + 2 + 4 + 5 = 12.
    row("x := 0; FOR i := 1 TO 9 DO BEGIN IF i = 3 THEN Continue; IF i = 6 THEN Break; x := x + i END", "INTEGER 12");
    row("x := 0; WHILE TRUE DO BEGIN x := x + 1; REPEAT Break; x := 50 UNTIL FALSE; IF x > 4 THEN BREAK; END",
        "INTEGER 5");
    // Continue in a REPEAT goes on to the UNTIL condition, so the third turn ends the loop.
    row("x := 0; done := FALSE; REPEAT x := x + 1; done := x = 3; Continue; x := 9 UNTIL done", "INTEGER 3");
    row("x := 0; done := FALSE; WHILE done = FALSE DO done := TRUE; x := 1", "INTEGER 1");
    row("REPEAT UNTIL TRUE; x := 5; Exit; x := 6", "INTEGER 5");
    row("x := 5; WHILE TRUE DO IF TRUE THEN BEGIN Exit END", "INTEGER 5");
    // Doubled semicolons pass before END and at the end of the text, but not in front of another
    // statement, as the error table shows.
    row("x := 1; BEGIN END; BEGIN x := 2;; END;;", "INTEGER 2");

    // The functions of the language
    row("x := ''; Insert('b', x, 9); Insert('a', x, -2147483647 - 1); Insert('-', x, 2)", "STRING a-b");
    // Delete from position 0 removes nothing, whereas Insert moves a position outside the string
    // to its nearest end. A count past the end is cut: abcdef, abcd, acd.
    row("x := 'abcdef'; Delete(x, 0, 2); Delete(x, 5, 9); Delete(x, 2, 1)", "STRING acd");
    // Position 0 counts as 1, a start behind the end gives an empty string, and the largest count
    // must not overflow when added to the start.
    row("x := copy('abcdef', 0, 3) + copy('abc', 4, 1) + copy('abc', 3, 2147483647)", "STRING abcc");
    row("x := pos('', 'abc') + pos('c', 'abc') * 10", "INTEGER 30");
    // Halves go to the even neighbour, so 2.5 gives 2 and 3.5 gives 4; Trunc cuts -1.9 to -1.
    // Together 200 + 40 - 1.
    row("x := Round(2.5) * 100 + Round(3.5) * 10 + Trunc(-1.9)", "INTEGER 239");
    row("x := Frac(-2.75) + Int(-2.75)", "FLOAT -2.75");
    row("x := StrToInt(' -12') + StrToInt('$0a')", "INTEGER -2");
    // The text stops at a specifier that has no argument left, and a call without arguments yields
    // an empty string.
    row("x := format('A%dB%sC', 1, 'x') + format('%d-%d', 5) + format('x')", "STRING A1BxC5-");
    row("x := format('%5d|%-4s|%.3d|%f|%8.1n|%x|%g', 42, 'ab', 7, 2.345, 1234.56, 255, 0.5)",
        "STRING    42|ab  |007|2.35| 1,234.6|FF|0.5");
    // Day 44260 is 5 March 2021 and 0.63 of a day is 15:07:12. Behind hh, mm means minutes;
    // elsewhere m is the month.
    row("x := formatdatetime('d/m/yy hh:mm:ss \"de\" mmmm dddd', 44260.63)",
        "STRING 5/3/21 15:07:12 de março sexta-feira");
    row("x := 1; inc(x); inc(x, 5); dec(x, 2)", "INTEGER 5");
    // Each type number fills its own digits: 33 for the undefined z, 36 for the integer variable,
    // 112 for the array. Type accepts an undefined variable without an error.
    row("a := 1; b := Type(a); SetArray(c, STRING, 2); x := Type(z) + b * 100 + Type(c) * 10000", "INTEGER 1123633");

    // Arrays
    row("SetArray(m, STRING, 2, 3); m[1, 2] := 'x'; x := m[1, 2] + m[0, 2] + IntToStr(length(m))", "STRING x2");
    // SetArray with a size alone changes the last dimension and keeps the elements, so 3 and 4
    // survive and index 2 becomes valid.
    row("SetArray(a, INTEGER, 2, 2); a[1, 1] := 4; a[0, 1] := 3; SetArray(a, 3); a[1, 2] := 9; x := a[0, 1] * 10 + "
        "a[1, 1]",
        "INTEGER 34");
    row("SetArray(a, INTEGER, 1); b := a; b[0] := 5; x := a[0]", "INTEGER 0");
    // An array element can be the counter: the turns set a[1] and a[2] to 7, and inc raises a[3]
    // from 0 to 1.
    row("SetArray(a, INTEGER, 4); FOR a[0] := 1 TO 2 DO a[a[0]] := 7; x := a[1] + a[2]; inc(a[3]); x := x + a[3]",
        "INTEGER 15");

    // Stays below the length limit that the sum of 5000 additions in the error table exceeds.
    QTest::newRow("a long sum") << "x := 1; x := x" + QString(" + x").repeated(4900) << "INTEGER 4901";

    // A chain of ELSE IF must not count as nesting, or 2000 links would hit the depth limit.
    QString codes = "c := 1999; ";
    for (int i = 0; i < 2000; ++i)
        codes += QString("IF c = %1 THEN x := %1 ELSE ").arg(i);
    QTest::newRow("a long table of codes") << codes + "x := -1"
                                           << "INTEGER 1999";

    // Calls of the host
    row("x := Which(5) + Which('a') * 10 + Which * 100", "INTEGER 210");
    row("x := Count() * 100 + Count('a', TRUE, 2.5)", "INTEGER 3");
    row("n := 0; WHILE ReadLn(L) <> -1 DO n := n + 1; x := L + IntToStr(n)", "STRING line3");
    // Arguments are evaluated from left to right and keep their values, so 'first' survives
    // although ReadLn changes a within the same call.
    row("a := 'first'; x := format('%s %s %d', a, 'and', ReadLn(a)) + ' ' + a", "STRING first and 4 line");
    row("x := Twice(ReadLn(a)) + 1", "INTEGER 5");
}

// A program with the functions above, a constant and the variable X, which begins undefined.
struct Program
{
    explicit Program(const QString &text = {})
    {
        functions.Add(Functions, host);
        script.SetConstant("Known", "of the host");
        script.SetVariable("x", {});
        script.SetText(text);
    }
    QString x() const
    {
        const ScriptValue &value = result.Value();
        return TypeSetText(value.types()) + u' ' + value.toText();
    }

    Host host;
    TFuncs functions;
    TScript script{functions};
    // Refers to the item inside the script, so it has to be declared after it. This initializer
    // runs before the constructor body and makes X the first data item.
    const TDataItem &result = script.SetVariable("x", {});
};

void LanguageTest::results()
{
    QFETCH(QString, script);
    QFETCH(QString, expected);
    Program program(script);
    QVERIFY2(program.script.Run(), qPrintable(program.script.error().text));
    QCOMPARE(program.x(), expected);
}

void LanguageTest::errors_data()
{
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("expected");
    auto syntax = [](const char *script, const char *message, int position) {
        QTest::newRow(script) << script << QString("Syntaxerror: %1 [Position %2]").arg(message).arg(position);
    };
    auto runtime = [](const char *script, const char *message, int position) {
        // Both values go into one arg call because some messages contain %1 themselves; a second
        // call would replace that one instead of the position.
        QTest::newRow(script) << script
                              << QString("Runtimeerror: %1 [Position %2]").arg(message, QString::number(position));
    };

    // Each state of the tokenizer has a message of its own.
    syntax("x :=!1", "Invalid character (\"!\", 33)", 5);
    syntax("a <{x}", "\">\" or \"=\" expected (\"{\", 123)", 4);
    syntax("a >{x}", "\"=\" expected. (\"{\", 123)", 4);
    // The end of the text is reported as a blank one place behind the last character.
    syntax("x := 1e", "Number or minus expected (\" \", 32)", 8);
    syntax("a{c}", "Character or number expected (\"{\", 123)", 2);
    syntax("x := 5$", "Number, point or exponent expected (\"$\", 36)", 7);
    syntax("x := 'a\rb'", "End of string not found. (\"\r\", 13)", 8);
    syntax("x := #256;", "Invalid char constant \"256\"", 10);
    syntax("x := $123456789;", "Invalid hexadezimal constant \"123456789\"", 16);

    syntax("x := 1;; y := 2", "\";\" expected.", 10);
    syntax("x", "Function X is not defined", 1);
    syntax("y := foo(1)", "Function FOO not found", 6);
    syntax("BEGIN x := 1", "\";\" expected.", 12);
    syntax("IF x > 1 AND x < 2 THEN x := 1", "THEN expected.", 16);
    syntax("x := (1 + 2", "\")\" expected.", 11);
    syntax("x := 'never closed", "Expression expected.", 3);
    syntax("x := 1; CONST A = 1", "Name expected", 9);
    // One CONST introduces one constant, so B = 2 is already read as a statement.
    syntax("CONST A = 1; B = 2", "Function B is not defined", 14);
    syntax("x[1 := 2", "Closing bracket \"]\" expected", 5);
    syntax("FOR x := 1 DO x := 1", "TO expected.", 12);
    syntax("WHILE TRUE x := 1", "DO expected.", 12);

    runtime("x := 1; x := 'a'", "Variable X expects type INTEGER instead of type STRING.", 9);
    // A variable keeps the type of its first value, and an integer isn't converted to FLOAT on
    // assignment.
    runtime("x := 1.5; x := 2", "Variable X expects type FLOAT instead of type INTEGER.", 11);
    runtime("x := 1 + y",
            "The arguments don't fit to a parameter pattern:\n\rArguments: (INTEGER, VAR VOID)\n\rParameter "
            "patterns:\n\r(INTEGER/FLOAT, INTEGER/FLOAT)\n\r(STRING, STRING)\n\rFunction: +",
            8);
    runtime("x := y", "Variable Y is not defined.", 6);
    runtime("x := 1 DIV 0", "Division by zero", 8);
    runtime("x := 1 / 0.0", "Floating point division by zero", 8);
    runtime("IF 1 THEN x := 0", "Funktion IF expects type BOOLEAN instead of type INTEGER at argument 1", 16);
    runtime("FOR x", "Not enough arguments for function FOR (1 instead of 5).", 1);
    runtime("Known := 1",
            "Funktion SET expects type VAR VOID/INTEGER/FLOAT/STRING/BOOLEAN instead of type STRING at argument 1", 1);
    runtime("x := copy('abc', 1)", "Not enough arguments for function COPY (2 instead of 3).", 6);
    runtime("x := IntToStr(1, 2)", "Too many arguments for function INTTOSTR!", 6);
    runtime("x := Round(3)", "Funktion ROUND expects type FLOAT instead of type INTEGER at argument 1", 6);
    runtime("x := StrToInt('%1')", "'%1' is not a valid integer value", 6);
    runtime("x := format('%d', 'a')", "Format '%d' invalid or incompatible with argument", 6);
    runtime("x := Wrong(1)", "Function WRONG returns type VOID instead of INTEGER", 6);

    runtime("x := 'a'; n := 1; x := x + 'b' + (n + n)", "Invalid variant type conversion", 32);
    runtime("x := 'a'; x[1] := x + 'b'", "Bad number of indices (1 instead of 0)", 11);
    runtime("SetArray(a, INTEGER, 3); a[3] := 1", "Array index (3) out of bounds (dimension 1 has bounds [0..2])", 26);
    runtime("SetArray(a, INTEGER, 3); x := a[-1]", "Array index (-1) out of bounds (dimension 1 has bounds [0..2])",
            31);
    runtime("SetArray(a, INTEGER, 3); a[1, 1] := 0", "Bad number of indices (2 instead of 1)", 26);
    runtime("SetArray(a, INTEGER, 3); a[0] := 'x'", "Variable A expects type INTEGER instead of type STRING.", 26);
    runtime("SetArray(a, STRING, 3); x := length(a[1])", "Variant is not an array", 30);
    // Types can be combined in one number: 3 means VOID and BOOLEAN together, which no array can
    // hold.
    runtime("SetArray(a, 3, 3)", "Bad array type! (VOID/BOOLEAN) Only basic types allowed.", 1);
    runtime("SetArray(a, INTEGER, 2000000000)", "Error creating variant array", 1);
    runtime("SetArray(a, INTEGER, 1,1,1,1,1,1,1,1,1,1,1,1,1)", "Too much dimensions (max.: 12)", 1);

    QTest::newRow("an integer constant that is too large") << "x := 99999999999"
                                                           << "'99999999999' is not a valid integer value";
    runtime("x := 1; IF x = 1 THEN\n Break", "Break and Continue need a loop around them.", 24);
    // The text has 6 + 2 * 5000 = 10006 characters, so the error lies at its last one.
    QTest::newRow("a sum without end") << "x := y" + QString("+y").repeated(5000)
                                       << "Syntaxerror: Expression too long [Position 10006]";
    // The first bracket is at position 6, so parsing gives up at the 499th instead of exhausting
    // the stack.
    QTest::newRow("nested too deeply") << "x := " + QString(100000, u'(')
                                       << "Syntaxerror: Expression or statement too deeply nested [Position 504]";
}

void LanguageTest::errors()
{
    QFETCH(QString, script);
    QFETCH(QString, expected);
    Program program(script);
    QVERIFY(!program.script.Run());
    QCOMPARE(program.script.error().text, expected);
}

void LanguageTest::hostItemsKeepTheirValues()
{
    Program program("total := total + 1; x := own_is_new; own_is_new := 1");
    program.script.SetVariable("Total", 5);
    QVERIFY(!program.script.Run());
    QCOMPARE(program.script.error().message, "Variable OWN_IS_NEW is not defined.");
    QCOMPARE(program.script.FindDataItem("TOTAL")->Value().toInteger(), 6);
    // Host variables keep what a failed run did to them, so total goes from 5 to 6 and then 7. The
    // script's own variable is gone after each run.
    QVERIFY(!program.script.Run());
    QCOMPARE(program.script.FindDataItem("total")->Value().toInteger(), 7);
    QVERIFY(!program.script.FindDataItem("own_is_new"));
    // X and Known were set before it, which makes Total the third item. Names are kept in upper
    // case.
    QCOMPARE(program.script.DataItems(2).Name, "TOTAL");

    program.script.SetText("x := total"); // a host may change the type of its variables
    program.script.SetVariable("total", "text");
    QVERIFY(program.script.Run());
    QCOMPARE(program.x(), "STRING text");
}

void LanguageTest::tableOfFunctions()
{
    Host host;
    TFuncs functions;
    static const HostFunction<Host> own[] = {{"Now : integer", &count}};
    // A new table already has a Now, and a taken name is refused until it has been removed.
    QVERIFY_THROWS_EXCEPTION(ERTE, functions.Add(own, host));
    functions.Remove("now");
    functions.Add(own, host);
    for (const char *wrong : {"", "BEGIN", "f (integer", "f (integer) (string)", "f (text)", "f : text"}) {
        const HostFunction<Host> table[] = {{wrong, &count}};
        if (qstrcmp(wrong, "f (integer) (string)") != 0) // what follows the last pattern is ignored
            QVERIFY_THROWS_EXCEPTION(ERTE, functions.Add(table, host));
    }

    // A construct of the language can be taken away.
    functions.Remove("WHILE");
    TScript script(functions);
    script.SetText("x := Now; WHILE TRUE DO x := 1");
    QVERIFY(!script.Run());
    QCOMPARE(script.error().text, "Syntaxerror: Function WHILE is not defined [Position 11]");
}

void LanguageTest::controlFromOutside()
{
    Program program("x := 7; Show(x)");
    // The host's flag takes effect at the call of Show, position 9, after the assignment has run.
    program.host.stop = true;
    QVERIFY(!program.script.Run());
    QCOMPARE(program.script.error().text, "Runtimeerror: Operation aborted [Position 9]");
    QVERIFY(program.script.error().inScript);

    std::atomic_bool stop = false;
    TScript endless(program.functions, &stop);
    endless.SetText("WHILE TRUE DO x := 1");
    // The flag may be set before or during the run; both must end the endless loop.
    std::thread other([&] { stop = true; });
    QVERIFY(!endless.Run());
    other.join();
    QCOMPARE(endless.error().message, "Script stopped.");
}

QTEST_GUILESS_MAIN(LanguageTest)
#include "language_test.moc"
