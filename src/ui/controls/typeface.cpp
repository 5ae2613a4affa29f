#include "controls/typeface.h"

#include "platform/canvas.h"

#include <QFontDatabase>
#include <QLabel>

QFont screenFont(const Typeface &font)
{
    QFont shown(font.name, qMax(1, font.size));
    shown.setBold(font.bold);
    shown.setItalic(font.italic);
    shown.setUnderline(font.underline);
    shown.setStrikeOut(font.strikeOut);
    return shown;
}

static QStringList fontNames(const QString &current)
{
    QStringList names{"Arial", "Courier New", "Times New Roman"};
    if (!names.contains(current))
        names += current;
    for (const QString &family : QFontDatabase::families())
        if (!names.contains(family) && !QFontDatabase::isPrivateFamily(family))
            names += family;
    return names;
}

TFrmFonte::TFrmFonte(Typeface &font, QWidget *owner) : Form("Fonte", owner), chosen(font)
{
    const QStringList names = fontNames(font.name);
    choice("fontname", "&Nome:", names, coded<QString>(font.name, names));
    number("fontsize", "&Tamanho:", font.size, 1, 999);
    beginLine("Estilo:");
    check("fontbold", "Ne&grito", font.bold);
    check("fontitalic", "&Itálico", font.italic);
    check("fontunderline", "&Sublinhado", font.underline);
    check("fontstrikeout", "&Riscado", font.strikeOut);
    endLine();
    color("fontcolor", "C&or...", font.color);

    sample = new QLabel("AaBbYyZz 0123", this);
    sample->setAlignment(Qt::AlignCenter);
    sample->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    sample->setAutoFillBackground(true);
    sample->setFixedHeight(4 * fontMetrics().height()); // large fonts are cut, the form keeps its size
    field("sample", {}, sample);
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}

void TFrmFonte::refresh()
{
    sample->setFont(screenFont(chosen));
    QPalette colors = sample->palette();
    colors.setColor(QPalette::WindowText, QColor(toRgb(chosen.color)));
    colors.setColor(QPalette::Window, Qt::white);
    sample->setPalette(colors);
}
