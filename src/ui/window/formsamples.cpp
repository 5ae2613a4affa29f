#include "window/formsamples.h"

#include "window/about.h"

QList<FormSample> windowForms()
{
    return {{QStringLiteral("TFrmsobre"), [] { return new TFrmsobre(QStringLiteral("Lumivarta Design")); }}};
}
