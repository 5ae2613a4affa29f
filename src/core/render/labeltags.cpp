#include "platform/text.h"
#include "render/renderers.h"

#include <array>

namespace {

struct StyleTag
{
    QLatin1StringView on, off;
    char ObjectFont::*flag;
    char TobRetLabel::*result;
};
constexpr std::array<StyleTag, 4> tags{{
    {QLatin1StringView("{/B}"), QLatin1StringView("{/b}"), &ObjectFont::Bold, &TobRetLabel::Bold},
    {QLatin1StringView("{/I}"), QLatin1StringView("{/i}"), &ObjectFont::Italic, &TobRetLabel::Italic},
    {QLatin1StringView("{/U}"), QLatin1StringView("{/u}"), &ObjectFont::Underline, &TobRetLabel::Underline},
    {QLatin1StringView("{/S}"), QLatin1StringView("{/s}"), &ObjectFont::StrikeOut, &TobRetLabel::StrikeOut},
}};

} // namespace

TobRetLabel ApplyInlineStyleTags(const TobLabel &label)
{
    TobRetLabel style{label.Bold, label.Italic, label.Underline, label.StrikeOut, label.Text};
    if (!label.Text.contains(QLatin1StringView("{/")))
        return style;
    for (const StyleTag &tag : tags) {
        const qsizetype on = label.Text.indexOf(tag.on), off = label.Text.indexOf(tag.off);
        if (on >= 0 || off >= 0)
            style.*tag.result = on > off ? 'S' : 'N';
    }
    style.Text = StripStyleTags(label.Text);
    return style;
}
