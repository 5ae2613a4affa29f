#include "config/formsamples.h"

#include "config/entrysettings.h"
#include "config/fieldchoice.h"
#include "config/pagesetup.h"
#include "config/projectsetup.h"
#include "config/symboloptions.h"
#include "editor/fieldrules.h"
#include "editor/fields.h"
#include "platform/text.h"

#include <QDir>

namespace {

// A new project that lives as long as the form that shows it.
struct SampleProject
{
    SampleProject()
    {
        settings.MeasureUnit = MeasureUnit::Centimetres;
        Form::attempt(nullptr, [this]() -> Result<> {
            if (auto created = project.CreateProjectTables(); !created)
                return created;
            return project.addFirstRows({});
        });
    }
    Host host;
    DesignerSettings settings;
    ProjectSession project{host};
    PageEditor editor{project, settings};
};

struct PageSample : SampleProject, TFrmPage
{
    explicit PageSample(PageTab tab = PageTab::Configpage) : TFrmPage(SampleProject::editor, tab) {}
};

QWidget *fieldsSample()
{
    auto *form = new PageSample(PageTab::DataRecord);
    for (const char *type : {"BarCode", "Memo", "Float"})
        Form::attempt(form, [&]() -> Result<> {
            PageEditor &editor = form->SampleProject::editor;
            if (auto added = addField(editor); !added)
                return added;
            FieldRecord field = fieldFrom(editor.project.Fields.row());
            takeType(field, QLatin1String(type));
            setRow(editor.project.Fields, field);
            return storeField(editor);
        });
    return form;
}

struct EntrySample : SampleProject, TFrmDataEntry
{
    explicit EntrySample(const FieldRecord &field) : TFrmDataEntry(withField(SampleProject::editor, field)) {}
    static PageEditor &withField(PageEditor &editor, const FieldRecord &field)
    {
        Form::attempt(nullptr, [&]() -> Result<> {
            if (auto added = addField(editor); !added)
                return added;
            setRow(editor.project.Fields, field);
            return storeField(editor);
        });
        return editor;
    }
};

QWidget *entrySample(const char *type, const QString &combo)
{
    FieldRecord field;
    takeType(field, QLatin1String(type));
    field.code = 1;
    field.page = 1;
    field.description = "VALOR";
    field.summary = "Valor da parcela";
    field.instructions = "Sem juros e multa";
    field.combo = combo;
    return new EntrySample(field);
}

std::vector<FieldRecord> someFields()
{
    std::vector<FieldRecord> fields;
    for (const char *type : {"String", "Float", "Date", "Memo"}) {
        takeType(fields.emplace_back(), QLatin1String(type));
        fields.back().code = int(fields.size());
        fields.back().description = upper(fields.back().type);
    }
    return fields;
}

const QString &sampleRule()
{
    static const QString rule = RuleText{"[VALOR]", ">", "0", "O valor deve ser maior do que zero"}.text();
    return rule;
}

} // namespace

QList<FormSample> configForms()
{
    static QString pdf417, qrCode, key;
    static QList<int> copied{1};
    static int newSize = 20;
    static QStringList rules{sampleRule()};
    static RuleText rule = RuleText::parse(sampleRule());
    static const RuleTrial noTrial = [](const RuleText &) { return Result<>(); };
    static int columns = 0, lines = 1;
    static ProjectRecord fresh, known;
    known.description = "ETIQUETAS DE CLIENTE";
    return {{"TFrmOpenProjectnew", [] { return new TFrmOpenProjectnew(fresh); }},
            {"TFrmOpenProjectnew-configure",
             [] {
                 return new TFrmOpenProjectnew(known, nullptr, {QDir::tempPath(), {PageRecord()}});
             }},
            {"TFrmPage", [] { return new PageSample; }},
            {"TFrmPage-DataRecord", fieldsSample},
            {"TFrmCopiaField", [] { return new TFrmCopiaField(someFields(), copied); }},
            {"TFrmCopiaField-size", [] { return new TFrmCopiaField(someFields(), copied, &newSize); }},
            {"TFrmDataEntry", [] { return entrySample("Float", sampleRule()); }},
            {"TFrmDataEntry-String", [] { return entrySample("String", "SIM\r\nNÃO"); }},
            {"TFrmIncFormulasCampo",
             [] { return new TFrmIncFormulasCampo(rule, "Incluir Formulas de Validação do Campo", noTrial); }},
            {"TFrmExcFormulaCampo", [] { return new TFrmExcFormulaCampo(rules, noTrial); }},
            {"TFrmKey", [] { return new TFrmKey(key); }},
            {"TFrmPdf417", [] { return new TFrmPdf417(pdf417, "123"); }},
            {"TFrmQrCode", [] { return new TFrmQrCode(qrCode); }},
            {"TFrmconfigAjuste", [] { return new TFrmconfigAjuste(columns, lines); }}};
}
