#pragma once

#include "controls/form.h"

class QSplashScreen;

// The About box of every program.
class TFrmsobre : public Form
{
public:
    explicit TFrmsobre(const QString &program, QWidget *owner = nullptr);
};

// The window that stands until a program is ready.
std::unique_ptr<QSplashScreen> showSplash(const QString &program);
