#include "engine/recordvalues.h"

#include "platform/dates.h"

PageValues::Has RecordValues::fieldValue(int slot, QStringView &value) const
{
    const FieldValue *found = data.field(record, slot);
    if (!found)
        return Nothing;
    value = found->value;
    return found->reading == Reading::NoNumber ? WrongNumber : found->isRefusedBySlips() ? Credit : Value;
}

QStringView RecordValues::fieldLines(int slot) const
{
    const FieldValue *found = data.field(record, slot);
    return found ? QStringView(found->lines) : QStringView();
}

double RecordValues::systemValue(SystemValue which) const
{
    switch (which) {
    case SystemValue::Date:
        return serialOf(runStart.date());
    case SystemValue::DateTime:
        return serialOf(runStart);
    case SystemValue::Time:
        return serialOf(runStart.time());
    case SystemValue::PageNumber:
        return page;
    case SystemValue::PageMax:
        return pages;
    case SystemValue::RecordNumber:
        return record;
    case SystemValue::ViaNumber:
        return copy;
    case SystemValue::RecordConvert:
        return data.recordConvert(record);
    }
    return 0;
}
