#pragma once

#include "drivers/extractproject.h"
#include "platform/printers.h"
#include "printing/listform.h"
#include "store/projectsession.h"

// What both dialogs ask of a printer: it lends its paper, margins and resolutions. What they write is PCL in any case.
class ExtractionForm : public ListForm
{
protected:
    ExtractionForm(const QString &title, ProjectSession &project, PrintSystem &system, QWidget *owner);

    void printerFields();
    QPushButton *buttons(const Handler &extract);
    void refresh() override;
    bool hasPrinter() const { return printer >= 0; }
    int dpi() const;
    PclSheet sheet() const; // as the project wants it
    QPoint corner() const;  // of what the printer reaches
    QString folder() const; // of the project's archive

    ProjectSession &session;
    const ProjectContent project;

private:
    std::vector<int> resolutions() const;

    const std::vector<PrinterDescription> printers;
    int printer = -1, resolution = 0;
    QComboBox *impressoras = nullptr, *resolucao = nullptr;
};

// A project as files for printers that keep its masks, fonts and pictures.
class TFrmGeraKordex : public ExtractionForm
{
public:
    explicit TFrmGeraKordex(ProjectSession &project, QWidget *owner = nullptr, PrintSystem &system = printSystem());

    PclExtraction plan;
    ExtractionOptions options;

protected:
    void refresh() override;

private:
    void files();
    void choices();
    Result<> chooseFolder();
    Result<> makeFolder();
    Result<> extract();
    Result<> writeKordexFiles();

    Error unusable; // why the project can't be extracted; empty when it can
    int page = 0, item = 0;
    std::vector<QWidget *> ownFormat; // boxes that KORDEX decides
    QPushButton *btnconfirma = nullptr;
};

// One picture of a page as a file.
class TFrmGeraImagePcl : public ExtractionForm
{
public:
    TFrmGeraImagePcl(ProjectSession &project, const ObjectRecord &object, QWidget *owner = nullptr,
                     PrintSystem &system = printSystem());

    PictureOptions options;
    QString file;

protected:
    void refresh() override;

private:
    Result<> chooseFile();
    Result<> extract();

    const ObjectRecord object;
    QWidget *vmemoria = nullptr;
    QPushButton *btnconfirma = nullptr;
};
