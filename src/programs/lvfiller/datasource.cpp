#include "lvfiller/datasource.h"

namespace lvfiller {

TFrmtipodatafile::TFrmtipodatafile(DataSource &chosen, QWidget *owner) : Form("Tipo de Arquivo de Dados", owner)
{
    setObjectName("Frmtipodatafile");
    radio("tipo", "Informe o Tipo de Arquivo de Dados a ser utilizado",
          {"Conteúdo pré-definido", "Arquivo Local", "Arquivo Remoto (FTP)"}, chosen);
    note("Um arquivo toma o lugar do que foi digitado no projeto. Ao salvar, também com outro nome, os dados voltam "
         "ao arquivo.");
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

} // namespace lvfiller
