#pragma once

#include "controls/form.h"

class QListWidget;

// A dialog around a list of lines, one of which is chosen; -1 where there is none.
class ListForm : public Form
{
protected:
    using Form::Form;

    QListWidget *lines(const QString &name, const QString &heading, const std::function<QStringList()> &texts,
                       int &chosen);
    void aligned(QListWidget *list); // in columns, so its letters have one width
};
