#include "platform/files.h"

#include <QImage>

#include <cstdio>

namespace {

// The printer's cells at 600 x 300 dpi, the screen's at 96 dpi. Cells stand one under the other in this order.
constexpr char Order[] = "0123456789 ABCDE";
constexpr int Cells = 16;
constexpr QSize Cell(64, 46), SmallCell(12, 12), SmallStrip(13, 12 * Cells);
constexpr int Bar = 4, Narrow = 7, Wide = 12; // dots; gaps are measured from bar to bar
constexpr int Height = 34;
constexpr QPoint Corner((Cell.width() - 4 * Narrow - 2 * Wide - Bar) / 2, (Cell.height() - Height) / 2);

// "0 | 001100 | 5-93 | 0-35 65-100 ..." into its cell; false when that isn't what the line says.
bool drawCharacter(const QString &line, QImage &strip)
{
    QStringList parts = line.split(u'|');
    for (QString &part : parts)
        part = part.trimmed();
    const qsizetype index = QString::fromLatin1(Order).indexOf(parts[0]);
    if (parts.size() != 9 || parts[0].size() != 1 || index < 0 || parts[1].size() != 6 || parts[1].count(u'1') != 2)
        return false;
    int x = Corner.x();
    for (int bar = 0; bar < 7; ++bar) {
        for (const QString &part : parts[2 + bar].split(u' ', Qt::SkipEmptyParts)) {
            bool known[2];
            const int from = part.section(u'-', 0, 0).toInt(&known[0]), to = part.section(u'-', 1).toInt(&known[1]);
            if (!known[0] || !known[1] || from < 0 || to > 100 || from >= to)
                return false;
            const int top = qRound(from * Height / 100.0), bottom = qRound(to * Height / 100.0);
            for (int y = top; y < bottom; ++y)
                for (int dot = 0; dot < Bar; ++dot)
                    strip.setPixelColor(x + dot, int(index) * Cell.height() + Corner.y() + y, Qt::black);
        }
        if (bar < 6)
            x += parts[1][bar] == u'1' ? Wide : Narrow;
    }
    return true;
}

// Seven bars have no room in twelve dots: they run together there, and what people read is left.
QImage smaller(const QImage &strip)
{
    QImage small(SmallStrip, QImage::Format_RGB32);
    small.fill(Qt::white);
    for (int cell = 0; cell < Cells; ++cell) {
        const QImage one = strip.copy(0, cell * Cell.height(), Cell.width(), Cell.height())
                               .scaled(SmallCell, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        for (int y = 0; y < SmallCell.height(); ++y)
            for (int x = 0; x < SmallCell.width(); ++x)
                if (qGray(one.pixel(x, y)) < 190)
                    small.setPixelColor(x, cell * SmallCell.height() + y, Qt::black);
    }
    return small;
}

} // namespace

// makestrips NAME.bars FOLDER: draws the characters into FOLDER/NAME_i.bmp for printers and NAME_s.bmp for the screen.
int main(int argc, char **argv)
{
    if (argc != 3) {
        std::fputs("makestrips NAME.bars FOLDER\n", stderr);
        return 2;
    }
    const QString source = QString::fromLocal8Bit(argv[1]), target = QString::fromLocal8Bit(argv[2]);
    const auto text = readFile(source);
    if (!text) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(text.error().text));
        return 1;
    }
    QImage strip(Cell.width(), Cell.height() * Cells, QImage::Format_RGB32);
    strip.fill(Qt::white);
    int number = 0;
    for (const QString &line : QString::fromUtf8(*text).split(u'\n')) {
        ++number;
        if (!line.trimmed().isEmpty() && !line.startsWith(u'#') && !drawCharacter(line, strip)) {
            std::fprintf(stderr, "%s:%d: no character\n", argv[1], number);
            return 1;
        }
    }
    const QString name = target + u'/' + source.section(u'/', -1).section(u'.', 0, 0);
    const auto save = [](const QImage &image, const QString &file) {
        return image.convertToFormat(QImage::Format_Mono, Qt::ThresholdDither).save(file);
    };
    return save(strip, name + QLatin1String("_i.bmp")) && save(smaller(strip), name + QLatin1String("_s.bmp")) ? 0 : 1;
}
