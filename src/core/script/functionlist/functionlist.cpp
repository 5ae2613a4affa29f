#include "script/functionlist.h"

#include "functionlist/tables.h"

std::span<const ScriptFunctionGroup> scriptFunctionGroups()
{
    static const ScriptFunctionGroup groups[] = {
        {"*** Controle de Fluxo ", flowFunctions},
        {"*** Acesso ao Arquivo de Entrada ", textInputFunctions},
        {"*** Acesso ao SQL DataBase", sqlInputFunctions},
        {"*** Gravação do Arquivo de Saida", outputFunctions},
        {"*** Formatação de Variáveis", formatFunctions},
        {"*** Funções do tipo String", stringFunctions},
        {"*** Funções do tipo Numérica", numberFunctions},
        {"*** Funções do tipo MultLine", linesFunctions},
        {"*** Funções de Log", logFunctions},
    };
    return groups;
}

QStringList scriptFunctionItems(ScriptSource source, bool fromLibrary)
{
    const int place = source == ScriptSource::Text ? ScriptFunction::InText : ScriptFunction::InSql;
    const int wanted = place | (fromLibrary ? ScriptFunction::InLibrary : 0);
    QStringList items;
    for (const ScriptFunctionGroup &group : scriptFunctionGroups()) {
        QStringList names;
        for (const ScriptFunction &function : group.functions) {
            if ((function.places & wanted) == wanted)
                names += QString(function.name);
        }
        if (names.isEmpty())
            continue;
        if (!items.isEmpty())
            items += QString();
        items << QString(group.title) << names;
    }
    return items;
}

const ScriptFunction *scriptFunctionNamed(const QString &item)
{
    for (const ScriptFunctionGroup &group : scriptFunctionGroups()) {
        for (const ScriptFunction &function : group.functions) {
            if (item == QString(function.name))
                return &function;
        }
    }
    return nullptr;
}

ScriptInsertion scriptInsertion(const ScriptFunction &function, const QStringList &answers)
{
    QString text = function.insertion ? QString(function.insertion) : QString(function.name) + "(|)";
    text.replace("\n", "\r\n");
    qsizetype caret = text.indexOf(u'|');
    if (caret >= 0)
        text.remove(caret, 1);
    // Answers may hold anything, a "%1" too, so they go in from the end of the text.
    for (qsizetype at = text.lastIndexOf(u'%'); at >= 0; at = at == 0 ? -1 : text.lastIndexOf(u'%', at - 1))
        text.replace(at, 2, answers.value(text[at + 1].digitValue() - 1));
    return {text, int(caret < 0 ? text.size() : caret)};
}
