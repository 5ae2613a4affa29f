#include "functionlist/tables.h"

using F = ScriptFunction;

static constexpr F functions[] = {
    {.name = "If",
     .places = F::Everywhere,
     .insertion = "If | then\nBegin\n\nEnd\nElse\nBegin\n\nEnd;\n",
     .description =
         "Teste condicional. O bloco depois de Else é\nexecutado quando a expressão é falsa, e pode\nfaltar.",
     .syntax = "If <boolean_expression> Then\nBegin\n   ...\nEnd\nElse\nBegin\n   ...\nEnd;",
     .example = "valor := 10.5;\nIf valor > 0 Then\nBegin\n   WriteLn('positivo');\nEnd\nElse\nBegin\n"
                "   WriteLn('zero ou negativo');\nEnd;"},
    {.name = "While",
     .places = F::Everywhere,
     .insertion = "While | do\nBegin\n\nEnd;\n",
     .description = "Repete o bloco enquanto a expressão for\nverdadeira.",
     .syntax = "While <boolean_expression> do\nBegin\n   ...\nEnd;",
     .example = "i := 1;\nWhile i <= 3 do\nBegin\n   i := i + 1;\nEnd;"},
    {.name = "For",
     .places = F::Everywhere,
     .insertion = "For | :=  do\nBegin\n\nEnd;\n",
     .description =
         "Repete o bloco. A variável começa com o primeiro\nvalor e aumenta 1 a cada repetição, até chegar ao\n"
         "último.",
     .syntax = "For <var> := <ini> to <fim> do\nBegin\n   ...\nEnd;",
     .example = "For i := 1 to 3 do\nBegin\n   WriteLn(FormatNumeric(i,'000'));\nEnd;"},
    {.name = "Break",
     .places = F::Everywhere,
     .insertion = "Break",
     .description = "Interrompe a execução de um bloco de repetição\n(While ou For).",
     .example = "For i := 1 to 100 do\nBegin\n   If i > 3 Then Break;\nEnd;"},
    {.name = "Exit",
     .places = F::Everywhere,
     .insertion = "Exit",
     .description = "Encerra o script normalmente. O que já foi gravado\nfica no arquivo de saída.",
     .example = "total := 100;\nIf total >= 100 Then Exit;"},
    {.name = "Abort",
     .places = F::Everywhere,
     .insertion = "Abort",
     .description = "Encerra o script de forma anormal e produz um erro\nde conversão com a mensagem.",
     .syntax = "Abort(mensagem: String);",
     .arguments = "mensagem: Texto do erro. Precisa ser informado.",
     .example = "total := 100;\nIf total = 0 Then Abort('Nenhum registro foi lido');"},
};
const std::span<const F> flowFunctions = functions;
