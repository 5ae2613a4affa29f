#include "output/sheetformat.h"

#include "formats/datafile.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr int A3 = 8, A4 = 9, A5 = 11;

// The larger paper as it lies, in 1/96 inch and 1/10 mm. Its margins may take a third of it.
struct Paper
{
    int source, code;
    const char16_t *name;
    QSize size, tenths;
    int mostAcross, mostDown;
};
constexpr Paper papers[] = {{A4, A3, u"A3 (297 x 420 mm)", {1588, 1122}, {4201, 2969}, 516, 362},
                            {A5, A4, u"A4 (210 x 297 mm)", {1122, 794}, {2969, 2101}, 360, 252}};

bool isAcross(const PageGeometry &page)
{
    return page.orientation == 2 || page.orientation == 4;
}

// A frame runs along the margins of a page, so on the sheet each page brings its own.
ObjectRecord frameOf(const PageContent &page, const PageGeometry &before)
{
    ObjectRecord frame;
    frame.page = page.page.code;
    frame.type = ObjectKind::Box;
    frame.description = QStringLiteral("MOLDURA");
    frame.left = before.leftMargin;
    frame.top = before.topMargin;
    frame.width = before.width - before.leftMargin - before.rightMargin;
    frame.height = before.height - before.topMargin - before.bottomMargin;
    for (size_t side = 0; side < 4; ++side)
        frame.lines[side] = {page.page.frameColor, page.page.frameStyle, page.page.frameHeight};
    for (const ObjectRecord &object : page.objects) {
        frame.code = qMax(frame.code, object.code);
        frame.order = qMax(frame.order, object.order);
    }
    ++frame.code;
    ++frame.order;
    return frame;
}

void putOnSheet(PageContent &content, const ProjectRecord &project)
{
    PageRecord &page = content.page;
    const PageGeometry before = page.x;
    if (page.frame == 'S')
        content.objects.push_back(frameOf(content, before));
    page.frame = page.printLines = 'N';
    page.lineHor = page.lineVer = -1;
    page.x = pageGeometry(page, project);
    const PageGeometry &x = page.x;
    const bool across = isAcross(x);
    page.labelColumns = across ? 2 : 1;
    page.labelLines = across ? 1 : 2;
    // The second page begins where the first one ends: cells share what the margins leave.
    int &adjust = across ? page.adjustLeftBy : page.adjustTopBy;
    if (adjust == 0)
        adjust = int(scaleHalfEven(across ? x.leftMargin + x.rightMargin : x.topMargin + x.bottomMargin, 1, 2));
    page.formTop = page.topMargin;
    page.formLeft = page.leftMargin;
    page.formWidth = int(scaleHalfEven(x.width - x.leftMargin - x.rightMargin, 1, page.labelColumns));
    page.formHeight = int(scaleHalfEven(x.height - x.topMargin - x.bottomMargin, 1, page.labelLines));
    if (x.rotation == 90) // stored as the project's pages lie
        std::swap(page.formWidth, page.formHeight);
    page.x = pageGeometry(page, project);
}

struct PageText
{
    QByteArray begin, values;
};

// The line that begins a page, and its values. A page of one record may mark it, or not.
Result<PageText> textOf(PageBlocks &blocks, const TFileIndex &page)
{
    const auto block = blocks.read(page);
    if (!block)
        return block.error();
    QByteArray text;
    for (const char c : *block)
        if (c != '\r' && c != '\f' && c != '\0')
            text += c;
    PageText found;
    QByteArrayList lines = text.split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    for (const QByteArray &line : lines) {
        const auto is = [&line](const char *word) {
            return qstrnicmp(line.trimmed().constData(), word, qstrlen(word)) == 0;
        };
        if (found.begin.isEmpty() && is(DataFile::BeginPage))
            found.begin = line;
        else if (!is(DataFile::EndPage) && !is(DataFile::BeginRecord) && !is(DataFile::EndRecord))
            found.values += line + "\r\n";
    }
    return found;
}

void appendRecord(QByteArray &text, int number, const PageText &page)
{
    DataFile::appendBeginRecord(text, number);
    text += page.values;
    DataFile::appendEndRecord(text);
}

} // namespace

std::vector<Sheet> sheetsOf(int pages, const SheetFormat &format)
{
    std::vector<Sheet> sheets;
    const auto isBack = [&format](int number) { return format.duplex && format.swapped && number % 2 == 0; };
    const int whole = format.duplex ? 4 : 2; // pages of a sheet of paper
    const int paired = pages / whole * whole, rest = pages - paired;
    if (format.inDepth) {
        const int half = paired / 2;
        for (int i = 1; i <= half; ++i)
            sheets.push_back({i - 1, half + rest + i - 1, isBack(i)});
        for (int k = 1; k <= rest; ++k)
            sheets.push_back({half + k - 1, -1, isBack(k)});
        return sheets;
    }
    for (int i = 0; i < paired; i += whole) {
        if (format.duplex) {
            sheets.push_back({i, i + 2, false});
            sheets.push_back({i + 1, i + 3, isBack(2)});
        } else {
            sheets.push_back({i, i + 1, false});
        }
    }
    for (int k = 1; k <= rest; ++k)
        sheets.push_back({paired + k - 1, -1, isBack(k)});
    return sheets;
}

QString sheetFormatRefusal(const ProjectContent &project)
{
    const auto any = [&project](auto is) {
        return std::ranges::any_of(project.pages, [&](const PageContent &each) { return is(each.page); });
    };
    if (any([](const PageRecord &page) { return page.copies > 1; }))
        return QStringLiteral("Projetos com páginas de múltiplos vias não podem ser exportados");
    if (any([](const PageRecord &page) { return page.cells() > 1; }))
        return QStringLiteral("Projetos com páginas de múltiplos registros não podem ser exportados");
    const int paper = project.project.paperSize;
    if ((paper != A4 && paper != A5) || any([paper](const PageRecord &page) { return page.x.paperSize != paper; }))
        return QStringLiteral("Somente Formatos A4 e A5 podem ser exportados");
    if (project.project.typeProject != 'F')
        return QStringLiteral("Projetos do tipo Texto não podem ser exportados");
    return {};
}

// The resolution stays: lines are broken at it, and another one would break them elsewhere.
void putOnSheets(ProjectContent &content, const SheetFormat &format)
{
    ProjectRecord &project = content.project;
    const Paper &paper = project.paperSize == A4 ? papers[0] : papers[1];
    const bool across = project.orientation == 1;
    const auto lying = [across](QSize size) { return across ? size : size.transposed(); };
    project.paperSize = paper.code;
    project.paperName = QString::fromUtf16(paper.name);
    project.orientation = across ? 2 : 1;
    project.width = project.widthUtil = lying(paper.size).width();
    project.height = project.heightUtil = lying(paper.size).height();
    project.widthMm = lying(paper.tenths).width();
    project.heightMm = lying(paper.tenths).height();
    project.topMin = project.bottomMin = project.leftMin = project.rightMin = 0;
    project.leftMax = project.rightMax = across ? paper.mostAcross : paper.mostDown;
    project.topMax = project.bottomMax = across ? paper.mostDown : paper.mostAcross;
    project.duplex = !format.duplex ? 1 : format.alongTheTop ? 3 : 2;
    for (PageContent &page : content.pages)
        putOnSheet(page, project);
}

Result<> writeSheetData(DocumentRun &document, const SheetFormat &format, const QString &path,
                        const std::function<bool(int)> &goesOn)
{
    const PageIndex &index = document.index();
    PageBlocks firsts(index.data), seconds(index.data); // each reads ahead where it is
    return replaceFile(path, [&](QIODevice &device) -> Result<> {
        int done = 0;
        for (const Sheet &sheet : sheetsOf(index.count(), format)) {
            const auto first = textOf(firsts, index[sheet.first]);
            if (!first)
                return first.error();
            QByteArray text = first->begin + "\r\n";
            appendRecord(text, sheet.swapped ? 2 : 1, *first);
            if (sheet.second >= 0) {
                const auto second = textOf(seconds, index[sheet.second]);
                if (!second)
                    return second.error();
                if (!sameText(fromAnsi(first->begin), fromAnsi(second->begin)))
                    return Error{QStringLiteral("Internal Error: Erro de montagem em profundidade")};
                appendRecord(text, sheet.swapped ? 1 : 2, *second);
            }
            DataFile::appendEndPage(text);
            if (device.write(text) != text.size())
                return cannotWrite(path, device.errorString());
            if (++done % 1000 == 0 && goesOn && !goesOn(done))
                return Error::givenUp();
        }
        return {};
    });
}

Result<> writeSheetProject(const ProjectSession &session, const SheetFormat &format, const QString &path)
{
    ProjectContent content = session.content();
    putOnSheets(content, format);
    Host quiet;
    quiet.run.ShowMessages = 0;
    ProjectSession copy(quiet); // the open project stays as it is, whatever happens
    if (auto made = copy.CreateProjectTables(); !made)
        return made;
    if (auto filled = fillTables(copy.tables(), content); !filled)
        return filled;
    if (auto opened = copy.OpenProjectTables(); !opened)
        return opened;
    for (const QString &picture : filesIn(session.workFolder(), QStringLiteral("LVIMG*.*")))
        if (auto copied = keepAs(session.workFolder() + u'/' + picture, copy.workFolder() + u'/' + picture); !copied)
            return copied;
    if (auto written = copy.WriteLayoutIndex(); !written)
        return written;
    return copy.packWorkFolder(path, ArchiveKind::Run);
}
