#pragma once

#include "controls/form.h"
#include "formats/maskparts.h"

// The editors of print masks: a mask is put together from choices, with an example that is formatted as it will be
// printed.
class MaskForm : public Form
{
protected:
    MaskForm(const QString &type, QString &mask, const QString &maskName, QWidget *owner);

    void dateFields(DateMaskParts &date, const QString &order, const QString &separator);
    void finishMask(const QString &topic); // mask, example and buttons
    void showMask(const QString &built, const QString &example);

    QString &mask;

private:
    const QString maskName;
    QLabel *example = nullptr;
};

class TFrmDateEditMask : public MaskForm
{
public:
    explicit TFrmDateEditMask(QString &MaskDate, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    DateMaskParts date;
};

class TFrmTimeEditMask : public MaskForm
{
public:
    explicit TFrmTimeEditMask(QString &MaskTime, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    TimeMaskParts time;
};

class TFrmDateTimeEditMask : public MaskForm
{
public:
    explicit TFrmDateTimeEditMask(QString &MaskDateTime, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    DateTimeMaskParts parts;
};

// The value is the field's digits, whose last ones are its decimals.
class TFrmFloatEditMask : public MaskForm
{
public:
    TFrmFloatEditMask(QString &MaskFloat, int decimais, const QString &valor, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    FloatMaskParts parts;
    bool currency;
    const QString value;
    QComboBox *thousands;
    QLineEdit *currencyText;
};

// Typed, or chosen among the masks that all projects share.
class TFrmNumericEditMask : public Form
{
public:
    TFrmNumericEditMask(QString &EditMaskNumeric, const QString &valorcampo, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> include();
    Result<> exclude();

    QString &mask;
    QString value, result;
    Dataset masks;
    QPushButton *btnincmascara, *btnexcmasc;
};

// For one field, or a row of several fields in columns.
class TFrmStringEditMask : public Form
{
public:
    TFrmStringEditMask(QString &MaskString, const QString &EditString, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    bool isSeveral() const;

    QString &mask;
    QString value, example;
    StringMaskParts single;
    QList<Tfd> groups;
    int current = 0;
    class QListWidget *vtfields;
    QSpinBox *first, *last;
};
