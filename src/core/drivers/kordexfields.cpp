#include "drivers/kordexprofile.h"

#include "formats/barcodetypes.h"
#include "formats/fieldtype.h"
#include "platform/font.h"
#include "platform/numberformat.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QRectF>
#include <QStringBuilder>

#include <algorithm>
#include <cmath>

namespace {

constexpr double Screen = 96, Dots = 300 / Screen;
const QString Value = QStringLiteral("%0"), QuotedValue = QStringLiteral("\"%0\""); // that was fetched last

QString inches(double value)
{
    return fixedNumber(value, 2);
}

// As the files that exist have it: letters lose their accents, but not E.
QString FoldAccents(QString text)
{
    struct Range
    {
        char16_t first, last, plain;
    };
    static constexpr Range ranges[] = {{0xAA, 0xAA, u'a'}, {0xBA, 0xBA, u'o'}, {0xC0, 0xC4, u'A'}, {0xC7, 0xC7, u'C'},
                                       {0xCC, 0xCF, u'I'}, {0xD1, 0xD1, u'N'}, {0xD2, 0xD6, u'O'}, {0xD9, 0xDC, u'U'},
                                       {0xE0, 0xE4, u'a'}, {0xE7, 0xE7, u'c'}, {0xEC, 0xEF, u'i'}, {0xF1, 0xF1, u'n'},
                                       {0xF2, 0xF6, u'o'}, {0xF9, 0xFC, u'u'}};
    for (QChar &c : text)
        for (const Range &range : ranges)
            if (c >= range.first && c <= range.last) {
                c = range.plain;
                break;
            }
    return text;
}

class FieldWriter
{
public:
    FieldWriter(const ProjectContent &project, const PageContent &page, const PclExtraction &extraction, QPointF cell)
        : page(page), extraction(extraction), cell(cell), isUpright(project.project.orientation == 1),
          corner(kordexCorner(project.project, page.page.x))
    {
    }

    FieldCommands write()
    {
        for (const FieldRecord &field : page.fields) {
            addSamples(field);
            if (fieldTypeOf(field.type) == FieldType::Memo) {
                memo(field);
                continue;
            }
            add({});
            add(header(field));
            for (const ObjectRecord &object : page.objects)
                if (shows(object, field))
                    write(object, field);
        }
        for (const ObjectRecord &object : page.objects)
            if (object.type == ObjectKind::ViaText)
                copyText(object);
        return std::move(written);
    }

private:
    struct Letter
    {
        int width, height;
    };
    static Letter measured(const QString &face, const ObjectRecord &object, QChar letter = u'X')
    {
        const SizedFont &font = SizedFont::get(face, object.fontSize, int(Screen));
        return {font.width(letter), font.height()};
    }
    static bool shows(const ObjectRecord &object, const FieldRecord &field)
    {
        return object.editType == 'S' && object.field == field.code;
    }
    static QString header(const FieldRecord &field)
    {
        return QStringLiteral(".fnext          # Campo: ") + field.description;
    }

    void add(const QString &line) { written.CommandList += line; }
    QString plain(const QString &text) const { return extraction.softFonts ? FoldAccents(text) : text; }

    void addSamples(const FieldRecord &field)
    {
        QStringList &samples = written.SampleList;
        switch (fieldTypeOf(field.type)) {
        case FieldType::Memo: {
            const QStringList lines = linesOf(field.valueText);
            for (int i = 0; i < field.lines; ++i) // as many as are fetched
                samples += plain(lines.value(i));
            break;
        }
        case FieldType::Image: {
            const auto picture = std::ranges::find_if(extraction.items, [&](const ExtractedItem &item) {
                return item.kind == ExtractedItem::ListPicture && item.imageList == field.imageList;
            });
            samples += QString::number(picture == extraction.items.end() ? 0 : picture->id);
            break;
        }
        case FieldType::BarCode:
            samples += linesOf(field.value).value(0);
            break;
        default:
            samples += plain(linesOf(field.sample).value(0));
        }
    }

    QString FontCode(const ObjectRecord &object) const
    {
        const ExtractedFont font = extractedFontOf(object);
        if (extraction.softFonts) {
            const auto found = std::ranges::find_if(extraction.items, [&](const ExtractedItem &item) {
                return item.kind == ExtractedItem::SoftFont && item.font == font;
            });
            return QString::number(found == extraction.items.end() ? -1 : found->id);
        }
        const QString name = upper(font.name);
        const bool isCourier = name.contains(QLatin1String("COURIER"));
        const int family = isCourier ? 1 : name.contains(QLatin1String("TIMES")) ? 10 : 13;
        const int style = 1 + (font.bold == 'S' ? 1 : 0) + (font.italic == 'S' ? 2 : 0);
        const QString size = isCourier ? fixedNumber(126.0 / qMax(1, font.size), 2) // characters in an inch
                                       : QString::number(font.size);
        return QStringLiteral("lt%1%2 19U %3").arg(family).arg(style).arg(size);
    }
    QString fontCommand(const QString &code) const
    {
        return QLatin1String(extraction.softFonts ? ".fcmd mfsel " : ".flt ") + code;
    }

    // From the corner of what the printer can reach, in inches.
    QRectF frameOf(const ObjectRecord &object) const
    {
        return {object.left / Screen - corner.x(), object.top / Screen - corner.y(), object.width / Screen,
                object.height / Screen};
    }
    // Where the base line begins.
    QPointF textPlace(const ObjectRecord &object) const
    {
        const QRectF frame = frameOf(object);
        const double depth = 0.7 * measured(extractedFontOf(object).name, object).height / Screen;
        const double indent = object.border == 'S' ? 0.03 : 0;
        switch (object.rotation) {
        case 0:
            return {frame.left() + indent, frame.top() + depth};
        case 90:
            return {frame.right() - depth, frame.top() + indent};
        case 180:
            return {frame.right() - indent, frame.bottom() - depth};
        default:
            return {frame.left() + depth, frame.bottom() - indent};
        }
    }

    // Angles are counted the other way round there.
    void printAt(QPointF place, int rotation, const QStringList &commands)
    {
        add(QStringLiteral(".fhdvd %1 %2").arg(inches(place.x()), inches(place.y())));
        if (rotation != 0)
            add(QStringLiteral(".frot %1").arg(rotation == 90 ? 270 : rotation == 180 ? 180 : 90));
        written.CommandList += commands;
        if (rotation != 0)
            add(QStringLiteral(".frot 0"));
    }

    void write(const ObjectRecord &object, const FieldRecord &field)
    {
        switch (object.type) {
        case ObjectKind::Edit:
            add(fontCommand(FontCode(object)));
            return printAt(textPlace(object), object.rotation, {Value});
        case ObjectKind::CheckBox:
            return checkBox(object);
        case ObjectKind::BarCode:
            return barcode(object, field);
        case ObjectKind::VarImage:
            return picture(object, QStringLiteral(".fmcrcall ") + QuotedValue);
        case ObjectKind::FileImage:
            return picture(object, QStringLiteral(".fimpgr bmp ") + QuotedValue + QStringLiteral(" 300"));
        case ObjectKind::GroupBox:
            return groupBox(object);
        case ObjectKind::Memo: // written with its field
        case ObjectKind::Graphic:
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

    void checkBox(const ObjectRecord &object)
    {
        const QRectF frame = frameOf(object);
        const double side = measured(object.fontName, object).height / Screen;
        const QPointF place = object.rotation == 180 ? QPointF(frame.right() - side, frame.top())
                              : object.rotation == 0 || object.rotation == 90
                                  ? frame.topLeft()
                                  : QPointF(frame.left(), frame.bottom() - side);
        const QString size = inches(side);
        add(QStringLiteral(".fcheckbox ") % inches(place.x()) % u' ' % inches(place.y()) % u' ' % size % u' ' % size %
            u' ' % Value);
    }

    void barcode(const ObjectRecord &object, const FieldRecord &field)
    {
        const QRectF frame = frameOf(object);
        const BarcodeType &code = barcodeType(field.barcodeType);
        const bool isEan = code.symbology == Symbology::Ean13 || code.symbology == Symbology::Ean8;
        const double digit = code.symbology == Symbology::Ean13 ? 0.1 : 0; // left of the bars
        const QPointF place = object.rotation == 0     ? QPointF(frame.left() + digit, frame.top())
                              : object.rotation == 90  ? QPointF(frame.right(), frame.top() + digit)
                              : object.rotation == 180 ? QPointF(frame.right() - digit, frame.bottom())
                                                       : QPointF(frame.left(), frame.bottom() - digit);
        QStringList command;
        if (*code.kordex) {
            const int extent = object.rotation % 180 == 0 ? object.height : object.width;
            const qint64 height = isEan ? scaleHalfEven(extent, 10, 96) : scaleHalfEven(extent, 1, 24);
            command += QStringLiteral(".fbar ") % QLatin1String(code.kordex) % u' ' % QString::number(height) % u' ' %
                       QuotedValue % QLatin1String(isEan ? " 0 y" : " 0 n");
        }
        printAt(place, object.rotation, command);
    }

    void picture(const ObjectRecord &object, const QString &command)
    {
        const QPointF place = frameOf(object).topLeft();
        const QPointF moved = cell + (isUpright ? place : QPointF(place.y() + 0.13, -place.x()));
        const auto offset = [this](QPointF to) {
            add(QStringLiteral(".foffset %1 %2").arg(inches(to.x()), inches(to.y())));
        };
        offset(moved);
        add(command);
        offset(cell);
    }

    // The only command that counts in dots.
    void groupBox(const ObjectRecord &object)
    {
        const auto [cx, cy] = measured(object.fontName, object, u'A');
        const int title = object.text.isEmpty() ? 0 : cy;
        const int down = cy / 4 + title + cx / 2 + int(std::ceil((cy - cx) / 2.0)), along = 16 + cx / 2;
        const int right = object.left + object.width, bottom = object.top + object.height;
        const int options = qMax(1, object.lineDirection);
        QPoint first;
        QPoint inner; // the last dot of a frame lies inside it
        int angle = object.rotation;
        switch (object.rotation) {
        case 0:
            first = {object.left + along, object.top + down};
            break;
        case 90:
            first = {right - down, object.top + along};
            inner = {1, 0};
            break;
        case 180:
            first = {right - along, bottom - down};
            inner = {1, 1};
            break;
        default:
            first = {object.left + down, bottom - along};
            inner = {0, 1};
            angle = 270;
        }
        const int extent = object.rotation == 0 || object.rotation == 180 ? object.width : object.height;
        const QPointF place = QPointF(first) * Dots - corner * 300 - inner;
        add(QStringLiteral(".fgesc 1"));
        add(QStringLiteral(".fgroupbox ") % fixedNumber(place.x(), 0) % u' ' % fixedNumber(place.y(), 0) % u' ' %
            QString::number(angle) % u' ' % QString::number(qMax<qint64>(1, roundHalfEven(cx * Dots * 0.3))) % u' ' %
            QString::number(roundHalfEven((extent * Dots - 100) / options)) % u' ' %
            QString::number(roundHalfEven(cy * Dots)) % u' ' % QString::number(options) % u' ' % Value);
        add(QStringLiteral(".fgesc 300"));
    }

    void memo(const FieldRecord &field)
    {
        struct Shown
        {
            QString font;
            int rotation;
            QPointF place, step;
        };
        std::vector<Shown> all;
        for (const ObjectRecord &object : page.objects) {
            if (!shows(object, field) || object.type != ObjectKind::Memo)
                continue;
            const double step = measured(extractedFontOf(object).name, object).height / Screen;
            const QPointF place = textPlace(object);
            all.push_back({FontCode(object),
                           object.rotation,
                           {roundDecimals(place.x(), 4), roundDecimals(place.y(), 4)},
                           object.rotation == 0     ? QPointF(0, step)
                           : object.rotation == 90  ? QPointF(-step, 0)
                           : object.rotation == 180 ? QPointF(0, -step)
                                                    : QPointF(step, 0)});
        }
        add({});
        QString font;
        for (int line = 1; line <= field.lines; ++line) {
            add(header(field) + QStringLiteral(" Linha: %1").arg(line));
            for (const Shown &shown : all) {
                if (shown.font != font)
                    add(fontCommand(shown.font));
                font = shown.font;
                printAt(shown.place + shown.step * (line - 1), shown.rotation, {Value});
            }
        }
    }

    void copyText(const ObjectRecord &object)
    {
        add({});
        add(QStringLiteral("# ViaText: ") + object.description);
        add(fontCommand(FontCode(object)));
        QString text = plain(linesOf(object.varLabel).value(0));
        if (text.startsWith(u'.') || text.startsWith(u'#')) // else it would be a command or a comment
            text.replace(0, 1, QStringLiteral("\\%1").arg(text[0].unicode(), 3, 10, QLatin1Char('0')));
        printAt(textPlace(object), object.rotation, {text});
    }

    const PageContent &page;
    const PclExtraction &extraction;
    const QPointF cell;
    const bool isUpright;
    const QPointF corner; // of what the printer can reach
    FieldCommands written;
};

} // namespace

// Its measures are those of the printers that the first profiles were made for.
QPointF kordexCorner(const ProjectRecord &project, const PageGeometry &page)
{
    return {page.leftMin / Screen, page.topMin / (project.orientation == 1 ? 71.17 : 58)};
}

FieldCommands WriteFieldCommands(const ProjectContent &project, const PageContent &page,
                                 const PclExtraction &extraction, QPointF cellOffset)
{
    return FieldWriter(project, page, extraction, cellOffset).write();
}
