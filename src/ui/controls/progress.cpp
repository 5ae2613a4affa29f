#include "controls/progress.h"

#include <QApplication>
#include <QCloseEvent>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QThread>
#include <QVBoxLayout>

QPointer<TFrmProgress> FrmProgress;

TFrmProgress::TFrmProgress(QWidget *owner)
    : QWidget(owner, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint),
      lbtitle(new QLabel), lbdir(new QLabel), Panel2(new QFrame), Gauge1(new QProgressBar),
      btncancela(new QPushButton("&Cancela"))
{
    setAttribute(Qt::WA_DeleteOnClose);
    // Commands of the windows behind it would meet tables that are half written.
    setWindowModality(Qt::ApplicationModal);
    const struct
    {
        QObject *control;
        const char *name;
    } names[] = {{this, "FrmProgress"}, {lbtitle, "lbtitle"}, {lbdir, "lbdir"},
                 {Panel2, "Panel2"},    {Gauge1, "Gauge1"},   {btncancela, "btncancela"}};
    for (const auto &entry : names)
        entry.control->setObjectName(QLatin1String(entry.name));

    Panel2->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    // The style itself writes the percentage white on what is done and black on the rest.
    QPalette colors = Gauge1->palette();
    colors.setColor(QPalette::Highlight, QColor(0, 0, 128));
    colors.setColor(QPalette::HighlightedText, Qt::white);
    Gauge1->setPalette(colors);
    Gauge1->setAlignment(Qt::AlignCenter);
    auto *inPanel = new QVBoxLayout(Panel2);
    inPanel->setContentsMargins(1, 1, 1, 1);
    inPanel->addWidget(Gauge1);

    auto *rows = new QVBoxLayout(this);
    rows->addWidget(lbtitle);
    rows->addWidget(lbdir);
    rows->addWidget(Panel2);
    rows->addWidget(btncancela, 0, Qt::AlignHCenter);
    lbdir->hide();
    setFixedWidth(380);
    connect(btncancela, &QPushButton::clicked, this, [this] { Cancelled = true; });

    QWidget::show();
    adjustSize();
    move(screen()->availableGeometry().center() - rect().center());
}

void TFrmProgress::show(const Progress &progress)
{
    setWindowTitle(progress.caption);
    lbtitle->setText(progress.title);
    lbdir->setText(progress.folder);
    lbdir->setVisible(!progress.folder.isEmpty());
    btncancela->setVisible(progress.cancellable);

    // The gauge counts in 32 bits; an input file may have more bytes.
    constexpr int Steps = 10000;
    const qint64 length = qMax<qint64>(1, progress.maximum - progress.minimum);
    const qint64 done = qBound<qint64>(0, progress.position - progress.minimum, length);
    Gauge1->setRange(0, Steps);
    Gauge1->setValue(int(double(done) / double(length) * Steps));
    repaint();
}

void TFrmProgress::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape && btncancela->isVisible())
        btncancela->click();
    else
        QWidget::keyPressEvent(event);
}

void TFrmProgress::closeEvent(QCloseEvent *event)
{
    if (event->spontaneous()) { // some window managers put a button for it into the title bar
        event->ignore();
        if (btncancela->isVisible())
            btncancela->click();
        return;
    }
    QWidget::closeEvent(event);
    if (event->isAccepted() && FrmProgress == this)
        FrmProgress = nullptr;
}

// When a dialog closes, the window manager gives the keyboard to the window behind it. If a modal window is open when
// that is told, the toolkit hands it on to that one and forgets it. When the modal one then closes before it was given
// the keyboard, no window counts as active: keys arrive, but no shortcuts, menus or dead keys.
// The same happens to a window that closes before it was given the keyboard itself, as that of short work does.
static void awaitKeyboard(const QWidget *window = nullptr)
{
    QElapsedTimer sinceStart;
    sinceStart.start();
    const auto isBetweenWindows = [window] {
        const QWidget *active = QApplication::activeWindow();
        return QApplication::applicationState() == Qt::ApplicationActive &&
               (!active || !active->isVisible() || (window && active != window));
    };
    while (isBetweenWindows() && sinceStart.elapsed() < 200) {
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        QThread::msleep(1);
    }
}

void showProgressWindow(QWidget *owner, const Progress &progress)
{
    if (!FrmProgress) {
        // A modal window takes the keyboard, also from another program in which somebody types during a save.
        if (!progress.cancellable && QApplication::applicationState() != Qt::ApplicationActive)
            return;
        awaitKeyboard();
        FrmProgress = new TFrmProgress(owner);
        FrmProgress->show(progress);
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents); // so that it paints
        return;
    }
    FrmProgress->show(progress);
}

void hideProgressWindow()
{
    if (FrmProgress)
        awaitKeyboard(FrmProgress); // also from a message over it that has just closed
    if (!FrmProgress)
        return;
    const bool isOverWindow = FrmProgress->parentWidget();
    FrmProgress->close();
    if (isOverWindow)
        awaitKeyboard(); // the one behind it may close at once
}

bool progressCancelled()
{
    // Without its window nothing keeps the user from commands in the middle of this one.
    QApplication::processEvents(FrmProgress ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
    return FrmProgress && FrmProgress->Cancelled;
}
