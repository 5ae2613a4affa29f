/*
 * Pairs the names of the designer's forms with functions that open them, each on a designer of its
 * own. Nothing is opened until such a function is called. The designer then lives as long as the
 * form, whose destruction deletes it.
 */
#include "lvdesign/formsamples.h"

#include "editor/moving.h"
#include "lvdesign/desfaz.h"
#include "lvdesign/fieldpicker.h"
#include "lvdesign/griddialog.h"
#include "lvdesign/selobjects.h"
#include "lvdesign/versionform.h"

namespace lvdesign {

QList<FormSample> designerForms(const std::function<TFrmMain *()> &openDesigner)
{
    const auto sample = [&](const char *name, std::function<QWidget *(TFrmMain &)> make) {
        // Both functions are captured by copy, because the sample is used after designerForms has
        // returned.
        return FormSample{QString::fromLatin1(name), [openDesigner, make] {
                              TFrmMain *designer = openDesigner();
                              QWidget *form = make(*designer);
                              QObject::connect(form, &QObject::destroyed, [designer] {
                                  // CloseProject asks about saving while Modified is set, so it is
                                  // cleared before the designer goes.
                                  designer->project.Modified = false;
                                  delete designer;
                              });
                              return form;
                          }};
    };
    return {sample("TFrmGrid",
                   [](TFrmMain &) {
                       // Static, so that the record still exists while the form is open.
                       static ProjectRecord record;
                       return new TFrmGrid(record);
                   }),
            sample("TFrmSelObjects", [](TFrmMain &main) { return new TFrmSelObjects(main.editor); }),
            sample("Tfrmdesfaz",
                   [](TFrmMain &main) {
                       // Needs a page with at least one object; the small move makes a change
                       // before the form is built.
                       main.editor.select({main.editor.objects()[0].code});
                       (void)moveSelected(main.editor, {1, 0});
                       return new Tfrmdesfaz(main.editor, nullptr);
                   }),
            sample("TFrmDbObjects",
                   [](TFrmMain &main) { return new TFrmDbObjects(main.editor, FieldTool::Edit, {}, nullptr); }),
            sample("TFrmTandrelVersion", [](TFrmMain &) { return new TFrmTandrelVersion(nullptr); })};
}

} // namespace lvdesign
