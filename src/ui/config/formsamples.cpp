#include "config/formsamples.h"

#include "config/pagesetup.h"
#include "config/projectsetup.h"
#include "editor/fieldrules.h"
#include "editor/fields.h"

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

} // namespace

QList<FormSample> configForms()
{
    static int columns = 0, lines = 1;
    static ProjectRecord fresh, known;
    known.description = QStringLiteral("ETIQUETAS DE CLIENTE");
    return {{QStringLiteral("TFrmOpenProjectnew"), [] { return new TFrmOpenProjectnew(fresh); }},
            {QStringLiteral("TFrmOpenProjectnew-configure"),
             [] {
                 return new TFrmOpenProjectnew(known, nullptr, {QDir::tempPath(), {PageRecord()}});
             }},
            {QStringLiteral("TFrmPage"), [] { return new PageSample; }},
            {QStringLiteral("TFrmPage-DataRecord"), fieldsSample},
            {QStringLiteral("TFrmconfigAjuste"), [] { return new TFrmconfigAjuste(columns, lines); }}};
}
