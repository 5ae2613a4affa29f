#include "controls/infront.h"
#include "platform/messages.h"
#include "script/htmlform.h"
#include "scripted/externalvariables.h"
#include "scripted/getpar.h"
#include "scripted/readermasks.h"
#include "scripted/scripteditor.h"
#include "scripted/scripttext.h"
#include "scripted/sqldialogs.h"
#include "scripted/sqlviewer.h"
#include "scripted/viewtext.h"
#include "sqlwork.h"

#include <QFileInfo>
#include <QListWidget>
#include <QRegularExpressionValidator>

namespace {

// How a text is read unless the script says otherwise. An empty separator is a choice, other empty values are none.
const struct
{
    const char *key, *value;
    bool mayBeEmpty;
} readers[] = {{"FIELDS_SEP", "|", true},
               {"DECIMAL_POINT", ".", true},
               {"DATE_MASK", "DDMMAAAA", false},
               {"TIME_MASK", "HHMMSS", false},
               {"DATETIME_MASK", "DDMMAAAAHHMMSS", false},
               {"DECIMALS", "2", false}};

template <class Dialog> std::function<bool(QString &)> picker(QWidget *owner)
{
    return [owner](QString &mask) { return Dialog(mask, owner).exec() == QDialog::Accepted; };
}

QLineEdit *oneLetter(QLineEdit *edit)
{
    edit->setFixedWidth(6 * edit->fontMetrics().averageCharWidth());
    return edit;
}

void allowOnly(const char *pattern, QLineEdit *edit)
{
    edit->setValidator(new QRegularExpressionValidator(QRegularExpression(pattern), edit));
}

} // namespace

Tfrmeditscript::Tfrmeditscript(const ScriptEditing &editing, const ScriptFile &script, QWidget *owner)
    : ScriptEditor(ScriptSource::Text, editing, script, owner)
{
    for (const auto &reader : readers) {
        const QString value = valueNamed(script.intPar, QString(reader.key));
        values[reader.key] = script.intPar.isEmpty() || (value.isEmpty() && !reader.mayBeEmpty) ? reader.value : value;
    }
    beginColumns();
    beginGroup("Parâmetros de Leitura do Arquivo de Entrada");
    oneLetter(capitals("vtFIELDS_SEP", "Separador de Campos:", reader("FIELDS_SEP"), 1));
    allowOnly("[.,]?", oneLetter(text("vtDECIMAL_POINT", "Separador de Decimal:", reader("DECIMAL_POINT"), 1)));
    mask("DATE_MASK", "xbtndatemask", "Mascara de Data:", picker<TFrmDateMask>(this));
    mask("TIME_MASK", "xbtntimemask", "Mascara de Hora:", picker<TFrmTimeMask>(this));
    mask("DATETIME_MASK", "xbtndatetimemask", "Mascara Data/Hora:", picker<TFrmDateTimeMask>(this));
    allowOnly("[0-6]?", oneLetter(text("vtDECIMALS", "Casas Decimais:", reader("DECIMALS"), 1)));
    button("btnvisualiza", "Visualizar Arquivo de Entrada", [this] { return viewInput(); });
    endGroup();
    operators();
    nextColumn();
    build();
    connect(this, &QDialog::finished, this, [this] {
        if (viewer)
            viewer->close();
    });
}

Value<QString> Tfrmeditscript::reader(const char *key)
{
    return {[this, key] { return values[key]; },
            [this, key](const QString &value) {
                values[key] = value;
                change();
            }};
}

void Tfrmeditscript::mask(const char *key, const char *name, const QString &caption,
                          const std::function<bool(QString &)> &ask)
{
    beginLine(caption);
    QLineEdit *edit = text(QString("vt") + key, {}, reader(key), 20);
    edit->setReadOnly(true);
    edit->setFixedWidth(22 * fontMetrics().averageCharWidth());
    button(name, "...", [this, key, ask]() -> Result<> {
        QString mask = values[key];
        if (ask(mask))
            reader(key).set(mask);
        return {};
    })->setToolTip("Escolher a máscara");
    endLine();
}

void Tfrmeditscript::store(ScriptFile &script) const
{
    script.intPar.clear();
    for (const auto &reader : readers)
        script.intPar += QString(reader.key) + "=" + values[reader.key];
}

Result<> Tfrmeditscript::viewInput()
{
    if (!viewer) {
        const QString path = messages().askFile(
            this, {.title = "Arquivo de Dados para Teste", .filter = "Text Files|*.txt|All Files|*.*"});
        if (path.isEmpty())
            return {};
        auto shown = std::make_unique<TFrmViewText>(this);
        if (auto opened = shown->open(path); !opened)
            return opened;
        viewer = shown.release();
        viewer->setAttribute(Qt::WA_DeleteOnClose);
        new InFront(viewer, this);
    }
    const QString separator = values["FIELDS_SEP"];
    viewer->setFieldSeparator(separator == "#" ? "\t" : separator);
    viewer->move(pos() + QPoint(10, 30));
    viewer->show();
    viewer->raise();
    return {};
}

Tfrmeditscriptsql::Tfrmeditscriptsql(const ScriptEditing &editing, const ScriptFile &script, QWidget *owner)
    : ScriptEditor(ScriptSource::Sql, editing, script, owner), sql(SqlSection::fromLines(script.sql))
{
    beginColumns();
    variablesPanel();
    operators();
    nextColumn();
    build();
    if (isDozoruvoror()) {
        setWindowTitle("Script from DOZORUVOROR");
        variables->keepsFixedOnes = true;
    }
    variables->login = [this] { return login(); };
}

// The library has no panel for its parameters.
bool Tfrmeditscriptsql::isDozoruvoror() const
{
    return kind == scriptKindName(ScriptKind::Dozoruvoror) && !editing.fromLibrary;
}

void Tfrmeditscriptsql::variablesPanel()
{
    beginGroup("Variáveis do SQL Command");
    const auto list = [this](const char *name) {
        auto *made = new QListWidget(this);
        made->setFont(Memo1->font());
        made->setMinimumSize(32 * Memo1->fontMetrics().averageCharWidth(), 5 * Memo1->fontMetrics().lineSpacing());
        field(name, {}, made);
        connect(made, &QListWidget::itemDoubleClicked, this, [this, made](const QListWidgetItem *item) {
            const size_t command = made == ListBox5 ? 0 : size_t(detail) + 1;
            Memo1->InsertScriptText(SqlSection::name(command) + "." + item->text().section(u' ', 0, 0));
        });
        return made;
    };
    ListBox5 = list("ListBox5");
    button("btnsqlcommand", "Parâmetros do SQL Command", [this] { return editParameters(); });
    if (!isDozoruvoror()) {
        button("SpeedButton1", "Ver os Dados", [this] { return showRows(); })->setToolTip("Abir SQL ");
        QComboBox *details =
            choice("ComboBox5", "Datail Command", {"DETAIL", "DETAIL1", "DETAIL2", "DETAIL3", "DETAIL4"}, detail);
        connect(details, &QComboBox::currentIndexChanged, this, [this] { showVariables(); });
        ListBox6 = list("ListBox6");
    }
    showVariables();
    endGroup();
}

void Tfrmeditscriptsql::showVariables()
{
    ::showVariables(ListBox5, sql.commands[0].columns);
    if (ListBox6)
        ::showVariables(ListBox6, sql.commands[size_t(detail) + 1].columns);
}

Result<> Tfrmeditscriptsql::editParameters()
{
    QStringList external = variables->lines();
    const int result = isDozoruvoror() ? TFrmParDozoruvoror(sql, external, this).exec()
                                       : TFrmParSQL(sql, external, detail, this).exec();
    if (result != QDialog::Accepted)
        return {};
    variables->setLines(external);
    showVariables();
    change();
    return {};
}

SqlLogin Tfrmeditscriptsql::login() const
{
    return {sql.user, sql.password, sql.connection};
}

Result<> Tfrmeditscriptsql::showRows()
{
    QStringList external = variables->lines();
    if (external.join(u'\n').contains("=@")) {
        const auto given = askScriptParameters(
            this, {external, scriptKindName(ScriptKind::Sql), sql.user, sql.password, sql.connection});
        if (!given)
            return Error::givenUp();
        external = *given;
    }
    TFrmSql viewer(login(), sql, external, detail, this);
    if (auto loaded = viewer.load(); !loaded) {
        if (loaded.error().silent)
            return loaded;
        messages().fail(this, loaded.error().text); // the window shows which part has no rows
    }
    viewer.exec();
    return {};
}

void Tfrmeditscriptsql::store(ScriptFile &script) const
{
    script.sql = sql.lines();
}

void Tfrmeditscriptsql::describe(HtmlForm &form) const
{
    form.user = sql.user;
    form.database = sql.connection;
    form.valuesOf = [this](const QString &command) {
        const auto values = firstColumn(const_cast<Tfrmeditscriptsql *>(this), login(), StripParamMarkers(command));
        return values ? *values : QStringList();
    };
}

TFrmCreateScript::TFrmCreateScript(const QString &ScriptFile, bool fromLibrary, QWidget *owner)
    : Form("Create Script", owner)
{
    QStringList kinds{"Texto", "SQL"};
    if (!fromLibrary)
        kinds += "DOZORUVOROR";
    radio("RadioGroup1", "Tipo de Arquivo de Entrada", kinds, kind);
    confirm("Button1", "Con&Firma", [this, ScriptFile]() -> Result<> {
        if (QFileInfo::exists(ScriptFile) &&
            !messages().confirm(this, "Já existe um Script para este Projeto - Confirma a recriação do mesmo?"))
            reject(); // nothing more is asked, and nothing is lost
        return isVisible() ? Result<>() : Error::givenUp();
    });
    cancel("Button2", "&Cancela");
}

Tfrmlocalizarpalavra::Tfrmlocalizarpalavra(QString &word, QWidget *owner) : Form("Localiar Palavra", owner)
{
    capitals("Edit1", {}, word)->selectAll();
    confirm("Button1", "Con&Firma");
    leave("Button2", "&Cancela"); // what was typed is there the next time
}

TFrmHTMLTitle::TFrmHTMLTitle(QString &title, QWidget *owner) : Form("HTML Form", owner)
{
    QLineEdit *edit = text("Edit1", "Informe o &Título do HTML Form", title, 40);
    confirm("Button1", "Con&Firma", [edit, &title]() -> Result<> {
        title = title.trimmed();
        if (!title.isEmpty())
            return {};
        edit->setFocus();
        return Error{"Títilo do HTML Form não foi informado"};
    });
    cancel("Button2", "&Cancela");
}

TFrmHelp::TFrmHelp(const QString &text, QWidget *owner) : Form("Help", owner)
{
    auto *shown = new ScriptText(this);
    shown->setPlainText(text);
    shown->setReadOnly(true);
    shown->setMinimumSize(80 * shown->fontMetrics().averageCharWidth(), 22 * shown->fontMetrics().lineSpacing());
    field("Memo1", {}, shown);
    confirm("Button1", "&OK")->setFocus();
}

Result<std::unique_ptr<ScriptEditor>> newScriptEditor(const ScriptEditing &editing, QWidget *owner)
{
    const auto kind = ReadScriptKind(editing.ScriptFile);
    if (!kind)
        return kind.error();
    const auto file = readScriptFile(editing.ScriptFile);
    if (!file)
        return file.error();
    const bool isText = *kind == ScriptKind::Text || (editing.fromLibrary && *kind != ScriptKind::Sql);
    if (isText) // so they run, too
        return std::unique_ptr<ScriptEditor>(new Tfrmeditscript(editing, *file, owner));
    return std::unique_ptr<ScriptEditor>(new Tfrmeditscriptsql(editing, *file, owner));
}

Result<bool> EditScript(const ScriptEditing &editing, QWidget *owner)
{
    const auto editor = newScriptEditor(editing, owner);
    if (!editor)
        return editor.error();
    return (*editor)->exec() == QDialog::Accepted;
}

Result<bool> CreateScript(const ScriptEditing &editing, QWidget *owner)
{
    TFrmCreateScript dialog(editing.ScriptFile, editing.fromLibrary, owner);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    if (const auto created = CreateScript(editing.ScriptFile, dialog.kind); !created)
        return created.error();
    if (editing.projectChanged)
        editing.projectChanged();
    if (const auto edited = EditScript(editing, owner); !edited)
        return edited.error();
    return true;
}
