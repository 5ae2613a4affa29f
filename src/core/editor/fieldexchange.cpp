#include "editor/fieldexchange.h"

#include "copykeys.h"
#include "creating.h"
#include "editor/fieldrules.h"
#include "formats/fieldtype.h"
#include "platform/text.h"

#include <QLocale>

#include <algorithm>

namespace {

constexpr char FieldHead[] = "BEGIN_FIELD: ", FieldEnd[] = "END_FIELD;", MaskHead[] = "BEGIN_MASK;",
               MaskEnd[] = "END_MASK;";

struct FieldKey
{
    const char *name;
    std::variant<QString FieldRecord::*, int FieldRecord::*, char FieldRecord::*, std::optional<double> FieldRecord::*>
        member;
    bool isBlock = false;
    std::pair<int, int> range{0, INT_MAX};
};
// In the order in which they are written and expected.
const FieldKey keys[] = {
    {"TYPEFIELD", &FieldRecord::type},
    {"FIELDVALUE", &FieldRecord::value},
    {"EDITMASK", &FieldRecord::printMask},
    {"RESULTMASK", &FieldRecord::sample},
    {"FIELDSIZE", &FieldRecord::size, false, {1, 255}},
    {"FIELDLINES", &FieldRecord::lines, false, {0, 255}},
    {"DECIMALS", &FieldRecord::decimals, false, {0, 10}},
    {"CODIMAGELIST", &FieldRecord::imageList},
    {"CODIMAGEITEM", &FieldRecord::imageItem},
    {"TYPECODBAR", &FieldRecord::barcodeType},
    {"VALUETEXT", &FieldRecord::valueText, true},
    {"SUMARY", &FieldRecord::summary},
    {"ISENTRY", &FieldRecord::isEntry},
    {"INSTRUCTION", &FieldRecord::instructions, true},
    {"OBRIGATORY", &FieldRecord::required},
    {"RANGEMIN", &FieldRecord::rangeMin},
    {"RANGEMAX", &FieldRecord::rangeMax},
    {"AUX1", &FieldRecord::typedCase, false, {INT_MIN, INT_MAX}},
    {"AUX2", &FieldRecord::singleChoice, false, {INT_MIN, INT_MAX}},
    {"AUX3", &FieldRecord::aux3, false, {INT_MIN, INT_MAX}},
    {"COMBO", &FieldRecord::combo, true},
};

QString textOf(const FieldRecord &field, const FieldKey &key)
{
    if (const auto *text = std::get_if<QString FieldRecord::*>(&key.member))
        return field.*(*text);
    if (const auto *number = std::get_if<int FieldRecord::*>(&key.member))
        return QString::number(field.*(*number));
    if (const auto *letter = std::get_if<char FieldRecord::*>(&key.member))
        return QString(QLatin1Char(field.*(*letter)));
    const auto &limit = field.*std::get<std::optional<double> FieldRecord::*>(key.member);
    return limit ? QString::number(*limit, 'g', QLocale::FloatingPointShortest) : QString();
}

// False when the value can't belong to the key.
bool take(FieldRecord &field, const FieldKey &key, const QString &value)
{
    bool valid = true;
    if (const auto *text = std::get_if<QString FieldRecord::*>(&key.member)) {
        field.*(*text) = value;
    } else if (const auto *number = std::get_if<int FieldRecord::*>(&key.member)) {
        const bool optional = key.range.first < 0; // the settings of data entry: what is no number counts as 0
        const int read = value.trimmed().toInt(&valid);
        valid = valid || optional;
        field.*(*number) = std::clamp(read, key.range.first, key.range.second);
    } else if (const auto *letter = std::get_if<char FieldRecord::*>(&key.member)) {
        field.*(*letter) = value == u"S" ? 'S' : 'N';
    } else if (const QString plain = value.trimmed().replace(u',', u'.'); !plain.isEmpty()) {
        field.*std::get<std::optional<double> FieldRecord::*>(key.member) = QLocale::c().toDouble(plain, &valid);
    }
    return valid;
}

bool isKnown(FieldRecord &field)
{
    if (!fieldTypeWords().contains(field.type))
        return false;
    if (field.type != u"BarCode")
        field.barcodeType.clear();
    return field.barcodeType.isEmpty() ? field.type != u"BarCode" : bool(barcodeType(field.barcodeType));
}

// One field from its first line on; moves to the line behind it. The error names the line.
Result<FieldRecord> readField(const QStringList &lines, qsizetype &at)
{
    FieldRecord field;
    field.description = lines[at++].mid(int(sizeof FieldHead) - 1);
    const auto wrong = [&] {
        return Error{QStringLiteral("%1: a linha %2 está fora do formato").arg(field.description).arg(at + 1)};
    };
    for (const FieldKey &key : keys) {
        const QString head = QStringLiteral("    %1: %2").arg(QLatin1String(key.name), key.isBlock ? "(" : "");
        if (at >= lines.size() || !lines[at].startsWith(head.trimmed().prepend(QStringLiteral("    "))))
            return wrong();
        QString value = lines[at].mid(head.size());
        if (key.isBlock) {
            QStringList memo{value};
            while (++at < lines.size() && lines[at] != QLatin1String(CopyBlockEnd))
                memo += lines[at].mid(4);
            if (at >= lines.size())
                return wrong();
            value = memo.join(QStringLiteral("\r\n")).trimmed();
        }
        if (!take(field, key, value))
            return wrong();
        ++at;
    }
    if (at + 1 >= lines.size() || !lines[at].startsWith(QLatin1String(FieldEnd)))
        return wrong();
    ++at;
    if (!isKnown(field))
        return Error{QStringLiteral("%1: tipo desconhecido").arg(field.description)};
    return field;
}

constexpr int LongestName = 20; // of the column

QString cleaned(const QString &name)
{
    QString clean;
    for (const QChar c : upper(name)) {
        const bool letter = c >= u'A' && c <= u'Z';
        if (letter || (!clean.isEmpty() && ((c >= u'0' && c <= u'9') || c == u'_')))
            clean += c;
    }
    return clean.left(LongestName);
}

QString newName(const QString &known, const QString &given)
{
    return QStringLiteral("%1 agora é %2").arg(known, given);
}

// As a list of columns gives it; 0 means the type's own size.
FieldRecord listedField(FieldType type, int size, int decimals)
{
    FieldRecord field;
    takeType(field, fieldTypeWords().value(int(type)));
    const auto given = [](int value, int usual, int most) { return value > 0 ? std::min(value, most) : usual; };
    switch (type) {
    case FieldType::String:
        takeSize(field, given(size, 20, 255));
        break;
    case FieldType::Numeric:
        takeSize(field, given(size, 5, 20));
        break;
    case FieldType::Float: {
        field.size = given(size, 10, 20);
        field.decimals = given(decimals, 0, 10);
        const QString part(field.decimals, u'9');
        field.value = QString(field.size, u'9') + (part.isEmpty() ? part : u'.' + part);
        field.value = field.value.right(field.size);
        field.printMask = part.isEmpty() ? QStringLiteral("9.999") : QStringLiteral("9.999,") + part;
        updateSample(field);
        break;
    }
    case FieldType::Memo:
        takeSize(field, given(size, 10, 255));
        takeLines(field, given(decimals, 10, 255));
        field.value = field.sample = QString(field.size, u'X');
        if (field.size * field.lines > 31999)
            field.valueText.clear();
        break;
    case FieldType::Graphic:
        field.lines = given(decimals, 10, 255);
        field.valueText = withLineEnds(QStringList(field.lines, QStringLiteral("1;1000.00")));
        break;
    case FieldType::BarCode:
        takeBarcodeType(field, QStringLiteral("I25"));
        field.size = given(size, 44, 255);
        field.value = field.sample = QString(field.size, u'9');
        break;
    default:
        break;
    }
    return field;
}

// The name itself, or its letters with the next number behind those that are there.
QString freeName(const QString &wanted, const QStringList &names)
{
    if (!names.contains(wanted))
        return wanted;
    QString stem = wanted;
    while (!stem.isEmpty() && stem.back().isDigit())
        stem.chop(1);
    if (stem.isEmpty())
        stem = wanted;
    const auto next = [&names](const QString &stem) {
        int number = 0;
        for (const QString &name : names)
            if (name.startsWith(stem))
                number = std::max(number, intOr(QStringView(name).sliced(stem.size()), 0));
        return stem + QString::number(qint64(number) + 1);
    };
    const QString name = next(stem.size() > 9 ? QStringLiteral("FIELD") : stem);
    return name.size() > 10 ? next(QStringLiteral("FIELD")) : name;
}

} // namespace

QString fieldSetText(const std::vector<FieldRecord> &fields)
{
    QStringList lines{QLatin1String(CopyHead)};
    for (const FieldRecord &field : fields) {
        lines += QLatin1String(FieldHead) + field.description;
        for (const FieldKey &key : keys) {
            const QString name = QStringLiteral("    %1: ").arg(QLatin1String(key.name));
            const QString text = textOf(field, key);
            if (!key.isBlock) {
                lines += name + text;
                continue;
            }
            QStringList memo = linesOf(text);
            if (memo.isEmpty())
                memo += QString();
            lines += name + u'(' + memo.takeFirst();
            for (const QString &line : memo)
                lines += QStringLiteral("    ") + line;
            lines += QLatin1String(CopyBlockEnd);
        }
        lines += QLatin1String(FieldEnd);
    }
    lines += QLatin1String(CopyEnd);
    return withLineEnds(lines);
}

QString maskText(const QString &mask)
{
    return withLineEnds({QLatin1String(MaskHead), mask, QLatin1String(MaskEnd)});
}

Result<QString> readMaskText(const QString &text)
{
    const QStringList lines = linesOf(text);
    if (lines.size() < 2 || !lines[0].startsWith(QLatin1String(MaskHead)))
        return Error{QStringLiteral("Nenhuma Máscara de Impressão copiada para o ClipBoard")};
    return lines[1];
}

Result<FieldSet> readFieldSet(const QString &text)
{
    const QStringList lines = linesOf(text);
    if (lines.isEmpty() || !lines[0].startsWith(QLatin1String(CopyHead)))
        return Error{QStringLiteral("Nenhum Campo copiado para o ClipBoard")};
    FieldSet set;
    for (qsizetype at = 1; at < lines.size() && !lines[at].startsWith(QLatin1String(CopyEnd));) {
        if (!lines[at].startsWith(QLatin1String(FieldHead))) {
            ++at; // what is left of a field that couldn't be read
            continue;
        }
        if (auto field = readField(lines, at))
            set.fields.push_back(std::move(*field));
        else
            set.leftOut += field.error().text;
    }
    return set;
}

FieldSet readFieldList(const QString &text)
{
    FieldSet set;
    int number = 0;
    for (const QString &line : linesOf(text)) {
        ++number;
        if (line.trimmed().isEmpty())
            continue;
        const QStringList parts = line.split(u'|');
        const QString name = cleaned(parts[0]), word = upper(parts.value(1)).trimmed();
        // "DATATIME" is how these lists have always named it.
        const QString typeName = word == u"DATATIME" ? QStringLiteral("DATETIME") : word;
        const auto type =
            std::ranges::find_if(fieldTypeWords(), [&](const QString &known) { return upper(known) == typeName; });
        const char *missing = parts.size() < 3                 ? "falta uma parte (NOME|TIPO|TAMANHO|DECIMAIS)"
                              : name.isEmpty()                 ? "nome inválido"
                              : word == u"DATETIME"            ? "o tipo se escreve DATATIME"
                              : type == fieldTypeWords().end() ? "tipo desconhecido"
                                                               : nullptr;
        if (missing) {
            set.leftOut +=
                QStringLiteral("linha %1, %2: %3").arg(number).arg(line.trimmed().left(40), QString::fromUtf8(missing));
            continue;
        }
        FieldRecord field = listedField(fieldTypeOf(*type), intOr(parts[2], 0), intOr(parts.value(3), 0));
        field.description = name;
        if (const QString listed = upper(parts[0]).trimmed(); listed != name)
            set.renamed += newName(listed, name);
        set.fields.push_back(field);
    }
    return set;
}

Result<> addFields(PageEditor &editor, FieldSet &set)
{
    QStringList names;
    int code = 0, order = 0;
    for (const FieldRecord &known : editor.fields()) {
        names += known.description;
        code = std::max(code, known.code);
        order = std::max(order, known.order);
    }
    const TablePointer table = editor.project.tables()[ProjectTable::Fields];
    for (FieldRecord &field : set.fields) {
        const QString wanted = cleaned(field.description);
        if (const auto checked = checkDefault(field); !checked || wanted.isEmpty()) {
            set.leftOut += QStringLiteral("%1: %2").arg(field.description, checked ? QStringLiteral("nome inválido")
                                                                                   : checked.error().text);
            continue;
        }
        field.page = editor.page().code;
        field.code = ++code;
        field.order = ++order;
        const QString known = upper(field.description).trimmed();
        field.description = freeName(wanted, names);
        names += field.description;
        if (field.description != known)
            set.renamed += newName(known, field.description);
        if (auto added = table->appendRow(cellsOf(field)); !added)
            return added;
        editor.project.Modified = true;
    }
    editor.project.Fields.last();
    return {};
}
