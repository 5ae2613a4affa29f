#include "printing/traydialogs.h"

#include "drivers/catalogue.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <QListWidget>

static constexpr int LongestFinishCode = 20;

static QString fourDigits(int number)
{
    return QStringLiteral("%1").arg(number, 4, 10, QChar(u'0'));
}

QStringList trayNames(const std::vector<TrayDescription> &trays)
{
    QStringList names;
    for (const TrayDescription &tray : trays)
        names += QStringLiteral("%1 - %2").arg(tray.code).arg(tray.name);
    return names;
}

Value<int> trayValue(int &code, const std::vector<TrayDescription> &trays)
{
    return Value<int>(code).as<int>([&trays](int code) { return trayPlace(trays, code); },
                                    [&trays](int place) { return trays[size_t(place)].code; });
}

// ---- Trays of a job

static QString keyOf(const CopyTray &copy)
{
    return QStringLiteral("%1%2=").arg(copy.code, 2, 10, QChar(u'0')).arg(copy.copy, 2, 10, QChar(u'0'));
}

Result<> shortenTrayList(QString &trayList)
{
    constexpr int Longest = 255; // the column's width
    QString lines;
    for (const QString &line : linesOf(trayList))
        if (line.size() > 5 && line.mid(5).trimmed() != QLatin1String("0000"))
            lines += line + QStringLiteral("\r\n");
    trayList = lines;
    if (lines.size() <= Longest)
        return {};
    return Error{"As bandejas escolhidas para as vias das páginas não cabem no projeto. Deixe mais "
                 "vias com a bandeja do projeto."};
}

TFrmBandejas::TFrmBandejas(QString &trayList, const std::vector<PageRecord> &pages,
                           const std::vector<TrayDescription> &trays, QWidget *owner)
    : ListForm("Custom Page", owner), trayList(trayList), trays(trays)
{
    readTrays(pages);
    aligned(lines(
        "ListBox1", "PÁGINA.VIA = BANDEJA FINISHCODE", [this] { return shown(); }, chosen));

    const auto row = [this]() -> CopyTray & { return copies[size_t(qMax(0, chosen))]; };
    beginGroup("Dispositivos de Armazenamento de Papel");
    beginLine();
    choice("tipobin", "&Bandeja:", trayNames(trays),
           {[this, row] { return trayPlace(this->trays, row().tray); },
            [this, row](int place) { row().tray = place < 0 ? 0 : this->trays[size_t(place)].code; }});
    btnlimpar = button("btnlimpar", "&Limpar", [row]() -> Result<> {
        row().tray = 0;
        return {};
    });
    endLine();
    endGroup();
    beginGroup("Escape PCL Finish Code");
    note("Fica guardado no projeto; a impressão não o envia.");
    beginLine();
    QLineEdit *code =
        text("vtfc", "<&ESC>", {[row] { return row().finish; }, [row](const QString &now) { row().finish = now; }},
             LongestFinishCode);
    code->setMinimumWidth((LongestFinishCode + 2) * fontMetrics().averageCharWidth());
    btfc = button("btfc", "Li&mpar", [row]() -> Result<> {
        row().finish.clear();
        return {};
    });
    endLine();
    endGroup();
    helpTopic("vejaprinter");
    confirm("Button1", "Con&Firma", [this] { return apply(); });
    cancel("Button2", "&Cancela");
}

void TFrmBandejas::readTrays(const std::vector<PageRecord> &pages)
{
    const QStringList known = linesOf(trayList);
    for (const PageRecord &page : pages)
        for (int copy = 1; copy <= qMax(1, page.copies); ++copy) {
            CopyTray line{.page = page.description, .code = page.code, .copy = copy};
            const QString key = keyOf(line);
            for (const QString &text : known)
                if (text.startsWith(key)) {
                    line.tray = intOr(text.mid(key.size(), 4), 0);
                    line.finish = text.mid(key.size() + 4, LongestFinishCode).trimmed();
                    break;
                }
            if (trayPlace(trays, line.tray) < 0)
                line.tray = 0;
            copies.push_back(line);
        }
    if (copies.empty())
        copies.push_back({.page = "PAGE1"});
}

QStringList TFrmBandejas::shown() const
{
    QStringList texts;
    for (const CopyTray &copy : copies)
        texts += QStringLiteral("%1.%2 = %3 %4")
                     .arg(copy.page)
                     .arg(copy.copy, 2, 10, QChar(u'0'))
                     .arg(fourDigits(copy.tray), copy.finish)
                     .trimmed();
    return texts;
}

void TFrmBandejas::refresh()
{
    const CopyTray &copy = copies[size_t(qMax(0, chosen))];
    btnlimpar->setEnabled(copy.tray != 0);
    btfc->setEnabled(!copy.finish.isEmpty());
}

Result<> TFrmBandejas::apply()
{
    trayList.clear();
    for (const CopyTray &copy : copies)
        trayList += keyOf(copy) + fourDigits(copy.tray) + copy.finish.trimmed() + QStringLiteral("\r\n");
    return {};
}

// ---- Trays of a driver

TFrmBinSourse::TFrmBinSourse(std::vector<TrayDescription> &trays, QWidget *owner)
    : ListForm("Ajustes de Dispositivos de Armazenamento de Papel", owner), edited(trays)
{
    aligned(lines(
        "ListBox1", "COD.  Descrição",
        [this] {
            QStringList texts;
            for (const TrayDescription &tray : edited)
                texts += fourDigits(tray.code) + QStringLiteral("  ") + tray.name;
            return texts;
        },
        chosen));
    action("Button1", "&Alterar", [this] { return change(chosen); });
    action("Button2", "&Incluir", [this] { return change(int(edited.size())); });
    action("Button3", "&Excluir", [this] { return exclude(); });
    confirm("Button4", "Con&Firma", [this, &trays]() -> Result<> {
        trays = edited;
        return {};
    });
    cancel("Button5", "&Cancela");
}

static Error noneChosen()
{
    return Error{"Nenhum dispositivo foi selecionado"};
}

Result<> TFrmBinSourse::change(int place)
{
    if (place < 0)
        return noneChosen();
    if (TFrmAltBinSource(edited, place, this).exec() != Accepted)
        return Error::givenUp();
    chosen = place;
    return {};
}

Result<> TFrmBinSourse::exclude()
{
    if (chosen < 0 || size_t(chosen) >= edited.size())
        return noneChosen();
    if (!messages().confirm(this, "Confirma a exclusão do dispositivo selecionado?"))
        return Error::givenUp();
    auto removed = removeTray(edited, chosen);
    chosen = qMin(chosen, int(edited.size()) - 1);
    return removed;
}

TFrmAltBinSource::TFrmAltBinSource(std::vector<TrayDescription> &trays, int place, QWidget *owner) : Form({}, owner)
{
    const bool isNew = size_t(place) >= trays.size();
    setWindowTitle(isNew ? QStringLiteral("Incluir Dispositivo de Armazenamento de Papel")
                         : QStringLiteral("Alterar Dispositivo de Armazenamento de Papel"));
    if (!isNew) {
        code = trays[size_t(place)].code;
        description = trays[size_t(place)].name;
    }
    QSpinBox *cod = number("COD", "C&ódigo:", code, 1, 9999);
    cod->setEnabled(isNew);
    QLineEdit *name = text("DESCRICAO", "&Descrição:", description, 40);
    name->setMinimumWidth(42 * fontMetrics().averageCharWidth());
    confirm("Button1", "Con&Firma", [this, &trays, place, isNew, cod, name]() -> Result<> {
        auto done = isNew ? includeTray(trays, code, description) : renameTray(trays, place, description);
        if (!done)
            (description.trimmed().isEmpty() ? static_cast<QWidget *>(name) : cod)->setFocus();
        return done;
    });
    cancel("Button2", "&Cancela");
}
