#pragma once

#include "platform/result.h"

class QWidget;

// The first control from this one on that the tab key comes to; the window itself when there is none.
QWidget *reachedFrom(const QWidget &window, QWidget *control);
// The same for typing: from a box that only a button fills, the keyboard goes on to what stands behind it, which is
// that button most often.
QWidget *typedInFrom(const QWidget &window, QWidget *control);

// An error that takes the keyboard to the field it speaks of, unless that is disabled.
Error refusalAt(const QWidget &window, const QString &field, const QString &text);
