#pragma once

#include <QSpinBox>

// A number with arrows. Any number can be typed; one outside the limits goes to the nearest when the box is left.
class NumberBox : public QSpinBox
{
public:
    using QSpinBox::QSpinBox;

protected:
    void showEvent(QShowEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    QValidator::State validate(QString &text, int &) const override;
    void fixup(QString &text) const override;

private:
    bool isFresh = false; // since it was shown it had no focus
    bool parse(const QString &text, int &number) const;
};
