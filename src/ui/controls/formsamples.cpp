#include "controls/formsamples.h"

#include "controls/colorsection.h"
#include "controls/progress.h"
#include "controls/typeface.h"

QList<FormSample> controlsForms()
{
    static Color color = 0xC80000;
    static Typeface font{.color = 0x800000, .name = QStringLiteral("Times New Roman"), .size = 14, .italic = true};
    return {{QStringLiteral("TFrmProgress"),
             [] {
                 auto *window = new TFrmProgress;
                 window->show({.caption = QStringLiteral("Impressão"),
                               .title = QStringLiteral("Imprimindo página 120"),
                               .maximum = 500,
                               .position = 120,
                               .cancellable = true});
                 return window;
             }},
            {QStringLiteral("TFrmCor"), [] { return new TFrmCor(color); }},
            {QStringLiteral("TFrmFonte"), [] { return new TFrmFonte(font); }}};
}
