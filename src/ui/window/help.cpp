#include "window/help.h"

#include <QApplication>
#include <QFile>
#include <QPointer>
#include <QTextBrowser>
#include <QToolBar>
#include <QVBoxLayout>

static QString placeOf(const QString &topic)
{
    return QStringLiteral(":/help/%1.md").arg(topic);
}

bool hasHelp(const QString &topic)
{
    return !topic.isEmpty() && QFile::exists(placeOf(topic));
}

namespace {

constexpr char Contents[] = "conteudo";

class HelpWindow : public QWidget
{
public:
    HelpWindow();
    void open(const QString &topic);

private:
    QTextBrowser *text;
};

void HelpWindow::open(const QString &topic)
{
    const QString known = hasHelp(topic) ? topic : QString::fromLatin1(Contents);
    text->setSource(QUrl(QStringLiteral("qrc") + placeOf(known)), QTextDocument::MarkdownResource);
}

HelpWindow::HelpWindow() : QWidget(nullptr, Qt::Window), text(new QTextBrowser(this))
{
    setObjectName(QStringLiteral("help"));
    setAttribute(Qt::WA_DeleteOnClose);
    auto *bar = new QToolBar(this);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    const auto add = [&](const char *icon, const QString &caption, QKeySequence key, auto work) {
        QAction *action = bar->addAction(QIcon::fromTheme(QLatin1String(icon)), caption);
        action->setShortcut(key);
        bar->widgetForAction(action)->setObjectName(QLatin1String(icon));
        connect(action, &QAction::triggered, this, work);
        return action;
    };
    add("help-contents", QStringLiteral("&Conteúdo"), Qt::ALT | Qt::Key_Home,
        [this] { open(QLatin1String(Contents)); });
    QAction *back = add("go-previous", QStringLiteral("&Voltar"), QKeySequence::Back, [this] { text->backward(); });
    QAction *forward = add("go-next", QStringLiteral("&Avançar"), QKeySequence::Forward, [this] { text->forward(); });
    back->setEnabled(false);
    forward->setEnabled(false);
    connect(text, &QTextBrowser::backwardAvailable, back, &QAction::setEnabled);
    connect(text, &QTextBrowser::forwardAvailable, forward, &QAction::setEnabled);
    connect(text, &QTextBrowser::sourceChanged, this, [this] {
        const QString title = text->toPlainText().section(u'\n', 0, 0);
        setWindowTitle(QStringLiteral("Ajuda - ") + title);
    });
    auto *escape = new QAction(this);
    escape->setShortcut(Qt::Key_Escape);
    connect(escape, &QAction::triggered, this, &QWidget::close);
    addAction(escape);

    text->document()->setDocumentMargin(2 * fontMetrics().averageCharWidth());
    text->setFrameShape(QFrame::NoFrame);
    text->setOpenExternalLinks(true);
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(bar);
    rows->addWidget(text);
    resize(fontMetrics().averageCharWidth() * 90, fontMetrics().height() * 32);
}

} // namespace

void showHelp(const QString &topic)
{
    static QPointer<HelpWindow> window;
    if (!window)
        window = new HelpWindow;
    window->open(topic);
    window->show();
    window->raise();
    window->activateWindow();
}

QWidget *newHelpWindow(const QString &topic)
{
    auto *window = new HelpWindow;
    window->setAttribute(Qt::WA_DeleteOnClose, false);
    window->open(topic);
    return window;
}
