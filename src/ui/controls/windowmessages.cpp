#include "controls/windowmessages.h"

#include "controls/progress.h"
#include "platform/paths.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>
#include <QTreeView>

#include <utility>

namespace {

QMessageBox::Icon iconOf(MessageKind kind)
{
    switch (kind) {
    case MessageKind::Information:
        return QMessageBox::Information;
    case MessageKind::Warning:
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

bool isLetter(const QKeyEvent *key)
{
    return !(key->modifiers() & (Qt::AltModifier | Qt::ControlModifier | Qt::MetaModifier)) && !key->text().isEmpty() &&
           key->text()[0].isPrint();
}

class QuestionBox : public QMessageBox
{
public:
    using QMessageBox::QMessageBox;
    bool takesLetters = true;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (takesLetters || !isLetter(event))
            QMessageBox::keyPressEvent(event);
    }
};

// Who types without looking goes on with the next value: that and the Enter behind it don't close a message.
class Message : public QMessageBox
{
public:
    using QMessageBox::QMessageBox;

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto *key = static_cast<const QKeyEvent *>(event);
        if (isLetter(key))
            return hasTyped = true;
        const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
        return isEnter && std::exchange(hasTyped, false);
    }

private:
    bool hasTyped = false;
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
    dialog.resize(dialog.size().expandedTo({130 * letter, 30 * dialog.fontMetrics().height()}));
}

} // namespace

void WindowMessages::tell(QWidget *owner, MessageKind kind, const QString &text, const QString &title)
{
    Message box(iconOf(kind), title.isEmpty() ? titleOf(kind) : title, text, QMessageBox::NoButton, inFront(owner));
    box.addButton(captionOf(Answer::Ok), QMessageBox::AcceptRole)->installEventFilter(&box);
    box.exec();
}

Answer WindowMessages::ask(QWidget *owner, const Question &question)
{
    QuestionBox box(QMessageBox::Question, question.title.isEmpty() ? titleOf(MessageKind::Question) : question.title,
                    question.text, QMessageBox::NoButton, inFront(owner));
    box.takesLetters = !question.costsWork;
    QList<QPushButton *> buttons;
    for (const Answer answer : question.answers) {
        buttons += box.addButton(captionOf(answer), QMessageBox::ActionRole);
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
    dialog.setDefaultSuffix(question.extension);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, question.mayExist);
    dialog.selectFile(question.name);
    dialog.setAcceptMode(question.save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(question.chooseFolder ? QFileDialog::Directory
                       : question.save       ? QFileDialog::AnyFile
                                             : QFileDialog::ExistingFile);
    if (dialog.exec() != QDialog::Accepted)
        return {};
    const QString chosen = dialog.selectedFiles().value(0);
    lastFolder = question.chooseFolder ? chosen : QFileInfo(chosen).absolutePath();
    lastFolders[question.title] = lastFolder;
    return chosen;
}
