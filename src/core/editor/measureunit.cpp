/*
 * Stores a chosen unit in the project's row; an unchanged unit or a failed post doesn't mark the
 * project modified.
 */
#include "editor/measureunit.h"

#include "store/columns.h"
#include "store/projectsession.h"

void keepMeasureUnit(ProjectSession &project, int unit)
{
    Dataset &row = project.Project;
    if (row.isEmpty() || row.integer(PROJECT::ESCALA) == unit)
        return;
    row.set(PROJECT::ESCALA, unit);
    if (row.post())
        project.Modified = true;
    else
        row.cancel();
}
