#pragma once

#include "controls/form.h"
#include "store/projectsession.h"

class QTableWidget;

// The lines that a data file of the project has, with the fields they belong to. They can be saved, and shown in the
// project as it was saved last.
class TFrmDataFile : public Form
{
public:
    TFrmDataFile(const ProjectSession &project, const QString &projectFile, QWidget *owner = nullptr);

private:
    void FillSampleGrid(const ProjectContent &project);
    QByteArray lines() const;
    Result<> save();
    Result<> run();

    const QString projectFile;
    QTableWidget *StringGrid1;
};
