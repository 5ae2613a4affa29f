#include "designer/formsamples.h"

#include "designer/desfaz.h"
#include "designer/fieldpicker.h"
#include "designer/formsedition.h"
#include "designer/griddialog.h"
#include "designer/selobjects.h"
#include "designer/versionform.h"
#include "dialogs/charts.h"
#include "dialogs/imagelists.h"
#include "editor/moving.h"
#include "objects/alignment.h"
#include "objects/columnspace.h"
#include "objects/properties.h"
#include "objects/spacing.h"
#include "objects/swapfield.h"

namespace lvdesign {

static void withPictures(ProjectSession &project)
{
    QImage drawn(160, 120, QImage::Format_RGB32);
    drawn.fill(Qt::darkCyan);
    (void)addImageList(project);
    (void)addImageItem(project, Picture(drawn));
    drawn.fill(Qt::darkYellow);
    (void)addImageItem(project, Picture(drawn));
}

QList<FormSample> designerForms(const std::function<TFrmMain *()> &openDesigner)
{
    const auto sample = [&](const char *name, std::function<QWidget *(TFrmMain &)> make) {
        return FormSample{QString::fromLatin1(name), [openDesigner, make] {
                              TFrmMain *designer = openDesigner();
                              QWidget *form = make(*designer);
                              QObject::connect(form, &QObject::destroyed, [designer] {
                                  designer->project.Modified = false;
                                  delete designer;
                              });
                              return form;
                          }};
    };
    return {sample("TFrmNovoFormulario",
                   [](TFrmMain &) {
                       static QString name = "BOLETO";
                       static int type = 1;
                       return new TFrmNovoFormulario(name, type);
                   }),
            sample("TFrmGrid",
                   [](TFrmMain &) {
                       static ProjectRecord record;
                       return new TFrmGrid(record);
                   }),
            sample("TFrmImageList",
                   [](TFrmMain &main) {
                       withPictures(main.project);
                       return new TFrmImageList(main.project, main.settings);
                   }),
            sample("TFrmLocImageList",
                   [](TFrmMain &main) {
                       static int list = 0, item = 0;
                       withPictures(main.project);
                       return new TFrmLocImageList(main.project, list, item);
                   }),
            sample("TFrmConfigGraph",
                   [](TFrmMain &main) {
                       ObjectRecord chart = main.editor.objects()[0];
                       chart.type = ObjectKind::Graphic;
                       chart.varLabel = ChartSettings().text();
                       return new TFrmConfigGraph(main.editor,
                                                  main.editor.insert(chart) ? main.editor.objects().back().code : 0);
                   }),
            sample("Tfrmimageproperties",
                   [](TFrmMain &) {
                       static ImageItemNotes notes{"Agência do centro", "SENHA"};
                       return new Tfrmimageproperties(notes);
                   }),
            sample("TFrmSelObjects", [](TFrmMain &main) { return new TFrmSelObjects(main.editor); }),
            sample("Tfrmdesfaz",
                   [](TFrmMain &main) {
                       main.editor.select({main.editor.objects()[0].code});
                       (void)moveSelected(main.editor, {1, 0});
                       return new Tfrmdesfaz(main.editor, nullptr);
                   }),
            sample("TFrmDbObjects",
                   [](TFrmMain &main) { return new TFrmDbObjects(main.editor, FieldTool::Edit, {}, nullptr); }),
            sample("TFrmAlinhamento",
                   [](TFrmMain &) {
                       static int across = 0, down = 0;
                       return new TFrmAlinhamento(across, down);
                   }),
            sample("TFrmAlinha",
                   [](TFrmMain &) {
                       static Alignment chosen = Alignment::None;
                       return new TFrmAlinha(chosen);
                   }),
            sample("TFrmRotacao",
                   [](TFrmMain &) {
                       static int angle = 90;
                       return new TFrmRotacao(angle);
                   }),
            sample("TFrmespacejamento",
                   [](TFrmMain &main) {
                       main.settings.AnchorList = {48, 150, 252};
                       FieldSpacing spacing;
                       spacing.kind = FieldSpacing::AtAnchors;
                       return new TFrmespacejamento(main.editor, spacing);
                   }),
            sample("TFrmAncoras",
                   [](TFrmMain &main) {
                       main.settings.AnchorList = {48, 60, 72, 84, 96, 108, 120, 132, 144, 156, 168, 180};
                       return new TFrmAncoras(main.editor, [] { return Result<>(); });
                   }),
            sample("TFrmColumnSpace", [](TFrmMain &main) { return new TFrmColumnSpace(main.editor); }),
            sample("TFrmTrocaFields",
                   [](TFrmMain &main) {
                       static int field = 0;
                       const auto &objects = main.editor.objects();
                       return new TFrmTrocaFields(
                           main.editor, *std::ranges::find(objects, ObjectKind::Edit, &ObjectRecord::type), field);
                   }),
            sample("TFrmPropLabel",
                   [](TFrmMain &main) {
                       const Handler none = [] { return Result<>(); };
                       return new TFrmPropLabel(main.editor, {none, none, none, none, none, none});
                   }),
            sample("TFrmTandrelVersion", [](TFrmMain &) { return new TFrmTandrelVersion(nullptr); })};
}

} // namespace lvdesign
