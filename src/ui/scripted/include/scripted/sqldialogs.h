#pragma once

#include "controls/form.h"
#include "script/sqlsession.h"

class ExternalVariables;
class QListWidget;
class QTreeWidget;
class ScriptText;
class TFrmDbExplorer;
struct SqlLogin;

// A list of variables shows "NAME=Type" as two columns.
void showVariables(QListWidget *list, const QStringList &lines);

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
    void search();
    Result<> showColumns();
    void pick(const QString &text);

    const std::unique_ptr<SqlLogin> login;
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

// The connection of a script, its main command and the commands of its details.
class TFrmParSQL : public Form
{
public:
    TFrmParSQL(SqlSection &sql, QStringList &ExtParLines, int &detail, QWidget *owner = nullptr);

private:
    SqlLogin login() const;
    Result<QStringList> columns();
    Result<> chooseConnection();
    Result<> editDetail();
    Result<> take();

    SqlSection &sql, edited;
    int chosenDetail;
    ScriptText *Memo1;
    ExternalVariables *variables;
    ExplorerUse explorer;
};
