#pragma once

#include "platform/canvas.h"

#include <QWidget>

#include <functional>
#include <memory>
#include <vector>

// Where the mouse is on the page, in 1/96 inch, and what is pressed.
struct Pointer
{
    QPoint at;
    Qt::MouseButton button = Qt::NoButton; // that was pressed or released
    Qt::KeyboardModifiers keys{};
    bool doubled = false; // the second press of a double click
};

// What a pressed mouse does until it is released: a band, a move, a size, a new object, a guide. It is made by the
// press. What it shows meanwhile lies over the page.
class Gesture
{
public:
    virtual ~Gesture();
    virtual void move(const Pointer &pointer) = 0;
    virtual void release(const Pointer &pointer) = 0; // its last call
    virtual void cancel() {}                          // its last call, when it is given up
    virtual void paint(QPainter &) {}                 // in 1/96 inch of the page, with a pen one screen dot wide
};

// Shows one page. The page is a picture that is composed when it has changed; everything that is no part of the page
// (handles, bands, guides, marks) is painted over it, so dragging never composes the page again. All positions are
// 1/96 inch of the page. Contents margins are the surround of the page.
class PageCanvas : public QWidget
{
    Q_OBJECT
public:
    using Compose = std::function<void(Canvas &)>;   // draws the whole page, background included, at the canvas's dpi
    using Overlay = std::function<void(QPainter &)>; // as Gesture::paint
    using ChooseGesture = std::function<std::unique_ptr<Gesture>(const Pointer &)>; // null: the press does nothing

    explicit PageCanvas(QWidget *owner = nullptr);
    ~PageCanvas() override;

    void setPage(QSize page, Compose compose); // an empty size shows no page
    QSize page() const { return pageSize; }
    void refresh(); // the page has changed; it is composed once, when it is painted next
    // The page as it is now, composed if need be.
    const QImage &picture();

    // Screen dots for 1/96 inch.
    void setScale(double scale);
    double scale() const { return shownScale; }

    void addOverlay(Overlay overlay); // painted in the order in which they were added, a gesture last
    ChooseGesture chooseGesture;

    // The canvas drives gestures from its own mouse; a ruler that starts one drives it by these. A gesture ends with
    // the button that began it, and a right press gives it up.
    void begin(std::unique_ptr<Gesture> gesture, Qt::MouseButton button);
    void follow(const Pointer &pointer, Qt::MouseButtons pressed);
    void finish(const Pointer &pointer);
    void cancelGesture();
    bool hasGesture() const { return gesture != nullptr; }

    QPoint toPage(QPointF inWidget) const;
    QPointF toWidget(QPointF onPage) const;
    QRectF toWidget(const QRectF &onPage) const;

    QSize sizeHint() const override;

signals:
    void hovered(QPoint at); // the mouse moves without a gesture
    void left();

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override; // Escape cancels the gesture
    void leaveEvent(QEvent *event) override;

private:
    void press(QMouseEvent *event, bool doubled);
    Pointer pointer(const QMouseEvent *event) const;
    void resized();
    void compose();

    QSize pageSize;
    Compose composer;
    double shownScale = 1;
    double composedRatio = 0; // the screen's, for which the picture was made; 0: it has to be made
    QImage composed;
    std::vector<Overlay> overlays;
    std::unique_ptr<Gesture> gesture;
    Qt::MouseButton heldButton = Qt::NoButton; // of the gesture
    bool gaveUp = false;                       // by the last press
};
