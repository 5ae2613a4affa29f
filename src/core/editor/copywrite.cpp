#include "editor/copytext.h"

#include "copykeys.h"
#include "platform/text.h"

namespace {

QStringList digitLines(const QByteArray &bytes)
{
    QStringList lines;
    for (qsizetype i = 0; i < bytes.size(); i += CopyBytesInLine)
        lines += QString::fromLatin1(bytes.mid(i, CopyBytesInLine).toHex().toUpper());
    return lines;
}

QString valueOf(const CopyKey &key, const CopyKey::Member &member)
{
    const QString indent = QStringLiteral("    "), end = QStringLiteral("\r\n");
    const auto block = [&](const QStringList &lines) {
        return u'(' + lines.join(end + indent) + end + QLatin1String(CopyBlockEnd);
    };
    struct Value
    {
        const CopyKey &key;
        const decltype(block) &asBlock;
        QString operator()(const int *value) const { return QString::number(*value); }
        QString operator()(const char *value) const
        {
            const QChar letter = *value ? ansiCharacter(uchar(*value)) : QChar(u' ');
            if (qstrcmp(key.name, "VISIBLE") == 0 && !QStringView(u"NPT").contains(letter))
                return QStringLiteral("S");
            return *value ? QString(letter) : QString();
        }
        QString operator()(const QString *value) const
        {
            return key.form == CopyKey::TextBlock ? asBlock(linesOf(*value)) : *value;
        }
        QString operator()(const QByteArray *value) const { return asBlock(digitLines(*value)); }
    };
    return std::visit(Value{key, block}, member);
}

} // namespace

QString objectText(const PageEditor &editor, const QList<int> &codes)
{
    const PageRecord &page = editor.page();
    QStringList head{editor.projectRecord().description};
    for (const int number : {editor.projectRecord().resolution, page.x.width, page.x.height, page.x.leftMargin,
                             page.x.rightMargin, page.x.topMargin, page.x.bottomMargin, page.rotation, page.labelLines})
        head += QString::number(number);
    QString text = QLatin1String(CopyHead) + u' ' + head.join(u'|') + QStringLiteral("\r\n");
    for (const int code : codes) {
        const ObjectRecord *found = editor.object(code);
        if (!found)
            continue;
        ObjectRecord object = *found;
        text += QLatin1String(CopyObject) + copyKindName(object.type) + QStringLiteral("\r\n");
        for (const CopyKey &key : copyKeys())
            if (key.isFor(object.type))
                text += QStringLiteral("    %1: ").arg(QLatin1String(key.name)) + valueOf(key, key.member(object)) +
                        QStringLiteral("\r\n");
        text += QLatin1String(CopyObjectEnd) + QStringLiteral("\r\n");
    }
    return text + QLatin1String(CopyEnd) + QStringLiteral("\r\n");
}
