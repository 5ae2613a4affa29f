#include "drivers/catalogue.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "store/columns.h"

#include <QDir>
#include <QFileInfo>

// A description file has a line "COLUMN=value" for each value of a row, in this order, and for each line of a list.
namespace {

enum class Kind { Lines, Number, Logical };
constexpr struct
{
    Column column;
    Kind kind;
} keys[] = {{PDRIVERS::CODPAPERS, Kind::Lines},    {PDRIVERS::PAPERNAMES, Kind::Lines},
            {PDRIVERS::PAPERSIZES, Kind::Lines},   {PDRIVERS::CODBINS, Kind::Lines},
            {PDRIVERS::BINNAMES, Kind::Lines},     {PDRIVERS::RESOLUTIONS, Kind::Lines},
            {PDRIVERS::PAPERSUTIL, Kind::Lines},   {PDRIVERS::DUPLEX, Kind::Number},
            {PDRIVERS::COPIAS, Kind::Number},      {PDRIVERS::TAMMAXX, Kind::Number},
            {PDRIVERS::TAMMAXY, Kind::Number},     {PDRIVERS::TAMMINX, Kind::Number},
            {PDRIVERS::TAMMINY, Kind::Number},     {PDRIVERS::DOWNLOADFONT, Kind::Logical},
            {PDRIVERS::BITMAPFONT, Kind::Logical}, {PDRIVERS::TECRASPRINTER, Kind::Logical},
            {PDRIVERS::TECPLOTTER, Kind::Logical}, {PDRIVERS::ORIENTATION, Kind::Number},
            {PDRIVERS::CUSTOMPAPER, Kind::Logical}};

constexpr int LongestValue = 100, LargestNumber = 9999;
constexpr qint64 LargestFile = 1 << 20;

QStringList valuesOf(const QStringList &lines, const char *key)
{
    const QString start = QLatin1String(key) + QLatin1String("=");
    QStringList values;
    for (const QString &line : lines)
        if (line.startsWith(start, Qt::CaseInsensitive))
            values += line.mid(start.size());
    return values;
}

// What the older program keeps of a printer that can't be asked. A paper's name, code, size, and margins.
QStringList builtInModel()
{
    static constexpr const char16_t *papers[][4] = {
        {u"0001", u"Letter 8 ½ x 11 in", u"21592794", u"060001320132015001500102010201240124"},
        {u"0005", u"Legal 8 ½ x 14 in", u"21593556", u"060001280128015001500102010201200120"},
        {u"0007", u"Executive 7 ¼ x 10 ½ in", u"18422667", u"060001260126015201510104010301260126"},
        {u"0009", u"A4 210 x 297 mm", u"21002969", u"060001300131014401450104010501220123"},
        {u"0011", u"A5 148 x 210 mm", u"14802100", u"060001260125015001500100010001200121"},
        {u"0013", u"B5 182 x 257 mm", u"18202570", u"060001260125015001490102010101200121"},
        {u"0014", u"Folio 8 ½ x 13 in", u"21593302", u"060001320132015001500102010201240124"},
        {u"0019", u"Envelope 9", u"09842254", u"060001300130015001500106010601200120"},
        {u"0020", u"Envelope 10", u"10472413", u"060001300130015601570100010101220122"},
        {u"0027", u"Envelope DL 110 x 220 mm", u"11002200", u"060001260127014701470107010701180119"},
        {u"0028", u"Envelope C5 162 x 229 mm", u"16202289", u"060001280127014601450106010501200119"},
        {u"0034", u"Envelope B5 176 x 250 mm", u"17592499", u"060001280127014401430102010101200119"},
        {u"0037", u"Envelope 7 ¾", u"09841905", u"060001300130015401540106010601220122"},
        {u"0257", u"Universal", u"21593598", u"060001300129015001500102010201220121"}};
    QStringList lines{QStringLiteral("DRIVERNAME=Lexmark E323")};
    const char *const lists[] = {"CODPAPERS=", "PAPERNAMES=", "PAPERSIZES=", "PAPERSUTIL="};
    for (size_t list = 0; list < std::size(lists); ++list)
        for (const auto &paper : papers)
            lines += QLatin1String(lists[list]) + QString::fromUtf16(paper[list]);
    for (const char *line : {"CODBINS=0001",
                             "CODBINS=0004",
                             "CODBINS=0006",
                             "CODBINS=0007",
                             "BINNAMES=Tray 1",
                             "BINNAMES=Manual Feed",
                             "BINNAMES=Man. Envelope",
                             "BINNAMES=Auto Select",
                             "RESOLUTIONS=06000600",
                             "RESOLUTIONS=03000300",
                             "DUPLEX=1",
                             "COPIAS=9999",
                             "TAMMAXX=2159",
                             "TAMMAXY=3599",
                             "TAMMINX=762",
                             "TAMMINY=762",
                             "DOWNLOADFONT=TRUE",
                             "BITMAPFONT=TRUE",
                             "TECRASPRINTER=TRUE",
                             "TECPLOTTER=TRUE",
                             "ORIENTATION=90",
                             "CUSTOMPAPER=FALSE"})
        lines += QLatin1String(line);
    return lines;
}

QString fileNameOf(const QString &driverName)
{
    QString name;
    for (const QChar c : driverName)
        if (c.unicode() < 0x80 && c.isLetterOrNumber())
            name += c;
    return (name.isEmpty() ? QStringLiteral("driver") : name) + QLatin1String(".vdr");
}

} // namespace

Result<> DriverCatalogue::ExportDriver()
{
    if (drivers.isEmpty())
        return Error{QStringLiteral("Nenhum Driver disponível para exportação")};
    const QString name = drivers.text(PDRIVERS::DRIVERNAME);
    if (auto agreed = agree(QStringLiteral("Confirma a exportação do Driver ") + name); !agreed)
        return agreed;
    QString text = QStringLiteral("DRIVERNAME=%1\r\n").arg(name);
    for (const auto &[column, kind] : keys) {
        QStringList values;
        if (kind == Kind::Lines)
            values = linesOf(drivers.text(column));
        else if (kind == Kind::Logical)
            values = {drivers.logical(column) ? QStringLiteral("TRUE") : QStringLiteral("FALSE")};
        else if (name == QLatin1String(DefaultDriverName) && column.name == PDRIVERS::TAMMAXX.name)
            values = {QString::number(LargestCustomSide)};
        else
            values = {QString::number(drivers.integer(column))};
        for (const QString &value : std::as_const(values))
            text += QLatin1String(column.name) + u'=' + value + QStringLiteral("\r\n");
    }
    const QString folder = folderNamed(QStringLiteral("DRIVERS"));
    if (!QFileInfo(folder).isDir())
        return Error{QStringLiteral("Não foi possível criar o diretório ") + QDir::toNativeSeparators(folder)};
    const QString path = folder + u'/' + fileNameOf(name), shown = QDir::toNativeSeparators(path);
    if (!replaceFile(path, toAnsi(text)))
        return Error{QStringLiteral("Erro na criação do arquivo ") + shown};
    messages().inform(owner, QStringLiteral("Arquivo %1 criado com sucesso.").arg(shown));
    return {};
}

Result<> DriverCatalogue::ImportDriverFile(const QString &FileName)
{
    if (!sameText(QFileInfo(FileName).suffix(), u"vdr"))
        return Error{QStringLiteral("Arquivo de Driver incorreto")};
    if (QFileInfo(FileName).size() > LargestFile)
        return Error{QStringLiteral("Arquivo de Driver inconsistente")};
    const auto content = readFile(FileName);
    return content ? import(linesOf(fromAnsi(*content))) : content.error();
}

Result<> DriverCatalogue::IncludeBuiltInModel()
{
    return import(builtInModel());
}

Result<> DriverCatalogue::import(const QStringList &lines)
{
    const QString name = valuesOf(lines, PDRIVERS::DRIVERNAME.name).value(0).trimmed();
    if (name.isEmpty())
        return Error{QStringLiteral("Arquivo de Driver inconsistente")};
    const bool isKnown = find(name);
    auto agreed = isKnown ? mayUpdate(name) : agree(QStringLiteral("Confirma a importação do Driver ") + name);
    if (!agreed)
        return agreed;
    if (!isKnown && !drivers.append())
        return Error{QStringLiteral("Arquivo de Driver inconsistente")};
    drivers.set(PDRIVERS::DRIVERNAME, name);
    for (const auto &[column, kind] : keys) {
        const QStringList values = valuesOf(lines, column.name);
        if (kind == Kind::Lines) {
            QString text;
            for (const QString &value : values)
                text += value.left(LongestValue) + QStringLiteral("\r\n");
            drivers.set(column, text);
        } else if (kind == Kind::Logical) {
            drivers.set(column, sameText(values.value(0), u"TRUE"));
        } else {
            drivers.set(column, qBound(0, intOr(values.value(0).trimmed(), 0), LargestNumber));
        }
    }
    if (name == QLatin1String(DefaultDriverName))
        drivers.set(PDRIVERS::TAMMAXX, LargestCustomSide);
    if (auto posted = post(); !posted)
        return posted;
    messages().inform(owner, QStringLiteral("Driver %1 importado com sucesso.").arg(name));
    return {};
}
