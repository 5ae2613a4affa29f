#include "creating.h"

#include "editor/fieldrules.h"
#include "engine/pagepainter.h"
#include "formats/barcodetypes.h"
#include "formats/chartsettings.h"
#include "formats/fieldtype.h"
#include "formats/framesize.h"
#include "platform/text.h"
#include "render/barcode.h"

#include <algorithm>

namespace {

// A new object that shows a field of the page.
struct Bound
{
    Bound(const PageEditor &editor, ObjectKind kind, QPoint at, int code)
        : field(editor.field(code)), object(newObject(kind, at))
    {
        if (!field)
            return;
        object.field = field->code;
        object.fieldName = field->description;
        object.sample = field->sample;
    }

    const FieldRecord *field;
    ObjectRecord object;
};

Error noSuchField()
{
    return {QStringLiteral("O campo não existe nesta página")};
}

} // namespace

Result<ObjectRecord> newEdit(const PageEditor &editor, QPoint at, int code)
{
    auto [field, object] = Bound(editor, ObjectKind::Edit, at, code);
    if (!field)
        return noSuchField();
    const ObjectRecord preferences = objectPreferences(ObjectKind::Edit);
    takeText(object, preferences);
    // Its values may be wider than its example: "Dinheiro" than "PIX", "MG" than "XX", "Dezembro" than other months.
    FieldRecord full = *field;
    full.value = QLatin1String(fieldTypeOf(field->type) < FieldType::Date ? "" : "20122012201220");
    takeSize(full, field->size);
    const bool hasCells = preferences.border == 'S' && preferences.formatBorder != 0;
    const QSize size = measuredText(editor, preferences, hasCells ? full.sample : full.sample + u' ');
    const int example = measuredText(editor, preferences, field->sample).width(), room = editor.cell().width() - at.x();
    setSize(object, {std::max(example, std::min(size.width(), room)), size.height()});
    return std::move(object);
}

Result<int> CreateEditObject(PageEditor &editor, QPoint at, int code)
{
    const auto object = newEdit(editor, at, code);
    return object ? insertSelected(editor, *object) : object.error();
}

Result<int> CreateCheckBoxObject(PageEditor &editor, QPoint at, int code, const QString &caption)
{
    auto [field, object] = Bound(editor, ObjectKind::CheckBox, at, code);
    if (!field)
        return noSuchField();
    ObjectRecord preferences = objectPreferences(ObjectKind::CheckBox);
    preferences.alignment = preferences.vAlignment = 1;
    preferences.fontTransparent = preferences.autoSize = 'S';
    preferences.wordWrap = preferences.border = 'N';
    preferences.fontFillColor = White;
    preferences.fontBorderColor = Black;
    preferences.formatBorder = 0;
    takeText(object, preferences);
    object.text = caption;
    const QSize size = plainTextSize(editor, preferences, caption);
    setSize(object, {size.width() + size.height() + size.height() / 2, size.height()});
    return insertSelected(editor, object);
}

Result<int> CreateGroupBoxObject(PageEditor &editor, QPoint at, int code, const GroupBoxChoice &choice)
{
    auto [field, object] = Bound(editor, ObjectKind::GroupBox, at, code);
    if (!field)
        return noSuchField();
    const ObjectRecord preferences = objectPreferences(ObjectKind::GroupBox);
    takeText(object, preferences);
    takeBox(object, preferences);
    object.vAlignment = 1;
    object.autoSize = 'N';
    object.formatBorder = 0;
    object.text = choice.title;
    object.varLabel = withLineEnds(choice.items);
    object.lineDirection = choice.columns;

    const QSize title =
        plainTextSize(editor, preferences, choice.title.isEmpty() ? QStringLiteral("GroupBox") : choice.title);
    int column = title.width();
    for (const QString &item : choice.items)
        column = std::max(column, plainTextSize(editor, preferences, QStringLiteral("A ") + item).width());
    const int lines = choice.items.isEmpty() ? 3 : int(choice.items.size()) + 2;
    setSize(object, {column * std::max(choice.columns, 1) + 32, lines * title.height()});
    return insertSelected(editor, object);
}

Result<int> CreateMemoObject(PageEditor &editor, QPoint at, int code)
{
    auto [field, object] = Bound(editor, ObjectKind::Memo, at, code);
    if (!field)
        return noSuchField();
    ObjectRecord preferences = objectPreferences(ObjectKind::Memo);
    preferences.formatBorder = 0;
    takeText(object, preferences);
    const QStringList lines = linesOf(field->valueText);
    object.sample = lines.value(0);
    object.varLabel = field->valueText;
    object.fieldLines = field->lines;

    const QSize letter = plainTextSize(editor, preferences, QStringLiteral("X"));
    int width = letter.width();
    for (const QString &line : lines)
        width = std::max(width, measuredText(editor, preferences, line).width());
    // Beyond the paper, each line of a long text would lose its end.
    const int room = std::max(editor.cell().width() - at.x(), 10 * letter.width());
    const int linesEach = (std::max(width, room) + room - 1) / room;
    setSize(object, {std::min(width, room), letter.height() * field->lines * linesEach});
    return insertSelected(editor, object);
}

Result<int> CreateGraphicObject(PageEditor &editor, QPoint at, int code)
{
    auto [field, object] = Bound(editor, ObjectKind::Graphic, at, code);
    if (!field)
        return noSuchField();
    ChartSettings chart;
    chart.valueTypes = field->value;
    chart.rows = field->lines;
    chart.seriesCount = field->size;
    chart.sampleRows = field->valueText;
    object.sample.clear();
    object.varLabel = withLineEnds(linesOf(chart.text()));
    object.stretch = 'S';
    setSize(object, {400, 250});
    return insertSelected(editor, object);
}

Result<int> CreateVarImageObject(PageEditor &editor, QPoint at, int code)
{
    auto [field, object] = Bound(editor, ObjectKind::VarImage, at, code);
    if (!field)
        return noSuchField();
    object.sample.clear();
    object.imageList = field->imageList;
    object.imageItem = field->imageItem;
    setSize(object, editor.listPictureSize(field->imageList, field->imageItem));
    return insertSelected(editor, object);
}

Result<int> CreateFileImageObject(PageEditor &editor, QPoint at, int code)
{
    auto [field, object] = Bound(editor, ObjectKind::FileImage, at, code);
    if (!field)
        return noSuchField();
    PictureFiles files;
    const Picture picture = files.named(field->sample, editor.project.workFolder());
    object.stretch = 'S';
    setSize(object, picture.isNull() ? QSize(80, 80) : FrameSize::of(picture.size()).pixels());
    return insertSelected(editor, object);
}

Result<int> CreateBarCodeObject(PageEditor &editor, QPoint at, int code)
{
    auto [field, object] = Bound(editor, ObjectKind::BarCode, at, code);
    if (!field)
        return noSuchField();
    const ObjectRecord preferences = objectPreferences(ObjectKind::BarCode);
    object.barcodeType = field->barcodeType;
    if (barcodeType(field->barcodeType).isSymbol())
        object.varLabel = field->valueText;
    object.lines[0] = {preferences.lines[0].color, preferences.lines[0].style == 1 ? 1 : 0, 1};
    object.brushColor = preferences.brushColor;
    const int scale = field->barcodeType == QLatin1String("DataMatrix") ? 80 : 100;
    setSize(object, BarcodeSymbolSize(RenderState(), field->barcodeType, field->sample, 0, field->valueText, scale));
    return insertSelected(editor, object);
}

Result<int> createForField(PageEditor &editor, QPoint at, int code)
{
    const FieldRecord *field = editor.field(code);
    if (!field)
        return noSuchField();
    const QString type = field->type, caption = field->summary;
    if (type == QLatin1String("CheckBox"))
        return CreateCheckBoxObject(editor, at, code, caption);
    if (type == QLatin1String("GroupBox"))
        return CreateGroupBoxObject(editor, at, code, {.title = caption});
    static const std::pair<const char *, Result<int> (*)(PageEditor &, QPoint, int)> creators[] = {
        {"Memo", &CreateMemoObject},           {"Graphic", &CreateGraphicObject}, {"Image", &CreateVarImageObject},
        {"FileImage", &CreateFileImageObject}, {"BarCode", &CreateBarCodeObject},
    };
    for (const auto &[name, create] : creators)
        if (type == QLatin1String(name))
            return create(editor, at, code);
    return CreateEditObject(editor, at, code);
}
