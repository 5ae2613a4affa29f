#include "platform/files.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "previewsample.h"

#include <QAction>
#include <QApplication>
#include <QLabel>
#include <QListWidget>
#include <QScrollArea>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QToolButton>

// The preview as somebody uses it with keys, the mouse and its dialogs.
class PreviewTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanup() { preview.reset(); }
    void cleanupTestCase() { installMessages(nullptr); }

    void pagesAndZooms();
    void marks();
    void textSearch();
    void pageSearch();
    void brokenPage();
    void anotherDataFile();
    void dataFileGoes_data();
    void dataFileGoes();
    void printThatFails();
    void exports();
    void documentArchive();

private:
    QString at(const QString &name) const { return home.filePath(name); }
    void writeData(const QStringList &names)
    {
        QString text;
        for (const QString &name : names)
            text += "@BEGIN_PAGE NOTA|" + name + "|10.50|@END_PAGE|";
        QVERIFY(replaceFile(at("dados.txt"), toAnsi(text.replace('|', "\r\n"))));
    }
    void open()
    {
        preview.reset(PreviewSample::preview(at("p"), at("dados.txt"), at("notas.qdx")));
        preview->show();
    }
    void press(const char *name) { preview->commands->action(QLatin1String(name))->trigger(); }
    void key(Qt::Key key, Qt::KeyboardModifiers with = {})
    {
        preview->activateWindow(); // a dialog may have closed
        QTest::keyClick(preview.get(), key, with);
    }
    bool can(const char *name) { return preview->commands->action(QLatin1String(name))->isEnabled(); }
    // What the user does in the next dialog.
    template <class Work> void inDialog(Work work)
    {
        QTimer::singleShot(0, this, [work] { work(QApplication::activeModalWidget()); });
    }
    static void click(QWidget *dialog, const char *button)
    {
        dialog->findChild<QAbstractButton *>(QLatin1String(button))->click();
    }

    QTemporaryDir home;
    ScriptedMessages *script = nullptr;
    std::unique_ptr<TFrmPreview> preview;
};

void PreviewTest::initTestCase()
{
    setProgramFolder(home.path());
    setProgramName("lvrun.exe");
    QVERIFY(QDir(home.path()).mkpath("p"));
    QVERIFY(replaceFile(at("p/project.txt"), "project NOTAS\n    paper = A4\npage NOTA\nfield NOME String 10\n"
                                             "field VALOR Float 10.2\n"
                                             "Edit 20mm,30mm 60mmx6mm NOME\n    VISIBLE = T\n"
                                             "Edit 20mm,200mm 60mmx6mm VALOR\n    VISIBLE = T\n"));
}

void PreviewTest::init()
{
    auto messages = std::make_unique<ScriptedMessages>();
    script = messages.get();
    installMessages(std::move(messages));
    QFile::remove(at("vlastzoom.ini"));
    writeData({"ANA", "BIA", "CAIO", "ANA", "DORA"});
    open();
    QVERIFY(QTest::qWaitForWindowActive(preview.get()));
}

void PreviewTest::pagesAndZooms()
{
    QCOMPARE(preview->currentPage(), 1);
    QVERIFY(!can("btnpriorpage") && can("btnnextpage") && !can("btnzoom100"));
    key(Qt::Key_Right, Qt::ControlModifier);
    QCOMPARE(preview->currentPage(), 2);
    QCOMPARE(preview->commands->action("btnlocpage")->iconText(), "2 de 5");
    press("btnlastpage");
    QVERIFY(can("btnpriorpage") && !can("btnnextpage"));
    key(Qt::Key_Right, Qt::ControlModifier);
    QCOMPARE(preview->currentPage(), 5);

    auto *canvas = preview->findChild<PageCanvas *>();
    press("btnzoom50");
    QCOMPARE(canvas->scale(), 0.5);
    press("btnzoom150M");
    const auto *fundo = preview->findChild<QScrollArea *>("fundo");
    QTRY_VERIFY(!fundo->horizontalScrollBar()->isVisible() && canvas->width() > fundo->viewport()->width() - 24);
    const double before = canvas->scale();
    preview->resize(1300, 600);
    QTRY_VERIFY(canvas->scale() > before);
    for (int width = 1301; width < 1320; ++width) {
        preview->resize(width, 600);
        QCoreApplication::processEvents();
        QCOMPARE(fundo->horizontalScrollBar()->maximum(), 0);
    }
    const QString percent = QString(" %1%").arg(std::lround(canvas->scale() * 100));
    QVERIFY(preview->findChild<QLabel *>("Label2")->text().endsWith(percent));
    key(Qt::Key_End);
    QCOMPARE(fundo->verticalScrollBar()->value(), fundo->verticalScrollBar()->maximum());

    key(Qt::Key_Escape);
    QVERIFY(!preview->isVisible());
    open();
    QCOMPARE(preview->zoom(), int(TFrmPreview::Fitted)); // the next preview begins where this one ended
    QVERIFY(replaceFile(at("vlastzoom.ini"), "130\r\n"));
    open();
    QCOMPARE(preview->zoom(), 100);
}

void PreviewTest::marks()
{
    auto *canvas = preview->findChild<PageCanvas *>();
    const auto top = [this] { return preview->shownMarks().region().y(); };
    key(Qt::Key_Down, Qt::ControlModifier);
    const int first = top();
    QVERIFY(first > 0);
    key(Qt::Key_Down, Qt::ControlModifier);
    QVERIFY(top() > first);
    QVERIFY(preview->findChild<QScrollArea *>("fundo")->verticalScrollBar()->value() > 0); // it was out of sight
    key(Qt::Key_Down, Qt::ControlModifier);
    QCOMPARE(preview->currentPage(), 2);
    QCOMPARE(top(), first);
    key(Qt::Key_Up, Qt::ControlModifier);
    QCOMPARE(preview->currentPage(), 1);
    QVERIFY(top() > first);
    key(Qt::Key_Delete);
    QVERIFY(preview->shownMarks().region().isNull());

    press("btnzoom150"); // a click finds the same text at every zoom
    const QPoint middle = canvas->toWidget(QPointF(80, 120)).toPoint();
    QTest::mouseClick(canvas, Qt::LeftButton, {}, middle);
    QVERIFY(!preview->shownMarks().region().isNull());
    QCOMPARE(canvas->grab().toImage().pixelColor(canvas->toWidget(QPointF(290, 130)).toPoint()), QColor(Qt::black));
    press("btnzoom50");
    QTest::mouseClick(canvas, Qt::LeftButton, {}, canvas->toWidget(QPointF(80, 120)).toPoint());
    QVERIFY(preview->shownMarks().region().isNull() && !can("TCTRLDOWN"));
}

void PreviewTest::textSearch()
{
    inDialog([](QWidget *dialog) {
        dialog->findChild<QLineEdit *>("Edit1")->setText("ana");
        click(dialog, "Button1");
    });
    press("Item1_7");
    QCOMPARE(preview->currentPage(), 1);
    QVERIFY(!preview->shownMarks().hit().isNull());
    press("Item1_8");
    QCOMPARE(preview->currentPage(), 4);
    script->answers = {Answer::Yes}; // from the first page on
    press("Item1_8");
    QCOMPARE(preview->currentPage(), 1);

    // The same again goes on, another text or option begins anew.
    inDialog([](QWidget *dialog) {
        const auto *search = dialog->findChild<QPushButton *>("Button1");
        QCOMPARE(search->text(), "&Procurar Próxima");
        dialog->findChild<QCheckBox *>("CheckBox2")->click();
        QCOMPARE(search->text(), "&Procurar");
        click(dialog, "Button1");
    });
    script->said.clear();
    press("Item1_7");
    QCOMPARE(script->said, QStringList{"\"ana\" não foi encontrado em nenhuma página"});
    press("btnnextpage");
    script->said.clear();
    script->answers = {Answer::Yes};
    press("Item1_8");
    QCOMPARE(script->said, QStringList({"Fim de Arquivo - Deseja Pesquisar a partir da Primeira Página?",
                                        "\"ana\" não foi encontrado em nenhuma página"}));
    QVERIFY(preview->shownMarks().hit().isNull());

    press("btnzoom75");
    press("Item1_8");
    QCOMPARE(script->said.last(), "Zoom deve ser superior a 70%");
}

void PreviewTest::pageSearch()
{
    inDialog([](QWidget *dialog) {
        QTest::keyClicks(dialog->focusWidget(), "99");
        QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
    });
    press("btnlocpage");
    QCOMPARE(preview->currentPage(), 5);
    inDialog([](QWidget *dialog) {
        click(dialog, "vttipo1");
        auto *value = dialog->findChild<QLineEdit *>("vtstring");
        value->setFocus();
        value->setText("ANA");
        QTest::keyClick(value, Qt::Key_Return); // looks for it
        auto *found = dialog->findChild<QListWidget *>("vtresult");
        QCOMPARE(found->count(), 2);
        QCOMPARE(found->item(1)->text(), "00004 - ANA");
        found->setCurrentRow(1);
        click(dialog, "btnconfirma");
    });
    press("btnlocpage");
    QCOMPARE(preview->currentPage(), 4);
    // The list is there still, with what was looked for; a number asks for digits.
    for (int again = 0; again < 2; ++again) {
        inDialog([](QWidget *dialog) {
            QCOMPARE(dialog->findChild<QLineEdit *>("vtstring")->text(), "ANA");
            click(dialog, "btncancela");
        });
        press("btnlocpage");
    }
    inDialog([](QWidget *dialog) {
        QCOMPARE(dialog->findChild<QListWidget *>("vtresult")->count(), 2);
        dialog->findChild<QComboBox *>("vtcampo")->setCurrentIndex(1);
        QVERIFY(dialog->findChild<QWidget *>("vtnumero")->isVisible());
        QCOMPARE(dialog->findChild<QComboBox *>("vtsinal")->count(), 6);
        click(dialog, "btncancela");
    });
    press("btnlocpage");
    QCOMPARE(preview->currentPage(), 4);
}

// The others are shown all the same.
void PreviewTest::brokenPage()
{
    const auto data = readFile(at("dados.txt"));
    QVERIFY(replaceFile(at("dados.txt"), QByteArray(*data).replace("CAIO\r\n", "CAIO\r\nX\r\nY\r\nZ\r\n")));
    open();
    press("btnnextpage");
    QVERIFY2(script->said.isEmpty(), qPrintable(script->said.join('\n')));
    press("btnnextpage");
    QCOMPARE(preview->currentPage(), 3);
    QCOMPARE(script->said.size(), 1);
    press("btnnextpage");
    QCOMPARE(preview->currentPage(), 4);
    QCOMPARE(script->said.size(), 1);
}

void PreviewTest::anotherDataFile()
{
    QVERIFY(replaceFile(at("outro.txt"), "@BEGIN_PAGE NOTA\r\nEVA\r\n1\r\n@END_PAGE\r\n"));
    QVERIFY(replaceFile(at("ruim.txt"), "nada\r\n"));
    script->files = {at("ruim.txt"), at("outro.txt")};
    JobSettings &job = PreviewSample::hostOf(*preview).job;
    job.JobPages = 2; // some pages were printed
    job.JobFirstPage = job.JobLastPage = 3;
    key(Qt::Key_F2);
    QCOMPARE(preview->currentPage(), 0);
    QCOMPARE(preview->windowTitle(), "Projeto: NOTAS");
    QVERIFY(!can("btnfirstpage") && !can("Item1_3") && !can("Item1_7") && !can("btnzoom50") && can("Item1_1"));
    key(Qt::Key_F2);
    QCOMPARE(preview->commands->action("btnlocpage")->iconText(), "1 de 1");
    QCOMPARE(preview->windowTitle(), QString("Projeto: NOTAS (DataFile: %1)").arg(at("outro.txt")));
    inDialog([](QWidget *dialog) {
        QVERIFY(dialog->findChild<QAbstractButton *>("paginas0")->isChecked());
        QCOMPARE(dialog->findChild<QSpinBox *>("paginaini")->value(), 1);
        click(dialog, "BtnCancela");
    });
    press("Item1_3");
    key(Qt::Key_F2); // given up
    QCOMPARE(preview->currentPage(), 1);
}

void PreviewTest::dataFileGoes_data()
{
    QTest::addColumn<bool>("isCut");
    QTest::newRow("deleted and replaced") << false;
    QTest::newRow("cut in place") << true;
}

// What was opened is shown, or nothing: never parts of another file.
void PreviewTest::dataFileGoes()
{
    QFETCH(bool, isCut);
    writeData(QStringList(20000, "ANA")); // more than is read at once
    open();
    if (isCut) {
        QFile data(at("dados.txt"));
        QVERIFY(data.resize(20));
    } else {
        QVERIFY(QFile::remove(at("dados.txt")));
        writeData({"X"});
    }
    const auto *next = preview->findChild<QToolButton *>("btnnextpage");
    const QPoint place = next->pos();
    press("btnlastpage");
    QCOMPARE(preview->currentPage(), 20000);
    QCoreApplication::processEvents();
    QCOMPARE(next->pos(), place); // or a click on it would open the search
    QCOMPARE(script->said.isEmpty(), !isCut);
    if (isCut) {
        press("btnprint");
        QVERIFY2(script->said.last().contains("Nada foi impresso"), qPrintable(script->said.last()));
    }
    preview->close();
    QVERIFY(QFile::exists(at("dados.txt")));
}

// With -KS the data file goes with the window, but not while its sheets are missing.
void PreviewTest::printThatFails()
{
    PrinterDescription laser;
    laser.name = laser.driver = "Laser";
    laser.isDefault = true;
    laser.papers = standardPapers();
    auto system = std::make_unique<RecordingPrintSystem>(std::vector{laser});
    RecordingPrintSystem &printer = *system;
    auto usual = installPrintSystem(std::move(system));
    for (const QString &refusal : {QString("Sem toner"), QString()}) {
        printer.refusal = refusal;
        preview.reset(PreviewSample::preview(at("p"), at("dados.txt"), {}, false));
        preview->show();
        preview->askPrintSettings = [](Host &host, const ProjectLayout &document, PrintSystem &on) {
            return confirmedPrintSettings(host, document.project, on);
        };
        press("btnprint");
        preview->close();
        QCOMPARE(QFile::exists(at("dados.txt")), !refusal.isEmpty());
    }
    QCOMPARE(printer.releases.size(), size_t(1));
    installPrintSystem(std::move(usual));
}

void PreviewTest::exports()
{
    const auto choose = [this](const char *type, const char *range) {
        inDialog([=](QWidget *dialog) {
            click(dialog, type);
            click(dialog, range);
            click(dialog, "btnconfirma");
        });
        press("Item1_3");
    };
    press("btnnextpage");
    script->files = {at("saida.txt"), at("saida"), at("dados.txt")};
    choose("tipoexp0", "paginas1");
    QCOMPARE(*readFile(at("saida.txt")), "@BEGIN_PAGE NOTA\r\nBIA\r\n10.50\r\n@END_PAGE\r\n");
    choose("tipoexp3", "paginas0");
    QVERIFY(readFile(at("saida.pdf"))->startsWith("%PDF"));
    choose("tipoexp0", "paginas0"); // over its own data
    QVERIFY2(script->said.last().contains("está sendo utilizado"), qPrintable(script->said.join('\n')));
    QCOMPARE(preview->currentPage(), 2);
}

// The program of the family that shows archives can save them under another name; the others can't.
void PreviewTest::documentArchive()
{
    const auto isOffered = [this](const char *name) {
        return preview->commands->action(QLatin1String(name))->isVisible();
    };
    QVERIFY(!isOffered("Item1_0") && isOffered("Item1_1"));
    QVERIFY(replaceFile(at("notas.qdx"), "arquivo"));
    Settings::setText("Viewer/Program", "LVRUN.EXE");
    open();
    Settings::remove("Viewer/Program");
    QVERIFY(isOffered("Item1_0") && !isOffered("Item1_1"));
    QVERIFY2(!preview->windowTitle().contains("DataFile"), qPrintable(preview->windowTitle()));
    script->files = {at("NOTAS.QDX"), at("copia.qdx")};
    press("Item1_0");
    QCOMPARE(script->said.last(), "Arquivo original não pode ser regravado");
    press("Item1_0");
    QCOMPARE(*readFile(at("copia.qdx")), "arquivo");
}

QTEST_MAIN(PreviewTest)
#include "preview_test.moc"
