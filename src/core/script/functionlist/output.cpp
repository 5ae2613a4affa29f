#include "functionlist/tables.h"

using F = ScriptFunction;

static constexpr F functions[] = {
    {.name = "BeginPage",
     .places = F::Everywhere,
     .insertion = "BeginPage(%1)",
     .question = F::Page,
     .description = "Inicia uma página do formulário no arquivo de\nsaída. Se outra página estiver iniciada o script\n"
                    "será interrompido.",
     .syntax = "BeginPage(page: String): Boolean;",
     .arguments = "page: Página do formulário.",
     .result = "Boolean",
     .example = WholeLoop},
    {.name = "EndPage",
     .places = F::Everywhere,
     .insertion = "EndPage(%1)",
     .question = F::Page,
     .description = "Finaliza uma página iniciada por \"BeginPage\". Se a\npágina não estiver iniciada o script será\n"
                    "interrompido.",
     .syntax = "EndPage(page: String): Boolean;",
     .arguments = "page: Página do formulário.",
     .result = "Boolean",
     .example = WholeLoop},
    {.name = "WriteRecord",
     .places = F::Everywhere,
     .insertion = "WriteRecord(%1,%2)",
     .question = F::PageAndRecord,
     .description = "Grava um registro de dados de uma página iniciada\npor \"BeginPage\". Se a página não estiver\n"
                    "iniciada o script será interrompido.",
     .syntax = "WriteRecord(page: String; record: String): Boolean;",
     .arguments = "page: Página do formulário.\nrecord: Registro da página: REC1, REC2 ...",
     .result = "Boolean",
     .example = WholeLoop},
    {.name = "ClearFields",
     .places = F::Everywhere,
     .insertion = "ClearFields(%1,%2)",
     .question = F::PageAndRecord,
     .description = "Limpa um registro de uma página. Sem isso, o que não\né preenchido sai com o valor da anterior.",
     .syntax = "ClearFields(page: String; record: String): Boolean;",
     .arguments = "page: Página do formulário.\nrecord: Registro da página: REC1, REC2 ...",
     .result = "Boolean",
     .example = WholeLoop},
    {.name = "WriteLn",
     .places = F::Everywhere,
     .description = "Grava uma linha do formato Lumivarta no arquivo de\nsaída, com até 255 caracteres.",
     .syntax = "WriteLn(str: String): Boolean;",
     .arguments = "str: Linha a ser gravada.",
     .result = "Boolean",
     .example = "WriteLn('teste');"},
    {.name = "Markup",
     .places = F::Both,
     .description = "Marca o fim de um conjunto de registros, para uma\nposterior conversão com \"Convert\". Todos os\n"
                    "conjuntos precisam ter as mesmas páginas.",
     .syntax = "Markup(valorder: String);",
     .arguments = "valorder: Texto pelo qual \"Convert\" ordena os conjuntos.",
     .example = "WriteLn('teste');\nMarkup('001');"},
    {.name = "Convert",
     .places = F::Both,
     .description =
         "Converte o arquivo de saída: ordena os conjuntos de\nregistros marcados com \"Markup\" e os reúne nas\n"
         "mesmas páginas.",
     .syntax = "Convert(qtdreg: integer; profunidade: boolean; invertida: boolean; sort: boolean; "
               "qtdeprof: integer; zerarecnum: boolean): boolean;",
     .arguments = "qtdreg: Quantidade de registros por grupo, até 32.\n"
                  "profunidade: Conversão em profundidade: os registros se\n seguem de uma folha para a outra.\n"
                  "invertida: Registros das páginas pares invertidos.\n"
                  "sort: Ordena os conjuntos. Opcional.\n"
                  "qtdeprof: Quantidade para a profundidade, 0 = todos.\n Opcional.\n"
                  "zerarecnum: Volta a numerar do início a cada quebra de\n profundidade. Opcional.",
     .result = "Boolean",
     .example = "Convert(4,false,false,true);"},
};
const std::span<const F> outputFunctions = functions;
