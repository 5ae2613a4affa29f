#include "platform/log.h"

#include "platform/files.h"
#include "platform/numberformat.h"
#include "platform/paths.h"
#include "platform/text.h"

#include <QMutex>
#include <QRegularExpression>

namespace {

constexpr int Columns = 79, WidestIndent = 25;

QMutex guard;
QString lastHeader, lastMessage;

constexpr int MostTold = 50;
QStringList told;
qint64 toldCount = 0;

QString logFile()
{
    return inProgramFolder(QStringLiteral("lvrun.log"));
}

} // namespace

bool WriteErrorLog(const QString &fileName, const QString &message)
{
    const QString text = maskSecrets(message); // engines and libraries quote what they were given
    // A program is called as people start it.
    const QString name = fileName == programName() ? fileName.section(u'.', 0, 0) : fileName;
    const QString header = name + QLatin1String(": <") + logTime(QDateTime::currentDateTime()) + u'>';
    {
        const QMutexLocker lock(&guard);
        lastHeader = header;
        lastMessage = text.trimmed();
        if (++toldCount <= MostTold)
            told += name + QLatin1String(": ") + lastMessage;
    }
    const qsizetype folder = qMax(name.lastIndexOf(u'/'), name.lastIndexOf(u'\\')) + 1;
    const QString indent(qMin<qsizetype>(WidestIndent, name.size() - folder + 2), u' ');
    const qsizetype width = Columns - indent.size();
    QString entries, rest = text;
    rest.replace(u'\r', u' ').replace(u'\n', u' ');
    do {
        const qsizetype blank = rest.size() > width ? rest.lastIndexOf(u' ', width) : -1;
        const qsizetype end = blank > 0 ? blank : width;
        entries += header + QLatin1String("\r\n") + indent + rest.left(end) + QLatin1String("\r\n");
        rest = rest.mid(end).trimmed();
    } while (!rest.isEmpty());
    (void)appendLocked(logFile(), toAnsi(entries), true, 3000);
    return true;
}

QString LastErrorHeader()
{
    const QMutexLocker lock(&guard);
    return lastHeader;
}

QString LastErrorMessage()
{
    const QMutexLocker lock(&guard);
    return lastMessage;
}

QStringList toldErrors()
{
    const QMutexLocker lock(&guard);
    if (toldCount <= MostTold)
        return told;
    return told + QStringList(QStringLiteral("Mais %1 em %2").arg(toldCount - MostTold).arg(logFile()));
}

QString maskSecrets(const QString &text)
{
    // A password may hold blanks, and one for mails "|": what follows tells where it ends.
    static const std::pair<QRegularExpression, QString> secrets[] = {
        {QRegularExpression(QStringLiteral("(MAILTO:[^:]*:[^:|]*\\|)[^:]*?((?:\\|[^:|]*)?(?::|$))"),
                            QRegularExpression::CaseInsensitiveOption),
         QStringLiteral("\\1***\\2")},
        {QRegularExpression(QStringLiteral("(//|(?:FTP|MAILTO):/?)([^/\\s@:]*):(?!//)([^\\s@]*)@"),
                            QRegularExpression::CaseInsensitiveOption),
         QStringLiteral("\\1\\2:***@")},
        // The server follows. Without its port nobody can tell it from a path with "@", so all of that goes.
        {QRegularExpression(QStringLiteral("(FTP://[^:/]*:)(?:.*@(?=[^:/@]+:)|.*@)"),
                            QRegularExpression::CaseInsensitiveOption),
         QStringLiteral("\\1***@")},
        // A parameter of its own ends with its line, or where the next one begins.
        {QRegularExpression(QStringLiteral("((?:^|^-A|,)\\s*(?:password|senha|pwd)\\s*=)[^,;\\r\\n]+"),
                            QRegularExpression::CaseInsensitiveOption | QRegularExpression::MultilineOption),
         QStringLiteral("\\1***")},
        {QRegularExpression(
             QStringLiteral("((?:password|senha|pwd)\\s*=\\s*)(?!\\*\\*\\*)(?:'[^']*'|\"[^\"]*\"|[^;\\s]+)"),
             QRegularExpression::CaseInsensitiveOption),
         QStringLiteral("\\1***")}};
    QString masked = text;
    for (const auto &[secret, mask] : secrets)
        masked.replace(secret, mask);
    return masked;
}
