#include "controls/numedit.h"
#include "dialogs/banks.h"
#include "dialogs/chartvalues.h"
#include "dialogs/pictures.h"
#include "finding.h"
#include "platform/messages.h"
#include "programfolder.h"

#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

// Pictures and bank data of objects.
class ObjectContentsTest : public QObject
{
    Q_OBJECT

    static void confirm(const QWidget &form) { find(form, "btnconfirma")->click(); }
    static QImage striped(int width, int height)
    {
        QImage image(width, height, QImage::Format_RGB32);
        image.fill(Qt::white);
        for (int x = 0; x < width; ++x)
            image.setPixel(x, 0, qRgb(200, 0, 0));
        return image;
    }

private slots:
    void init()
    {
        told = new ScriptedMessages;
        installMessages(std::unique_ptr<Messages>(told));
    }
    void cleanupTestCase() { installMessages(nullptr); }

    void frameOfAPicture()
    {
        DesignerSettings settings;
        settings.MeasureUnit = MeasureUnit::Centimetres;
        ImageStyle style{.size = {80, 80}, .stretch = 'S', .picture = "as it was"};
        TFrmImagem dialog(style, Picture(striped(8, 8)), false, settings);
        dialog.show();
        auto *width = find<QLineEdit>(dialog, "HSIZE");
        QCOMPARE(width->text(), "0.833"); // inches stand in for centimetres
        width->clear();
        confirm(dialog);
        QVERIFY(dialog.isVisible()); // nothing is no number
        QCOMPARE(told->said.size(), 1);
        QTest::keyClicks(width, "0,5");
        find<QRadioButton>(dialog, "vtstretch1")->click();
        confirm(dialog);
        QVERIFY(!dialog.isVisible());
        QCOMPARE(style.size, QSize(48, 80));
        QCOMPARE(style.stretch, 'N');
        QCOMPARE(style.picture, "as it was");
        QCOMPARE(settings.MeasureUnit, int(MeasureUnit::Centimetres));
    }

    void pictureIsChosenTurnedAndSaved()
    {
        const QString file = folder.at("foto.bmp"), saved = folder.at("copia");
        QVERIFY(striped(30, 20).save(file));
        DesignerSettings settings;
        ImageStyle style{.size = {80, 80}, .stretch = 'S', .picture = {}};
        TFrmImagem dialog(style, Picture(striped(8, 8)), false, settings);
        dialog.show();
        told->files = {folder.at("foto.png"), file, saved, saved};
        find(dialog, "btnselimagem")->click();
        QCOMPARE(told->said.last(), "Arquivo de imagem não aceito");
        find(dialog, "btnselimagem")->click();
        find(dialog, "btnrotmais")->click();
        find(dialog, "btnsalvar")->click();
        QCOMPARE(QImage(saved + ".bmp").size(), QSize(20, 30));
        QVERIFY(QFile::remove(saved + ".bmp") && striped(1, 1).save(saved + ".bmp"));
        auto *height = find<QLineEdit>(dialog, "VSIZE");
        height->selectAll();
        QTest::keyClicks(height, "30"); // as it is
        told->answers = {Answer::No};
        find(dialog, "btnsalvar")->click();
        QCOMPARE(QImage(saved + ".bmp").size(), QSize(1, 1));
        confirm(dialog);
        QCOMPARE(style.size, QSize(20, 30));
        const auto picture = Picture::fromBytes(style.picture);
        QVERIFY(picture && picture->image().pixelColor(19, 15) == QColor(200, 0, 0)); // the first row is at the right
        QCOMPARE(settings.PictureFolder, QFileInfo(file).absolutePath());
    }

    void bankItems()
    {
        const QList<FieldSlot> fields{{.name = "VALOR", .type = FieldType::Float, .decimals = 2}};
        auto list = BankList::open({}, BankText::Text);
        QVERIFY(list && list->size() > 1 && list->banks().size() > 1);
        TFrmDigitaTextBank dialog(*list, fields);
        dialog.show();
        auto *items = find<QListWidget>(dialog, "CheckListBox1");
        items->setCurrentRow(0);
        QTimer::singleShot(0, [this] {
            QWidget *item = QApplication::activeModalWidget();
            auto *fields = find<QListWidget>(*item, "vtcampos");
            fields->setCurrentRow(0, QItemSelectionModel::NoUpdate); // as the focus does
            confirm(*item);
            QCOMPARE(told->said, QStringList("Nenhum Campo foi selecionado"));
            fields->setCurrentRow(0);
            confirm(*item);
        });
        find(dialog, "btnassocia")->click();
        QCOMPARE(list->item(0).association, "[VALOR]");
        QCOMPARE(items->item(0)->checkState(), Qt::Checked);

        const QString bank = list->bank();
        told->answers = {Answer::No, Answer::Yes};
        auto *banks = find<QComboBox>(dialog, "vtbank");
        banks->setCurrentIndex(1);
        QCOMPARE(banks->currentText(), bank);
        QVERIFY(list->hasAssociations());
        told->answers = {Answer::No, Answer::Yes};
        confirm(dialog); // with items that have no value yet
        QVERIFY(dialog.isVisible());
        QCOMPARE(items->currentRow(), 1);
        banks->setCurrentIndex(1);
        QCOMPARE(list->bank(), banks->itemText(1));
        QVERIFY(!list->hasAssociations());
        find(dialog, "btncancela")->click();
        QCOMPARE(list->bank(), bank);
    }

    void fixedBankValues()
    {
        const auto typed = [this](const BankItem &item, const char *box, const QString &text) {
            QString association = "[FALTA]";
            TFrmValorBank dialog(association, item, {});
            dialog.show();
            (void)QTest::qWaitForWindowActive(&dialog);
            find<QRadioButton>(dialog, "tipo1")->click();
            auto *edit = find<QLineEdit>(dialog, box);
            edit->setFocus();
            edit->selectAll();
            QTest::keyClicks(edit, text);
            confirm(dialog);
            return association;
        };
        QCOMPARE(typed({"", u'N', 20}, "vtvalor", "12345678901234567"), "00012345678901234567"); // beyond a double
        QCOMPARE(typed({"", u'S', 5}, "vtstring", "12"), "12000");
        QCOMPARE(typed({"", u'D', 8}, "vtdate", "31/12/2009"), "31122009");
        QCOMPARE(typed({"", u'F', 5, 2}, "vtvalor", "1234"), "[FALTA]"); // never without its first digits
        QCOMPARE(typed({"", u'F', 10, 2}, "vtvalor", "1.234,56"), "1234.56");
        QCOMPARE(typed({"", u'F', 10, 2}, "vtvalor", "1234,567"), "[FALTA]");
    }

    void chartRows()
    {
        FieldRecord field;
        field.value = "String,Float";
        field.valueText = "\"a\";1;255\r\n\"b\";2;-1\r\n";
        field.lines = 3;
        field.size = 1;
        TFrmDigitaGraph dialog(field);
        dialog.show();
        QTimer::singleShot(0, [] {
            QWidget *row = QApplication::activeModalWidget();
            find<QLineEdit>(*row, "vtxstring")->setText("novo");
            find<QLineEdit>(*row, "vtxstring")->insert(";"); // parts the values of a row
            find<QLineEdit>(*row, "NumEdit1")->setFocus();
            find<TNumEdit>(*row, "NumEdit1")->SetValue(12.5);
            confirm(*row);
        });
        find(dialog, "btndepois")->click();
        find(dialog, "btndepois")->click(); // there are as many as the field has lines
        QCOMPARE(told->said, QStringList("Número máximo de linhas já programado"));
        confirm(dialog);
        QCOMPARE(field.valueText, "\"a\";1.00;255\r\n\"novo\";12.50;-1\r\n\"b\";2.00;-1\r\n");
    }

private:
    ProgramFolder folder;
    ScriptedMessages *told = nullptr;
};

QTEST_MAIN(ObjectContentsTest)
#include "objectcontents_test.moc"
