#include "controls/colorsection.h"

#include "numberbox.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>
#include <QToolButton>

QIcon colorIcon(Color color)
{
    QPixmap sample(64, 64);
    sample.fill(QColor(toRgb(color)));
    QPainter painter(&sample);
    painter.setPen(QPen(Qt::darkGray, 4));
    painter.drawRect(1, 1, 61, 61);
    return sample;
}

ColorSection::ColorSection(QWidget *owner) : QWidget(owner), grid(new TImpColorGrid(this)), sample(new QWidget(this))
{
    auto *whole = new QHBoxLayout(this);
    whole->setContentsMargins({});

    const struct
    {
        const char *hint;
        Color middle;
    } palettes[] = {{"Paleta Colorida", 0x00C0FF},
                    {"Paleta Cinza", 0x909090},
                    {"Paleta Azul", 0xFF1C1C},
                    {"Paleta Vermelha", 0x2828FF},
                    {"Paleta Verde", 0x00C800}};
    auto *choices = new QHBoxLayout;
    for (int i = 0; i < 5; ++i) {
        auto *choice = new QToolButton(this);
        choice->setIcon(colorIcon(palettes[i].middle));
        choice->setToolTip(QString::fromUtf8(palettes[i].hint));
        choice->setObjectName(QStringLiteral("paleta%1").arg(i));
        choices->addWidget(choice);
        setTabOrder(choice, grid); // stands below them
        connect(choice, &QToolButton::clicked, this, [this, i] {
            grid->SetMonocromatico(i);
            pick(grid->GetForegroundColor());
        });
    }
    auto *left = new QVBoxLayout;
    left->addLayout(choices);
    left->addWidget(grid);
    left->addStretch(1);
    whole->addLayout(left);
    whole->addSpacing(fontMetrics().height());

    auto *numbers = new QGridLayout;
    const QString names[] = {"Red", "Green", "Blue"};
    for (int i = 0; i < 3; ++i) {
        parts[i] = new NumberBox(this);
        parts[i]->setObjectName(names[i]);
        parts[i]->setRange(0, 255);
        numbers->addWidget(new QLabel(names[i], this), i, 0);
        numbers->addWidget(parts[i], i, 1);
        connect(parts[i], &QSpinBox::valueChanged, this, [this] {
            if (!showing)
                pick(parts[0]->value() | parts[1]->value() << 8 | parts[2]->value() << 16);
        });
    }
    sample->setAutoFillBackground(true);
    sample->setMinimumSize(20, 20);
    numbers->addWidget(new QLabel("Cor", this), 3, 0);
    numbers->addWidget(sample, 3, 1);
    numbers->setRowStretch(3, 1);
    whole->addLayout(numbers, 1);

    connect(grid, &TImpColorGrid::clicked, this, [this] { pick(grid->GetForegroundColor()); });
    setFocusProxy(grid);
}

void ColorSection::setColor(Color color)
{
    if (color == now)
        return;
    grid->choose(color);
    now = color;
    showParts();
}

void ColorSection::pick(Color color)
{
    now = color;
    showParts();
    emit picked(color);
}

void ColorSection::showParts()
{
    showing = true;
    for (int i = 0; i < 3; ++i)
        parts[i]->setValue(now >> 8 * i & 255);
    showing = false;
    QPalette colors = sample->palette();
    colors.setColor(QPalette::Window, QColor(toRgb(now)));
    sample->setPalette(colors);
}

TFrmCor::TFrmCor(Color &PickedColor, QWidget *owner) : Form("Cor", owner)
{
    colorSection("Color1", PickedColor);
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}
