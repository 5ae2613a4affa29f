#pragma once

#include "controls/refusednumber.h"

#include <QDoubleSpinBox>

#include <optional>

// The units in which a project shows lengths (its ESCALA).
namespace MeasureUnit {
enum : int { Pixels = 1, Inches = 96, Centimetres = 377952 };
}

// Lengths are stored in whole pixels, 96 an inch, and shown in the project's unit.
// A length is taken when the box is left; one outside the limits goes to the nearest.
class LengthBox : public QDoubleSpinBox, public RefusedNumber
{
    Q_OBJECT
public:
    explicit LengthBox(QWidget *owner = nullptr);

    int pixels() const { return length; }
    void setPixels(int pixels);
    void setLimits(int least, int most); // in pixels
    void setUnit(int unit);              // whatever is no other unit shows centimetres

signals:
    void pixelsChanged(int pixels);
    void unitChanged(const QString &name);

protected:
    QValidator::State validate(QString &text, int &) const override;
    void fixup(QString &text) const override;
    double valueFromText(const QString &text) const override;
    QString textFromValue(double value) const override;
    StepEnabled stepEnabled() const override;

private:
    std::optional<double> typedLength(const QString &text) const;
    void showLength();
    void take(double typed);

    int length = 0, least = 0, most = 0;
    double perUnit = 1; // pixels
    bool showing = false;
};
