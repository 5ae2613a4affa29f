#pragma once

#include "controls/form.h"
#include "render/barcode.h"

// The grid and modules of a PDF417 symbol, with the size that follows from them.
class TFrmPdf417 : public Form
{
public:
    TFrmPdf417(QString &Parameters, const QString &value, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Pdf417Options options;
    const QString value; // that the symbol is to hold
    QLabel *pixels = nullptr, *inches = nullptr, *room = nullptr;
};

// Whether a QR Code carries a check value behind its data.
class TFrmQrCode : public Form
{
public:
    explicit TFrmQrCode(QString &Option, QWidget *owner = nullptr);
};
