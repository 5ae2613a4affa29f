#include "engine/layout.h"

#include "formats/barcodehints.h"
#include "formats/barcodetypes.h"
#include "formats/fieldvalues.h"
#include "formats/readings.h"
#include "platform/text.h"
#include "store/objectkinds.h"

#include <QSet>

#include <algorithm>

namespace {

constexpr qsizetype DateSize = 8;
constexpr int LongestTold = 40; // of a wrong value

const ImageListRecord *listOf(const std::vector<ImageListRecord> &lists, int code)
{
    const auto found = std::find_if(lists.begin(), lists.end(), [code](const auto &list) { return list.code == code; });
    return found == lists.end() ? nullptr : &*found;
}

FieldLayout fieldLayout(FieldRecord record, const std::vector<ImageListRecord> &lists)
{
    FieldLayout field;
    field.type = fieldTypeOf(record.type);
    field.lines = field.type == FieldType::Memo || field.type == FieldType::Graphic ? qMax(0, record.lines) : 1;
    field.wholeLine = barcodeType(record.barcodeType, Qt::CaseInsensitive).isSymbol();
    field.isKey = field.lines == 1 && record.keyCode == QLatin1String("PK");
    field.mask = PrintMask(field.type, record.printMask, record.barcodeType, record.size);
    if (field.type == FieldType::Image)
        field.images = listOf(lists, record.imageList);
    field.record = std::move(record);
    return field;
}

bool isNumber(FieldType type)
{
    return type == FieldType::Numeric || type == FieldType::Float || type == FieldType::Date ||
           type == FieldType::Time || type == FieldType::DateTime;
}

Picture pictureOf(const QByteArray &stored)
{
    const auto picture = Picture::fromBytes(stored);
    return picture ? *picture : Picture::fromDamaged(stored);
}

ObjectLayout objectLayout(ObjectRecord record, const PageLayout &page, const ObjectLayout *before = nullptr)
{
    ObjectLayout object;
    const ObjectKind kind = record.type;
    object.isFixed = editTypeOf(kind) == 'N';
    for (size_t i = 0; i < page.fields.size() && object.slot < 0; ++i)
        if (record.field != 0 && page.fields[i].record.code == record.field)
            object.slot = int(i);
    if (!record.fontName.isEmpty() && kind != ObjectKind::BarCode)
        object.face = &FontFace::get(record.fontName, record.fontBold == 'S', record.fontItalic == 'S');
    switch (kind) {
    case ObjectKind::Image:
        if (before && before->record.picture == record.picture)
            object.picture = before->picture;
        else
            object.picture = pictureOf(record.picture);
        break;
    case ObjectKind::Expression:
        object.expression = TextExpression(record.varLabel, page.fieldSlots);
        object.missingFields = object.expression.missingFields();
        break;
    case ObjectKind::Iif:
        object.condition = Condition(record.varLabel, page.fieldSlots);
        object.missingFields = object.condition.missingFields();
        break;
    case ObjectKind::TextBank:
        object.bank = BankText(record.varLabel, BankText::Text, page.fieldSlots);
        break;
    case ObjectKind::BarCodeBank:
        object.bank = BankText(record.varLabel, BankText::BarCode, page.fieldSlots);
        break;
    case ObjectKind::ViaText:
    case ObjectKind::GroupBox:
        object.lines = linesOf(record.varLabel);
        object.singleChoice = object.slot >= 0 && page.fields[size_t(object.slot)].record.singleChoice != 0;
        break;
    case ObjectKind::Graphic: {
        object.chart = std::make_shared<ChartSettings>(ChartSettings::parse(record.varLabel));
        const ChartAxis &y = object.chart->y;
        const auto fieldOf = [&](const QString &limit) {
            const QStringView name = chartField(limit);
            const int slot = name.isEmpty() ? -1 : page.slotOf(name);
            if (slot < 0 && !name.isEmpty())
                object.missingFields += name.toString();
            return slot;
        };
        object.chartLimits = {fieldOf(y.maximum), fieldOf(y.minimum), fieldOf(y.increment)};
        break;
    }
    case ObjectKind::None: // the others have nothing to prepare
    case ObjectKind::Box:
    case ObjectKind::Edit:
    case ObjectKind::CheckBox:
    case ObjectKind::Memo:
    case ObjectKind::BarCode:
    case ObjectKind::Line:
    case ObjectKind::Label:
    case ObjectKind::VarImage:
    case ObjectKind::FileImage:
        break;
    }
    object.isNumber = kind == ObjectKind::TextBank || object.expression.givesNumber() ||
                      object.condition.givesNumber() ||
                      (kind == ObjectKind::Edit && object.slot >= 0 && isNumber(page.fields[size_t(object.slot)].type));
    const auto dependsOn = [&](SystemValue value) {
        return object.expression.dependsOn(value) || object.condition.dependsOn(value);
    };
    object.differsByCopy =
        kind == ObjectKind::ViaText || dependsOn(SystemValue::PageNumber) || dependsOn(SystemValue::ViaNumber);
    object.usedSlots = object.expression.fieldSlots() + object.condition.fieldSlots() + object.bank.fieldSlots();
    object.calculatedSlots = object.expression.calculatedSlots() + object.condition.calculatedSlots();
    if (object.slot >= 0)
        object.usedSlots += object.slot;
    object.record = std::move(record);
    return object;
}

} // namespace

int PageLayout::slotOf(QStringView fieldName) const
{
    for (size_t i = 0; i < fields.size(); ++i)
        if (sameText(fields[i].record.description, fieldName))
            return int(i);
    return -1;
}

bool PageLayout::isPaid(int slot) const
{
    return std::ranges::any_of(objects, [slot](const ObjectLayout &object) {
        return object.isSlip() && object.record.visible != 'N' && object.usedSlots.contains(slot);
    });
}

// Blanks in front of a number take no digit's place where it fits without them.
static QStringView keptOf(QStringView line, int size)
{
    const QStringView text = line.trimmed();
    return text.size() <= size ? text : line.left(size);
}

std::optional<QString> FieldLayout::numberOf(const QString &line) const
{
    return type == FieldType::Float ? NormalizeDecimalText(line, record.size, record.decimals)
                                    : NormalizeIntegerText(keptOf(line, record.size), record.size);
}

QString FieldLayout::numberFault(const QString &line) const
{
    const QString text = line.trimmed().left(LongestTold);
    const bool isLong = type == FieldType::Float && NormalizeDecimalText(text, 2 * LongestTold, record.decimals);
    return (isLong ? QStringLiteral("O número %1 não cabe no campo %2")
                   : QStringLiteral("\"%1\" não é um número que o campo %2 possa mostrar"))
        .arg(text, record.description);
}

QString FieldLayout::momentOf(const QString &line) const
{
    if (type == FieldType::Time) {
        const QString time = line.trimmed();
        return isTime(time) ? time : line;
    }
    if (type != FieldType::Date && type != FieldType::DateTime)
        return line;
    QString text = withDayFirst(line.trimmed());
    if (!isDate(text))
        return line;
    qsizetype time = DateSize;
    while (type == FieldType::DateTime && time < text.size() && text[time] == u' ')
        ++time;
    return text.remove(DateSize, time - DateSize);
}

QString FieldLayout::faultOf(const QString &line) const
{
    const QStringView text = QStringView(line).trimmed();
    const bool isZero = std::ranges::all_of(text, [](QChar c) { return c == u'0'; });
    QStringList items;
    QString value = line.left(record.size);
    switch (type) {
    case FieldType::Memo:
    case FieldType::Graphic:
        return {};
    case FieldType::Date:
    case FieldType::Time:
    case FieldType::DateTime:
        if (isZero) // or blank
            return {};
        value = momentOf(line).left(record.size);
        if (type == FieldType::DateTime && value.trimmed().size() == DateSize && isDate(value)) // at no time
            return {};
        break;
    case FieldType::CheckBox:
    case FieldType::Image:
        if (text.isEmpty())
            return {};
        if (images)
            for (const ImageItemRecord &item : images->items)
                items += item.description;
        break;
    case FieldType::BarCode:
        value = wholeLine ? line : value;
        while (value.endsWith(u' '))
            value.chop(1);
        break;
    case FieldType::Numeric:
        value = keptOf(line, record.size).toString();
        value.remove(0, value.startsWith(u'+'));
        break;
    case FieldType::Float: {
        const auto written = WrittenAmount::read(text);
        value = written && !written->isCredit && !written->hasRemark ? QString() : text.toString();
        break;
    }
    default:
        break;
    }
    QString wrong = type == FieldType::BarCode ? unscannable(value, record.barcodeType) : QString();
    if (wrong.isEmpty())
        wrong = ValidateFieldValue(type, record.barcodeType, value, items);
    if (!wrong.isEmpty())
        return QStringLiteral("\"%1\" no campo %2 - %3").arg(text.left(LongestTold), record.description, wrong);
    const bool isNumber = type == FieldType::Numeric || type == FieldType::Float;
    return isNumber && !numberOf(line) ? numberFault(line) : QString();
}

Reading FieldLayout::readingOf(const QString &line, const QString &value) const
{
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const QStringView text = QStringView(line).trimmed();
    if (type == FieldType::Float) { // whose value is what the text says, but for the sign that a word stands for
        const auto written =
            std::ranges::any_of(text, [](QChar c) { return c.isLetter(); }) ? WrittenAmount::read(text) : std::nullopt;
        return written && written->isCredit ? Reading::Credit : Reading::AsWritten;
    }
    const bool isCode = type == FieldType::Numeric, isLong = text.size() > record.size;
    if (isCode ? !isLong && std::ranges::all_of(text, isDigit) : !isLong || type != FieldType::String)
        return Reading::AsWritten;
    if (!isCode && isCutNumber(line, record.size))
        return Reading::OtherCode;

    const QStringView kept = isLong ? QStringView(line).first(record.size).trimmed() : text;
    const QStringView lost = isLong ? QStringView(line).sliced(record.size).trimmed() : QStringView();
    QStringView number = kept;
    while (number.size() > 1 && number.startsWith(u'0')) // hosts put the sign behind them, too: "0000-123"
        number = number.sliced(1);
    const Reading reading = isCode ? readingOfCode(toAnsi(number), value.toDouble()) : Reading::AsWritten;
    const bool isCut = !kept.isEmpty() && !lost.isEmpty() && isDigit(lost[0]) &&
                       std::ranges::any_of(text, [](QChar c) { return c != u'0'; });
    if (!isCut)
        return reading;
    // Codes are cut on purpose, but not for the zeros or the dash in a number that has its place.
    QString digits = text.toString().remove(u'-');
    const auto first = std::ranges::find_if_not(digits, [](QChar c) { return c == u'0'; });
    const bool fits = std::ranges::all_of(digits, isDigit) && digits.end() - first <= record.size;
    return isCode && fits ? Reading::OtherCode : std::max(reading, Reading::CutCode);
}

QString FieldLayout::misreading(Reading reading, const QString &said, const QString &shown) const
{
    return record.description + QLatin1String(": ") + ::misreading(reading, said, shown.simplified().left(LongestTold));
}

ProjectLayout::ProjectLayout(ProjectContent content, const QString &folder)
    : project(std::move(content.project)), imageLists(std::move(content.imageLists)), workFolder(folder)
{
    for (const ImageListRecord &list : imageLists)
        for (const ImageItemRecord &item : list.items)
            itemPictures.insert({list.code, item.code}, pictureOf(item.picture));

    pages.reserve(content.pages.size());
    for (PageContent &source : content.pages) {
        PageLayout &page = pages.emplace_back();
        page.page = std::move(source.page);
        page.page.labelLines = qMax(1, page.page.labelLines);
        page.page.labelColumns = qMax(1, page.page.labelColumns);
        page.isTurned = page.page.x.rotation != 0 && page.page.x.rotation != 1 && page.page.x.rotation != 90;
        for (FieldRecord &record : source.fields) {
            FieldLayout &field = page.fields.emplace_back(fieldLayout(std::move(record), imageLists));
            if (field.isKey) {
                page.keyLine = page.recordLines + 1;
                page.keySlot = int(page.fields.size()) - 1;
            }
            page.recordLines += field.lines;
            page.fieldSlots.append(
                {upper(field.record.description), field.type, field.record.size, field.lines, field.record.decimals});
        }
        for (ObjectRecord &record : source.objects)
            page.objects.push_back(objectLayout(std::move(record), page));
    }
}

void ProjectLayout::setObjects(int page, const std::vector<ObjectRecord> &objects, const QList<int> &changed)
{
    PageLayout &layout = pages[size_t(page)];
    std::vector<ObjectLayout> before = std::exchange(layout.objects, {});
    QHash<int, ObjectLayout *> known;
    for (ObjectLayout &object : before)
        known.insert(object.record.code, &object);
    const QSet<int> again(changed.begin(), changed.end());
    layout.objects.reserve(objects.size());
    for (const ObjectRecord &record : objects) {
        ObjectLayout *old = known.value(record.code);
        if (old && !again.isEmpty() && !again.contains(record.code))
            layout.objects.push_back(std::move(*old));
        else
            layout.objects.push_back(objectLayout(record, layout, old));
    }
}

int ProjectLayout::pageOf(QStringView name) const
{
    for (size_t i = 0; i < pages.size(); ++i)
        if (sameText(pages[i].page.description, name))
            return int(i);
    return -1;
}
