#include "controls/form.h"
#include "controls/windowmessages.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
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
    void windows();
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
}

QTEST_MAIN(FormTest)
#include "form_test.moc"
