#include "conversion/sqlrun.h"

#include "conversion/references.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QFileInfo>

Result<> SqlRun::prepare()
{
    if (const auto read = readFiles("\f"); !read)
        return read;
    const QString kind = valueNamed(file.typePar, u"TYPEFILE");
    generated = sameText(kind, scriptKindName(ScriptKind::Dozoruvoror));
    readSqlSection();

    ParameterRequest question;
    question.user = user;
    question.password = password;
    question.connection = connection;
    if (upper(connection).startsWith(u"FILEDB@") && QFileInfo(request.InputFile).isFile())
        question.connection = "FILEDB@" + request.InputFile;
    if (const auto applied = applyParameters(kind, question); !applied)
        return applied;
    QString text = file.script.join(u"\r\n");
    if (const auto resolved = resolveReferences(text); !resolved)
        return resolved;
    if (const auto resolved = resolvePages(text); !resolved)
        return resolved;
    script.SetText(text);

    showTitle(QStringLiteral("Aguarde, acessando Banco de Dados ..."), 1);
    if (const auto opened = connectAndOpen(); !opened)
        return opened;
    if (const auto created = createOutput(session.SqlInputFile); !created)
        return created;
    if (request.ShowProgress) {
        const auto rows = session.countRows();
        showTitle(QStringLiteral("Aguarde, executando script ..."), rows ? *rows : 0);
    }
    return {};
}

void SqlRun::readSqlSection()
{
    const SqlSection section = SqlSection::fromLines(file.sql);
    for (size_t i = 0; i < readers.size(); ++i) {
        Reader &reader = readers[i];
        reader.prefix = SqlSection::name(i) + u'_';
        reader.command = section.commands[i].lines;
        for (const QString &column : section.commands[i].columns) {
            if (column.startsWith(u'@'))
                continue;
            const qsizetype equals = column.indexOf(u'=');
            const SqlType type = sqlTypeNamed(QStringView(column).mid(equals + 1));
            const QString name = reader.prefix + upper(column.left(equals));
            reader.columns.insert(name, type);
            if (type != SqlType::None)
                script.SetVariable(name, emptySqlValue(type));
        }
    }
    user = request.User.isEmpty() ? section.user : request.User;
    password = request.Password.isEmpty() ? section.password : request.Password;
    connection = request.Database.isEmpty() ? section.connection : request.Database;
}

// SQL.COLUMN in the detail commands, and the columns of all commands in the script.
Result<> SqlRun::resolveReferences(QString &text)
{
    const auto resolve = [this](QString &where, const Reader &reader, const QString &place) -> Result<> {
        const QString name = reader.prefix.chopped(1);
        const auto isColumn = [&reader](const QString &column) { return reader.columns.contains(column); };
        if (const auto wrong = resolveColumns(where, name + u'.', isColumn))
            return failAt(*wrong, "Invalid " + name + " field Name" + place);
        return {};
    };
    for (size_t i = 1; i < readers.size(); ++i) {
        if (readers[i].command.isEmpty())
            continue;
        QString command = readers[i].command.join(u"\r\n");
        const QString number = i == 1 ? QString() : QString::number(i - 1);
        if (const auto good = resolve(command, readers[0], " in Detail" + number + " command"); !good)
            return good;
        readers[i].command = QStringList(command);
    }
    for (const Reader &reader : readers) {
        if (const auto good = resolve(text, reader, {}); !good)
            return good;
    }
    return {};
}

Result<> SqlRun::connectAndOpen()
{
    const qsizetype at = connection.indexOf(u'@');
    if (request.ShowProgress && connection.left(at < 0 ? connection.size() : at) == u"STANDARD" &&
        (at < 0 || !QFileInfo(absoluteName(connection.mid(at + 1))).isDir())) {
        const QString folder = askFile({.title = QStringLiteral("Pasta das tabelas"), .chooseFolder = true}).trimmed();
        if (!folder.isEmpty())
            connection = "STANDARD@" + folder;
    }
    if (upper(connection).startsWith(u"FILEDB@")) {
        if (request.fromLibrary)
            return Error{QStringLiteral("Erro de Conexão\r\n\r\nFILEDB não foi localizado.")};
        connection = QStringLiteral("FILEDB@"); // its table file is the input file of the run
    }
    session.SqlInputFile = QFileInfo(request.InputFile).isFile() ? request.InputFile : QString();
    session.AskTableFile = [this] {
        return askFile({.filter = QStringLiteral("DBF File|*.dbf;*.db"), .extension = QStringLiteral("dbf")});
    };

    if (const auto connected = session.ConnectDatabase(user, password, connection); !connected) {
        AppendErrorLog(connected.error().text);
        return connected;
    }
    if (const auto opened = session.PrepareSqlCommand(readers[0].command.join(u"\r\n"), ExtParams); !opened) {
        AppendErrorLog(opened.error().text);
        return opened;
    }
    return {};
}
