#include "dialogs/formsamples.h"

#include "dialogs/designeroptions.h"
#include "dialogs/ordering.h"
#include "dialogs/pagetypes.h"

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

    return {{QStringLiteral("TFrmPageTypes"), [] { return new TFrmPageTypes(ProjectRecord(), type); }},
            {QStringLiteral("TFrmIncPageTypes"), [] { return new TFrmIncPageTypes(type, QStringLiteral("A4")); }},
            {QStringLiteral("TFrmPageOrder"), [] { return new TFrmPageOrder(pages, 2); }},
            {QStringLiteral("TFrmFieldOrder"), [] { return new TFrmFieldOrder(fields, 3); }},
            {QStringLiteral("TFrmAlterarFormato"), [] { return new TFrmAlterarFormato(rotation, paper); }},
            {QStringLiteral("TFrmEscala"), [] { return new TFrmEscala(unit, zoom); }},
            {QStringLiteral("TFrmPastaDefault"), [] { return new TFrmPastaDefault(folder); }},
            {QStringLiteral("TFrmAutoSave"), [] { return new TFrmAutoSave(settings); }}};
}
