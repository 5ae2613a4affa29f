#include "lvfiller/datasource.h"

namespace lvfiller {

TFrmtipodatafile::TFrmtipodatafile(DataSource &chosen, QWidget *owner)
    : Form(QStringLiteral("Tipo de Arquivo de Dados"), owner)
{
    setObjectName(QStringLiteral("Frmtipodatafile"));
    radio(QStringLiteral("tipo"), QStringLiteral("Informe o Tipo de Arquivo de Dados a ser utilizado"),
          {QStringLiteral("Conteúdo pré-definido"), QStringLiteral("Arquivo Local"),
           QStringLiteral("Arquivo Remoto (FTP)")},
          chosen);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

} // namespace lvfiller
