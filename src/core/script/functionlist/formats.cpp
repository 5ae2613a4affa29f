#include "functionlist/tables.h"

using F = ScriptFunction;

static constexpr F functions[] = {
    {.name = "FormatString",
     .places = F::Everywhere,
     .insertion = "FormatString(|,'%1')",
     .question = F::StringMask,
     .description = "Retorna a String formatada por uma máscara de\nimpressão.",
     .syntax = "FormatString(str: String; mask: Sstring): String;",
     .arguments = "str: String a ser formatada.\n"
                  "mask: U maiúsculas, L minúsculas ou N como está. Depois\n podem seguir posição inicial e tamanho.",
     .result = "String",
     .example = "nome := FormatString('João da Silva','U,1,4');"},
    {.name = "FormatNumeric",
     .places = F::Everywhere,
     .insertion = "FormatNumeric(|,'%1')",
     .question = F::NumericMask,
     .description = "Retorna o valor Numeric formatado por uma máscara\nde impressão.",
     .syntax = "FormatNumeric(num: Numeric; mask: String): String;",
     .arguments =
         "num: Valor a ser formatado.\n"
         "mask: Um algarismo para cada 0 e #; o resto é cortado:\n com '0', de 12 fica 1. Sem mask sai o número "
         "todo.\n Os zeros à esquerda de # não aparecem.",
     .result = "String",
     .example = "codigo := FormatNumeric(1234,'000.000-0');"},
    {.name = "FormatFloat",
     .places = F::Everywhere,
     .insertion = "FormatFloat(|,'%1')",
     .question = F::FloatMask,
     .description = "Retorna o valor Float formatado por uma máscara de\nimpressão.",
     .syntax = "FormatFloat(val: Float; mask: String): String;",
     .arguments = "val: Valor a ser formatado.\n"
                  "mask: 9.999,99 ou 9,999.99. O último separador é o dos\n decimais. Antes pode haver um texto entre "
                  "aspas.\n Sem 9 na máscara, zero não aparece.\n As casas a mais são cortadas. Para arredondar "
                  "antes:\n IntToNumeric(val*100)/100",
     .result = "String",
     .example = "total := FormatFloat(1234.5,'\"R$ \"9.999,99');"},
    {.name = "FormatDate",
     .places = F::Everywhere,
     .insertion = "FormatDate(|,'%1')",
     .question = F::DateMask,
     .description = "Retorna a data formatada por uma máscara de\nimpressão.",
     .syntax = "FormatDate(val: Date; mask: String): String;",
     .arguments = "val: Data a ser formatada.\nmask: D dia, M mês, A ano, em maiúsculas.",
     .result = "String",
     .example = "hoje := FormatDate(SYS_DATE,'DD/MM/AAAA');"},
    {.name = "FormatTime",
     .places = F::Everywhere,
     .insertion = "FormatTime(|,'%1')",
     .question = F::TimeMask,
     .description = "Retorna a hora formatada por uma máscara de\nimpressão.",
     .syntax = "FormatTime(val: Time; mask: String): String;",
     .arguments = "val: Hora a ser formatada.\nmask: H hora, M minuto, S segundo.",
     .result = "String",
     .example = "agora := FormatTime(SYS_TIME,'HH:MM:SS');"},
    {.name = "FormatDateTime",
     .places = F::Everywhere,
     .insertion = "FormatDateTime(|,'%1')",
     .question = F::DateTimeMask,
     .description = "Retorna data e hora formatadas por uma máscara de\nimpressão.",
     .syntax = "FormatDateTime(val: DateTime; mask: String): String;",
     .arguments = "val: Data e hora a serem formatadas.\nmask: A máscara da data, um espaço e a da hora.",
     .result = "String",
     .example = "agora := FormatDateTime(SYS_DATETIME,'DD/MM/AAAA HH:MM:SS');"},
    {.name = "FormatCGCCPF",
     .places = F::Everywhere,
     .description = "Retorna a String no formato de CGC ou de CPF.",
     .syntax = "FormatCGCCPF(val: String): String;",
     .arguments = "val: Número. Até 11 algarismos é um CPF.",
     .result = "String",
     .example = "cpf := FormatCGCCPF('12345678909');"},
    {.name = "FormatCEP",
     .places = F::Everywhere,
     .description = "Retorna os algarismos de um CEP, sem os zeros à\nesquerda.",
     .syntax = "FormatCEP(val: String): String;",
     .arguments = "val: CEP com ou sem separadores.",
     .result = "String",
     .example = "cep := FormatCEP('13010-041');"},
    {.name = "Extenso",
     .places = F::Everywhere,
     .insertion = "Extenso(|,255,'centavo','centavos','real','reais','*','I')",
     .description = "Retorna um valor por extenso. Os negativos são recusados:\n"
                    "para eles, 'menos ' + Extenso(-VALOR, ...).",
     .syntax = "Extenso(Valor: Float; Tam: Integer; DescFracao: String; DescFracoes: String; DescUnidade: String; "
               "DescUnidades: String; CompChar: String; Case: String): String",
     .arguments = "Valor: Valor a ser escrito.\n"
                  "Tam: Tamanho em bytes do resultado, até 255. O que\n não cabe nele, ou no campo, é cortado.\n"
                  "DescFracao: Nome da fração no singular (centavo).\n"
                  "DescFracoes: Nome da fração no plural (centavos).\n"
                  "DescUnidade: Nome da unidade no singular (real).\n"
                  "DescUnidades: Nome da unidade no plural (reais).\n"
                  "CompChar: Caractere que completa o resultado.\n"
                  "Case: U maiúsculas, L minúsculas, I iniciais em\n maiúsculas.",
     .result = "String",
     .example = "valor := Extenso(123.45,255,'centavo','centavos',\n                 'real','reais','*','I');"},
    {.name = "StrNumeric",
     .places = F::Everywhere,
     .description = "Retorna os algarismos de uma String no tamanho\ninformado: com zeros à esquerda, ou cortados.",
     .syntax = "StrNumeric(str: string; Tam: Integer): string",
     .arguments = "str: String com algarismos.\nTam: Tamanho em bytes do resultado.",
     .result = "String",
     .example = "conta := StrNumeric('1.234-5',8);"},
};
const std::span<const F> formatFunctions = functions;
