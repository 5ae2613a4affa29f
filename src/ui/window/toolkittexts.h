#pragma once

#include <QTranslator>

// What the toolkit itself says in file dialogs, edit boxes and key names, in the language of the programs.
class ToolkitTexts : public QTranslator
{
public:
    using QTranslator::QTranslator;
    bool isEmpty() const override { return false; }
    QString translate(const char *context, const char *text, const char *remark, int count) const override;
};
