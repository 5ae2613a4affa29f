#include "editor/fieldlist.h"

#include "editor/contents.h"
#include "formats/barcodetypes.h"

#include <algorithm>

namespace {

struct Caption
{
    const char *field;
    const char *text;
};
constexpr Caption captions[] = {
    {"CODCLI", "Código do Cliente"},
    {"NOMECLI", "Nome do Cliente"},
    {"FANTASIA", "Nome Fantasia"},
    {"CNPJCLI", "CNPJ do Cliente"},
    {"ENDCLI", "Endereço do Cliente"},
    {"BAIRROCLI", "Bairro do Cliente"},
    {"CEPCLI", "Cep do Cliente"},
    {"CIDADECLI", "Cidade do Cliente"},
    {"UFCLI", "UF do Cliente"},
    {"ENDCLI1", "Endereço Cliente Linha 01"},
    {"ENDCLI2", "Endereço Cliente Linha 02"},
    {"EMAILCLI", "Email do Cliente"},
    {"TELEFCLI", "Telefone do Cliente"},
    {"INTERCLI", "Internet do Cliente"},
    {"LOGOCLI", "Logomarca do Cliente"},
    {"CODBCO", "Código do Banco"},
    {"DIGBCO", "Digito do Banco"},
    {"STRBCO", "Código do Banco Formatado"},
    {"NOMEBCO", "Nome do Banco"},
    {"LOGOBCO", "Logomarca do Banco"},
    {"CODCRT", "Código da Carteira"},
    {"DESCCRT", "Decrição da Carteira"},
    {"ESPDOCCRT", "Espécie Documento"},
    {"ACEITECRT", "Aceite"},
    {"MOEDACRT", "Moéda"},
    {"CODAGENCIA", "Agência / Cooperativa"},
    {"DIGAGENCIA", "Digito Agência / Posto"},
    {"CODCONTA", "Conta / Beneficiário"},
    {"DIGCONTA", "Digito da Conta"},
    {"AGEN_CONTA", "Código do Cliente"},
    {"DESC_PROJ", "Agência/Conta ou Coop/Posto/Benf"},
    {"LOGOCAR", "Logomarca do Projeto"},
    {"NOMESAC", "Nome do Sacado"},
    {"CPFSAC", "CPF/CNPJ do Sacado"},
    {"ENDSAC", "Endereço do Sacado"},
    {"BAIRROSAC", "Bairro do Sacado"},
    {"CEPSAC", "Cep do Sacado"},
    {"CIDADESAC", "Cidade do Sacado"},
    {"UFSAC", "UF do Sacado"},
    {"EMAILSAC", "Email do Sacado"},
    {"TELEFSAC", "Telefone do Sacado"},
    {"ENDSAC1", "Endereço Sacado Linha 01"},
    {"ENDSAC2", "Endereço Sacado Linha 02"},
    {"DATADOC", "Data do Documento"},
    {"DATAPROC", "Data de Processamento"},
    {"LOCALPGTO", "Local de Pagamento"},
    {"INSTR", "Todas as Linhas de Instrução"},
    {"MENS", "Todas as Linhas de Mensagem"},
    {"VENCIMENTO", "Data de Vencimento"},
    {"VALOR", "Valor"},
    {"VALORMOEDA", "Valor Moeda"},
    {"NUMDOC", "Numero do Documento"},
    {"NOSSONUM", "Nosso Número"},
    {"RADFILE", "Radical Nome de Arquivo"},
    {"NNFORMAT", "Nosso Número Formatado"},
    {"LINHADIG", "Linha Digitável"},
    {"CODBARRA", "Código de Barras"},
};

// "INSTR1" to "INSTR5", "MENS1" to "MENS10", and the groups "MENS1_2" to "MENS1_9".
QString lineCaption(const QString &field)
{
    const auto numbered = [&](const char *start, int first, int last, const QString &text) {
        for (int number = first; number <= last; ++number)
            if (field == QLatin1String(start) + QString::number(number))
                return text + QStringLiteral("%1").arg(number, 2, 10, QChar(u'0'));
        return QString();
    };
    QString text = numbered("INSTR", 1, 5, QStringLiteral("Linha de Instrução "));
    if (text.isEmpty())
        text = numbered("MENS", 1, 10, QStringLiteral("Linha de Mensagem "));
    if (text.isEmpty())
        text = numbered("MENS1_", 2, 9, QStringLiteral("Linhas de Mensagem 01-"));
    return text;
}

// A barcode's type as it is told to people: variants for other densities share a name.
QString barcodeCaption(const QString &type)
{
    if (type.startsWith(QLatin1String("I25dv")))
        return QStringLiteral("I25dv");
    return type.startsWith(QLatin1String("I25")) ? QStringLiteral("I25") : type;
}

struct Glyph
{
    const char *type;
    int number;
};
constexpr Glyph glyphs[] = {{"Date", 0},     {"DateTime", 1}, {"CheckBox", 2}, {"Float", 3},  {"Image", 4},
                            {"Memo", 5},     {"Numeric", 6},  {"GroupBox", 7}, {"String", 8}, {"Time", 9},
                            {"BarCode", 13}, {"Graphic", 16}, {"FileImage", 4}};
constexpr int BubbleGlyph = 14;

struct ComputedEntry
{
    const char *text;
    int glyph;
    ObjectKind kind;
};
constexpr ComputedEntry computedEntries[] = {{"Expressões", 10, ObjectKind::Expression},
                                             {"Expressões Condicionais", 15, ObjectKind::Iif},
                                             {"Label Variável p/ Cada Via", 11, ObjectKind::ViaText},
                                             {"TextBank (Campo Digitável)", 3, ObjectKind::TextBank},
                                             {"BarCodeBank (Código Barras)", 13, ObjectKind::BarCodeBank}};

QStringList typesOf(FieldTool tool)
{
    switch (tool) {
    case FieldTool::Edit:
        return fieldTypesOf(ObjectKind::Edit);
    case FieldTool::CheckBox:
        return fieldTypesOf(ObjectKind::CheckBox);
    case FieldTool::GroupBox:
        return fieldTypesOf(ObjectKind::GroupBox);
    case FieldTool::Memo:
        return fieldTypesOf(ObjectKind::Memo);
    case FieldTool::Graphic:
        return fieldTypesOf(ObjectKind::Graphic);
    case FieldTool::Image:
        return fieldTypesOf(ObjectKind::VarImage) + fieldTypesOf(ObjectKind::FileImage);
    case FieldTool::BarCode:
        return fieldTypesOf(ObjectKind::BarCode);
    case FieldTool::Computed:
        break;
    }
    return {};
}

} // namespace

QString FieldCaption(const QString &fieldName, const QString &type, bool formsEdition)
{
    QString text = type;
    if (formsEdition) {
        text = lineCaption(fieldName);
        for (const Caption &known : captions)
            if (fieldName == QLatin1String(known.field))
                text = QString::fromUtf8(known.text);
    }
    return text.isEmpty() ? QString() : QStringLiteral(" (%1)").arg(text);
}

int fieldGlyph(const FieldRecord &field)
{
    if (field.type == QLatin1String("BarCode") && barcodeType(field.barcodeType).symbology == Symbology::Bubbles)
        return BubbleGlyph;
    const auto known =
        std::ranges::find_if(glyphs, [&](const Glyph &glyph) { return field.type == QLatin1String(glyph.type); });
    return known == std::end(glyphs) ? 8 : known->number;
}

std::vector<FieldEntry> fieldEntries(const PageEditor &editor, FieldTool tool, bool formsEdition)
{
    std::vector<FieldEntry> entries;
    if (tool == FieldTool::Computed) {
        for (const ComputedEntry &entry : computedEntries)
            entries.push_back({int(entries.size()) + 1, QString::fromUtf8(entry.text), entry.glyph});
        return entries;
    }
    const QStringList types = typesOf(tool);
    for (const FieldRecord &field : editor.fields())
        if (types.contains(field.type)) {
            const QString type = tool == FieldTool::BarCode ? barcodeCaption(field.barcodeType) : QString();
            entries.push_back({field.code, field.description + FieldCaption(field.description, type, formsEdition),
                               fieldGlyph(field)});
        }
    return entries;
}

ObjectKind computedKind(int code)
{
    return computedEntries[std::clamp(code, 1, int(std::size(computedEntries))) - 1].kind;
}
