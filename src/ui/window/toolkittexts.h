#pragma once

#include <QTranslator>

// What the toolkit says and its own translation lacks: the types of files in its dialogs.
class ToolkitTexts : public QTranslator
{
public:
    using QTranslator::QTranslator;
    bool isEmpty() const override { return false; }
    QString translate(const char *context, const char *text, const char *remark, int count) const override;
};
