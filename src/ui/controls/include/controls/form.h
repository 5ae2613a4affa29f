#pragma once

#include "controls/lengthbox.h"
#include "controls/rowsmodel.h"
#include "controls/value.h"
#include "formats/chartsettings.h"
#include "platform/canvas.h"
#include "platform/result.h"

// Whoever writes a dialog needs these.
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <QSpinBox>

#include <functional>
#include <optional>
#include <vector>

class QBoxLayout;
class QGridLayout;
class QLabel;
class QStackedWidget;
class QTabWidget;
class QTimer;
class TNumEdit;

// Why somebody clicked: work that can fail, or be given up silently.
using Handler = std::function<Result<>()>;
// The font of a text as dialogs pass it on, with its colour.
using Typeface = ChartFont;

// The base of every dialog. It lays out fields in the order in which they are named, gives each control its object
// name, shows a value in it and takes over what the user changes; it owns Confirm, Cancel, Esc and F1. A dialog says
// only what is special: refresh() for what depends on something else, and what its buttons do. README.md beside the
// sources shows one of each kind.
//
// A value follows its control at once, and every control follows its value: handlers change values, never controls.
class Form : public QDialog
{
    Q_OBJECT
public:
    explicit Form(const QString &title, QWidget *owner = nullptr);
    ~Form() override;

    // Runs a handler and shows its error; nothing when the command was given up silently. No exception ever leaves it,
    // so none crosses the event loop.
    void attempt(const Handler &work);
    static void attempt(QWidget *owner, const Handler &work);

    // Shows the page of the help for a topic; installed by the program. Without one, F1 does nothing.
    static std::function<void(const QString &topic)> showHelp;

    // Brings the form up to date after its values were changed from outside, by a timer or another window. After a
    // control, a button or a dataset it happens by itself.
    void changed();

    bool isPending() const; // a row of the form is being edited or inserted

    void setVisible(bool visible) override;
    QSize sizeHint() const override; // with room for the title
    void reject() override;          // Esc and the close box: as Cancel, but refused while a row is pending

protected:
    // What is enabled, shown, limited or worked out, from the values alone. It runs after every change and before the
    // form is shown, and may change values and controls: nothing in it counts as typing.
    virtual void refresh() {}

    QSpinBox *number(const QString &name, const QString &caption, const Value<int> &value, int least, int most);
    TNumEdit *decimal(const QString &name, const QString &caption, const Value<double> &value, int decimals);
    TNumEdit *decimal(const Value<double> &value, int decimals); // for a place of its own
    // A number that may be missing: an empty box.
    QLineEdit *optional(const QString &name, const QString &caption, const Value<std::optional<double>> &value,
                        int decimals);
    QLineEdit *text(const QString &name, const QString &caption, const Value<QString> &value, int longest = 255);
    QLineEdit *capitals(const QString &name, const QString &caption, const Value<QString> &value, int longest = 255);
    // The name of a page or field: capitals, digits and "_", a letter first.
    QLineEdit *identifier(const QString &name, const QString &caption, const Value<QString> &value, int longest = 10);
    QLineEdit *password(const QString &name, const QString &caption, const Value<QString> &value, int longest = 255);
    QPlainTextEdit *memo(const QString &name, const QString &caption, const Value<QString> &value);
    QCheckBox *check(const QString &name, const QString &caption, const Value<bool> &value);
    // The value is the place in the list; coded() turns it into what is stored.
    QComboBox *choice(const QString &name, const QString &caption, const QStringList &items, const Value<int> &index);
    QWidget *radio(const QString &name, const QString &caption, const QStringList &items, const Value<int> &index,
                   int columns = 1);
    QWidget *yesNo(const QString &name, const QString &caption, const Value<bool> &value); // "Sim", "Não"
    // Stored in pixels, shown in the unit of measureIn() with its name.
    LengthBox *length(const QString &name, const QString &caption, const Value<int> &pixels, int least, int most);
    void measureIn(int unit); // see MeasureUnit
    // A button that shows the colour or font and asks for another.
    QPushButton *color(const QString &name, const QString &caption, const Value<int> &color);
    QPushButton *typeface(const QString &name, const QString &caption, const Value<Typeface> &font);
    QWidget *colorSection(const QString &name, const Value<int> &color); // the same without a window of its own
    QComboBox *lineStyle(const QString &name, const QString &caption, const Value<int> &style);
    QComboBox *fillStyle(const QString &name, const QString &caption, const Value<int> &style);
    // The rows of a dataset: to go from one to another, or to choose one by its code.
    RowsView *grid(const QString &name, const QString &caption, Dataset &rows, const QList<RowsColumn> &columns);
    QComboBox *lookup(const QString &name, const QString &caption, Dataset &rows, Column code, Column shown,
                      const Value<int> &value);
    // Drawn anew after every change. The size holds at 96 dpi; the canvas has a whole multiple of that on a sharp
    // screen.
    QWidget *preview(const QString &name, QSize size, const std::function<void(Canvas &)> &draw);
    QWidget *field(const QString &name, const QString &caption, QWidget *control); // any other control
    QPushButton *button(const QString &name, const QString &caption, const Handler &work);
    QLabel *captionOf(const QWidget *control) const;     // for captions that follow a value
    QLabel *note(const QString &text);                   // a line that only says something
    QLabel *unit(QWidget *control, const QString &text); // right of a control

    // The tab key comes to it after all that is there by now. Fields do so by themselves.
    void reachLast(QWidget *control);

    // Containers nest. Fields stand one below the other, in a line beside each other.
    void beginGroup(const QString &caption); // a frame around what follows
    void endGroup();
    void beginColumns(); // the first of several columns
    void nextColumn();
    void endColumns();
    void beginLine(const QString &caption = {});
    void endLine();
    QWidget *beginTab(const QString &name, const QString &caption); // successive tabs stand side by side
    void endTab();
    void beginPanel(const QString &name); // successive panels share one place; showPanel chooses
    void endPanel();
    void showPanel(const QString &name);

    // At the bottom of the form, or of the tab in which they are named.
    QPushButton *confirm(const QString &name, const QString &caption, const Handler &work = {}); // closes on success
    void cancel(const QString &name, const QString &caption); // gives back all values as they were, and closes
    void leave(const QString &name, const QString &caption);  // closes as Cancel does, and keeps all values
    void finish(const QString &name, const QString &caption); // closes; not while a row is pending
    QPushButton *action(const QString &name, const QString &caption, const Handler &work); // anything else: stays open
    void help(const QString &name, const QString &caption);
    void helpTopic(const QString &topic) { topicName = topic; }
    void pendingMessage(const QString &text) { pendingText = text; } // for a form that says it another way

    // For dialogs on rows: both keep the form open and are enabled while the row is pending. The work checks the row,
    // which is posted when it succeeds.
    void confirmRow(const QString &name, const QString &caption, Dataset &rows, const Handler &work = {});
    void cancelRow(const QString &name, const QString &caption, Dataset &rows);

    // Runs after every change that the user makes, once for each: for forms that store at once.
    void onChange(const Handler &work) { live = work; }
    // Runs when a box is left after typing, before anything else acts, and may correct the value; an error brings the
    // user back to the box.
    void onLeave(QWidget *control, const Handler &work);
    // Cancel gives back a value that handlers or refresh() change; those of controls come back anyway.
    template <class T> void keepValue(T &value)
    {
        kept.push_back([&value, before = value] { value = before; });
    }
    // Cancel gives the row under the cursor back as it is now, even when it was posted meanwhile.
    void keepRow(Dataset &rows);

    // For controls of one's own. bind() shows the value whenever it may have changed; the control's signal calls take()
    // with what it shows now.
    template <class T> void bind(QWidget *control, const Value<T> &value, std::function<void(const T &)> show);
    template <class T> void take(QWidget *control, const Value<T> &value, const T &now);
    void onClick(QAbstractButton *button, const Handler &work);
    void follow(Dataset &rows);                                                       // refresh() looks at it
    void onStore(std::function<void()> store) { stores.push_back(std::move(store)); } // before Confirm's work

    void keyPressEvent(QKeyEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    // Where the next field goes: a grid of captions and controls, or a line.
    struct Place
    {
        QGridLayout *grid = nullptr;
        QBoxLayout *line = nullptr;
        QLabel *caption = nullptr;     // of the line, until a field has it
        QBoxLayout *buttons = nullptr; // of the form or a tab
        int actions = 0;               // among them
        QTabWidget *tabs = nullptr;    // named last in this place
        QStackedWidget *panels = nullptr;
        bool root = false;
    };
    struct Field
    {
        QPointer<QWidget> control;
        std::function<void()> show;
    };

    static QGridLayout *openGrid(QWidget *inside);
    void addBelow(QWidget *container);
    void closePlace();
    void enterFirst();
    void measureAgain();
    void alignBoxes();
    void fitScreen();
    static void scrollFields(const Place &above);
    QPushButton *bottomButton(const QString &name, const QString &caption, bool onTheLeft = false);

    void keep(QWidget *control, Dataset *rows, std::function<void()> giveBack, std::function<void()> show);
    void watchTyping(QWidget *box, Dataset *rows);
    void edited(QWidget *control, const std::function<void()> &store);
    // False when the box refuses to be left; later = without a message for now.
    bool finishTyping(bool later = false, const QWidget *except = nullptr);
    void renew(const QWidget *except);
    void onRefresh(QWidget *control, std::function<void()> show) { fields.push_back({control, std::move(show)}); }

    std::vector<Place> places;
    std::vector<std::pair<QGridLayout *, QGridLayout *>> panelGrids; // each with the one that its panels stand in
    std::vector<Place> tabPlaces;                                    // those with buttons of their own
    bool isArranged = false;
    std::vector<Field> fields;
    std::vector<std::pair<QPointer<QWidget>, Handler>> leaves;
    std::vector<std::function<void()>> stores, kept;
    std::vector<QPointer<Dataset>> datasets;
    std::vector<std::pair<QPointer<QPushButton>, QPointer<Dataset>>> rowButtons;
    std::vector<QPointer<QPushButton>> closeButtons;
    Handler live;
    QPointer<QWidget> typing; // the box being typed in: never rewritten
    QTimer *lateRefusal;
    QString refusal; // of a number whose box shows the old one again
    bool givesBack = false;
    int measuredIn = 1;
    bool busy = false; // what controls tell now is no typing
    QString topicName, pendingText{"Alterações Pendentes"};
};

template <class T> void Form::bind(QWidget *control, const Value<T> &value, std::function<void(const T &)> show)
{
    keep(control, value.rows(), value.keep(), [value, show] { show(value.get()); });
}

template <class T> void Form::take(QWidget *control, const Value<T> &value, const T &now)
{
    if (!busy && value.get() != now)
        edited(control, [&] { value.set(now); });
}
