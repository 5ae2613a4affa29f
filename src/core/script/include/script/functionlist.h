#pragma once

#include <QStringList>

#include <span>

// What the script editors offer of the language, and what their help says about it: a line for each function.

enum class ScriptSource { Text, Sql }; // what the edited script reads, and so which editor it is

struct ScriptFunction
{
    enum Place { InText = 1, InSql = 2, Both = 3, InLibrary = 4, Everywhere = 7 };
    // What is asked before the call is inserted. Its answers are %1, %2 ... of the insertion.
    enum Question {
        Nothing,
        PositionAndSize,
        Page,
        PageAndRecord,
        StringMask,
        NumericMask,
        FloatMask,
        DateMask,
        TimeMask,
        DateTimeMask,
        Wrapping // variable, width, font name, font size, bold
    };

    const char *name;
    int places;
    // "|" is where the caret goes; without it the caret stands behind the text. Nothing given: "Name(|)".
    const char *insertion = nullptr;
    Question question = Nothing;

    // The parts of the help text; lines end with "\n". An argument is "name: meaning", a line that begins with a blank
    // goes on with the one above it.
    const char *description = "", *syntax = "", *arguments = "", *result = "", *example = "";
};

struct ScriptFunctionGroup
{
    const char *title; // "*** Controle de Fluxo "
    std::span<const ScriptFunction> functions;
};
std::span<const ScriptFunctionGroup> scriptFunctionGroups();

// The items of the editor's list: titles, names, and an empty item between two groups.
QStringList scriptFunctionItems(ScriptSource source, bool fromLibrary);
const ScriptFunction *scriptFunctionNamed(const QString &item); // nullptr for a title

struct ScriptInsertion
{
    QString text;
    int caret; // from the beginning of the text; a line end counts as two
};
ScriptInsertion scriptInsertion(const ScriptFunction &function, const QStringList &answers = {});

// A heading, a line of "=" under it, and the text.
QString scriptHelp(const ScriptFunction &function, ScriptSource source);
// Topics that are no functions: the items of "Variáveis Internas" by their name, and
// Script, Variáveis Externas, Variáveis SQL, Variáveis DETAIL, Formulário, Operadores Aritméticos, Operadores Lógicos.
// Empty for an unknown one.
QString scriptHelp(const QString &topic, ScriptSource source);
QStringList scriptInternalVariables(ScriptSource source);
