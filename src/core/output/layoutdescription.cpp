#include "layoutdescription.h"

#include "platform/text.h"

namespace {

QString name(const QString &text)
{
    return upper(text).trimmed();
}

} // namespace

QString layoutDescription(const ProjectContent &project)
{
    QString text = QStringLiteral("TIPO_PROJETO=%1\r\n").arg(QLatin1Char(project.project.typeProject));
    for (const PageContent &content : project.pages) {
        const PageRecord &page = content.page;
        text += QStringLiteral("PAGE=%1,%2,%3,%4\r\n")
                    .arg(name(page.description), QString(QLatin1Char(page.onlyFirst)))
                    .arg(page.labelLines)
                    .arg(page.labelColumns);
        for (const FieldRecord &field : content.fields) {
            text += QStringLiteral("FIELD=%1,%2,%3,%4,%5,%6\r\n")
                        .arg(name(page.description), name(field.description), name(field.type))
                        .arg(field.size)
                        .arg(field.lines)
                        .arg(field.decimals);
            QStringList values{field.value};
            if (sameText(field.type, u"Memo") || sameText(field.type, u"Graphic"))
                values = linesOf(field.valueText);
            else if (sameText(field.type, u"Image"))
                values = {QStringLiteral("ITEM1")};
            if (values.isEmpty())
                values += QString();
            for (const QString &value : values)
                text += QLatin1String("VALUE=") + value + QLatin1String("\r\n");
        }
    }
    return text;
}
