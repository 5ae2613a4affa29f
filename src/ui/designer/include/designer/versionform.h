#pragma once

#include "controls/form.h"

namespace lvdesign {

// Which of the two builds of the programs this installation is.
class TFrmTandrelVersion : public Form
{
public:
    explicit TFrmTandrelVersion(QWidget *owner) : Form(QStringLiteral("Versão"), owner)
    {
        setObjectName(QStringLiteral("FrmTandrelVersion"));
        radio(QStringLiteral("versao"), QStringLiteral("Versão"),
              {QStringLiteral("&Default"), QStringLiteral("Cor&tavale")}, version);
        confirm(QStringLiteral("btnconfirma"), QStringLiteral("&Confirma"));
        cancel(QStringLiteral("btncancela"), QStringLiteral("Ca&ncela"));
    }

private:
    int version = 0;
};

} // namespace lvdesign
