#pragma once

#include "controls/form.h"
#include "host/host.h"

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
