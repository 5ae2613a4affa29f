#pragma once

#include "preview/sendforms.h"

// Which pages are exported, as what and to where. It begins with what the run asks for, and stores the choice there.
class TFrmExportacao : public PagesForm
{
public:
    TFrmExportacao(Host &host, const ProjectContent &project, QWidget *owner = nullptr);
    // For documents that are still being typed: they go into files, and with their project, which readers don't have.
    void offerFilesOnly();
    bool isByFtp() const { return place == 1; }
    const QString &namingField() const { return naming; } // "PAGE.FIELD" that pictures are named after, or empty

protected:
    void refresh() override;

private:
    Result<> store();
    QPushButton *fieldButton(const QString &name, const QString &caption, QString &field, TFrmEmailFields::Kind kind);

    const ProjectContent &project;
    int split, type, place = 0, method = 1;
    int resolution, palette;
    QString password, naming;

    QLabel *contents;
    QWidget *vresolution, *vcor;
    QSpinBox *paginasplit;
    QLineEdit *VTSENHAPDF, *vtfield;
    QPushButton *btnsenhapdf, *btfield;
};

// Asks for pages, type and place, and exports. The host's job tells how many pages there are and which one is shown.
Result<> chooseAndExport(DocumentRun &document, ProjectSession &session, QWidget *window, bool filesOnly = false);

// Exports for somebody else, and says so when it has arrived.
Result<> exportAndSend(DocumentRun &document, ProjectSession &session, const ExportTarget &target,
                       const QString &attachmentName = {});
