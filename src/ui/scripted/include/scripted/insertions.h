#pragma once

#include "controls/form.h"
#include "script/functionlist.h"

#include <optional>

class QListWidget;
class TDateEdit;

// What the insertion of a call asks first. The answers are those of scriptInsertion.
class TFrmGetString : public Form
{
public:
    explicit TFrmGetString(const QString &function, QWidget *owner = nullptr);
    QStringList answers() const;

private:
    double position = 0, size = 0;
};

struct PageRecords
{
    QString name;
    int records = 1;
};

class Tfrmbeginpage : public Form
{
public:
    Tfrmbeginpage(const QString &function, const QList<PageRecords> &pages, QWidget *owner = nullptr);
    QStringList answers() const;

private:
    QListWidget *ListBox1;
};

class TFrmWriteRecord : public Form
{
public:
    TFrmWriteRecord(const QString &function, const QList<PageRecords> &pages, QWidget *owner = nullptr);
    QStringList answers() const;

private:
    void FillRecords();

    const QList<PageRecords> RecordCounts;
    QListWidget *ListBox1;
    QComboBox *ComboBox1;
};

class TFrmMultLineWW : public Form
{
public:
    explicit TFrmMultLineWW(QWidget *owner = nullptr);
    QStringList answers() const;

private:
    QString variable{"vwaux"};
    int width = 100;
    Typeface font;
};

// A constant as a script writes it.
class TFrmConstantes : public Form
{
public:
    explicit TFrmConstantes(QWidget *owner = nullptr);
    QString literal() const;

protected:
    void refresh() override;

private:
    enum Type { String, Integer, Numeric, Float, Date };
    int type = String, shownType = String;
    QString text;
    double number = 0;
    class TNumEdit *numberEdit;
    TDateEdit *dateEdit;
};

// Asks what the function needs; nothing when the user gave up.
std::optional<QStringList> askArguments(const ScriptFunction &function, const QList<PageRecords> &pages,
                                        QWidget *owner);
