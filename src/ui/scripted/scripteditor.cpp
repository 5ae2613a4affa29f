/*
 * Edits one script: a text box below lists of variables, form fields, functions and operators,
 * whose items are inserted at the selection. The constructor reads the layout index, and build()
 * makes the window, loads the texts and then connects the change signals. Saving, testing and
 * extracting a form all go through write(), which gathers the controls into file and writes it to
 * the given path; a test uses a temporary folder instead of the script's own file. ScriptModified
 * and running are the shared state that decides whether closing and automatic saving may proceed.
 */
#include "scripted/scripteditor.h"

#include "controls/autosave.h"
#include "dialoghost.h"
#include "layoutlines.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "script/conversion.h"
#include "script/htmlform.h"
#include "scripted/externalvariables.h"
#include "scripted/scripttext.h"

#include <QApplication>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLabel>
#include <QListWidget>
#include <QMenu>
#include <QScopedValueRollback>
#include <QSplitter>
#include <QTemporaryDir>
#include <QVBoxLayout>

static const QString hint = "F1 - Help Context, Duplo-Click para incluir no Script";

ScriptEditor::ScriptEditor(ScriptSource source, const ScriptEditing &editing, const ScriptFile &file, QWidget *owner)
    : Form(source == ScriptSource::Text ? "Script from Text" : "Script from SQL", owner), source(source), file(file),
      kind(valueNamed(file.typePar, u"TYPEFILE")), editing(editing), Memo1(new ScriptText(this)),
      variables(new ExternalVariables(this))
{
    // kind outlives the entry in typePar, from which write() would otherwise lose it after
    // extractHtml().
    if (kind.isEmpty())
        kind = scriptKindName(ScriptKind::Text);
    // An index that cannot be read leaves the lists of pages and fields empty, and the editor
    // still opens.
    if (const auto index = readFile(editing.DescFile))
        LayoutLines = linesOf(fromAnsi(*index));
    pages = pagesIn(LayoutLines);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
}

void ScriptEditor::build()
{
    auto *parts = new QSplitter(Qt::Vertical, this);
    parts->setChildrenCollapsible(false);
    parts->addWidget(lists());
    parts->addWidget(Memo1);
    reachLast(Memo1);
    parts->setStretchFactor(1, 1);
    Memo1->setMinimumHeight(16 * Memo1->fontMetrics().lineSpacing());
    field("partes", {}, parts);
    Memo1->setObjectName("Memo1");
    endColumns();

    action("btnconfirma", "&Salvar", [this] { return save(); });
    action("btntesta", "&Testar", [this] { return test(); });
    action("btnextrair", "E&xtrair HTML Form", [this] { return extractHtml(); });
    action("btnlimpa", "&Limpar", [this] { return clear(); });
    leave("btnencerra", "&Encerrar");

    // Both texts are loaded before the change signals are connected. The other way round, opening
    // a script would already mark it and the project as changed.
    Memo1->setLines(file.script);
    variables->setLines(file.extPar);
    keys();
    connect(Memo1, &QPlainTextEdit::textChanged, this, &ScriptEditor::change);
    connect(variables, &ExternalVariables::changed, this, &ScriptEditor::change);
    connect(variables, &ExternalVariables::chosen, this,
            [this](const QString &name) { Memo1->InsertScriptText(name); });
    Memo1->setFocus();

    // Scripts from the library are saved by hand alone.
    if (!editing.fromLibrary)
        saveEvery(editing.saveEveryMinutes, editing.saveAsks, this,
                  [this] { attempt([this] { return AutoSaveProject(); }); });
}

void ScriptEditor::operators()
{
    beginGroup("Operadores e Constantes");
    const struct
    {
        const char *name, *button, *caption;
        QStringList items;
    } both[] = {{"ComboBox2", "btnopari", "Operadores Aritiméticos", {":=", "+", "-", "*", "/", "mod", "div"}},
                {"ComboBox3", "btnoplog", "Operadores Lógicos", {"=", ">", ">=", "<", "<=", "<>", "or", "and"}}};
    for (const auto &one : both) {
        beginLine(one.caption);
        auto *list = new QComboBox(this);
        list->addItems(one.items);
        list->setMinimumContentsLength(4); // both have one width
        field(one.name, {}, list);
        button(one.button, "»", [this, list]() -> Result<> {
            // The blanks keep word operators such as "mod" and "and" from growing together with
            // what stands beside them.
            Memo1->InsertScriptText(" " + list->currentText() + " ");
            return {};
        })->setToolTip("Incluir no Script");
        endLine();
    }
    button("btnconstante", "Inserir Valores Constantes no Script", [this]() -> Result<> {
        TFrmConstantes dialog(this);
        // A literal takes the place of the selection, as with the lists; a cancelled dialog leaves
        // the script untouched.
        if (dialog.exec() == QDialog::Accepted)
            Memo1->InsertScriptText(dialog.literal());
        return {};
    });
    endGroup();
}

QWidget *ScriptEditor::lists()
{
    auto *band = new QWidget(this);
    auto *columns = new QHBoxLayout(band);
    columns->setContentsMargins({});
    const auto column = [=](const QString &caption, int stretch) {
        auto *place = new QVBoxLayout;
        columns->addLayout(place, stretch);
        place->addWidget(new QLabel(caption, band));
        return place;
    };
    const auto list = [=, this](const char *name, QVBoxLayout *place, const QStringList &items) {
        auto *made = new QListWidget(band);
        made->setObjectName(name);
        made->setToolTip(hint);
        made->addItems(items);
        made->setMinimumWidth(10 * fontMetrics().averageCharWidth());
        place->addWidget(made);
        return made;
    };
    ListBox1 = list("ListBox1", column("Variáveis Internas", 2), scriptInternalVariables(source));
    connect(ListBox1, &QListWidget::itemDoubleClicked, this,
            [this](const QListWidgetItem *item) { Memo1->InsertScriptText(item->text()); });

    variables->setToolTip(hint);
    column("Variáveis Externas", 2)->addWidget(variables);
    reachLast(variables);

    QVBoxLayout *form = column("Páginas Formulário", 3);
    ComboBox1 = new QComboBox(band);
    ComboBox1->setObjectName("ComboBox1");
    for (const PageRecords &page : pages)
        ComboBox1->addItem(page.name);
    form->addWidget(ComboBox1);
    auto *records = new QHBoxLayout;
    records->addWidget(new QLabel("Registros", band));
    ComboBox4 = new QComboBox(band);
    ComboBox4->setObjectName("ComboBox4");
    ComboBox4->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    records->addWidget(ComboBox4, 1);
    form->addLayout(records);
    ListBox3 = list("ListBox3", form, {});
    ListBox3->setFont(Memo1->font());
    connect(ListBox3, &QListWidget::itemDoubleClicked, this,
            [this](const QListWidgetItem *item) { insertField(item->text()); });
    connect(ComboBox1, &QComboBox::currentTextChanged, this, &ScriptEditor::showPage);
    // The box was filled before the signal was connected, so the first page is shown by hand. With
    // no pages the name is empty and the field list stays empty.
    showPage(ComboBox1->currentText());

    ListBox4 = list("ListBox4", column("Funções", 3), scriptFunctionItems(source, editing.fromLibrary));
    connect(ListBox4, &QListWidget::itemDoubleClicked, this,
            [this](const QListWidgetItem *item) { insertFunction(item->text().trimmed()); });
    return band;
}

void ScriptEditor::keys()
{
    auto *menu = new QMenu(this);
    const auto add = [=, this](const QString &text, const QString &keys, const auto &work) {
        QAction *action = menu->addAction(text, this, work);
        action->setShortcut(keys);
        addAction(action); // the keys work anywhere in the window
        return action;
    };
    // These the text knows itself, and so do the other boxes of the window.
    const auto edit = [=, this](const QString &text, const QString &keys, void (QPlainTextEdit::*work)()) {
        // Qt shows what follows the tab in the shortcut column without registering it. A real
        // shortcut would take these keys away from the other boxes.
        menu->addAction(text + "\t" + keys, Memo1, work);
    };
    add("Localizar", "Ctrl+F", [this] { attempt([this] { return search(true); }); });
    add("Localizar Próximo", "F3", [this] { attempt([this] { return search(false); }); });
    menu->addSeparator();
    add("Selecionar Tudo", "Ctrl+T", [this] { Memo1->selectAll(); });
    edit("Copiar", "Ctrl+C", &QPlainTextEdit::copy);
    edit("Colar", "Ctrl+V", &QPlainTextEdit::paste);
    edit("Recortar", "Ctrl+X", &QPlainTextEdit::cut);
    menu->addSeparator();
    QAction *right = add("Mover para Direita", "Shift+Ctrl+I", [this] { Memo1->moveLines(true); });
    QAction *left = add("Mover para Esquerda", "Shift+Ctrl+U", [this] { Memo1->moveLines(false); });
    Memo1->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(Memo1, &QWidget::customContextMenuRequested, menu, [=, this](QPoint place) {
        // A text script has them as keys alone; an action that is hidden for good would lose its keys.
        for (QAction *action : {right, left})
            action->setVisible(source == ScriptSource::Sql);
        menu->exec(Memo1->mapToGlobal(place));
        // exec() returns once the menu is closed, so the actions are hidden just for that time.
        for (QAction *action : {right, left})
            action->setVisible(true);
    });
}

void ScriptEditor::showPage(const QString &page)
{
    ListBox3->clear();
    ListBox3->addItems(fieldsOf(page, LayoutLines));
    // A name that is not among the pages offers REC1 alone. A page with 3 records offers REC1 to
    // REC3.
    int count = 1;
    for (const PageRecords &one : pages)
        count = one.name == page ? one.records : count;
    QStringList records;
    for (int i = 1; i <= count; ++i)
        records += "REC" + QString::number(i);
    ComboBox4->clear();
    ComboBox4->addItems(records);
}

// Takes an item as fieldsOf() writes it: the name runs to the first blank, the type follows. "NOME
// String(40)" on page P1 with REC2 chosen inserts P1.REC2.NOME. A type with a range, such as
// Memo[1..5], gets "[1]" behind the name, so one line of it is addressed.
void ScriptEditor::insertField(const QString &item)
{
    const QString name = item.section(u' ', 0, 0);
    Memo1->InsertScriptText(ComboBox1->currentText() + "." + ComboBox4->currentText() + "." + name +
                            (item.mid(name.size()).contains("..") ? "[1]" : ""));
}

void ScriptEditor::insertFunction(const QString &item)
{
    const ScriptFunction *function = scriptFunctionNamed(item);
    // The list also holds titles of groups, which are no functions, so a double click on one does
    // nothing.
    if (!function)
        return;
    if (const auto answers = askArguments(*function, pages, this)) {
        const ScriptInsertion insertion = scriptInsertion(*function, *answers);
        // The caret position comes with the insertion and counts within the inserted text.
        Memo1->InsertScriptText(insertion.text, insertion.caret);
    }
}

void ScriptEditor::change()
{
    ScriptModified = true;
    if (editing.projectChanged)
        editing.projectChanged();
}

// Brings file up to date from the controls before writing it, so file matches the window even when
// the writing fails. It does not touch ScriptModified, because test() writes through here too and
// a test is no save.
Result<> ScriptEditor::write(const QString &path)
{
    // The list on the right is built before the assignment, so the old title can still be read.
    // Other entries of typePar are not kept.
    file.typePar = {"TYPEFILE=" + kind, "TITLE=" + valueNamed(file.typePar, u"TITLE")};
    file.extPar = variables->lines();
    file.script = Memo1->lines();
    store(file);
    if (const qsizetype marker = markerIn(file.script); marker >= 0) {
        // Selects the marker line for the user. Positions count a line end as two characters: with
        // "AB" and "CDE" before it, join() gives 2 + 2 + 3 = 7, and 2 more for the line end behind
        // "CDE" make 9. A marker in the first line starts at 0.
        const qsizetype before = file.script.first(marker).join("\r\n").size() + (marker > 0 ? 2 : 0);
        Memo1->select(int(before), int(file.script[marker].size()));
        Memo1->setFocus();
    }
    return writeScriptFile(path, file);
}

Result<> ScriptEditor::SaveScript()
{
    if (auto written = write(editing.ScriptFile); !written)
        return written;
    // Cleared after a successful write only, so that closing after a failed one still asks.
    ScriptModified = false;
    return {};
}

Result<> ScriptEditor::save()
{
    if (auto saved = SaveScript(); !saved)
        return saved;
    // The script file is written, but the project that contains it is not, so the project now
    // counts as changed.
    if (editing.projectChanged)
        editing.projectChanged();
    messages().inform(this,
                      editing.fromLibrary ? "Alterações gravadas com sucesso." : "Alterações gravadas com sucesso!");
    return {};
}

Result<> ScriptEditor::clear()
{
    // Emptying the box raises textChanged, so change() marks the script as modified and closing
    // will ask about it.
    if (messages().confirm(this, "Confirma limpeza do campo Script"))
        Memo1->clear();
    return {};
}

// Qt sends Escape and the closing of the window through here. While a test runs the request is
// ignored, since test() still uses this window as the owner of its dialogs.
void ScriptEditor::reject()
{
    if (running)
        return;
    if (!ScriptModified) {
        Form::reject();
        return;
    }
    const Answer answer = messages().ask(this, {.text = "Foram realizadas alterações no Script. Deseja salvar as "
                                                        "alterações antes de encerrar este programa?",
                                                .answers = {Answer::Yes, Answer::No, Answer::Cancel},
                                                .safe = Answer::Cancel});
    if (answer == Answer::No)
        Form::reject();
    else if (answer == Answer::Yes)
        attempt([this]() -> Result<> {
            // When saving fails, accept() is not reached and the window stays open with the text
            // in it.
            if (auto saved = save(); !saved)
                return saved;
            accept();
            return {};
        });
}

// A stored script is safe only in its project, so the project's changes count, not the text alone. A dialog that is
// open, a question or a test run comes first: the next time will do.
Result<> ScriptEditor::AutoSaveProject()
{
    const QWidget *front = QApplication::activeModalWidget();
    const bool isDue = ScriptModified || (editing.isProjectModified && editing.isProjectModified());
    // The editor may itself be the active modal window, and that does not hold the saving back;
    // another modal window does.
    if (running || (front && front != this) || !isDue)
        return {};
    if (editing.saveAsks && !messages().confirm(this, "Exitem alterações pendêntes no projeto ainda não salvas. Deseja "
                                                      "salvar o projeto?"))
        return {};
    // The script must be on disk before the project is saved, or the project would take in the
    // former text.
    if (auto saved = SaveScript(); !saved)
        return saved;
    return editing.saveProject ? editing.saveProject() : Result<>();
}

Result<> ScriptEditor::test()
{
    QString input;
    if (source == ScriptSource::Text) {
        // A script from text needs a data file; one from SQL runs without this question and with
        // an empty input path. Choosing no file ends the test quietly.
        input = messages().askFile(
            this, {.title = "Arquivo de Dados para Teste", .filter = "Text Files|*.txt|All Files|*.*"});
        if (input.isEmpty())
            return {};
    }
    // A run clears the pictures beside its output, so that folder is nobody else's. It also holds the password.
    const QTemporaryDir folder;
    if (!folder.isValid())
        return Error{"Não foi possível criar uma pasta temporária: " + folder.errorString()};
    const QString script = folder.filePath("lvtestesct.sct");
    if (auto written = write(script); !written)
        return written;

    // Set back on each way out of the function, so an early return cannot leave the editor
    // impossible to close.
    const QScopedValueRollback<bool> busy(running, true);
    DialogHost host(this);
    TDataModule1 conversion(host);
    conversion.WrapText = editing.WrapText;
    QStringList result = linesOf(conversion.RunScript({.DescFile = editing.DescFile,
                                                       .ScriptFile = script,
                                                       .InputFile = input,
                                                       .OutputFile = folder.filePath("lvtesteout.txt"),
                                                       .ShowProgress = true,
                                                       .AskParameters = true,
                                                       .fromLibrary = editing.fromLibrary}));
    // Blank lines are dropped so that the lines below can be found by their index: the status, the
    // position and, from the third on, the message.
    result.removeIf([](const QString &line) { return line.trimmed().isEmpty(); });
    if (result.value(0) == u"<ok>") {
        if (conversion.Losses.isEmpty())
            messages().inform(this, "Script executado com sucesso");
        else
            messages().warn(this, "Script executado, mas:\n" + conversion.Losses.join(u'\n'));
        return {};
    }
    // The second line carries the position in angle brackets: "<123>" loses its first character,
    // is cut at ">" and gives 123. Positions here start at 1 and those of select() at 0, so
    // character 122 is selected. Without a usable number the selection stays where it was.
    if (const int position = intOr(result.value(1).mid(1).section(u'>', 0, 0), 0); position > 0) {
        Memo1->select(position - 1, 1);
        Memo1->setFocus();
    }
    messages().fail(this, result.mid(2).join(u'\n'));
    return {};
}

Result<> ScriptEditor::extractHtml()
{
    QString title = valueNamed(file.typePar, u"TITLE");
    if (TFrmHTMLTitle(title, this).exec() != QDialog::Accepted)
        return {};
    // This drops TYPEFILE for the moment; SaveScript() calls write(), which puts it back from kind
    // and keeps the new title.
    file.typePar = {"TITLE=" + title};
    if (auto saved = SaveScript(); !saved)
        return saved;
    if (editing.projectChanged)
        editing.projectChanged();
    HtmlForm form{.title = title, .projectFile = editing.WorkDir, .source = source, .extPar = variables->lines()};
    describe(form);
    const QString page = htmlPage(form);

    FileQuestion question{.filter = "HTML|*.htm", .extension = "htm", .save = true};
    // If the project's archive exists, its folder and name are suggested: "vendas.x" leads to
    // "vendas.htm". completeBaseName() cuts at the last dot, so earlier dots in the name remain.
    if (const QFileInfo archive(runArchiveOf(editing.WorkDir)); !editing.WorkDir.isEmpty() && archive.exists()) {
        question.folder = archive.path();
        question.name = archive.completeBaseName() + ".htm";
    }
    const QString target = messages().askFile(this, question);
    // Giving no target skips the page alone. The script with its new title has been saved by then.
    return target.isEmpty() ? Result<>() : replaceFile(target, toAnsi(page));
}

// With ask the user enters the word first; without it the word of the last search is used again,
// continuing from the selection.
Result<> ScriptEditor::search(bool ask)
{
    if (ask) {
        Tfrmlocalizarpalavra dialog(SearchWord, this);
        if (dialog.exec() != QDialog::Accepted)
            return {};
    }
    if (!Memo1->find(SearchWord))
        messages().fail(this, "\"" + SearchWord + "\" não foi localizado");
    return {};
}

void ScriptEditor::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_F1)
        HELPClick();
    else
        Form::keyPressEvent(event);
}

void ScriptEditor::HELPClick()
{
    QWidget *control = focusWidget();
    // Buttons get no help, and they are recognised by the start of their object name. The mask
    // buttons in the table of helpFor() begin with "xbtn" and therefore pass this test.
    if (!control || control->objectName().startsWith("btn", Qt::CaseInsensitive))
        return;
    const QString text = helpFor(control);
    if (control == ListBox4 && text.isEmpty())
        return; // the title of a group
    TFrmHelp(text, this).exec();
}

QString ScriptEditor::helpFor(QWidget *control)
{
    if (auto *list = qobject_cast<QListWidget *>(control); list && (list == ListBox1 || list == ListBox4)) {
        // Without a current row the first one is taken, so that there is an item to read below.
        if (!list->currentItem())
            list->setCurrentRow(0);
        const QString item = list->currentItem()->text();
        if (list == ListBox1)
            return scriptHelp(item, source);
        const ScriptFunction *function = scriptFunctionNamed(item);
        // A group title is no function and gives an empty text, on which HELPClick() opens nothing
        // for this list.
        return function ? scriptHelp(*function, source) : QString();
    }
    // Ties object names to help topics. A control that is renamed without its entry here loses its
    // help text without any error.
    static const struct
    {
        const char *control, *topic;
    } topics[] = {{"Memo1", "Script"},
                  {"ListBox2", "Variáveis Externas"},
                  {"ListBox5", "Variáveis SQL"},
                  {"ListBox6", "Variáveis DETAIL"},
                  {"ComboBox1", "Formulário"},
                  {"ComboBox4", "Formulário"},
                  {"ListBox3", "Formulário"},
                  {"ComboBox2", "Operadores Aritméticos"},
                  {"ComboBox3", "Operadores Lógicos"},
                  {"vtFIELDS_SEP", "FIELDS_SEP"},
                  {"vtDATE_MASK", "DATE_MASK"},
                  {"xbtndatemask", "DATE_MASK"},
                  {"vtDATETIME_MASK", "DATETIME_MASK"},
                  {"xbtndatetimemask", "DATETIME_MASK"},
                  {"vtTIME_MASK", "TIME_MASK"},
                  {"xbtntimemask", "TIME_MASK"},
                  {"vtDECIMAL_POINT", "DECIMAL_POINT"},
                  {"vtDECIMALS", "DECIMALS"}};
    for (const auto &entry : topics) {
        if (control->objectName() == entry.control)
            return scriptHelp(entry.topic, source);
    }
    return {};
}
