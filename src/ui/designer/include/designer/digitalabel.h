#pragma once

#include <QDialog>
#include <QPoint>

#include <optional>

class PageCanvas;
class LineBox;

namespace lvdesign {

// A line of text typed over the page, where a new object will show it. Enter takes it, Escape gives it up.
class TFrmDigitaLabel : public QDialog
{
public:
    explicit TFrmDigitaLabel(QWidget *owner);

    static std::optional<QString> ask(PageCanvas &page, QPoint at, const QString &text = {});

private:
    LineBox *Edit1;
};

} // namespace lvdesign
