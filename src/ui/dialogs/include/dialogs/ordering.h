#pragma once

#include "controls/form.h"

class QListWidget;

struct OrderEntry
{
    int code = 0;
    QString name{};
    QString type{}; // of a field: its picture stands before the name
    bool operator==(const OrderEntry &) const = default;
};

// Puts a list in another order, with two buttons or Ctrl+Up and Ctrl+Down. What is selected moves as a block.
class OrderForm : public Form
{
protected:
    OrderForm(const QString &title, const QString &listName, QList<OrderEntry> &entries, int current, QWidget *owner,
              const QString &hint = {});

    QListWidget *list;

private:
    void move(int by);
};

class TFrmPageOrder : public OrderForm
{
public:
    TFrmPageOrder(QList<OrderEntry> &pages, int current, QWidget *owner = nullptr);
};

class TFrmFieldOrder : public OrderForm
{
public:
    TFrmFieldOrder(QList<OrderEntry> &fields, int current, QWidget *owner = nullptr);
};
