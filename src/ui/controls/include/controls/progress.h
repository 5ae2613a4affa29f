#pragma once

#include "host/host.h"

#include <QPointer>
#include <QWidget>

class QFrame;
class QLabel;
class QProgressBar;
class QPushButton;

// The small window in which long operations show their progress and let the operator stop them. It does no work: its
// caller keeps it current, looks at the flag between steps and closes it at the end.
class TFrmProgress : public QWidget
{
    Q_OBJECT
public:
    explicit TFrmProgress(QWidget *owner = nullptr);

    QLabel *lbtitle; // the text of the current step
    QLabel *lbdir;   // a file or driver name, hidden until somebody shows it
    QFrame *Panel2;
    QProgressBar *Gauge1;
    QPushButton *btncancela;
    bool Cancelled = false;

    void show(const Progress &progress);

protected:
    void keyPressEvent(QKeyEvent *event) override; // Escape cancels too
    void closeEvent(QCloseEvent *event) override;
};

// At most one of them exists at a time.
extern QPointer<TFrmProgress> FrmProgress;

// What a main window answers as Host.
void showProgressWindow(QWidget *owner, const Progress &progress);
void hideProgressWindow();
bool progressCancelled(); // lets pending window messages run first
