#include "conversion/run.h"

#include "platform/text.h"
#include "script/texts.h"

// The functions that write the data file and end a run.

// REC1 to REC99; any other text means the first record.
static int recordNumber(const QString &record)
{
    const QString name = upper(record).trimmed();
    return name.startsWith(u"REC") ? intOr(QStringView(name).mid(3, 2), 1) : 1;
}

static ScriptValue beginPage(ConversionRun &run, TArgList &args)
{
    if (!run.CurrentPage.isEmpty())
        run.fail(QStringLiteral("BeginPage not expected"));
    const QString name = upper(args.text(0));
    if (!run.layout.page(name))
        run.fail(QStringLiteral("BeginPage: Page not defined"));
    run.CurrentPage = name;
    if (run.layout.formatted()) {
        QByteArray line;
        DataFile::appendBeginPage(line, toAnsi(name));
        run.write(line);
    }
    return true;
}

static ScriptValue endPage(ConversionRun &run, TArgList &args)
{
    if (run.CurrentPage.isEmpty())
        run.fail(QStringLiteral("EndPage not expected"));
    if (upper(args.text(0)) != run.CurrentPage)
        run.fail(QStringLiteral("EndPage: Page Name not Begined"));
    run.CurrentPage.clear();
    if (run.layout.formatted()) {
        QByteArray line;
        DataFile::appendEndPage(line);
        run.write(line);
    }
    return true;
}

static ScriptValue writeRecord(ConversionRun &run, TArgList &args)
{
    if (run.CurrentPage.isEmpty())
        run.fail(QStringLiteral("WriteRecord not expected"));
    if (upper(args.text(0)) != run.CurrentPage)
        run.fail(QStringLiteral("WriteRecord: Page Name not Begined"));
    const int number = recordNumber(args.text(1)), count = run.layout.page(run.CurrentPage)->records;
    if (number <= 0 || number > count)
        run.fail(QStringLiteral("WriteRecord: invalid Record Number"));

    const bool marked = run.layout.formatted() && count > 1;
    QByteArray lines;
    if (marked)
        DataFile::appendBeginRecord(lines, number);
    for (const Layout::Field &field : run.layout.record(run.CurrentPage, number))
        Layout::appendValue(lines, field);
    if (marked)
        DataFile::appendEndRecord(lines);
    run.write(lines);
    return true;
}

static ScriptValue clearFields(ConversionRun &run, TArgList &args)
{
    const QString name = upper(args.text(0));
    const Layout::Page *const page = run.layout.page(name);
    const int number = recordNumber(args.text(1));
    if (!page)
        run.fail(QStringLiteral("ClearFields: Page not defined"));
    if (page->records < number)
        run.fail(QStringLiteral("ClearFields: Record not defined"));
    for (const Layout::Field &field : run.layout.record(name, number))
        Layout::clearValue(field);
    return true;
}

static ScriptValue writeLn(ConversionRun &run, TArgList &args)
{
    QByteArray line = FlattenLineBreaks(args.bytes(0));
    if (!line.endsWith('\f'))
        line += "\r\n";
    run.write(line);
    return true;
}

static ScriptValue abortRun(ConversionRun &run, TArgList &args)
{
    run.fail(args.text(0));
}

static ScriptValue exitRun(ConversionRun &run, TArgList &)
{
    run.fail(QStringLiteral("<ok>"));
}

void addOutputFunctions(TFuncs &functions, ConversionRun &run)
{
    static constexpr HostFunction<ConversionRun> table[] = {
        {"Exit", &exitRun, Unasked},
        {"Abort (string)", &abortRun, Unasked},
        {"WriteLn (string) : boolean", &writeLn, Unasked | SetsNothing},
        {"BeginPage (string) : boolean", &beginPage, SetsNothing},
        {"EndPage (string) : boolean", &endPage, SetsNothing},
        {"WriteRecord (string,string) : boolean", &writeRecord, SetsNothing},
        {"ClearFields (string,string) : boolean", &clearFields},
    };
    functions.Add(table, run);
}
