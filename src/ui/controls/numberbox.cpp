#include "numberbox.h"

bool NumberBox::parse(const QString &text, int &number) const
{
    bool whole = false;
    number = QStringView(text).chopped(text.endsWith(suffix()) ? suffix().size() : 0).trimmed().toInt(&whole);
    return whole;
}

QValidator::State NumberBox::validate(QString &text, int &) const
{
    int number = 0;
    if (parse(text, number))
        return number >= minimum() && number <= maximum() ? QValidator::Acceptable : QValidator::Intermediate;
    const QString bare = text.chopped(text.endsWith(suffix()) ? suffix().size() : 0).trimmed();
    return bare.isEmpty() || bare == u"-" ? QValidator::Intermediate : QValidator::Invalid;
}

void NumberBox::fixup(QString &text) const
{
    if (int number = 0; parse(text, number))
        text = textFromValue(qBound(minimum(), number, maximum())) + suffix();
}
