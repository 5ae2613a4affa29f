#pragma once

#include "pdf/pdfcontent.h"
#include "pdf/pdftext.h"
#include "platform/drawingrules.h"

class QPainterPath;

// Turns what is drawn on a page into a content stream. One canvas serves the pages of one chunk, whose streams share
// their names. It remembers what the stream has set and writes only changes.
class PdfCanvas : public Canvas
{
public:
    // A picture met for the first time is packed at once, or by another thread.
    using PackPicture = std::function<void(std::shared_ptr<PdfPicture>)>;

    PdfCanvas(PdfKnown &known, const PdfPacker &packer, PackPicture packPicture, int shortestRun);

    void startPage(const PdfFormat &format);
    std::string finishPage();
    PdfUses takeUses() { return std::exchange(layer.uses, {}); }

    QSize size() const override;
    void line(QPoint from, QPoint to) override;
    void rectangle(const QRect &box) override;
    using Canvas::fill;
    void fill(std::span<const QRect> boxes, Color color) override;
    void text(QPoint at, QStringView text, int degrees, int width, const QRect &clip) override;
    void picture(const QRect &box, const Picture &picture, const QRect &source) override;
    void pushClip(const QRect &box) override;
    void popClip() override;
    bool beginRun(const RunId &id) override;
    void endRun(bool mayKeep) override;
    int shortestRun() const override { return shortest; }

protected:
    void shape(const QPainterPath &outline, bool closed) override;

private:
    // What the stream has open: consecutive texts share one text object, consecutive boxes or lines one path.
    enum class Open { Nothing, Text, Fill, Stroke };

    struct State
    {
        QRgb ink = 0xFF000000, stroke = 0xFF000000;
        int penWidth = 1, caps = -1;
        PenStyle dashes = PenStyle::Solid;
        int font = -1, em = 0;
        std::optional<int> spacing = 0; // thousandths of a dot between characters
    };

    // A page, or a run drawn in the middle of it.
    struct Layer
    {
        PdfText out;
        PdfUses uses;
        State state;
        std::vector<State> outside; // what each open clip gives back
    };

    bool inks(Color color) const;
    void close();
    void open(Open kind);
    void setInk(QRgb color);
    void setPen(Open kind);
    void setFont(const SizedFont &font);
    void setSpacing(const PlacedText &text, qint64 units);
    void box(const QRect &box);
    void stencil(std::span<const QRect> boxes);
    void stencil(std::span<const QRect> boxes, const QRect &whole);
    void path(const QPainterPath &path);
    void startClip(const QRect &box);
    void endClip();
    void useRun(const std::shared_ptr<PdfRun> &run);
    void writeRun(size_t number);

    PdfKnown &known;
    const PdfPacker &packer;
    PackPicture packPicture;
    const PdfFormat *format = nullptr;
    Layer layer;
    Open opened = Open::Nothing;
    QPoint textStart; // of the last text, in the stream's own coordinates

    struct Begun
    {
        RunId id;
        Layer around; // waits while the run is drawn
    };
    std::vector<Begun> begun;
    int inside = 0; // runs that are part of the one being drawn
    size_t nextRun = 0;
    const int shortest;
};
