#include "window/look.h"

#include "controls/form.h"
#include "controls/screenroom.h"
#include "controls/styles.h"
#include "controls/windowmessages.h"
#include "deadkeys.h"
#include "listsearch.h"
#include "toolkittexts.h"
#include "window/help.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QFileInfo>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLibraryInfo>
#include <QMenuBar>
#include <QPainter>
#include <QProxyStyle>
#include <QScopeGuard>
#include <QStyleOptionButton>

#include <csignal>
#include <cstdio>
#include <utility>

// A sheet with a heading, its lines and a barcode.
static QIcon programIcon()
{
    QIcon icon;
    for (const int size : {16, 24, 32, 48, 64, 128, 256}) {
        QPixmap picture(size, size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing, size > 32);
        painter.scale(size / 16.0, size / 16.0);
        const QColor ink(0x12, 0x5E, 0x6E);
        painter.fillRect(QRectF(2, 0, 12, 16), ink);
        painter.fillRect(QRectF(3, 1, 10, 14), Qt::white);
        painter.fillRect(QRectF(3, 1, 10, 3), QColor(0xF2, 0xA5, 0x2B));
        for (const int line : {5, 7})
            painter.fillRect(QRectF(4, line, line == 5 ? 8 : 5, 1), ink);
        for (const auto &[left, width] : {std::pair(4, 1), std::pair(6, 2), std::pair(9, 1), std::pair(11, 1)})
            painter.fillRect(QRectF(left, 10, width, 4), Qt::black);
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

namespace {

// The toolkit's own look, but for what was hard to read or to tell apart.
class WindowStyle : public QProxyStyle
{
public:
    WindowStyle() : QProxyStyle("Fusion") {}

    // Long captions have room around them, and a sign such as "..." needs less than a word.
    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
                           const QWidget *widget) const override
    {
        QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
        if (type != CT_PushButton || !button || button->text.isEmpty())
            return size;
        const bool isSign = std::ranges::none_of(button->text, [](QChar c) { return c.isLetterOrNumber(); });
        const int room = button->fontMetrics.height();
        size.setWidth(isSign ? contents.width() + 2 * room : qMax(size.width(), contents.width() + room));
        return size;
    }

    // The toolkit greys icons towards the background of a light window; on a dark one they looked enabled.
    QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap &picture, const QStyleOption *option) const override
    {
        if (mode != QIcon::Disabled)
            return QProxyStyle::generatedIconPixmap(mode, picture, option);
        QPixmap dimmed(picture.size());
        dimmed.setDevicePixelRatio(picture.devicePixelRatio());
        dimmed.fill(Qt::transparent);
        QPainter painter(&dimmed);
        painter.setOpacity(0.35);
        painter.drawPixmap(0, 0, picture);
        return dimmed;
    }

    // Behind Alt alone the bar has the keyboard, and the toolkit shows it only once a menu is open.
    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override
    {
        const auto *given = qstyleoption_cast<const QStyleOptionMenuItem *>(option);
        if (element != CE_MenuBarItem || !given || !given->state.testFlags(State_Selected | State_HasFocus))
            return QProxyStyle::drawControl(element, option, painter, widget);
        QStyleOptionMenuItem chosen(*given);
        chosen.state |= State_Sunken;
        QProxyStyle::drawControl(element, &chosen, painter, widget);
    }
};

// A new window opens over the one that has the keyboard: the toolkit still hears the keys of a list or a page there.
bool isCovered(const QWidget *active)
{
    const QWidget *above = QApplication::activeModalWidget();
    while (above && above != active)
        above = above->parentWidget();
    return above && above != QApplication::activeModalWidget();
}

// Alt and a letter press their button at once: the toolkit waits for a moment, and what is typed in it would go where
// the keyboard was. Those that no menu or button has would be typed over the text there.
class AltLetters : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::Shortcut && isCovered(QApplication::activeWindow()))
            return true;
        auto *button = qobject_cast<QAbstractButton *>(watched);
        if (button && event->type() == QEvent::Shortcut && !static_cast<const QShortcutEvent *>(event)->isAmbiguous()) {
            if (button->isCheckable() && button->focusPolicy() & Qt::ClickFocus)
                button->setFocus();
            button->click();
            return true;
        }
        const auto *box = qobject_cast<const QWidget *>(watched);
        if (event->type() != QEvent::KeyPress || !box || !box->testAttribute(Qt::WA_InputMethodEnabled))
            return false;
        const auto *key = static_cast<const QKeyEvent *>(event);
        const bool isAlt = (key->modifiers() & (Qt::AltModifier | Qt::ControlModifier)) == Qt::AltModifier;
        return isAlt && key->text().size() == 1 && key->text()[0].isPrint();
    }
};

// On GNOME the toolkit lets Enter open the list, or turn the tick, that has the keyboard, and the frame around a group
// takes it from the boxes there; elsewhere it confirms.
class EnterConfirms : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        const auto *button = qobject_cast<QAbstractButton *>(watched);
        const auto *list = qobject_cast<QComboBox *>(watched);
        const bool isChoice =
            (button && button->isCheckable()) || (list && !list->isEditable()) || qobject_cast<QGroupBox *>(watched);
        if (!isChoice || (key != Qt::Key_Return && key != Qt::Key_Enter))
            return false;
        auto *above = static_cast<QWidget *>(watched);
        while (!above->isWindow() && !qobject_cast<QDialog *>(above)) // data entry asks inside its own window
            above = above->parentWidget();
        return qobject_cast<QDialog *>(above) && QCoreApplication::sendEvent(above, event);
    }
};

// Esc leaves a menu together with its bar, in which the letters of the next word would choose commands. Whoever presses
// it once more, for the bar, means neither the window nor what he has typed there.
class MenuEscape : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const bool isPress = event->type() == QEvent::KeyPress;
        isForBar = isForBar && event->type() != QEvent::MouseButtonPress;
        if (!watched->isWindowType() || (!isPress && event->type() != QEvent::ShortcutOverride))
            return false;
        const bool isEscape = static_cast<const QKeyEvent *>(event)->key() == Qt::Key_Escape;
        if (std::exchange(isForBar, false) && isEscape) {
            isForBar = !isPress; // which comes next
            event->accept();
            return true;
        }
        if (!isPress || !isEscape || !qobject_cast<QMenu *>(QApplication::activePopupWidget()))
            return false;
        watched->event(event);
        auto *bar = qobject_cast<QMenuBar *>(QApplication::focusWidget());
        if (bar && !QApplication::activePopupWidget()) {
            QCoreApplication::sendEvent(bar, event);
            isForBar = true;
        }
        return true;
    }

private:
    bool isForBar = false;
};

} // namespace

std::unique_ptr<QApplication> openApplication(int &count, char **arguments, bool &hasDisplay)
{
    hasDisplay = true;
#ifdef Q_OS_UNIX
    // What is chosen here holds for this program; those that it starts find out for themselves.
    constexpr char Platform[] = "QT_QPA_PLATFORM", InputMethod[] = "QT_IM_MODULE";
    const QByteArray method = qgetenv(InputMethod);
    if (method != "qtvirtualkeyboard") // a screen without keys; for the others see composeDeadKeys
        qputenv(InputMethod, "none");
    const auto restore = qScopeGuard([&] { method.isNull() ? qunsetenv(InputMethod) : qputenv(InputMethod, method); });
    if (qEnvironmentVariableIsEmpty(Platform)) {
        // Wayland puts no window where it is wanted, and must not find the desktop of somebody who isn't asked.
        qputenv(Platform, qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") ? "xcb;offscreen" : "xcb;wayland;offscreen");
        // Its remarks about the missing display say less than the program does.
        const auto before = qInstallMessageHandler([](QtMsgType kind, const QMessageLogContext &, const QString &text) {
            if (kind == QtCriticalMsg || kind == QtFatalMsg)
                std::fprintf(stderr, "%s\n", qPrintable(text));
        });
        auto application = std::make_unique<QApplication>(count, arguments);
        qInstallMessageHandler(before);
        qunsetenv(Platform);
        hasDisplay = QGuiApplication::platformName() != QLatin1String("offscreen");
        return application;
    }
#endif
    return std::make_unique<QApplication>(count, arguments);
}

std::unique_ptr<QApplication> openApplication(int &count, char **arguments)
{
    bool hasDisplay = false;
    auto application = openApplication(count, arguments, hasDisplay);
    if (hasDisplay) {
#ifdef SIGHUP
        std::signal(SIGHUP, SIG_IGN); // whoever closes the terminal of its start goes on with his work
#endif
        return application;
    }
    std::fprintf(stderr, "%s precisa de uma tela, e nenhuma foi encontrada (DISPLAY). Veja também --help.\n",
                 qPrintable(QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName()));
    return nullptr;
}

void prepareWindows(QApplication &application)
{
    QApplication::setApplicationVersion(QStringLiteral(LUMIVARTA_VERSION));
    QApplication::setStyle(new WindowStyle);
    QApplication::setKeyboardInputInterval(1000); // a later key is no part of what was being typed
    const QPalette given = QApplication::palette();
    QPalette hints; // in empty boxes
    hints.setColor(QPalette::PlaceholderText,
                   mixedColor(given.color(QPalette::Text), given.color(QPalette::Base), 0.6));
    hints.setColor(QPalette::Disabled, QPalette::PlaceholderText, given.color(QPalette::Disabled, QPalette::Text));
    QApplication::setPalette(hints);
    application.installTranslator(new ToolkitTexts(&application));
    auto *translation = new QTranslator(&application); // is asked first
    if (translation->load("qtbase_pt_BR", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        application.installTranslator(translation);

    QStringList places = QIcon::themeSearchPaths();
    const QString usual = "/usr/share/icons";
    if (!places.contains(usual))
        QIcon::setThemeSearchPaths(places << usual);
    const bool dark = application.palette().window().color().lightness() < 128;
    // Other themes lack the icons for drawing and aligning, and half a tool bar of each looks worse than one.
    QIcon::setThemeName(dark ? QStringLiteral("breeze-dark") : QStringLiteral("breeze"));

    QApplication::setWindowIcon(programIcon());

    application.installEventFilter(new AltLetters(&application));
    application.installEventFilter(new EnterConfirms(&application));
    application.installEventFilter(new MenuEscape(&application));
    application.installEventFilter(new ListSearch(&application));
    composeDeadKeys(application);
    installMessages(std::make_unique<WindowMessages>());
    Form::showHelp = &showHelp;
}

QIcon themeIcon(const QString &name)
{
    return name.isEmpty() ? QIcon() : QIcon::fromTheme(name);
}

void beginWithin(QWidget &window, QSize wanted)
{
    const QSize room = screenRoom(window);
    window.setMinimumSize(window.minimumSize().boundedTo(room));
    window.resize(wanted.boundedTo(room));
}
