#pragma once

#include "platform/canvas.h"

#include <QWidget>

enum TImpGridOrdering { go16x1, go8x2, go4x4, go2x8, go1x16 };

// Sixteen coloured cells showing one of five palettes. The foreground cell, marked "X", is the colour chosen; a
// background cell can be switched on besides.
class TImpColorGrid : public QWidget
{
    Q_OBJECT
public:
    explicit TImpColorGrid(QWidget *owner = nullptr);

    Color GetForegroundColor() const { return cellColor(foreground); }
    int ForegroundIndex() const { return foreground; }
    void SetForegroundIndex(int cell);
    int BackgroundIndex() const { return background; }
    void SetBackgroundIndex(int cell);
    int Selection() const { return selection; } // the cell with the keyboard mark
    void SetSelection(int cell);
    int Monocromatico() const { return palette; } // 0 standard, 1 grays, 2 blues, 3 reds, 4 greens
    void SetMonocromatico(int number);
    void SetGridOrdering(TImpGridOrdering order);
    void SetClickEnablesColor(bool enables) { clickEnables = enables; }

    void choose(Color color); // its palette and cell; the last cell when no palette has it

    QSize sizeHint() const override;

signals:
    void changed(); // another foreground or background cell
    void clicked();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    Color cellColor(int cell) const;
    QSize cellSize() const { return {width() / columns, height() / rows}; }
    int CellAt(QPoint point) const;
    void pick(QPoint point, bool left);

    int palette = 0, foreground = 0, background = 0, selection = 0;
    int columns = 4, rows = 4;
    bool foregroundOn = true, backgroundOn = false, clickEnables = false;
};
