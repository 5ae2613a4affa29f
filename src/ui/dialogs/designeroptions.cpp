#include "dialogs/designeroptions.h"

#include "platform/messages.h"
#include "platform/paths.h"

#include <QDir>

TFrmEscala::TFrmEscala(int &unit, int &zoom, QWidget *owner) : Form(QStringLiteral("Escala de Objetos"), owner)
{
    using namespace MeasureUnit;
    beginColumns();
    radio(QStringLiteral("Escala"), QStringLiteral("Escala"),
          {QStringLiteral("&Pixels"), QStringLiteral("P&olegadas"), QStringLiteral("C&m")},
          coded<int>(unit, {Pixels, Inches, Centimetres}));
    nextColumn();
    radio(QStringLiteral("escalazoom"), QStringLiteral("Escala de Zoom"),
          {QStringLiteral("&200%"), QStringLiteral("&150%"), QStringLiteral("12&5%")},
          coded<int>(zoom, {200, 150, 125}));
    endColumns();
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
    helpTopic(QStringLiteral("hkpEscaladeObjetos"));
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

TFrmPastaDefault::TFrmPastaDefault(QString &folder, QWidget *owner)
    : Form(QStringLiteral("Pasta Default de Projetos"), owner)
{
    note(QStringLiteral("Informe a Pasta default para arquivamento de projetos"));
    beginLine();
    auto *shown = text(QStringLiteral("Edit1"), {}, folder, 4096);
    shown->setReadOnly(true);
    shown->setMinimumWidth(40 * fontMetrics().averageCharWidth());
    button(QStringLiteral("Button1"), QStringLiteral("..."), [this, &folder]() -> Result<> {
        const QString chosen =
            messages().askFile(this, {.title = windowTitle(), .folder = folder, .chooseFolder = true});
        if (!chosen.trimmed().isEmpty())
            folder = QDir::toNativeSeparators(chosen);
        return {};
    })->setToolTip(QStringLiteral("Escolher a pasta"));
    endLine();
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"), [&folder]() -> Result<> {
        const QString wanted = folder.isEmpty() ? projectsFolder() : folder;
        if (!QDir().mkpath(wanted))
            return Error{QStringLiteral("Não foi possível criar a pasta \"%1\"").arg(wanted)};
        folder = wanted;
        return {};
    });
    helpTopic(QStringLiteral("vejasalvar"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

TFrmAutoSave::TFrmAutoSave(DesignerSettings &settings, QWidget *owner)
    : Form(QStringLiteral("Configuração de Salvamento Automático"), owner)
{
    radio(QStringLiteral("RadioGroup1"), QStringLiteral("Salvamento Automátivo"),
          {QStringLiteral("&Ligado"), QStringLiteral("&Desligado")},
          coded<bool>(settings.AutoSaveEnabled, {true, false}), 2);
    unit(number(QStringLiteral("vtempo"), QStringLiteral("&Tempo para Salvamento"), settings.AutoSaveMinutes, 1, 60),
         QStringLiteral("(minutos)"));
    yesNo(QStringLiteral("RadioGroup2"), QStringLiteral("Pedir Confirmação"), settings.AutoSaveConfirm);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"),
            [&settings] { return settings.saveAutoSave(); });
    helpTopic(QStringLiteral("vejasalvar"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

TFrmAlterarFormato::TFrmAlterarFormato(int &Rotation, int &PaperCode, QWidget *owner)
    : Form(QStringLiteral("Alterar formato de papel"), owner)
{
    const QList<int> papers{1, 5, 7, 8, 9, 11}, rotations{0, 1, 90};
    const Value<int> paper = coded<int>(PaperCode, papers), rotation = coded<int>(Rotation, rotations);
    radio(QStringLiteral("RadioGroup1"), QStringLiteral("Formato Selecionado"),
          {QStringLiteral("Letter"), QStringLiteral("Legal"), QStringLiteral("Executive"), QStringLiteral("A3"),
           QStringLiteral("A4"), QStringLiteral("A5")},
          paper, 3);
    radio(QStringLiteral("RadioGroup2"), QStringLiteral("Formato Selecionado"),
          {QStringLiteral("Normal"), QStringLiteral("Invertida"), QStringLiteral("Orientação Invertida (Port/Land)")},
          rotation);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&Firma"), [=]() -> Result<> {
        paper.set(paper.get()); // what is shown, also for a code that the lists don't have
        rotation.set(rotation.get());
        return {};
    });
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}
