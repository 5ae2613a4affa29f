/*
 * Builds two text files of printer commands for a project, a profile and a sample, plus a batch
 * file that starts the print. ProfileWriter does its whole job in its constructor: first the loads
 * of masks, fonts and pictures, then one print function for each label cell of each page. Page
 * functions call a mask by the macro number it was loaded under, so both parts must take it from
 * the same extraction. All three files go out through writeLines, and a failed write comes back to
 * the caller as the Result.
 */
#include "drivers/kordexprofile.h"

#include "platform/files.h"
#include "platform/numberformat.h"
#include "platform/processes.h"
#include "platform/rounding.h"
#include "platform/text.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace {

const QString Rule(67, u'#');

// The last line gets its line end too. An empty string in the list makes an empty line, and an
// empty list an empty file.
Result<> writeLines(const QString &file, const QStringList &lines)
{
    QByteArray content;
    for (const QString &line : lines)
        content += toAnsi(line) + "\r\n";
    return replaceFile(file, content);
}

// The lists are complete once the constructor returns. Project and extraction are held by
// reference, so both must outlive the writer.
class ProfileWriter
{
public:
    ProfileWriter(const ProjectContent &project, const PclExtraction &extraction)
        : project(project), extraction(extraction)
    {
        profile << Rule << QStringLiteral("# Arquivo Profile - Projeto: ") + project.project.description << Rule
                << QString();
        loadFiles();
        for (const PageContent &page : project.pages)
            addPage(page);
    }

    QStringList profile, samples;

private:
    // Everything here stands between one .pinit and its .pend, ahead of the first page function.
    void loadFiles()
    {
        profile << Rule << QStringLiteral("# Funcao de Inicializacao da Impressora / Carga de Mascaras") << Rule
                << QStringLiteral(".pinit firstexec") << QStringLiteral(".fendline 3")
                << QStringLiteral(".fimpgr prn inicio.prn");
        for (const ExtractedMask &mask : extraction.masks)
            loadMacro(QStringLiteral("# Carga da Pagina: "), mask.title, mask.macro, mask.file);
        // Items are walked twice, so that fonts come before pictures whatever their order in the
        // list. Fonts also need extraction.softFonts, pictures do not.
        for (const ExtractedItem &item : extraction.items)
            if (item.kind == ExtractedItem::SoftFont && extraction.softFonts)
                profile << QString() << QStringLiteral("# Carga da Fonte: %1 ").arg(item.title)
                        << QStringLiteral(".fcmd mfid %1").arg(item.id) << load(item.file)
                        << QStringLiteral(".fcmd mfoper 5");
        for (const ExtractedItem &item : extraction.items)
            if (item.kind == ExtractedItem::ListPicture)
                loadMacro(QStringLiteral("# Carga do ImageItem: "), item.title, item.id, item.file);
        profile << QStringLiteral(".fgesc 300") << QStringLiteral(".pend");
    }
    static QString load(const QString &file) { return QStringLiteral(".fimpgr prn ") + file; }
    void loadMacro(const QString &what, const QString &title, int number, const QString &file)
    {
        profile << QString() << what + title + u' ' << QStringLiteral(".fmcrinit %1").arg(number) << load(file)
                << QStringLiteral(".fmcrend") << QStringLiteral(".fmcrper");
    }

    void addPage(const PageContent &page)
    {
        const PageRecord &record = page.page;
        // With 3 columns and 2 lines, cell 4 is row 1, column 1 when going by rows, and row 0,
        // column 2 otherwise. Neither count may be 0 while there are cells.
        const bool byRows = record.labelOrder == 'S';
        for (int cell = 0; cell < record.cells(); ++cell) {
            const int row = byRows ? cell / record.labelColumns : cell % record.labelLines;
            const int column = byRows ? cell % record.labelColumns : cell / record.labelLines;
            addCell(page, cell + 1, row, column);
        }
    }

    void addCell(const PageContent &page, int number, int row, int column)
    {
        const PageRecord &record = page.page;
        const bool isForm = project.project.typeProject == 'F', isLast = number == record.cells();
        QString title = QStringLiteral("# Funcao de Impressao da Pagina: ") + record.description;
        if (record.cells() > 1)
            title += QStringLiteral("/%1").arg(number);
        profile << QString() << Rule << title << Rule;

        // The counter runs on over all pages: after a first page of 4 cells, the next page begins
        // with .pfunc 5.
        QString function = QStringLiteral(".pfunc %1").arg(++functions);
        // For a form the bare line goes into both lists, so the sample names the function exactly
        // as the profile does. Other projects get the suffixes, and autopage only on the last cell
        // of a page.
        if (isForm)
            samples += function;
        else
            function += QLatin1String(record.onlyFirst == 'S' ? " firstexec" : " multexec") +
                        QLatin1String(isLast ? " autopage" : "");
        profile += function;

        const QPointF at = cellOffset(record, row, column);
        const QString offset = QStringLiteral(".foffset %1 %2").arg(fixedNumber(at.x(), 2), fixedNumber(at.y(), 2));
        profile += offset;
        // Masks are matched by page order, not by position in the list. A page without one gets no
        // call, and its offset is written just once.
        const auto mask = std::ranges::find(extraction.masks, record.order, &ExtractedMask::pageOrder);
        if (mask != extraction.masks.end())
            profile << QStringLiteral(".fmcrcall %1").arg(mask->macro) << offset;

        // The fields get the offset unrounded, while the .foffset line has two decimals.
        const FieldCommands fields = WriteFieldCommands(project, page, extraction, at);
        profile << fields.CommandList << QStringLiteral(".pend");
        samples += fields.SampleList;
        if (isForm && isLast)
            samples += QStringLiteral(".fpf");
    }

    // Inches, as the printer counts them.
    QPointF cellOffset(const PageRecord &page, int row, int column) const
    {
        // The cell size is rounded before it is multiplied: 800 over 3 cells gives 267, so cell 2
        // starts at 534. With an adjustment of 6 it becomes 546 if that is repeated, else 540, and
        // then 1/96 of that in inches.
        const auto place = [&](int cell, int length, int cells, int adjust, int direction) {
            // The first character of adjustEach is for columns, the second for rows. If it is
            // missing, mid gives an empty text and the adjustment counts once, from the second
            // cell on.
            const bool isRepeated = page.adjustEach.mid(direction, 1) == u"1";
            const int adjusted = isRepeated ? adjust * cell : cell > 0 ? adjust : 0;
            return double(cell * scaleHalfEven(length, 1, cells) + adjusted) / 96;
        };
        const PageGeometry &x = page.x;
        const double across =
                         place(column, x.width - x.leftMargin - x.rightMargin, page.labelColumns, page.adjustLeftBy, 0),
                     down = place(row, x.height - x.topMargin - x.bottomMargin, page.labelLines, page.adjustTopBy, 1);
        // In the other orientation the axes change places and the column offset turns negative:
        // across 2 and down 3 give (3, -2).
        return project.project.orientation == 1 ? QPointF(across, down) : QPointF(down, -across);
    }

    const ProjectContent &project;
    const PclExtraction &extraction;
    int functions = 0;
};

// A word of a batch file that is a name and nothing else, whatever characters it has.
QString batchWord(QString word)
{
    // A quote would end the quoted word early, and a line break would end the command.
    word.removeIf([](QChar c) { return c < u' ' || c == u'"'; });
    const bool isPlain = std::ranges::all_of(word, [](QChar c) {
        return (c.isLetterOrNumber() && c.unicode() < 0x80) || QStringView(u"\\:_-.").contains(c);
    });
    // Percent signs are expanded even within quotes, so they are doubled: "a 5%" becomes "a 5%%"
    // in its quotes. An empty word counts as plain and stays without quotes.
    return isPlain ? word : u'"' + word.replace(u'%', QLatin1String("%%")) + u'"';
}

} // namespace

Result<> WriteProfile(const ProjectContent &project, const PclExtraction &extraction, const QString &profileFile,
                      const QString &sampleFile)
{
    const ProfileWriter written(project, extraction);
    // If the sample fails, the profile is not touched. If only the profile fails, the new sample
    // stays.
    if (auto samples = writeLines(sampleFile, written.samples); !samples)
        return samples;
    return writeLines(profileFile, written.profile);
}

Result<> WriteDemoBatch(const PclExtraction &extraction, const QString &batchFile)
{
    // Only what stands before the first colon is kept, so "LPT2:" gives LPT2. If nothing is left,
    // lpt1 is used below.
    const QString port = extraction.port.section(u':', 0, 0).trimmed();
    return writeLines(batchFile, {QStringLiteral("echo off"),
                                  QStringLiteral("REM # Comando para impressao do formulario"),
                                  {},
                                  QStringLiteral("cd ") + batchWord(QDir::toNativeSeparators(extraction.folder)),
                                  QStringLiteral("kordex -dlaser -irelat.txt -pprofile.txt -w") +
                                      batchWord(port.isEmpty() ? QStringLiteral("lpt1") : port),
                                  QStringLiteral("pause")});
}

Result<> RunDemoBatch(const QString &batchFile)
{
    return openWithItsProgram(batchFile);
}
