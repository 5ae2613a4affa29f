#include "typing/formsamples.h"

#include "chartrowsform.h"
#include "pageforms.h"

QList<FormSample> entryForms()
{
    static int kind = 0, page = 3;
    static bool isBefore = false;
    static QString rows = QStringLiteral("\"1º bim\";95;-1\r\n\"2º bim\";92;-1");
    static const FieldLayout field = [] {
        FieldLayout chart;
        chart.record.type = QStringLiteral("Graphic");
        chart.record.value = QStringLiteral("String,Numeric");
        chart.record.size = 1;
        chart.record.lines = 4;
        return chart;
    }();
    return {{QStringLiteral("TFrmInserePagina"),
             [] {
                 return new TFrmInserePagina({QStringLiteral("FICHA"), QStringLiteral("ETIQUETAS")}, kind, isBefore);
             }},
            {QStringLiteral("TFrmLocalizaPagina"), [] { return new TFrmLocalizaPagina(page, 12); }},
            {QStringLiteral("TFrmValoresGrafico"), [] { return new TFrmValoresGrafico(rows, field); }}};
}
