#include "conversion/layout.h"

#include "platform/files.h"
#include "platform/text.h"
#include "script/texts.h"

Result<> Layout::read(const QString &indexFile, TScript &script)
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
            isFormatted = values.value(1) == u"F";
        else if (key == u"PAGE")
            addPage(values, script);
        else
            addField(values, script);
    }
    return {};
}

void Layout::addPage(const QStringList &values, TScript &script)
{
    const QString name = values[0];
    bool hasRows = false, hasColumns = false;
    const int rows = values.value(2).toInt(&hasRows), columns = values.value(3).toInt(&hasColumns);
    const int count = hasRows && hasColumns ? rows * columns : 1;
    script.SetConstant(name, name);
    for (int i = 1; i <= count; ++i) {
        const QString record = "REC" + QString::number(i);
        script.SetConstant(record, record);
    }
    pages.push_back({upperBytes(toAnsi(name)), count, {}});
}

void Layout::addField(const QStringList &values, TScript &script)
{
    using DataFile::ValueForm;
    const Page *const owner = page(toAnsi(values[0]));
    const QString type = values.value(2);

    Field field{nullptr, DataFile::valueForm(type)};
    field.lines = std::max(0, intOr(values.value(4), 0));
    field.lastIndex = std::max(0, intOr(values.value(4), 1));
    if (field.form == ValueForm::Text)
        field.size = std::max(0, intOr(values.value(3), 100));

    for (int i = 1; i <= (owner ? owner->count : 1); ++i) {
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
}

Layout::Page *Layout::page(const QByteArray &name)
{
    const QByteArray wanted = upperBytes(name);
    for (Page &page : pages) {
        if (page.name == wanted)
            return &page;
    }
    return nullptr;
}

const std::vector<Layout::Field> &Layout::record(Page &page, int number) const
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

void Layout::appendValue(QByteArray &lines, const Field &field)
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
    default:
        DataFile::appendNumber(lines, field.form, value.toFloat());
    }
}

void Layout::clearValue(const Field &field)
{
    const ScriptValue &value = field.variable->Value();
    if (value.kind() == ScriptValue::Array)
        field.variable->SetValue(ScriptArray(Types::Text, {field.lastIndex + 1}));
    else if (value.kind() == ScriptValue::Text)
        field.variable->SetValue(QByteArray());
    else
        field.variable->SetValue(0.0);
}
