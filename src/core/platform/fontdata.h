#pragma once

#include "glyphsheet.h"

#include "platform/font.h"
#include "platform/text.h"

#include <QByteArray>
#include <QPainterPath>

#include <atomic>
#include <bitset>
#include <mutex>
#include <vector>

typedef struct hb_face_t hb_face_t;
typedef struct hb_font_t hb_font_t;

inline uchar fontByte(QChar character)
{
    const char16_t code = character.unicode();
    return code < 0x80 || (code >= 0xA0 && code < 0x100) ? uchar(code) : ansiByte(character);
}

// Entries are only ever added and never change, so readers need no lock: for every text somebody looks one up.
template <class Entry> class GrowingTable
{
public:
    template <class Matches> const Entry *find(size_t hash, Matches matches) const
    {
        for (const Node *node = heads[hash % Heads].load(std::memory_order_acquire); node; node = node->next)
            if (matches(node->entry))
                return &node->entry;
        return nullptr;
    }
    // Only for one thread at a time.
    const Entry *add(size_t hash, Entry entry)
    {
        std::atomic<const Node *> &head = heads[hash % Heads];
        const Node *node = new Node{std::move(entry), head.load(std::memory_order_relaxed)};
        head.store(node, std::memory_order_release);
        return &node->entry;
    }

private:
    static constexpr size_t Heads = 64;
    struct Node
    {
        Entry entry;
        const Node *next;
    };
    std::array<std::atomic<const Node *>, Heads> heads{};
};

// The shape of a glyph in units of the font, upwards from the base line; filled by the winding rule.
struct GlyphOutline
{
    enum Kind : char { Move, Line, Curve };
    struct Step
    {
        Kind kind;
        std::array<QPointF, 3> points; // a curve has two control points before its end
    };
    std::vector<Step> steps;

    void addTo(QPainterPath &path, const QTransform &place) const;
};

struct FontFace::Data
{
    ~Data();
    const std::array<GlyphOutline, 256> &outlines() const;
    const GlyphSheet &sheet(int em, int degrees, bool shades) const;

    hb_face_t *face = nullptr;
    hb_font_t *font = nullptr;
    QByteArray postScriptName;
    float weight = 400; // of a variable font
    int unitsPerEm = 1000, ascent = 0, descent = 0;
    int underlineTop = 0, strikeOutRise = 0, ruleHeight = 0;
    std::array<uchar, 256> shown{}; // the byte that is drawn for a byte: controls have no sign and take a blank's place
    std::array<uint, 256> glyphs{};
    std::array<int, 256> advances{};
    bool hasStyle = false;                       // exactly the one that was asked for
    bool boldAdded = false, italicAdded = false; // the family lacks the style: made from the plain outlines
    enum class Program { None, TrueType, Cff };
    Program program = Program::None; // what can be embedded of the font file; else its outlines are

    mutable std::mutex growing;
    mutable GrowingTable<SizedFont> sizes;

private:
    struct Sheet
    {
        int em, degrees;
        bool shades;
        std::unique_ptr<GlyphSheet> glyphs;
    };
    mutable GrowingTable<Sheet> sheets;
    mutable std::once_flag outlined;
    mutable std::array<GlyphOutline, 256> drawn;
};
