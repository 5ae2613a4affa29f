#pragma once

#include "controls/linebox.h"

#include <QDate>

#include <functional>

// The date entry control: a masked edit for day, month and year that completes what was typed in part from the current
// date and is checked when it is left. Dates are whole days since 30 December 1899, 0 = empty.
class TDateEdit : public LineBox
{
    Q_OBJECT
public:
    explicit TDateEdit(QWidget *owner = nullptr);

    QString DateText() const { return dateText; } // "dd/mm/yyyy" or empty
    void SetDateText(const QString &text);
    double DateValue() const { return dateValue; }
    void SetDateValue(double days); // to the nearest whole day, halves to the even one

    void SetAssumeDefault(bool assume) { assumeDefault = assume; } // complete and correct instead of refusing
    void SetCentury(bool fourDigits);
    void SetSeparator(QChar separator);

    QString NormalizeDateText(const QString &text) const; // empty = an empty or unacceptable date
    bool IsEmptyDate(const QString &text) const;
    static int DaysInMonth(int month, int year);

    std::function<QDate()> today = &QDate::currentDate;

signals:
    void dateError(); // left with a date that can't be accepted; DateText holds what was typed

protected:
    void showValue() override { ApplyMask(); }
    void take(const QString &copied) override;
    void focusOutEvent(QFocusEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void ApplyMask();
    void Change();
    bool leave();

    QString dateText;
    double dateValue = 0;
    QChar separator = u'/';
    bool assumeDefault = true;
    bool century = true;
    bool applying = false;
};
