#include "functionlist/tables.h"

using F = ScriptFunction;

#define TEXT_ARGUMENT "str: String com várias linhas."
#define POSITION_ARGUMENT "\npos: Posição da linha. A primeira é 0."

static constexpr F functions[] = {
    {.name = "MultLineCount",
     .places = F::Everywhere,
     .description = "Retorna a quantidade de linhas de uma String.",
     .syntax = "MultLineCount(str: string): Integer;",
     .arguments = TEXT_ARGUMENT,
     .result = "Integer",
     .example = "quantas := MultLineCount('um' + NL + 'dois');"},
    {.name = "MultLineItem",
     .places = F::Everywhere,
     .description = "Retorna uma linha de uma String.",
     .syntax = "MultLineItem(str: string; pos: integer): String;",
     .arguments = TEXT_ARGUMENT POSITION_ARGUMENT,
     .result = "String",
     .example = "linha := MultLineItem('um' + NL + 'dois',0);"},
    {.name = "MultLineAdd",
     .places = F::Everywhere,
     .description = "Retorna a String com mais uma linha no fim.",
     .syntax = "MultLineAdd(str: string; val: string): string;",
     .arguments = TEXT_ARGUMENT "\nval: Linha a ser incluída.",
     .result = "String",
     .example = "texto := '';\ntexto := MultLineAdd(texto,'um');"},
    {.name = "MultLineDelete",
     .places = F::Everywhere,
     .description = "Retorna a String sem uma das linhas.",
     .syntax = "MultLineDelete(str: string; pos: integer): string;",
     .arguments = TEXT_ARGUMENT POSITION_ARGUMENT,
     .result = "String",
     .example = "texto := MultLineDelete('um' + NL + 'dois',0);"},
    {.name = "MultLineClear",
     .places = F::Everywhere,
     .description = "Retira todas as linhas: retorna uma String vazia.",
     .syntax = "MultLineClear(str: string): string;",
     .arguments = TEXT_ARGUMENT,
     .result = "String",
     .example = "texto := 'um';\ntexto := MultLineClear(texto);"},
    {.name = "MultLineSet",
     .places = F::Both,
     .description = "Retorna a String com uma das linhas trocada. Se a\nlinha não existe, é criada.",
     .syntax = "MultLineSet(str: string; pos: integer; valor: string): String;",
     .arguments = TEXT_ARGUMENT POSITION_ARGUMENT "\nvalor: Novo conteúdo da linha.",
     .result = "String",
     .example = "texto := MultLineSet('um' + NL + 'dois',1,'três');"},
    {.name = "MultLineWW",
     .places = F::Both,
     .insertion = "%1 := MultLineWW(%1,%2,'%3',%4,%5)",
     .question = F::Wrapping,
     .description = "WordWrap MultLine: retorna a String quebrada em\nlinhas que cabem em uma largura.",
     .syntax = "MultLineWW(str: string; widthsize: integer; fontname: string; fontsize: integer; "
               "fontbold: boolean): String;",
     .arguments = "str: String a ser quebrada.\nwidthsize: Largura em pixels, 96 por polegada.\n"
                  "fontname: Nome da fonte.\nfontsize: Tamanho da fonte.\nfontbold: Fonte em negrito: true ou false.",
     .result = "String. O que não cabe no Memo se perde.",
     .example = "vwaux := 'Um texto que não cabe em uma linha';\nvwaux := MultLineWW(vwaux,500,'Arial',10,false);"},
};
const std::span<const F> linesFunctions = functions;
