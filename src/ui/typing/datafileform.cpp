#include "typing/datafileform.h"

#include "entry/samplelines.h"
#include "host/lvr.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QFileInfo>
#include <QHeaderView>
#include <QTableWidget>

TFrmDataFile::TFrmDataFile(const ProjectSession &project, const QString &file, QWidget *owner)
    : Form("Arquivo de Dados", owner), projectFile(file), StringGrid1(new QTableWidget(0, 2))
{
    StringGrid1->setHorizontalHeaderLabels({"Campo", "Linha do Arquivo"});
    StringGrid1->horizontalHeader()->setStretchLastSection(true);
    StringGrid1->setEditTriggers(QTableWidget::NoEditTriggers);
    StringGrid1->setSelectionBehavior(QTableWidget::SelectRows);
    StringGrid1->setMinimumSize(90 * fontMetrics().averageCharWidth(), 24 * fontMetrics().height());
    field("StringGrid1", {}, StringGrid1);
    FillSampleGrid(project.content());

    action("btnsalva", "&Salvar como Texto", [this] { return save(); });
    auto *show = action("btnexecuta", "&Mostrar no Projeto", [this] { return run(); });
    show->setEnabled(!projectFile.isEmpty());
    show->setToolTip("Mostra estes dados na última versão salva do projeto");
    finish("btnretorna", "&Retorna");
    helpTopic("arquivodedados");
}

void TFrmDataFile::FillSampleGrid(const ProjectContent &project)
{
    const std::vector<DataFileLine> lines = sampleLines(project);
    StringGrid1->setRowCount(int(lines.size()));
    for (int row = 0; row < int(lines.size()); ++row) {
        StringGrid1->setItem(row, 0, new QTableWidgetItem(lines[size_t(row)].subject));
        StringGrid1->setItem(row, 1, new QTableWidgetItem(lines[size_t(row)].text));
    }
    StringGrid1->resizeColumnToContents(0);
}

QByteArray TFrmDataFile::lines() const
{
    QByteArray text;
    for (int row = 0; row < StringGrid1->rowCount(); ++row)
        text += toAnsi(StringGrid1->item(row, 1)->text()) + "\r\n";
    return text;
}

Result<> TFrmDataFile::save()
{
    const QString file = messages().askFile(this, {.title = "Arquivo de Dados",
                                                   .filter = "Arquivos de Dados (*.txt)|*.txt",
                                                   .folder = QFileInfo(projectFile).path(),
                                                   .extension = "txt",
                                                   .save = true});
    return file.isEmpty() ? Result<>(Error::givenUp()) : replaceFile(file, lines());
}

// The runtime has the file to itself, and deletes it when it has been seen.
Result<> TFrmDataFile::run()
{
    const QString data = MakeTempFileName(".txt");
    if (auto written = replaceFile(data, lines()); !written)
        return written;
    TLvR runtime(this);
    runtime.LVProjeto = withExtension(projectFile, u"lvr");
    runtime.LVDatafile = data;
    runtime.LVKillFile = true;
    if (!runtime.Execute()) // it has told why
        QFile::remove(data);
    return {};
}
