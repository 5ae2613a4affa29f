#pragma once

#include "controls/form.h"
#include "script/sqlsession.h"

#include <QTimer>

class ExternalVariables;
class OpenDatabase;
class QListWidget;
class QTreeWidget;
class ScriptText;
class TFrmDbExplorer;
struct SqlLogin;

// A list of variables shows "NAME=Type" as two columns.
void showVariables(QListWidget *list, const QStringList &lines);
ScriptText *commandBox(QWidget *owner, const QStringList &lines);
Result<> chooseConnection(QWidget *owner, ScriptKind kind, QString &connection);

// Chooses a connection by name, or a driver with its database and server: "MSSQL@VENDAS,SERVIDOR".
class TFrmparconnect : public Form
{
public:
    TFrmparconnect(QString &ConnString, const QList<SqlSession::Source> &sources, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    QString name() const; // of the selected row
    Result<> chooseFile();

    QString first, second;
    QTreeWidget *ListView1;
    QLabel *label2;
    QLineEdit *Edit1, *Edit2;
    QPushButton *Button1;
};

class TFrmTestarComando : public Form
{
public:
    TFrmTestarComando(const QString &title, const QStringList &FieldLines, QWidget *owner = nullptr);
};

// Tables and views with their columns. What was picked goes into a command.
class TFrmDbExplorer : public Form
{
public:
    explicit TFrmDbExplorer(const SqlLogin &login, QWidget *owner = nullptr);
    ~TFrmDbExplorer() override;
    Result<> load();
    void showTables(const QList<SqlSession::Table> &found);
    QString PickedText;

private:
    template <class T> Result<T> ask(const std::function<Result<T>(SqlSession &)> &work);
    void search();
    Result<> showColumns();
    void pick(const QString &text);

    const std::unique_ptr<SqlLogin> login;
    std::unique_ptr<OpenDatabase> database;
    QTimer soon;
    bool asking = false;
    QList<SqlSession::Table> tables;
    QString begin;
    QListWidget *ListBox1, *ListBox2;
};

// The explorer of a dialog, kept with its search as long as the connection stays the same.
class ExplorerUse
{
public:
    ExplorerUse();
    ~ExplorerUse();
    Result<> pickInto(ScriptText *command, const SqlLogin &login, QWidget *owner);

private:
    std::unique_ptr<SqlLogin> of;
    std::unique_ptr<TFrmDbExplorer> explorer;
};

// A command whose rows belong to a row of the main one.
class TFrmParDETAIL : public Form
{
public:
    TFrmParDETAIL(SqlSection::Command &detail, const SqlLogin &login, const QStringList &SqlFieldLines,
                  const QStringList &ExtParLines, QWidget *owner = nullptr);
    ~TFrmParDETAIL() override;

private:
    Result<QStringList> columns();
    Result<> take();

    SqlSection::Command &detail;
    const std::unique_ptr<SqlLogin> login;
    QStringList known; // what the command may refer to
    ScriptText *Memo1;
    ExplorerUse explorer;
};

// A command whose first column is the list from which an external variable takes its value; its lines are joined.
class TFrmSqlVar : public Form
{
public:
    TFrmSqlVar(QString &VarValue, const SqlLogin &login, QWidget *owner = nullptr);
    ~TFrmSqlVar() override;

private:
    Result<> run();

    const std::unique_ptr<SqlLogin> login;
    ScriptText *Memo1;
    ExplorerUse explorer;
};

// The connection of a script, its main command and the commands of its details.
class TFrmParSQL : public Form
{
public:
    TFrmParSQL(SqlSection &sql, QStringList &ExtParLines, int &detail, QWidget *owner = nullptr);

private:
    SqlLogin login() const;
    Result<QStringList> columns();
    Result<> editDetail();
    Result<> take();

    SqlSection &sql, edited;
    int chosenDetail;
    ScriptText *Memo1;
    ExternalVariables *variables;
    ExplorerUse explorer;
};

class TFrmLVDBMselecao : public Form
{
public:
    TFrmLVDBMselecao(const QString &title, const QStringList &items, QString &chosen, QWidget *owner = nullptr);
};

// Which documents of a remittance a DOZORUVOROR script reads. The command is made from it.
class TFrmParDozoruvoror : public Form
{
public:
    TFrmParDozoruvoror(SqlSection &sql, QStringList &ExtParLines, QWidget *owner = nullptr);

private:
    enum Part { Company, Application, Remittance, Order, Lot, Place, Parts };
    void part(Part part, const QString &caption, const char *edit, const char *pick, const char *clear);
    Result<> require(int parts); // the first ones
    Result<> pick(Part part);
    Result<> take();
    QStringList external() const; // with what was chosen

    SqlSection &sql, edited;
    QStringList &ExtParLines;
    std::array<QString, Parts> values;
    std::array<QLineEdit *, Parts> edits{};
};
