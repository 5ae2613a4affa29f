#include "conversion/sqlrun.h"

#include "platform/files.h"
#include "platform/text.h"

#include <QFileInfo>

#include <cmath>

// The functions that read the rows of a script's commands and run queries that answer one value.

void SqlRun::bindColumns(Reader &reader, const SqlRows &rows)
{
    reader.bound = true;
    for (int i = 0; i < script.DataItemCount(); ++i) {
        TDataItem &item = script.DataItems(i);
        if (!item.IsConstant && item.Name.startsWith(reader.prefix))
            reader.variables.push_back(&item);
    }
    const std::vector<SqlRows::Column> &columns = rows.columns();
    for (int i = 0; i < int(columns.size()); ++i) {
        QString name = columns[size_t(i)].varName;
        int count = 1;
        // The memo TEXTO of a generated select comes as TEXTO$1 to TEXTO$8.
        const QString full = upper(columns[size_t(i)].name);
        const qsizetype dollar = full.lastIndexOf(u'$');
        if (generated && &reader == &readers[0] && dollar > 0 && dollar == full.size() - 2) {
            if (full.back() != u'1')
                continue;
            int ignored = 1;
            name = ColumnToVarName(full.left(dollar), ignored);
            count = std::min(8, int(columns.size()) - i);
        }
        TDataItem *const variable = script.FindDataItem(reader.prefix + name);
        if (!variable || columns[size_t(i)].type == u"Filler")
            continue;
        SqlType type = reader.columns.value(variable->Name, SqlType::None);
        if (type == SqlType::None)
            type = variable->Value().kind() == ScriptValue::Text ? SqlType::String : SqlType::Float;
        reader.targets.push_back({i, count, variable, type});
    }
}

int SqlRun::readRow(int number)
{
    Reader &reader = readers[size_t(number)];
    SqlRows *const rows = number == 0 ? session.mainRows() : session.detailRows(number - 1);
    bool more = false;
    // Without an end here every document would come out without its items, and the run as a success.
    if (!reader.failure.isEmpty())
        fail(reader.failure);
    if (rows) {
        if (!reader.bound)
            bindColumns(reader, *rows);
        const auto read = rows->next();
        need(read);
        more = *read;
    }
    if (number == 0) {
        for (size_t i = 1; i < readers.size(); ++i)
            readers[i].counter = 0;
    }
    progressTo(qint64(readers[0].counter));
    if (!more) {
        for (TDataItem *const variable : reader.variables) {
            const ScriptValue::Kind kind = variable->Value().kind();
            variable->SetValue(kind == ScriptValue::Text      ? ScriptValue(QByteArray())
                               : kind == ScriptValue::Integer ? ScriptValue(0)
                                                              : ScriptValue(0.0));
        }
        return -1;
    }
    reader.counter += 1;
    countLine->SetValue(readers[0].counter);
    for (const Target &target : reader.targets) {
        const QString &place = target.variable->Name;
        if (target.count == 1) {
            target.variable->SetValue(take(rows->value(target.column), target.type, place));
            continue;
        }
        QByteArray text;
        for (int i = 0; i < target.count; ++i)
            text += take(rows->value(target.column + i), SqlType::String, place).bytes();
        target.variable->SetValue(text);
    }
    if (number == 0)
        prepareDetails();
    return 1;
}

void SqlRun::prepareDetails()
{
    for (int i = 1; i < int(readers.size()); ++i) {
        Reader &reader = readers[size_t(i)];
        if (reader.command.isEmpty())
            continue;
        const auto prepared = session.PrepareDetail(i - 1, reader.command.join(u"\r\n"), ExtParams);
        reader.failure = prepared ? QString() : prepared.error().text;
        // A script that never asks for these rows goes on; once is enough to tell why they are missing.
        if (!prepared && !std::exchange(reader.logged, true))
            AppendErrorLog(reader.failure);
    }
}

void SqlRun::resetRows(int number)
{
    if (number == 0) {
        for (Reader &reader : readers)
            reader.counter = 0;
    }
    readers[size_t(number)].counter = 0;
    SqlRows *const rows = number == 0 ? session.mainRows() : session.detailRows(number - 1);
    if (!rows)
        fail(QStringLiteral("A consulta %1 não está aberta").arg(readers[size_t(number)].prefix.chopped(1)));
    need(rows->restart());
}

std::unique_ptr<SqlRows> SqlRun::openQuery(TArgList &args)
{
    const QString command = args.text(0).trimmed();
    if (command.isEmpty())
        return nullptr;
    auto rows = session.open(command);
    if (AbortRequested())
        throw EAbort();
    if (rows)
        return *std::move(rows);
    // The script gets an empty value for a wrong command, but the documents must not go on without a database.
    if (session.isLost())
        fail(rows.error().text);
    args.origin |= noteMisread(toAnsi(command), 0, Reading::Unanswered);
    if (const QString refused = session.refusedAttach(); !refused.isEmpty() && !Losses.contains(refused))
        tellLoss(refused);
    else if (!std::exchange(failedQueryLogged, true))
        AppendErrorLog(rows.error().text + QLatin1String("\r\n") + command);
    return nullptr;
}

ScriptValue SqlRun::take(const QVariant &value, SqlType type, const QString &place)
{
    bool isCut = false;
    ScriptValue taken = sqlValue(value, type, &isCut);
    if (isCut)
        lostLetters.add(QStringLiteral("%1, linha %2").arg(place).arg(readers[0].counter, 0, 'f', 0));
    if (type == SqlType::String)
        return taken;
    if (const Reading reading = readingOfColumn(value, type, taken.toFloat()); reading != Reading::AsWritten)
        taken.origin = noteMisread(toAnsi(value.toString()), taken.toFloat(), reading);
    return taken;
}

void SqlRun::finish()
{
    session.disconnect();
}

namespace {

template <int Reader> ScriptValue nextRow(SqlRun &run, TArgList &)
{
    return run.readRow(Reader);
}

template <int Reader> ScriptValue firstRow(SqlRun &run, TArgList &)
{
    run.resetRows(Reader);
    return {};
}

template <SqlType Type> ScriptValue singleValue(SqlRun &run, TArgList &args)
{
    const auto rows = run.openQuery(args);
    const auto has = rows ? rows->next() : Result<bool>(false);
    if (!has || !*has)
        return emptySqlValue(Type);
    const QVariant value = rows->value(0);
    const bool isRounded =
        Type == SqlType::Integer && value.metaType().id() == QMetaType::Double; // as it was asked for
    return run.take(isRounded ? std::nearbyint(value.toDouble()) : value, Type, args.text(0));
}

ScriptValue allLines(SqlRun &run, TArgList &args)
{
    const QString command = args.text(0);
    const auto rows = run.openQuery(args);
    QByteArrayList lines;
    while (rows) {
        const auto more = rows->next();
        if (!more || !*more)
            break;
        lines += run.take(rows->value(0), SqlType::String, command).bytes();
    }
    return lines.join("\r\n");
}

ScriptValue pictureFile(SqlRun &run, TArgList &args)
{
    QString extension = upper(args.text(1).trimmed());
    if (extension == u"JPEG")
        extension = QStringLiteral("JPG");
    if (extension != u"BMP" && extension != u"JPG" && extension != u"GIF")
        return QByteArray();
    const auto rows = run.openQuery(args);
    const auto has = rows ? rows->next() : Result<bool>(false);
    if (!has || !*has || rows->value(0).isNull())
        return QByteArray();
    const QString name = QStringLiteral("LVIMG_%1.%2").arg(++run.ImageCounter, 5, 10, QChar(u'0')).arg(extension);
    const QVariant picture = rows->value(0);
    const QString path = QFileInfo(run.request.OutputFile).path() + u'/' + name;
    return replaceFile(path, picture.toByteArray()) ? toAnsi(u'@' + name) : QByteArray();
}

} // namespace

void SqlRun::addFunctions(TFuncs &functions)
{
    static constexpr HostFunction<SqlRun> table[] = {
        {"ReadSQL : integer", &nextRow<0>, Unasked},
        {"ResetSQL", &firstRow<0>, Unasked},
        {"ReadDETAIL : integer", &nextRow<1>, Unasked},
        {"ResetDETAIL", &firstRow<1>, Unasked},
        {"ReadDETAIL1 : integer", &nextRow<2>, Unasked},
        {"ResetDETAIL1", &firstRow<2>, Unasked},
        {"ReadDETAIL2 : integer", &nextRow<3>, Unasked},
        {"ResetDETAIL2", &firstRow<3>, Unasked},
        {"ReadDETAIL3 : integer", &nextRow<4>, Unasked},
        {"ResetDETAIL3", &firstRow<4>, Unasked},
        {"ReadDETAIL4 : integer", &nextRow<5>, Unasked},
        {"ResetDETAIL4", &firstRow<5>, Unasked},
        {"SQLString (string) : string", &singleValue<SqlType::String>},
        {"SQLMultLine (string) : string", &allLines},
        {"SQLInteger (string) : integer", &singleValue<SqlType::Integer>},
        {"SQLFloat (string) : float", &singleValue<SqlType::Float>},
        {"SQLDate (string) : float", &singleValue<SqlType::Date>},
        {"SQLImage (string,string) : string", &pictureFile},
    };
    functions.Add(table, *this);
}
