#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"

// The pages of the open project. The page chosen in its list is the one that the designer shows.
class TFrmPage : public Form
{
public:
    explicit TFrmPage(PageEditor &editor, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void margins();
    void labels();
    void lines();
    void paper();
    void pageButtons();
    void DrawPagePreview(Canvas &canvas) const;
    QPushButton *lineButton(const QString &name, const Column (&columns)[3], bool keepsThickness);

    Result<> confirmPage();
    Result<> reposition(const Result<QPoint> &moved);
    Result<> newPage();
    Result<> removePage();
    Result<> applyPageType();
    Result<> changeOrder();
    Result<> changeFormat();
    Result<> changeAdjustments();

    PageEditor &editor;
    Dataset &page;
    const ProjectRecord project;
    QLineEdit *name;
    std::vector<QWidget *> whileBrowsing; // what leads to other pages or changes them as a whole
    QPushButton *BtnExcluirPagina;
};

// How labels are shifted: from the second column or line on by the same, or each by more than the one before.
class TFrmconfigAjuste : public Form
{
public:
    TFrmconfigAjuste(int &columns, int &lines, QWidget *owner = nullptr);
};
