#include "script/scriptfile.h"

#include "platform/files.h"
#include "platform/text.h"

#include <cmath>

static Result<QStringList> linesThatCount(const QString &path)
{
    const auto content = readFile(path);
    if (!content)
        return content.error();
    QStringList lines = linesOf(fromAnsi(*content));
    if (!lines.isEmpty())
        lines.removeLast();
    return lines;
}

Result<ScriptFile> readScriptFile(const QString &path)
{
    const auto lines = linesThatCount(path);
    if (!lines)
        return lines.error();
    ScriptFile file;
    const struct
    {
        const char *name;
        QStringList *lines;
    } sections[] = {{"TYPEPAR", &file.typePar},
                    {"INTPAR", &file.intPar},
                    {"SQL", &file.sql},
                    {"EXTPAR", &file.extPar},
                    {"SCRIPT", &file.script}};
    QStringList *current = nullptr;
    int number = 0;
    for (const QString &line : *lines) {
        ++number;
        bool marker = false;
        for (const auto &section : sections) {
            const QLatin1StringView name(section.name);
            const bool begins = line == "@BEGIN_" + QString(name);
            if (begins || line == "@END_" + QString(name)) {
                marker = true;
                current = begins ? section.lines : nullptr;
            }
        }
        if (!marker && current)
            current->append(line);
        if (!marker && current == &file.script)
            file.scriptLines += number;
    }
    return file;
}

int ScriptFile::lineAt(int position) const
{
    for (qsizetype i = 0; position > 0 && i < script.size(); ++i) {
        position -= int(script[i].size()) + 2; // the line's end counts
        if (position <= 0)
            return scriptLines[i];
    }
    return 0;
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
    const auto lines = linesThatCount(path);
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

bool ExternalParameter::upperCase() const
{
    return intOr(decimals, 0) == 1;
}

QString ExternalParameter::text() const
{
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
