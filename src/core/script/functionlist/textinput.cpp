#include "functionlist/tables.h"

using F = ScriptFunction;

#define FIELD_ARGUMENTS                                                                                                \
    "S: String a ser acessada.\n"                                                                                      \
    "ini: Se o parâmetro FIELDS_SEP foi informado\n \"ini\" refere-se a posição de um campo\n"                      \
    " no registro de dados \"reg\".\n Se o parâmetro FIELDS_SEP não foi\n informado \"ini\" refere-se a posição\n" \
    " inicial em bytes no registro de dados.\n"                                                                        \
    "tam: Tamanho em bytes a ser extradido.\n Se o parâmetro FIELDS_SEP foi informado\n"                              \
    " tamanho = zero significa todo o campo."
#define FIELD_LOOP(assignment) "while ReadLn(S) <> EOF do\nBegin\n   " assignment "\n   ...\nEnd;"
#define FIELD_FUNCTION(type, description_, assignment)                                                                 \
    {                                                                                                                  \
        .name = "Get" type, .places = F::InText | F::InLibrary, .insertion = "Get" type "(S,%1,%2)",                   \
        .question = F::PositionAndSize,                                                                                \
        .description =                                                                                                 \
            description_ "\nUtiliza o parametro \"FIELDS_SEP\" para\ndeterminar se a String possui ou não\n"          \
                         "delimitador de campo.",                                                                      \
        .syntax = "Get" type "(S: String; ini: Integer; tam: Integer): " type ";", .arguments = FIELD_ARGUMENTS,       \
        .result = type, .example = FIELD_LOOP(assignment)                                                              \
    }

static constexpr F functions[] = {
    {.name = "ReadLn",
     .places = F::InText | F::InLibrary,
     .insertion = "ReadLn(S)",
     .description = "Lê um registro do arquivo de entrada.",
     .syntax = "ReadLn(S: String): Integer;",
     .arguments = "S: Variável String que recebe o registro.",
     .result = "Número de bytes lidos, ou a constante EOF no fim\ndo arquivo.",
     .example = "while ReadLn(S) <> EOF do\nBegin\n   ...\nEnd;"},
    {.name = "ResetFile",
     .places = F::InText,
     .insertion = "ResetFile",
     .description = "Volta ao início do arquivo de entrada. O próximo\nReadLn lê o primeiro registro."},
    FIELD_FUNCTION("String", "Extrai uma Substring de uma String.", "PAGE1.REC1.NOME := GetString(S,1,0);"),
    FIELD_FUNCTION("Date", "Extrai uma data de uma String e a converte com\n\"DATE_MASK\".",
                   "PAGE1.REC1.DTEMISS := GetDate(S,1,0);"),
    FIELD_FUNCTION("Time", "Extrai uma hora de uma String e a converte com\n\"TIME_MASK\".",
                   "PAGE1.REC1.HREMISS := GetTime(S,1,0);"),
    FIELD_FUNCTION("DateTime", "Extrai data e hora de uma String e as converte com\n\"DATETIME_MASK\".",
                   "PAGE1.REC1.DTHREMISS := GetDateTime(S,1,0);"),
    FIELD_FUNCTION("Numeric", "Extrai um número inteiro de uma String.", "PAGE1.REC1.CODIGO := GetNumeric(S,1,0);"),
    FIELD_FUNCTION("Float", "Extrai um valor de uma String e o converte com\n\"DECIMAL_POINT\" e \"DECIMALS\".",
                   "PAGE1.REC1.VALOR := GetFloat(S,1,0);"),
};
const std::span<const F> textInputFunctions = functions;
