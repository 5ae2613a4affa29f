#pragma once

#include "platform/typednumber.h"

// A box with arrows shows its old number again when what was typed is none. Its form asks here for the reason.
class RefusedNumber
{
public:
    virtual ~RefusedNumber() = default;
    QString takeReason() { return std::exchange(reason, {}); }

protected:
    void refuse(const QString &text, int decimals) const
    {
        if (const auto number = typedValue(text, decimals); !number && !text.isEmpty())
            reason = number.error().text;
    }

private:
    mutable QString reason;
};
