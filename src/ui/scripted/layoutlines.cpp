/*
 * Reads the layout index, whose lines have the form KEY=token,token, and so on, into pages with
 * their record counts and into display texts for the fields of a page. Both functions pass each
 * line through LayoutLine and go by its key, PAGE or FIELD, before they touch the tokens.
 */
#include "layoutlines.h"

namespace {

struct LayoutLine
{
    QString key;
    QStringList tokens; // counted from 0; missing ones are empty

    // "FIELD=P1,NOME,STRING,40," splits into five tokens, loses the empty last one and is padded
    // to six, so indexes 0 to 5 can be read unchecked. A line without "=" keeps no tokens, hence
    // the key must be tested first.
    explicit LayoutLine(const QString &line)
    {
        const qsizetype equals = line.indexOf(u'=');
        if (equals < 0)
            return;
        key = line.left(equals);
        tokens = line.mid(equals + 1).split(u',');
        tokens.removeLast(); // a comma ends each
        while (tokens.size() < 6)
            tokens += QString();
    }
};

// The ".." in the texts of MEMO and GRAPHIC is what ScriptEditor::insertField() looks for to add
// an index.
QString typeText(const QStringList &tokens)
{
    const QString &type = tokens[2], &size = tokens[3], &lines = tokens[4], &decimals = tokens[5];
    if (type == u"FLOAT")
        return "Float(" + size + "," + decimals + ")";
    const struct
    {
        QStringView type;
        QString shown;
    } others[] = {{u"STRING", "String(" + size + ")"},
                  {u"NUMERIC", "Numeric(" + size + ")"},
                  {u"DATE", "Date"},
                  {u"TIME", "Time"},
                  {u"DATETIME", "DateTime"},
                  {u"CHECKBOX", "CheckBox(1)"},
                  {u"GROUPBOX", "GroupBox(255)"},
                  {u"IMAGE", "Image(10)"},
                  {u"FILEIMAGE", "FileImage(255)"},
                  {u"MEMO", "Memo[1.." + lines + "]"},
                  {u"BARCODE", "Barcode(" + size + ")"},
                  {u"GRAPHIC", "Graphic[1.." + lines + "]"}};
    for (const auto &other : others) {
        if (type == other.type)
            return other.shown;
    }
    return {};
}

} // namespace

QList<PageRecords> pagesIn(const QStringList &LayoutLines)
{
    constexpr qint64 MostRecords = 10000; // on one sheet
    QList<PageRecords> pages;
    for (const QString &text : LayoutLines) {
        const LayoutLine line(text);
        if (line.key != u"PAGE")
            continue;
        bool areLines = false, areColumns = false;
        const qint64 lines = line.tokens[2].toInt(&areLines), columns = line.tokens[3].toInt(&areColumns);
        // 3 lines by 2 columns make 6 records; if either is no number, the page has 1. The product
        // is formed in 64 bits, so it cannot overflow before it is limited.
        const qint64 records = areLines && areColumns ? lines * columns : 1;
        pages += {line.tokens[0], int(qBound<qint64>(0, records, MostRecords))};
    }
    return pages;
}

QStringList fieldsOf(const QString &page, const QStringList &LayoutLines)
{
    QStringList fields;
    for (const QString &text : LayoutLines) {
        const LayoutLine line(text);
        if (line.key == u"FIELD" && line.tokens[0] == page)
            fields += line.tokens[1].leftJustified(10) + " " + typeText(line.tokens);
    }
    return fields;
}
