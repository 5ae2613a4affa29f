/*
 * Lists the program's dialogs by name, each with a function that creates it on sample data.
 * dialogsForms() joins the lists of the four helpers, which group dialogs by subject, with its
 * own. The creating functions run later, after the helpers have returned, and the dialogs take
 * many samples by reference; this is why the samples are static and the lambdas need no captures.
 * What one dialog changes is therefore still there when it is opened again.
 */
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
    // Masks in the notation that the matching dialog edits. Each has its own variable, so that a
    // change in one dialog does not show up in another.
    static QString date = "DD/MMMM/AAAA", time = "hh:MM", dateTime = "DD/MM/AAAA HH:MM", number = "000.000.000-00",
                   money = "\"R$\"9.999,99", letters = "U,S,1,10", columns = "@10,L,1,5,R,0";
    static QStringList lines{"Pagável em qualquer banco", "até o vencimento"}, copies{"Via do cliente", "Via do banco"};
    static GroupBoxChoice options{.title = "Forma de pagamento", .items = {"Dinheiro", "Cheque"}, .columns = 2};
    static QString label = "Prezado cliente,\r\nsua fatura vence em poucos dias.";
    // The object is static, but the assignments below run at each call and set these four members
    // back to the sample values.
    static ObjectRecord object;
    object.type = ObjectKind::Label;
    object.wordWrap = 'S';
    object.width = 240;
    object.fontSize = 12;
    // Separate from the settings in pictureForms() and dialogsForms(): what a dialog changes here
    // does not reach the dialogs of those lists.
    static DesignerSettings settings;
    // The names are the ones that the sample expression and condition below refer to in brackets,
    // so they have to be changed together.
    static const QList<FieldSlot> fields{
        {.name = "NOME"}, {.name = "VALOR", .type = FieldType::Float}, {.name = "VENCIMENTO", .type = FieldType::Date}};
    static QString expression = "[NOME] & ' - ' & Format_Float([VALOR],'9.999,99')",
                   condition = "@EXP1=[VALOR]@OPER=>@EXP2=1000@THEN='Sim'@ELSE='Não'@END";

    // TFrmStringEditMask is listed twice under different names: once with a list of letters and a
    // sample text, once with a mask that starts with @ and no text.
    return {{"TFrmDateEditMask", [] { return new TFrmDateEditMask(date); }},
            {"TFrmTimeEditMask", [] { return new TFrmTimeEditMask(time); }},
            {"TFrmDateTimeEditMask", [] { return new TFrmDateTimeEditMask(dateTime); }},
            {"TFrmNumericEditMask", [] { return new TFrmNumericEditMask(number, "12345678901"); }},
            {"TFrmFloatEditMask", [] { return new TFrmFloatEditMask(money, 2, "123456"); }},
            {"TFrmStringEditMask", [] { return new TFrmStringEditMask(letters, "Maria da Silva"); }},
            {"TFrmStringEditMask_Multi", [] { return new TFrmStringEditMask(columns, {}); }},
            {"TFrmDigitaMemo", [] { return new TFrmDigitaMemo(lines, 10, 60); }},
            {"TFrmDigitaViaText", [] { return new TFrmDigitaViaText(copies, 3); }},
            {"TFrmDigitaGroupBox", [] { return new TFrmDigitaGroupBox(options); }},
            {"TFrmDigitaLabelWrap", [] { return new TFrmDigitaLabelWrap(label, object, settings); }},
            {"TFrmDigitaTextExpresson", [] { return new TFrmDigitaTextExpresson(expression, fields); }},
            {"TFrmdigitaiif", [] { return new TFrmdigitaiif(condition, fields); }}};
}

static QList<FormSample> bankForms()
{
    static const QList<FieldSlot> fields{{.name = "VALOR", .type = FieldType::Float, .decimals = 2},
                                         {.name = "VENCIMENTO", .type = FieldType::Date, .size = 8}};
    // Two lists are opened because each dialog edits its own kind, Text or BarCode.
    static BankList text = *BankList::open({}, BankText::Text), bars = *BankList::open({}, BankText::BarCode);
    static QString association = "31122009";
    // Gives the first item of the bar code list a field as its source, so that the dialog opens
    // with one association already made. It refers to a field from the list above.
    bars.associate(0, "[VENCIMENTO]");
    return {{"TFrmDigitaTextBank", [] { return new TFrmDigitaTextBank(text, fields); }},
            {"TFrmDigitaBarCodeBank", [] { return new TFrmDigitaBarCodeBank(bars, fields); }},
            {"TFrmValorBank", [] {
                 // The item is a date of eight characters, and the sample association has eight
                 // digits: a fixed value, not a field name in brackets.
                 return new TFrmValorBank(association, {"Data de vencimento", u'D', 8}, fields);
             }}};
}

static QList<FormSample> chartForms()
{
    static ChartBorder border;
    static int color = 0x00FFFF, style = CrossPattern, chosen = 0;
    static double value = 1234.5;
    static FieldRecord field;
    // The value, text and size have to agree. "String,Float" with two series means that a row has
    // an x value and two pairs of value and colour: "Janeiro", then 1000.00 with the default
    // colour -1, then 250.00 with colour 255.
    field.value = "String,Float";
    field.valueText = "\"Janeiro\";1000.00;-1;250.00;255\r\n\"Fevereiro\";1200.00;-1;300.00;-1\r\n";
    // Twelve lines with two rows filled leave room for ten more before TFrmDigitaGraph refuses to
    // insert.
    field.lines = 12;
    field.size = 2;
    // Same content as the first row of the field, but a string of its own, so editing it leaves
    // the field alone. The type and the 2 passed with it below must match its columns.
    static QString row = "\"Janeiro\";1000.00;-1;250.00;255";
    return {{"TFrmDBBorderEditor", [] { return new TFrmDBBorderEditor(border); }},
            {"TFrmDBPatterEditor", [] { return new TFrmDBPatterEditor(color, style); }},
            {"TFrmDBValores", [] { return new TFrmDBValores("Valor Máximo", value); }},
            {"TFrmDBValorCampo",
             [] {
                 return new TFrmDBValorCampo("Campo para Valor Máximo", {"TOTAL", "VALOR"}, chosen);
             }},
            {"TFrmDigitaGraph", [] { return new TFrmDigitaGraph(field); }},
            {"TFrmDigitaGraphvalues", [] { return new TFrmDigitaGraphvalues(row, "String,Float", 2); }}};
}

static QList<FormSample> pictureForms()
{
    static DesignerSettings settings;
    static ImageStyle style{.size = {240, 160}, .stretch = 'S', .picture = {}};
    static char stretch = 'N';
    static QSize size(240, 160);
    // A gradient drawn in code, so that the sample needs no image file. The divisions keep the
    // channels within 0 to 255: red ends at 479 / 2 = 239 and blue at 255 - 159 = 96.
    QImage drawn(480, 320, QImage::Format_RGB32);
    for (int y = 0; y < drawn.height(); ++y)
        for (int x = 0; x < drawn.width(); ++x)
            drawn.setPixel(x, y, qRgb(x / 2, 120, 255 - y / 2));
    // Takes the drawn image at the first call; later calls draw again, but the picture keeps what
    // it has. At 480 by 320 it is twice the sample size of 240 by 160, with the same proportions.
    static Picture picture{drawn};
    return {{"TFrmImagem", [] { return new TFrmImagem(style, picture, false, settings); }},
            {"TFrmAlteraDimImage", [] { return new TFrmAlteraDimImage(size, stretch, picture, settings); }}};
}

// What the dialogs change lives as long as the program.
QList<FormSample> dialogsForms()
{
    static PageType type{
        .description = "Etiquetas de endereço com margem para o alimentador de papel", .lines = 10, .columns = 3};
    static QList<OrderEntry> pages{{1, "CAPA"}, {2, "BOLETO"}, {3, "ANEXO"}};
    static QList<OrderEntry> fields;
    // Filled once: the list is static, and a second call would otherwise append the names again.
    // The number is the size before the entry is added, so String gets 0 and BarCode 12.
    if (fields.isEmpty())
        for (const char *name : {"String", "Date", "Time", "DateTime", "CheckBox", "GroupBox", "Numeric", "Float",
                                 "Image", "FileImage", "Memo", "Graphic", "BarCode"})
            fields += {int(fields.size()), QString::fromLatin1(name).toUpper(), QString::fromLatin1(name)};
    // Each value must be among the codes of its dialog in order to show as a selected button: 150
    // is the second zoom, and 9 is the code of A4.
    static int unit = MeasureUnit::Centimetres, zoom = 150, rotation = 0, paper = 9;
    // Confirming TFrmPastaDefault calls mkpath() on this path, so it can create folders on the
    // machine where the sample runs.
    static QString folder = "/home/maria/Documentos/Formulários/Projetos da empresa";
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
    // Sets the second line apart from the others, which keep their defaults. Unlike the
    // initialiser above, this runs at each call.
    box.lines[1] = {0x0000FF, 0, 9};
    static TextObjectStyle text{.border = 'S', .wordWrap = 'X', .spacing = {{0, 120}}};
    static BubbleStyle bubbles{.outline = true, .color = 0xE10000, .text = "A"};

    // The order here is the order of the list that callers get: content, pictures, banks, charts,
    // then the rest.
    return contentForms() + pictureForms() + bankForms() + chartForms() +
           QList<FormSample>{{"TFrmPrefObjects", [] { return new TFrmPrefObjects; }},
                             {"TFrmCorLine", [] { return new TFrmCorLine(line); }},
                             {"TFrmDirectionLine", [] { return new TFrmDirectionLine(direction); }},
                             {"TFrmBoxStyle", [] { return new TFrmBoxStyle(box); }},
                             {"Tfrmtextstyle", [] { return new Tfrmtextstyle(text, TextClass::Text); }},
                             {"TFrmContornoStyle", [] { return new TFrmContornoStyle(bubbles); }},
                             {"TFrmPageTypes", [] { return new TFrmPageTypes(ProjectRecord(), type); }},
                             {"TFrmIncPageTypes", [] { return new TFrmIncPageTypes(type, "A4"); }},
                             {"TFrmPageOrder", [] { return new TFrmPageOrder(pages, 2); }},
                             {"TFrmFieldOrder", [] { return new TFrmFieldOrder(fields, 3); }},
                             {"TFrmAlterarFormato", [] { return new TFrmAlterarFormato(rotation, paper); }},
                             {"TFrmEscala", [] { return new TFrmEscala(unit, zoom); }},
                             {"TFrmPastaDefault", [] { return new TFrmPastaDefault(folder); }},
                             {"TFrmAutoSave", [] { return new TFrmAutoSave(settings); }}};
}
