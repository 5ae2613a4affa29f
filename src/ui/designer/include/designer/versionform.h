#pragma once

#include "controls/form.h"

namespace lvdesign {

// Which of the two builds of the programs this installation is.
class TFrmTandrelVersion : public Form
{
public:
    explicit TFrmTandrelVersion(QWidget *owner) : Form("Versão", owner)
    {
        setObjectName("FrmTandrelVersion");
        radio("versao", "Versão", {"&Default", "Cor&tavale"}, version);
        confirm("btnconfirma", "&Confirma");
        cancel("btncancela", "Ca&ncela");
    }

private:
    int version = 0;
};

} // namespace lvdesign
