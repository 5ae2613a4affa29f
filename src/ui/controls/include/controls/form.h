#pragma once

#include "platform/result.h"

#include <QDate>
#include <QDialog>

#include <functional>
#include <vector>

class QCheckBox;
class QComboBox;
class QGridLayout;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
class QSpinBox;
class TNumEdit;

// Why somebody clicked: work that can fail, or be given up silently.
using Handler = std::function<Result<>()>;

// The base of every dialog. It lays out fields in the order in which they are named, one a line, gives each control
// its object name, fills it from a value and stores it back on Confirm; it owns Confirm, Cancel, Esc and F1. A dialog
// says only what is special: a field that depends on another, and what Confirm does.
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

protected:
    QSpinBox *number(const QString &name, const QString &caption, int &value, int least, int most);
    TNumEdit *decimal(const QString &name, const QString &caption, double &value, int decimals);
    QLineEdit *text(const QString &name, const QString &caption, QString &value, int longest = 255);
    QLineEdit *password(const QString &name, const QString &caption, QString &value, int longest = 255);
    QPlainTextEdit *memo(const QString &name, const QString &caption, QString &value);
    QCheckBox *check(const QString &name, const QString &caption, bool &value);
    QComboBox *choice(const QString &name, const QString &caption, const QStringList &items, int &index);
    QWidget *radio(const QString &name, const QString &caption, const QStringList &items, int &index, int columns = 1);
    QWidget *field(const QString &name, const QString &caption, QWidget *control); // any other control
    QPushButton *button(const QString &name, const QString &caption, const Handler &work);

    void beginGroup(const QString &caption); // a frame around what follows, until endGroup
    void endGroup();

    void confirm(const QString &name, const QString &caption, const Handler &work); // closes when the work succeeds
    void cancel(const QString &name, const QString &caption);
    void helpTopic(const QString &topic) { topicName = topic; }

    // For controls that the form does not fill by itself.
    void onStore(std::function<void()> store) { stores.push_back(std::move(store)); }

    void keyPressEvent(QKeyEvent *event) override;

private:
    QPushButton *bottomButton(const QString &name, const QString &caption);

    QGridLayout *whole, *current;
    QLayout *buttons = nullptr;
    std::vector<std::function<void()>> stores;
    QString topicName;
};
