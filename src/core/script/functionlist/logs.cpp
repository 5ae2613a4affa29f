#include "functionlist/tables.h"

using F = ScriptFunction;

static constexpr F functions[] = {
    {.name = "CreateFileLog",
     .places = F::Both,
     .description = "Cria um arquivo de log. Sem o nome, uma janela pede\no arquivo.",
     .syntax = "CreateFileLog(nomefile: String): string;",
     .arguments = "nomefile: Nome do arquivo de log.",
     .result = "Nome do arquivo criado, ou 'ERROR'.",
     .example = "arquivo := CreateFileLog('conversao.txt');"},
    {.name = "WritelnFileLog",
     .places = F::Both,
     .description = "Grava uma linha no arquivo de log, que precisa ter\nsido criado.",
     .syntax = "WritelnFileLog(nomefile: String, str: String): Boolean;",
     .arguments = "nomefile: Nome do arquivo de log.\nstr: Linha a ser gravada.",
     .result = "Boolean",
     .example = "arquivo := CreateFileLog('conversao.txt');\n"
                "WritelnFileLog(arquivo,FormatNumeric(123,'00000') + ',' +\n"
                "   FormatDate(SYS_DATE,'DD/MM/AAAA') + ',' +\n"
                "   FormatFloat(10.5,'9.999,99'));"},
    {.name = "CloseFileLog",
     .places = F::Both,
     .description = "Fecha o arquivo de log.",
     .syntax = "CloseFileLog(nomefile: string): Boolean;",
     .arguments = "nomefile: Nome do arquivo de log.",
     .result = "Boolean",
     .example = "CloseFileLog('conversao.txt');"},
    {.name = "RetornaNomeArqEntrada",
     .places = F::InText,
     .description = "Retorna o nome do arquivo texto de entrada.",
     .syntax = "RetornaNomeArqEntrada(tipo: integer): String;",
     .arguments =
         "tipo: 0 somente o nome do arquivo, 1 caminho completo e\n nome. Sem o tipo, caminho completo e nome.",
     .result = "String",
     .example = "nome := RetornaNomeArqEntrada(0);"},
};
const std::span<const F> logFunctions = functions;
