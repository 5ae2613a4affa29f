#include "toolkittexts.h"

#include <QHash>

static const QHash<QByteArray, QString> &texts()
{
    static const QHash<QByteArray, QString> all = {
        {"Drive", "Unidade"},     {"File", "Arquivo"},    {"%1 File", "Arquivo %1"}, {"Folder", "Pasta"},
        {"File Folder", "Pasta"}, {"Shortcut", "Atalho"}, {"Alias", "Atalho"},       {"Unknown", "Desconhecido"},
    };
    return all;
}

QString ToolkitTexts::translate(const char *, const char *text, const char *, int) const
{
    return texts().value(QByteArray(text));
}
