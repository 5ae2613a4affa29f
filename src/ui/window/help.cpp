#include "window/help.h"

#include "controls/infront.h"
#include "window/look.h"

#include <QApplication>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QPointer>
#include <QTextBrowser>
#include <QToolBar>
#include <QVBoxLayout>
#include <QWindow>

// Programs name their topics in any letter case.
static QString fileOf(const QString &topic)
{
    return QDir(":/help").entryList({topic + QStringLiteral(".md")}).value(0);
}

bool hasHelp(const QString &topic)
{
    return !fileOf(topic).isEmpty();
}

namespace {

constexpr char Contents[] = "conteudo";

// The titles of all topics, in their order as words.
QByteArray index()
{
    QList<std::pair<QString, QString>> topics;
    for (QDirIterator files(":/help"); files.hasNext();) {
        QFile file(files.next());
        if (file.open(QIODevice::ReadOnly))
            topics.append({QString::fromUtf8(file.readLine()).remove(u'#').trimmed(), QFileInfo(file).fileName()});
    }
    std::sort(topics.begin(), topics.end(), [](const auto &one, const auto &other) {
        return QString::localeAwareCompare(one.first, other.first) < 0;
    });
    QString text = "\n## Índice\n\n";
    for (const auto &[title, file] : std::as_const(topics))
        text += QStringLiteral("- [%1](%2)\n").arg(title, file);
    return text.toUtf8();
}

class Topics : public QTextBrowser
{
public:
    using QTextBrowser::QTextBrowser;
    QVariant loadResource(int type, const QUrl &name) override
    {
        const QVariant data = QTextBrowser::loadResource(type, name);
        return name.fileName() == QLatin1String("conteudo.md") ? data.toByteArray() + index() : data;
    }
};

class HelpWindow : public QWidget
{
public:
    HelpWindow();
    void open(const QString &topic);
    void belongTo(QWidget *window); // which it stays in front of; a dialog lets nothing else be used

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QTextBrowser *text;
    QPointer<QWidget> owner;
    std::unique_ptr<InFront> front;
};

void HelpWindow::open(const QString &topic)
{
    const QString known = fileOf(hasHelp(topic) ? topic : QString::fromLatin1(Contents));
    text->setSource(QUrl(QStringLiteral("qrc:/help/") + known), QTextDocument::MarkdownResource);
}

void HelpWindow::belongTo(QWidget *window)
{
    if (owner)
        owner->removeEventFilter(this);
    owner = window;
    front.reset();
    if (owner) {
        owner->installEventFilter(this);
        front = std::make_unique<InFront>(this, owner);
    }
    hide(); // the window system looks at the owner when a window appears
    create();
    windowHandle()->setTransientParent(owner ? owner->windowHandle() : nullptr);
    show();
}

// A dialog that closes leaves its help to the window behind it.
bool HelpWindow::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == owner && event->type() == QEvent::Hide && !event->spontaneous()) {
        QWidget *behind = owner->parentWidget() ? owner->parentWidget()->window() : nullptr;
        if (behind && behind->isVisible()) {
            belongTo(behind);
            behind->activateWindow();
        } else {
            close();
        }
    }
    return QWidget::eventFilter(watched, event);
}

// A dialog, since window systems keep only those in front of their owner.
HelpWindow::HelpWindow()
    : QWidget(nullptr, Qt::Dialog | Qt::WindowMinMaxButtonsHint | Qt::WindowCloseButtonHint), text(new Topics(this))
{
    setObjectName("help");
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating); // whoever closes a dialog goes on in the window behind it
    auto *bar = new QToolBar(this);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    const auto add = [&](const char *icon, const QString &caption, QKeySequence key, auto work) {
        QAction *action = bar->addAction(QIcon::fromTheme(QLatin1String(icon)), caption);
        action->setShortcut(key);
        bar->widgetForAction(action)->setObjectName(QLatin1String(icon));
        connect(action, &QAction::triggered, this, work);
        return action;
    };
    add("help-contents", "&Conteúdo", Qt::ALT | Qt::Key_Home, [this] { open(QLatin1String(Contents)); });
    QAction *back = add("go-previous", "&Voltar", QKeySequence::Back, [this] { text->backward(); });
    QAction *forward = add("go-next", "&Avançar", QKeySequence::Forward, [this] { text->forward(); });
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
    beginWithin(*this, {fontMetrics().averageCharWidth() * 90, fontMetrics().height() * 32});
}

} // namespace

void showHelp(const QString &topic)
{
    static QPointer<HelpWindow> window;
    QWidget *asking =
        QApplication::activeModalWidget() ? QApplication::activeModalWidget() : QApplication::activeWindow();
    if (!window)
        window = new HelpWindow;
    window->open(topic);
    if (asking != window)
        window->belongTo(asking);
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
