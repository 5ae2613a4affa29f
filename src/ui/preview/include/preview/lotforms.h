#pragma once

#include "output/lotreport.h"
#include "printing/listform.h"

class PageCanvas;
class WindowHost;

// Prints a long document by lots, on several days. Its lots and their history stand in the document archive.
class Tfrmprintprog : public ListForm
{
public:
    Tfrmprintprog(DocumentRun &document, ProjectSession &session, const AskPrintSettings &ask,
                  QWidget *owner = nullptr);

    void reject() override; // not while it prints

protected:
    void refresh() override;

private:
    void takeHistory(LotHistory now);
    void choose(int place);
    QStringList shownLots() const;
    QStringList shownRuns() const;
    Result<> settleInterrupted();
    Result<> initialise();
    Result<> printSelected();
    Result<> report();

    DocumentRun &document;
    ProjectSession &session;
    const AskPrintSettings ask;
    DocumentLots archive;
    LotHistory history;
    std::vector<PrintLot> lots;
    int chosen = -1;
    bool isPrinting = false;

    QListWidget *ListBox1, *ListBox2;
    QLabel *historyName;
    QPushButton *Button2, *Button3, *Button4;
};

// How many pages a lot has. Whoever begins anew loses the history, so the project's name is asked for.
class TFrminicializarlotes : public Form
{
public:
    TFrminicializarlotes(int &paglote, int MaxPages, bool Reinitialise, const QString &ResetPassword,
                         QWidget *owner = nullptr);

private:
    const int MinPages;
};

class TFrmSenhaProg : public Form
{
public:
    explicit TFrmSenhaProg(QString &typed, QWidget *owner = nullptr);
};

// Shows the report of the lots page by page, and prints it.
class TFrmRelatPrintProg : public Form
{
public:
    explicit TFrmRelatPrintProg(const LotReport &report, QWidget *owner = nullptr, PrintSystem &system = printSystem());

protected:
    void refresh() override;

private:
    Result<> print();

    const LotReport &report;
    PrintSystem &system;
    const std::vector<PrinterDescription> printers;
    int printer = -1;
    int page = 0, shown = -1;
    PageCanvas *canvas;
    QLabel *place;
    QPushButton *prior, *next, *BtnImprime;
};
