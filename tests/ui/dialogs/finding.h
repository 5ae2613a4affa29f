#pragma once

#include <QPushButton>

template <class T = QPushButton> T *find(const QWidget &form, const char *name)
{
    T *found = form.findChild<T *>(QLatin1String(name));
    if (!found)
        qFatal("no %s", name);
    return found;
}
