#include "controls/lengthbox.h"

#include "platform/rounding.h"

#include <QLocale>

#include <cmath>

LengthBox::LengthBox(QWidget *owner) : QDoubleSpinBox(owner)
{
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

static QString plain(const QString &text)
{
    return QString(text).replace(u',', u'.').trimmed();
}

QValidator::State LengthBox::validate(QString &text, int &) const
{
    const QString number = plain(text);
    if (number.isEmpty() || number == u"-" || number == u"." || number == u"-.")
        return QValidator::Intermediate;
    bool valid = false;
    const double typed = QLocale::c().toDouble(number, &valid);
    if (!valid || number.contains(u'e', Qt::CaseInsensitive) || !std::isfinite(typed))
        return QValidator::Invalid;
    if (decimals() == 0 && number.contains(u'.'))
        return QValidator::Invalid;
    return typed >= minimum() && typed <= maximum() ? QValidator::Acceptable : QValidator::Intermediate;
}

void LengthBox::fixup(QString &text) const
{
    bool valid = false;
    if (const double typed = QLocale::c().toDouble(plain(text), &valid); valid)
        text = textFromValue(qBound(minimum(), typed, maximum()));
}

double LengthBox::valueFromText(const QString &text) const
{
    return QLocale::c().toDouble(plain(text));
}

QString LengthBox::textFromValue(double value) const
{
    return QString::number(value, 'f', decimals());
}

QAbstractSpinBox::StepEnabled LengthBox::stepEnabled() const
{
    return decimals() == 0 ? QDoubleSpinBox::stepEnabled() : StepEnabled(StepNone);
}
