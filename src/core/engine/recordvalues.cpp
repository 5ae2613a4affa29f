#include "recordvalues.h"

bool RecordValues::fieldValue(int slot, QStringView &value) const
{
    const FieldValue *found = data.field(record, slot);
    if (found)
        value = found->value;
    return found != nullptr;
}

QStringView RecordValues::fieldLines(int slot) const
{
    const FieldValue *found = data.field(record, slot);
    return found ? QStringView(found->lines) : QStringView();
}

double RecordValues::systemValue(SystemValue which) const
{
    static const QDate dayZero(1899, 12, 30);
    const double days = double(dayZero.daysTo(runStart.date()));
    const double time = runStart.time().msecsSinceStartOfDay() / 86400000.0;
    switch (which) {
    case SystemValue::Date:
        return days;
    case SystemValue::DateTime:
        return days + time;
    case SystemValue::Time:
        return time;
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
