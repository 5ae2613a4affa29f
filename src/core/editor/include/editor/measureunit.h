#pragma once

class ProjectSession;

// Some dialogs let people choose the unit of lengths, see DesignerSettings; it is the project's from then on.
void keepMeasureUnit(ProjectSession &project, int unit);
