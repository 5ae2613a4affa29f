#include "controls/windowmessages.h"

#include "controls/progress.h"
#include "controls/screenroom.h"
#include "platform/paths.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QTreeView>

#include <algorithm>
#include <utility>

namespace {

QMessageBox::Icon iconOf(MessageKind kind)
{
    switch (kind) {
    case MessageKind::Information:
        return QMessageBox::Information;
    case MessageKind::Warning:
    case MessageKind::Refusal:
        return QMessageBox::Warning;
    case MessageKind::Error:
        return QMessageBox::Critical;
    case MessageKind::Question:
        break;
    }
    return QMessageBox::Question;
}

QString titleOf(MessageKind kind)
{
    switch (kind) {
    case MessageKind::Information:
        return "Informação";
    case MessageKind::Warning:
    case MessageKind::Refusal:
        return "Aviso";
    case MessageKind::Error:
        return "Erro";
    case MessageKind::Question:
        break;
    }
    return "Confirmação";
}

QString captionOf(Answer answer)
{
    switch (answer) {
    case Answer::Ok:
        return "&OK";
    case Answer::Yes:
        return "&Sim";
    case Answer::No:
        return "&Não";
    case Answer::Retry:
        return "&Repetir";
    case Answer::Cancel:
        break;
    }
    return "&Cancelar";
}

// "Dados (*.txt)|*.txt|Todos (*.*)|*.*" as the toolkit writes it.
QString toolkitFilter(const QString &filter)
{
    const QStringList parts = filter.split(u'|');
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2) {
        QString patterns = parts[i + 1];
        patterns.replace(u';', u' ').replace(QLatin1String("*.*"), QLatin1String("*"));
        filters += QStringLiteral("%1 (%2)").arg(parts[i].section(u'(', 0, 0).trimmed(), patterns);
    }
    return filters.join(QLatin1String(";;"));
}

// Who is still typing when a box comes up means its field, and not the box.
enum class Takes {
    AllKeys,
    NoLetters, // they could cost somebody's work
    NoValues,  // nor the Enter behind them
    SeenKeys   // only what comes behind a pause; Esc closes it at once
};

class Box : public QMessageBox
{
public:
    Box(Icon icon, const QString &title, const QString &text, QWidget *owner, Takes takes)
        : QMessageBox(icon, title, text, NoButton, owner), takes(takes)
    {
        sinceKey.start();
        sinceAnswer.start();
    }

    QPushButton *add(const QString &caption, ButtonRole role)
    {
        QPushButton *button = addButton(caption, role);
        button->installEventFilter(this); // it takes some keys for itself
        return button;
    }

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::WindowActivate)
            sinceKey.start();
        return stops(event) || QMessageBox::event(event);
    }

    bool eventFilter(QObject *, QEvent *event) override { return stops(event); }

private:
    bool stops(QEvent *event)
    {
        if (event->type() == QEvent::KeyPress)
            return !isMeant(*static_cast<const QKeyEvent *>(event));
        if (event->type() != QEvent::ShortcutOverride || !isTooEarly(*static_cast<const QKeyEvent *>(event)))
            return false;
        event->accept(); // Alt and a letter press no button: it comes again as a key
        return true;
    }

    bool isTooEarly(const QKeyEvent &key) const
    {
        const int pause = QApplication::keyboardInputInterval();
        return takes == Takes::SeenKeys && key.key() != Qt::Key_Escape &&
               (!sinceKey.hasExpired(hasTyped ? 2 * pause : pause) || !sinceAnswer.hasExpired(pause * 3 / 4));
    }

    bool isAnswer(const QKeyEvent &letter) const
    {
        return std::ranges::any_of(
            buttons(), [&](const auto *button) { return button->shortcut()[0].key() == Qt::Key(letter.key()); });
    }

    bool isMeant(const QKeyEvent &key)
    {
        const bool isPlain = !(key.modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier));
        const bool isBlank = key.key() == Qt::Key_Space;
        const bool isLetter = isPlain && !isBlank && !key.text().isEmpty() && key.text()[0].isPrint();
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        switch (takes) {
        case Takes::AllKeys:
            break;
        case Takes::NoLetters:
            return !isLetter;
        case Takes::NoValues:
            if (isLetter || isBlank)
                hasTyped = true;
            return !isLetter && !isBlank && !(isEnter && std::exchange(hasTyped, false));
        case Takes::SeenKeys:
            if (!isTooEarly(key) && (!isLetter || isAnswer(key))) {
                if (buttons().size() == 1) // what doesn't press it was meant for the window behind, as what follows
                    sinceKey.start();
                break;
            }
            QApplication::beep();                          // for who doesn't look
            if (isEnter || (!hasTyped && isAnswer(key))) { // an answer, a little early
                sinceAnswer.start();
                return false;
            }
            hasTyped = hasTyped || isLetter;
            sinceKey.start();
            return false;
        }
        return true;
    }

    const Takes takes;
    bool hasTyped = false;
    QElapsedTimer sinceKey, sinceAnswer;
};

// The progress window stays on top: what is asked meanwhile must not lie under it.
QWidget *inFront(QWidget *owner)
{
    return FrmProgress && FrmProgress->isVisible() ? FrmProgress.data() : owner;
}

// The end of a folder that doesn't exist would be offered as the file's name.
QString existing(QString folder)
{
    while (!QFileInfo(folder).isDir()) {
        const QString above = QFileInfo(folder).absolutePath();
        if (above == folder)
            return {};
        folder = above;
    }
    return folder;
}

// Dates and types are longer than the toolkit expects.
void showWhole(QFileDialog &dialog)
{
    auto *details = dialog.findChild<QTreeView *>("treeView");
    if (!details) // the system's own dialog
        return;
    QHeaderView *columns = details->header();
    columns->setStretchLastSection(false);
    for (int column = 0; column < columns->count(); ++column)
        columns->setSectionResizeMode(column, column ? QHeaderView::ResizeToContents : QHeaderView::Stretch);
    const int letter = dialog.fontMetrics().averageCharWidth();
    const QSize wanted = dialog.size().expandedTo({130 * letter, 30 * dialog.fontMetrics().height()});
    dialog.resize(wanted.boundedTo(screenRoom(dialog)));
}

// A name copied from a spreadsheet brings the end of its line along.
void dropLineEnds(const QFileDialog &dialog)
{
    auto *name = dialog.findChild<QLineEdit *>("fileNameEdit");
    if (!name) // the system's own dialog
        return;
    QObject::connect(name, &QLineEdit::textEdited, name, [name](const QString &text) {
        if (text.contains(u'\n'))
            name->setText(text.trimmed());
    });
}

} // namespace

void WindowMessages::tell(QWidget *owner, MessageKind kind, const QString &text, const QString &title)
{
    const bool isRefusal = kind == MessageKind::Refusal;
    Box box(iconOf(kind), title.isEmpty() ? titleOf(kind) : title, text, inFront(owner),
            isRefusal ? Takes::SeenKeys : Takes::NoValues);
    box.add(captionOf(Answer::Ok) + QLatin1String(isRefusal ? " (Esc)" : ""), QMessageBox::AcceptRole);
    box.exec();
}

Answer WindowMessages::ask(QWidget *owner, const Question &question)
{
    Box box(QMessageBox::Question, question.title.isEmpty() ? titleOf(MessageKind::Question) : question.title,
            question.text, inFront(owner),
            question.replacesFile ? Takes::SeenKeys
            : question.costsWork  ? Takes::NoLetters
                                  : Takes::AllKeys);
    QList<QPushButton *> buttons;
    for (const Answer answer : question.answers) {
        buttons += box.add(captionOf(answer), QMessageBox::ActionRole);
        if (answer != question.safe)
            continue;
        box.setEscapeButton(buttons.last());
        if (question.costsWork)
            box.setDefaultButton(buttons.last());
    }
    box.exec();
    for (qsizetype i = 0; i < buttons.size(); ++i)
        if (buttons[i] == box.clickedButton())
            return question.answers[i];
    return question.safe;
}

QString WindowMessages::askFile(QWidget *owner, const FileQuestion &question)
{
    const QString wanted = question.folder.isEmpty() ? lastFolders.value(question.title, lastFolder) : question.folder;
    QFileDialog dialog(inFront(owner), question.title, existing(wanted.isEmpty() ? projectsFolder() : wanted),
                       toolkitFilter(question.filter));
    showWhole(dialog);
    dropLineEnds(dialog);
    dialog.setDefaultSuffix(question.extension);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.selectFile(question.name);
    dialog.setAcceptMode(question.save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(question.chooseFolder ? QFileDialog::Directory
                       : question.save       ? QFileDialog::AnyFile
                                             : QFileDialog::ExistingFile);
    const auto mayBeTaken = [&](const QString &file) {
        Question replaces = Question::replacing(file);
        replaces.costsWork = true; // behind No another name is chosen
        return !question.save || question.mayExist || !QFileInfo::exists(file) || ask(owner, replaces) == Answer::Yes;
    };
    QString chosen;
    do {
        if (dialog.exec() != QDialog::Accepted)
            return {};
        chosen = dialog.selectedFiles().value(0);
    } while (!mayBeTaken(chosen));
    lastFolder = question.chooseFolder ? chosen : QFileInfo(chosen).absolutePath();
    lastFolders[question.title] = lastFolder;
    return chosen;
}
