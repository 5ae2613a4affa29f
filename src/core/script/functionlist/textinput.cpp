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
#define UNREAD(what)                                                                                                   \
    ". Um texto que não é " what                                                                                       \
    "\nretorna 0 ou outro valor. O lvrun.log avisa quando\nele tem algarismos e fica num campo."
#define CHECKED(value) "\nPara parar antes:\n IF " value "\n <> GetString(S,1,0) THEN Abort(S);"
#define FIELD_FUNCTION(type, description_, result_, assignment)                                                        \
    {                                                                                                                  \
        .name = "Get" type, .places = F::InText | F::InLibrary, .insertion = "Get" type "(S,%1,%2)",                   \
        .question = F::PositionAndSize,                                                                                \
        .description =                                                                                                 \
            description_ "\nUtiliza o parametro \"FIELDS_SEP\" para\ndeterminar se a String possui ou não\n"          \
                         "delimitador de campo.",                                                                      \
        .syntax = "Get" type "(S: String; ini: Integer; tam: Integer): " type ";", .arguments = FIELD_ARGUMENTS,       \
        .result = type result_, .example = FIELD_LOOP(assignment)                                                      \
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
    FIELD_FUNCTION("String", "Extrai uma Substring de uma String.", "", "PAGE1.REC1.NOME := GetString(S,1,0);"),
    FIELD_FUNCTION("Date", "Extrai uma data de uma String e a converte com\n\"DATE_MASK\".",
                   UNREAD("uma data") CHECKED("FormatDate(GetDate(S,1,0),'DD/MM/AAAA')"),
                   "PAGE1.REC1.DTEMISS := GetDate(S,1,0);"),
    FIELD_FUNCTION("Time", "Extrai uma hora de uma String e a converte com\n\"TIME_MASK\".", UNREAD("uma hora"),
                   "PAGE1.REC1.HREMISS := GetTime(S,1,0);"),
    FIELD_FUNCTION("DateTime", "Extrai data e hora de uma String e as converte com\n\"DATETIME_MASK\".",
                   UNREAD("data e hora"), "PAGE1.REC1.DTHREMISS := GetDateTime(S,1,0);"),
    FIELD_FUNCTION("Numeric", "Extrai um número inteiro de uma String.",
                   UNREAD("um número inteiro") " De 1.234 fica 1.", "PAGE1.REC1.CODIGO := GetNumeric(S,1,0);"),
    FIELD_FUNCTION("Float", "Extrai um valor de uma String e o converte com\n\"DECIMAL_POINT\" e \"DECIMALS\".",
                   UNREAD("um valor") "\nCom \"DECIMAL_POINT=,\", de 1234.50 fica 123450,00." CHECKED(
                       "FormatFloat(GetFloat(S,1,0),'9.999,99')"),
                   "PAGE1.REC1.VALOR := GetFloat(S,1,0);"),
};
const std::span<const F> textInputFunctions = functions;
