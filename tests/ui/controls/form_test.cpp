#include "controls/form.h"
#include "controls/windowmessages.h"
#include "sampleforms.h"

#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QSpinBox>
#include <QStyle>
#include <QTabWidget>
#include <QTest>
#include <QTimer>

#include <stdexcept>

namespace {

struct Spacing
{
    int width = 10;
    bool automatic = false;
    QString name = "grade";
    int unit = 0;
};

class TFrmSample : public Form
{
public:
    explicit TFrmSample(Spacing &choice) : Form("Espaçamento"), chosen(choice), edited(choice)
    {
        beginGroup("&Grade");
        number("vtespaco", "&Espaçamento", edited.width, 4, 96);
        check("vtauto", "&Automático", edited.automatic);
        endGroup();
        text("vtnome", "&Nome", edited.name, 8);
        radio("vtunidade", "Unidade", {"mm", "pol"}, edited.unit, 2);
        helpTopic("espaco");
        confirm("btnconfirma", "Con&firma", [this]() -> Result<> {
            if (edited.name.isEmpty())
                return Error{"Informe o nome"};
            if (edited.name == "desisto")
                return Error::givenUp();
            if (edited.name == "bum")
                throw std::runtime_error("bum");
            chosen = edited;
            return {};
        });
        cancel("btncancela", "&Cancela");
    }

private:
    Spacing &chosen, edited;
};

} // namespace

class FormTest : public QObject
{
    Q_OBJECT
private slots:
    void fillsAndStores();
    void errorsAreSaidOnce();
    void keys();
    void valuesFollowAndComeBack();
    void typedTexts();
    void rowsAreConfirmedInPlace();
    void cancelGivesPostedRowsBack();
    void noWayOutWhileARowIsPending();
    void storesOnceForEachChange();
    void windows();
    void refusalsAreSeen();
    void fieldsLieInOrder();
    void scrollsWhenLargerThanTheScreen();
    void aNumberIsTypedOver();

private:
    template <class T> static T *find(const QWidget &form, const char *name)
    {
        T *found = form.findChild<T *>(QLatin1String(name));
        if (!found)
            qFatal("no %s", name);
        return found;
    }
    static void press(const QWidget &form, const char *name) { find<QPushButton>(form, name)->click(); }
};

void FormTest::fillsAndStores()
{
    Spacing spacing;
    TFrmSample form(spacing);
    form.show();
    QCOMPARE(form.findChild<QSpinBox *>("vtespaco")->value(), 10);
    form.findChild<QSpinBox *>("vtespaco")->setValue(200);
    form.findChild<QCheckBox *>("vtauto")->setChecked(true);
    form.findChild<QRadioButton *>("vtunidade1")->click();
    auto *name = form.findChild<QLineEdit *>("vtnome");
    name->clear();
    for (const QChar letter : QStringLiteral("açãożxyzabc")) // one letter that no file can hold is not taken
        name->insert(letter);
    form.findChild<QPushButton *>("btnconfirma")->click();
    QCOMPARE(form.result(), int(QDialog::Accepted));
    QCOMPARE(spacing.width, 96);
    QVERIFY(spacing.automatic);
    QCOMPARE(spacing.unit, 1);
    QCOMPARE(spacing.name, QStringLiteral("açãoxyza"));
}

void FormTest::errorsAreSaidOnce()
{
    auto script = std::make_unique<ScriptedMessages>();
    const ScriptedMessages &told = *script;
    const auto before = installMessages(std::move(script));
    Spacing spacing;
    TFrmSample form(spacing);
    form.show();
    for (const char *name : {"", "desisto", "bum"}) {
        form.findChild<QLineEdit *>("vtnome")->setText(name);
        form.findChild<QPushButton *>("btnconfirma")->click();
        QVERIFY(form.isVisible());
    }
    QCOMPARE(told.said, QStringList({"Informe o nome", "Erro interno: bum"}));
    QCOMPARE(spacing.name, QStringLiteral("grade"));
    form.findChild<QPushButton *>("btncancela")->click();
    QVERIFY(!form.isVisible());
    installMessages(nullptr);
}

void FormTest::keys()
{
    QString topic;
    Form::showHelp = [&](const QString &asked) { topic = asked; };
    Spacing spacing;
    TFrmSample form(spacing);
    form.show();
    QTest::keyClick(&form, Qt::Key_F1);
    QCOMPARE(topic, QStringLiteral("espaco"));
    QTest::keyClick(&form, Qt::Key_Escape);
    QVERIFY(!form.isVisible());
    Form::showHelp = {};
}

void FormTest::valuesFollowAndComeBack()
{
    Label label;
    label.unit = 7; // no code of the list
    TFrmLabel form(label);
    form.show();
    QVERIFY(QTest::qWaitForWindowActive(&form));
    auto *styles = find<QComboBox>(form, "vtestilo");
    auto *columns = find<QSpinBox>(form, "vtcolunas");
    QVERIFY(!styles->isEnabled());
    QVERIFY(find<QRadioButton>(form, "vtunidade2")->isChecked());

    find<QRadioButton>(form, "vtmoldura0")->click();
    QVERIFY(styles->isEnabled());
    styles->setCurrentIndex(2);
    QCOMPARE(label.style, 2);
    find<QRadioButton>(form, "vtmoldura1")->click();
    QCOMPARE(styles->currentIndex(), 0); // follows what refresh worked out

    // What is no number is refused by every way out.
    auto *told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
    columns->setFocus();
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Tab}) {
        columns->selectAll();
        QTest::keyClicks(columns, "1,5");
        QTest::keyClick(columns, key);
        QTRY_COMPARE(told->said, QStringList("\"1,5\" não é um número inteiro"));
        QVERIFY(form.isVisible() && columns->hasFocus());
        told->said.clear();
    }
    installMessages(nullptr);

    // Any number can be typed. It goes to the nearest limit before a button acts, pressed by its letter as well.
    columns->setFocus();
    columns->selectAll();
    QTest::keyClicks(columns, "30");
    QCOMPARE(columns->text(), "30");
    QTest::keyClick(columns, Qt::Key_F, Qt::AltModifier);
    QTRY_VERIFY(!form.isVisible());
    QCOMPARE(label.columns, 24);
    QCOMPARE(label.unit, 7);

    TFrmLabel again(label);
    again.show();
    find<QRadioButton>(again, "vtunidade0")->click();
    find<QSpinBox>(again, "vtcolunas")->setValue(2);
    QCOMPARE(label.unit, 1);
    press(again, "btncancela");
    QCOMPARE(label.unit, 7);
    QCOMPARE(label.columns, 24);
}

void FormTest::typedTexts()
{
    Label label;
    TFrmLabel form(label);
    form.show();
    auto *name = find<QLineEdit>(form, "vtnome");
    name->clear();
    QTest::keyClicks(name, "1a-b_2");
    QCOMPARE(label.name, "AB_2");

    Spacing spacing;
    TFrmSample lines(spacing);
    auto *line = find<QLineEdit>(lines, "vtnome");
    line->clear();
    QApplication::clipboard()->setText(QStringLiteral("PA\u00adDA\u200bRIA")); // what nobody sees takes no room
    QTest::keyClick(line, Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(line->text(), "PADARIA");
    line->setMaxLength(15); // all of it
    line->selectAll();
    QApplication::clipboard()->setText(QStringLiteral("o\ufb01cial\u00a01\u20112\r\na\tb\n"));
    QTest::keyClick(line, Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(line->text(), "oficial 1-2 a b");

    auto *told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
    auto *notes = find<QPlainTextEdit>(form, "vtnotas");
    notes->selectAll();
    QApplication::clipboard()->setText(QStringLiteral("R$\u00a05\u2028\u0394m a\u0303"));
    notes->paste();
    QCOMPARE(told->said,
             QStringList(QStringLiteral("Estes sinais não podem ser gravados e ficaram de fora do texto: \u0394")));
    installMessages(nullptr);
    QTest::keyClick(notes, Qt::Key_Return, Qt::ShiftModifier);
    QTest::keyClicks(notes, "fim");
    QCOMPARE(label.notes, QStringLiteral("R$\u00a05\r\nm ã\r\nfim"));
}

void FormTest::rowsAreConfirmedInPlace()
{
    Dataset pages(pageTable()), fields(fieldTable());
    TFrmRows form(pages, fields);
    form.show();
    auto *name = find<QLineEdit>(form, "DESCRIPTION");
    auto *confirm = find<QPushButton>(form, "BtnConfirma");
    QCOMPARE(name->text(), "ETIQ");
    QVERIFY(!confirm->isEnabled());
    press(form, "btnordena");
    QCOMPARE(name->text(), "FICHA");
    QVERIFY(find<QRadioButton>(form, "LABELORDER1")->isChecked());
    QCOMPARE(pages.state(), Dataset::State::Browse); // showing another row is no typing

    find<QRadioButton>(form, "LABELORDER0")->click();
    QVERIFY(confirm->isEnabled() && !find<QPushButton>(form, "btnordena")->isEnabled());
    press(form, "BtnCancela");
    QVERIFY(form.isVisible() && find<QRadioButton>(form, "LABELORDER1")->isChecked());

    // What changes meanwhile is shown, but the box being typed in stays as it is.
    auto *copies = find<QSpinBox>(form, "VTVIAS");
    copies->selectAll();
    QTest::keyClicks(copies, "30");
    pages.set({"DESCRIPTION"}, "NOVA");
    QCOMPARE(name->text(), "NOVA");
    QCOMPARE(copies->text(), "30");
    QTest::keyClick(copies, Qt::Key_Return);
    QVERIFY(form.isVisible() && !form.isPending());
    QCOMPARE(pages.text({"DESCRIPTION"}), "NOVA");
    QCOMPARE(pages.integer({"VIAS"}), 10);
}

void FormTest::cancelGivesPostedRowsBack()
{
    Dataset pages(pageTable());
    class Stored : public Form
    {
    public:
        explicit Stored(Dataset &pages) : Form("Projeto")
        {
            keepRow(pages);
            text("nome", "Nome", {pages, {"DESCRIPTION"}});
            action("btnsalva", "&Salvar", [&pages] { return pages.post(); });
            cancel("btncancela", "&Cancela");
        }
    } form(pages);
    form.show();
    find<QLineEdit>(form, "nome")->setText("NOVA");
    press(form, "btnsalva");
    QVERIFY(pages.state() == Dataset::State::Browse && pages.text({"DESCRIPTION"}) == "NOVA");
    find<QLineEdit>(form, "nome")->setText("OUTRA");
    press(form, "btncancela");
    QCOMPARE(pages.text({"DESCRIPTION"}), "ETIQ");
    QCOMPARE(pages.state(), Dataset::State::Browse);
}

void FormTest::noWayOutWhileARowIsPending()
{
    auto *told = new ScriptedMessages;
    const auto before = installMessages(std::unique_ptr<Messages>(told));
    Dataset pages(pageTable()), fields(fieldTable());
    TFrmRows form(pages, fields);
    form.show();
    QVERIFY(QTest::qWaitForWindowActive(&form));
    auto *tabs = form.findChild<QTabWidget *>();
    auto *name = find<QLineEdit>(form, "DESCRIPTION");

    name->setFocus();
    name->clear();
    QTest::keyClick(name, Qt::Key_Tab);
    QTRY_COMPARE(told->said, QStringList("Descrição de Página é obrigatória"));
    QTRY_VERIFY(name->hasFocus());
    press(form, "BtnConfirma");
    QCOMPARE(told->said.size(), 2);
    QVERIFY(form.isPending());

    told->said.clear();
    const auto click = [&](const char *button) {
        QTest::mouseClick(find<QPushButton>(form, button), Qt::LeftButton);
        QCoreApplication::processEvents();
    };
    click("BtnConfirma"); // says it once, though the box was left too
    QCOMPARE(told->said.size(), 1);
    click("BtnCancela"); // wants no checks
    QCOMPARE(told->said.size(), 1);
    QVERIFY(!form.isPending());
    QCOMPARE(name->text(), "ETIQ");

    QTest::keyClicks(name, "x");
    told->said.clear();
    tabs->setCurrentIndex(1);
    QCOMPARE(tabs->currentIndex(), 0);
    QTest::keyClick(&form, Qt::Key_Escape);
    QVERIFY(!form.QWidget::close());
    QVERIFY(form.isVisible());
    QCOMPARE(told->said, QStringList(3, "Alterações Pendentes"));
    press(form, "BtnConfirma");
    tabs->setCurrentIndex(1);
    QCOMPARE(tabs->currentIndex(), 1);
    press(form, "btnretornacampo");
    QVERIFY(!form.isVisible());
    installMessages(nullptr);
}

void FormTest::storesOnceForEachChange()
{
    QStringList written;
    TFrmLive form(written);
    form.show();
    QVERIFY(written.isEmpty());
    find<QSpinBox>(form, "vtmargem")->stepUp();
    find<QCheckBox>(form, "vtvisivel")->click();
    QTest::keyClicks(find<QLineEdit>(form, "vttitulo"), "a");
    QCOMPARE(written, QStringList({"6 1 ", "6 0 ", "6 0 a"}));
    QTest::keyClick(&form, Qt::Key_Escape);
    QVERIFY(!form.isVisible());
    QCOMPARE(written.size(), 3);
}

void FormTest::windows()
{
    WindowMessages windows;
    const auto press = [](const QString &caption) {
        QTimer::singleShot(0, [caption] {
            for (QWidget *top : QApplication::topLevelWidgets())
                for (auto *button : top->findChildren<QPushButton *>())
                    if (top->isVisible() && button->text() == caption)
                        return button->click();
            QFAIL("no such button");
        });
    };
    press("&Sim");
    QCOMPARE(windows.ask(nullptr, {.text = "Salvar?"}), Answer::Yes);
    press("&Cancelar");
    QCOMPARE(windows.ask(nullptr, {.text = "Salvar?", .answers = {Answer::Yes, Answer::No, Answer::Cancel}}),
             Answer::Cancel);
    press("&OK");
    windows.fail(nullptr, "Erro");

    // Somebody is still typing when the question comes.
    const auto type = [](const char *keys) {
        QTimer::singleShot(0, [keys] {
            QTest::keyClicks(QApplication::activeModalWidget(), keys);
            QTest::qWait(200); // a letter presses its button for a moment
            if (QWidget *box = QApplication::activeModalWidget())
                QTest::keyClick(box, Qt::Key_Return);
        });
    };
    const QList<Answer> answers{Answer::Yes, Answer::No, Answer::Cancel};
    type("Silva");
    QCOMPARE(
        windows.ask(nullptr, {.text = "Continuar?", .answers = answers, .safe = Answer::Cancel, .costsWork = true}),
        Answer::Cancel);
    type("n");
    QCOMPARE(windows.ask(nullptr, {.text = "Continuar?", .answers = answers, .safe = Answer::Cancel}), Answer::No);
    QTimer::singleShot(0, [] {
        const QWidget *box = QApplication::activeModalWidget();
        auto *button = box->findChild<QPushButton *>();
        for (int value = 0; value < 2; ++value) { // the next ones, by somebody who doesn't look
            QTest::keyClicks(button, "5 o");
            QTest::keyClick(button, Qt::Key_Return);
            QVERIFY(box->isVisible());
        }
        QTest::keyClick(button, Qt::Key_Return);
    });
    windows.warn(nullptr, "Valor inválido");
}

// The next values, by somebody who doesn't look, and then a look at the paper.
void FormTest::refusalsAreSeen()
{
    WindowMessages windows;
    const int pause = QApplication::keyboardInputInterval() + 20;
    bool isRead = false;
    const auto whenShown = [](const auto &press) {
        QTimer::singleShot(0, [press] { press(QApplication::activeModalWidget()->findChild<QPushButton *>()); });
    };
    whenShown([&isRead, pause](QWidget *button) {
        for (const char *value : {"", "1003", " ", "o"}) {
            QTest::keyClicks(button, value);
            QTest::keyClick(button, Qt::Key_Return);
        }
        QTest::keyClick(button, Qt::Key_O, Qt::AltModifier);
        QTest::qWait(pause);
        QTest::keyClick(button, Qt::Key_Return);
        QTest::qWait(2 * pause);
        for (const auto &[key, with] : {std::pair(Qt::Key_N, Qt::ControlModifier), {Qt::Key_Tab, Qt::NoModifier}}) {
            QTest::keyClick(button, key, with); // behind a pause too
            QTest::keyClick(button, Qt::Key_Return);
            QTest::qWait(2 * pause);
        }
        isRead = button->isVisible();
        QTest::keyClick(button, Qt::Key_Return);
    });
    windows.tell(nullptr, MessageKind::Refusal, "Valor inválido", {});
    QVERIFY(isRead);

    whenShown([](QWidget *button) { QTest::keyClick(button, Qt::Key_Escape); });
    windows.tell(nullptr, MessageKind::Refusal, "Valor inválido", {});

    // Enter again and again: by somebody who skips fields and hasn't seen it, and by one who has no patience.
    for (const bool isSkipping : {true, false}) {
        int presses = 0;
        whenShown([&](QWidget *button) {
            for (; button->isVisible() && presses < 8; ++presses) {
                QTest::keyClick(button, Qt::Key_Return);
                QTest::qWait(isSkipping ? pause / 4 : pause * 9 / 10);
            }
            if (button->isVisible())
                QTest::keyClick(button, Qt::Key_Escape);
        });
        windows.tell(nullptr, MessageKind::Refusal, "Valor inválido", {});
        QCOMPARE(presses == 8, isSkipping);
    }

    whenShown([pause](QWidget *button) {
        QTest::keyClick(button, Qt::Key_S, Qt::AltModifier);
        QTest::keyClicks(button, "s");
        QTest::qWait(2 * pause);
        QTest::keyClick(button, Qt::Key_Tab);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    });
    QVERIFY(!windows.mayReplace(nullptr, "conta.lvd"));

    whenShown([pause](QWidget *button) { // by somebody who knows the question
        QTest::keyClicks(button, "s");
        QTest::qWait(pause);
        QTest::keyClicks(button, "s");
        if (button->isVisible())
            QTest::keyClick(button, Qt::Key_Escape);
    });
    QVERIFY(windows.mayReplace(nullptr, "conta.lvd"));
}

void FormTest::aNumberIsTypedOver()
{
    Spacing choice;
    TFrmSample form(choice);
    form.show();
    QVERIFY(QTest::qWaitForWindowActive(&form));
    QTest::keyClicks(QApplication::focusWidget(), "25");
    form.findChild<QPushButton *>("btnconfirma")->click();
    QCOMPARE(choice.width, 25);
}

void FormTest::fieldsLieInOrder()
{
    class Mixed : public Form
    {
    public:
        Mixed() : Form("Campos"), early(new QLineEdit(this))
        {
            beginTab("tab", "Um");
            text("first", "Um nome bem comprido", name);
            beginLine();
            text("inLine", "Linha", name);
            text("beside", "e", name);
            endLine();
            beginPanel("panel");
            text("inPanel", "Painel", name);
            endPanel();
            field("early", "Feito antes", early);
            button("short", "Um", [] { return Result<>(); });
            button("long", "Uma legenda bem comprida", [] { return Result<>(); });
            action("exclude", "Excluir", [] { return Result<>(); });
            finish("leave", "Retorna");
            endTab();
        }
        QString name;
        QLineEdit *early;
    } form;
    form.resize(600, 700);
    form.show();
    const auto place = [&](const char *name) {
        const auto *control = find<QWidget>(form, name);
        return QRect(control->mapTo(&form, QPoint()), control->size());
    };
    for (const char *name : {"inLine", "inPanel", "early"})
        QCOMPARE(place(name).left(), place("first").left());
    QCOMPARE(place("short").width(), place("long").width());
    QVERIFY(place("leave").left() - place("exclude").right() > 12);
    QVERIFY(place("leave").bottom() > 650); // the buttons of a tab stay at its bottom

    QStringList reached;
    for (QWidget *next = form.nextInFocusChain(); next != &form; next = next->nextInFocusChain())
        if (qobject_cast<QLineEdit *>(next))
            reached += next->objectName();
    QCOMPARE(reached.join(u' '), "first inLine beside inPanel early");

    form.early->setEnabled(false);
    const QList<QLabel *> labels = form.findChildren<QLabel *>();
    for (const QLabel *label : labels)
        QCOMPARE(label->isEnabled(), label->buddy() != form.early);
}

void FormTest::scrollsWhenLargerThanTheScreen()
{
    class Tall : public Form
    {
    public:
        Tall() : Form("Muitos campos")
        {
            for (int i = 0; i < 60; ++i)
                number("n" + QString::number(i), "Valor", values[i], 0, 9);
            finish("leave", "Retorna");
            findChild<QSpinBox *>("n1")->setFocus();
        }
        int values[60]{};
    } form;
    form.show();
    QCOMPARE(form.focusWidget(), find<QSpinBox>(form, "n1"));
    const int title = form.style()->pixelMetric(QStyle::PM_TitleBarHeight), panel = 44;
    QVERIFY(title + form.height() + panel <= form.screen()->size().height());
    const auto *leave = find<QPushButton>(form, "leave");
    QVERIFY(form.rect().contains(QRect(leave->mapTo(&form, QPoint()), leave->size())));
    auto *last = find<QSpinBox>(form, "n59");
    QVERIFY(last->visibleRegion().isEmpty());
    auto *before = find<QSpinBox>(form, "n58");
    before->setFocus();
    QTest::keyClick(before, Qt::Key_Tab);
    QCOMPARE(form.focusWidget(), last);
    QVERIFY(!last->visibleRegion().isEmpty());
}

QTEST_MAIN(FormTest)
#include "form_test.moc"
