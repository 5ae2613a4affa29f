#include "editor/maskimport.h"
#include "editorfixture.h"
#include "platform/canvas.h"
#include "store/columns.h"

#include <QBuffer>

// A mask text becomes objects of the open page, whose margins are 30 and 20 dots.
class MaskImportTest : public QObject
{
    Q_OBJECT
private slots:
    void objects();
    void numbersWithinTheirColumns();
    void whatStaysAfterAFault();
};

static Result<> import(OpenPage &page, QByteArray text)
{
    TTradutor translator;
    QBuffer mask(&text);
    return mask.open(QIODevice::ReadOnly) ? importMask(page.editor, translator, mask, [] { return true; })
                                          : Result<>(Error{mask.errorString()});
}

void MaskImportTest::objects()
{
    OpenPage page("Label 40,60 100x32 Antes\n");
    page.editor.select({1});
    VERIFY_DONE(import(page, ".fgline 1 1 1 2 3 1\n.frot 270\n.froundbox 1 1 2 0 50 0111 0\n.frot 0\n"
                             ".flt lt102 10U 12\n.fhdvd 0 0\nNome\n"));
    QCOMPARE(page.editor.selection(), QList<int>({1, 2, 3, 4}));
    QVERIFY(page.session.Modified);

    const ObjectRecord line = *page.editor.object(2), box = *page.editor.object(3), label = *page.editor.object(4);
    QCOMPARE(line.description, "Line1");
    QCOMPARE(page.box(2), QRect(126, 116, 1, 192));
    QCOMPARE(line.lineDirection, 1);
    QCOMPARE(line.lines[0].style, 1);
    QCOMPARE(line.lines[0].height, 3);

    QCOMPARE(page.box(3), QRect(126, 116, 192, 1));
    QCOMPARE(box.rotation, 270);
    QCOMPARE(box.brushStyle, 0);
    QCOMPARE(box.brushColor, 0xC0C0C0);
    QVERIFY(std::string({box.boxRoundLU, box.boxRoundRU, box.boxRoundRD, box.boxRoundLD}) == "SNNN");
    QCOMPARE(box.lines[4].style, int(PenStyle::Clear)); // no border

    // The text stands above the point where its base line begins, here in the margin.
    const int height = SizedFont::get("Times New Roman", 12, 96).height();
    QCOMPARE(page.box(4).topLeft(), QPoint(30, 20 - height + height / 4));
    QCOMPARE(page.box(4).height(), height);
    QVERIFY(label.width > 20 && label.width < 60);
    QCOMPARE(label.text, "Nome");
    QVERIFY(std::string({label.fontBold, label.fontItalic, label.autoSize, label.fontTransparent}) == "SNSS");

    // One command takes all that came in away, and one brings it back.
    VERIFY_DONE(page.editor.remove({2, 3, 4}));
    QCOMPARE(page.editor.objects().size(), 1);
    VERIFY_DONE(page.editor.undo(UndoJournal::Deleted));
    QCOMPARE(page.editor.objects().size(), 4);
}

void MaskImportTest::numbersWithinTheirColumns()
{
    OpenPage page;
    VERIFY_DONE(import(page, ".fgmold 1e9 -1e9 1e9 1 2000000000 0\n.flt lt11 19U 1e9\n.frot 45\n.fhdvd 1e9 0\nNome\n"));
    Dataset rows(page.session.tables()[ProjectTable::Objects]);
    QVERIFY(rows.first());
    QCOMPARE(rows.integer(OBJECTS::LEFT), 32767);
    QCOMPARE(rows.integer(OBJECTS::TOP), -32767);
    QCOMPARE(rows.integer(OBJECTS::WIDTH), 32767);
    QCOMPARE(rows.integer(OBJECTS::LINEHEIGHT1), 32767);
    QVERIFY(rows.next());
    QCOMPARE(rows.integer(OBJECTS::FONTSIZE), 999);
    QCOMPARE(rows.integer(OBJECTS::ROTATION), 0);
}

void MaskImportTest::whatStaysAfterAFault()
{
    OpenPage page;
    const auto imported = import(page, "Nome\n.fgbox 1 1 2 1\nRua\n");
    QVERIFY(!imported && !imported.error().silent);
    QCOMPARE(page.editor.selection(), QList<int>{1});
    QCOMPARE(page.editor.object(1)->text, "Nome");
}

QTEST_MAIN(MaskImportTest)
#include "maskimport_test.moc"
