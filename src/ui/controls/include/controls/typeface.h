#pragma once

#include "controls/form.h"

// Asks for a font. Those that every installation can print come first.
class TFrmFonte : public Form
{
    Q_OBJECT
public:
    explicit TFrmFonte(Typeface &font, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Typeface &chosen;
    QLabel *sample;
};

QFont screenFont(const Typeface &font);
