#include "controls/formsamples.h"

#include "controls/progress.h"

QList<FormSample> controlsForms()
{
    return {{QStringLiteral("TFrmProgress"), [] {
                 auto *window = new TFrmProgress;
                 window->show({.caption = QStringLiteral("Impressão"),
                               .title = QStringLiteral("Imprimindo página 120"),
                               .maximum = 500,
                               .position = 120,
                               .cancellable = true});
                 return window;
             }}};
}
