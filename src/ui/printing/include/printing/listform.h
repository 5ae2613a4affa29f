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

// The print system has no window for a printer's own settings; its tools set a printer up.
void showUnavailable(QPushButton *advancedSettings);
