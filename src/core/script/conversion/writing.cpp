#include "conversion/run.h"

#include "platform/text.h"
#include "script/texts.h"

#include <algorithm>

// The functions that write the data file and end a run.

// REC1 to REC99; any other text means the first record.
static int recordNumber(const QByteArray &record)
{
    const QByteArray name = upperBytes(record).trimmed();
    return name.startsWith("REC") ? readInteger(name.mid(3, 2)).value_or(1) : 1;
}

static ScriptValue beginPage(ConversionRun &run, TArgList &args)
{
    if (run.CurrentPage)
        run.fail(QStringLiteral("BeginPage not expected"));
    run.CurrentPage = run.layout.page(args.bytes(0));
    if (!run.CurrentPage)
        run.fail(QStringLiteral("BeginPage: Page not defined"));
    ++run.CurrentPage->written;
    if (run.layout.formatted())
        run.write([&run](QByteArray &lines) { DataFile::appendBeginPage(lines, run.CurrentPage->name); });
    return true;
}

static ScriptValue endPage(ConversionRun &run, TArgList &args)
{
    if (!run.CurrentPage)
        run.fail(QStringLiteral("EndPage not expected"));
    if (run.layout.page(args.bytes(0)) != run.CurrentPage)
        run.fail(QStringLiteral("EndPage: Page Name not Begined"));
    if (run.layout.formatted())
        run.write(&DataFile::appendEndPage);
    run.CurrentPage = nullptr;
    return true;
}

static Origin originOf(ConversionRun &run, const DataLayout::Field &field)
{
    const ScriptValue &value = field.variable->Value();
    Origin origin = value.origin;
    if (field.form == DataFile::ValueForm::Text && value.kind() == ScriptValue::Text &&
        value.bytes().size() > field.size && isCutNumber(fromAnsi(value.bytes()), field.size))
        origin |= run.noteMisread(value.bytes(), 0, Reading::OtherCode);
    if (value.kind() == ScriptValue::Array)
        for (const ScriptValue &element : value.array().elements)
            origin |= element.origin;
    return origin;
}

static ScriptValue writeRecord(ConversionRun &run, TArgList &args)
{
    if (!run.CurrentPage)
        run.fail(QStringLiteral("WriteRecord not expected"));
    if (run.layout.page(args.bytes(0)) != run.CurrentPage)
        run.fail(QStringLiteral("WriteRecord: Page Name not Begined"));
    const int number = recordNumber(args.bytes(1)), count = run.CurrentPage->count;
    if (number <= 0 || number > count)
        run.fail(QStringLiteral("WriteRecord: invalid Record Number"));

    const bool marked = run.layout.formatted() && count > 1;
    run.write([&](QByteArray &lines) {
        if (marked)
            DataFile::appendBeginRecord(lines, number);
        for (const DataLayout::Field &field : run.layout.record(*run.CurrentPage, number)) {
            const qsizetype start = lines.size();
            DataLayout::appendValue(lines, field);
            const Origin origin = originOf(run, field);
            // A blank would be read from a barcode as part of its value.
            if (run.layout.formatted() && DataFile::keepAsValues(lines, start) && field.isBarcode)
                run.fail(QStringLiteral("WriteRecord: o código de barras %1 começa como um comando do arquivo de dados")
                             .arg(field.variable->Name));
            if (origin.mark == 0 || lines.size() == start)
                continue;
            const bool showsCode = field.form == DataFile::ValueForm::Numeric;
            run.tellMisread(showsCode ? run.inNumericField(origin, QByteArrayView(lines).sliced(start)) : origin, lines,
                            start, field.variable->Name);
        }
        if (marked)
            DataFile::appendEndRecord(lines);
    });
    return true;
}

static ScriptValue clearFields(ConversionRun &run, TArgList &args)
{
    DataLayout::Page *const page = run.layout.page(args.bytes(0));
    const int number = recordNumber(args.bytes(1));
    if (!page)
        run.fail(QStringLiteral("ClearFields: Page not defined"));
    if (page->count < number)
        run.fail(QStringLiteral("ClearFields: Record not defined"));
    for (const DataLayout::Field &field : run.layout.record(*page, number))
        DataLayout::clearValue(field);
    return true;
}

static ScriptValue writeLn(ConversionRun &run, TArgList &args)
{
    constexpr qsizetype Longest = 255;
    QByteArray line = FlattenLineBreaks(args.bytes(0));
    if (line.size() > Longest && !QByteArrayView(line).sliced(Longest).trimmed().isEmpty())
        run.noteCutLine();
    line.truncate(Longest);
    run.HasOwnLines = true;
    run.write([&](QByteArray &lines) {
        const qsizetype start = lines.size();
        lines += line;
        if (!line.endsWith('\f'))
            lines.append("\r\n", 2);
        run.tellMisread(args[0].origin, lines, start, QStringLiteral("WriteLn"));
    });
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
