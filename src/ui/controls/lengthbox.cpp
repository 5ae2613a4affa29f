#include "controls/lengthbox.h"

#include "controls/linebox.h"
#include "controls/textrule.h"
#include "platform/rounding.h"

#include <cmath>

LengthBox::LengthBox(QWidget *owner) : QDoubleSpinBox(owner)
{
    setLineEdit(valueLine());
    setKeyboardTracking(false);
    setDecimals(0);
    connect(this, &QDoubleSpinBox::valueChanged, this, &LengthBox::take);
}

void LengthBox::setPixels(int pixels)
{
    length = pixels;
    showLength();
}

void LengthBox::setLimits(int lowest, int highest)
{
    if (lowest == least && highest == most)
        return;
    least = lowest;
    most = highest;
    showLength();
}

void LengthBox::setUnit(int unit)
{
    perUnit = unit == MeasureUnit::Pixels ? 1 : unit == MeasureUnit::Inches ? 96 : 37.7952;
    setDecimals(unit == MeasureUnit::Pixels ? 0 : 3);
    setButtonSymbols(unit == MeasureUnit::Pixels ? UpDownArrows : NoButtons);
    showLength();
    emit unitChanged(unit == MeasureUnit::Pixels   ? QStringLiteral("Pixels")
                     : unit == MeasureUnit::Inches ? QStringLiteral("Polegadas")
                                                   : QStringLiteral("Centímetros"));
}

void LengthBox::showLength()
{
    showing = true;
    // A stored length may lie outside the limits: it is shown as it is until somebody changes it.
    setRange(qMin(least, length) / perUnit, qMax(most, length) / perUnit);
    setValue(length / perUnit);
    showing = false;
}

void LengthBox::take(double typed)
{
    if (showing)
        return;
    const double pixels = typed * perUnit;
    // The number shown was rounded: what rounds up to the stored length is no change.
    const int before = length;
    if (std::ceil(pixels) != length)
        length = int(roundHalfEven(qBound(double(least), pixels, double(most))));
    showLength();
    if (length != before)
        emit pixelsChanged(length);
}

std::optional<double> LengthBox::typedLength(const QString &text) const
{
    const auto number = typedNumber(text, decimals());
    const bool isRight = number && (decimals() > 0 || !number->contains(u'.'));
    return isRight ? std::optional(number->toDouble()) : std::nullopt;
}

QValidator::State LengthBox::validate(QString &text, int &) const
{
    if (const auto typed = typedLength(text))
        return *typed >= minimum() && *typed <= maximum() ? QValidator::Acceptable : QValidator::Intermediate;
    return NumberRule::mayBegin(text.trimmed()) ? QValidator::Intermediate : QValidator::Invalid;
}

void LengthBox::fixup(QString &text) const
{
    if (const auto typed = typedLength(text))
        text = textFromValue(qBound(minimum(), *typed, maximum()));
    else
        refuse(text.trimmed(), decimals());
}

double LengthBox::valueFromText(const QString &text) const
{
    return typedLength(text).value_or(value());
}

QString LengthBox::textFromValue(double value) const
{
    return QString::number(value, 'f', decimals());
}

QAbstractSpinBox::StepEnabled LengthBox::stepEnabled() const
{
    return decimals() == 0 ? QDoubleSpinBox::stepEnabled() : StepEnabled(StepNone);
}
