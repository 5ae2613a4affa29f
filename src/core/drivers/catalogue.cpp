#include "drivers/catalogue.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/referencetables.h"

#include <algorithm>

namespace {

const QString DefaultName = QString::fromLatin1(DefaultDriverName);

// These print into files or onto telephone lines, and say nothing of paper.
bool isVirtual(const QString &driverName)
{
    static const QStringList known{
        QStringLiteral("FOXIT READER PDF PRINTER DRIVER"), QStringLiteral("TIFF IMAGE PRINTER 10.0"),
        QStringLiteral("MICROSOFT XPS DOCUMENT WRITER"), QStringLiteral("MICROSOFT SHARED FAX DRIVER")};
    return known.contains(upper(driverName));
}

} // namespace

Result<> DriverCatalogue::open()
{
    const auto table = referenceTable(QStringLiteral("PDrivers"));
    if (!table)
        return table.error();
    drivers.setTable(*table);
    return {};
}

bool DriverCatalogue::find(const QString &name)
{
    return drivers.locate(QString::fromLatin1(PDRIVERS::DRIVERNAME.name), {name});
}

std::optional<Driver> DriverCatalogue::driver(const QString &name)
{
    return find(name.trimmed()) ? std::optional(driverFrom(drivers.row())) : std::nullopt;
}

Result<> DriverCatalogue::post()
{
    auto posted = drivers.post();
    if (!posted)
        drivers.cancel();
    return posted;
}

Result<> DriverCatalogue::agree(const QString &question) const
{
    return messages().confirm(owner, question) ? Result<>() : Error::givenUp();
}

Result<> DriverCatalogue::mayUpdate(const QString &name) const
{
    return agree(QStringLiteral("Driver %1 já está disponível para o Lumivarta. Deseja atualizalo?").arg(name));
}

void DriverCatalogue::IncludeAllDrivers(const std::vector<PrinterDescription> &printers, const QString &OnlyPrinter)
{
    for (const PrinterDescription &printer : printers) {
        if (!OnlyPrinter.isEmpty() && !sameText(printer.name, OnlyPrinter))
            continue;
        if (isVirtual(printer.driver))
            CopyDefaultDriver(printer.driver);
        else
            CaptureDriver(printer);
    }
}

bool DriverCatalogue::CaptureDriver(const PrinterDescription &printer)
{
    const auto captured = captureDriver(printer);
    if (!captured || find(captured->name) || !drivers.append())
        return false;
    writeDriver(drivers, *captured);
    return bool(post());
}

Result<> DriverCatalogue::IncludeDriver(const PrinterDescription &printer)
{
    if (isVirtual(printer.driver))
        return IncludeSpecial(printer);
    const bool isKnown = find(printer.driver.trimmed());
    if (isKnown)
        if (auto agreed = mayUpdate(printer.driver.trimmed()); !agreed)
            return agreed;
    const auto captured = captureDriver(printer);
    if (!captured)
        return captured.error();
    if (!isKnown && !drivers.append())
        return Error{QStringLiteral("Driver Incompatível")};
    writeDriver(drivers, *captured);
    return post();
}

Result<> DriverCatalogue::IncludeSpecial(const PrinterDescription &printer)
{
    auto agreed = agree(QStringLiteral(
        "Drivers incluidos através da rotina \"Inclusão Especial\", podem não funcionar corretamente. Favor informar à "
        "FRD a utilização desta rotina, especificando o Driver utilizado. Deseja prosseguir?"));
    if (!agreed)
        return agreed;
    if (printer.driver == QLatin1String("Lexmark E323"))
        return IncludeBuiltInModel();
    const QString name = printer.driver.trimmed();
    if (!find(DefaultName))
        return Error{QStringLiteral("Driver padrão Lumivarta Driver não foi localizado")};
    if (find(name))
        agreed = mayUpdate(name);
    return agreed ? copyDefault(name) : agreed;
}

bool DriverCatalogue::CopyDefaultDriver(const QString &DriverName)
{
    const QString name = DriverName.trimmed();
    return !name.isEmpty() && !find(name) && find(DefaultName) && copyDefault(name);
}

Result<> DriverCatalogue::copyDefault(const QString &name)
{
    auto pattern = driver(DefaultName);
    if (!pattern)
        return Error{QStringLiteral("Driver padrão Lumivarta Driver não foi localizado")};
    pattern->name = name;
    if (!find(name) && !drivers.append())
        return Error{QStringLiteral("Driver Incompatível")};
    writeDriver(drivers, *pattern);
    return post();
}

Result<> DriverCatalogue::DeleteDriver()
{
    if (drivers.isEmpty())
        return Error{QStringLiteral("Nenhum Driver disponível para exclusão")};
    if (drivers.text(PDRIVERS::DRIVERNAME) == DefaultName)
        return Error{QStringLiteral("Este Driver não poderá ser excluido")};
    auto agreed = agree(QStringLiteral("Confirma a Exclusão do Driver?"));
    if (agreed)
        drivers.remove();
    return agreed;
}

Result<> DriverCatalogue::mayEditTrays()
{
    if (drivers.isEmpty())
        return Error{QStringLiteral("Nenhum Driver disponível para edição")};
    if (drivers.text(PDRIVERS::DRIVERNAME) == DefaultName)
        return Error{QStringLiteral("Este Driver não poderá ser Alterado")};
    return {};
}

Result<> DriverCatalogue::setTrays(const std::vector<TrayDescription> &trays)
{
    if (auto allowed = mayEditTrays(); !allowed)
        return allowed;
    std::vector<TrayDescription> sorted = trays;
    std::ranges::stable_sort(sorted, {}, &TrayDescription::code);
    QString codes, names;
    for (const TrayDescription &tray : sorted) {
        codes += QStringLiteral("%1\r\n").arg(tray.code, 4, 10, QChar(u'0'));
        names += tray.name + QStringLiteral("\r\n");
    }
    drivers.set(PDRIVERS::CODBINS, codes);
    drivers.set(PDRIVERS::BINNAMES, names);
    return post();
}

Result<QString> WritePrinterDiagnostics(const std::vector<PrinterDescription> &printers)
{
    QStringList lines{QStringLiteral("Level = 4")};
    for (const PrinterDescription &printer : printers)
        lines += QStringLiteral("pPrinterName = ") + printer.name +
                 (printer.driver.isEmpty() ? QStringLiteral(" - Driver not found")
                                           : QStringLiteral(" - Driver: %1 - OK").arg(printer.driver));
    if (printers.empty())
        lines += QStringLiteral("No errors found");
    const QString path = inProgramFolder(QStringLiteral("lvdriver_log.txt"));
    const auto written = replaceFile(path, toAnsi(lines.join(QLatin1String("\r\n")) + QLatin1String("\r\n")));
    if (!written)
        return written.error();
    return path;
}

Result<> includeTray(std::vector<TrayDescription> &trays, int code, const QString &name)
{
    if (name.trimmed().isEmpty())
        return Error{QStringLiteral("Descrição do Dispositivo é obrigatória")};
    code = std::clamp(code, 1, 9999);
    if (std::ranges::any_of(trays, [code](const TrayDescription &tray) { return tray.code == code; }))
        return Error{QStringLiteral("Dispositivo já se encontra cadastrado")};
    trays.push_back({code, name.left(40), {}});
    return {};
}

Result<> renameTray(std::vector<TrayDescription> &trays, int index, const QString &name)
{
    if (index < 0 || size_t(index) >= trays.size())
        return Error{QStringLiteral("Nenhum dispositivo foi selecionado")};
    if (name.trimmed().isEmpty())
        return Error{QStringLiteral("Descrição do Dispositivo é obrigatória")};
    trays[size_t(index)].name = name.left(40);
    return {};
}

Result<> removeTray(std::vector<TrayDescription> &trays, int index)
{
    if (index < 0 || size_t(index) >= trays.size())
        return Error{QStringLiteral("Nenhum dispositivo foi selecionado")};
    trays.erase(trays.begin() + index);
    return {};
}
