#include "functionlist/tables.h"

#include "platform/text.h"

using F = ScriptFunction;

// What the help says of everything that is no function.

namespace {

struct Topic
{
    const char *name;
    int places;
    const char *heading, *text;
};

constexpr Topic topics[] = {
    {"EOF", F::InText, "Constante Interna EOF",
     "Utilizada pela função \"ReadLn\", indica o fim do\narquivo de entrada."},
    {"EOF", F::InSql, "Constante Interna EOF",
     "Utilizada pelas funções \"ReadSQL\" e \"ReadDETAIL\",\nindica o fim da leitura."},
    {"SYS_DATE", F::Both, "Constante Interna SYS_DATE", "Retorna a data do sistema (tipo Date)."},
    {"SYS_DATETIME", F::Both, "Constante Interna SYS_DATETIME", "Retorna a data e a hora do sistema (tipo DateTime)."},
    {"SYS_TIME", F::Both, "Constante Interna SYS_TIME", "Retorna a hora do sistema (tipo Time)."},
    {"FIELDS_SEP", F::InText, "Variável Interna FIELDS_SEP",
     "Permite definir o caractere utilizado como\nSeparador de Campos nos registros lidos do Arquivo\nde Entrada."},
    {"DATE_MASK", F::InText, "Variável Interna DATE_MASK",
     "Utilizada internamente pela função \"GetDate\",\npermite definir o formato dos Campos do tipo Date.\n"
     "Com AA, o ano 85 é 2085."},
    {"DATETIME_MASK", F::InText, "Variável Interna DATETIME_MASK",
     "Utilizada internamente pela função \"GetDateTime\",\npermite definir o formato dos Campos do tipo\n"
     "DateTime."},
    {"TIME_MASK", F::InText, "Variável Interna TIME_MASK",
     "Utilizada internamente pela função \"GetTime\",\npermite definir o formato dos Campos do tipo Time."},
    {"DECIMAL_POINT", F::InText, "Variável Interna DECIMAL_POINT",
     "Utilizada internamente pela função \"GetFloat\",\npermite definir o caractere separador de decimal\n"
     "dos Campos do tipo Float."},
    {"DECIMALS", F::InText, "Variável Interna DECIMALS",
     "Utilizada internamente pela função \"GetFloat\",\npermite definir o número de casas decimais dos\n"
     "Campos do tipo Float caso não tenham separador\nde decimal. Só vale com \"DECIMAL_POINT\" vazio."},
    {"FF", F::Both, "Constante Interna FF", "Retorna a String FormFeed (fim de página)."},

    {"Script", F::Both, "Script de Conversão",
     "Programa de Leitura do Arquivo de Entrada e\nGeração de Arquivo no formato Lumivarta.\n\n*"},
    {"Variáveis Externas", F::Both, "Variáveis Externas",
     "Variáveis cujo conteúdo é informado pelo usuário\nquando o script é executado. Também podem ser\n"
     "informadas automaticamente, por parâmetros na linha\nde comando ou no objeto OCX, sem o usuário."},
    {"Variáveis SQL", F::InSql, "Variáveis do SQL DataBase",
     "Permite selecionar as variáveis definidas no SQL\nDataBase."},
    {"Variáveis DETAIL", F::InSql, "Variáveis do DETAIL DataBase",
     "Permite selecionar as variáveis definidas no DETAIL\nDataBase."},
    {"Formulário", F::Both, "Variáveis do Formulário",
     "Permite selecionar as variáveis definidas nas\npáginas do formulário."},
    {"Operadores Aritméticos", F::Both, "Operadores Aritiméticos",
     ":=    Atribuição\n+     Soma\n-     Subtração\n*     Multiplicação\n/     Divisão\n"
     "mod   Resto da Divisão\ndiv   Valor inteiro da Divisão\n\n"
     "Uma soma de valores começa com total := 0.0."},
    {"Operadores Lógicos", F::Both, "Operadores Lógicos",
     "=     Igualdade\n>     Maior que\n>=    Maior ou Igual\n<     Menor que\n<=    Menor ou Igual\n"
     "<>    Diferente\nor    Ou\nand   E"},
};

// The editors' own example, whole: what is read, the fields, the page.
QString wholeLoop(ScriptSource source)
{
    static constexpr struct
    {
        const char *field, *fromText, *fromSql;
    } fields[] = {{"CODIGO", "GetNumeric(S,1,0)", "IntToNumeric(SQL.CODIGO)"},
                  {"NOME", "GetString(S,2,0)", "SQL.NOME"},
                  {"DTEMISS", "GetDate(S,3,0)", "SQL.DTEMISS"},
                  {"HREMISS", "GetTime(S,4,0)", "SQL.HREMISS"},
                  {"DTHREMISS", "GetDateTime(S,5,0)", "SQL.DTHREMISS"},
                  {"VALOR", "GetFloat(S,6,0)", "SQL.VALOR"}};
    const bool fromText = source == ScriptSource::Text;
    QString loop = fromText ? "while ReadLn(S) <> EOF do\nBegin\n" : "while ReadSQL <> EOF do\nBegin\n";
    loop += "   ClearFields(PAGE1,REC1);\n";
    for (const auto &entry : fields)
        loop += "   PAGE1.REC1." + QString(entry.field) + " := " + QString(fromText ? entry.fromText : entry.fromSql) +
                ";\n";
    return loop + "   BeginPage(PAGE1);\n   WriteRecord(PAGE1,REC1);\n   EndPage(PAGE1);\nEnd;";
}

QString underlined(const QString &heading)
{
    return heading + u'\n' + QString(heading.size(), u'=') + "\n\n";
}

// "   Label: text", with every further line under the beginning of the text.
constexpr int LabelWidth = 9;
QString labelled(const QString &label, const QString &text, int width = LabelWidth)
{
    return label.rightJustified(width) + ": " + QString(text).replace("\n", '\n' + QString(width + 2, u' ')) + u'\n';
}

QString argumentsText(const QString &arguments)
{
    QStringList names, meanings;
    qsizetype width = LabelWidth;
    for (const QString &line : arguments.split(u'\n')) {
        if (line.startsWith(u' ')) {
            meanings.last() += u'\n' + line.mid(1);
            continue;
        }
        const qsizetype colon = line.indexOf(u':');
        names += line.left(colon);
        meanings += line.mid(colon + 2);
        width = std::max(width, colon);
    }
    QString text;
    for (qsizetype i = 0; i < names.size(); ++i)
        text += labelled(names[i], meanings[i], int(width));
    return text;
}

} // namespace

QString scriptHelp(const ScriptFunction &function, ScriptSource source)
{
    const QString example(function.example), arguments(function.arguments);
    QStringList blocks;
    const auto add = [&blocks](const char *label, const QString &text) {
        if (!text.isEmpty())
            blocks += labelled(QString(label), text);
    };
    add("Descrição", QString(function.description));
    add("Sintaxe", QString(function.syntax));
    if (!arguments.isEmpty())
        blocks += argumentsText(arguments);
    add("Retorno", QString(function.result));
    add("Exemplo", example == QString(WholeLoop) ? wholeLoop(source) : example);
    return underlined("Função " + QString(function.name)) + blocks.join(u'\n');
}

QString scriptHelp(const QString &topic, ScriptSource source)
{
    const int place = source == ScriptSource::Text ? F::InText : F::InSql;
    for (const Topic &entry : topics) {
        if ((entry.places & place) && topic == QString(entry.name))
            return underlined(QString(entry.heading)) + QString(entry.text).replace("\n*", '\n' + wholeLoop(source)) +
                   u'\n';
    }
    return {};
}

QStringList scriptInternalVariables(ScriptSource source)
{
    QStringList names = {"EOF", "SYS_DATE", "SYS_DATETIME", "SYS_TIME"};
    if (source == ScriptSource::Text)
        names += {"FIELDS_SEP", "DATE_MASK", "DATETIME_MASK", "TIME_MASK", "DECIMAL_POINT", "DECIMALS"};
    return names << "FF";
}
