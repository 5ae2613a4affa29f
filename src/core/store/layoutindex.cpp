#include "store/layoutindex.h"

#include "formats/datafile.h"
#include "platform/text.h"

static QString letter(char flag)
{
    return flag ? QString(ansiCharacter(uchar(flag))) : QString();
}

QByteArray layoutIndex(const ProjectContent &project)
{
    QStringList lines;
    lines += QStringLiteral("PROJECT=%1,%2")
                 .arg(project.project.description.trimmed(), upper(letter(project.project.typeProject)));
    for (const PageContent &content : project.pages) {
        const PageRecord &page = content.page;
        const QString name = upper(page.description).trimmed();
        lines += QStringLiteral("PAGE=") + QStringList{name,
                                                       letter(page.onlyFirst),
                                                       QString::number(page.labelLines),
                                                       QString::number(page.labelColumns),
                                                       QString::number(page.copies),
                                                       QString::number(page.code),
                                                       QString::number(page.order)}
                                               .join(u',');
        for (const FieldRecord &field : content.fields)
            lines += QStringLiteral("FIELD=") + QStringList{name,
                                                            upper(field.description).trimmed(),
                                                            upper(field.type).trimmed(),
                                                            QString::number(field.size),
                                                            QString::number(field.lines),
                                                            QString::number(field.decimals),
                                                            field.keyCode}
                                                    .join(u',');
    }
    return toAnsi(lines.join(QStringLiteral("\r\n")) + QStringLiteral("\r\n"));
}

QByteArray sampleDataFile(const ProjectContent &project)
{
    const bool formatted = project.project.typeProject == 'F';
    QByteArray lines;
    for (const PageContent &content : project.pages) {
        const PageRecord &page = content.page;
        // Without markers only counting tells the pages apart, and the first document has those that are printed once.
        if (page.onlyFirst == 'S' && formatted)
            continue;
        if (formatted)
            DataFile::appendBeginPage(lines, toAnsi(page.description));
        const bool records = formatted && page.cells() >= 2;
        for (int record = 1; record <= page.cells(); ++record) {
            if (records)
                DataFile::appendBeginRecord(lines, record);
            const qsizetype start = lines.size();
            for (const FieldRecord &field : content.fields) {
                const bool given = field.required == 'S';
                if (DataFile::valueForm(field.type) == DataFile::ValueForm::Lines)
                    DataFile::appendLines(lines, given ? toAnsi(field.valueText) : QByteArray(), field.lines);
                else if (sameText(field.type, u"Image"))
                    DataFile::appendText(lines, given ? toAnsi(field.imageItemName) : QByteArray());
                else
                    DataFile::appendText(lines, given ? toAnsi(field.value) : QByteArray());
            }
            if (formatted)
                DataFile::keepAsValues(lines, start);
            if (records)
                DataFile::appendEndRecord(lines);
        }
        if (formatted)
            DataFile::appendEndPage(lines);
    }
    return lines;
}
