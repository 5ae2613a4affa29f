#pragma once

#include "controls/form.h"
#include "script/textlines.h"

class ScriptText;

// Shows a text input line by line, with the place and the field number of what is selected. It stays open beside the
// script editor.
class TFrmViewText : public Form
{
public:
    explicit TFrmViewText(QWidget *owner = nullptr);
    Result<> open(const QString &path);
    void setFieldSeparator(const QString &separator);

private:
    Result<> showLine(qint64 line);
    void updatePosition();

    TextLines lines;
    qint64 current = 0;
    QString separator;
    QLabel *name, *position, *lineNumber;
    ScriptText *shown;
};
