#pragma once

#include "drivers/pclfont.h"
#include "drivers/pclstream.h"
#include "platform/canvas.h"

#include <QPainterPath>

#include <bitset>
#include <functional>
#include <vector>

struct PlacedText;

// A page as commands. What chooses a font is filled in when the page is written: fonts get their numbers then.
struct PclContent
{
    struct FontChoice
    {
        qsizetype at;
        int font; // among those used
    };
    struct FontUse
    {
        const PclFont *font;
        std::bitset<256> characters;
    };

    int mask = 0; // the number of the one that lies under the page, 0 none
    QByteArray commands;
    std::vector<FontChoice> choices;
    std::vector<FontUse> fonts;
};

// Draws pages for printers that understand PCL 5: texts in fonts that the printer keeps, black and white boxes as they
// are. All else is gathered as dots and sent as a picture once something is to lie on it, or at the end of the page.
class PclCanvas : public Canvas
{
public:
    PclCanvas(PclFonts &fonts, int dpi);
    ~PclCanvas() override;

    void startPage(QSize size);
    void lay(const PclMask &mask); // under the page, before anything is drawn; it stays until the page is finished
    PclContent finishPage();

    QSize size() const override { return page.size(); }
    void line(QPoint from, QPoint to) override;
    void rectangle(const QRect &box) override;
    using Canvas::fill;
    void fill(std::span<const QRect> boxes, Color color) override;
    void text(QPoint at, QStringView text, int degrees = 0, int width = -1, const QRect &clip = {}) override;
    void picture(const QRect &box, const Picture &picture, const QRect &source = {}) override;
    void pushClip(const QRect &box) override;
    void popClip() override;

protected:
    void shape(const QPainterPath &outline, bool closed) override;

private:
    class Gathered;
    struct Filled
    {
        QPainterPath outline;
        bool isDark;
    };

    QRect visible() const { return clips.empty() ? page : clips.back(); }
    void box(const QRect &box, int shade);
    bool isOnInk(const QRect &box) const;
    bool isOnDark(const QRect &cell) const;
    bool prints(const PlacedText &text, const PclFont &font, const QRect &clip) const;
    void print(const PlacedText &text, const PclFont &font, bool white);
    void send(); // what was gathered

    PclFonts &fonts;
    PclStream out;
    PclContent content;
    std::unique_ptr<Gathered> gathered;
    QRect page;
    const QImage *ground = nullptr;
    std::vector<QRect> clips, sent; // sent: where something lies on the ground
    std::vector<Filled> fills;
    int chosenFont = -1;
};
