/*
 * Edits a date or time mask through choices instead of free text. The constructor splits the mask,
 * read() turns the halves into choices and separators, and confirming writes composed() back. The
 * caller's string is held by reference and must outlive the form.
 */
#include "scripted/readermasks.h"

// A mask of letters alone, such as "DDMMAAAA", gives an empty separator.
static QString firstOtherThan(const QString &letters, const QString &mask)
{
    for (const QChar c : mask) {
        if (!letters.contains(c))
            return c;
    }
    return {};
}

ReaderMaskForm::ReaderMaskForm(const QString &title, int parts, QString &mask, QWidget *owner)
    : Form(title, owner), parts(parts)
{
    // "MM" means month in one half and minute in the other, so a combined mask is cut at its first
    // H: "DD/MM/AAAA HH:MM" at 11.
    const qsizetype timeAt = parts == DatePart ? mask.size() : parts == TimePart ? 0 : qMax(0, mask.indexOf(u'H'));
    read(mask.left(timeAt).trimmed(), mask.mid(timeAt).trimmed());
    if (parts & DatePart) {
        radio("ordem", "Formato de Data", {"Dia Mês Ano", "Ano Mês Dia", "Mês Dia Ano"}, order);
        radio("ano", "Formato de Ano", {"4 Dígitos", "2 Dígitos"}, year);
    }
    if (parts & TimePart)
        radio("hora", "Formato de Hora", {"Hora Minuto Segundo", "Hora Minuto", "Hora"}, time);
    if (parts & DatePart)
        text("sepdata", parts == DatePart ? "&Separador" : "&Separador de Data", dateSeparator, 1);
    if (parts & TimePart)
        text("sephora", "Separador de &Hora", timeSeparator, 1);
    confirm("Button1", "Con&Firma", [this, &mask]() -> Result<> {
        mask = composed();
        return {};
    });
    cancel("Button2", "&Cancela");
}

void ReaderMaskForm::read(const QString &datePart, const QString &timePart)
{
    dateSeparator = firstOtherThan("ADM", datePart);
    year = datePart.contains("AAAA") ? 0 : 1;
    const qsizetype d = datePart.indexOf("DD"), m = datePart.indexOf("MM"), a = datePart.indexOf("AA");
    // "AAAA/MM/DD" has d = 8, m = 5 and a = 0, which gives order 1, the second row of groups in
    // composed().
    order = d < m && d < a ? 0 : a < d && a < m ? 1 : 2;
    timeSeparator = firstOtherThan("HMS", timePart);
    time = timePart.contains("SS") ? 0 : timePart.contains("MM") ? 1 : 2;
}

QString ReaderMaskForm::composed() const
{
    QStringList halves;
    if (parts & DatePart) {
        const QString years = year == 0 ? "AAAA" : "AA";
        const QStringList groups[] = {{"DD", "MM", years}, {years, "MM", "DD"}, {"MM", "DD", years}};
        halves += groups[order].join(dateSeparator);
    }
    // Choices 0, 1 and 2 keep three, two and one groups.
    if (parts & TimePart)
        halves += QStringList{"HH", "MM", "SS"}.first(3 - time).join(timeSeparator);
    return halves.join(u' ');
}
