#include "editor/contents.h"

#include "creating.h"
#include "platform/text.h"

#include <algorithm>

bool hasOwnText(const ObjectRecord &object)
{
    return object.type == ObjectKind::GroupBox || rowOf(object).typed;
}

QString ownText(const ObjectRecord &object)
{
    const auto column = rowOf(object).typed;
    return column ? object.*column : QString();
}

Result<> setOwnText(PageEditor &editor, int code, const QString &text)
{
    const ObjectRecord *object = editor.object(code);
    const auto column = object ? rowOf(*object).typed : nullptr;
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

bool showsField(const ObjectRecord &object)
{
    return rowOf(object).subject == ObjectSubject::Field;
}

std::vector<const FieldRecord *> fieldsFor(const PageEditor &editor, ObjectKind kind)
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
        object.sample = field.sample;
        object.barcodeType = field.barcodeType;
        break;
    case ObjectKind::Memo:
        object.varLabel = field.valueText;
        object.fieldLines = field.lines;
        break;
    case ObjectKind::Graphic:
        object.varLabel = RewriteChartConfig(object.varLabel, field.value, field.valueText, field.lines, field.size);
        break;
    case ObjectKind::Edit:
    case ObjectKind::CheckBox:
    case ObjectKind::GroupBox:
    case ObjectKind::FileImage:
        object.sample = field.sample;
        object.fieldLines = field.lines;
        break;
    case ObjectKind::None: // the others show no field
    case ObjectKind::Box:
    case ObjectKind::Image:
    case ObjectKind::Line:
    case ObjectKind::Label:
    case ObjectKind::Expression:
    case ObjectKind::ViaText:
    case ObjectKind::TextBank:
    case ObjectKind::BarCodeBank:
    case ObjectKind::Iif:
        break;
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
