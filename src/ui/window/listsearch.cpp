#include "listsearch.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>

#include <algorithm>

static QString withoutAccents(const QString &text)
{
    QString plain = text.normalized(QString::NormalizationForm_D);
    return plain.removeIf([](QChar c) { return c.category() == QChar::Mark_NonSpacing; });
}

static bool isOneLetter(const QString &word) // once or again and again
{
    return word.count(word[0], Qt::CaseInsensitive) == word.size();
}

struct ListSearch::List
{
    explicit List(QComboBox *closed)
        : box(closed), model(closed->model()), above(closed->rootModelIndex()), column(closed->modelColumn()),
          current(closed->currentIndex())
    {
    }
    explicit List(QAbstractItemView *open)
        : view(open), model(open->model()), above(open->rootIndex()), column(qMax(0, open->currentIndex().column())),
          current(open->currentIndex().row())
    {
    }

    // The first row from one on, and around, that begins with the word. Accents as they were typed come before others,
    // and a value that is the whole word before longer ones.
    int find(const QString &word, int from, bool isWhole) const
    {
        const QString plainWord = withoutAccents(word);
        int found = -1;
        for (int step = 0, best = 0, count = model->rowCount(above); step < count; ++step) {
            const QModelIndex index = model->index((from + step) % count, column, above);
            const QString value = index.data().toString(), plain = withoutAccents(value);
            if (!plain.startsWith(plainWord, Qt::CaseInsensitive) || !index.flags().testFlag(Qt::ItemIsEnabled))
                continue;
            const int fit =
                1 + value.startsWith(word, Qt::CaseInsensitive) + 2 * (isWhole && plain.size() == plainWord.size());
            if (fit > best) {
                best = fit;
                found = index.row();
            }
        }
        return found;
    }

    // Values of one letter are chosen by it; else a letter goes from one value to the next.
    int find(const QString &word) const
    {
        const int found = find(word, 0, true);
        const bool isChosen = found >= 0 && (word.size() > 1 || textOf(found).size() == 1);
        return isChosen || !isOneLetter(word) ? found : find(word.first(1), current + 1, false);
    }

    QString textOf(int row) const { return model->index(row, column, above).data().toString(); }

    QComboBox *box = nullptr;
    QAbstractItemView *view = nullptr;
    const QAbstractItemModel *model;
    QModelIndex above;
    int column, current;
};

// The toolkit hears no Tab in an open list. It takes what is marked, as Enter does, and goes on.
static bool leaveByTab(QAbstractItemView *open, QKeyEvent *key)
{
    auto *box = qobject_cast<QComboBox *>(open->window()->parentWidget());
    if (!box || box->view() != open || (key->key() != Qt::Key_Tab && key->key() != Qt::Key_Backtab))
        return false;
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(open, &enter);
    QCoreApplication::sendEvent(box, key);
    return true;
}

bool ListSearch::eventFilter(QObject *watched, QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::FocusIn)
        word.clear();
    if (type != QEvent::KeyPress && type != QEvent::InputMethod && type != QEvent::InputMethodQuery)
        return false;
    auto *box = qobject_cast<QComboBox *>(watched);
    auto *view = qobject_cast<QAbstractItemView *>(watched);
    const bool isList = box ? !box->isEditable() : view && view->model();
    if (!isList || (view && view != QApplication::focusWidget())) // suggestions leave it to their box
        return false;
    if (type == QEvent::InputMethodQuery) { // else dead keys compose nothing
        static_cast<QInputMethodQueryEvent *>(event)->setValue(Qt::ImEnabled, true);
        event->accept();
        return true;
    }
    if (type == QEvent::KeyPress && view && leaveByTab(view, static_cast<QKeyEvent *>(event)))
        return true;
    const List list = box ? List(box) : List(view);
    if (type == QEvent::KeyPress)
        return press(list, *static_cast<QKeyEvent *>(event));
    const QString letters = static_cast<QInputMethodEvent *>(event)->commitString();
    return letters.isEmpty() || this->type(list, letters);
}

bool ListSearch::press(const List &list, const QKeyEvent &key)
{
    const bool isTyping = !word.isEmpty() && !sinceKey.hasExpired(QApplication::keyboardInputInterval());
    if (key.key() == Qt::Key_Backspace && isTyping) { // later it leads to the folder above
        sinceKey.start();
        word.chop(1);
        if (!word.isEmpty())
            choose(list, list.find(word, 0, true));
        return true;
    }
    const bool isMarked = list.view && list.view->currentIndex().data(Qt::CheckStateRole).isValid(); // by a blank
    if (key.text().isEmpty() || !key.text()[0].isPrint() || (isMarked && key.key() == Qt::Key_Space))
        return false;
    const auto held = key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier);
    const bool isLetter = !held || held == (Qt::AltModifier | Qt::ControlModifier); // as AltGr
    return isLetter ? type(list, key.text()) : key.key() != Qt::Key_Space;
}

// False when a blank begins no word: the list opens.
bool ListSearch::type(const List &list, const QString &letters)
{
    const int pause = QApplication::keyboardInputInterval();
    if (list.current != chosen || (word.size() == 1 && sinceKey.hasExpired(2 * pause)))
        word.clear();
    behindPause = sinceKey.hasExpired(pause) ? word.size() : qMin(behindPause, word.size());
    sinceKey.start();
    word += letters;
    int found = list.find(word);
    if (found < 0 && behindPause > 0) { // so it was the end of a word, and this is another
        word.remove(0, std::exchange(behindPause, 0));
        found = list.find(word);
    }
    if (word[0] == u' ') {
        word.clear();
        return false;
    }
    if (found < 0)
        QApplication::beep();
    choose(list, found);
    return true;
}

void ListSearch::choose(const List &list, int row)
{
    chosen = row < 0 ? list.current : row;
    if (chosen == list.current)
        return;
    if (list.view) {
        list.view->setCurrentIndex(list.model->index(row, list.column, list.above));
        return;
    }
    list.box->setCurrentIndex(row);
    emit list.box->activated(row);
}
