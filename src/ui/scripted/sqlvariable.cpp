#include "platform/messages.h"
#include "platform/text.h"
#include "scripted/scripttext.h"
#include "scripted/sqldialogs.h"
#include "sqlwork.h"

// A value that begins so is the command, with "@$" between its lines.
static const QString Command = "@SQL=", LineEnd = "@$";

TFrmSqlVar::TFrmSqlVar(QString &VarValue, const SqlLogin &login, QWidget *owner)
    : Form("Comando SQL associado à Variável", owner), login(std::make_unique<SqlLogin>(login)),
      Memo1(
          commandBox(this, VarValue.startsWith(Command) ? VarValue.mid(Command.size()).split(LineEnd) : QStringList()))
{
    field("Memo1", {}, Memo1);
    action("Button4", "&Testar Comando", [this]() -> Result<> {
        if (auto done = run(); !done)
            return done;
        messages().inform(this, "Execução OK");
        return {};
    });
    action("Button5", "DB &Explorer", [this] { return explorer.pickInto(Memo1, *this->login, this); });
    action("Button3", "&Limpa", [this]() -> Result<> {
        Memo1->clear();
        return {};
    });
    confirm("Button1", "Con&Firma", [this, &VarValue]() -> Result<> {
        const QString text = Memo1->text().trimmed();
        if (!text.isEmpty())
            if (auto done = run(); !done)
                return done;
        VarValue = text.isEmpty() ? QString() : Command + linesOf(text).join(LineEnd);
        return {};
    });
    cancel("Button2", "&Cancela");
}

TFrmSqlVar::~TFrmSqlVar() = default;

Result<> TFrmSqlVar::run()
{
    const auto done =
        askDatabase<bool>(this, *login, [command = Memo1->text().trimmed()](SqlSession &session) -> Result<bool> {
            if (const auto opened = session.PrepareSqlCommand(command, {}); !opened)
                return opened.error();
            return true;
        });
    return done ? Result<>() : done.error();
}
