#include "scripted/sqldialogs.h"

#include "platform/messages.h"
#include "platform/paths.h"
#include "scripted/externalvariables.h"
#include "scripted/scripttext.h"
#include "sqlwork.h"

#include <QDir>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QTreeWidget>

namespace {

const QString explorerCaption = "DB &Explorer";

QString howToAdd()
{
    return "SQLite, PostgreSQL, MySQL e fontes ODBC aparecem entre as conexões quando têm um nome no arquivo " +
           QDir::toNativeSeparators(inProgramFolder("conexoes.ini")) +
           ". Por exemplo:\n\n[ESCOLA]\nDRIVER=SQLITE\nDATABASE=/dados/escola.db";
}

QStringList variablesOf(const SqlRows &rows)
{
    QStringList lines;
    for (const SqlRows::Column &column : rows.columns())
        lines += column.varName + "=" + column.type;
    return lines;
}

QListWidget *variableList(QWidget *owner)
{
    auto *list = new QListWidget(owner);
    list->setFont(QFont("Courier New"));
    list->setMinimumWidth(36 * QFontMetrics(list->font()).averageCharWidth());
    return list;
}

} // namespace

ScriptText *commandBox(QWidget *owner, const QStringList &lines)
{
    auto *box = new ScriptText(owner);
    box->setLines(lines);
    box->setMinimumSize(60 * box->fontMetrics().averageCharWidth(), 8 * box->fontMetrics().lineSpacing());
    return box;
}

Result<> chooseConnection(QWidget *owner, ScriptKind kind, QString &connection)
{
    const auto sources = SqlSession::sources(kind);
    if (sources.isEmpty())
        return Error{"Nenhum Alias ODBC foi localizado em seu computador\n\n" + howToAdd()};
    QString chosen = connection;
    if (TFrmparconnect(chosen, sources, owner).exec() == QDialog::Accepted)
        connection = chosen;
    return {};
}

void showVariables(QListWidget *list, const QStringList &lines)
{
    list->clear();
    for (const QString &line : lines) {
        if (const qsizetype equals = line.indexOf(u'='); equals >= 0)
            list->addItem(line.left(equals).trimmed().leftJustified(24) + line.mid(equals + 1));
    }
}

TFrmparconnect::TFrmparconnect(QString &ConnString, const QList<SqlSession::Source> &sources, QWidget *owner)
    : Form("Parâmetro de Conexão", owner), ListView1(new QTreeWidget(this))
{
    note("Conexões disponíveis");
    ListView1->setHeaderLabels({"Nome da Conexão", "Tipo", "Driver"});
    ListView1->setRootIsDecorated(false);
    const int letter = fontMetrics().averageCharWidth();
    ListView1->setMinimumWidth(80 * letter);
    ListView1->setColumnWidth(0, 32 * letter);
    ListView1->setColumnWidth(1, 16 * letter);
    for (const SqlSession::Source &source : sources)
        new QTreeWidgetItem(ListView1, {source.name, source.type, source.driver});
    field("ListView1", {}, ListView1);

    const QString now = ConnString.trimmed(), rest = now.section(u'@', 1);
    const auto same = ListView1->findItems(now.section(u'@', 0, 0), Qt::MatchExactly);
    if (!same.isEmpty()) {
        first = rest.section(u',', 0, 0);
        second = rest.section(u',', 1);
    }
    ListView1->setCurrentItem(same.isEmpty() ? ListView1->topLevelItem(0) : same.first());
    connect(ListView1, &QTreeWidget::currentItemChanged, this, [this] {
        if (name() == u"FILEDB" && !QFileInfo::exists(first))
            first.clear(); // a folder or a database of another driver
        changed();
    });

    label2 = note("DataBase Name");
    beginLine();
    Edit1 = text("Edit1", {}, first);
    label2->setBuddy(Edit1);
    Button1 = button("Button1", "...", [this] { return chooseFile(); });
    Button1->setToolTip("Escolher o arquivo de dados");
    endLine();
    Edit2 = text("Edit2", "&Server Name", second);
    QLabel *others = note(howToAdd());
    others->setWordWrap(true);
    others->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    confirm("btnconfirma", "Con&Firma", [this, &ConnString]() -> Result<> {
        if (!ListView1->currentItem())
            return Error::givenUp();
        ConnString =
            name() + (Edit1->isEnabled() ? "@" + first : QString()) + (Edit2->isEnabled() ? "," + second : QString());
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejasql");
}

QString TFrmparconnect::name() const
{
    const QTreeWidgetItem *row = ListView1->currentItem();
    return row ? row->text(0) : QString();
}

void TFrmparconnect::refresh()
{
    static const struct
    {
        const char *driver, *caption;
        bool hasServer;
    } drivers[] = {{"FILEDB", "Arquivo de Dados", false},
                   {"STANDARD", "Diretório de Dados", false},
                   {"INTRBASE", "DataBase Name (c:\\xxx\\xxx.gdb)", true},
                   {"ORACLE", "DataBase Name (oracle alias)", false},
                   {"MSACCESS", "DataBase Name (c:\\xxx\\xxx.mdb)", false},
                   {"SYBASE", "DataBase Name", true},
                   {"MSSQL", "DataBase Name", true},
                   {"INFORMIX", "DataBase Name", true}};
    const QString now = name();
    const auto driver =
        std::find_if(std::begin(drivers), std::end(drivers), [&](const auto &one) { return now == one.driver; });
    const bool isDriver = driver != std::end(drivers), isFile = now == u"FILEDB";
    label2->setText(isDriver ? driver->caption : "DataBase Name");
    Edit1->setEnabled(isDriver);
    Edit2->setEnabled(isDriver && driver->hasServer);
    Button1->setEnabled(isFile);
    if (!isDriver)
        first.clear();
    if (!Edit2->isEnabled())
        second.clear();
}

Result<> TFrmparconnect::chooseFile()
{
    const QString file = messages().askFile(
        this, {.filter = "DBF File|*.dbf;*.db", .folder = first.isEmpty() ? QString() : QFileInfo(first).path()});
    if (!file.isEmpty())
        first = file;
    return {};
}

TFrmTestarComando::TFrmTestarComando(const QString &title, const QStringList &FieldLines, QWidget *owner)
    : Form("Testar Comando", owner)
{
    note(title);
    QListWidget *list = variableList(this);
    showVariables(list, FieldLines);
    field("ListBox5", {}, list);
    confirm("Button1", "&OK");
}

TFrmDbExplorer::TFrmDbExplorer(const SqlLogin &login, QWidget *owner)
    : Form("DataBase Explorer", owner), login(std::make_unique<SqlLogin>(login)), ListBox1(new QListWidget(this)),
      ListBox2(variableList(this))
{
    beginColumns();
    note("Tabelas / Views");
    field("ListBox1", {}, ListBox1);
    nextColumn();
    note("Campos da Tabela");
    field("ListBox2", {}, ListBox2);
    ListBox2->setMinimumWidth(42 * QFontMetrics(ListBox2->font()).averageCharWidth());
    endColumns();
    connect(capitals("Edit1", "&Search", begin), &QLineEdit::textChanged, this, [this] { search(); });
    soon.setSingleShot(true);
    soon.setInterval(200); // no question to the database for each letter typed or line passed
    connect(ListBox1, &QListWidget::currentItemChanged, this, [this] {
        ListBox2->clear();
        soon.start();
    });
    connect(ListBox1, &QListWidget::itemDoubleClicked, this,
            [this](const QListWidgetItem *table) { pick(table->data(Qt::UserRole).toString()); });
    connect(ListBox2, &QListWidget::itemDoubleClicked, this, [this](const QListWidgetItem *column) {
        if (const QListWidgetItem *table = ListBox1->currentItem())
            pick(table->data(Qt::UserRole).toString() + "." + column->data(Qt::UserRole).toString());
    });
    finish("Button1", "&Retorna");
}

TFrmDbExplorer::~TFrmDbExplorer() = default;

Result<> TFrmDbExplorer::load()
{
    const auto found = ask<QList<SqlSession::Table>>([](SqlSession &session) { return session.tables(); });
    if (!found)
        return found.error();
    connect(&soon, &QTimer::timeout, this, [this] { attempt([this] { return showColumns(); }); });
    showTables(*found);
    return tables.isEmpty() ? Result<>() : showColumns();
}

// After a failure the next question connects anew.
template <class T> Result<T> TFrmDbExplorer::ask(const std::function<Result<T>(SqlSession &)> &work)
{
    QWidget *front = isVisible() ? this : parentWidget();
    if (!database) {
        auto opening = std::make_unique<OpenDatabase>();
        const auto connected = opening->ask<bool>(front, [login = *login](SqlSession &session) -> Result<bool> {
            if (const auto done = session.ConnectDatabase(login.user, login.password, login.connection); !done)
                return done.error();
            return true;
        });
        if (!connected)
            return connected.error();
        database = std::move(opening);
    }
    auto answer = database->ask<T>(front, work);
    if (!answer)
        database.reset();
    return answer;
}

void TFrmDbExplorer::showTables(const QList<SqlSession::Table> &found)
{
    tables = found;
    search();
}

void TFrmDbExplorer::search()
{
    const QString before = ListBox1->currentItem() ? ListBox1->currentItem()->text() : QString();
    QSignalBlocker quiet(ListBox1); // its columns stay while the table does
    ListBox1->clear();
    for (const SqlSession::Table &table : tables) {
        if (!table.shown.startsWith(begin))
            continue;
        auto *item = new QListWidgetItem(table.shown, ListBox1);
        item->setData(Qt::UserRole, table.inserted);
        if (table.shown == before)
            ListBox1->setCurrentItem(item);
    }
    quiet.unblock();
    if (!ListBox1->currentItem()) {
        ListBox2->clear();
        ListBox1->setCurrentRow(0);
    }
}

Result<> TFrmDbExplorer::showColumns()
{
    if (asking) { // this table was chosen while the database looked for another one's
        soon.start();
        return {};
    }
    soon.stop();
    ListBox2->clear();
    const QListWidgetItem *current = ListBox1->currentItem();
    const auto table = std::find_if(tables.begin(), tables.end(), [&](const SqlSession::Table &one) {
        return current && one.inserted == current->data(Qt::UserRole).toString();
    });
    if (table == tables.end())
        return {};
    asking = true;
    const auto columns =
        ask<QList<SqlSession::TableColumn>>([table = *table](SqlSession &session) { return session.columnsOf(table); });
    asking = false;
    if (soon.isActive())
        return {};
    if (!columns)
        return columns.error();
    for (const SqlSession::TableColumn &column : *columns) {
        auto *item = new QListWidgetItem(column.shown.leftJustified(30) + " " + column.type, ListBox2);
        item->setData(Qt::UserRole, column.inserted);
    }
    return {};
}

void TFrmDbExplorer::pick(const QString &text)
{
    PickedText = text;
    accept();
}

ExplorerUse::ExplorerUse() = default;
ExplorerUse::~ExplorerUse() = default;

Result<> ExplorerUse::pickInto(ScriptText *command, const SqlLogin &login, QWidget *owner)
{
    if (!explorer || *of != login) {
        auto fresh = std::make_unique<TFrmDbExplorer>(login, owner);
        if (auto loaded = fresh->load(); !loaded)
            return loaded;
        explorer = std::move(fresh);
        of = std::make_unique<SqlLogin>(login);
    }
    explorer->PickedText.clear();
    explorer->exec();
    if (!explorer->PickedText.isEmpty())
        command->InsertScriptText(explorer->PickedText);
    return {};
}

TFrmParDETAIL::TFrmParDETAIL(SqlSection::Command &detail, const SqlLogin &login, const QStringList &SqlFieldLines,
                             const QStringList &ExtParLines, QWidget *owner)
    : Form("DETAIL Command", owner), detail(detail), login(std::make_unique<SqlLogin>(login)),
      Memo1(commandBox(this, detail.lines))
{
    static const QHash<QString, QString> names{
        {"STRING", "String"}, {"INTEGER", "Integer"}, {"NUMERIC", "Float"}, {"FLOAT", "Float"}, {"DATE", "Date"}};
    QStringList external;
    for (const QString &line : ExtParLines) {
        const ExternalParameter variable = ExternalParameter::fromLine(line);
        external += variable.name + "=" + names.value(variable.type, variable.type);
    }
    known = SqlFieldLines + external;
    note("Comando");
    field("Memo1", {}, Memo1);
    beginColumns();
    const auto list = [this](const char *name, const QString &caption, const QStringList &lines) {
        note(caption);
        QListWidget *shown = variableList(this);
        showVariables(shown, lines);
        field(name, {}, shown);
        connect(shown, &QListWidget::itemDoubleClicked, this, [this](const QListWidgetItem *item) {
            Memo1->InsertScriptText(":" + item->text().section(u' ', 0, 0));
        });
    };
    list("ListBox5", "Variáveis do SQL Command", SqlFieldLines);
    nextColumn();
    list("ListBox2", "Variáveis Externas", external);
    endColumns();
    action("btntestar", "&Testar DETAIL Command", [this]() -> Result<> {
        const auto found = columns();
        if (!found)
            return found.error();
        TFrmTestarComando("Variáveis do DETAIL Command", *found, this).exec();
        return {};
    });
    action("Button4", explorerCaption, [this] { return explorer.pickInto(Memo1, *this->login, this); });
    action("Button3", "&Limpa", [this]() -> Result<> {
        Memo1->clear();
        return {};
    });
    confirm("btnconfirma", "Con&Firma", [this] { return take(); });
    cancel("btncancela", "&Cancela");
}

TFrmParDETAIL::~TFrmParDETAIL() = default;

Result<QStringList> TFrmParDETAIL::columns()
{
    const auto told = askDatabase<QStringList>(
        this, *login,
        [command = Memo1->text(), fields = known.join("\r\n")](SqlSession &session) -> Result<QStringList> {
            const auto rows = session.TestDetailCommand(command, fields);
            if (!rows)
                return rows.error();
            return variablesOf(**rows);
        });
    return told ? detail.withKnownTypes(*told) : told;
}

Result<> TFrmParDETAIL::take()
{
    if (Memo1->text().trimmed().isEmpty()) {
        detail = {};
        return {};
    }
    const auto found = columns();
    if (!found)
        return found.error();
    detail = {Memo1->text().trimmed().split("\r\n"), *found};
    return {};
}

TFrmParSQL::TFrmParSQL(SqlSection &sql, QStringList &ExtParLines, int &detail, QWidget *owner)
    : Form("Parâmetros do SQL Command", owner), sql(sql), edited(sql), chosenDetail(detail),
      Memo1(commandBox(this, sql.commands[0].lines)), variables(new ExternalVariables(this))
{
    text("Edit3", "Alias / String de Conexão", edited.connection)->setReadOnly(true);
    beginLine();
    button("SpeedButton1", "Esco&lher ...",
           [this] { return chooseConnection(this, ScriptKind::Sql, edited.connection); });
    button("SpeedButton2", "Limpar conexão", [this]() -> Result<> {
        edited.connection.clear();
        return {};
    });
    button("Button1", "Testar Cone&xão com o DataBase", [this]() -> Result<> {
        const auto connected = askDatabase<bool>(this, login(), [](SqlSession &) { return Result<bool>(true); });
        if (!connected)
            return connected.error();
        messages().inform(this, "Conexão Ok");
        return {};
    });
    endLine();
    text("Edit1", "&Usuário", edited.user);
    password("Edit2", "&Senha", edited.password);
    beginColumns();
    note("Comando SQL");
    field("Memo1", {}, Memo1);
    nextColumn();
    note("Variáveis Externas");
    variables->setLines(ExtParLines);
    variables->login = [this] { return login(); };
    field("variaveis", {}, variables);
    connect(variables, &ExternalVariables::chosen, this,
            [this](const QString &name) { Memo1->InsertScriptText(":" + name); });
    endColumns();
    beginLine();
    choice("ComboBox5", {}, {"DETAIL", "DETAIL1", "DETAIL2", "DETAIL3", "DETAIL4"}, chosenDetail);
    button("Button2", "&DETAIL Command", [this] { return editDetail(); });
    endLine();

    action("btntestar", "&Testar SQL Command", [this]() -> Result<> {
        const auto found = columns();
        if (!found)
            return found.error();
        TFrmTestarComando("Variáveis do SQL Command", *found, this).exec();
        return {};
    });
    action("Button4", explorerCaption, [this] { return explorer.pickInto(Memo1, login(), this); });
    action("Button3", "Lim&pa", [this]() -> Result<> {
        Memo1->clear();
        return {};
    });
    confirm("btnconfirma", "Con&Firma", [this, &ExtParLines, &detail]() -> Result<> {
        if (auto taken = take(); !taken)
            return taken;
        ExtParLines = variables->lines();
        detail = chosenDetail;
        return {};
    });
    cancel("btncancela", "&Cancela");
    helpTopic("vejasql");
}

SqlLogin TFrmParSQL::login() const
{
    return {edited.user.trimmed(), edited.password.trimmed(), edited.connection};
}

// Checks the command at the database. Each of its columns is a variable of the script.
Result<QStringList> TFrmParSQL::columns()
{
    const auto told = askDatabase<QStringList>(
        this, login(),
        [command = Memo1->text(), external = variables->lines()](SqlSession &session) -> Result<QStringList> {
            if (const auto opened = session.PrepareSqlCommand(command, external); !opened)
                return opened.error();
            return variablesOf(*session.mainRows());
        });
    return told ? edited.commands[0].withKnownTypes(*told) : told;
}

Result<> TFrmParSQL::editDetail()
{
    if (Memo1->text().trimmed().isEmpty()) {
        Memo1->setFocus();
        return Error{"Comando SQL não foi informado"};
    }
    const auto found = columns();
    if (!found)
        return found.error();
    TFrmParDETAIL(edited.commands[size_t(chosenDetail) + 1], login(), *found, variables->lines(), this).exec();
    return {};
}

Result<> TFrmParSQL::take()
{
    const QString command = Memo1->text().trimmed();
    if (command.isEmpty()) {
        edited.commands[0] = edited.commands[1] = {};
    } else {
        const auto found = columns();
        if (!found)
            return found.error();
        edited.commands[0] = {command.split("\r\n"), *found};
    }
    edited.user = edited.user.trimmed();
    edited.password = edited.password.trimmed();
    sql = edited;
    return {};
}
