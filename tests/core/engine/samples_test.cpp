#include "codereaders.h"
#include "folders.h"
#include "formats/expressioncheck.h"
#include "platform/imagecanvas.h"
#include "platform/pdf.h"
#include "recordingcanvas.h"
#include "testdocument.h"

#include <QBuffer>
#include <QMutex>
#include <QPainter>
#include <QTest>

namespace {

const QString Samples = QStringLiteral(SOURCE_FOLDER "/samples/");
constexpr int Dpi = 300;

QImage pictureOf(TestDocument &document, int page)
{
    const PageGeometry &x = document.layout->pages[document.index[page].Page].page.x;
    QImage image(x.width * Dpi / 96, x.height * Dpi / 96, QImage::Format_RGB32);
    image.fill(Qt::white);
    ImageCanvas canvas(image, Dpi);
    document.draw(canvas, page);
    return image;
}

// A part of a page in 1/96 inch, with white around it as readers want it.
QImage cutOut(const QImage &page, const QRect &place)
{
    const auto dots = [](int value) { return value * Dpi / 96; };
    QImage part(dots(place.width() + 60), dots(place.height() + 60), QImage::Format_Grayscale8);
    part.fill(Qt::white);
    QPainter(&part).drawImage(dots(30), dots(30), page, dots(place.x()), dots(place.y()), dots(place.width()),
                              dots(place.height()));
    return part;
}

} // namespace

class SamplesTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;

private slots:
    // Several threads draw the pages of one document, and its file is the same as from one.
    void everySampleIsDrawn_data()
    {
        QTest::addColumn<int>("pages");
        QTest::newRow("invoice") << 9;
        QTest::newRow("labels") << 2;
        QTest::newRow("letter") << 6;
        QTest::newRow("barcodes") << 1;
    }

    void everySampleIsDrawn()
    {
        QFETCH(int, pages);
        TestDocument document(Samples + QTest::currentDataTag());
        QCOMPARE(document.index.count(), pages);
        const PageView view;
        QMutex guard;
        QStringList troubles;
        for (const PageLayout &page : document.layout->pages)
            for (const ObjectLayout &object : page.objects)
                if (object.record.type == ObjectKind::Expression)
                    if (const auto mistake = CheckExpression(object.record.varLabel.trimmed(), page.fieldSlots))
                        troubles += mistake->text; // the designer couldn't change it
        const auto exported = [&](int threads) {
            PdfSource source;
            source.parallel = true;
            source.sheet = [=](int page, PdfPage &) { return page < 30 * pages; };
            source.draw = [&](int page, Canvas &canvas) -> Result<> {
                const auto drawn = document.painter().DrawPage(page % pages, view, canvas);
                const QMutexLocker lock(&guard);
                troubles += drawn ? drawn->faultTexts() : QStringList(drawn.error().text);
                return {};
            };
            PdfOptions options;
            options.documentId = "sample";
            options.threads = threads;
            QBuffer file;
            file.open(QIODevice::WriteOnly);
            return writePdf(file, source, options) ? file.data() : QByteArray();
        };
        const QByteArray alone = exported(1);
        QVERIFY(alone.size() > 1000);
        QVERIFY(exported(4) == alone);
        QCOMPARE(troubles, QStringList());
    }

    void invoiceHasCopiesAndASlipThatScans()
    {
        TestDocument document(Samples + "invoice");
        QStringList files, expected;
        for (int page = 0; page < document.index.count(); ++page) {
            RecordingCanvas canvas(Dpi);
            document.draw(canvas, page);
            const QStringList texts = canvas.textsOnly();
            if (page % 3 < 2) {
                QVERIFY(texts.contains(page % 3 == 0 ? "1ª via - Cliente" : "2ª via - Arquivo"));
                continue;
            }
            const QStringList typed = texts.filter(QRegularExpression("^\\d{5}\\.\\d{5} .* \\d{14}$"));
            QCOMPARE(typed.size(), 1);
            const QString digits = QString(typed[0]).remove(QRegularExpression("\\D"));
            expected += digits.left(4) + digits.mid(32) + digits.mid(4, 5) + digits.mid(10, 10) + digits.mid(21, 10);
            files += folder.filePath(QStringLiteral("boleto%1.png").arg(page));
            pictureOf(document, page).save(files.last());
        }
        const Readings read(files);
        for (int i = 0; i < files.size(); ++i)
            QCOMPARE(read.zbar[files[i]], expected[i]);
    }

    void everyBarcodeIsReadBack()
    {
        TestDocument document(Samples + "barcodes");
        const QImage page = pictureOf(document, 0);
        PagePainter painter = document.painter();
        const PageData &data = **painter.ParsePage(0);
        QStringList files, expected, missed;
        for (const ObjectLayout &object : data.layout().objects) {
            static const QRegularExpression unreadable("^(ECTSymbol|Bolha|Cmc7)");
            const ObjectRecord &record = object.record;
            if (record.type != ObjectKind::BarCode || record.barcodeType.contains(unreadable))
                continue;
            const FieldValue *value = data.field(1, object.slot);
            expected += QString(value->lines.isEmpty() ? value->formatted : value->lines).remove('*');
            files += folder.filePath(record.barcodeType + ".png");
            cutOut(page, {record.left, record.top - 2, 240, 62}).save(files.last());
        }
        QCOMPARE(files.size(), 25);
        const Readings read(files);
        for (int i = 0; i < files.size(); ++i)
            if (read.zxing[files[i]] != expected[i] && read.zbar[files[i]] != expected[i])
                missed += files[i].section('/', -1) + ' ' + read.zxing[files[i]] + " / " + read.zbar[files[i]];
        QCOMPARE(missed, QStringList());
    }
};

QTEST_MAIN(SamplesTest)
#include "samples_test.moc"
