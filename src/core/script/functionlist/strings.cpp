#include "functionlist/tables.h"

using F = ScriptFunction;

#define FROM_TEXT(type, format, value)                                                                                 \
    {                                                                                                                  \
        .name = "StrTo" type, .places = F::Everywhere, .description = "Retorna o " type " de uma String" format ".",   \
        .syntax = "StrTo" type "(str: String): " type ";", .arguments = "str: String a ser convertida.",               \
        .result =                                                                                                      \
            type ". Uma String sem valor retorna 0. O lvrun.log\navisa quando ela tem algarismos e fica num campo.",   \
        .example = "valor := StrTo" type "('" value "');"                                                              \
    }
#define CHANGED(name_, description_)                                                                                   \
    {                                                                                                                  \
        .name = name_, .places = F::Everywhere, .description = description_, .syntax = name_ "(str: String): String;", \
        .arguments = "str: String a ser convertida.", .result = "String",                                              \
        .example = "nome := " name_ "(' José da Silva ');"                                                            \
    }

#define CODE_RESULT                                                                                                    \
    "String de 44 caracteres (Barra) ou 58 (Linha). O que\nnão cabe no campo, ou nos tamanhos acima, é cortado."
#define SLIP_ARGUMENTS                                                                                                 \
    "nbco: Número do banco (3 algarismos).\nmoeda: Código da moeda (1).\ndtvenc: Data de vencimento.\n"              \
    "valor: Valor do documento.\nconvenio: Número do convênio (6).\nnn: Nosso Número (17).\nservico: Serviço (2)."
#define SLIP(name_, description_, indent)                                                                              \
    {                                                                                                                  \
        .name = name_, .places = F::Everywhere, .description = description_,                                           \
        .syntax = name_ "(nbco: string; moeda: string;\n" indent "dtvenc: date; valor: float;\n" indent                \
                        "convenio: string; nn: string;\n" indent "servico: string): String",                           \
        .arguments = SLIP_ARGUMENTS, .result = CODE_RESULT,                                                            \
        .example = "codigo := " name_ "('001','9',SYS_DATE,\n   150.75,'123456','12345678901234567','21');"            \
    }

#define BILL_ARGUMENTS                                                                                                 \
    "idtprod: Identificação do produto (1 algarismo).\nidtseg: Identificação do segmento (1).\n"                   \
    "idtvalor: Identificação de valor real ou referência (1).\nvalor: Valor do documento.\n"                        \
    "idtemp: Identificação da empresa ou órgão (4).\n"
#define BILL1(name_, description_)                                                                                     \
    {                                                                                                                  \
        .name = name_, .places = F::Everywhere, .description = description_,                                           \
        .syntax = name_ "(idtprod: string; idtseg: string;\n          idtvalor: string; valor: float;\n"               \
                        "          idtemp: string; cl: string): String",                                               \
        .arguments = BILL_ARGUMENTS "cl: Campo livre (25).", .result = CODE_RESULT,                                    \
        .example = "codigo := " name_ "('8','3','6',150.75,'1234',\n   '1234567890');"                                 \
    }
#define BILL2(name_, description_)                                                                                     \
    {                                                                                                                  \
        .name = name_, .places = F::Both, .description = description_,                                                 \
        .syntax = name_ "(idtprod: string; idtseg: string;\n          idtvalor: string; valor: float;\n"               \
                        "          idtemp: string; dtvenc: date;\n          cl: string): String",                      \
        .arguments = BILL_ARGUMENTS "dtvenc: Data de vencimento.\ncl: Campo livre (17).", .result = CODE_RESULT,       \
        .example = "codigo := " name_ "('8','3','6',150.75,'1234',\n   SYS_DATE,'1234567890');"                        \
    }

static constexpr F functions[] = {
    {.name = "InListStr",
     .places = F::Everywhere,
     .description = "Retorna verdadeiro se a String for igual a uma das\nque a seguem.",
     .syntax = "InListStr(str: String; str1: String; str2: String ...): Boolean;",
     .arguments = "str: String a ser procurada.\nstr1: Primeira da lista, e assim por diante.",
     .result = "Boolean",
     .example = "uf := 'MG';\nIf InListStr(uf,'SP','MG','RJ') Then\n   WriteLn('Sudeste');"},
    {.name = "PosStr",
     .places = F::Everywhere,
     .description = "Retorna a posição em que uma String se encontra em\noutra.",
     .syntax = "PosStr(sub: String; str: String): Integer;",
     .arguments = "sub: String a ser procurada.\nstr: String em que se procura.",
     .result = "Integer. 0 quando não foi localizada.",
     .example = "lugar := PosStr('/','12/2024');"},
    CHANGED("UpperStr", "Retorna a String em maiúsculas."),
    CHANGED("LowerStr", "Retorna a String em minúsculas."),
    CHANGED("TrimStr", "Retorna a String sem os espaços à esquerda e à\ndireita."),
    {.name = "SubStr",
     .places = F::Everywhere,
     .description = "Retorna uma parte da String.",
     .syntax = "SubStr(str: String; ini: Integer; tam: Integer): String;",
     .arguments = "str: String a ser acessada.\nini: Posição inicial. A primeira é 1.\n"
                  "tam: Tamanho em bytes. 0 vai até o fim.",
     .result = "String",
     .example = "mes := SubStr('31/12/2024',4,2);"},
    {.name = "FixedStr",
     .places = F::Everywhere,
     .description = "Retorna a String com o tamanho exato, cortada ou\ncompletada com espaços.",
     .syntax = "FixedStr(str: String; tam: Integer; pos: Integer): String;",
     .arguments = "str: String a ser alinhada.\ntam: Tamanho em bytes.\npos: 0 à esquerda, 1 à direita, 2 no centro.",
     .result = "String",
     .example = "coluna := FixedStr('12,50',10,1);"},
    FROM_TEXT("Numeric", ". Para um campo\nNumeric, use StrToFloat", "1234"),
    FROM_TEXT("Float", ", com ponto decimal", "1234.45"),
    FROM_TEXT("Date", " no formato\nDD/MM/AAAA", "31/12/2004"),
    FROM_TEXT("Time", " no formato\nHH:MM:SS", "10:45:00"),
    FROM_TEXT("DateTime", " no formato\nDD/MM/AAAA HH:MM:SS", "31/12/2004 10:45:00"),
    {.name = "ValidaCGCCPF",
     .places = F::Everywhere,
     .description = "Retorna verdadeiro se a String tiver um CGC ou CPF\nválido.",
     .syntax = "ValidaCGCCPF(cgccpf: String): boolean;",
     .arguments = "cgccpf: Número com ou sem separadores.",
     .result = "Boolean",
     .example = "If not ValidaCGCCPF('123.456.789-09') Then\n   Abort('CPF inválido');"},
    {.name = "CampoLivreEletro",
     .places = F::Everywhere,
     .description = "Retorna o campo livre no formato da EletroPaulo.",
     .syntax = "CampoLivreEletro(lote: Integer; local: Integer; referencia: Integer; mesfat: Integer; "
               "anofat: Integer; parcela: Integer; classe: Integer): String;",
     .arguments = "lote: Lote (até 2 algarismos).\nlocal: Local (até 3).\nreferencia: Número do cliente (até 9).\n"
                  "mesfat: Mês de emissão da conta (até 2).\nanofat: Ano de emissão da conta (até 2).\n"
                  "parcela: Parcela (até 2).\nclasse: Classe do cliente (1).",
     .result = "String",
     .example = "livre := CampoLivreEletro(12,345,123456789,12,24,1,1);"},
    {.name = "BarCodeEmbratel",
     .places = F::Everywhere,
     .description = "Retorna os 48 algarismos do código de barras no\nformato da Embratel, em 58 caracteres.",
     .syntax = "BarCodeEmbratel(valor: Float; empresa: String; String: Integer; vencimento: Date; sequencial: String): "
               "String;",
     .arguments =
         "valor: Valor do documento.\nempresa: Empresa (até 4 algarismos).\ntipocarta: Tipo da carta (até 3).\n"
         "vencimento: Data de vencimento.\nsequencial: Número sequencial da carta (até 14).",
     .result = "String",
     .example = "codigo := BarCodeEmbratel(150.75,'1234',1,SYS_DATE,\n   '123456');"},
    {.name = "GetNumero",
     .places = F::Everywhere,
     .description = "Retorna o número de um endereço: o primeiro da\nString que não começa com zero, sem pontos.",
     .syntax = "GetNumero(str: String; tam: Integer): String;",
     .arguments = "str: Endereço.\ntam: Tamanho máximo em bytes.",
     .result = "String",
     .example = "numero := GetNumero('Rua Direita, 1.250',5);"},
    {.name = "GetLastName",
     .places = F::Everywhere,
     .description = "Retorna o último nome de uma String.",
     .syntax = "GetLastName(str: String): String;",
     .arguments = "str: Nome completo.",
     .result = "String",
     .example = "nome := GetLastName('José da Silva');"},
    SLIP("BarraBBC18", "Retorna a String numérica do código de barras do\nBanco do Brasil, Carteira 18.",
         "           "),
    SLIP("LinhaBBC18", "Retorna a Linha Digitável do Banco do Brasil,\nCarteira 18.", "           "),
    BILL1("BarraFEB1", "Retorna a String numérica do código de barras\nFEBRABAN tipo 1."),
    BILL1("LinhaFEB1", "Retorna a Linha Digitável FEBRABAN tipo 1."),
    BILL2("BarraFEB2", "Retorna a String numérica do código de barras\nFEBRABAN tipo 2, que leva o vencimento."),
    BILL2("LinhaFEB2", "Retorna a Linha Digitável FEBRABAN tipo 2, que leva\no vencimento."),
    {.name = "FaixaCep",
     .places = F::Everywhere,
     .description = "Retorna a faixa de CEP em que um CEP se encontra.",
     .syntax = "FaixaCep(cep: integer): string;",
     .arguments = "cep: CEP, também como String.",
     .result = "CEP inicial (8 caracteres), sua descrição (50),\nCEP final (8) e sua descrição (50).",
     .example = "faixa := FaixaCep(13010041);\ncidade := TrimStr(SubStr(faixa,9,50));"},
    {.name = "Replace",
     .places = F::Both,
     .description = "Troca os caracteres str1 por str2 em uma String.",
     .syntax = "Replace(str: string, str1: string; str2: string): String;",
     .arguments =
         "str: String a ser alterada.\nstr1: Caracteres a serem trocados.\nstr2: Caracteres que ficam em seu lugar.",
     .result = "String",
     .example = "numero := Replace('12.345.678','.','');"},
};
const std::span<const F> stringFunctions = functions;
