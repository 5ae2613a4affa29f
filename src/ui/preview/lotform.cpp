#include "controls/listitems.h"
#include "platform/text.h"
#include "preview/lotforms.h"

#include <QFileInfo>
#include <QFontDatabase>
#include <QLabel>
#include <QListWidget>
#include <QScopeGuard>

namespace {

QString PadText(const QString &text, int width, bool LeftAlign = false)
{
    const QString cut = text.trimmed().left(width);
    return LeftAlign ? cut.leftJustified(width) : cut.rightJustified(width);
}

QString PadText(int number, int width)
{
    return PadText(QString::number(number), width);
}

} // namespace

Tfrmprintprog::Tfrmprintprog(DocumentRun &run, ProjectSession &open, const AskPrintSettings &askSettings,
                             QWidget *owner)
    : ListForm("Impressão Programada", owner), document(run), session(open), ask(askSettings),
      archive(open.host.run.ProjectFile, open.host.job.DataFileName)
{
    const auto columns = [this](const QString &names) {
        QLabel *above = note(names);
        above->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        above->setIndent(4); // as far in as the lines of a list
    };
    columns("Lote      Pg.Ini  Pg.Fim  Status");
    ListBox1 = lines(
        "ListBox1", {}, [this] { return shownLots(); }, chosen);
    aligned(ListBox1);
    historyName = note({});
    columns("Pg.Ini  Pg.Fim  Data Início       Data Finalização  Impressora");
    ListBox2 = new QListWidget(this);
    aligned(ListBox2);
    ListBox2->setMinimumSize(86 * ListBox2->fontMetrics().averageCharWidth(), 8 * fontMetrics().height());
    field("ListBox2", {}, ListBox2);

    Button3 = action("Button3", "&Imprimir Lote Selecionado", [this] { return printSelected(); });
    Button4 = action("Button4", "&Relatório de Impressão ", [this] { return report(); });
    Button2 = action("Button2", {}, [this] { return initialise(); });
    finish("Button1", "&Encerrar Programação");
    helpTopic("hkpmPreviewdeImpressao");
    attempt([this]() -> Result<> {
        auto settled = settleInterrupted();
        const auto read = archive.read();
        takeHistory(read ? *read : LotHistory());
        return settled ? read ? settled : read.error() : settled;
    });
    choose(0);
}

void Tfrmprintprog::reject()
{
    if (!isPrinting)
        ListForm::reject();
}

void Tfrmprintprog::takeHistory(LotHistory now)
{
    history = std::move(now);
    lots = history.lots();
}

// The first lot from there on that is not finished, else the first of all.
void Tfrmprintprog::choose(int place)
{
    const int count = int(lots.size());
    place = place < 0 || place >= count ? 0 : place;
    for (int i = 0; i < count; ++i)
        if (const int each = (place + i) % count; !lots[size_t(each)].isFinished) {
            chosen = each;
            return;
        }
    chosen = count > 0 ? place : -1;
}

QStringList Tfrmprintprog::shownLots() const
{
    QStringList texts;
    for (const PrintLot &lot : lots)
        texts += PadText(lot.name, 8, true) + QLatin1String("  ") + PadText(lot.first, 6) + QLatin1String("  ") +
                 PadText(lot.last, 6) + QLatin1String("  ") +
                 (lot.isFinished ? QStringLiteral("FINALIZADO") : QStringLiteral("EM ABERTO"));
    return texts;
}

QStringList Tfrmprintprog::shownRuns() const
{
    QStringList texts;
    if (chosen >= 0)
        for (const LotRun &run : history.runs(lots[size_t(chosen)].name))
            texts += PadText(run.first, 6) + QLatin1String("  ") + PadText(run.last, 6) + QLatin1String("  ") +
                     PadText(run.begun, 16) + QLatin1String("  ") + PadText(run.ended, 16) + QLatin1String("  ") +
                     run.target;
    return texts;
}

void Tfrmprintprog::refresh()
{
    const bool hasLots = !lots.empty();
    historyName->setText(chosen < 0 ? QStringLiteral("O documento ainda não está dividido em lotes.")
                                    : QStringLiteral("Histórico de Impressão do ") + lots[size_t(chosen)].name);
    setItems(ListBox2, shownRuns());
    Button2->setText(hasLots ? QStringLiteral("Reini&cializar Programação")
                             : QStringLiteral("Ini&cializar Programação"));
    for (QWidget *each : std::initializer_list<QWidget *>{ListBox1, ListBox2, Button2})
        each->setEnabled(!isPrinting);
    if (auto *Button1 = findChild<QPushButton *>("Button1"))
        Button1->setEnabled(!isPrinting);
    for (QWidget *each : std::initializer_list<QWidget *>{Button3, Button4})
        each->setEnabled(hasLots && !isPrinting);
}

Result<> Tfrmprintprog::settleInterrupted()
{
    const auto run = archive.interrupted();
    if (!run)
        return {};
    if (auto held = archive.hold(); !held)
        return held;
    const auto released = qScopeGuard([this] { archive.release(); });
    return archive.settle(messages().confirm(
        this,
        QStringLiteral("O programa foi encerrado enquanto as páginas %1 a %2 do %3 eram enviadas à impressora %4. "
                       "Elas foram impressas?")
            .arg(run->first)
            .arg(run->last)
            .arg(run->lot, run->target)));
}

Result<> Tfrmprintprog::initialise()
{
    int paglote = lots.empty() ? 0 : lots.front().last - lots.front().first + 1;
    if (TFrminicializarlotes(paglote, document.pageCount(), !lots.empty(), document.layout().project.description, this)
            .exec() != Accepted)
        return Error::givenUp();
    if (auto held = archive.hold(); !held)
        return held;
    const auto released = qScopeGuard([this] { archive.release(); });
    LotHistory fresh;
    fresh.divide(document.pageCount(), paglote);
    auto written = archive.write(fresh);
    if (written)
        written = archive.takePlace();
    if (!written)
        return written;
    takeHistory(fresh);
    choose(0);
    return {};
}

Result<> Tfrmprintprog::printSelected()
{
    if (chosen < 0)
        return Error::givenUp();
    if (auto held = archive.hold(); !held)
        return held;
    const auto released = qScopeGuard([this] { archive.release(); });
    // Somebody else may have printed since.
    const QString name = lots[size_t(chosen)].name;
    auto now = archive.read();
    if (!now)
        return now.error();
    takeHistory(*now);
    const auto found = std::ranges::find(lots, name, &PrintLot::name);
    if (found == lots.end()) {
        choose(0);
        return Error{"A programação de lotes foi reinicializada"};
    }
    const PrintLot lot = *found;
    chosen = int(found - lots.begin());
    int from = history.nextPage(lot);
    if (from == 0 || lot.isFinished) {
        if (!messages().confirm(this, "Todas as Páginas deste Lote já foram impressas. Deseja "
                                      "reimprimir o Lote?"))
            return Error::givenUp();
        from = lot.first;
    }

    isPrinting = true;
    changed();
    (void)printLot(document, session, archive, lot, from, printSystem(), ask); // it has told what went wrong
    isPrinting = false;
    now = archive.read();
    if (!now)
        return now.error();
    takeHistory(*now);
    choose(chosen);
    return {};
}

Result<> Tfrmprintprog::report()
{
    const LotReport pages(history, document.layout().project.description,
                          QFileInfo(session.host.run.ProjectFile).fileName(), QDateTime::currentDateTime());
    TFrmRelatPrintProg(pages, this).exec();
    return {};
}

TFrminicializarlotes::TFrminicializarlotes(int &paglote, int MaxPages, bool Reinitialise, const QString &ResetPassword,
                                           QWidget *owner)
    : Form(Reinitialise ? QStringLiteral("Reinicializar Programação de Lotes")
                        : QStringLiteral("Inicializar Programação de Lotes"),
           owner),
      MinPages(LotHistory::smallestLot(MaxPages))
{
    if (Reinitialise) {
        note("Atenção!");
        QLabel *warning = note("A programação de lotes já se encontra inicilalizada, caso seja confirmada a sua "
                               "reiniciliazação todo o histórico de impressão será descartado.");
        warning->setWordWrap(true);
        warning->setMinimumWidth(56 * fontMetrics().averageCharWidth());
    }
    const auto pages = [](int count) {
        return QStringLiteral("%1 %2)").arg(count).arg(count == 1 ? QStringLiteral("página")
                                                                  : QStringLiteral("páginas"));
    };
    QSpinBox *size = number("paglote", "&Quantidade de Páginas de cada Lote:", paglote, 0, MaxPages);
    onLeave(size, [this, &paglote]() -> Result<> {
        if (paglote != 0)
            paglote = qMax(MinPages, paglote);
        return {};
    });
    note(QStringLiteral("(Quantidade Mínima: ") + pages(MinPages));
    note(QStringLiteral("(Quantidade Máxima: ") + pages(MaxPages));
    note(Reinitialise ? QStringLiteral("Confirma Reinicialização da Programação de Lotes?")
                      : QStringLiteral("Confirma Inicialização da Programação de Lotes?"));
    confirm("Button1", "Con&Firma", [this, &paglote, Reinitialise, ResetPassword]() -> Result<> {
        if (paglote == 0)
            return Error{"Quantidade de páginas dos Lote não foi informada"};
        if (!Reinitialise)
            return {};
        QString typed;
        if (TFrmSenhaProg(typed, this).exec() != Accepted)
            return Error::givenUp();
        return sameText(typed, ResetPassword) ? Result<>()
                                              : Error{"Senha para Reinicialização da Programação de Lotes inválida"};
    });
    cancel("Button2", "&Cancela");
}

TFrmSenhaProg::TFrmSenhaProg(QString &typed, QWidget *owner) : Form("Senha", owner)
{
    password("Edit1", "&Informe a senha para Reinicialização da Programação de Lotes:", typed);
    confirm("Button1", "Con&Firma");
    cancel("Button2", "&Cancela");
}
