#include "typing/formsamples.h"

#include "chartrowsform.h"
#include "pageforms.h"

QList<FormSample> entryForms()
{
    static QString rows = "\"1º bim\";95;-1\r\n\"2º bim\";92;-1";
    static const FieldLayout field = [] {
        FieldLayout chart;
        chart.record.type = "Graphic";
        chart.record.value = "String,Numeric";
        chart.record.size = 1;
        chart.record.lines = 4;
        return chart;
    }();
    return {{"TFrmInserePagina",
             [] {
                 return new TFrmInserePagina({"FICHA", "ETIQUETAS"}, 0);
             }},
            {"TFrmLocalizaPagina", [] { return new TFrmLocalizaPagina(3, 12); }},
            {"TFrmValoresGrafico", [] { return new TFrmValoresGrafico(rows, field); }}};
}
