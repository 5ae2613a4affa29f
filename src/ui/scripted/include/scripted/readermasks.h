#pragma once

#include "controls/form.h"

// The masks by which a script reads dates and times: "DD/MM/AAAA", "HHMMSS", or both with a blank between them.
class ReaderMaskForm : public Form
{
public:
    enum Parts { DatePart = 1, TimePart = 2 };
    ReaderMaskForm(const QString &title, int parts, QString &mask, QWidget *owner);

private:
    void read(const QString &datePart, const QString &timePart);
    QString composed() const;

    const int parts;
    int order = 0, year = 0, time = 0;
    QString dateSeparator, timeSeparator;
};

struct TFrmDateMask : ReaderMaskForm
{
    explicit TFrmDateMask(QString &mask, QWidget *owner = nullptr) : ReaderMaskForm("DATE_MASK", DatePart, mask, owner)
    {
    }
};

struct TFrmTimeMask : ReaderMaskForm
{
    explicit TFrmTimeMask(QString &mask, QWidget *owner = nullptr) : ReaderMaskForm("TIME_MASK", TimePart, mask, owner)
    {
    }
};

struct TFrmDateTimeMask : ReaderMaskForm
{
    explicit TFrmDateTimeMask(QString &mask, QWidget *owner = nullptr)
        : ReaderMaskForm("DATETIME_MASK", DatePart | TimePart, mask, owner)
    {
    }
};
