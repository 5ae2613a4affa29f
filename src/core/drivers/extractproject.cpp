#include "drivers/extractproject.h"

#include "drivers/kordexprofile.h"
#include "drivers/pclfont.h"
#include "engine/designpainter.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/rounding.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <algorithm>
#include <cmath>

namespace {

constexpr int MostMasks = 32, FirstItem = 64, LastItem = 999;
constexpr int KordexUnit = 300;
constexpr int LargestLetters = 200; // points: what a printer takes of one letter

bool needsFont(const ObjectRecord &object)
{
    return object.type == ObjectKind::Edit || object.type == ObjectKind::Memo || object.type == ObjectKind::ViaText;
}

QString titleOf(const ExtractedFont &font)
{
    return QStringLiteral("%1_%2_%3_%4%5%6")
        .arg(QString(font.name).replace(u' ', u'_'))
        .arg(font.charset)
        .arg(font.color)
        .arg(font.size)
        .arg(QLatin1String(font.bold == 'S' ? "_B" : "_n"), QLatin1String(font.italic == 'S' ? "_I" : "_s"));
}

// Where the corner that the printer reaches lies in the sheet's area. An area may begin further inside the sheet.
QPoint cornerInArea(const PclSheet &sheet, QPoint corner, int dpi)
{
    const QPoint reached(int(scaleHalfEven(corner.x(), dpi, 254)), int(scaleHalfEven(corner.y(), dpi, 254)));
    const QPoint inside = reached - sheet.area(dpi).topLeft();
    return {std::max(0, inside.x()), std::max(0, inside.y())};
}

// Draws and writes the files of an extraction, each whole.
class Extraction
{
public:
    Extraction(const ProjectContent &project, const QString &workFolder, const ExtractionOptions &options)
        : layout(project, workFolder), options(options), area(options.sheet.area(options.dpi))
    {
    }

    QByteArray start() const
    {
        PclStream out;
        out.reset();
        out.sheet(options.sheet);
        out.unit(options.dpi);
        out.rasterResolution(options.dpi);
        if (options.kordex) {
            out.unit(KordexUnit);
            if (!layout.pages.empty())
                out.topMargin(cornerOf(layout.pages.front()).y());
        }
        return out.bytes;
    }

    QByteArray end() const
    {
        PclStream out;
        out.reset();
        return out.bytes;
    }

    Result<QByteArray> mask(const ExtractedMask &mask)
    {
        const auto page = std::ranges::find_if(
            layout.pages, [&](const PageLayout &each) { return each.page.order == mask.pageOrder; });
        PageIndex blank; // a page without data
        blank.entries.resize(1);
        blank.entries[0].Page = quint16(page - layout.pages.begin());
        PageView view;
        view.dpiX = view.dpiY = options.dpi;
        view.margins = area.topLeft();
        if (options.kordex) // its texts count from there, wherever the printer begins
            view.margins = (cornerOf(*page) * options.dpi).toPoint();
        view.pass = PageView::Form;
        view.oneCell = !options.allLabels;
        QImage dots = blankDots(area.size());
        ImageCanvas canvas(dots, options.dpi);
        if (auto drawn = PagePainter(layout, blank, pictures).DrawPage(0, view, canvas); !drawn)
            return drawn.error();

        PclStream out;
        if (options.loadMasks)
            out.put("\033&f", mask.macro, "Y").put("\033&f0X");
        if (options.kordex)
            out.unit(options.dpi);
        out.rasterResolution(options.dpi);
        body(out, dots, {});
        if (options.formFeed)
            out.put("\f");
        if (options.kordex)
            out.unit(KordexUnit);
        if (options.loadMasks)
            out.put("\033&f1X\033&f10X");
        return out.bytes;
    }

    QByteArray font(const ExtractedItem &item) const
    {
        const ExtractedFont &wanted = item.font;
        const PclFont font(SizedFont::get(wanted.name, std::clamp(wanted.size, 1, LargestLetters), options.dpi,
                                          wanted.bold == 'S', wanted.italic == 'S'),
                           false);
        PclStream out;
        if (options.loadItems)
            out.put("\033*c", item.id, "D");
        out.put(font.header());
        for (uchar byte = ' '; byte < 127; ++byte)
            out.put(font.character(byte));
        if (options.loadItems)
            out.put("\033*c4F");
        return out.bytes;
    }

    QByteArray picture(const ExtractedItem &item) const
    {
        QImage dots = blankDots({1, 1});
        for (const ImageListRecord &list : layout.imageLists)
            for (const ImageItemRecord &each : list.items)
                if (list.code == item.imageList && each.order == item.itemOrder) {
                    const auto scaled = [this](int length) {
                        return std::max(1, int(scaleCeil(length, options.dpi, 96)));
                    };
                    dots = blankDots(QSize(scaled(each.width), scaled(each.height)).boundedTo(area.size()));
                    ImageCanvas(dots, options.dpi)
                        .picture(dots.rect(), layout.itemPictures.value({list.code, each.code}));
                }
        PclStream out;
        if (options.kordex)
            out.unit(options.dpi);
        out.rasterResolution(options.dpi);
        if (options.loadItems)
            out.put("\033&f", item.id, "Y").put("\033&f0X");
        QPoint at = cornerInArea(options.sheet, options.corner, options.dpi);
        if (options.kordex)
            at = {0, options.sheet.landscape ? -int(std::lround(KordexPictureShift * options.dpi)) : 0};
        body(out, dots, at);
        if (options.kordex)
            out.unit(KordexUnit);
        if (options.loadItems)
            out.put("\033&f1X\033&f10X");
        return out.bytes;
    }

private:
    QPointF cornerOf(const PageLayout &page) const { return kordexCorner(layout.project, page.page.x); }

    // It says how its dots are counted: whoever lays it down may count otherwise.
    void body(PclStream &out, const QImage &dots, QPoint at) const
    {
        out.unit(options.dpi);
        out.rasterResolution(options.dpi);
        out.raster(dots, dots.rect(), at);
    }

    const ProjectLayout layout;
    PictureFiles pictures;
    const ExtractionOptions &options;
    const QRect area;
};

} // namespace

ExtractedFont extractedFontOf(const ObjectRecord &object)
{
    const bool isComb = object.border == 'S' && object.formatBorder != 0 && object.type != ObjectKind::Memo;
    const auto flag = [](char letter) { return letter == 'S' ? 'S' : 'N'; };
    return {isComb ? QStringLiteral("Courier New") : object.fontName,
            object.fontCharset,
            object.fontColor,
            object.fontSize,
            flag(object.fontBold),
            flag(object.fontItalic)};
}

Result<PclExtraction> planExtraction(const ProjectContent &project)
{
    PclExtraction plan;
    if (project.pages.size() > size_t(MostMasks))
        return Error{QStringLiteral("A extração aceita no máximo %1 páginas").arg(MostMasks)};
    for (const PageContent &page : project.pages) {
        const int macro = int(plan.masks.size()) + 1;
        plan.masks.push_back({macro, page.page.order, page.page.description, QStringLiteral("MASC%1.prn").arg(macro)});
    }
    const auto add = [&plan](ExtractedItem item, const char16_t *file) {
        const auto same = [&item](const ExtractedItem &each) {
            return each.kind == item.kind && each.title == item.title;
        };
        if (std::ranges::any_of(plan.items, same))
            return;
        item.id = FirstItem + int(plan.items.size());
        item.file = QString::fromUtf16(file) + QStringLiteral("%1.prn").arg(item.id);
        plan.items.push_back(std::move(item));
    };
    for (const PageContent &page : project.pages)
        for (const ObjectRecord &object : page.objects)
            if (needsFont(object)) {
                const ExtractedFont font = extractedFontOf(object);
                add({.kind = ExtractedItem::SoftFont, .title = titleOf(font), .font = font}, u"FONT");
            }
    for (const ImageListRecord &list : project.imageLists)
        for (const ImageItemRecord &item : list.items)
            add({.kind = ExtractedItem::ListPicture,
                 .title = list.description + u'_' + item.description,
                 .imageList = list.code,
                 .itemOrder = item.order},
                u"ILIST");
    if (plan.items.size() > size_t(LastItem - FirstItem + 1))
        return Error{QStringLiteral("A extração aceita no máximo %1 fontes e imagens").arg(LastItem - FirstItem + 1)};
    return plan;
}

Result<> extractProject(const ProjectContent &project, const QString &workFolder, const PclExtraction &plan,
                        const ExtractionOptions &options, Host &host)
{
    const QTemporaryDir aside(plan.folder + QStringLiteral("/extracao-XXXXXX"));
    if (!aside.isValid())
        return cannotWrite(plan.folder, aside.errorString());
    const auto hidden = qScopeGuard([&host] { host.hideProgress(); });
    Extraction extraction(project, workFolder, options);
    QStringList written;
    const int steps = int(plan.masks.size() + plan.items.size()) + 2;
    struct Kind
    {
        QString caption, failure;
    };
    const Kind Masks{QStringLiteral("Extraindo Mascaras ..."),
                     QStringLiteral("Erro na Geração das Máscaras de Páginas")},
        Fonts{QStringLiteral("Extraindo SoftFontes ..."), QStringLiteral("Erro na Geração dos SoftFontes")},
        Pictures{QStringLiteral("Extraindo ImageList ..."), QStringLiteral("Erro na Geração das ImageLists")};
    const auto write = [&](const Kind &kind, const QString &step, const QString &file,
                           const Result<QByteArray> &content) -> Result<> {
        host.showProgress(
            {.caption = kind.caption, .title = step, .minimum = 1, .maximum = steps, .position = written.size() + 1});
        written += file;
        const auto done = content ? replaceFile(aside.filePath(file), *content) : Result<>(content.error());
        return done ? done : Error{kind.failure + QLatin1String(": ") + done.error().text};
    };
    Result<> done;
    if (options.start)
        done = write(Masks, QStringLiteral("Incio do Documento"), QStringLiteral("inicio.prn"), extraction.start());
    if (done && options.end)
        done = write(Masks, QStringLiteral("Fim do Documento"), QStringLiteral("fim.prn"), extraction.end());
    for (const ExtractedMask &mask : plan.masks)
        if (done)
            done = write(Masks, QStringLiteral("Pagina ") + mask.file, mask.file, extraction.mask(mask));
    for (const ExtractedItem &item : plan.items)
        if (done && item.kind == ExtractedItem::ListPicture)
            done = write(Pictures, QStringLiteral("ImageList: ") + item.file, item.file, extraction.picture(item));
        else if (done && options.softFonts)
            done = write(Fonts, QStringLiteral("Fonte: ") + item.file, item.file, extraction.font(item));
    for (const QString &file : written)
        if (done)
            done = moveOver(aside.filePath(file), plan.folder + u'/' + file);
    return done;
}

Result<> extractPicture(const ProjectContent &project, const QString &workFolder, const ObjectRecord &object,
                        const PictureOptions &options, const QString &file)
{
    ProjectLayout layout(project, workFolder);
    const auto found =
        std::ranges::find_if(layout.pages, [&](const PageLayout &each) { return each.page.code == object.page; });
    if (found == layout.pages.end())
        return Error{QStringLiteral("A página da imagem não foi localizada")};
    const int page = int(found - layout.pages.begin());
    ObjectRecord alone = object;
    alone.left = alone.top = 0;
    layout.setObjects(page, {alone});
    const auto dotsOf = [&options](int length) { return std::max(1, int(scaleCeil(length, options.dpi, 96))); };
    const QRect area = options.sheet.area(options.dpi);
    QImage dots = blankDots(QSize(dotsOf(object.width), dotsOf(object.height)).boundedTo(2 * area.size()));
    ImageCanvas canvas(dots, options.dpi);
    PictureFiles pictures;
    DesignPainter(layout, page, canvas, pictures).DrawObjects();

    const QPoint place =
        QPoint(int(scaleHalfEven(object.left, options.dpi, 96)), int(scaleHalfEven(object.top, options.dpi, 96))) -
        area.topLeft();
    QPoint at = options.inPlace ? place : cornerInArea(options.sheet, options.corner, options.dpi);
    if (at.x() < 0 || at.y() < 0) { // what lies left of the area or above it can't be printed
        const QPoint lost(std::max(0, -at.x()), std::max(0, -at.y()));
        dots = cutDots(dots, {lost, QSize(dots.width() - lost.x(), dots.height() - lost.y()).expandedTo({1, 1})});
        at += lost;
    }
    PclStream out;
    out.isFine = options.dpi > 300;
    if (options.load)
        out.put("\033&f", options.macro, "Y").put("\033&f0X");
    if (options.resolution) {
        out.rasterResolution(options.dpi);
        out.unit(options.dpi);
    }
    out.raster(dots, dots.rect(), at);
    if (options.load)
        out.put("\033&f1X\033&f10X");
    return replaceFile(file, out.bytes);
}
