#pragma once

#include <QSpinBox>

// A number with arrows. Any number can be typed; one outside the limits goes to the nearest when the box is left.
class NumberBox : public QSpinBox
{
public:
    using QSpinBox::QSpinBox;

protected:
    QValidator::State validate(QString &text, int &) const override;
    void fixup(QString &text) const override;

private:
    bool parse(const QString &text, int &number) const;
};
