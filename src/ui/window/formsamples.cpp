#include "window/formsamples.h"

#include "window/about.h"
#include "window/help.h"

QList<FormSample> windowForms()
{
    return {{QStringLiteral("TFrmsobre"), [] { return new TFrmsobre(QStringLiteral("Lumivarta Design")); }},
            {QStringLiteral("help"), [] { return newHelpWindow(QStringLiteral("janela")); }}};
}
