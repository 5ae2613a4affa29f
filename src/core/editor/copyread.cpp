#include "editor/copytext.h"

#include "copykeys.h"
#include "creating.h"
#include "editor/contents.h"
#include "editor/guides.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <algorithm>

namespace {

constexpr int LongestValue = 100, LongestLine = 2000;

class CopyReader
{
public:
    explicit CopyReader(const QString &text) : lines(linesOf(text)) {}

    bool isCutOff = false; // the text ended inside a block
    bool isWhole = false;  // what followed the last object was the end

    std::optional<QString> next() { return place < lines.size() ? std::optional(lines[place++]) : std::nullopt; }

    // The next object, as it stands in the text; nothing when the text is over or breaks the format.
    std::optional<ObjectRecord> object()
    {
        auto line = next();
        while (line && line->isEmpty())
            line = next();
        isWhole = line && line->startsWith(QLatin1String(CopyEnd));
        const QLatin1String start(CopyObject);
        const ObjectKind kind =
            line && line->startsWith(start) ? copyKind(QStringView(*line).sliced(start.size())) : ObjectKind::None;
        if (kind == ObjectKind::None)
            return {};
        std::vector<const CopyKey *> keys;
        for (const CopyKey &key : copyKeys())
            if (key.isFor(kind))
                keys.push_back(&key);
        ObjectRecord object = newObject(kind, {});
        for (size_t i = 0; i < keys.size(); ++i) {
            const QString following = i + 1 < keys.size() ? startOf(*keys[i + 1]) : QString::fromLatin1(CopyObjectEnd);
            if (!read(*keys[i], object, following))
                return {};
        }
        const auto end = next();
        if (!end || !end->startsWith(QLatin1String(CopyObjectEnd)))
            return {};
        return object;
    }

private:
    static QString startOf(const CopyKey &key) { return QStringLiteral("    %1: ").arg(QLatin1String(key.name)); }

    bool read(const CopyKey &key, ObjectRecord &object, const QString &following)
    {
        const auto line = next();
        const QString start = startOf(key);
        if (!line || !line->startsWith(start))
            return false;
        const QString rest = line->sliced(start.size());
        const CopyKey::Member member = key.member(object);
        switch (key.form) {
        case CopyKey::Number:
            return readNumber(key, rest, *std::get<int *>(member));
        case CopyKey::Letter:
            return readLetter(key, rest, *std::get<char *>(member));
        case CopyKey::Text:
            *std::get<QString *>(member) = rest.left(LongestValue);
            return true;
        case CopyKey::TextBlock:
        case CopyKey::PictureBlock:
            break;
        }
        const auto block = readBlock(rest, following);
        if (!block)
            return false;
        if (key.form == CopyKey::PictureBlock)
            *std::get<QByteArray *>(member) = QByteArray::fromHex(block->join(QString()).toLatin1());
        else if (*block != QStringList{QString()}) // that is a text without lines
            *std::get<QString *>(member) = withLineEnds(*block);
        return true;
    }

    static bool readNumber(const CopyKey &key, const QString &text, int &value)
    {
        bool isNumber = false;
        value = text.left(LongestValue).trimmed().toInt(&isNumber);
        if (isNumber && value >= key.range.first && value <= key.range.second)
            return true;
        value = key.otherNumber.value_or(0);
        return key.otherNumber.has_value();
    }

    static bool readLetter(const CopyKey &key, const QString &text, char &value)
    {
        value = key.otherLetter;
        if (text.size() == 1 && QLatin1String(key.letters).contains(text[0]))
            value = text[0].toLatin1();
        return value != 0;
    }

    // A line of the text may look like the end: what follows the block tells them apart.
    std::optional<QStringList> readBlock(const QString &first, const QString &following)
    {
        if (!first.startsWith(u'('))
            return {};
        QStringList block{first.mid(1, LongestLine)};
        while (const auto line = next()) {
            if (*line == QLatin1String(CopyBlockEnd) && (place == lines.size() || lines[place].startsWith(following)))
                return block;
            block += line->mid(4, LongestLine);
        }
        isCutOff = true;
        return {};
    }

    QStringList lines;
    qsizetype place = 0;
};

// Finds the field that an object of the text shows, or copies it to the page when the user wants it.
class FieldFinder
{
public:
    FieldFinder(PageEditor &editor, QWidget *owner) : editor(editor), owner(owner) {}

    std::optional<FieldRecord> find(const ObjectRecord &object)
    {
        const QString name = upper(object.fieldName);
        const auto named = [&](const FieldRecord &field) { return sameText(field.description, name); };
        const auto fits = [&](const FieldRecord &field) {
            if (fieldTypesOf(object.type).contains(field.type))
                return true;
            unfit.append(name);
            return false;
        };
        if (const auto here = std::ranges::find_if(editor.fields(), named); here != editor.fields().end())
            return fits(*here) ? std::optional(*here) : std::nullopt;

        // On the page that the text comes from, when it comes from this project.
        Dataset all(editor.project.tables()[ProjectTable::Fields]);
        if (!all.locate(QStringLiteral("CODPAGE;CODFIELD"), {object.page, object.field}) ||
            !named(fieldFrom(all.row()))) {
            missing.append(name);
            return {};
        }
        const FieldRecord source = fieldFrom(all.row());
        if (!fits(source) || declined.contains(name))
            return {};
        if (!messages().confirm(owner,
                                QStringLiteral("Campo %1 não pertence a esta página. Deseja inclui-lo?").arg(name))) {
            declined.append(name);
            return {};
        }
        return copy(source, object);
    }

    // One message for all that stayed away.
    void tell()
    {
        QStringList lines;
        const auto add = [&lines](QStringList &names, const QString &one, const QString &several) {
            names.removeDuplicates();
            if (!names.isEmpty())
                lines += (names.size() == 1 ? one : several).arg(names.join(QStringLiteral(", ")));
        };
        add(missing, QStringLiteral("Campo %1 inexistente"), QStringLiteral("Campos inexistentes: %1"));
        add(unfit, QStringLiteral("Campo %1 - Tipo de Dado incompatível"),
            QStringLiteral("Campos com Tipo de Dado incompatível: %1"));
        if (!lines.isEmpty())
            messages().inform(owner, lines.join(u'\n'));
    }

private:
    std::optional<FieldRecord> copy(const FieldRecord &source, const ObjectRecord &object)
    {
        FieldRecord field = source;
        field.page = editor.page().code;
        field.code = field.order = 1;
        for (const FieldRecord &known : editor.fields()) {
            field.code = std::max(field.code, known.code + 1);
            field.order = std::max(field.order, known.order + 1);
        }
        field.keyCode.clear();
        if (object.type != ObjectKind::VarImage)
            field.imageList = field.imageItem = 0;
        if (object.type != ObjectKind::BarCode)
            field.barcodeType.clear();
        if (object.type == ObjectKind::BarCode && !object.varLabel.isEmpty())
            field.valueText = linesOf(object.varLabel).value(0);
        else if (object.type != ObjectKind::BarCode && object.type != ObjectKind::Memo &&
                 object.type != ObjectKind::Graphic)
            field.valueText.clear();
        const auto added = editor.project.tables()[ProjectTable::Fields]->appendRow(cellsOf(field));
        return added ? std::optional(field) : std::nullopt;
    }

    PageEditor &editor;
    QWidget *owner;
    QStringList missing, unfit, declined;
};

bool isQuarterTurn(int rotation)
{
    return rotation == 0 || rotation == 90 || rotation == 180 || rotation == 270;
}

// What the text can't say, or says of another kind.
void complete(const PageEditor &editor, ObjectRecord &object, const std::optional<FieldRecord> &field)
{
    using enum ObjectKind;
    if (object.type == Line || object.type == Graphic || object.type == BarCode || object.type == FileImage)
        object.lines[2].height = 0;
    if (object.type == VarImage || object.type == FileImage || object.type == Graphic)
        object.rotation = 0;
    if (!field)
        return;
    object.field = field->code;
    object.fieldName = field->description;
    switch (object.type) {
    case Graphic:
    case FileImage:
        break;
    case VarImage:
        object.imageList = field->imageList;
        object.imageItem = field->imageItem;
        setSize(object, editor.listPictureSize(field->imageList, field->imageItem));
        break;
    case Memo:
        object.fieldLines = field->lines;
        object.varLabel = field->valueText;
        object.sample = field->sample;
        break;
    case BarCode:
        object.barcodeType = field->barcodeType;
        [[fallthrough]];
    case Edit:
    case CheckBox:
    case GroupBox:
        object.sample = field->sample;
        break;
    case None: // the others show no field
    case Box:
    case Image:
    case Line:
    case Label:
    case Expression:
    case ViaText:
    case TextBank:
    case BarCodeBank:
    case Iif:
        break;
    }
}

} // namespace

Result<Pasted> pasteText(PageEditor &editor, const QString &text, QWidget *owner)
{
    if (editor.project.Saving || !editor.page().code)
        return Error::givenUp();
    CopyReader reader(text);
    const auto head = reader.next();
    const QLatin1String start(CopyHead);
    if (!head || !head->startsWith(start))
        return Pasted::NotObjects;
    editor.project.FormName = head->sliced(start.size()).trimmed().section(u'|', 0, 0);
    editor.clearSelection();
    editor.project.Modified = true;

    const int beside = 2 * gridStep(editor.projectRecord()) * editor.PasteCount;
    FieldFinder fields(editor, owner);
    QList<int> pasted;
    bool isComplete = true;
    while (auto object = reader.object()) {
        const qsizetype name = object->description.size();
        if (!isQuarterTurn(object->rotation) || name < 1 || name > 20)
            break;
        std::optional<FieldRecord> field;
        if (showsField(*object) && !(field = fields.find(*object))) {
            isComplete = false;
            continue;
        }
        complete(editor, *object, field);
        object->editType = editTypeOf(object->type);
        object->left += beside;
        object->top += beside;
        const auto code = editor.insert(*object, [](ObjectRecord &created) {
            if (created.type == ObjectKind::ViaText)
                created.text = linesOf(created.varLabel).value(0);
            else if (created.editType == 'V')
                created.text = created.description;
        });
        if (!code) {
            editor.select(pasted);
            return code.error();
        }
        pasted.append(*code);
    }
    editor.select(pasted);
    fields.tell();
    if (reader.isCutOff)
        return Pasted::CutOff;
    ++editor.PasteCount;
    return isComplete && reader.isWhole ? Pasted::Complete : Pasted::InPart;
}
