#pragma once

#include <QIcon>

class QApplication;

// What every program with windows does first: style, icon theme, the toolkit's own texts in Portuguese, messages as
// windows, and F1.
void prepareWindows(QApplication &application);

// A standard icon by its name in the icon theme; null when the theme has none.
QIcon themeIcon(const QString &name);
