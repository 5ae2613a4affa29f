#pragma once

#include "controls/form.h"
#include "store/records.h"

class QListWidget;

// Chooses several fields of a page, and a new size for them where one is given.
class TFrmCopiaField : public Form
{
public:
    TFrmCopiaField(const std::vector<FieldRecord> &fields, QList<int> &chosen, int *size = nullptr,
                   QWidget *owner = nullptr);
};
