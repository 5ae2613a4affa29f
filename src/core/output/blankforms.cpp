#include "blankforms.h"

PageIndex blankForms(const ProjectLayout &project, const PrintSettings &settings)
{
    PageIndex forms;
    for (const int place : settings.MaskPages) {
        if (place < 0 || size_t(place) >= project.pages.size())
            continue;
        const int copies = settings.allCopies ? project.pages[size_t(place)].page.copies : 1;
        for (int copy = 1; copy <= copies; ++copy) {
            TFileIndex form;
            form.Page = quint16(place);
            form.Via = quint16(copy);
            forms.entries.push_back(form);
        }
    }
    return forms;
}
