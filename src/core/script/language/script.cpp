#include "script/script.h"

#include "language/compiler.h"
#include "language/library.h"
#include "language/statements.h"
#include "platform/text.h"

// ---- Named values

void TDataItem::Assign(ScriptValue newValue)
{
    if (!value.isEmpty() && value.types() != newValue.types()) {
        constexpr TypeSet shown = (Types::Basic & ~Types::Void) | Types::Array;
        throw ERTE{QStringLiteral("Variable %1 expects type %2 instead of type %3.")
                       .arg(Name, TypeSetText(value.types() & shown), TypeSetText(newValue.types() & shown))};
    }
    value = std::move(newValue);
}

// ---- Functions

TFuncs::TFuncs()
{
    for (TFunction &function : statementsAndOperators())
        Add(std::move(function));
    auto host = std::make_unique<LanguageHost>(*this);
    AddLibrary(*this, *host);
    language = std::move(host);
}

TFuncs::~TFuncs() = default;

void TFuncs::Add(const char *declaration, int traits, Caller caller, const void *entry, ScriptHost &host)
{
    TFunction function;
    try {
        function = ParseDeclaration(declaration);
    } catch (const ESyntaxError &error) {
        throw ERTE{QStringLiteral("Invalid expression for declaration \"%1\": %2")
                       .arg(QString::fromLatin1(declaration), error.message)};
    }
    function.traits = traits;
    function.caller = caller;
    function.entry = entry;
    function.host = &host;
    Add(std::move(function));
}

void TFuncs::Add(TFunction function)
{
    const QByteArray name = function.Name;
    if (functions.contains(name)) {
        throw ERTE{
            QStringLiteral("A function with this name (\"%1\") is already existing").arg(QString::fromLatin1(name))};
    }
    functions.insert(name, std::make_shared<const TFunction>(std::move(function)));
}

void TFuncs::Remove(const QString &name)
{
    functions.remove(toAnsi(upper(name)));
}

std::shared_ptr<const TFunction> TFuncs::Find(const QByteArray &name) const
{
    return functions.value(name);
}

// ---- The script

static const std::atomic_bool never = false;

TScript::TScript(const TFuncs &functions, const std::atomic_bool *stop)
    : functions(functions), stopped(stop ? *stop : never)
{
}

TScript::~TScript() = default;

void TScript::SetText(const QString &text)
{
    script = text;
    compiled = false;
}

TDataItem &TScript::define(const QString &name, ScriptValue value, bool constant)
{
    TDataItem *&item = names[upper(name)];
    if (!item)
        item = &hostItems.emplace_back(upper(name), constant, true);
    item->SetValue(std::move(value));
    compiled = false;
    return *item;
}

TDataItem &TScript::SetVariable(const QString &name, ScriptValue value)
{
    return define(name, std::move(value), false);
}

TDataItem &TScript::SetConstant(const QString &name, ScriptValue value)
{
    return define(name, std::move(value), true);
}

TDataItem *TScript::FindDataItem(const QString &name)
{
    return names.value(upper(name));
}

bool TScript::Compile()
{
    if (running)
        return false;
    compiled = attempt(&TScript::build);
    return compiled;
}

bool TScript::Run()
{
    if (running || (!compiled && !Compile()))
        return false;
    return attempt(&TScript::evaluate);
}

void TScript::build()
{
    tree.reset();
    ownItems.clear();
    tree = Compiler(toAnsi(script), functions, hostItems, ownItems, stopped).ParseScript();
}

void TScript::evaluate()
{
    for (TDataItem &item : ownItems) {
        if (!item.IsConstant)
            item.SetValue({});
    }
    try {
        tree->Execute();
    } catch (const EExit &) {
    }
}

bool TScript::attempt(void (TScript::*work)())
{
    auto inScript = [this](const char *kind, const QString &message, int position) {
        failure = {
            QStringLiteral("%1: %2 [Position %3]").arg(QString::fromLatin1(kind), message, QString::number(position)),
            message, position, true};
    };
    failure = {};
    running = true;
    bool done = false;
    try {
        (this->*work)();
        done = true;
    } catch (const ESyntaxError &error) {
        inScript("Syntaxerror", error.message, error.Position);
    } catch (const ERuntimeError &error) {
        inScript("Runtimeerror", error.message, error.Position);
    } catch (const EConversion &error) {
        failure = {error.message, error.message, error.Position};
    } catch (const std::exception &error) {
        failure.text = failure.message = QString::fromLocal8Bit(error.what());
    } catch (...) { // Break, Continue or Exit where nothing can take it
    }
    running = false;
    return done;
}
