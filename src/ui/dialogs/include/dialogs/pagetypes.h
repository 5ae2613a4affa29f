#pragma once

#include "controls/form.h"
#include "store/records.h"

// A page as it comes ready-made: margins (1/96 inch) and label grid.
struct PageType
{
    QString description{};
    int lines = 1, columns = 1;
    int left = 0, right = 0, top = 0, bottom = 0;
};

// The ready-made pages of the project's paper, shared by all projects: one is chosen, new ones are added and old ones
// deleted. What is chosen keeps within the limits that typed values have.
class TFrmPageTypes : public Form
{
public:
    TFrmPageTypes(const ProjectRecord &project, PageType &chosen, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> include();
    Result<> exclude();
    Result<> choose();

    const ProjectRecord project;
    PageType &chosen;
    Dataset types;
    QPushButton *btnconfirma;
};

class TFrmIncPageTypes : public Form
{
public:
    TFrmIncPageTypes(PageType &type, const QString &paperName, QWidget *owner = nullptr);
};
