#include "editor/referencecheck.h"

#include "platform/dataset.h"
#include "store/columns.h"
#include "store/objectkinds.h"
#include "store/referencetables.h"

namespace {

struct Preference
{
    ObjectKind kind;
    const char *font;
    int size;
    char transparent, autoSize;
};
constexpr Preference preferences[] = {
    {ObjectKind::Iif, "Arial", 10, 'S', 'S'},
    {ObjectKind::Graphic, "Courier New", 9, 'N', 'N'},
    {ObjectKind::TextBank, "Arial", 10, 'S', 'N'},
};

Result<> addPreference(Dataset &table, const Preference &preference)
{
    if (!table.append())
        return Error::givenUp();
    const QString no = QStringLiteral("N");
    table.set(OBJECTS::TYPE, preferencesRow(preference.kind));
    table.set(OBJECTS::ALIGNMENT, 1);
    table.set(OBJECTS::VALIGNMENT, 11);
    table.set(OBJECTS::FONTNAME, QString::fromLatin1(preference.font));
    table.set(OBJECTS::FONTCHARSET, 0);
    table.set(OBJECTS::FONTCOLOR, 0);
    table.set(OBJECTS::FONTSIZE, preference.size);
    for (const Column column : {OBJECTS::FONTBOLD, OBJECTS::FONTITALIC, OBJECTS::FONTUNDERLINE, OBJECTS::FONTSTRIKEOUT,
                                OBJECTS::WORDWRAP, OBJECTS::BORDER})
        table.set(column, no);
    table.set(OBJECTS::FONTTRANSPARENT, QString(QLatin1Char(preference.transparent)));
    table.set(OBJECTS::AUTOSIZE, QString(QLatin1Char(preference.autoSize)));
    table.set(OBJECTS::FONTFILLCOLOR, 0xFFFFFF);
    table.set(OBJECTS::FONTBORDERCOLOR, 0);
    table.set(OBJECTS::FORMATBORDER, 0);
    return table.post();
}

} // namespace

Result<> OpenReferenceTables()
{
    (void)PackTable(QStringLiteral("Internal")); // only makes it smaller
    for (const char *name : {"PDrivers", "Pboolean", "PVisible", "BinSource", "Alignment", "FontCharSet", "PageTypes",
                             "PrefEditMask", "PrefObjects"})
        if (const auto table = referenceTable(QLatin1String(name)); !table)
            return table.error();
    Dataset table(*referenceTable(QStringLiteral("PrefObjects")));
    for (const Preference &preference : preferences)
        if (!table.locate(QStringLiteral("OBJECTTYPE"), {preferencesRow(preference.kind)}))
            if (auto added = addPreference(table, preference); !added)
                return added;
    return {};
}
