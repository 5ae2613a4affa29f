#include "figure.h"
#include "pagetimer.h"
#include "render/renderers.h"

namespace {

constexpr int Pages = 200, Texts = 200;

// Microseconds for each text of a page at 600 dpi that is filled with them.
double costOf(TobLabel label, const QStringList &texts)
{
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = 600;
    label.FontName = QStringLiteral("Arial");
    label.Face = &FontFace::get(label.FontName, false, false);
    label.Width = 2000;
    label.LayoutWidth = 320;
    return quickestPage(Pages,
                        [&](Canvas &canvas) {
                            for (int i = 0; i < Texts; ++i) {
                                label.Text = texts[i];
                                label.Left = 100 + i % 2 * 2300;
                                label.Top = 100 + i / 2 * 60;
                                DrawLabel(state, label, canvas);
                            }
                        }) /
           Texts * 1e6;
}

} // namespace

void textFigures()
{
    QStringList fields, paragraphs;
    for (int i = 0; i < Texts; ++i) {
        fields += QStringLiteral("Campo %1 valor %2").arg(i % 100, 2, 10, QChar(u'0')).arg(10000 + i * 37);
        paragraphs += (fields.last() + QStringLiteral(", ")).repeated(10);
    }
    TobLabel label;
    label.Height = label.LayoutHeight = 100;
    figureAtMost("a text of 20 characters, measured and drawn", costOf(label, fields), 2, "µs");
    label.Alignment = 2;
    label.Border = 'S';
    figureAtMost("the same to the right, in a frame", costOf(label, fields), 4, "µs");
    label.Border = 'N';
    label.Alignment = 4;
    label.WordWrap = 'S';
    label.Height = 1000;
    figureAtMost("a justified paragraph of 220 characters", costOf(label, paragraphs), 20, "µs");
}
