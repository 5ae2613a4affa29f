#pragma once

#include "formats/expression.h"

#include <QStringList>

#include <optional>

// Bank texts and bank barcodes. An object keeps a list of lines: the bank, for a text the kind of text, and one line
// for each item that the bank's layout needs: columns 1 to 29 its description, 30 to 36 its type, from 38 on the field
// or the fixed value that it takes.

struct BankItem
{
    QString description;
    QChar type{u'N'}; // N whole number, F number with decimals, S digit string, D date
    int size = 1;
    int decimals = 0;
    QString association{}; // "[FIELD]", a fixed value, or empty

    static BankItem parse(QStringView line);
    QString line() const;
};

// A typed value in the form that is stored; nothing when its text doesn't fit the size. No digit is ever dropped.
// A date is given as "ddmmyyyy".
std::optional<QString> fixedBankValue(const BankItem &item, QStringView typed);

// What knows the layouts of the banks. Each call gets a list and leaves its answer in it; false is a failure.
class BankLibrary
{
public:
    virtual ~BankLibrary() = default;

    virtual bool Monta_Bank(QStringList &list) const = 0;       // the banks
    virtual bool Monta_Tipos_Text(QStringList &list) const = 0; // bank: its kinds of text
    virtual bool Monta_Campos(QStringList &list) const = 0;     // bank, kind: both, and the item lines
    virtual bool Monta_Campos_Bar(QStringList &list) const = 0; // bank: itself and the item lines

    // "@5" and the bank, the kind of a text, and the item lines with values from column 38 on. A failure leaves the
    // description of the item that is missing or wrong.
    virtual bool Processa_TextBank(const QStringList &request, QString &text) const = 0;
    virtual bool Processa_BarCodeBank(const QStringList &request, QString &digits) const = 0;
};

// The general bank slip, and the slips of five banks.
const BankLibrary &bankSlips();

// A bank object compiled once; see TextExpression. A failure prints "erro" as a text and "00" as a barcode.
class BankText
{
public:
    enum Mode { BarCode = 1, Text = 2 };

    BankText() = default;
    BankText(QStringView items, Mode mode, const QList<FieldSlot> &fields, const BankLibrary &library = bankSlips());

    Evaluated evaluate(const PageValues &page) const;
    QList<int> fieldSlots() const; // whose values it takes

private:
    QString faultOf(const QString &description, const QStringList &request, int &slot) const;

    struct Item
    {
        QString start; // columns 1 to 37, and a fixed value
        int slot = -1; // the field that gives the value
        int size = 0;
    };
    const BankLibrary *library = nullptr;
    Mode mode = Text;
    QStringList head;
    QList<Item> items;
    QString missing; // the first item without a value, or whose field the page doesn't have
    bool complete = false;
};
