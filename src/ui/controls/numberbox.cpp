#include "numberbox.h"

#include "controls/textrule.h"

#include <limits>

QString NumberBox::bare(const QString &text) const
{
    return text.chopped(text.endsWith(suffix()) ? suffix().size() : 0).trimmed();
}

bool NumberBox::parse(const QString &text, int &number) const
{
    const auto typed = typedValue(bare(text), 0);
    if (typed)
        number = int(qBound(double(std::numeric_limits<int>::min()), *typed, double(std::numeric_limits<int>::max())));
    return bool(typed);
}

QValidator::State NumberBox::validate(QString &text, int &) const
{
    int number = 0;
    if (parse(text, number))
        return number >= minimum() && number <= maximum() ? QValidator::Acceptable : QValidator::Intermediate;
    return NumberRule::mayBegin(bare(text)) ? QValidator::Intermediate : QValidator::Invalid;
}

void NumberBox::fixup(QString &text) const
{
    if (int number = 0; parse(text, number))
        text = textFromValue(qBound(minimum(), number, maximum())) + suffix();
    else if (text != specialValueText())
        refuse(bare(text), 0);
}

int NumberBox::valueFromText(const QString &text) const
{
    int number = value();
    (void)parse(text, number);
    return number;
}
