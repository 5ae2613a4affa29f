#include "window/formsamples.h"

#include "window/about.h"
#include "window/help.h"

QList<FormSample> windowForms()
{
    return {{"TFrmsobre", [] { return new TFrmsobre("Lumivarta Design"); }},
            {"help", [] { return newHelpWindow("janela"); }}};
}
