#pragma once

#include "controls/form.h"
#include "formats/banklist.h"

class QListWidget;

// What an item of a bank object takes its value from: a field of the page, a fixed value, or nothing.
class TFrmValorBank : public Form
{
public:
    TFrmValorBank(QString &Association, const BankItem &item, const QList<FieldSlot> &fields, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void valueField();
    Result<QString> association() const;

    const BankItem item;
    QStringList names; // of the fields that are offered
    bool isFixed = false, wasFixed = false;
    int chosen = -1; // of names
    double amount = 0;
    QString digits, date; // "dd/mm/yyyy"
    QListWidget *vtcampos;
    QWidget *value = nullptr;
};

// Bank, kind of text and items of a bank object.
class BankForm : public Form
{
protected:
    BankForm(const QString &title, BankList &list, const QList<FieldSlot> &fields, QWidget *owner);
    void finishItems(const QString &topic, const QString &refreshed);
    void refresh() override;

    void askKind();

private:
    Result<> associate();
    Result<> confirmOpenItems();
    Result<> swap();
    void followList();

    BankList &list;
    const QList<FieldSlot> fields;
    int bank = 0, kind = 0; // as they are chosen, before the question about it
    QComboBox *vttipotext = nullptr;
    QListWidget *CheckListBox1 = nullptr;
};

class TFrmDigitaTextBank : public BankForm
{
public:
    TFrmDigitaTextBank(BankList &list, const QList<FieldSlot> &fields, QWidget *owner = nullptr);
};

class TFrmDigitaBarCodeBank : public BankForm
{
public:
    TFrmDigitaBarCodeBank(BankList &list, const QList<FieldSlot> &fields, QWidget *owner = nullptr);
};
