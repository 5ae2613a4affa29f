#pragma once

#include <QList>
#include <QString>

#include <functional>

class QWidget;

// A window as it can be looked at without a project or an operator: with sample data, not shown yet, owned by the
// caller. Each part of the programs lists its own; the test of all forms and the picture program go through the lists.
struct FormSample
{
    QString name;
    std::function<QWidget *()> make;
};

QList<FormSample> controlsForms();
