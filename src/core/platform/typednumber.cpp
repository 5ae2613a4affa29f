#include "platform/typednumber.h"

#include <QRegularExpression>

QString typedNumber(QString typed, int decimals)
{
    static const QRegularExpression grouped(QStringLiteral("^-?[1-9]\\d{0,2}(\\.\\d{3})+(,\\d*)?$"));
    if ((decimals < 3 || typed.contains(u',')) && grouped.match(typed).hasMatch())
        typed.remove(u'.');
    return typed.replace(u',', u'.');
}
