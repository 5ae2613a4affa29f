#pragma once

#include "controls/form.h"
#include "output/pagesearch.h"
#include "output/textsearch.h"

class QListWidget;
class TDateEdit;

// What to look for on the pages.
class TFrmLocTelef1 : public Form
{
public:
    explicit TFrmLocTelef1(TextQuery &query, QWidget *owner = nullptr);
    // The search starts again; otherwise it goes on behind the last place.
    bool NewSearch() const { return query != last || last.text.isEmpty(); }

protected:
    void refresh() override;

private:
    TextQuery &query;
    const TextQuery last;
    QPushButton *search;
};

// The page to go to: by its number, or from a list of those that meet a condition. What was found stays for the next
// time.
class TFrmLocPage : public Form
{
public:
    TFrmLocPage(const DocumentRun &document, Host &host, QWidget *owner = nullptr);
    int choosePage(int current); // from 1; 0 when it was given up

protected:
    void refresh() override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    const PageLayout &layout() const;
    const FieldLayout *chosenField() const; // null: all of them
    Result<> search();
    Result<> check();

    const DocumentRun &document;
    Host &host;
    int byCondition = 0, chosenPage = 1;
    PageCondition condition;
    int place = 0, signPlace = 0;          // of the field and the sign in their lists; -1 all fields
    QList<int> fields;                     // of the layout page: those that can be searched
    int shownLayout = -1, shownPlace = -2; // what the lists were made for
    QList<PageMatch> found;

    QSpinBox *SpinEdit1;
    QComboBox *vtcampo, *vtsinal;
    QLineEdit *vtstring;
    TNumEdit *vtnumero;
    TDateEdit *vtdate;
    QListWidget *vtresult;
    QLabel *lbtot;
    QPushButton *btnexecuta;
    QList<QWidget *> conditionControls;
};
