#include "render/renderers.h"

#include "drawing.h"
#include "textfitting.h"
#include "turnedframe.h"

#include <QMargins>

#include <array>

namespace {

constexpr int MostMarks = 256;
using Marks = QVarLengthArray<int, 16>;

// Marks come from data files: what is no number of one or two digits is passed over.
Marks parseMarks(QStringView text, bool singleChoice)
{
    Marks marks;
    for (const QStringView item : text.split(u',')) {
        bool number = false;
        const int mark = item.toInt(&number);
        if (item.size() > 2 || !number)
            continue;
        marks.append(mark);
        if (singleChoice || marks.size() == MostMarks)
            break;
    }
    return marks;
}

bool IsMarkedOption(const Marks &marks, int index)
{
    for (const int mark : marks) {
        if (mark < 0)
            return false;
        if (mark == index)
            return true;
    }
    return false;
}

void drawBubble(const RenderState &state, const QRect &place, int color, bool marked, Canvas &canvas)
{
    canvas.setPen({color, state.RenderDpiY > 300 ? 2 : 1});
    canvas.setBrush({White, BrushStyle::Solid});
    canvas.ellipse(place);
    if (marked) {
        const int inset = int(scaleCeil(place.width(), 1, 8)), ink = color == White ? Black : color;
        canvas.setPen({ink, 1});
        canvas.setBrush({ink, BrushStyle::Solid});
        canvas.ellipse(place.adjusted(inset, inset, -inset, -inset));
    }
    canvas.setBrush({});
}

// An editor over a caption stands a little beside it, by quarter turns of the text.
constexpr std::array<QMargins, 4> captionMargins{{{1, 1, -5, 1}, {1, 1, 1, -5}, {-4, 1, 1, 1}, {1, -4, 1, 1}}};

} // namespace

void DrawGroupBox(RenderState &state, const TobBox &box, const GroupOptions &options, Canvas &canvas,
                  QList<GroupOption> *geometry)
{
    if (geometry)
        geometry->clear();
    if (isSkipped(state, box.Visible))
        return;
    DrawBox(state, box, canvas);
    if (std::all_of(options.captions.begin(), options.captions.end(),
                    [](const QString &text) { return isBlank(text); }))
        return;

    const TextFit fit(state, box);
    const CharCells plain(0, 0, 0);
    const TurnedFrame frame(box);
    const int bubble = outputLength(fit, plain, u"A"), row = fit.lineHeight;
    const int captionStart = outputLength(fit, plain, u" ") + bubble;
    const int lower = int(scaleCeil(row - bubble, 1, 2)); // from the caption's top to the bubble's
    const int margin = pixels(state, 16), columns = qMax(1, options.columns);
    const int column = (frame.length - pixels(state, 32)) / columns;
    const Marks marks = parseMarks(options.marks, options.singleChoice);

    TobLabel caption;
    static_cast<ObjectFont &>(caption) = box;
    caption.Rotation = box.Rotation;
    caption.FillColor = box.FillColor;
    caption.BorderColor = box.BorderColor;

    const int first = (box.Title.isEmpty() ? 0 : row) + row / 4 + lower;
    for (int i = 0; i < options.captions.size(); ++i) {
        const int along = margin + i % columns * column, across = first + i / columns * row;
        // An option without its bubble would mislead.
        if (across + bubble > frame.depth || along + bubble > frame.length - margin)
            continue;
        const QRect place = frame.box(along, across, bubble, bubble);
        drawBubble(state, place, box.FontColor, IsMarkedOption(marks, i), canvas);
        const QRect text =
            frame.box(along + captionStart, across - lower, qMax(0, column - captionStart), qMax(0, row));
        caption.Left = text.x();
        caption.Top = text.y();
        caption.Width = text.width();
        caption.Height = text.height();
        caption.Text = options.captions[i];
        DrawLabel(state, caption, canvas);
        if (geometry)
            geometry->append({i, place, text.marginsAdded(captionMargins[frame.degrees() / 90])});
    }
}
