#include "formats/contents.h"
#include "formats/framesize.h"

#include <QTest>

class ContentsTest : public QObject
{
    Q_OBJECT

private slots:
    void texts()
    {
        QCOMPARE(memoContent(u"one\ntwo and more\r\nthree\nfour", 3, 5), QStringList({"one", "two a", "three"}));
        QCOMPARE(memoContent(u"one", 0, 5), QStringList());
        QCOMPARE(copyTexts({"a", "b", "c"}, 2), QStringList({"a", "b"}));
        QCOMPARE(copyTexts({QString(300, 'x')}, 2), QStringList({QString(255, 'x'), ""}));
        QCOMPARE(groupItems({"", " b ", "  ", "d"}), QStringList({" b ", "d"}));
        QCOMPARE(groupItems(QStringList(25, "x")).size(), 20);
    }

    void typedSizes_data()
    {
        QTest::addColumn<int>("unit");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("shown");
        QTest::addColumn<int>("pixels");
        const int pixels = FrameSize::Pixels, inches = FrameSize::Inches;
        QTest::newRow("pixels") << pixels << "120"
                                << "120" << 120;
        QTest::newRow("too small") << pixels << "0"
                                   << "1" << 1;
        QTest::newRow("too large") << pixels << "5000"
                                   << "3600" << 3600;
        QTest::newRow("half a pixel") << pixels << "80,5"
                                      << "80" << 80;
        QTest::newRow("inches with a comma") << inches << "1,5"
                                             << "  1.500" << 144;
        QTest::newRow("inches with a point") << inches << " 1.5"
                                             << "  1.500" << 144;
        QTest::newRow("too few inches") << inches << "0"
                                        << "  0.010" << 1;
        QTest::newRow("too many inches") << inches << "9"
                                         << "  8.000" << 768;
        QTest::newRow("nothing") << pixels << ""
                                 << "" << 40;
        QTest::newRow("no number") << inches << "1,2.3"
                                   << "" << 40;
        QTest::newRow("endless") << pixels << "1e999"
                                 << "" << 40;
    }
    void typedSizes()
    {
        QFETCH(int, unit);
        QFETCH(QString, typed);
        QFETCH(QString, shown);
        FrameSize size({40, 30});
        QCOMPARE(bool(size.type(FrameSize::Width, FrameSize::Unit(unit), typed)), !shown.isEmpty());
        if (!shown.isEmpty())
            QCOMPARE(size.text(FrameSize::Width, FrameSize::Unit(unit)), shown);
        QTEST(size.pixels().width(), "pixels");
        QCOMPARE(size.pixels().height(), 30);
    }

    void steps_data()
    {
        QTest::addColumn<QSize>("from");
        QTest::addColumn<bool>("larger");
        QTest::addColumn<QSize>("to");
        QTest::addColumn<QString>("message");
        QTest::newRow("in proportion") << QSize(10, 5) << true << QSize(11, 6) << "";
        QTest::newRow("from nothing") << QSize(0, 0) << true << QSize(2, 2) << "";
        QTest::newRow("at the upper limit") << QSize(3500, 100) << true << QSize(3500, 100) << "Tamanho máximo";
        QTest::newRow("smaller") << QSize(100, 50) << false << QSize(95, 48) << "";
        QTest::newRow("at the lower limit") << QSize(100, 1) << false << QSize(100, 1) << "Tamanho mínimo";
    }
    void steps()
    {
        QFETCH(QSize, from);
        QFETCH(bool, larger);
        FrameSize size(from);
        const Result<> done = larger ? size.enlarge() : size.reduce();
        QTEST(size.pixels(), "to");
        QTEST(done ? QString("") : done.error().text, "message");
    }

    void framesOfNewPictures()
    {
        QCOMPARE(FrameSize::of({80, 40}).pixels(), QSize(80, 40));
        QCOMPARE(FrameSize::of({7200, 5400}).pixels(), QSize(3600, 2700));
        QCOMPARE(FrameSize::of({9, 90000}).pixels(), QSize(1, 3600));
    }

    void captions()
    {
        QCOMPARE(FrameSize({80, 96}).caption(FrameSize::Pixels), "( 80 x 96 ) pel");
        QCOMPARE(FrameSize({80, 96}).caption(FrameSize::Inches), "( 0.833 x 1.000 ) inc");
        QVERIFY(FrameSize::accepts(u"12", u','));
        QVERIFY(!FrameSize::accepts(u"1.2", u','));
        QVERIFY(!FrameSize::accepts(u"12", u'x'));
    }
};

QTEST_GUILESS_MAIN(ContentsTest)
#include "contents_test.moc"
