#include "controls/windowmessages.h"
#include "entrysample.h"
#include "platform/files.h"
#include "platform/text.h"
#include "window/look.h"

#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QToolButton>
#include <QWheelEvent>

// Documents are typed with the keyboard alone, and the data file tells what came of it.
class EntryWindowTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase()
    {
        setProgramFolder(programs.path());
        prepareWindows(*qApp);
    }
    void init()
    {
        auto script = std::make_unique<ScriptedMessages>();
        messagesHere = script.get();
        installMessages(std::move(script));
    }
    void cleanup()
    {
        window.reset();
        sample.reset();
        installMessages(nullptr);
    }

    void typing_data();
    void typing();
    void typingOnBehindARefusal();
    void typingAhead();
    void nextDay();
    void nextDocument();
    void clicking();
    void labelWithoutData();
    void buttonsStayUnderTheMouse();
    void savingWhileTyping();
    void pasting_data();
    void pasting();
    void wheelOverAList();
    void savingAndClosing();
    void readOnly();

private:
    void open(const QByteArray &project)
    {
        QVERIFY(replaceFile(programs.filePath("project.txt"), project));
        sample = std::make_unique<EntrySample>(programs.path());
        window = std::make_unique<TFrmEntry>(sample->session, sample->host, sample.get());
        window->show();
        QVERIFY(window->OpenDataFile());
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
    }
    // "<" Shift+Tab, ">" Tab, "~" Escape, "#" Delete, "|" Enter, "+" the next page
    void press(const QString &keys)
    {
        for (const QChar key : keys) {
            QWidget *at = QApplication::focusWidget();
            QVERIFY(at);
            if (key == u'>')
                QTest::keyClick(at, Qt::Key_Tab);
            else if (key == u'<')
                QTest::keyClick(at, Qt::Key_Backtab, Qt::ShiftModifier);
            else if (key == u'|')
                QTest::keyClick(at, Qt::Key_Return);
            else if (key == u'~')
                QTest::keyClick(at, Qt::Key_Escape);
            else if (key == u'#')
                QTest::keyClick(at, Qt::Key_Delete);
            else if (key == u'+')
                QTest::keyClick(at, Qt::Key_PageDown);
            else
                QTest::keyClicks(at, QString(key));
            QCoreApplication::processEvents(); // the next field is there now
        }
    }
    QString data() const { return fromAnsi(*readFile(sample->DataFile)).replace("\r\n", "|"); }

    QTemporaryDir programs;
    std::unique_ptr<EntrySample> sample;
    std::unique_ptr<TFrmEntry> window;
    ScriptedMessages *messagesHere = nullptr;
};

static const QByteArray Form = "project Teste\n"
                               "page P\n"
                               "field NOME String 10\n AUX3 = 1\n AUX1 = 2\n SUMARY = Nome\n"
                               "field VALOR Float 8.2\n RANGEMAX = 100\n"
                               "field SIM CheckBox\n sample = N\n COMBO = NAO\n"
                               "field NAO CheckBox\n sample = S\n"
                               "field COR GroupBox 5\n"
                               "field TAMANHO String 5\n COMBO = P\n | M\n | G\n"
                               "field DIA Date 8\n COMBO = @EXP1=[DIA]@OPER=>@EXP2=01012000@MSG=Muito antigo\n"
                               "field TEXTO Memo 10x2\n"
                               "field FORA String 5\n ISENTRY = N\n"
                               "Edit 40,40 200x20 NOME\nEdit 40,70 200x20 VALOR\n"
                               "CheckBox 40,100 60x20 SIM\nCheckBox 140,100 60x20 NAO\n"
                               "GroupBox 40,130 200x90 COR\n VARLABEL = Azul\n | Verde\n | Cinza\n"
                               "Edit 300,40 20x200 TAMANHO\n ROTATION = 90\n"
                               "Edit 40,260 200x20 DIA\nMemo 40,290 90x40 TEXTO\n WORDWRAP = S\n"
                               "page Q\n cells = 2x1\nfield A String 3\nfield B String 3\nEdit 40,40 50x20 A\n";

void EntryWindowTest::typing_data()
{
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("first"); // values of the page's nine lines and more
    QTest::addColumn<QString>("second");
    QTest::addColumn<QString>("said");
    const QString empty = "||N|S||||||", none = "1:,|2:,";
    const auto row = [](const char *name, const char *keys, const QString &first, const QString &second,
                        const char *said = "") {
        QTest::newRow(name) << QString::fromUtf8(keys) << first << second << QString::fromUtf8(said);
    };
    row("capitals, and a comma", "ana>12,5>", "ANA|12.50|N|S||||||", none);
    row("Escape brings the old value back", "ana~b|", "B||N|S||||||", none);
    row("a mark clears its related one", ">> >", "||S|N||||||", none);
    row("options by their numbers' places", ">>>> ", "||N|S|0|||||", none);
    row("of a list by its first letter", ">>>>>g>", "||N|S||G||||", none);
    row("a list is emptied like a line", ">>>>>g><#>", empty, none);
    row("a memo has lines", "x>>>>>>>a|b>", "X||N|S||||a|b|", none);
    row("a paragraph is broken where the page breaks it", "x>>>>>>>WWW WWWWW W>", "X||N|S||||WWW|WWWWW W|", none);
    row("the XXX of a new memo is typed over", "x>>>>>>>xxx><a>", "X||N|S||||a||", none);
    row("behind the last field comes the next page", "a>>>>>>>>x>y>z>", "A||N|S||||||", "1:x,y|2:z,");
    row("beyond the range", ">101>", empty, none, "O campo VALOR aceita valores até 100,00");
    row("a command of the data file", "@@maria>", empty, none, "\"@@MARIA\" é um comando do Arquivo de Dados");
    row("a mandatory field when the page is left", ">1+", "|1.00|N|S||||||", none, "O campo Nome é obrigatório");
    row("a rule when the page is left", "a>>>>>>31/12/1999+", "A||N|S|||31121999|||", none, "Muito antigo");
}

void EntryWindowTest::typing()
{
    QFETCH(QString, keys);
    QFETCH(QString, first);
    QFETCH(QString, second);
    QFETCH(QString, said);
    open(Form);
    press(keys);
    const QString labels =
        second.replace("1:", "@BEGIN_RECORD 1|").replace("|2:", "|@END_RECORD|@BEGIN_RECORD 2|").replace(',', '|');
    QCOMPARE(data(), "@BEGIN_PAGE P|" + first + "|@END_PAGE|@BEGIN_PAGE Q|" + labels + "|@END_RECORD|@END_PAGE|");
    if (said.isEmpty()) {
        QCOMPARE(messagesHere->said, QStringList());
    } else {
        QCOMPARE(messagesHere->said.size(), 1);
        QVERIFY2(messagesHere->said[0].contains(said), qPrintable(messagesHere->said[0]));
        QCOMPARE(window->position().page, 0); // where it can be put right
    }
    QVERIFY(sample->modified);
}

// An empty field, a value and the one behind it, while the message is in front.
void EntryWindowTest::typingOnBehindARefusal()
{
    open(Form);
    installMessages(std::make_unique<WindowMessages>());
    press(">999");
    bool isRead = false;
    QTimer::singleShot(0, [&isRead] {
        auto *close = QApplication::activeModalWidget()->findChild<QPushButton *>();
        for (const char *value : {"", "5", ""}) {
            QTest::keyClicks(close, value);
            QTest::keyClick(close, Qt::Key_Return);
        }
        isRead = close->isVisible();
        QTest::keyClick(close, Qt::Key_Escape);
    });
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QCOMPARE(window->findChild<QLineEdit *>("VALOR")->selectedText(), "999");
    QVERIFY(isRead);
}

// Nobody looks at the questions where the next form goes, and which page is wanted.
void EntryWindowTest::typingAhead()
{
    open(Form);
    press("ana");
    QWindow *const keyboard = window->windowHandle();
    QTest::keyClick(keyboard, Qt::Key_N, Qt::ControlModifier);
    for (const char key : {'\r', 'b', '\r', '7'})
        QTest::keyClick(keyboard, key);
    QTest::keyClick(keyboard, Qt::Key_G, Qt::ControlModifier);
    for (const char key : {'1', '\r', '\r', '8', '\r'})
        QTest::keyClick(keyboard, key);
    QVERIFY2(data().startsWith("@BEGIN_PAGE P|ANA|8.00|N|S|||||||@END_PAGE|@BEGIN_PAGE P|B|7.00|"), qPrintable(data()));
    press("<"); // the value is selected, and stays so behind a question that is cancelled
    for (const auto question : {Qt::Key_N, Qt::Key_G}) {
        QTest::keyClick(keyboard, question, Qt::ControlModifier);
        QTest::keyClick(keyboard, Qt::Key_Escape);
    }
    press("9>");
    QVERIFY2(data().startsWith("@BEGIN_PAGE P|ANA|9.00|"), qPrintable(data()));
    QTest::keyClick(keyboard, Qt::Key_G, Qt::ControlModifier); // and confirms the page where he is
    for (const char key : {'\r', 'e', 'v', 'a', '\r'})
        QTest::keyClick(keyboard, key);
    QVERIFY2(data().startsWith("@BEGIN_PAGE P|EVA|9.00|"), qPrintable(data()));
}

// Yesterday's dates are past now, which holds back nothing but a date that is typed today.
void EntryWindowTest::nextDay()
{
    open("project Teste\npage P\nfield NOME String 10\n"
         "field DIA Date 8\n COMBO = @EXP1=[DIA]@OPER=>=@EXP2=[SYS_DATE]@MSG=Passou\n");
    const QByteArray page = "@BEGIN_PAGE P\r\nana\r\n01022020\r\n@END_PAGE\r\n";
    QVERIFY(replaceFile(sample->DataFile, page + page));
    QVERIFY(window->OpenDataFile());
    QList<int> proposed; // copies and first page
    window->askPrintSettings = [&proposed](Host &asking, const ProjectLayout &, PrintSystem &) {
        proposed << asking.run.Copies << asking.job.JobFirstPage;
        asking.run.Copies = 3;
        asking.job.JobFirstPage = 2;
        return std::optional<PrintSettings>();
    };
    const auto print = [this] { window->commands->action("Item1_7")->trigger(); };
    press("bia+eva");
    QCOMPARE(window->position().page, 1);
    print();
    print(); // as before, but all pages
    QCOMPARE(proposed, QList<int>({-1, -1, 3, -1}));
    press(">02022020");
    print();
    QCOMPARE(proposed.size(), 4);
    window->commands->action("Item1_5")->trigger(); // saves it, and tells
    QCOMPARE(messagesHere->said.filter("Passou").size(), 2);
    print();
    QCOMPARE(proposed.size(), 4);
}

// It has a back page without fields, and stands behind a last line without an end.
void EntryWindowTest::nextDocument()
{
    open("project Teste\n TYPEPROJECT = T\npage P\nfield NOME String 10\npage VERSO\n");
    QVERIFY(replaceFile(sample->DataFile, "ana"));
    QVERIFY(window->OpenDataFile());
    QTest::keyClick(window->windowHandle(), Qt::Key_N, Qt::ControlModifier);
    for (const char key : {'\r', 'b', '\r'})
        QTest::keyClick(window->windowHandle(), key);
    QCOMPARE(data(), "ana|b|");
}

void EntryWindowTest::clicking()
{
    open(Form);
    auto *page = window->findChild<PageCanvas *>("v_imagem");
    const auto click = [&](QPoint at) {
        const QPoint point = page->toWidget(QPointF(at)).toPoint();
        QWidget *under = page->childAt(point); // an editor may lie there
        QTest::mouseClick(under ? under : page, Qt::LeftButton, {}, under ? under->mapFrom(page, point) : point);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    click({50, 110}); // SIM, which clears NAO
    QVERIFY(data().startsWith("@BEGIN_PAGE P|||S|N||"));
    click({50, 110});
    QVERIFY(data().startsWith("@BEGIN_PAGE P|||N|N||"));
    click({50, 80});
    press("3");
    click({180, 210}); // beside the options: nothing is marked, and what was typed is there
    QVERIFY(data().startsWith("@BEGIN_PAGE P||3.00|N|N||"));
    QCOMPARE(window->position().slot, 4);

    click({50, 50});
    press("ana|"); // the next field is open now
    click({50, 80});
    press("4|");
    QVERIFY(data().startsWith("@BEGIN_PAGE P|ANA|4.00|"));
    const auto selected = [this] { return window->findChild<QLineEdit *>("NOME")->selectedText(); };
    click({50, 50});
    QCOMPARE(selected(), "ANA");
    click({50, 50});
    QCOMPARE(selected(), "");
    press("|<eva");
    click({50, 50}); // to correct a letter
    QCOMPARE(selected(), "");
    press("~"); // the old value is there again
    click({50, 50});
    press("bia|");
    QVERIFY(data().startsWith("@BEGIN_PAGE P|BIA|4.00|"));
}

void EntryWindowTest::labelWithoutData()
{
    open(Form);
    const QByteArray second = "@BEGIN_RECORD 2\r\nx\r\ny\r\n@END_RECORD\r\n@END_PAGE\r\n";
    QVERIFY(replaceFile(sample->DataFile, "@BEGIN_PAGE Q\r\n" + second));
    QVERIFY(window->OpenDataFile());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    press("a");
    QVERIFY(window->leaveField());
    QVERIFY(data().startsWith("@BEGIN_PAGE Q|@BEGIN_RECORD 1|a||@END_RECORD|@BEGIN_RECORD 2|x|"));
    const auto *editor = window->findChild<QWidget *>("editor");
    QVERIFY(editor->parentWidget()->rect().contains(editor->geometry().center()));
}

void EntryWindowTest::buttonsStayUnderTheMouse()
{
    open("project Teste\npage P\nfield A String 3\nEdit 40,40 50x20 A\n");
    QVERIFY(replaceFile(sample->DataFile, QByteArray("@BEGIN_PAGE P\r\na\r\n@END_PAGE\r\n").repeated(9)));
    QVERIFY(window->OpenDataFile());
    auto *next = window->findChild<QToolButton *>("btnnextpage");
    const auto place = [&] {
        QCoreApplication::processEvents();
        return next->x();
    };
    const int first = place();
    for (int page = 2; page <= 9; ++page)
        next->click();
    QTest::keyClick(window->windowHandle(), Qt::Key_N, Qt::ControlModifier);
    QTest::keyClick(window->windowHandle(), '\r');
    QCOMPARE(window->commands->action("btnlocpage")->iconText(), "10 de 10");
    QCOMPARE(place(), first);
}

void EntryWindowTest::savingWhileTyping()
{
    open(Form);
    const auto save = [this] { QTest::keyClick(QApplication::focusWidget(), Qt::Key_S, Qt::ControlModifier); };
    press("x>>>>>>>Linha");
    save();
    QTest::keyClick(QApplication::focusWidget(), 's', Qt::AltModifier); // no menu has it, and it is no text
    press(" dois>");
    QVERIFY2(data().contains("|Linha dois||"), qPrintable(data()));
    QCOMPARE(messagesHere->said, QStringList());

    QVERIFY(window->goTo({0, 1, 6}));
    press("31/02/2024"); // there is no such day
    save();
    QCOMPARE(messagesHere->said.size(), 1);
    QVERIFY2(messagesHere->said[0].contains("31/02/2024"), qPrintable(messagesHere->said[0]));
    QVERIFY(sample->modified);
    auto *line = qobject_cast<QLineEdit *>(QApplication::focusWidget());
    QVERIFY(line);
    QCOMPARE(line->text(), "31/02/2024");
    line->setCursorPosition(2);
    QTest::keyClick(line, Qt::Key_Backspace);
    QTest::keyClick(line, Qt::Key_Backspace);
    press("28>");
    QVERIFY2(data().contains("|28022024|"), qPrintable(data()));
}

void EntryWindowTest::pasting_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("stored");
    QTest::newRow("as it is printed") << "R$ 34,56 "
                                      << "34.56";
    QTest::newRow("a copied cell") << "34,5\n"
                                   << "34.50";
    QTest::newRow("two copied cells") << "1\t300"
                                      << "";
    QTest::newRow("no number") << "trinta"
                               << "";
}

void EntryWindowTest::pasting()
{
    QFETCH(QString, text);
    QFETCH(QString, stored);
    open(QByteArray(Form).replace("RANGEMAX = 100\n", "EDITMASK = \"'R$ '9.999,99\"\n"));
    QGuiApplication::clipboard()->setText(text);
    press(">");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_V, Qt::ControlModifier);
    QCoreApplication::processEvents();
    QCOMPARE(messagesHere->said.size(), stored.isEmpty() ? 1 : 0);
    press(">");
    QVERIFY2(data().startsWith("@BEGIN_PAGE P||" + stored + "|N|"), qPrintable(data()));
}

void EntryWindowTest::wheelOverAList()
{
    open(Form);
    press(">>>>>g");
    auto *list = qobject_cast<QComboBox *>(QApplication::focusWidget());
    QVERIFY(list);
    QWheelEvent wheel(list->rect().center(), list->mapToGlobal(list->rect().center()), {}, {0, 120}, Qt::NoButton, {},
                      Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(list, &wheel);
    QCOMPARE(list->currentText(), "G");
}

void EntryWindowTest::savingAndClosing()
{
    open(Form);
    press(">101");
    messagesHere->answers = {Answer::Cancel};
    QVERIFY(!window->close());
    QCOMPARE(messagesHere->said.size(), 2); // the value that stays out, and the question
    QVERIFY(window->isVisible());
    QVERIFY(sample->calls.isEmpty());
    press("~7"); // the refused text was still there
    messagesHere->answers = {Answer::Yes};
    QVERIFY(window->close());
    QCOMPARE(sample->calls, QStringList({"save", "close"}));
    QVERIFY(data().contains("|7.00|"));
}

void EntryWindowTest::readOnly()
{
    open(Form);
    sample->readOnly = true;
    QVERIFY(window->OpenDataFile());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!window->findChild<QWidget *>("editor"));
    QVERIFY(window->findChild<QLabel *>("lbaviso")->text().contains("leitura"));
    QVERIFY(window->showPage(1));
    QCOMPARE(window->position().page, 1);
    QVERIFY(window->close());
    QCOMPARE(sample->calls, QStringList("close"));
}

QTEST_MAIN(EntryWindowTest)
#include "entrywindow_test.moc"
