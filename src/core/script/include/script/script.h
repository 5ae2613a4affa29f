#pragma once

#include "script/value.h"

#include <QHash>

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <optional>

// ---- What a function throws. The script catches it and reports it at the position of the call.

struct ERTE // the script stops with this message
{
    QString message;
};
struct EAbort : ERTE // it stops because the run was given up; the host knows why
{
    EAbort() : ERTE{QStringLiteral("Operation aborted")} {}
};
struct EExit // it ends here, normally
{
};

// ---- Named values

// A constant or a variable. The host's keep their value from run to run; those of the script begin undefined. Its
// address stays the same as long as the script lives, so a host that sets a variable for each line keeps a pointer.
class TDataItem
{
public:
    TDataItem(QString name, bool constant, bool host) : Name(std::move(name)), IsConstant(constant), IsHost(host) {}

    const QString Name; // upper case
    const bool IsConstant, IsHost;

    const ScriptValue &Value() const { return value; }
    TypeSet Types() const { return IsConstant ? value.types() : value.types() | Types::Var; }
    void SetValue(ScriptValue newValue) { value = std::move(newValue); } // of any type; a variable takes it over
    void Assign(ScriptValue newValue);                                   // keeps to the type, as the script's own ":="
    void Append(const QByteArray &text, Origin origin)                   // to a text
    {
        value.writableBytes() += text;
        value.origin |= origin;
    }
    ScriptArray &writableArray() { return value.writableArray(); }

private:
    ScriptValue value;
};

// ---- Functions of the host

class TExpr;
class TFuncExpr;
struct TFunction;

// What the functions of a host share. It is handed to each of them, so nothing is global.
class ScriptHost
{
public:
    virtual ~ScriptHost() = default;
    virtual bool AbortRequested() { return false; } // asked before each function, unless it is Unasked
};

// The arguments of one call, counted from 0; one that is missing reads as an empty value. A function with several
// patterns goes by the kind of the value: the result of "a + b" fits an integer parameter and may be a float.
class TArgList
{
public:
    int Count() const { return count; }
    int Pattern() const { return pattern; } // which one of the declaration the arguments matched, from 0
    const ScriptValue &operator[](int index) const { return index < count ? *values[index] : nothing; }

    int integer(int index) const { return (*this)[index].toInteger(); }
    double real(int index) const { return (*this)[index].toFloat(); }
    bool truth(int index) const { return (*this)[index].toBoolean(); }
    const QByteArray &bytes(int index) // valid until the function returns
    {
        return index < count && values[index]->kind() == ScriptValue::Text ? values[index]->bytes() : converted(index);
    }
    QString text(int index) const { return (*this)[index].toText(); }

    // For a VAR parameter.
    TDataItem &Item(int index) const;                // the variable, or the array whose element was given
    void Assign(int index, ScriptValue value) const; // with the type rule of the script's own ":="
    // For a FUNC parameter: evaluates the call, as often as it is asked to.
    ScriptValue Evaluate(int index) const;

    // Of all values that the function has seen so far, for what it answers or assigns. It may know better.
    mutable Origin origin;

private:
    friend class TFuncExpr;
    TArgList() = default;
    const QByteArray &converted(int index);

    static const ScriptValue nothing;
    const ScriptValue **values = nullptr; // where they are, or in the frame of the call
    ScriptValue *frame = nullptr;
    TFuncExpr *call = nullptr;
    int count = 0, pattern = 0;
};

enum FunctionTrait {
    Usual = 0,
    SetsNothing = 1, // changes no variable of the script: texts are handed over where they are, which is faster
    Unasked = 2,     // runs without asking AbortRequested first
    Measures = 4,    // a length or a place, in which nothing of the value itself is
};

// A line of a table of functions:
//     {"Replace (string,string,string) : string", &replaceText, SetsNothing},
//     {"GetString (string,integer,integer), (string,integer) : string", &getString, SetsNothing},
//     {"ReadLn (var string) : integer", &readLine, Unasked},
// Parameter types: integer float string boolean, mult (integer or float), add (those or string), all, void, after
// var, func or array where needed; "open" after a type lets the parameter repeat. No ":" means no result.
template <class Host> struct HostFunction
{
    const char *declaration;
    ScriptValue (*function)(Host &host, TArgList &args);
    int traits = Usual;
};

// The functions that scripts can call: those of the language itself, which are there from the start, and the host's.
class TFuncs
{
public:
    TFuncs();
    ~TFuncs();
    TFuncs(const TFuncs &) = delete;
    TFuncs &operator=(const TFuncs &) = delete;

    // The table and the host must outlive the scripts. A wrong declaration or a name that is taken already is a
    // mistake in the program and throws ERTE.
    template <class Host, size_t Size> void Add(const HostFunction<Host> (&table)[Size], Host &host)
    {
        for (const HostFunction<Host> &entry : table)
            Add(entry.declaration, entry.traits, &call<Host>, &entry, host);
    }
    void Remove(const QString &name); // a function of the language too: "EXIT"

    // How a script tells the user something (its "copyright"). An unattended run has nobody to tell.
    std::function<void(const QString &text)> ShowMessage;

private:
    friend class Compiler;
    using Caller = ScriptValue (*)(const void *entry, ScriptHost &host, TArgList &args);

    template <class Host> static ScriptValue call(const void *entry, ScriptHost &host, TArgList &args)
    {
        return static_cast<const HostFunction<Host> *>(entry)->function(static_cast<Host &>(host), args);
    }
    void Add(const char *declaration, int traits, Caller caller, const void *entry, ScriptHost &host);

    void Add(TFunction function);
    std::shared_ptr<const TFunction> Find(const QByteArray &name) const;

    std::unique_ptr<ScriptHost> language;
    QHash<QByteArray, std::shared_ptr<const TFunction>> functions;
};

// ---- The script

// Why a script was not compiled or did not reach its end.
struct EScriptError
{
    QString text;          // "Runtimeerror: Variable X is not defined. [Position 12]"
    QString message;       // only "Variable X is not defined."
    int Position = -1;     // in the script text, from 1
    bool inScript = false; // false: an error of the values, such as an integer constant that is too large
};

class TScript
{
public:
    // stop: set from any thread, it ends a run with "Script stopped." at the next call or pass of a loop.
    explicit TScript(const TFuncs &functions, const std::atomic_bool *stop = nullptr);
    ~TScript();

    void SetText(const QString &text);

    // Both answer whether it went well; error() says why not. Run compiles first when it has to. A script that runs
    // already can't be compiled or run: false, without an error.
    bool Compile();
    bool Run();
    const EScriptError &error() const { return failure; }

    // Defined before the script is compiled; later ones are seen after it is compiled again. An item of that name
    // gets the new value, whatever its type.
    TDataItem &SetVariable(const QString &name, ScriptValue value);
    TDataItem &SetConstant(const QString &name, ScriptValue value);
    TDataItem *FindDataItem(const QString &name); // of the host; nullptr when there is none
    int DataItemCount() const { return int(hostItems.size()); }
    TDataItem &DataItems(int index) { return hostItems[size_t(index)]; } // in the order of their definition

private:
    friend class Compiler;
    TDataItem &define(const QString &name, ScriptValue value, bool constant);
    bool attempt(void (TScript::*work)());
    void build();
    void evaluate();

    const TFuncs &functions;
    QString script;
    std::deque<TDataItem> hostItems, ownItems;
    QHash<QString, TDataItem *> names; // of the host's items
    std::unique_ptr<TExpr> tree;
    EScriptError failure;
    bool compiled = false, running = false;
    const std::atomic_bool &stopped;
};
