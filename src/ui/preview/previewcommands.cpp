#include "previewcommands.h"

#include "preview/previewwindow.h"
#include "window/about.h"
#include "window/help.h"

#include <QScrollArea>
#include <QScrollBar>

namespace {

Handler done(std::function<void()> work)
{
    return [work = std::move(work)]() -> Result<> { return work(), Result<>(); };
}

} // namespace

CommandGroup previewFileCommands(TFrmPreview &preview)
{
    const auto loaded = [&preview] { return preview.currentPage() > 0; };
    const auto mayChoose = [&preview] { return preview.host.run.AllowDataFileChoice.value_or(true); };
    return {.name = "Item1",
            .text = "&Arquivo",
            .lines = {{.name = "Item1_0",
                       .text = "&Salvar Como",
                       .icon = "document-save-as",
                       .enabled = loaded,
                       .run = [&preview] { return preview.saveAs(); }},
                      {.name = "Item1_1",
                       .text = "&Arquivo de Dados",
                       .key = Qt::Key_F2,
                       .icon = "document-open",
                       .button = "btnDados",
                       .enabled = mayChoose,
                       .run = [&preview] { return preview.chooseDataFile(); }},
                      {.name = "item1_4",
                       .text = "Arquivo de Dados via FTP",
                       .icon = "document-open-remote",
                       .button = "btndadosftp",
                       .enabled = [&preview, mayChoose] { return mayChoose() && preview.readsFiles(); },
                       .run = [&preview] { return preview.fetchDataFile(); }},
                      {},
                      {.name = "Item1_12",
                       .text = "Impressão Programada",
                       .icon = "document-print-direct",
                       .button = "btnprintprog",
                       .enabled =
                           [&preview, loaded] {
                               const QString &archive = preview.host.run.ProjectFile; // keeps their history
                               return loaded() && archiveKindOf(archive) == ArchiveKind::Document;
                           },
                       .run = [&preview] { return preview.printByLots(); }},
                      {.name = "Item1_2",
                       .text = "&Impressão",
                       .key = Qt::Key_F4,
                       .icon = "document-print",
                       .button = "btnprint",
                       .enabled = [&preview, loaded] { return loaded() && preview.askPrintSettings; },
                       .run = [&preview] { return preview.print(); }},
                      {.name = "Item1_3",
                       .text = "&Exportação",
                       .key = Qt::Key_F5,
                       .icon = "document-export",
                       .button = "btnexporta",
                       .enabled = loaded,
                       .run = [&preview] { return preview.exportPages(); }},
                      {.name = "Item1_11",
                       .text = "Exportação em novo Formato",
                       .enabled = loaded,
                       .run = [&preview] { return preview.exportSheets(); }},
                      {},
                      {.name = "Item1_9",
                       .text = "&Envio de Email",
                       .key = Qt::Key_F6,
                       .icon = "mail-send",
                       .button = "btnemail",
                       .enabled = loaded,
                       .run = [&preview] { return preview.SendDocuments(false); }},
                      {.name = "Item1_10",
                       .text = "&Configuração de Email",
                       .run = [&preview] { return preview.configureMail(); }},
                      {.name = "Item1_13",
                       .text = "Exportação de Múltiplos Arquivos",
                       .key = Qt::Key_F7,
                       .icon = "folder-sync",
                       .button = "btnftp",
                       .enabled = loaded,
                       .run = [&preview] { return preview.SendDocuments(true); }},
                      {},
                      {.name = "Item1_7",
                       .text = "&Localizar",
                       .key = QKeySequence("Ctrl+F"),
                       .icon = "edit-find",
                       .button = "btnlocalizar",
                       .enabled = loaded,
                       .run = [&preview] { return preview.Localizar(); }},
                      {.name = "Item1_8",
                       .text = "Localizar &Proxima",
                       .key = Qt::Key_F3,
                       .enabled = loaded,
                       .run = [&preview] { return preview.FindText(false); }},
                      {},
                      {.name = "Item1_5", .text = "Sai&r", .icon = "application-exit", .run = done([&preview] {
                                                                                           preview.close();
                                                                                       })}}};
}

CommandGroup previewPageCommands(TFrmPreview &preview)
{
    const auto loaded = [&preview] { return preview.currentPage() > 0; };
    const auto hasPrior = [&preview] { return preview.currentPage() > 1; };
    const auto hasNext = [&preview] {
        return preview.currentPage() > 0 && preview.currentPage() < preview.pageCount();
    };
    const auto marked = [&preview, loaded] { return loaded() && preview.showsMarks(); };
    return {.name = "pages",
            .text = "&Página",
            .lines = {{.name = "btnfirstpage",
                       .text = "&Primeira Página",
                       .icon = "go-first",
                       .button = "btnfirstpage",
                       .enabled = loaded,
                       .run = done([&preview] { preview.showPage(1); })},
                      {.name = "btnpriorpage",
                       .text = "Página &Anterior",
                       .key = QKeySequence("Ctrl+Left"),
                       .icon = "go-previous",
                       .button = "btnpriorpage",
                       .enabled = hasPrior,
                       .run = done([&preview] { preview.showPage(preview.currentPage() - 1); })},
                      {.name = "btnlocpage",
                       .text = "&Localiza Pagina",
                       .button = "btnlocpage",
                       .enabled = loaded,
                       .run = [&preview] { return preview.choosePage(); }},
                      {.name = "btnnextpage",
                       .text = "P&róxima Página",
                       .key = QKeySequence("Ctrl+Right"),
                       .icon = "go-next",
                       .button = "btnnextpage",
                       .enabled = hasNext,
                       .run = done([&preview] { preview.showPage(preview.currentPage() + 1); })},
                      {.name = "btnlastpage",
                       .text = "&Última Página",
                       .icon = "go-last",
                       .button = "btnlastpage",
                       .enabled = loaded,
                       .run = done([&preview] { preview.showPage(preview.pageCount()); })},
                      {},
                      {.name = "TCTRLUP",
                       .text = "Marca o Texto A&nterior",
                       .key = QKeySequence("Ctrl+Up"),
                       .enabled = marked,
                       .run = [&preview] { return preview.stepRegion(false); }},
                      {.name = "TCTRLDOWN",
                       .text = "Marca o Próximo &Texto",
                       .key = QKeySequence("Ctrl+Down"),
                       .enabled = marked,
                       .run = [&preview] { return preview.stepRegion(true); }},
                      {.name = "TDEL",
                       .text = "&Desmarca",
                       .key = Qt::Key_Delete,
                       .enabled = [&preview, marked] { return marked() && preview.zoom() != TFrmPreview::Fitted; },
                       .run = done([&preview] { preview.clearMarks(); })}}};
}

CommandGroup previewZoomCommands(TFrmPreview &preview)
{
    const auto zoom = [&preview](int code, const char *name, const char *text, const char *hint) {
        return Command{.name = QLatin1String(name),
                       .text = QString::fromUtf8(text),
                       .button = QLatin1String(name),
                       .hint = QString::fromUtf8(hint),
                       .enabled = [&preview, code] { return preview.currentPage() > 0 && preview.zoom() != code; },
                       .run = done([&preview, code] { preview.setZoom(code); })};
    };
    return {.name = "zoom",
            .text = "&Zoom",
            .lines = {zoom(25, "btnzoom25", "&25%", "Zoom de 25%"), zoom(50, "btnzoom50", "&50%", "Zoom de 50%"),
                      zoom(75, "btnzoom75", "&75%", "Zoom de 75%"), zoom(100, "btnzoom100", "&100%", "Tamanho real"),
                      zoom(125, "btnzoom150", "12&5%", "Zoom de 125%"),
                      zoom(TFrmPreview::Fitted, "btnzoom150M", "&All", "Largura da janela")}};
}

CommandGroup previewHelpCommands(TFrmPreview &preview)
{
    return {.name = "Item2",
            .text = "Aj&uda",
            .lines = {{.name = "Item2_1",
                       .text = "Aj&uda do Lumivarta",
                       .key = Qt::Key_F1,
                       .icon = "help-contextual",
                       .run = done([] { showHelp("hkpmPreviewdeImpressao"); })},
                      {.name = "Item2_2",
                       .text = "&Sobre o Sistema",
                       .icon = "help-about",
                       .run = done([&preview] { TFrmsobre("Lumivarta Preview", &preview).exec(); })}}};
}

CommandGroup previewKeyCommands(TFrmPreview &preview)
{
    const auto key = [](const char *name, const char *text, const char *keys, std::function<void()> work) {
        return Command{.name = QLatin1String(name),
                       .text = QLatin1String(text),
                       .key = QKeySequence(QLatin1String(keys)),
                       .run = done(std::move(work))};
    };
    const auto scroll = [&preview](int across, int down) {
        return [&preview, across, down] {
            QScrollBar *horizontal = preview.fundo->horizontalScrollBar(),
                       *vertical = preview.fundo->verticalScrollBar();
            horizontal->setValue(horizontal->value() + across);
            vertical->setValue(vertical->value() + down);
        };
    };
    constexpr int Line = 12, Page = 192, End = 1 << 20;
    return {.name = "ESCAPE_MENU",
            .lines = {key("TESCAPE", "ESCAPE", "Esc", [&preview] { preview.close(); }),
                      key("tup", "Up", "Up", scroll(0, -Line)), key("tdown", "Down", "Down", scroll(0, Line)),
                      key("tleft", "Left", "Left", scroll(-Line, 0)), key("tright", "Right", "Right", scroll(Line, 0)),
                      key("TPageUp", "PageUp", "PgUp", scroll(0, -Page)),
                      key("TPageDown", "PageDown", "PgDown", scroll(0, Page)),
                      key("TCtrlPageUp", "Ctrl+PageUp", "Ctrl+PgUp", scroll(-Page, 0)),
                      key("TCtrlPageDown", "Ctrl+PageDown", "Ctrl+PgDown", scroll(Page, 0)),
                      key("THome", "Home", "Home", scroll(-End, -End)), key("TEnd", "End", "End", scroll(End, End))}};
}
