#pragma once

#include "controls/form.h"
#include "editor/style.h"

// The columns of the selected texts, written with every change: of a fixed size, or with a space between them.
class TFrmColumnSpace : public Form
{
public:
    explicit TFrmColumnSpace(PageEditor &editor, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    int kind = 0, whole = 0, hundredths = 0;
    QSpinBox *vtcolumnspace, *vtdecimal;
};
