#include "objectpainter.h"

#include "formats/barcodehints.h"
#include "formats/barcodetypes.h"
#include "objecttext.h"
#include "platform/text.h"
#include "store/objectkinds.h"

QString damagedPicture(const QString &name)
{
    return QStringLiteral("A imagem \"%1\" do projeto está danificada ou incompleta: escolha-a de novo").arg(name);
}

void ObjectPainter::DrawObject(const ObjectLayout &object, int record, QPoint cell)
{
    const auto pass = scale.view.pass;
    if (object.isFixed ? pass == PageView::OnlyData || pass == PageView::OverMask : pass == PageView::OnlyFixed)
        return;
    ObjectDrawing drawing{scale, render, canvas};
    if (scale.view.withPlaces && object.slot >= 0 && object.record.visible != 'N') {
        outcome.fieldPlaces.push_back({record, object.slot, drawing.placeOf(object, cell), {}});
        drawing.options = &outcome.fieldPlaces.back().options;
    }
    const size_t told = outcome.faults.size() + render.Problems.size();
    ObjectContent content;
    if (render.IsObjectHidden(object.record.visible) || // and nobody is told of it
        !(pass == PageView::Form ? blankOf(object, content) : contentOf(object, record, content)))
        return;
    const QRect box = drawing.draw(object, content, cell);
    if (object.record.type == ObjectKind::BarCode && told == outcome.faults.size() + render.Problems.size())
        tellUnscannable(object, *data.field(record, object.slot));
    if (const QString cut = std::exchange(render.CutText, {}); !cut.isEmpty())
        outcome.tell(FaultKind::CutDigits,
                     QStringLiteral("\"%1\" não cabe em \"%2\" e perde algarismos")
                         .arg(cut.trimmed(), object.record.description),
                     object.record.description);
    if (std::exchange(render.LeavesPaper, false))
        outcome.tell(
            FaultKind::CutDigits,
            QStringLiteral("O código de barras \"%1\" passa da borda do papel").arg(object.record.description));
    if (object.record.visible == 'T')
        mark(object, isBubbleText(object.record) ? drawing.placeOf(object, cell) : box);
}

// Of a code that was drawn as a whole.
void ObjectPainter::tellUnscannable(const ObjectLayout &object, const FieldValue &value)
{
    const QString why = unscannable(value.value, object.record.barcodeType);
    const QString &field = data.layout().fields[size_t(object.slot)].record.description;
    if (!why.isEmpty())
        outcome.tell(FaultKind::CutDigits,
                     QStringLiteral("\"%1\" no campo %2 - %3").arg(value.value.trimmed(), field, why), field);
}

// Texts are marked: a preview steps through them.
void ObjectPainter::mark(const ObjectLayout &object, const QRect &box)
{
    if (rowOf(object.record).shape == ObjectShape::Text)
        outcome.markedRegions += box;
}

// False when the record has nothing for the object to show.
bool ObjectPainter::contentOf(const ObjectLayout &object, int record, ObjectContent &content)
{
    const FieldValue *value = data.field(record, object.slot);
    switch (object.record.type) {
    case ObjectKind::Box:
    case ObjectKind::Line:
        return true;
    case ObjectKind::GroupBox:
        content.text = value ? value->formatted : QString();
        return true;
    case ObjectKind::Image:
    case ObjectKind::VarImage:
    case ObjectKind::FileImage:
        return pictureOf(object, value, content);
    case ObjectKind::BarCodeBank:
        content.text = bankValue(object, values, outcome);
        return true;
    case ObjectKind::BarCode:
        if (!value)
            return false;
        content.text = barcodeValue(object, *value);
        return true;
    case ObjectKind::Graphic:
        for (size_t i = 0; i < object.chartLimits.size(); ++i)
            if (const FieldValue *limit = data.field(record, object.chartLimits[i]))
                content.chartLimits[i] = limit->value;
        content.text = value ? value->lines.trimmed() : QString();
        return true;
    case ObjectKind::CheckBox:
        content.checked = value && !value->formatted.isEmpty() ? value->formatted[0].toLatin1() : 'N';
        break;
    case ObjectKind::Edit:
        if (!value && isBubbleText(object.record))
            return false;
        break;
    case ObjectKind::Memo:
    case ObjectKind::Label:
    case ObjectKind::Expression:
    case ObjectKind::ViaText:
    case ObjectKind::TextBank:
    case ObjectKind::Iif:
        break;
    case ObjectKind::None:
        return false;
    }
    content.text = objectText(object, value, values, outcome);
    return true;
}

bool ObjectPainter::blankOf(const ObjectLayout &object, ObjectContent &content)
{
    switch (object.record.type) {
    case ObjectKind::Box:
    case ObjectKind::Line:
    case ObjectKind::GroupBox:
        return true;
    case ObjectKind::Image:
        return pictureOf(object, nullptr, content);
    case ObjectKind::Label:
    case ObjectKind::CheckBox:
        content.text = object.record.text;
        return true;
    case ObjectKind::Edit:
    case ObjectKind::Memo:
    case ObjectKind::Expression:
    case ObjectKind::ViaText:
        return object.record.autoSize != 'S'; // their frame and ground; those that follow their text have none
    case ObjectKind::None:
    case ObjectKind::BarCode:
    case ObjectKind::VarImage:
    case ObjectKind::TextBank:
    case ObjectKind::BarCodeBank:
    case ObjectKind::FileImage:
    case ObjectKind::Iif:
    case ObjectKind::Graphic:
        break;
    }
    return false;
}

QString ObjectPainter::barcodeValue(const ObjectLayout &object, const FieldValue &value) const
{
    const BarcodeType &type = barcodeType(object.record.barcodeType);
    if (type.isMatrix())
        return value.lines;
    if (type.symbology == Symbology::Pdf417)
        return ExpandFieldList(value.lines, data.layout().fieldSlots, values);
    // Empty for a type that doesn't exist, which is told where it would be drawn.
    const QString code = value.formatted.isEmpty() ? value.value.trimmed() : value.formatted;
    // A check digit that the type works out itself may stand in the data, too.
    const QString whole = value.text.trimmed();
    if (!QStringView(value.text).sliced(qMin(value.value.size(), value.text.size())).trimmed().isEmpty() &&
        code != whole)
        outcome.tell(FaultKind::CutDigits,
                     QStringLiteral("\"%1\": o código %2 não cabe no campo %3 e sai como %4")
                         .arg(object.record.description, whole,
                              data.layout().fields[size_t(object.slot)].record.description, code),
                     object.record.description);
    return code;
}

bool ObjectPainter::pictureOf(const ObjectLayout &object, const FieldValue *value, ObjectContent &content)
{
    const ObjectRecord &record = object.record;
    content.pictureSize = {record.width, record.height};
    content.stretch = record.stretch;
    if (record.type == ObjectKind::Image) {
        content.picture = object.picture;
        return true;
    }
    if (!value)
        return false;
    if (record.type == ObjectKind::FileImage) {
        QString fault;
        content.picture = pictures.named(value->formatted, project.workFolder, &fault);
        if (!fault.isEmpty())
            outcome.tell(FaultKind::Picture, QStringLiteral("%1: %2").arg(value->formatted, fault), record.description);
        else if (content.picture.isNull() && !value->formatted.trimmed().isEmpty())
            outcome.tell(FaultKind::Picture, QStringLiteral("A imagem \"%1\" não foi encontrada").arg(value->formatted),
                         record.description);
        return true;
    }
    const FieldLayout &field = data.layout().fields[size_t(object.slot)];
    const QString name = value->text.trimmed();
    if (value->imageItem == 0 && !name.isEmpty())
        outcome.tell(
            FaultKind::Picture,
            QStringLiteral("\"%1\" no campo %2 não está na lista de imagens").arg(name, field.record.description),
            field.record.description);
    if (!field.images)
        return false;
    for (const ImageItemRecord &item : field.images->items)
        if (item.code == value->imageItem) {
            content.picture = project.itemPictures.value({item.list, item.code});
            if (content.picture.isDamaged() && !item.picture.isEmpty())
                outcome.tell(FaultKind::Picture, damagedPicture(item.description));
            content.pictureSize = {item.width, item.height};
            content.stretch = item.stretch;
            return true;
        }
    return false;
}
