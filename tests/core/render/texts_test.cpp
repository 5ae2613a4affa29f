#include "recordingcanvas.h"

#include "render/renderers.h"

#include <QTest>

namespace {

const QString Paragraph = QStringLiteral("Prezado cliente, o vencimento desta fatura é no dia 15. Após essa data serão "
                                         "cobrados multa de 2% e juros de mora de 0,033% ao dia.\nObrigado!");

RenderState stateAt(int dpi)
{
    RenderState state;
    state.RenderDpiX = state.RenderDpiY = dpi;
    return state;
}

TobLabel labelOf(const QString &text, int width = 100, int height = 20)
{
    TobLabel label;
    label.FontName = QStringLiteral("Arial");
    label.Text = text;
    label.Width = width;
    label.Height = height;
    return label;
}

// A label of a size in 1/96 inch, as a page at some resolution has it.
TobLabel scaled(TobLabel label, int dpi)
{
    label.LayoutWidth = label.Width;
    label.LayoutHeight = label.Height;
    const auto dots = [&](int &units) { units = (units * dpi + 95) / 96; };
    dots(label.Left);
    dots(label.Top);
    dots(label.Width);
    dots(label.Height);
    return label;
}

QStringList wrapped(const TobLabel &label)
{
    return WrapLabelText(label, 1200).split(QStringLiteral("\r\n"));
}

} // namespace

class TextsTest : public QObject
{
    Q_OBJECT

private slots:
    void linesBreakAlikeOnEveryDevice_data()
    {
        QTest::addColumn<int>("width");
        QTest::addColumn<int>("size");
        QTest::addColumn<int>("rotation");
        QTest::addColumn<char>("border");
        QTest::addColumn<int>("spacing");
        for (int width = 60; width < 400; width += 17)
            for (const int size : {6, 10, 13})
                QTest::addRow("%d points in %d", size, width)
                    << width << size << width % 4 * 90 << (width % 3 ? 'N' : 'S') << (width % 5 ? 0 : -2);
    }
    void linesBreakAlikeOnEveryDevice()
    {
        QFETCH(int, width);
        QFETCH(int, size);
        QFETCH(int, rotation);
        QFETCH(char, border);
        QFETCH(int, spacing);
        TobLabel label = labelOf(Paragraph, width, 2000);
        if (rotation % 180)
            std::swap(label.Width, label.Height);
        label.Rotation = rotation;
        label.FontSize = size;
        label.Border = border;
        label.CharSpacing = spacing;
        label.WordWrap = 'S';
        QStringList first;
        for (const int dpi : {96, 120, 203, 300, 600, 1200}) {
            RecordingCanvas canvas(dpi);
            RenderState state = stateAt(dpi);
            DrawLabel(state, scaled(label, dpi), canvas);
            if (first.isEmpty())
                first = canvas.textsOnly();
            QCOMPARE(canvas.textsOnly(), first);
            QVERIFY(first.size() > 1);
            // Also without the stored size, which is then worked out from the dots.
            TobLabel bare = scaled(label, dpi);
            bare.LayoutWidth = bare.LayoutHeight = -1;
            canvas.texts.clear();
            DrawLabel(state, bare, canvas);
            QCOMPARE(canvas.textsOnly(), first);
        }
    }

    void textTakesTheSameRoomOnEveryDevice()
    {
        const QString text = QStringLiteral("Ação nº 1.234,56 para Wilson");
        const double inches = MeasureText(stateAt(600), labelOf({}), text).width() / 600.0;
        for (const int dpi : {96, 203, 300, 1200}) {
            const double width = MeasureText(stateAt(dpi), labelOf({}), text).width();
            QVERIFY(qAbs(width - inches * dpi) <= 1);
        }
    }

    void wrapping()
    {
        // Wide enough for the first word, the blank and one more letter.
        TobLabel label = labelOf(QStringLiteral("casa vida"));
        label.Width = MeasureText(stateAt(96), label, u"casa v").width();
        QCOMPARE(wrapped(label), QStringList({"casa", "vida", ""}));

        label.Text = QStringLiteral("casaverde");
        QCOMPARE(wrapped(label), QStringList({"casav", "erde", ""}));

        label.Text = QStringLiteral("ab..cccccc");
        label.Width = MeasureText(stateAt(96), label, u"ab..ccc").width();
        QCOMPARE(wrapped(label).mid(0, 2), QStringList({"ab", ".ccccc"}));

        label.Text = QStringLiteral("um\ndois\r\n\r\n  fim  ");
        label.Width = 1000;
        QCOMPARE(wrapped(label), QStringList({"um", "dois", "", "fim", ""}));

        label.Text = QStringLiteral("casa") + QString(40, u' ') + QStringLiteral("\n\nvida");
        label.Width = 50;
        QCOMPARE(wrapped(label).mid(1), QStringList({"", "vida", ""}));

        label.Text = QStringLiteral("estreito");
        label.Width = 1; // no letter fits: one a line, and it comes to an end
        QCOMPARE(wrapped(label).size(), 9);
    }

    void automaticSize()
    {
        RenderState state = stateAt(96);
        const QSize x = MeasureText(state, labelOf({}), u"X");
        TobLabel label = labelOf(QStringLiteral("Total"));
        label.Alignment = 3;
        QVERIFY(AutoSizeLabel(state, label));
        QCOMPARE(GetLabelStoredSize(label), MeasureText(state, label, u"Total"));
        QCOMPARE(label.Alignment, 1);
        QVERIFY(!AutoSizeLabel(state, label));

        label.Rotation = 90;
        QVERIFY(AutoSizeLabel(state, label));
        QCOMPARE(GetLabelStoredSize(label), MeasureText(state, label, u"Total").transposed());

        label = labelOf(QStringLiteral("a\nbc"));
        AutoSizeLabel(state, label, 3);
        QCOMPARE(label.Height, 3 * x.height());
        label.LineSpacing = 200;
        AutoSizeLabel(state, label, 3);
        QCOMPARE(label.Height, x.height() + 40);

        label = labelOf({});
        label.Checked = 'N';
        AutoSizeLabel(state, label);
        const QSize a = MeasureText(state, label, u"A");
        QCOMPARE(GetLabelStoredSize(label), QSize(a.width() + a.height() + a.height() / 2, a.height()));

        label = labelOf(QStringLiteral("123"));
        label.Border = 'S';
        label.FormatBorder = 1;
        label.CharSpacing = 5; // a comb has cells of its own
        AutoSizeLabel(state, label);
        label.FontName = QStringLiteral("Courier New");
        QCOMPARE(label.Width, MeasureText(state, label, u"123123").width());

        label = labelOf(QStringLiteral("FIM"));
        label.CharSpacing = 5; // the last letter is wider than its cell
        AutoSizeLabel(state, label);
        QCOMPARE(label.Width, 2 * 5 + MeasureText(state, label, u"M").width());

        // A label as wide as its text never breaks, whatever the device.
        for (const int dpi : {96, 300, 600}) {
            for (const int spacing : {0, -3, 6, 15, 1050}) {
                state = stateAt(dpi);
                label = labelOf(QStringLiteral("Flores,1.024"));
                label.CharSpacing = spacing;
                label.Border = spacing >= 0 ? 'S' : 'N';
                AutoSizeLabel(state, label, spacing == 0 ? 2 : 1);
                label.WordWrap = 'S';
                RecordingCanvas canvas(dpi);
                DrawLabel(state, label, canvas);
                QCOMPARE(canvas.textsOnly().join(QString()), label.Text);
                QCOMPARE(canvas.texts.last().at.y(), 0);
            }
        }
    }

    void spacing()
    {
        const RenderState state = stateAt(96);
        const TobLabel font = labelOf({});
        QCOMPARE(MeasureText(state, font, u"abcd", 1, 0, 150).width(), 8);
        QCOMPARE(MeasureText(state, font, u"abcd", 1, 0, 15).width(), 60);
        QCOMPARE(MeasureText(state, font, u"abcd", 1, 0, -3).width(), MeasureText(state, font, u"abcd").width() + 12);
        QCOMPARE(MeasureText(state, font, u"abcd", 1, 90, 15), MeasureText(state, font, u"abcd"));
        QCOMPARE(MeasureText(state, font, u"abcd", 1, 180, 15).width(), 60); // a page drawn upside down
        QCOMPARE(CorrectFontMetrics(10, 100, 96, 'N'), 98);
        QCOMPARE(CorrectFontMetrics(10, 100, 96, 'S'), 86);
        QCOMPARE(CorrectFontMetrics(10, 100, 192, 'N'), 196);
    }

    void linesStandWhereTheyAreAligned()
    {
        RenderState state = stateAt(96);
        TobLabel label = labelOf(QStringLiteral("um\ndois\ntres"), 200, 100);
        const int height = MeasureText(state, label, u"X").height();
        const auto tops = [&] {
            RecordingCanvas canvas;
            DrawLabel(state, label, canvas);
            QList<int> values;
            for (const auto &text : canvas.texts)
                values += text.at.y();
            return values;
        };
        QCOMPARE(tops(), QList<int>({0, height, 2 * height}));
        label.VAlignment = 2;
        QCOMPARE(tops(), QList<int>({100 - 3 * height, 100 - 2 * height, 100 - height}));
        label.VAlignment = 3;
        QCOMPARE(tops()[0], (100 - 3 * height) / 2);
        label.LineSpacing = 250;
        QCOMPARE(tops(), QList<int>({12, 37, 62}));
    }

    void dotsLeaveTheTextInItsLabel()
    {
        for (const int alignment : {1, 2, 3}) {
            RenderState state = stateAt(300);
            TobLabel label = scaled(labelOf(QStringLiteral("cem reais"), 150, 50), 300);
            label.WordWrap = 'X';
            label.VAlignment = alignment;
            RecordingCanvas canvas(300);
            DrawLabel(state, label, canvas);
            QVERIFY(canvas.texts[0].text.startsWith(QStringLiteral("cem reais..")));
            QVERIFY(canvas.texts[0].at.y() >= 0);
            QVERIFY(canvas.texts.size() >= 3);
        }
    }

    void noRoomBetweenTheMargins()
    {
        RenderState state = stateAt(96);
        TobLabel label = labelOf(QStringLiteral("abc"), 5, 20);
        label.Border = 'S';
        RecordingCanvas canvas;
        DrawLabel(state, label, canvas);
        QVERIFY(canvas.texts.isEmpty());
    }

    void combsLeaveOutBlanksAround()
    {
        RenderState state = stateAt(96);
        TobLabel label = labelOf(QStringLiteral("  12 "), 160, 20);
        label.FormatBorder = 1;
        for (const int alignment : {1, 2}) {
            label.Alignment = alignment;
            RecordingCanvas canvas;
            DrawWrappedLabel(state, label, canvas);
            const auto &outer = alignment == 1 ? canvas.texts.first() : canvas.texts.last();
            QCOMPARE(outer.at.x() < 8, alignment == 1);
            QCOMPARE(outer.at.x() > 160 - 16, alignment == 2);
        }
    }

    // Only lines that wrapping has ended are stretched; "@1@" asks for the last one too.
    void justified()
    {
        RenderState state = stateAt(600);
        TobLabel label = scaled(labelOf(QStringLiteral("aa bb cc dd ee ff gg"), 60, 200), 600);
        label.Alignment = 4;
        label.WordWrap = 'S';
        const auto ends = [&] {
            RecordingCanvas canvas(600);
            DrawLabel(state, label, canvas);
            QMap<int, int> right;
            for (const auto &text : canvas.texts)
                right[text.at.y()] = text.at.x() + text.width;
            return right.values();
        };
        const QList<int> plain = ends();
        QVERIFY(plain.size() > 1);
        for (int i = 0; i + 1 < plain.size(); ++i)
            QCOMPARE(plain[i], label.Width);
        QVERIFY(plain.last() < label.Width);
        label.Text += QStringLiteral("@1@ ");
        QCOMPARE(ends().last(), label.Width);
    }

    void borders()
    {
        RenderState state = stateAt(96);
        TobLabel label = labelOf({}, 100, 20);
        const auto lines = [&] {
            RecordingCanvas canvas;
            DrawLabel(state, label, canvas);
            return canvas.lines;
        };
        label.Border = 'X';
        QCOMPARE(lines().size(), 0);
        label.Text = QStringLiteral("x");
        QCOMPARE(lines().size(), 4);
        label.Border = 'S';
        label.Text.clear();
        label.FormatBorder = 7;
        label.Rotation = 90;
        QCOMPARE(lines().size(), 2);
        QCOMPARE(lines()[0].from, QPoint(0, 0));
        QCOMPARE(lines()[1].from, QPoint(2, 0));
    }

    void hiddenTexts()
    {
        RenderState state = stateAt(96);
        TobLabel label = labelOf(QStringLiteral("x"), 100, 20);
        label.Left = label.Top = 10;
        label.Visible = 'P';
        RecordingCanvas canvas;
        state.PrintingToPrinter = true;
        DrawLabel(state, label, canvas);
        QVERIFY(canvas.texts.isEmpty());
        state.DesignMode = true;
        DrawLabel(state, label, canvas);
        QCOMPARE(canvas.texts.size(), 1);
    }

    void styleTags_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<char>("flag");
        QTest::addColumn<char>("expected");
        QTest::newRow("no tag keeps the label's") << "abc" << 'S' << 'S';
        QTest::newRow("on") << "a{/B}bc" << 'N' << 'S';
        QTest::newRow("off") << "a{/b}bc" << 'S' << 'N';
        QTest::newRow("on, then off") << "{/B}a{/b}bc" << 'N' << 'N';
        QTest::newRow("off, then on") << "{/b}a{/B}bc" << 'N' << 'S';
    }
    void styleTags()
    {
        QFETCH(QString, text);
        QFETCH(char, flag);
        QFETCH(char, expected);
        TobLabel label = labelOf(text + QStringLiteral("{/i}{/U}"));
        label.Bold = flag;
        const TobRetLabel style = ApplyInlineStyleTags(label);
        QCOMPARE(style.Text, QStringLiteral("abc"));
        QCOMPARE(style.Bold, expected);
        QCOMPARE(style.Underline, 'S');
    }

    void searchHits_data()
    {
        QTest::addColumn<QString>("wanted");
        QTest::addColumn<bool>("whole");
        QTest::addColumn<bool>("exact");
        QTest::addColumn<QStringList>("found");
        QTest::newRow("a part marks its word") << "ÇÃ" << false << false << QStringList{"Ação", "AÇÃO"};
        QTest::newRow("letter case") << "ação" << false << true << QStringList{};
        QTest::newRow("no whole word") << "aç" << true << false << QStringList{};
        QTest::newRow("whole words") << "ação" << true << false << QStringList{"Ação", "AÇÃO"};
        QTest::newRow("several words") << "10 ação" << false << false << QStringList{"10 AÇÃO"};
    }
    void searchHits()
    {
        QFETCH(QString, wanted);
        QFETCH(bool, whole);
        QFETCH(bool, exact);
        QFETCH(QStringList, found);
        const QString text = QStringLiteral("Ação de 10 AÇÃO;");
        for (const int rotation : {0, 90, 180, 270}) {
            RenderState state = stateAt(300);
            state.SearchActive = true;
            state.SearchText = wanted;
            state.SearchWholeWord = whole;
            state.SearchCaseSensitive = exact;
            TobLabel label = labelOf(text, 600, 600);
            label.Rotation = rotation;
            RecordingCanvas canvas(300);
            DrawLabel(state, label, canvas);
            QCOMPARE(state.SearchHits.size(), found.size());
            for (int i = 0; i < found.size(); ++i) {
                const QSize size = MeasureText(state, label, found[i]);
                const QRect box = state.SearchHits[i];
                const QRect upright = rotation % 180 ? box.transposed() : box;
                QVERIFY(qAbs(upright.width() - size.width()) <= 1);
                QCOMPARE(upright.height(), size.height());
            }
            if (rotation == 180 && !found.isEmpty() && found[0] == QStringLiteral("Ação"))
                QCOMPARE(state.SearchHits[0].bottomRight(), QPoint(599, 599));
        }
    }
};

QTEST_MAIN(TextsTest)
#include "texts_test.moc"
