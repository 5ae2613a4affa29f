#include "script/scriptfile.h"

#include "platform/files.h"
#include "platform/text.h"

#include <cmath>

namespace {

struct Section
{
    const char *name;
    QStringList ScriptFile::*lines;
};
constexpr Section sections[] = {{"TYPEPAR", &ScriptFile::typePar},
                                {"INTPAR", &ScriptFile::intPar},
                                {"SQL", &ScriptFile::sql},
                                {"EXTPAR", &ScriptFile::extPar},
                                {"SCRIPT", &ScriptFile::script}};
const QString Begin = QStringLiteral("@BEGIN_"), End = QStringLiteral("@END_");

// The section that the line begins or ends; nullptr when it is no marker.
const Section *marked(const QString &line)
{
    if (!line.startsWith(u'@'))
        return nullptr;
    for (const Section &section : sections) {
        if (line == Begin + QString(section.name) || line == End + QString(section.name))
            return &section;
    }
    return nullptr;
}

Result<QStringList> linesOfFile(const QString &path, LastLine last)
{
    const auto content = readFile(path);
    if (!content)
        return content.error();
    QStringList lines = linesOf(fromAnsi(*content));
    if (last == LastLine::IsLeftOut && !lines.isEmpty())
        lines.removeLast();
    return lines;
}

Result<> checkLines(const QStringList &lines)
{
    if (const qsizetype marker = markerIn(lines); marker >= 0)
        return Error{QStringLiteral("A linha %1 não pode ser \"%2\": essa palavra é reservada. Altere a linha.")
                         .arg(marker + 1)
                         .arg(lines[marker])};
    for (const QString &line : lines) {
        if (line.contains(u'\r') || line.contains(u'\n'))
            return Error{"Há uma quebra de linha dentro de \"" + line.simplified() + "\"."};
        if (!fitsAnsi(line))
            return Error{"Há caracteres que não podem ser gravados (fora do Windows-1252) em \"" + line + "\"."};
    }
    return {};
}

} // namespace

Result<ScriptFile> readScriptFile(const QString &path, LastLine last)
{
    const auto lines = linesOfFile(path, last);
    if (!lines)
        return lines.error();
    ScriptFile file;
    QStringList *current = nullptr;
    QString foreignEnd; // of the unknown section that is open
    for (const QString &line : *lines) {
        if (const Section *const section = marked(line)) {
            if (!foreignEnd.isEmpty())
                file.others += std::exchange(foreignEnd, {});
            current = line.startsWith(Begin) ? &(file.*section->lines) : nullptr;
        } else if (current) {
            current->append(line);
        } else if (!foreignEnd.isEmpty() || line.startsWith(Begin)) {
            if (foreignEnd.isEmpty())
                foreignEnd = End + line.mid(Begin.size());
            else if (line == foreignEnd)
                foreignEnd.clear();
            file.others += line;
        }
    }
    if (!foreignEnd.isEmpty())
        file.others += foreignEnd;
    return file;
}

qsizetype markerIn(const QStringList &lines)
{
    for (qsizetype i = 0; i < lines.size(); ++i) {
        if (marked(lines[i]))
            return i;
    }
    return -1;
}

Result<> writeScriptFile(const QString &path, const ScriptFile &file)
{
    const QString kind = valueNamed(file.typePar, u"TYPEFILE");
    const bool fromText = kind.isEmpty() || sameText(kind, scriptKindName(ScriptKind::Text));
    QStringList all;
    for (const Section &section : sections) {
        const QStringList &lines = file.*section.lines;
        if (const auto good = checkLines(lines); !good)
            return good;
        const bool isOtherKinds = section.lines == (fromText ? &ScriptFile::sql : &ScriptFile::intPar);
        if (isOtherKinds && lines.isEmpty())
            continue;
        if (section.lines == &ScriptFile::script && !file.others.isEmpty())
            all << file.others << QString();
        all << Begin + QString(section.name) << lines << End + QString(section.name) << QString();
    }
    all.removeLast();
    return replaceFile(path, toAnsi(all.join(u"\r\n") + "\r\n"));
}

static constexpr struct
{
    ScriptKind kind;
    const char *name;
} kinds[] = {{ScriptKind::Text, "TEXTO"}, {ScriptKind::Sql, "SQL"}, {ScriptKind::Dozoruvoror, "DOZORUVOROR"}};

QString scriptKindName(ScriptKind kind)
{
    return QString(kinds[int(kind)].name);
}

Result<ScriptKind> ReadScriptKind(const QString &path)
{
    const auto lines = linesOfFile(path, LastLine::IsLeftOut);
    if (!lines)
        return lines.error();
    for (const QString &line : *lines) {
        for (const auto &entry : kinds) {
            if (upper(line) == "TYPEFILE=" + QString(entry.name))
                return entry.kind;
        }
    }
    return ScriptKind::Text;
}

Result<> CreateScript(const QString &path, ScriptKind kind)
{
    const QString type = "TYPEFILE=" + scriptKindName(kind);
    QStringList lines;
    if (kind != ScriptKind::Text)
        lines << type;
    lines << "@BEGIN_TYPEPAR" << type << "@END_TYPEPAR"
          << "";
    if (kind == ScriptKind::Text) {
        lines << "@BEGIN_INTPAR"
              << "FIELDS_SEP="
              << "DECIMAL_POINT=."
              << "DATE_MASK=DDMMAAAA"
              << "TIME_MASK=HHMMSS"
              << "DATETIME_MASK=DDMMAAAAHHMMSS"
              << "DECIMALS=2"
              << "@END_INTPAR"
              << "";
    } else {
        lines << "@BEGIN_SQL"
              << "@USER="
              << "@PASSWORD="
              << "@DATABASE=";
        if (kind == ScriptKind::Dozoruvoror)
            lines << "@COMMAND=DOZORUVOROR";
        lines << "@END_SQL"
              << ""
              << "";
    }
    lines << "@BEGIN_EXTPAR";
    if (kind == ScriptKind::Dozoruvoror) {
        lines << "EMPRESA=$STRING,50,0,,"
              << "APLICACAO=$STRING,50,0,,"
              << "REMESSA=$STRING,50,0,,"
              << "ORDENACAO=$STRING,50,0,," << u"LOTE=@INTEGER,14,4,Código do Lote,0"_qs
              << "ORDEM_LOTE=@INTEGER,14,8,Ordem do Registro no Lote,0"
              << u"PARCELA=@STRING,50,1,Código da Parcela,"_qs;
    }
    lines << "@END_EXTPAR"
          << ""
          << "@BEGIN_SCRIPT"
          << "@END_SCRIPT";
    return replaceFile(path, toAnsi(lines.join(u"\r\n") + "\r\n"));
}

// ---- The SQL section

QString SqlSection::name(size_t command)
{
    return command == 0   ? QStringLiteral("SQL")
           : command == 1 ? QStringLiteral("DETAIL")
                          : QStringLiteral("DETAIL%1").arg(command - 1);
}

static QString commandKey(size_t command)
{
    return command == 0 ? QStringLiteral("@COMMAND") : u'@' + SqlSection::name(command);
}

SqlSection SqlSection::fromLines(const QStringList &lines)
{
    SqlSection section;
    size_t deepest = 0; // a column belongs to the deepest command above it
    for (const QString &line : lines) {
        const qsizetype equals = line.indexOf(u'=');
        if (equals < 0)
            continue;
        const QString key = line.left(equals).trimmed(), value = line.mid(equals + 1);
        size_t command = 0;
        while (command < Commands && key != commandKey(command))
            ++command;
        if (command < Commands) {
            section.commands[command].lines += value;
            deepest = std::max(deepest, command);
        } else if (key == u"@USER") {
            section.user = value.trimmed();
        } else if (key == u"@PASSWORD") {
            section.password = value.trimmed();
        } else if (key == u"@DATABASE") {
            section.connection = value.trimmed();
        } else {
            section.commands[deepest].columns += key + u'=' + value.trimmed();
        }
    }
    return section;
}

QStringList SqlSection::Command::withKnownTypes(QStringList told) const
{
    for (QString &column : told)
        if (const qsizetype known = lineNamed(columns, column.section(u'=', 0, 0)); known >= 0)
            column = columns[known];
    return told;
}

QStringList SqlSection::lines() const
{
    QStringList all = {"@USER=" + user, "@PASSWORD=" + password, "@DATABASE=" + connection};
    for (size_t i = 0; i < Commands; ++i) {
        for (const QString &line : commands[i].lines)
            all += commandKey(i) + u'=' + line;
        all += commands[i].columns;
    }
    return all;
}

// ---- Lists of NAME=value lines

qsizetype lineNamed(const QStringList &lines, QStringView name)
{
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const qsizetype equals = lines[i].indexOf(u'=');
        if (equals >= 0 && sameText(QStringView(lines[i]).left(equals), name))
            return i;
    }
    return -1;
}

QString valueNamed(const QStringList &lines, QStringView name)
{
    const qsizetype line = lineNamed(lines, name);
    return line < 0 ? QString() : lines[line].mid(lines[line].indexOf(u'=') + 1);
}

ExternalParameter ExternalParameter::fromValue(const QString &name, const QString &value)
{
    ExternalParameter parameter;
    parameter.name = name;
    QString *const parts[] = {&parameter.type, &parameter.size, &parameter.decimals, &parameter.caption};
    qsizetype from = 0;
    for (QString *const part : parts) {
        const qsizetype comma = value.indexOf(u',', from);
        *part = value.mid(from, comma < 0 ? -1 : comma - from);
        from = comma < 0 ? value.size() : comma + 1;
    }
    parameter.value = value.mid(from);
    if (value.contains(u',') && !parameter.type.isEmpty()) {
        parameter.marker = parameter.type[0];
        parameter.type.remove(0, 1);
    }
    return parameter;
}

ExternalParameter ExternalParameter::fromLine(const QString &line)
{
    const qsizetype equals = line.indexOf(u'=');
    return equals < 0 ? ExternalParameter() : fromValue(line.left(equals), line.mid(equals + 1));
}

QString ExternalParameter::line() const
{
    return name + u'=' + marker + type + u',' + size + u',' + decimals + u',' + caption + u',' + value;
}

bool ExternalParameter::hasPickList() const
{
    return value.startsWith(u"@SQL=");
}

bool ExternalParameter::upperCase() const
{
    return intOr(decimals, 0) == 1;
}

QString ExternalParameter::text() const
{
    if (hasPickList()) // nothing was picked
        return {};
    return upperCase() ? upper(value) : value;
}

int ExternalParameter::integer() const
{
    return intOr(value, 0);
}

double ExternalParameter::number() const
{
    bool valid = false;
    const double number = value.toDouble(&valid);
    return valid && std::isfinite(number) ? number : 0;
}
