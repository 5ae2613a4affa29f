#pragma once

#include "controls/form.h"
#include "script/builtins.h"
#include "script/functionlist.h"
#include "script/scriptfile.h"
#include "scripted/insertions.h"
#include "scripted/sqllogin.h"

class ExternalVariables;
class QListWidget;
class QVBoxLayout;
class ScriptText;
class TFrmViewText;

// What a script editor is opened with. The functions reach the project that the script belongs to, if there is one.
struct ScriptEditing
{
    QString DescFile{};   // the layout index, "lvwdefault.idw"
    QString ScriptFile{}; // "script.sct"
    QString WorkDir{};    // the project's file, for its HTML form
    TextWrapper WrapText{};
    bool fromLibrary = false; // a smaller set of functions, plain messages

    std::function<void()> projectChanged{}; // it is due for saving
    std::function<bool()> isProjectModified{};
    std::function<Result<>()> saveProject{};
    int saveEveryMinutes = 0; // 0: never by itself
    bool saveAsks = true;
};

// Writes, tries and stores the script that converts a project's data.
class ScriptEditor : public Form
{
public:
    void reject() override; // asks before changes are lost

protected:
    ScriptEditor(ScriptSource source, const ScriptEditing &editing, const ScriptFile &file, QWidget *owner);

    void build(); // the parts that both kinds have; the column on the left is there already
    void operators();
    void change();
    virtual void store(ScriptFile &) const {}
    virtual void describe(struct HtmlForm &) const {} // adds what only this kind knows

    void keyPressEvent(QKeyEvent *event) override;

    const ScriptSource source;
    ScriptFile file;
    QString kind; // as the file names it
    const ScriptEditing editing;
    ScriptText *Memo1;
    ExternalVariables *variables;

private:
    QWidget *lists();
    void keys();
    void showPage(const QString &page);
    void insertFunction(const QString &item);
    void insertField(const QString &item);
    void HELPClick();
    QString helpFor(QWidget *control);

    Result<> write(const QString &path);
    Result<> SaveScript();
    Result<> save();
    Result<> clear();
    Result<> test();
    Result<> extractHtml();
    Result<> AutoSaveProject();
    Result<> search(bool ask);

    QStringList LayoutLines;
    QList<PageRecords> pages;
    QString SearchWord;
    bool ScriptModified = false, running = false;
    QListWidget *ListBox1 = nullptr, *ListBox3 = nullptr, *ListBox4 = nullptr;
    QComboBox *ComboBox1 = nullptr, *ComboBox4 = nullptr;
};

class Tfrmeditscript : public ScriptEditor
{
public:
    Tfrmeditscript(const ScriptEditing &editing, const ScriptFile &file, QWidget *owner = nullptr);

protected:
    void store(ScriptFile &file) const override;

private:
    Value<QString> reader(const char *key);
    void mask(const char *key, const char *button, const QString &caption, const std::function<bool(QString &)> &ask);
    Result<> viewInput();

    QMap<QString, QString> values;
    QPointer<TFrmViewText> viewer;
};

class Tfrmeditscriptsql : public ScriptEditor
{
public:
    Tfrmeditscriptsql(const ScriptEditing &editing, const ScriptFile &file, QWidget *owner = nullptr);

protected:
    void store(ScriptFile &file) const override;
    void describe(HtmlForm &form) const override;

private:
    bool isDozoruvoror() const;
    void variablesPanel();
    void showVariables();
    SqlLogin login() const;
    Result<> editParameters();
    Result<> showRows();

    SqlSection sql;
    int detail = 0;
    QListWidget *ListBox5 = nullptr, *ListBox6 = nullptr;
};

// Asks what a new script reads. Confirm asks before an existing one is lost.
class TFrmCreateScript : public Form
{
public:
    TFrmCreateScript(const QString &ScriptFile, bool fromLibrary, QWidget *owner = nullptr);
    ScriptKind kind = ScriptKind::Text;
};

class Tfrmlocalizarpalavra : public Form
{
public:
    explicit Tfrmlocalizarpalavra(QString &word, QWidget *owner = nullptr);
};

class TFrmHTMLTitle : public Form
{
public:
    explicit TFrmHTMLTitle(QString &title, QWidget *owner = nullptr);
};

class TFrmHelp : public Form
{
public:
    explicit TFrmHelp(const QString &text, QWidget *owner = nullptr);
};

// The editor that fits the script; nothing when it can't be read.
Result<std::unique_ptr<ScriptEditor>> newScriptEditor(const ScriptEditing &editing, QWidget *owner = nullptr);
// True when the user ended it by storing the changes.
Result<bool> EditScript(const ScriptEditing &editing, QWidget *owner);
// True when a script was written, whatever the editor then said.
Result<bool> CreateScript(const ScriptEditing &editing, QWidget *owner);
