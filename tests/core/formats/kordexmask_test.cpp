#include "formats/kordexmask.h"

#include <QBuffer>
#include <QtTest>

// Mask texts as people and programs wrote them over the years, faults included.
class KordexMaskTest : public QObject
{
    Q_OBJECT
private slots:
    void drawn_data();
    void drawn();
    void escapes_data();
    void escapes();
    void stateHoldsOn();
    void wrongNumbersEndIt();
    void givenUp();
};

namespace {

struct Read
{
    QStringList drawn;
    Result<> end;
};

QString frame(const VTOBMASC &drawn)
{
    return QStringLiteral("%1,%2 %3x%4 turned %5")
        .arg(drawn.place.x())
        .arg(drawn.place.y())
        .arg(drawn.size.width())
        .arg(drawn.size.height())
        .arg(drawn.rotation);
}

Read translate(TTradutor &translator, QByteArray text, int mostLines = 1000)
{
    QStringList drawn;
    QBuffer mask(&text);
    if (!mask.open(QIODevice::ReadOnly))
        qFatal("A buffer can't be opened");
    Result<> end = translator.Translate(
        mask, {.OnLineRead = [&] { return mostLines-- > 0 ? Result<>() : Error::givenUp(); },
               .OnLine =
                   [&](const VTOBLINE &line) {
                       drawn += QStringLiteral("%1 %2 pen %3/%4")
                                    .arg(line.isVertical ? "vertical" : "level", frame(line))
                                    .arg(line.style)
                                    .arg(line.thickness);
                       return Result<>();
                   },
               .OnBox =
                   [&](const VTOBBOX &box) {
                       QString round;
                       for (const bool corner : {box.roundLU, box.roundRU, box.roundRD, box.roundLD})
                           round += corner ? u'o' : u'-';
                       drawn += QStringLiteral("box %1 fill %2 pen %3/%4 %5")
                                    .arg(frame(box), box.fillColor ? QString::number(*box.fillColor, 16) : "none")
                                    .arg(box.style)
                                    .arg(box.thickness)
                                    .arg(round);
                       return Result<>();
                   },
               .OnLabel =
                   [&](const VTOBLABEL &label) {
                       drawn += QStringLiteral("%1 %2 %3%4%5 %6/%7 <%8>")
                                    .arg(frame(label), label.fontName)
                                    .arg(label.fontSize)
                                    .arg(label.bold ? "b" : "", label.italic ? "i" : "")
                                    .arg(label.alignment)
                                    .arg(label.vAlignment)
                                    .arg(label.text);
                       return Result<>();
                   }});
    return {drawn, end};
}

} // namespace

void KordexMaskTest::drawn_data()
{
    QTest::addColumn<QByteArray>("text");
    QTest::addColumn<QStringList>("drawn");
    const auto row = [](const char *name, const QByteArray &text, const QStringList &drawn) {
        QTest::newRow(name) << text << drawn;
    };
    row("lines", ".fgline 1 0.5 0 2 3 1\r\n.fgline 1 0.5 7 2 3 0\r\n",
        {"level 96,48 192x1 turned 0 pen 1/3", "vertical 96,48 1x192 turned 0 pen 0/3"});
    row("a line without all its numbers", ".fhdvd 1 1\n.fgline 1 1 0 2\n.fgline 1 1 0 2 3\n",
        {"level 96,96 0x0 turned 0 pen 0/1", "level 0,0 0x0 turned 0 pen 0/1"});
    row("frames", ".fgmold 1 1 2 1 4 2\n.froundmold 1 1 2 1 0111 5\n",
        {"box 96,96 192x96 turned 0 fill none pen 2/4 ----", "box 96,96 192x96 turned 0 fill none pen 0/5 ---o"});
    row("filled boxes; without a border there is no pen", ".fgbox 1 1 2 1 0 x 1\n.fgbox 1 1 2 1 3 x 0\n",
        {"box 96,96 192x96 turned 0 fill 0 pen 0/1 ----", "box 96,96 192x96 turned 0 fill c0c0c0 pen 5/1 ----"});
    row("filled boxes with round corners", ".froundbox 1 1 2 1 100 0110 1\n.froundbox 1 x 2 1 0 0 1\n",
        {"box 96,96 192x96 turned 0 fill 0 pen 0/1 o--o", "box 0,0 0x0 turned 0 fill ffffff pen 0/1 o---"});
    row("texts stand at the current position", ".fhdvd 1 2\n  Nome \t do  cliente\n%0\na b\n",
        {"96,192 0x0 turned 0 Arial 10 1/1 < Nome do cliente>", "96,192 0x0 turned 0 Arial 10 1/1 <%0>",
         "96,192 0x0 turned 0 Arial 10 1/1 <a b>"});
    row("labels", ".flabel 1 2 3 1 5 \"Total  geral\"\n.flabel 1 2 0 0 9 \"\"\n.flabel 1 2 0 0 77 a \\65\n.flabel 1\n",
        {"96,192 0x0 turned 0 Arial 10 3/3 <Total geral>", "96,192 0x0 turned 0 Arial 10 2/2 <>",
         "96,192 0x0 turned 0 Arial 10 1/1 <a \\65>", "0,0 0x0 turned 0 Arial 10 1/1 <>"});
    row("fonts", ".flt LT33 19u 12\nabcd\n.flt lt104 8U 9.5\nabcd\n.flt lt14 10U 0\nabcd\n.flt\nabcd\n",
        {"0,0 0x0 turned 0 Arial 12bi 1/1 <abcd>", "0,0 0x0 turned 0 Times New Roman 10bi 1/1 <abcd>",
         "0,0 0x0 turned 0 Courier New 10b 1/1 <abcd>", "0,0 0x0 turned 0 Arial 10 1/1 <abcd>"});
    row("offset and rotation hold for what follows",
        ".foffset 1 0.5\n.frot 89.6\n.fgline 0 0 0 1 1 0\n.fhdvd 1 1\n.frot\n.foffset 1\nabcd\n",
        {"level 96,48 96x1 turned 90 pen 0/1", "192,144 0x0 turned 0 Arial 10 1/1 <abcd>"});
    row("what draws nothing",
        "# comentário\n\n   \t \n.fgesc 1\n.FGLINE 1 1 0 1 1 0\n.outro 1\n.fimpgr bmp logo.bmp 300\n", {});
    row("numbers without end and with a comma", ".fhdvd 1e300 -1e300\nabcd\n.fhdvd 1,5 1\nabcd\n.fhdvd nan 1\nabcd\n",
        {"1000000,-1000000 0x0 turned 0 Arial 10 1/1 <abcd>", "0,0 0x0 turned 0 Arial 10 1/1 <abcd>",
         "0,0 0x0 turned 0 Arial 10 1/1 <abcd>"});
    row("text of an old editor", "abcd\x1A\0\0\0", {"0,0 0x0 turned 0 Arial 10 1/1 <abcd>"});
}

void KordexMaskTest::drawn()
{
    QFETCH(QByteArray, text);
    TTradutor translator;
    const Read read = translate(translator, text);
    QVERIFY(read.end);
    QTEST(read.drawn, "drawn");
}

void KordexMaskTest::escapes_data()
{
    QTest::addColumn<QString>("symbolSet");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("decoded");
    const auto row = [](const char *name, const QString &symbolSet, const QString &text, const QString &decoded) {
        QTest::newRow(name) << symbolSet << text << decoded;
    };
    row("accents", "12U", "Endere\\135o, S\\198o", "Endereço, São");
    row("another set", "8U", "Endere\\180o, S\\225o \\241", "Endereço, São  ");
    row("sets without a table end at 175", "19U", "\\135 \\199", "ç  ");
    row("no escapes", "12U", "C:\\DADOS\\", "C:\\DADOS\\");
    row("a backslash out of an escape begins another", "12U", "\\9265", "A");
    row("digits behind a number", "12U", "N\\16710", QStringLiteral("Nº10"));
    row("a number as long as an integer is not", "12U", "\\99999999999999999999", "c999999999999999999");
}

void KordexMaskTest::escapes()
{
    QFETCH(QString, symbolSet);
    QFETCH(QString, text);
    QTEST(decodeEscapes(text, symbolSet), "decoded");
}

void KordexMaskTest::stateHoldsOn()
{
    TTradutor translator;
    QVERIFY(translate(translator, ".fhdvd 1 1\n.flt lt12 12U 8\n").end);
    QCOMPARE(translate(translator, "\\135 a").drawn, QStringList{"96,96 0x0 turned 0 Courier New 8b 1/1 <ç a>"});
}

void KordexMaskTest::wrongNumbersEndIt()
{
    TTradutor translator;
    const Read read = translate(translator, "abcd\n.fgbox 1 1 2 1\nefgh\n");
    QCOMPARE(read.drawn.size(), 1);
    QVERIFY(!read.end && !read.end.error().silent);
    QCOMPARE(read.end.error().text, "Linha 2: faltam números no comando .fgbox");
}

void KordexMaskTest::givenUp()
{
    TTradutor translator;
    const Read read = translate(translator, "abcd\nefgh\nijkl\n", 2);
    QCOMPARE(read.drawn.size(), 2);
    QVERIFY(!read.end && read.end.error().silent);
}

QTEST_GUILESS_MAIN(KordexMaskTest)
#include "kordexmask_test.moc"
