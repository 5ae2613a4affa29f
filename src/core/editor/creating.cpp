#include "creating.h"

#include "editor/grid.h"
#include "render/renderers.h"
#include "store/referencetables.h"

ObjectRecord objectPreferences(ObjectKind kind)
{
    ObjectRecord preferences;
    preferences.vAlignment = 11;
    if (const auto table = referenceTable(QStringLiteral("PrefObjects"))) {
        Dataset rows(*table);
        if (rows.locate(QStringLiteral("OBJECTTYPE"), {preferencesRow(kind)}))
            preferences = objectFrom(rows.row());
    }
    preferences.vAlignment -= 10;
    if (preferences.fontCharset == 77)
        preferences.fontCharset = 0;
    return preferences;
}

ObjectRecord newObject(ObjectKind kind, QPoint at)
{
    const Dataset nothing;
    ObjectRecord object = objectFrom(nothing.row());
    object.type = kind;
    object.editType = editTypeOf(kind);
    object.left = at.x();
    object.top = at.y();
    object.visible = 'S';
    return object;
}

void takeText(ObjectRecord &object, const ObjectRecord &preferences)
{
    object.alignment = preferences.alignment;
    object.vAlignment = preferences.vAlignment;
    object.fontName = preferences.fontName;
    object.fontCharset = preferences.fontCharset;
    object.fontColor = preferences.fontColor;
    object.fontSize = preferences.fontSize;
    object.fontBold = preferences.fontBold;
    object.fontItalic = preferences.fontItalic;
    object.fontUnderline = preferences.fontUnderline;
    object.fontStrikeOut = preferences.fontStrikeOut;
    object.fontTransparent = preferences.fontTransparent;
    object.wordWrap = preferences.wordWrap;
    object.fontFillColor = preferences.fontFillColor;
    object.fontBorderColor = preferences.fontBorderColor;
    object.autoSize = preferences.autoSize;
    object.border = preferences.border;
    object.formatBorder = preferences.formatBorder;
}

void takeBox(ObjectRecord &object, const ObjectRecord &preferences)
{
    object.boxRoundLU = preferences.boxRoundLU;
    object.boxRoundRU = preferences.boxRoundRU;
    object.boxRoundRD = preferences.boxRoundRD;
    object.boxRoundLD = preferences.boxRoundLD;
    object.brushColor = preferences.brushColor;
    object.brushStyle = preferences.brushStyle;
    object.lines = preferences.lines;
    object.boxColumns = preferences.boxColumns;
    object.boxLines = preferences.boxLines;
}

QSize plainTextSize(const PageEditor &editor, const ObjectRecord &font, const QString &text)
{
    RenderState state;
    state.MeasureDpi = editor.projectRecord().resolution;
    return MeasureText(
        state, {.FontName = font.fontName, .FontSize = font.fontSize, .Bold = font.fontBold, .Italic = font.fontItalic},
        text);
}

QSize measuredText(const PageEditor &editor, const ObjectRecord &preferences, const QString &text)
{
    if (preferences.border != 'S')
        return plainTextSize(editor, preferences, text);
    if (preferences.formatBorder == 0)
        return plainTextSize(editor, preferences, u'M' + text); // half a letter stays free at both ends
    // Each letter has a cell of its own.
    ObjectRecord cells = preferences;
    cells.fontName = QStringLiteral("Courier New");
    return plainTextSize(editor, cells, text + text);
}

QString withLineEnds(const QStringList &lines)
{
    QString text;
    for (const QString &line : lines)
        text += line + QStringLiteral("\r\n");
    return text;
}

Result<int> insertSelected(PageEditor &editor, const ObjectRecord &object,
                           const std::function<void(ObjectRecord &)> &named)
{
    const auto code = editor.insert(object, [&](ObjectRecord &created) {
        if (named)
            named(created);
        if (editor.projectRecord().gridMode == 0)
            SnapToGrid(editor, created);
    });
    if (code)
        editor.select({*code});
    return code;
}
