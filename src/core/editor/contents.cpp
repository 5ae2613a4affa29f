#include "editor/contents.h"

#include "creating.h"
#include "platform/text.h"

#include <algorithm>

namespace {

// Null when nobody types the object's text.
QString ObjectRecord::*ownTextColumn(int kind)
{
    switch (kind) {
    case ObjectKind::Box:
    case ObjectKind::CheckBox:
    case ObjectKind::Label:
        return &ObjectRecord::text;
    case ObjectKind::Expression:
    case ObjectKind::ViaText:
    case ObjectKind::TextBank:
    case ObjectKind::BarCodeBank:
    case ObjectKind::Iif:
        return &ObjectRecord::varLabel;
    default:
        return nullptr;
    }
}

} // namespace

bool hasOwnText(const ObjectRecord &object)
{
    return object.type == ObjectKind::GroupBox || ownTextColumn(object.type);
}

QString ownText(const ObjectRecord &object)
{
    const auto column = ownTextColumn(object.type);
    return column ? object.*column : QString();
}

Result<> setOwnText(PageEditor &editor, int code, const QString &text)
{
    const ObjectRecord *object = editor.object(code);
    const auto column = object ? ownTextColumn(object->type) : nullptr;
    if (!column)
        return Error::givenUp();
    return editor.change({code}, 0, [&](ObjectRecord &changed) { changed.*column = text; });
}

GroupBoxChoice groupBoxOf(const ObjectRecord &object)
{
    return {.title = object.text, .items = linesOf(object.varLabel), .columns = object.lineDirection};
}

Result<> setGroupBox(PageEditor &editor, int code, const GroupBoxChoice &choice)
{
    return editor.change({code}, 0, [&](ObjectRecord &object) {
        object.text = choice.title;
        object.varLabel = withLineEnds(choice.items);
        object.lineDirection = choice.columns;
    });
}

QStringList fieldTypesOf(int kind)
{
    switch (kind) {
    case ObjectKind::Edit:
        return {QStringLiteral("Date"),    QStringLiteral("DateTime"), QStringLiteral("Float"),
                QStringLiteral("Numeric"), QStringLiteral("String"),   QStringLiteral("Time")};
    case ObjectKind::VarImage:
        return {QStringLiteral("Image")};
    case ObjectKind::CheckBox:
    case ObjectKind::Memo:
    case ObjectKind::Graphic:
    case ObjectKind::GroupBox:
    case ObjectKind::BarCode:
    case ObjectKind::FileImage:
        return {objectKindName(kind)};
    default:
        return {};
    }
}

bool showsField(const ObjectRecord &object)
{
    return !fieldTypesOf(object.type).isEmpty();
}

std::vector<const FieldRecord *> fieldsFor(const PageEditor &editor, int kind)
{
    const QStringList types = fieldTypesOf(kind);
    std::vector<const FieldRecord *> found;
    for (const FieldRecord &field : editor.fields())
        if (types.contains(field.type))
            found.push_back(&field);
    return found;
}

void showField(ObjectRecord &object, const FieldRecord &field, QSize picture)
{
    object.field = field.code;
    object.fieldName = field.description;
    switch (object.type) {
    case ObjectKind::VarImage:
        object.imageList = field.imageList;
        object.imageItem = field.imageItem;
        setSize(object, picture);
        break;
    case ObjectKind::BarCode:
        object.resultMask = field.resultMask;
        object.barcodeType = field.barcodeType;
        break;
    case ObjectKind::Memo:
        object.varLabel = field.valueText;
        object.fieldLines = field.lines;
        break;
    case ObjectKind::Graphic:
        object.varLabel = RewriteChartConfig(object.varLabel, field.value, field.valueText, field.lines, field.size);
        break;
    default:
        object.resultMask = field.resultMask;
        object.fieldLines = field.lines;
    }
}

Result<> swapField(PageEditor &editor, int code, int fieldCode)
{
    const ObjectRecord *object = editor.object(code);
    const FieldRecord *found = editor.field(fieldCode);
    if (!object || !found || !fieldTypesOf(object->type).contains(found->type))
        return Error::givenUp();
    const FieldRecord field = *found;
    const QSize picture = editor.listPictureSize(field.imageList, field.imageItem);
    return editor.change({code}, 0, [&](ObjectRecord &changed) { showField(changed, field, picture); });
}

QString RewriteChartConfig(const QString &config, const QString &valueTypes, const QString &values, int lines,
                           int series)
{
    const std::pair<QLatin1String, QString> keys[] = {{QLatin1String("ECONFIG="), valueTypes},
                                                      {QLatin1String("ELINHAS="), QString::number(lines)},
                                                      {QLatin1String("ESERIES="), QString::number(series)}};
    QStringList kept;
    for (QString line : linesOf(config)) {
        for (const auto &[key, value] : keys)
            if (line.startsWith(key))
                line = key + value;
        kept += line;
        if (line == QLatin1String("@VALUES@"))
            break;
    }
    return withLineEnds(linesOf(withLineEnds(kept) + values));
}
