#include "preview/sheetform.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <QDir>
#include <QFileInfo>
#include <QLabel>

TFrmConvFormato::TFrmConvFormato(const ProjectContent &project, const QString &openFile, SheetFormat &chosen,
                                 QString &file, QWidget *owner)
    : Form(QStringLiteral("Exportação em novo Formato"), owner), opened(openFile), refusal(sheetFormatRefusal(project)),
      format(chosen), target(file)
{
    const bool isPossible = refusal.isEmpty();
    format.inDepth = isPossible;
    format.duplex = isPossible && project.pages.size() >= 2;
    beginLine(QStringLiteral("Arquivo de Exportação QDX"));
    QLineEdit *Edit1 = text(QStringLiteral("Edit1"), {}, target, 4096);
    Edit1->setReadOnly(true);
    Edit1->setMinimumWidth(50 * fontMetrics().averageCharWidth());
    QPushButton *SpeedButton1 =
        button(QStringLiteral("SpeedButton1"), QStringLiteral("..."), [this] { return chooseTarget(); });
    SpeedButton1->setToolTip(QStringLiteral("Escolhe o arquivo"));
    endLine();
    choices = {Edit1, SpeedButton1,
               radio(QStringLiteral("RadioGroup1"), QStringLiteral("Tipo de Conversão"),
                     {project.project.paperSize == 11 ? QStringLiteral("Convert Formato A5 para A4")
                                                      : QStringLiteral("Convert Formato A4 para A3")},
                     conversion),
               check(QStringLiteral("CheckBox1"), QStringLiteral("Conversão em &Profundidade"), format.inDepth),
               check(QStringLiteral("CheckBox2"), QStringLiteral("&Duplex"), format.duplex)};
    choices[3]->setToolTip(QStringLiteral("A pilha impressa é cortada ao meio, e as duas metades ficam em ordem"));
    beginColumns();
    RadioGroup2 = radio(QStringLiteral("RadioGroup2"), QStringLiteral("Verso"),
                        {QStringLiteral("João x Maria"), QStringLiteral("Maria x João")}, order);
    nextColumn();
    RadioGroup3 = radio(QStringLiteral("RadioGroup3"), QStringLiteral("Direção"),
                        {QStringLiteral("Vertic. Duplex"), QStringLiteral("Horiz. Duplex")}, direction);
    endColumns();
    helpTopic(QStringLiteral("hkpmPreviewdeImpressao"));
    note(refusal)->setObjectName(QStringLiteral("StatusBar1"));
    Button1 = confirm(QStringLiteral("Button1"), QStringLiteral("Con&Firma"), [this] { return mayWrite(); });
    cancel(QStringLiteral("Button2"), QStringLiteral("&Cancela"));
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
        messages().askFile(this, {.title = QStringLiteral("Arquivo QDX (Lumivarta Viewer)"),
                                  .filter = QStringLiteral("*.qdx|*.qdx"),
                                  .folder = target.isEmpty() ? QFileInfo(opened).path() : QFileInfo(target).path(),
                                  .name = QFileInfo(target).fileName(),
                                  .extension = QStringLiteral("qdx"),
                                  .save = true,
                                  .mayExist = true});
    if (file.isEmpty())
        return Error::givenUp();
    if (sameFile(file, opened))
        return Error{QStringLiteral("Arquivo original não pode ser regravado")};
    if (!sameText(QFileInfo(file).suffix(), u"qdx"))
        return Error{QStringLiteral("Extensão de Arquivo inválida.")};
    target = file;
    return {};
}

// An older file stays until the new one is whole.
Result<> TFrmConvFormato::mayWrite()
{
    if (target.trimmed().isEmpty())
        return Error{QStringLiteral("Arquivo de Exportação QDX não foi informado")};
    const QString shown = QDir::toNativeSeparators(target);
    const QFileInfo file(target);
    if (file.exists()) {
        if (!messages().confirm(this, QStringLiteral("Arquivo \"%1\" já existente, deseja sobrepo-lo?").arg(shown)))
            return Error::givenUp();
        return file.isFile() && file.isWritable()
                   ? Result<>()
                   : Error{QStringLiteral("Não foi possível excluir o Arquivo \"%1\".").arg(shown)};
    }
    return QFileInfo(file.path()).isDir() && QFileInfo(file.path()).isWritable()
               ? Result<>()
               : Error{QStringLiteral("Não foi possível criar o Arquivo \"%1\".").arg(shown)};
}
