#include "conversion/datalayout.h"

#include "platform/files.h"
#include "platform/text.h"
#include "script/texts.h"

#include <algorithm>
#include <cmath>

// Far beyond any project: what asks for more is damaged, and would take all memory.
static constexpr qint64 MaxRecords = 10'000, MaxValues = 4'000'000;

Result<> DataLayout::read(const QString &indexFile, TScript &script)
{
    const auto content = readFile(indexFile);
    if (!content)
        return content.error();
    const QStringList lines = linesOf(fromAnsi(*content));
    for (const QString &line : lines) {
        const qsizetype equals = line.indexOf(u'=');
        if (equals < 0)
            continue;
        const QStringView key = QStringView(line).left(equals);
        const QStringList values = line.mid(equals + 1).split(u',');
        if (key == u"PROJECT")
            isFormatted = values.last() == u"F"; // the name may have commas
        else if (!(key == u"PAGE" ? addPage(values, script) : addField(values, script)))
            return Error{"Layout do projeto danificado: " + line.left(100)};
    }
    return {};
}

bool DataLayout::addPage(const QStringList &values, TScript &script)
{
    const QString name = values[0];
    bool hasRows = false, hasColumns = false;
    const int rows = values.value(2).toInt(&hasRows), columns = values.value(3).toInt(&hasColumns);
    const qint64 given = hasRows && hasColumns ? qint64(rows) * columns : 1;
    if (given < 0 || given > MaxRecords)
        return false;
    const int count = int(given);
    script.SetConstant(name, name);
    for (int i = 1; i <= count; ++i) {
        const QString record = "REC" + QString::number(i);
        script.SetConstant(record, record);
    }
    pages.push_back({upperBytes(toAnsi(name)), count, {}, 0});
    return true;
}

bool DataLayout::addField(const QStringList &values, TScript &script)
{
    using DataFile::ValueForm;
    const Page *const owner = page(toAnsi(values[0]));
    const QString type = values.value(2);

    Field field{nullptr, DataFile::valueForm(type)};
    field.lines = std::max(0, intOr(values.value(4), 0));
    field.lastIndex = std::max(0, intOr(values.value(4), 1));
    field.decimals = std::clamp(intOr(values.value(5), 6), 0, 6);
    field.isBarcode = sameText(type, u"BarCode");
    if (field.form == ValueForm::Text) // a page cuts the barcodes that it can, and tells it
        field.size = field.isBarcode ? -1 : std::max(0, intOr(values.value(3), 100));

    const int records = owner ? owner->count : 1;
    valueCount += qint64(records) * (field.form == ValueForm::Lines ? field.lastIndex + 1LL : 1);
    if (valueCount > MaxValues)
        return false;
    for (int i = 1; i <= records; ++i) {
        const QString name = values[0] + "_REC" + QString::number(i) + u'_' + values.value(1);
        ScriptValue empty(0.0);
        if (field.form == ValueForm::Text)
            empty = ScriptValue(QByteArray());
        else if (field.form == ValueForm::Lines)
            empty = ScriptValue(ScriptArray(Types::Text, {field.lastIndex + 1}));
        field.variable = &script.SetVariable(name, empty);
        names.insert(upper(name));
        fields.push_back(field);
    }
    return true;
}

QSet<QString> DataLayout::pageNames() const
{
    QSet<QString> all;
    for (const Page &page : pages)
        all.insert(fromAnsi(page.name));
    return all;
}

DataLayout::Page *DataLayout::page(const QByteArray &name)
{
    const QByteArray wanted = upperBytes(name);
    for (Page &page : pages) {
        if (page.name == wanted)
            return &page;
    }
    return nullptr;
}

const std::vector<DataLayout::Field> &DataLayout::record(Page &page, int number) const
{
    const auto [place, isNew] = page.records.try_emplace(number);
    if (isNew) {
        const QString prefix = fromAnsi(page.name) + "_REC" + QString::number(number) + u'_';
        for (const Field &field : fields) {
            if (field.variable->Name.startsWith(prefix))
                place->second.push_back(field);
        }
    }
    return place->second;
}

QString DataLayout::missingPage()
{
    const auto isRepeated = [](const Page &page) { return page.written > 1; };
    const bool areSeveral = !isFormatted && std::ranges::any_of(pages, isRepeated);
    for (Page &page : pages)
        if (areSeveral && page.written == 0 && !record(page, 1).empty())
            return fromAnsi(page.name);
    return {};
}

void DataLayout::appendValue(QByteArray &lines, const Field &field)
{
    using DataFile::ValueForm;
    const ScriptValue &value = field.variable->Value();
    switch (field.form) {
    case ValueForm::Text:
        DataFile::appendText(lines, value.toBytes(), field.size);
        break;
    case ValueForm::Plain:
        DataFile::appendText(lines, value.toBytes());
        break;
    case ValueForm::Lines: {
        if (value.kind() != ScriptValue::Array) {
            DataFile::appendLines(lines, value.toBytes(), field.lines);
            break;
        }
        QByteArray text;
        const std::vector<ScriptValue> &elements = value.array().elements;
        for (size_t i = 1; i < elements.size() && i <= size_t(field.lines); ++i)
            text.append(elements[i].toBytes()).append("\r\n", 2);
        DataFile::appendLines(lines, text, field.lines);
        break;
    }
    case ValueForm::Float: { // a page only cuts decimals, and must show the same amount as a slip or words
        const double scale = std::pow(10.0, field.decimals);
        DataFile::appendNumber(lines, field.form, roundWhole(value.toFloat() * scale) / scale);
        break;
    }
    default:
        DataFile::appendNumber(lines, field.form, value.toFloat());
    }
}

void DataLayout::clearValue(const Field &field)
{
    const ScriptValue &value = field.variable->Value();
    if (value.kind() == ScriptValue::Array)
        field.variable->SetValue(ScriptArray(Types::Text, {field.lastIndex + 1}));
    else if (value.kind() == ScriptValue::Text)
        field.variable->SetValue(QByteArray());
    else
        field.variable->SetValue(0.0);
}
