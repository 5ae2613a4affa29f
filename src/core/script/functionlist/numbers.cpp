#include "functionlist/tables.h"

using F = ScriptFunction;

#define CONVERSION(name_, description_, from, to, example_)                                                            \
    {                                                                                                                  \
        .name = name_, .places = F::Everywhere, .description = description_,                                           \
        .syntax = name_ "(val: " from "): " to ";", .arguments = "val: Valor a ser convertido.", .result = to,         \
        .example = example_                                                                                            \
    }

static constexpr F functions[] = {
    CONVERSION("IntToNumeric", "Retorna o Numeric de um Integer.", "Integer", "Numeric", "n := IntToNumeric(12);"),
    CONVERSION("IntToFloat", "Retorna o Float de um Integer.", "Integer", "Float", "x := IntToFloat(12);"),
    CONVERSION("NumericToInt", "Retorna o Integer de um Numeric. Um valor além de\n2147483647 retorna 0.", "Numeric",
               "Integer", "i := NumericToInt(12.0);"),
    CONVERSION("FloatToInt", "Retorna o Integer de um Float, sem os decimais. Um\nvalor além de 2147483647 retorna 0.",
               "Float", "Integer", "i := FloatToInt(12.7);"),
    CONVERSION("Round", "Retorna o inteiro mais próximo. No meio, vale o par:\n2.5 dá 2 e 3.5 dá 4.", "Float",
               "Integer", "i := Round(12.7);"),
    CONVERSION("Ceil", "Retorna o valor inteiro arredondado para cima.", "Float", "Integer", "i := Ceil(12.1);"),
    CONVERSION("Floor", "Retorna o valor inteiro arredondado para baixo.", "Float", "Integer", "i := Floor(12.9);"),
    CONVERSION("Frac", "Retorna a parte fracionária do valor.", "Float", "Float", "x := Frac(12.75);"),
    {.name = "IntToStrBin",
     .places = F::Both,
     .description = "Retorna um Integer como String binária.",
     .syntax = "IntToStrBin(val: integer; tam: integer): String;",
     .arguments = "val: Valor a ser convertido.\ntam: Tamanho em bytes do resultado, com zeros à esquerda.",
     .result = "String",
     .example = "marcas := IntToStrBin(37,12);"},
    {.name = "Random",
     .places = F::Both,
     .description = "Retorna um número inteiro aleatório de 0 a max - 1.",
     .syntax = "Random(max: integer): Integer;",
     .arguments = "max: Quantidade de números possíveis.",
     .result = "Integer",
     .example = "sorteio := Random(100);"},
};
const std::span<const F> numberFunctions = functions;
