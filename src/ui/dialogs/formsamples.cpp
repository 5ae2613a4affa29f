#include "dialogs/formsamples.h"

#include "dialogs/banks.h"
#include "dialogs/charts.h"
#include "dialogs/chartvalues.h"
#include "dialogs/designeroptions.h"
#include "dialogs/expressions.h"
#include "dialogs/masks.h"
#include "dialogs/ordering.h"
#include "dialogs/pagetypes.h"
#include "dialogs/pictures.h"
#include "dialogs/preferences.h"
#include "dialogs/styles.h"
#include "dialogs/texteditors.h"

static QList<FormSample> contentForms()
{
    static QString date = QStringLiteral("DD/MMMM/AAAA"), time = QStringLiteral("hh:MM"),
                   dateTime = QStringLiteral("DD/MM/AAAA HH:MM"), number = QStringLiteral("000.000.000-00"),
                   money = QStringLiteral("\"R$\"9.999,99"), letters = QStringLiteral("U,S,1,10"),
                   columns = QStringLiteral("@10,L,1,5,R,0");
    static QStringList lines{QStringLiteral("Pagável em qualquer banco"), QStringLiteral("até o vencimento")},
        copies{QStringLiteral("Via do cliente"), QStringLiteral("Via do banco")};
    static GroupBoxChoice options{.title = QStringLiteral("Forma de pagamento"),
                                  .items = {QStringLiteral("Dinheiro"), QStringLiteral("Cheque")},
                                  .columns = 2};
    static QString label = QStringLiteral("Prezado cliente,\r\nsua fatura vence em poucos dias.");
    static ObjectRecord object;
    object.type = ObjectKind::Label;
    object.wordWrap = 'S';
    object.width = 240;
    object.fontSize = 12;
    static DesignerSettings settings;
    static const QList<FieldSlot> fields{{.name = QStringLiteral("NOME")},
                                         {.name = QStringLiteral("VALOR"), .type = FieldType::Float},
                                         {.name = QStringLiteral("VENCIMENTO"), .type = FieldType::Date}};
    static QString expression = QStringLiteral("[NOME] & ' - ' & Format_Float([VALOR],'9.999,99')"),
                   condition = QStringLiteral("@EXP1=[VALOR]@OPER=>@EXP2=1000@THEN='Sim'@ELSE='Não'@END");

    return {
        {QStringLiteral("TFrmDateEditMask"), [] { return new TFrmDateEditMask(date); }},
        {QStringLiteral("TFrmTimeEditMask"), [] { return new TFrmTimeEditMask(time); }},
        {QStringLiteral("TFrmDateTimeEditMask"), [] { return new TFrmDateTimeEditMask(dateTime); }},
        {QStringLiteral("TFrmNumericEditMask"),
         [] { return new TFrmNumericEditMask(number, QStringLiteral("12345678901")); }},
        {QStringLiteral("TFrmFloatEditMask"), [] { return new TFrmFloatEditMask(money, 2, QStringLiteral("123456")); }},
        {QStringLiteral("TFrmStringEditMask"),
         [] { return new TFrmStringEditMask(letters, QStringLiteral("Maria da Silva")); }},
        {QStringLiteral("TFrmStringEditMask_Multi"), [] { return new TFrmStringEditMask(columns, {}); }},
        {QStringLiteral("TFrmDigitaMemo"), [] { return new TFrmDigitaMemo(lines, 10, 60); }},
        {QStringLiteral("TFrmDigitaViaText"), [] { return new TFrmDigitaViaText(copies, 3); }},
        {QStringLiteral("TFrmDigitaGroupBox"), [] { return new TFrmDigitaGroupBox(options); }},
        {QStringLiteral("TFrmDigitaLabelWrap"), [] { return new TFrmDigitaLabelWrap(label, object, settings); }},
        {QStringLiteral("TFrmDigitaTextExpresson"), [] { return new TFrmDigitaTextExpresson(expression, fields); }},
        {QStringLiteral("TFrmdigitaiif"), [] { return new TFrmdigitaiif(condition, fields); }}};
}

static QList<FormSample> bankForms()
{
    static const QList<FieldSlot> fields{{.name = QStringLiteral("VALOR"), .type = FieldType::Float, .decimals = 2},
                                         {.name = QStringLiteral("VENCIMENTO"), .type = FieldType::Date, .size = 8}};
    static BankList text = *BankList::open({}, BankText::Text), bars = *BankList::open({}, BankText::BarCode);
    static QString association = QStringLiteral("31122009");
    bars.associate(0, QStringLiteral("[VENCIMENTO]"));
    return {{QStringLiteral("TFrmDigitaTextBank"), [] { return new TFrmDigitaTextBank(text, fields); }},
            {QStringLiteral("TFrmDigitaBarCodeBank"), [] { return new TFrmDigitaBarCodeBank(bars, fields); }},
            {QStringLiteral("TFrmValorBank"), [] {
                 return new TFrmValorBank(association, {QStringLiteral("Data de vencimento"), u'D', 8}, fields);
             }}};
}

static QList<FormSample> chartForms()
{
    static ChartBorder border;
    static int color = 0x00FFFF, style = CrossPattern, chosen = 0;
    static double value = 1234.5;
    static FieldRecord field;
    field.value = QStringLiteral("String,Float");
    field.valueText = QStringLiteral("\"Janeiro\";1000.00;-1;250.00;255\r\n\"Fevereiro\";1200.00;-1;300.00;-1\r\n");
    field.lines = 12;
    field.size = 2;
    static QString row = QStringLiteral("\"Janeiro\";1000.00;-1;250.00;255");
    return {{QStringLiteral("TFrmDBBorderEditor"), [] { return new TFrmDBBorderEditor(border); }},
            {QStringLiteral("TFrmDBPatterEditor"), [] { return new TFrmDBPatterEditor(color, style); }},
            {QStringLiteral("TFrmDBValores"), [] { return new TFrmDBValores(QStringLiteral("Valor Máximo"), value); }},
            {QStringLiteral("TFrmDBValorCampo"),
             [] {
                 return new TFrmDBValorCampo(QStringLiteral("Campo para Valor Máximo"),
                                             {QStringLiteral("TOTAL"), QStringLiteral("VALOR")}, chosen);
             }},
            {QStringLiteral("TFrmDigitaGraph"), [] { return new TFrmDigitaGraph(field); }},
            {QStringLiteral("TFrmDigitaGraphvalues"),
             [] { return new TFrmDigitaGraphvalues(row, QStringLiteral("String,Float"), 2); }}};
}

static QList<FormSample> pictureForms()
{
    static DesignerSettings settings;
    static ImageStyle style{.size = {240, 160}, .stretch = 'S', .picture = {}};
    static char stretch = 'N';
    static QSize size(240, 160);
    QImage drawn(480, 320, QImage::Format_RGB32);
    for (int y = 0; y < drawn.height(); ++y)
        for (int x = 0; x < drawn.width(); ++x)
            drawn.setPixel(x, y, qRgb(x / 2, 120, 255 - y / 2));
    static Picture picture{drawn};
    return {{QStringLiteral("TFrmImagem"), [] { return new TFrmImagem(style, picture, false, settings); }},
            {QStringLiteral("TFrmAlteraDimImage"),
             [] { return new TFrmAlteraDimImage(size, stretch, picture, settings); }}};
}

// What the dialogs change lives as long as the program.
QList<FormSample> dialogsForms()
{
    static PageType type{.description = QStringLiteral("Etiquetas de endereço com margem para o alimentador de papel"),
                         .lines = 10,
                         .columns = 3};
    static QList<OrderEntry> pages{
        {1, QStringLiteral("CAPA")}, {2, QStringLiteral("BOLETO")}, {3, QStringLiteral("ANEXO")}};
    static QList<OrderEntry> fields;
    if (fields.isEmpty())
        for (const char *name : {"String", "Date", "Time", "DateTime", "CheckBox", "GroupBox", "Numeric", "Float",
                                 "Image", "FileImage", "Memo", "Graphic", "BarCode"})
            fields += {int(fields.size()), QString::fromLatin1(name).toUpper(), QString::fromLatin1(name)};
    static int unit = MeasureUnit::Centimetres, zoom = 150, rotation = 0, paper = 9;
    static QString folder = QStringLiteral("/home/maria/Documentos/Formulários/Projetos da empresa");
    static DesignerSettings settings;

    static LineRecord line{.color = 0xC80000, .style = 3, .height = 1};
    static int direction = 2;
    static BoxStyle box{.cornerSize = 'M',
                        .roundLU = 'S',
                        .roundRD = 'S',
                        .brushColor = 0xC0FFFF,
                        .brushStyle = 0,
                        .lines = {},
                        .columns = 3,
                        .rows = 2};
    box.lines[1] = {0x0000FF, 0, 9};
    static TextObjectStyle text{.border = 'S', .wordWrap = 'X', .spacing = {{0, 120}}};
    static BubbleStyle bubbles{.outline = true, .color = 0xE10000, .text = QStringLiteral("A")};

    return contentForms() + pictureForms() + bankForms() + chartForms() +
           QList<FormSample>{
               {QStringLiteral("TFrmPrefObjects"), [] { return new TFrmPrefObjects; }},
               {QStringLiteral("TFrmCorLine"), [] { return new TFrmCorLine(line); }},
               {QStringLiteral("TFrmDirectionLine"), [] { return new TFrmDirectionLine(direction); }},
               {QStringLiteral("TFrmBoxStyle"), [] { return new TFrmBoxStyle(box); }},
               {QStringLiteral("Tfrmtextstyle"), [] { return new Tfrmtextstyle(text, TextClass::Text); }},
               {QStringLiteral("TFrmContornoStyle"), [] { return new TFrmContornoStyle(bubbles); }},
               {QStringLiteral("TFrmPageTypes"), [] { return new TFrmPageTypes(ProjectRecord(), type); }},
               {QStringLiteral("TFrmIncPageTypes"), [] { return new TFrmIncPageTypes(type, QStringLiteral("A4")); }},
               {QStringLiteral("TFrmPageOrder"), [] { return new TFrmPageOrder(pages, 2); }},
               {QStringLiteral("TFrmFieldOrder"), [] { return new TFrmFieldOrder(fields, 3); }},
               {QStringLiteral("TFrmAlterarFormato"), [] { return new TFrmAlterarFormato(rotation, paper); }},
               {QStringLiteral("TFrmEscala"), [] { return new TFrmEscala(unit, zoom); }},
               {QStringLiteral("TFrmPastaDefault"), [] { return new TFrmPastaDefault(folder); }},
               {QStringLiteral("TFrmAutoSave"), [] { return new TFrmAutoSave(settings); }}};
}
