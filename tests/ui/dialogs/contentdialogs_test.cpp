#include "dialogs/expressions.h"
#include "dialogs/masks.h"
#include "dialogs/texteditors.h"
#include "finding.h"
#include "platform/messages.h"
#include "programfolder.h"
#include "render/renderers.h"

#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QTabWidget>
#include <QTest>
#include <QTextBlock>
#include <QTextLayout>
#include <QTimer>
#include <QToolButton>

// What objects and fields hold: masks, expressions, conditions and texts.
class ContentDialogsTest : public QObject
{
    Q_OBJECT

    static void confirm(const QWidget &form) { find(form, "btnconfirma")->click(); }

private slots:
    void init()
    {
        told = new ScriptedMessages;
        installMessages(std::unique_ptr<Messages>(told));
    }
    void cleanupTestCase() { installMessages(nullptr); }

    void masksAreBuiltFromChoices()
    {
        QString date = "DD/MM/AAAA";
        TFrmDateEditMask dates(date);
        dates.show();
        find<QComboBox>(dates, "Ano")->setCurrentIndex(2);
        find<QComboBox>(dates, "Mes")->setCurrentText("Março");
        QCOMPARE(find<QLabel>(dates, "exemplo")->text(), "01/Março");
        confirm(dates);
        QCOMPARE(date, "DD/MMMM/a");

        QString money = "\"R$\"9.999,99";
        TFrmFloatEditMask floats(money, 2, "123456");
        floats.show();
        QCOMPARE(find<QLabel>(floats, "exemplo")->text(), "R$1.234,56");
        find<QCheckBox>(floats, "ChkMoeda")->click();
        find<QComboBox>(floats, "SepMilhar")->setCurrentText(",");
        find<QRadioButton>(floats, "supzeros0")->click();
        confirm(floats);
        QCOMPARE(money, "#,###.##");

        QString text = "N,N";
        TFrmStringEditMask strings(text, "abc");
        strings.show();
        strings.findChild<QTabWidget *>()->setCurrentIndex(1);
        find(strings, "btnincluir")->click();
        find<QSpinBox>(strings, "vttamanho")->setValue(10);
        find(strings, "btnincluir")->click();
        find<QSpinBox>(strings, "vttamanho")->setValue(5);
        find<QComboBox>(strings, "vtalinhamento")->setCurrentText("Right");
        find<QSpinBox>(strings, "vtespaco")->setValue(0);
        confirm(strings);
        QCOMPARE(text, "@10,L,1,5,R,0");
    }

    void storedMasks()
    {
        QString mask = "00-00";
        TFrmNumericEditMask dialog(mask, "1234");
        dialog.show();
        auto *stored = find<RowsView>(dialog, "DBGrid1");
        const int before = stored->model()->rowCount();
        QVERIFY(!find(dialog, "btnexcmasc")->isEnabled()); // delivered with the system
        QTimer::singleShot(0, [] {
            QWidget *name = QApplication::activeModalWidget();
            find<QLineEdit>(*name, "Edit1")->setText("AAA");
            confirm(*name);
        });
        find(dialog, "btnincmascara")->click();
        QCOMPARE(stored->model()->rowCount(), before + 1);
        QCOMPARE(stored->currentIndex().row(), 0);
        told->answers = {Answer::Yes};
        find(dialog, "btnexcmasc")->click();
        QCOMPARE(stored->model()->rowCount(), before);
    }

    void expressions()
    {
        const QList<FieldSlot> fields{{.name = "NOME"}, {.name = "VALOR", .type = FieldType::Float}};
        QString expression = "[NOME]\r\n& [VALOR]";
        TFrmDigitaTextExpresson dialog(expression, fields);
        dialog.show();
        auto *box = find<QPlainTextEdit>(dialog, "edexpressao");
        confirm(dialog);
        QVERIFY(dialog.isVisible());
        QCOMPARE(told->said, QStringList("Tipos de Dados Incompatíveis"));
        QCOMPARE(box->textCursor().position(), 9); // at the number, on the second line

        find(dialog, "btnlimpa")->click();
        find<QListWidget>(dialog, "funcoes")->setCurrentRow(4);
        QTimer::singleShot(0, [] { confirm(*QApplication::activeModalWidget()); });
        find(dialog, "btnfuncoes")->click();
        find<QListWidget>(dialog, "fields")->setCurrentRow(1);
        find(dialog, "btnfields")->click();
        confirm(dialog);
        QVERIFY(!dialog.isVisible());
        QCOMPARE(expression, "Format_Float([VALOR],'9.999,99')");

        QString condition = "@EXP1=[VALOR]@OPER=>@EXP2=10@THEN='a@b'@ELSE=[FALTA]@END";
        TFrmdigitaiif iif(condition, fields);
        iif.show();
        QVERIFY(QTest::qWaitForWindowActive(&iif));
        confirm(iif);
        QCOMPARE(told->said.last(), "ELSE: Variável/Campo Inexistente: [FALTA]");
        QVERIFY(find<QPlainTextEdit>(iif, "EDELSE")->hasFocus());
        find<QPlainTextEdit>(iif, "EDELSE")->clear();
        confirm(iif);
        QCOMPARE(condition, "@EXP1=[VALOR]@OPER=>@EXP2=10@THEN='a@b'@ELSE=@END");
    }

    void textsOfSeveralParts()
    {
        QStringList lines{"um"};
        TFrmDigitaMemo memo(lines, 2, 3);
        memo.show();
        find<QPlainTextEdit>(memo, "Memo1")->setPlainText("abcdef\nxy\nz");
        confirm(memo);
        QCOMPARE(lines, QStringList({"abc", "xy"}));

        for (const QStringList &before : {QStringList{"primeira", "segunda", "terceira"}, QStringList{"uma"}}) {
            QStringList copies = before; // of a page that has two by now
            TFrmDigitaViaText via(copies, 2);
            via.show();
            find<QLineEdit>(via, "via2")->setText("outra");
            find(via, "btncancela")->click();
            QCOMPARE(copies, before);
        }

        GroupBoxChoice options{.title = "Sexo", .items = {"F", "M"}, .columns = 0};
        TFrmDigitaGroupBox group(options);
        group.show();
        QVERIFY(QTest::qWaitForWindowActive(&group));
        find<QLineEdit>(group, "item9")->setText("?");
        find<QLineEdit>(group, "item2")->setFocus();
        find<QToolButton>(group, "btnsobe")->click();
        find<QToolButton>(group, "btnsobe")->click(); // is at the top
        confirm(group);
        QCOMPARE(options.items, QStringList({"M", "F", "?"}));
        QCOMPARE(options.columns, 1);
    }

    void labelEditorKeepsItsZoom()
    {
        QString text = "uma linha";
        ObjectRecord label;
        label.wordWrap = 'S';
        label.width = 100;
        DesignerSettings settings;
        TFrmDigitaLabelWrap dialog(text, label, settings);
        dialog.show();
        auto *memo = find<QPlainTextEdit>(dialog, "Memo1");
        const int width = memo->width();
        find(dialog, "btn200")->click();
        QVERIFY(memo->width() > width * 3 / 2);
        QVERIFY(!find(dialog, "btn200")->isEnabled());
        find(dialog, "btncancela")->click();
        DesignerSettings again;
        again.load();
        QCOMPARE(again.LabelEditorDpi, 192);
    }

    void labelEditorBreaksAsThePageDoes()
    {
        QString text = "O pagamento deste documento depois do vencimento tem multa de dois por cento, e juros de mora "
                       "por dia de atraso, que o banco soma no caixa.";
        ObjectRecord label;
        label.wordWrap = 'S';
        label.fontName = "Arial";
        label.fontSize = 10;
        label.width = 230;
        DesignerSettings settings;
        const ObjectFont font{.FontName = label.fontName, .FontSize = label.fontSize};
        const auto fits = [&](const QString &line) {
            return MeasureText(RenderState(), font, line).width() <= label.width;
        };
        for (const int zoom : {96, 192, 288}) {
            settings.LabelEditorDpi = zoom;
            TFrmDigitaLabelWrap dialog(text, label, settings);
            dialog.show();
            const QTextBlock block = find<QPlainTextEdit>(dialog, "Memo1")->document()->begin();
            const QTextLayout &lines = *block.layout();
            QVERIFY(lines.lineCount() > 3);
            for (int i = 0; i < lines.lineCount(); ++i) {
                const QTextLine line = lines.lineAt(i);
                const int end = line.textStart() + line.textLength();
                const QString shown = text.mid(line.textStart(), line.textLength()).trimmed();
                QVERIFY2(fits(shown), qPrintable(shown));
                if (i + 1 < lines.lineCount())
                    QVERIFY2(!fits(shown + ' ' + text.mid(end).section(' ', 0, 0)), qPrintable(shown));
            }
        }
    }

private:
    ProgramFolder folder;
    ScriptedMessages *told = nullptr;
};

QTEST_MAIN(ContentDialogsTest)
#include "contentdialogs_test.moc"
