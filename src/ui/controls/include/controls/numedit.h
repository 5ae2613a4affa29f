#pragma once

#include "controls/linebox.h"
#include "platform/result.h"

// The numeric edit box of every dialog that asks for a number: a fixed count of decimals, thousands separators while
// it does not have the focus. The value follows the text as far as that can be read, so textChanged tells of a new
// value. A text that can't be read stays until somebody corrects it; the form refuses to leave it.
class TNumEdit : public LineBox
{
    Q_OBJECT
public:
    explicit TNumEdit(QWidget *owner = nullptr);

    double Value() const { return value; }
    void SetValue(double number); // the value it already holds changes nothing, not even the text
    int Decimals() const { return decimals; }
    void SetDecimals(int count);
    void SetDigits(int most) { digits = most; } // before the decimals; 0: as many as a number keeps

    Result<double> ParseText(const QString &text) const; // nothing, or a sign alone, is 0

protected:
    void showValue() override;
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void Change();
    bool FilterKey(QChar key); // true = the key is typed
    void RoomForDigit();
    void toggleSign();
    bool isFixed() const;
    QString fixedText(bool grouped) const;

    double value = 0;
    int decimals = 2, digits = 0;
};
