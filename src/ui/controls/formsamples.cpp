#include "controls/formsamples.h"

#include "controls/colorsection.h"
#include "controls/progress.h"
#include "controls/typeface.h"

QList<FormSample> controlsForms()
{
    static Color color = 0xC80000;
    static Typeface font{.color = 0x800000, .name = "Times New Roman", .size = 14, .italic = true};
    return {{"TFrmProgress",
             [] {
                 auto *window = new TFrmProgress;
                 window->show({.caption = "Impressão",
                               .title = "Imprimindo página 120",
                               .maximum = 500,
                               .position = 120,
                               .cancellable = true});
                 return window;
             }},
            {"TFrmCor", [] { return new TFrmCor(color); }},
            {"TFrmFonte", [] { return new TFrmFonte(font); }}};
}
