/*
 * Small dialogs for designer settings: measure unit and zoom, the projects folder, automatic
 * saving, and paper format. Each constructor builds its controls directly on variables of the
 * caller, which must therefore outlive the dialog. Choices go through coded(), which pairs the
 * position of a radio button with a stored value. Work that goes beyond setting a variable, such
 * as creating the folder or saving the settings, is done in the confirm handler.
 */
#include "dialogs/designeroptions.h"

#include "platform/messages.h"
#include "platform/paths.h"

#include <QDir>

TFrmEscala::TFrmEscala(int &unit, int &zoom, QWidget *owner) : Form("Escala de Objetos", owner)
{
    using namespace MeasureUnit;
    beginColumns();
    // Captions and codes are paired by position, so both lists must be kept in the same order and
    // of the same length.
    radio("Escala", "Escala", {"&Pixels", "P&olegadas", "C&m"}, coded<int>(unit, {Pixels, Inches, Centimetres}));
    nextColumn();
    radio("escalazoom", "Escala de Zoom", {"&200%", "&150%", "12&5%"}, coded<int>(zoom, {200, 150, 125}));
    endColumns();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic("hkpEscaladeObjetos");
    help("btnajuda", "&Ajuda");
}

TFrmPastaDefault::TFrmPastaDefault(QString &folder, QWidget *owner) : Form("Pasta Default de Projetos", owner)
{
    note("Informe a Pasta default para arquivamento de projetos");
    beginLine();
    auto *shown = text("Edit1", {}, folder, 4096);
    shown->setReadOnly(true);
    shown->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    button("Button1", "...", [this, &folder]() -> Result<> {
        const QString chosen =
            messages().askFile(this, {.title = windowTitle(), .folder = folder, .chooseFolder = true});
        // A blank answer keeps the folder that was there.
        if (!chosen.trimmed().isEmpty())
            folder = QDir::toNativeSeparators(chosen);
        return {};
    })->setToolTip("Escolher a pasta");
    endLine();
    confirm("btnconfirma", "Con&Firma", [&folder]() -> Result<> {
        // An empty folder stands for projectsFolder(). mkpath() also creates missing parents and
        // succeeds if the folder already exists. On failure the error is returned before folder is
        // assigned.
        const QString wanted = folder.isEmpty() ? projectsFolder() : folder;
        if (!QDir().mkpath(wanted))
            return Error{QStringLiteral("Não foi possível criar a pasta \"%1\"").arg(wanted)};
        folder = wanted;
        return {};
    });
    helpTopic("vejasalvar");
    cancel("btncancela", "&Cancela");
}

TFrmAutoSave::TFrmAutoSave(DesignerSettings &settings, QWidget *owner)
    : Form("Configuração de Salvamento Automático", owner)
{
    radio("RadioGroup1", "Salvamento Automátivo", {"&Ligado", "&Desligado"},
          coded<bool>(settings.AutoSaveEnabled, {true, false}), 2);
    unit(number("vtempo", "&Tempo para Salvamento", settings.AutoSaveMinutes, 1, 60), "(minutos)");
    yesNo("RadioGroup2", "Pedir Confirmação", settings.AutoSaveConfirm);
    // Passes on the result of saveAutoSave(), so a failed save is reported as the handler's error.
    confirm("btnconfirma", "Con&Firma", [&settings] { return settings.saveAutoSave(); });
    helpTopic("vejasalvar");
    cancel("btncancela", "&Cancela");
}

TFrmAlterarFormato::TFrmAlterarFormato(int &Rotation, int &PaperCode, QWidget *owner)
    : Form("Alterar formato de papel", owner)
{
    // The codes are stored, not the positions: "A4" is the fifth caption and stores 9, and the
    // third rotation stores 90.
    const QList<int> papers{1, 5, 7, 8, 9, 11}, rotations{0, 1, 90};
    const Value<int> paper = coded<int>(PaperCode, papers), rotation = coded<int>(Rotation, rotations);
    radio("RadioGroup1", "Formato Selecionado", {"Letter", "Legal", "Executive", "A3", "A4", "A5"}, paper, 3);
    radio("RadioGroup2", "Formato Selecionado", {"Normal", "Invertida", "Orientação Invertida (Port/Land)"}, rotation);
    // Copies of paper and rotation are captured, because these locals are gone by the time the
    // button is pressed.
    confirm("btnconfirma", "Con&Firma", [=]() -> Result<> {
        paper.set(paper.get()); // what is shown, also for a code that the lists don't have
        rotation.set(rotation.get());
        return {};
    });
    cancel("btncancela", "&Cancela");
}
