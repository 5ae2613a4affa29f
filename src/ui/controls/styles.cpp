#include "controls/styles.h"

#include "platform/imagecanvas.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPalette>
#include <QPixmap>

#include <array>

QStringList lineStyleNames()
{
    return {"Solida", "Traço", "Ponto", "Traço Ponto", "Traço Ponto Ponto", "Transparente"};
}

QStringList fillStyleNames()
{
    return {"Solido", "Transparente", "BDiagonal", "FDiagonal", "Xadrez", "Xadrez Diagonal", "Horizontal", "Vertical"};
}

QColor mixedColor(const QColor &one, const QColor &other, double share)
{
    const auto part = [share](int a, int b) { return qRound(a * share + b * (1 - share)); };
    return {part(one.red(), other.red()), part(one.green(), other.green()), part(one.blue(), other.blue())};
}

// Drawn by the code that draws the page, so that the picture shows what will be printed.
static QIcon sample(QSize size, const std::function<void(Canvas &, QRect)> &draw)
{
    QImage image(size * 2, QImage::Format_RGB32);
    image.fill(Qt::white);
    ImageCanvas canvas(image, 192);
    draw(canvas, image.rect());
    QPixmap picture = QPixmap::fromImage(image);
    picture.setDevicePixelRatio(2);
    return picture;
}

QIcon lineStyleIcon(PenStyle style)
{
    return sample({48, 14}, [style](Canvas &canvas, QRect box) {
        canvas.setPen({.width = 1, .style = style});
        for (int row = 0; row < 2; ++row)
            canvas.line({4, box.center().y() + row}, {box.right() - 4, box.center().y() + row});
    });
}

QIcon fillStyleIcon(BrushStyle style)
{
    return sample({32, 16}, [style](Canvas &canvas, QRect box) {
        canvas.setPen({.color = 0x808080});
        canvas.setBrush({.color = Black, .style = style});
        canvas.rectangle(box);
    });
}

namespace {

void drawLetters(QPainter &painter, const QString &letters)
{
    QFont font = painter.font();
    font.setBold(true);
    font.setPixelSize(letters.size() > 2 ? 9 : 11);
    painter.setFont(font);
    painter.drawText(QRect(0, 0, 18, 16), Qt::AlignCenter | Qt::TextDontClip, letters);
}

void drawBars(QPainter &painter, std::initializer_list<QRect> bars)
{
    for (const QRect &bar : bars)
        painter.fillRect(bar, painter.pen().color());
}

} // namespace

QIcon fieldTypeIcon(const QString &type)
{
    using Draw = void (*)(QPainter &);
    static constexpr std::pair<const char *, Draw> types[] = {
        {"String", [](QPainter &p) { drawLetters(p, "Ab"); }},
        {"Numeric", [](QPainter &p) { drawLetters(p, "12"); }},
        {"Float", [](QPainter &p) { drawLetters(p, "1,2"); }},
        {"Date",
         [](QPainter &p) {
             p.drawRect(2, 2, 13, 12);
             drawBars(p, {{2, 2, 14, 4}, {5, 8, 2, 2}, {8, 8, 2, 2}, {11, 8, 2, 2}, {5, 11, 2, 2}, {8, 11, 2, 2}});
         }},
        {"Time",
         [](QPainter &p) {
             p.drawEllipse(QRect(2, 1, 13, 13));
             p.drawLine(8, 4, 8, 8);
             p.drawLine(8, 8, 11, 8);
         }},
        {"DateTime",
         [](QPainter &p) {
             p.drawRect(1, 1, 9, 9);
             drawBars(p, {{1, 1, 10, 3}});
             p.setCompositionMode(QPainter::CompositionMode_Source); // the clock stands before the sheet
             p.setBrush(Qt::transparent);
             p.drawEllipse(QRect(7, 6, 9, 9));
             p.drawLine(11, 8, 11, 11);
             p.drawLine(11, 11, 13, 11);
         }},
        {"CheckBox",
         [](QPainter &p) {
             p.drawRect(2, 2, 12, 12);
             p.setPen(QPen(p.pen().color(), 2));
             p.drawPolyline(QPolygon({{5, 8}, {7, 11}, {12, 5}}));
         }},
        {"GroupBox",
         [](QPainter &p) {
             for (const int y : {1, 9}) {
                 p.drawEllipse(QRect(2, y, 5, 5));
                 drawBars(p, {{10, y + 2, 6, 2}});
             }
             drawBars(p, {{4, 3, 2, 2}});
         }},
        {"Image",
         [](QPainter &p) {
             p.drawRect(1, 2, 15, 12);
             p.drawPolyline(QPolygon({{2, 13}, {6, 8}, {9, 11}, {12, 6}, {15, 11}}));
             drawBars(p, {{4, 4, 3, 3}});
         }},
        {"FileImage",
         [](QPainter &p) {
             p.drawPolygon(QPolygon({{3, 1}, {10, 1}, {14, 5}, {14, 15}, {3, 15}}));
             p.drawPolyline(QPolygon({{4, 13}, {7, 9}, {9, 11}, {11, 8}, {13, 12}}));
         }},
        {"Memo",
         [](QPainter &p) {
             drawBars(p, {{2, 2, 14, 2}, {2, 6, 14, 2}, {2, 10, 14, 2}, {2, 14, 8, 2}});
         }},
        {"Graphic",
         [](QPainter &p) {
             drawBars(p, {{1, 14, 16, 1}, {3, 8, 3, 6}, {7, 3, 3, 11}, {11, 6, 3, 8}});
         }},
        {"BarCode",
         [](QPainter &p) {
             drawBars(p, {{1, 2, 1, 12}, {3, 2, 2, 12}, {6, 2, 1, 12}, {8, 2, 3, 12}, {12, 2, 1, 12}, {14, 2, 2, 12}});
         }},
    };
    for (const auto &[name, draw] : types) {
        if (type != QLatin1String(name))
            continue;
        QIcon icon;
        const QPalette colors = QGuiApplication::palette();
        const std::pair<QIcon::Mode, QColor> inks[] = {
            {QIcon::Normal, mixedColor(colors.color(QPalette::Text), colors.color(QPalette::Highlight), 0.6)},
            {QIcon::Selected, colors.color(QPalette::HighlightedText)}};
        for (const auto &[mode, ink] : inks) {
            QPixmap picture(36, 32);
            picture.fill(Qt::transparent);
            QPainter painter(&picture);
            painter.scale(2, 2);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(ink);
            draw(painter);
            painter.end();
            picture.setDevicePixelRatio(2);
            icon.addPixmap(picture, mode);
        }
        return icon;
    }
    return {};
}
