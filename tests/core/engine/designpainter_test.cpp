#include "engine/designpainter.h"
#include "recordingcanvas.h"
#include "testdocument.h"

#include <QTest>

class DesignPainterTest : public QObject
{
    Q_OBJECT

private slots:
    // Data are not there yet: something stands in for them, whatever is hidden from the printer too.
    void whatStandsForTheData()
    {
        TestDocument document("project T\npage P\n    ROTATION = 180\n" // printed upside down, designed upright
                              "field NOME String 20\n    sample = Maria\nfield OBS Memo 20x2\n"
                              "Edit 10,0 99x20 NOME\n    RESULTMASK = Maria\n"
                              "Label 10,20 99x20 oculto\n    VISIBLE = N\n"
                              "Expression 10,40 99x20 [NOME] & '!'\n"
                              "ViaText 10,60 99x20 x\n    VARLABEL = Cliente\n    | Arquivo\n"
                              "ViaText 10,80 99x20 x\n    VARLABEL =\n    DESCRIPTION = Vias\n"
                              "FileImage 10,100 99x20 NOME\n    RESULTMASK = @nada.png\n",
                              "");
        RecordingCanvas canvas;
        DesignPainter(*document.layout, 0, canvas, document.pictures).DrawObjects();
        QCOMPARE(canvas.textsOnly(), QStringList({"Maria", "oculto", "Expression1", "Cliente", "Vias"}));
        QCOMPARE(canvas.texts[0].degrees, 0);
        QVERIFY(canvas.texts[0].at.x() >= 10 && canvas.texts[0].at.x() < 20);
        QCOMPARE(canvas.pictures.size(), 1);
    }

    // What is stored doesn't depend on the screen that it was drawn on.
    void sizesThatFollowFromTheContent()
    {
        TestDocument document("field NOME String 20\nfield B BarCode 8\n    TYPECODBAR = Code39\n"
                              "field P BarCode 20\n    TYPECODBAR = Pdf417\n"
                              "Label 0,0 300x40 curto\n    AUTOSIZE = S\nLabel 0,0 300x40 curto\n"
                              "BarCode 0,0 10x30 B\n    RESULTMASK = 12345678\n"
                              "BarCode 0,0 10x30 B\n    RESULTMASK = 12345678\n    ROTATION = 90\n"
                              "BarCode 0,0 10x10 P\n    RESULTMASK = abc\n    VARLABEL = 2412010103\n"
                              "VarImage 0,0 10x10 NOME\nBox 0,0 70x30\n",
                              "");
        const QList<QSize> expected{{},       {300, 40}, {16 * 8, 30}, {10, 16 * 8}, {17 * 12 + 35, 24 * 3},
                                    {80, 80}, {70, 30}};
        QList<QSize> found[2];
        for (int i = 0; i < 2; ++i) {
            RecordingCanvas canvas(96 << i);
            DesignPainter painter(*document.layout, 0, canvas, document.pictures);
            for (const ObjectLayout &object : document.layout->pages[0].objects)
                found[i] += painter.DrawObject(object);
        }
        QCOMPARE(found[1], found[0]);
        QVERIFY(found[0][0].width() < 60 && found[0][0].height() < 30);
        QCOMPARE(found[0].mid(1), expected.mid(1));
    }

    // An edit compiles what it has changed; the others and their pictures stay as they are.
    void editedObjects()
    {
        TestDocument document("Label 0,0 99x20 um\nLabel 0,20 99x20 dois\n", "");
        ProjectLayout &layout = *document.layout;
        std::vector<ObjectRecord> objects{layout.pages[0].objects[0].record, layout.pages[0].objects[1].record};
        objects.push_back(objects[1]);
        objects[2].code = 99;
        objects[2].type = ObjectKind::Image;
        QImage logo(10, 10, QImage::Format_RGB32);
        logo.fill(Qt::red);
        objects[2].picture = *bmpBytes(logo);
        layout.setObjects(0, objects, {99});
        const QImage *decoded = &layout.pages[0].objects[2].picture.image();
        QCOMPARE(decoded->size(), logo.size());
        const auto shown = [&] {
            RecordingCanvas canvas;
            DesignPainter(layout, 0, canvas, document.pictures).DrawObjects();
            return canvas.textsOnly().join(' ');
        };
        objects[0].text = "tres";
        objects[2].left = 50;
        layout.setObjects(0, objects, {objects[0].code, objects[2].code});
        QCOMPARE(shown(), QStringLiteral("tres dois"));
        QCOMPARE(layout.pages[0].objects[2].record.left, 50);
        QCOMPARE(&layout.pages[0].objects[2].picture.image(), decoded);

        std::swap(objects[0], objects[1]); // brought to the front
        objects.pop_back();
        layout.setObjects(0, objects, {objects[1].code});
        QCOMPARE(shown(), QStringLiteral("dois tres"));
        layout.setObjects(0, {});
        QCOMPARE(shown(), QString());
    }
};

QTEST_MAIN(DesignPainterTest)
#include "designpainter_test.moc"
