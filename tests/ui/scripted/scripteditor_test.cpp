#include "scripted/scripteditor.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "scripted/externalvariables.h"
#include "scripted/readermasks.h"
#include "scripted/scripttext.h"
#include "scripted/viewtext.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLabel>
#include <QListWidget>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

class ScriptEditorTest : public QObject
{
    Q_OBJECT
private slots:
    void init()
    {
        folder = std::make_unique<QTemporaryDir>();
        editing = {.DescFile = folder->filePath("lvwdefault.idw"), .ScriptFile = folder->filePath("script.sct")};
        editing.projectChanged = [this] { ++changes; };
        changes = 0;
        QVERIFY(replaceFile(editing.DescFile, "PAGE=PAGE1,N,3,2,\r\nFIELD=PAGE1,OBS,MEMO,60,12,0,\r\n"
                                              "FIELD=PAGE1,NOME,STRING,40,1,0,\r\n"));
        QVERIFY(replaceFile(editing.ScriptFile,
                            "@BEGIN_EXTPAR\r\nLOTE=@INTEGER,14,4,Lote,0\r\n@END_EXTPAR\r\n"
                            "@BEGIN_SCRIPT\r\nvwa := 'a\xA0\xE7';\r\nvwb := 2;\r\n@END_SCRIPT\r\n"));
        auto scripted = std::make_unique<ScriptedMessages>();
        said = scripted.get();
        former = installMessages(std::move(scripted));
        auto made = newScriptEditor(editing);
        QVERIFY(made);
        editor = std::move(*made);
        editor->show();
        text = editor->findChild<ScriptText *>("Memo1");
    }
    void cleanup()
    {
        editor.reset();
        installMessages(std::move(former));
    }

    void storesWhatWasRead()
    {
        QCOMPARE(changes, 0);
        click("btnconfirma");
        const auto stored = readScriptFile(editing.ScriptFile);
        QVERIFY(stored);
        QCOMPARE(stored->script, QStringList({QString("vwa := 'a\u00A0ç';"), "vwb := 2;"}));
        QCOMPARE(stored->extPar, QStringList{"LOTE=@INTEGER,14,4,Lote,0"});
        QCOMPARE(stored->intPar, QStringList({"FIELDS_SEP=|", "DECIMAL_POINT=.", "DATE_MASK=DDMMAAAA",
                                              "TIME_MASK=HHMMSS", "DATETIME_MASK=DDMMAAAAHHMMSS", "DECIMALS=2"}));
        editor->close();
        QCOMPARE(editor->result(), int(QDialog::Rejected));
        QCOMPARE(said->said, QStringList{"Alterações gravadas com sucesso!"});
    }

    // Other programs know two kinds of scripts. What their editor doesn't show stays in the file.
    void theLibraryEditsAsTextWhatItDoesntKnow()
    {
        editing.fromLibrary = true;
        QVERIFY(replaceFile(editing.ScriptFile, "@BEGIN_TYPEPAR\r\nTYPEFILE=DOZORUVOROR\r\n@END_TYPEPAR\r\n"
                                                "@BEGIN_SQL\r\n@DATABASE=A\r\n@END_SQL\r\n"));
        editor = std::move(*newScriptEditor(editing));
        QCOMPARE(editor->windowTitle(), "Script from Text");
        editor->show();
        click("btnconfirma");
        QCOMPARE(readScriptFile(editing.ScriptFile)->sql, QStringList{"@DATABASE=A"});
        QCOMPARE(*ReadScriptKind(editing.ScriptFile), ScriptKind::Dozoruvoror);
    }

    void closingAsksBeforeChangesAreLost()
    {
        text->InsertScriptText("x");
        said->answers = {Answer::Cancel, Answer::Yes};
        editor->close(); // by the title bar
        QVERIFY(editor->isVisible());
        QTest::keyClick(text, Qt::Key_Escape);
        QCOMPARE(editor->result(), int(QDialog::Accepted));
        QVERIFY(readScriptFile(editing.ScriptFile)->script[0].startsWith("xvwa"));
    }

    // What was stored lies in the work folder, which goes with a crash; only the project keeps it.
    void theProjectOfAStoredScriptIsSavedByItself()
    {
        bool isModified = false;
        int saved = 0;
        editing.projectChanged = [&] { isModified = true; };
        editing.isProjectModified = [&] { return isModified; };
        editing.saveProject = [&]() -> Result<> {
            isModified = false;
            ++saved;
            return {};
        };
        editing.saveEveryMinutes = 1;
        editing.saveAsks = false;
        editor = std::move(*newScriptEditor(editing));
        editor->show();
        for (QTimer *timer : editor->findChildren<QTimer *>())
            if (timer->interval() == 60'000)
                timer->start(5);
        QTest::qWait(30);
        QCOMPARE(saved, 0);
        editor->findChild<ScriptText *>("Memo1")->InsertScriptText("x");
        click("btnconfirma");
        QTRY_COMPARE(saved, 1);
        editor.reset();
    }

    void aMarkerOfTheFileIsShownAndNotStored()
    {
        text->setLines({"a", "@END_SCRIPT", "b"});
        click("btnconfirma");
        QCOMPARE(text->textCursor().selectedText(), "@END_SCRIPT");
        QCOMPARE(readScriptFile(editing.ScriptFile)->script.size(), 2);
        QVERIFY(said->said.value(0).contains("@END_SCRIPT"));
    }

    void insertions()
    {
        const auto choose = [this](const char *list, const QString &item) {
            auto *items = editor->findChild<QListWidget *>(list);
            QVERIFY(!items->findItems(item, Qt::MatchStartsWith).isEmpty());
            emit items->itemDoubleClicked(items->findItems(item, Qt::MatchStartsWith).first());
        };
        text->clear();
        choose("ListBox4", "*** Funções do tipo String");
        QCOMPARE(text->text(), "");
        choose("ListBox4", "Round");
        QCOMPARE(QGuiApplication::clipboard()->text(), "Round()");
        choose("ListBox2", "LOTE"); // between the parentheses
        QCOMPARE(text->text(), "Round(LOTE)");

        text->setLines({"a", "b"});
        text->select(3, 1); // a line end counts as two
        choose("ListBox4", "While");
        QCOMPARE(text->text(), "a\r\nWhile  do\r\nBegin\r\n\r\nEnd;\r\n");
        QCOMPARE(text->selectionStart(), 3 + 6);

        text->clear();
        editor->findChild<QComboBox *>("ComboBox4")->setCurrentText("REC6");
        choose("ListBox3", "OBS");
        choose("ListBox3", "NOME");
        QCOMPARE(text->text(), "PAGE1.REC6.OBS[1]PAGE1.REC6.NOME");

        text->clear();
        QTimer::singleShot(0, this, [] {
            QWidget *dialog = QApplication::activeModalWidget();
            QTest::keyClicks(dialog->findChild<QWidget *>("NumEdit1"), "3");
            dialog->findChild<QPushButton *>("Button1")->click();
        });
        choose("ListBox4", "GetDate");
        QCOMPARE(text->text(), "GetDate(S,3,0)");
    }

    void findsAndMovesLines()
    {
        text->setLines({"São", " Paulo", "são"});
        text->select(12, 0);
        QVERIFY(text->find("SÃO"));
        QCOMPARE(text->selectionStart(), 13);
        QVERIFY(text->find("SÃO")); // from the beginning
        QCOMPARE(text->selectionStart(), 0);
        QVERIFY(!text->find("RIO"));
        text->select(3, 4); // begins at the very end of a line
        text->moveLines(true);
        QCOMPARE(text->lines(), QStringList({" São", "  Paulo", "são"}));
        text->select(0, 12);
        text->moveLines(false);
        QCOMPARE(text->lines(), QStringList({"São", " Paulo", "são"}));
    }

    void aTestRunShowsThePlaceOfAMistake()
    {
        const QString input = folder->filePath("entrada.txt");
        QVERIFY(replaceFile(input, "a\r\n"));
        said->files = {input, input, input};
        text->setLines({"{ ação }", "vwa := 1;"});
        editor->findChild<ExternalVariables *>()->setLines({});
        click("btntesta");
        QCOMPARE(said->said.last(), "Script executado com sucesso");
        text->setLines({"WHILE ReadLn(S) <> EOF DO x := GetString(S, 1);"});
        editor->findChild<QLineEdit *>("vtFIELDS_SEP")->clear();
        click("btntesta");
        QVERIFY2(said->said.last().contains("não tem separador"), qPrintable(said->said.last()));
        text->setLines({"{ ação }", "vwa := 1;", "vwb := naotem;"});
        click("btntesta");
        QVERIFY2(text->textCursor().blockNumber() == 2, qPrintable(said->said.last()));
        QCOMPARE(readScriptFile(editing.ScriptFile)->script.size(), 2); // it stays as it was
        QVERIFY(QFileInfo::exists(editing.ScriptFile));
    }

    void readerMasks_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("after");
        QTest::newRow("the default gets a blank") << "DDMMAAAAHHMMSS"
                                                  << "DDMMAAAA HHMMSS";
        QTest::newRow("separators, another order") << "AA/MM/DD HH:MM"
                                                   << "AA/MM/DD HH:MM";
        QTest::newRow("hours alone") << "MM-DD-AAAA HH"
                                     << "MM-DD-AAAA HH";
    }
    void readerMasks()
    {
        QFETCH(QString, before);
        TFrmDateTimeMask dialog(before);
        dialog.show();
        dialog.findChild<QPushButton *>("Button1")->click();
        QTEST(before, "after");
    }

    void constants()
    {
        TFrmConstantes dialog;
        dialog.show();
        QCOMPARE(dialog.literal(), "''");
        dialog.findChild<QComboBox *>("vttipo")->setCurrentText("Numeric");
        QTest::keyClicks(dialog.findChild<QWidget *>("NumEdit1"), "120");
        QCOMPARE(dialog.literal(), "120.0");
        dialog.findChild<QComboBox *>("vttipo")->setCurrentText("Date");
        dialog.findChild<QPushButton *>("Button1")->click();
        QVERIFY(dialog.isVisible());
        QCOMPARE(said->said, QStringList{"Data não foi informada"});
    }

    void variablesKeepTheirLine_data()
    {
        QTest::addColumn<QString>("line");
        for (const char *line : {"VALOR=@FLOAT,14,3,Valor,1.5", "LOTE=$INTEGER,14,4,,12", "NUM=@NUMERIC,14,8,Num,12.0",
                                 "DIA=@DATE,8,0,Dia,36526.0", "NOME=@STRING,50,1,Nome,a, b,c"})
            QTest::newRow(line) << line;
    }
    void variablesKeepTheirLine()
    {
        QFETCH(QString, line);
        const ExternalParameter variable = ExternalParameter::fromLine(line);
        Tfrmincvar dialog({}, &variable);
        dialog.show();
        dialog.findChild<QPushButton *>("Button1")->click();
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
        QCOMPARE(dialog.line(), line);
    }
    void typedDefaultsTakeNoComma()
    {
        const ExternalParameter variable = ExternalParameter::fromLine("NOME=@STRING,50,0,Nome,a,b");
        Tfrmincvar dialog({}, &variable);
        dialog.show();
        QTest::keyClicks(dialog.findChild<QLineEdit *>("Edit1"), "x,y");
        QCOMPARE(dialog.line(), "NOME=@STRING,50,0,Nome,xya,b");
    }

    void placesInAnInput()
    {
        const QString input = folder->filePath("entrada.txt");
        QVERIFY(replaceFile(input, "AB;CD;E F\r\nultima"));
        TFrmViewText viewer;
        QVERIFY(viewer.open(input));
        viewer.setFieldSeparator(";");
        viewer.show();
        auto *line = viewer.findChild<ScriptText *>("Memo1");
        QCOMPARE(line->text(), "AB;CD;E_F");
        line->select(3, 2);
        QCOMPARE(viewer.findChild<QLabel *>("posicao")->text(), "(Pos: 4) (Tam: 2) (Cam: 2)");
        for (int i = 0; i < 2; ++i)
            viewer.findChild<QPushButton *>("btnproxima")->click();
        QCOMPARE(line->text(), "ultima");
        QCOMPARE(viewer.findChild<QLabel *>("linha")->text(), "Linha 2");
    }

private:
    void click(const char *button) { editor->findChild<QPushButton *>(button)->click(); }

    std::unique_ptr<QTemporaryDir> folder;
    ScriptEditing editing;
    std::unique_ptr<ScriptEditor> editor;
    std::unique_ptr<Messages> former;
    ScriptedMessages *said = nullptr;
    ScriptText *text = nullptr;
    int changes = 0;
};

QTEST_MAIN(ScriptEditorTest)
#include "scripteditor_test.moc"
