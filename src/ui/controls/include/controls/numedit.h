#pragma once

#include "platform/numberformat.h"

#include <QLineEdit>

// The numeric edit box of every dialog that asks for a number: a fixed count of decimals, thousands separators while
// it does not have the focus. The value follows every change of the text, so textChanged tells of a new value.
class TNumEdit : public QLineEdit
{
    Q_OBJECT
public:
    explicit TNumEdit(QWidget *owner = nullptr);

    double Value() const { return value; }
    void SetValue(double number); // the value it already holds changes nothing, not even the text
    int Decimals() const { return decimals; }
    void SetDecimals(int count);
    void SetFormat(const NumberFormat &separators);

    // Digits and separator of the text, negative when it begins with "-"; false when that is no number.
    bool ParseText(const QString &text, double &number) const;

protected:
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void Change();
    bool FilterKey(QChar &key); // true = the key is typed
    bool RoomForDigit();
    bool toggleSign();
    QString fixedText(bool grouped) const;
    double textValue() const;

    double value = 0;
    int decimals = 2;
    NumberFormat format;
};
