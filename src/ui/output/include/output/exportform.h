#pragma once

#include "controls/form.h"
#include "host/host.h"

class DocumentRun;
class ProjectSession;

// Which pages are exported, and as what. It begins with what the run asks for, and stores the choice there.
class TFrmExportacao : public Form
{
public:
    explicit TFrmExportacao(Host &host, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> store();

    Host &host;
    int pages, first = 1, last = 1, split;
    int shownPages = -1;
    bool even, odd;
    int type, place = 0, method = 1;
    int resolution, palette;
    QString password;

    QWidget *vresolution, *vcor;
    QSpinBox *paginaini, *paginafim, *paginasplit;
    QLineEdit *VTSENHAPDF;
};

// Asks for pages, type and file, and exports. The host's job tells how many pages there are and which one is shown.
Result<> chooseAndExport(DocumentRun &document, ProjectSession &session, QWidget *window);
