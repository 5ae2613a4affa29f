#pragma once

#include "controls/linebox.h"
#include "controls/refusednumber.h"

#include <QSpinBox>

// A number with arrows. Any number can be typed; one outside the limits goes to the nearest when the box is left.
class NumberBox : public QSpinBox, public RefusedNumber
{
public:
    explicit NumberBox(QWidget *owner) : QSpinBox(owner) { setLineEdit(valueLine()); }

protected:
    QValidator::State validate(QString &text, int &) const override;
    void fixup(QString &text) const override;
    int valueFromText(const QString &text) const override;

private:
    QString bare(const QString &text) const; // without the unit behind it
    bool parse(const QString &text, int &number) const;
};
