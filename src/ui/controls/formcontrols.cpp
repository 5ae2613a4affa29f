#include "controls/form.h"

#include "controls/colorsection.h"
#include "controls/lengthbox.h"
#include "controls/rowsmodel.h"
#include "controls/styles.h"
#include "controls/typeface.h"
#include "platform/imagecanvas.h"

#include <QLabel>
#include <QtMath>

LengthBox *Form::length(const QString &name, const QString &caption, const Value<int> &pixels, int least, int most)
{
    auto *box = new LengthBox(this);
    box->setLimits(least, most);
    bind<int>(box, pixels, [box](int now) { box->setPixels(now); });
    connect(box, &LengthBox::pixelsChanged, this, [=, this](int now) { take(box, pixels, now); });
    watchTyping(box, pixels.rows());
    field(name, caption, box);
    connect(box, &LengthBox::unitChanged, unit(box, {}), &QLabel::setText);
    box->setUnit(measuredIn);
    return box;
}

void Form::measureIn(int unit)
{
    if (unit == std::exchange(measuredIn, unit))
        return;
    for (auto *box : findChildren<LengthBox *>())
        box->setUnit(unit);
}

QPushButton *Form::color(const QString &name, const QString &caption, const Value<int> &color)
{
    QPushButton *push = button(name, caption, [this, color]() -> Result<> {
        Color now = color.get();
        if (TFrmCor dialog(now, this); dialog.exec() != QDialog::Accepted)
            return Error::givenUp();
        color.set(now);
        return {};
    });
    bind<int>(push, color, [push](int now) { push->setIcon(colorIcon(now)); });
    return push;
}

QPushButton *Form::typeface(const QString &name, const QString &caption, const Value<Typeface> &font)
{
    QPushButton *push = button(name, caption, [this, font]() -> Result<> {
        Typeface now = font.get();
        if (TFrmFonte dialog(now, this); dialog.exec() != QDialog::Accepted)
            return Error::givenUp();
        font.set(now);
        return {};
    });
    bind<Typeface>(push, font, [push](const Typeface &now) {
        push->setToolTip(QStringLiteral("%1, %2").arg(now.name).arg(now.size));
    });
    return push;
}

QWidget *Form::colorSection(const QString &name, const Value<int> &color)
{
    auto *section = new ColorSection(this);
    bind<int>(section, color, [section](int now) { section->setColor(now); });
    connect(section, &ColorSection::picked, this, [=, this](int now) { take(section, color, now); });
    return field(name, {}, section);
}

QComboBox *Form::lineStyle(const QString &name, const QString &caption, const Value<int> &style)
{
    QComboBox *list = choice(name, caption, lineStyleNames(), style);
    list->setIconSize({48, 14});
    for (int i = 0; i < list->count(); ++i)
        list->setItemIcon(i, lineStyleIcon(PenStyle(i)));
    return list;
}

QComboBox *Form::fillStyle(const QString &name, const QString &caption, const Value<int> &style)
{
    QComboBox *list = choice(name, caption, fillStyleNames(), style);
    list->setIconSize({32, 16});
    for (int i = 0; i < list->count(); ++i)
        list->setItemIcon(i, fillStyleIcon(BrushStyle(i)));
    return list;
}

RowsView *Form::grid(const QString &name, const QString &caption, Dataset &rows, const QList<RowsColumn> &columns)
{
    follow(rows);
    auto *view = new RowsView(rows, columns, this);
    field(name, caption, view);
    return view;
}

QComboBox *Form::lookup(const QString &name, const QString &caption, Dataset &rows, Column code, Column shown,
                        const Value<int> &value)
{
    auto *list = new QComboBox(this);
    auto *model = new RowsModel(rows, {{shown}, {code}}, list);
    list->setModel(model);
    // A list that is read anew shows its first row for a moment, which nobody chose.
    connect(model, &RowsModel::modelAboutToBeReset, list, [list] { list->blockSignals(true); });
    connect(model, &RowsModel::modelReset, list, [list] { list->blockSignals(false); });
    const auto codeAt = [model](int row) { return model->index(row, 1).data().toInt(); };
    bind<int>(list, value, [=](int now) {
        int row = model->rowCount() - 1;
        while (row >= 0 && codeAt(row) != now)
            --row;
        list->setCurrentIndex(row);
    });
    connect(list, &QComboBox::currentIndexChanged, this, [=, this](int row) {
        if (row >= 0)
            take(list, value, codeAt(row));
    });
    field(name, caption, list);
    return list;
}

QWidget *Form::preview(const QString &name, QSize size, const std::function<void(Canvas &)> &draw)
{
    auto *shown = new QLabel(this);
    shown->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    shown->setAlignment(Qt::AlignCenter);
    QPalette paper = shown->palette(); // white, whatever the colours of the windows are
    paper.setColor(QPalette::Window, Qt::white);
    shown->setPalette(paper);
    shown->setAutoFillBackground(true);
    onRefresh(shown, [=] {
        const int density = qCeil(shown->devicePixelRatioF());
        QImage image(size * density, QImage::Format_RGB32);
        image.fill(Qt::white);
        ImageCanvas canvas(image, 96 * density);
        draw(canvas);
        QPixmap picture = QPixmap::fromImage(image);
        picture.setDevicePixelRatio(density);
        shown->setPixmap(picture);
    });
    shown->setMinimumSize(size + QSize(2 * shown->frameWidth(), 2 * shown->frameWidth()));
    return field(name, {}, shown);
}
