#pragma once

#include "platform/text.h"

#include <QValidator>

// What no file of the system can hold is refused while it is typed, not lost later. Where capitals are asked for, what
// is typed turns into them.
class TextRule : public QValidator
{
public:
    explicit TextRule(QObject *owner, bool capitals = false) : QValidator(owner), capitals(capitals) {}
    State validate(QString &text, int &) const override
    {
        if (capitals)
            text = upper(text);
        return fitsAnsi(text) ? Acceptable : Invalid;
    }

private:
    const bool capitals;
};
