#include "functionlist/tables.h"

using F = ScriptFunction;

#define READ_DETAIL(number)                                                                                            \
    {                                                                                                                  \
        .name = "ReadDETAIL" number, .places = F::InSql | F::InLibrary, .insertion = "ReadDETAIL" number,              \
        .description = "Lê uma linha do comando DETAIL" number ", que pertence à linha\natual do SQL Command.",        \
        .syntax = "ReadDETAIL" number ": Integer;", .result = "1, ou a constante EOF depois da última linha.",         \
        .example = "while ReadDETAIL" number " <> EOF do\nBegin\n   ...\nEnd;"                                         \
    }
#define RESET_DETAIL(number)                                                                                           \
    {                                                                                                                  \
        .name = "ResetDETAIL" number, .places = F::InSql, .insertion = "ResetDETAIL" number,                           \
        .description = "Volta ao início do comando DETAIL" number "."                                                  \
    }
#define SQL_VALUE(type, example_)                                                                                      \
    {                                                                                                                  \
        .name = "SQL" type, .places = F::InSql | F::InLibrary, .insertion = "SQL" type "('')",                         \
        .description =                                                                                                 \
            "Executa um comando SQL e retorna um campo do tipo\n" type ": a primeira coluna da primeira linha.\n"      \
            "Sem linha, ou com erro no comando, o valor é vazio\nou zero.",                                            \
        .syntax = "SQL" type "(comando: string): " type ";", .arguments = "comando: Um comando SQL.", .result = type,  \
        .example = example_                                                                                            \
    }

static constexpr F functions[] = {
    {.name = "ReadSQL",
     .places = F::InSql | F::InLibrary,
     .insertion = "ReadSQL",
     .description = "Lê uma linha do SQL Command. As variáveis \"SQL.\"\nrecebem as suas colunas.",
     .syntax = "ReadSQL: Integer;",
     .result = "1, ou a constante EOF depois da última linha.",
     .example = "while ReadSQL <> EOF do\nBegin\n   PAGE1.REC1.NOME := SQL.NOME;\n   ...\nEnd;"},
    READ_DETAIL(""),
    READ_DETAIL("1"),
    READ_DETAIL("2"),
    READ_DETAIL("3"),
    READ_DETAIL("4"),
    {.name = "ResetSQL", .places = F::InSql, .insertion = "ResetSQL", .description = "Volta ao início do SQL Command."},
    RESET_DETAIL(""),
    RESET_DETAIL("1"),
    RESET_DETAIL("2"),
    RESET_DETAIL("3"),
    RESET_DETAIL("4"),
    SQL_VALUE("String", "nome := SQLString('select nome from cliente where codcli = 1');"),
    SQL_VALUE("Integer", "quantos := SQLInteger('select count(*) from cliente');"),
    SQL_VALUE("Float", "total := SQLFloat('select sum(valor) from pedido');"),
    SQL_VALUE("Date", "ultima := SQLDate('select max(emissao) from pedido');"),
    {.name = "SQLMultLine",
     .places = F::InSql | F::InLibrary,
     .insertion = "SQLMultLine('')",
     .description = "Executa um comando SQL e retorna várias linhas em\numa String: a primeira coluna de cada linha.",
     .syntax = "SQLMultLine(comando: string): String;",
     .arguments = "comando: Um comando SQL.",
     .result = "String. O que não cabe no Memo se perde.",
     .example = "nomes := SQLMultLine('select nome from cliente order by nome');"},
    {.name = "SQLImage",
     .places = F::InSql,
     .insertion = "SQLImage('','')",
     .description =
         "Executa um comando SQL sobre uma coluna blob e\nretorna a imagem, que é gravada ao lado do arquivo\n"
         "de saída.",
     .syntax = "SQLImage(comando: string; extensao: string): String;",
     .arguments = "comando: Um comando SQL.\nextensao: Tipo da imagem: bmp, jpg ou gif.",
     .result = "String para um campo do tipo Imagem, ou vazio.",
     .example = "foto := SQLImage('select foto from cliente where codcli = 1','jpg');"},
};
const std::span<const F> sqlInputFunctions = functions;
