#pragma once

#include "drivers/catalogue.h"
#include "drivers/driver.h"
#include "printing/listform.h"

// The size of a paper of one's own, in 1/10 mm as it lies, within what the driver can.
class TFrmCustom : public Form
{
public:
    TFrmCustom(QSize &tenths, const CustomLimits &limits, QWidget *owner = nullptr);

private:
    const CustomLimits limits;
    QString width, length;
};

// One of the drivers of the catalogue.
class TFrmSelDriver : public ListForm
{
public:
    explicit TFrmSelDriver(QString &DriverName, QWidget *owner = nullptr);

private:
    QStringList names;
    int chosen = -1;
};
