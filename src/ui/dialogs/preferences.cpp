#include "dialogs/preferences.h"

#include "dialogs/styles.h"
#include "store/columns.h"
#include "store/objectkinds.h"
#include "store/referencetables.h"

#include <QTabWidget>

namespace {

constexpr Column OBJECTTYPE{"OBJECTTYPE"};

enum Part { Across = 1, Down = 2, Charset = 4, Font = 8, Text = 16, Box = 32, Line = 64, Bubbles = 128, ToolBar = 256 };
constexpr int TextParts = Across | Down | Charset | Font | Text;

const struct
{
    Column color, style, height;
} lineColumns[] = {{OBJECTS::LINECOLOR1, OBJECTS::LINESTYLE1, OBJECTS::LINEHEIGHT1},
                   {OBJECTS::LINECOLOR2, OBJECTS::LINESTYLE2, OBJECTS::LINEHEIGHT2},
                   {OBJECTS::LINECOLOR3, OBJECTS::LINESTYLE3, OBJECTS::LINEHEIGHT3},
                   {OBJECTS::LINECOLOR4, OBJECTS::LINESTYLE4, OBJECTS::LINEHEIGHT4},
                   {OBJECTS::LINECOLOR5, OBJECTS::LINESTYLE5, OBJECTS::LINEHEIGHT5}};

QString letter(char flag)
{
    return QString(QLatin1Char(flag));
}

QString letter(bool flag)
{
    return letter(flag ? 'S' : 'N');
}

void setLine(Dataset &row, size_t line, const LineRecord &style)
{
    row.set(lineColumns[line].color, style.color);
    row.set(lineColumns[line].style, style.style);
    row.set(lineColumns[line].height, style.height);
}

void putFont(Dataset &row, const Typeface &font)
{
    row.set(OBJECTS::FONTNAME, font.name);
    row.set(OBJECTS::FONTCOLOR, font.color);
    row.set(OBJECTS::FONTSIZE, font.size);
    row.set(OBJECTS::FONTBOLD, letter(font.bold));
    row.set(OBJECTS::FONTITALIC, letter(font.italic));
    row.set(OBJECTS::FONTUNDERLINE, letter(font.underline));
    row.set(OBJECTS::FONTSTRIKEOUT, letter(font.strikeOut));
}

Typeface fontIn(const Dataset &row)
{
    return {.color = row.integer(OBJECTS::FONTCOLOR),
            .name = row.text(OBJECTS::FONTNAME),
            .size = row.integer(OBJECTS::FONTSIZE),
            .bold = row.logical(OBJECTS::FONTBOLD),
            .italic = row.logical(OBJECTS::FONTITALIC),
            .underline = row.logical(OBJECTS::FONTUNDERLINE),
            .strikeOut = row.logical(OBJECTS::FONTSTRIKEOUT)};
}

void setText(Dataset &row, const TextObjectStyle &style, bool title)
{
    row.set(OBJECTS::FONTTRANSPARENT, letter(style.transparent));
    row.set(OBJECTS::BORDER, letter(style.border));
    if (!title) // there it is the size of the corners
        row.set(OBJECTS::WORDWRAP, letter(style.wordWrap));
    row.set(OBJECTS::FONTFILLCOLOR, style.fillColor);
    row.set(OBJECTS::FONTBORDERCOLOR, style.borderColor);
    row.set(OBJECTS::FORMATBORDER, style.formatBorder);
    row.set(OBJECTS::AUTOSIZE, letter(style.autoSize));
}

void setBox(Dataset &row, const BoxStyle &style)
{
    row.set(OBJECTS::WORDWRAP, letter(style.cornerSize));
    row.set(OBJECTS::BOXROUNDLU, letter(style.roundLU));
    row.set(OBJECTS::BOXROUNDRU, letter(style.roundRU));
    row.set(OBJECTS::BOXROUNDRD, letter(style.roundRD));
    row.set(OBJECTS::BOXROUNDLD, letter(style.roundLD));
    row.set(OBJECTS::BRUSHCOLOR, style.brushColor);
    row.set(OBJECTS::BRUSHSTYLE, style.brushStyle);
    for (size_t i = 0; i < style.lines.size(); ++i)
        setLine(row, i, style.lines[i]);
    row.set(OBJECTS::BOXCOLUNMS, style.columns);
    row.set(OBJECTS::BOXLINES, style.rows);
}

} // namespace

struct PreferenceTab
{
    const char *caption;
    ObjectKind kind; // None: the toolbar
    int parts;
    const char *help;

    int row() const { return kind == ObjectKind::None ? ToolBarPreferences : preferencesRow(kind); }
};

static constexpr PreferenceTab tabs[] = {
    {"Label", ObjectKind::Label, TextParts, "hkppreferenciaslabel"},
    {"Box", ObjectKind::Box, Across | Charset | Font | Text | Box, "hkppreferenciaslabel"},
    {"Line", ObjectKind::Line, Line, "hkppreferenciaslabel"},
    {"Edit", ObjectKind::Edit, TextParts, "hkppreferenciaslabel"},
    {"CheckBox", ObjectKind::CheckBox, Charset | Font, "hkppreferenciaslabel"},
    {"GroupBox", ObjectKind::GroupBox, Across | Charset | Font | Text | Box, "hkppreferenciaslabel"},
    {"Memo", ObjectKind::Memo, TextParts, "hkppreferenciaslabel"},
    {"TextExpression", ObjectKind::Expression, TextParts, "hkppreferenciaslabel"},
    {"IIF", ObjectKind::Iif, TextParts, "hkppreferenciaslabel"},
    {"ViaText", ObjectKind::ViaText, TextParts, "hkppreferenciaslabel"},
    {"TextBank", ObjectKind::TextBank, TextParts, ""},
    {"BolhaCode", ObjectKind::BarCode, Bubbles, ""},
    {"Toolbar", ObjectKind::None, ToolBar, "hkpPreferenciasToolBar"}};

TFrmPrefObjects::TFrmPrefObjects(QWidget *owner) : Form("Preferências", owner)
{
    pendingMessage("Alterações pendentes");
    open();
    for (const PreferenceTab &tab : tabs)
        addTab(tab);
    findChild<QTabWidget *>()->setUsesScrollButtons(false); // all kinds at a glance
}

void TFrmPrefObjects::open()
{
    attempt([this]() -> Result<> {
        const struct
        {
            Dataset &rows;
            const char *table;
        } sources[] = {
            {preferences, "PrefObjects"}, {across, "Alignment"}, {down, "Alignment"}, {charsets, "FontCharSet"}};
        for (const auto &[rows, name] : sources) {
            auto table = referenceTable(QLatin1String(name));
            if (!table)
                return table.error();
            rows.setTable(*table);
        }
        for (Dataset *alignments : {&across, &down}) {
            const bool vertical = alignments == &down;
            if (auto done = alignments->setFilter(
                    [vertical](const Row &row) { return (row.integer(ALIGNMENTS::ALIGNMENT) > 10) == vertical; });
                !done)
                return done;
        }
        for (const PreferenceTab &tab : tabs) {
            if (preferences.locate("OBJECTTYPE", {tab.row()}))
                continue;
            const ObjectRecord standard;
            if (!preferences.append())
                return Error::givenUp();
            preferences.set(OBJECTTYPE, tab.row());
            preferences.set(OBJECTS::ALIGNMENT, tab.kind == ObjectKind::None ? 0 : standard.alignment);
            preferences.set(OBJECTS::VALIGNMENT, standard.vAlignment + 10);
            preferences.set(OBJECTS::FONTCHARSET, standard.fontCharset);
            putFont(preferences, Typeface());
            setBox(preferences, boxStyleOf(standard));
            setText(preferences, textStyleOf(standard), tab.parts & Box);
            if (auto posted = preferences.post(); !posted) {
                preferences.cancel();
                return posted;
            }
        }
        return {};
    });
}

void TFrmPrefObjects::addTab(const PreferenceTab &tab)
{
    const auto named = [&](const char *name) { return QLatin1String(name) + QString::number(tab.row()); };
    beginTab(named("tab"), QLatin1String(tab.caption));
    if (tab.parts & Across)
        lookup(named("ALIGNMENT"), "Alinhamento Horizontal do Texto:", across, ALIGNMENTS::ALIGNMENT,
               ALIGNMENTS::DESCRIPTION, {preferences, OBJECTS::ALIGNMENT});
    if (tab.parts & Down)
        lookup(named("VALIGNMENT"), "Alinhamento Vertical do Texto:", down, ALIGNMENTS::ALIGNMENT,
               ALIGNMENTS::DESCRIPTION, {preferences, OBJECTS::VALIGNMENT});
    if (tab.parts & Charset)
        lookup(named("FONTCHARSET"), "Conjunto de Caracteres:", charsets, FONTCHARSETS::FONTCHARSET,
               FONTCHARSETS::DESCRIPTION, {preferences, OBJECTS::FONTCHARSET});
    if (tab.parts & ToolBar)
        yesNo(named("toolbar"), "Mostra ToolBar de Edição",
              {[this] { return preferences.integer(OBJECTS::ALIGNMENT) != 0; },
               [this](bool shown) { preferences.set(OBJECTS::ALIGNMENT, shown ? 1 : 0); }});
    beginLine();
    if (tab.parts & Font)
        typeface(named("btnfont"), "Font Style",
                 {[this] { return fontIn(preferences); },
                  [this](const Typeface &font) {
                      putFont(preferences, font);
                      attempt([this] { return preferences.post(); });
                  }});
    if (tab.parts & Text)
        button(named("btntext"), "Text Style", [this, kind = tab.kind] { return textStyle(kind); });
    if (tab.parts & Box)
        button(named("btnbox"), "Box Style", [this] { return boxStyle(); });
    if (tab.parts & Line)
        button(named("btnline"), "Line Style", [this] { return lineStyleOf(); });
    if (tab.parts & Bubbles)
        button(named("btncontorno"), "Contorno Style", [this] { return bubbleStyle(); });
    endLine();
    confirmRow(named("btnconfirma"), "Con&firma", preferences);
    cancelRow(named("btncancela"), "&Cancela", preferences);
    finish(named("btnretorna"), "&Retorna");
    if (*tab.help)
        help(named("btnajuda"), "&Ajuda");
    endTab();
}

// The row is always that of the tab in front.
void TFrmPrefObjects::refresh()
{
    const PreferenceTab &tab = tabs[findChild<QTabWidget *>()->currentIndex()];
    helpTopic(QLatin1String(tab.help));
    if (!isPending() && preferences.integer(OBJECTTYPE) != tab.row())
        (void)preferences.locate("OBJECTTYPE", {tab.row()});
}

Result<> TFrmPrefObjects::textStyle(ObjectKind kind)
{
    ObjectRecord object = objectFrom(preferences.row());
    object.type = kind;
    TextObjectStyle style = textStyleOf(object);
    style.spacing.reset(); // belongs to each object
    const TextClass mode = textClassOf(object);
    if (Tfrmtextstyle dialog(style, mode, this); dialog.exec() != Accepted)
        return Error::givenUp();
    setText(preferences, style, mode == TextClass::BoxTitle);
    return preferences.post();
}

Result<> TFrmPrefObjects::boxStyle()
{
    BoxStyle style = boxStyleOf(objectFrom(preferences.row()));
    if (TFrmBoxStyle dialog(style, this); dialog.exec() != Accepted)
        return Error::givenUp();
    setBox(preferences, style);
    return preferences.post();
}

Result<> TFrmPrefObjects::lineStyleOf()
{
    LineRecord style = objectFrom(preferences.row()).lines[0];
    if (TFrmCorLine dialog(style, this); dialog.exec() != Accepted)
        return Error::givenUp();
    setLine(preferences, 0, style);
    return preferences.post();
}

Result<> TFrmPrefObjects::bubbleStyle()
{
    const int size = preferences.integer(OBJECTS::BRUSHCOLOR);
    BubbleStyle style{.outline = preferences.integer(OBJECTS::LINESTYLE1) == 1,
                      .color = preferences.integer(OBJECTS::LINECOLOR1),
                      .size = size == 1 || size == 2 ? size : 0};
    if (TFrmContornoStyle dialog(style, this); dialog.exec() != Accepted)
        return Error::givenUp();
    preferences.set(OBJECTS::LINECOLOR1, style.color);
    preferences.set(OBJECTS::LINESTYLE1, style.outline ? 1 : 0);
    preferences.set(OBJECTS::BRUSHCOLOR, style.size);
    return preferences.post();
}
