#include "preview/formsamples.h"
#include "preview/lotforms.h"
#include "preview/sheetform.h"

// Two lots of a document, one of which was printed on two days.
static LotHistory sampleLots()
{
    LotHistory lots;
    lots.divide(900, 500);
    const auto run = [&lots](int first, int last, const QString &day) {
        lots.add({"Lote 001", first, last, day + QStringLiteral(" 10:15:02"), day + QStringLiteral(" 10:21:40"),
                  "LASER DO FATURAMENTO"});
    };
    run(1, 200, "05/03/2024");
    run(201, 500, "06/03/2024");
    return lots;
}

QList<FormSample> lotForms()
{
    static int lotSize = 500;
    static QString typed, target;
    static const LotReport report(sampleLots(), "FATURAS", "faturas.qdx", QDateTime(QDate(2024, 3, 6), QTime(17, 30)));
    static SheetFormat format;
    static const ProjectContent project{{}, {{}, {}}, {}};
    return {{"TFrminicializarlotes", [] { return new TFrminicializarlotes(lotSize, 900, true, "FATURAS"); }},
            {"TFrmSenhaProg", [] { return new TFrmSenhaProg(typed); }},
            {"TFrmRelatPrintProg", [] { return new TFrmRelatPrintProg(report); }},
            {"TFrmConvFormato", [] { return new TFrmConvFormato(project, {}, format, target); }}};
}
