#include "preview/sheetform.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QDir>
#include <QFileInfo>
#include <QLabel>

TFrmConvFormato::TFrmConvFormato(const ProjectContent &project, const QString &openFile, SheetFormat &chosen,
                                 QString &file, QWidget *owner)
    : Form("Exportação em novo Formato", owner), opened(openFile), refusal(sheetFormatRefusal(project)), format(chosen),
      target(file)
{
    const bool isPossible = refusal.isEmpty();
    format.inDepth = isPossible;
    format.duplex = isPossible && project.pages.size() >= 2;
    beginLine("Arquivo de Exportação QDX");
    QLineEdit *Edit1 = text("Edit1", {}, target, 4096);
    Edit1->setReadOnly(true);
    Edit1->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    QPushButton *SpeedButton1 = button("SpeedButton1", "...", [this] { return chooseTarget(); });
    SpeedButton1->setToolTip("Escolhe o arquivo");
    endLine();
    choices = {Edit1, SpeedButton1,
               radio("RadioGroup1", "Tipo de Conversão",
                     {project.project.paperSize == 11 ? QStringLiteral("Convert Formato A5 para A4")
                                                      : QStringLiteral("Convert Formato A4 para A3")},
                     conversion),
               check("CheckBox1", "Conversão em &Profundidade", format.inDepth),
               check("CheckBox2", "&Duplex", format.duplex)};
    choices[3]->setToolTip("A pilha impressa é cortada ao meio, e as duas metades ficam em ordem");
    beginColumns();
    RadioGroup2 = radio("RadioGroup2", "Verso", {"João x Maria", "Maria x João"}, order);
    nextColumn();
    RadioGroup3 = radio("RadioGroup3", "Direção", {"Vertic. Duplex", "Horiz. Duplex"}, direction);
    endColumns();
    helpTopic("hkpmPreviewdeImpressao");
    note(refusal)->setObjectName("StatusBar1");
    Button1 = confirm("Button1", "Con&Firma", [this] { return mayWrite(); });
    cancel("Button2", "&Cancela");
}

void TFrmConvFormato::refresh()
{
    const bool isPossible = refusal.isEmpty();
    for (QWidget *each : choices)
        each->setEnabled(isPossible);
    Button1->setEnabled(isPossible);
    RadioGroup2->setEnabled(isPossible && format.duplex);
    RadioGroup3->setEnabled(isPossible && format.duplex);
    format.swapped = format.duplex && order == 1;
    format.alongTheTop = format.duplex && direction == 1;
}

Result<> TFrmConvFormato::chooseTarget()
{
    const QString file =
        messages().askFile(this, {.title = "Arquivo QDX (Lumivarta Viewer)",
                                  .filter = "*.qdx|*.qdx",
                                  .folder = target.isEmpty() ? QFileInfo(opened).path() : QFileInfo(target).path(),
                                  .name = QFileInfo(target).fileName(),
                                  .extension = "qdx",
                                  .save = true,
                                  .mayExist = true});
    if (file.isEmpty())
        return Error::givenUp();
    if (sameFile(file, opened))
        return Error{"Arquivo original não pode ser regravado"};
    if (!sameText(QFileInfo(file).suffix(), u"qdx"))
        return Error{"Extensão de Arquivo inválida."};
    target = file;
    return {};
}

// An older file stays until the new one is whole.
Result<> TFrmConvFormato::mayWrite()
{
    if (target.trimmed().isEmpty())
        return Error{"Arquivo de Exportação QDX não foi informado"};
    const QString shown = QDir::toNativeSeparators(target);
    const QFileInfo file(target);
    if (file.exists()) {
        const Question question{.text = QStringLiteral("Arquivo \"%1\" já existente, deseja sobrepo-lo?").arg(shown),
                                .replacesFile = true};
        if (messages().ask(this, question) != Answer::Yes)
            return Error::givenUp();
        return file.isFile() && !isProtected(target)
                   ? Result<>()
                   : Error{QStringLiteral("Não foi possível excluir o Arquivo \"%1\".").arg(shown)};
    }
    return QFileInfo(file.path()).isDir() && QFileInfo(file.path()).isWritable()
               ? Result<>()
               : Error{QStringLiteral("Não foi possível criar o Arquivo \"%1\".").arg(shown)};
}
