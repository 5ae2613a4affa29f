#include "scripted/getpar.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <QTemporaryDir>
#include <QTest>

class GetParTest : public QObject
{
    Q_OBJECT
private slots:
    void eachTypeHasItsEditor()
    {
        Tfrmgetpar dialog(
            {.lines = {"FIXO=$STRING,5,0,Fixo,x", "CLIENTE=@STRING,50,1,Código do cliente,abc",
                       "DIA=@DATE,10,0,Dia,36526", "LOTE=@INTEGER,14,4,Lote,12", "TAXA=@FLOAT,10,2,Taxa,1.5",
                       "PARCELA=@STRING,50,1,Parcela,p07", "VAZIO=@DATE,10,0,Vazio,0"},
             .kind = "DOZORUVOROR"});
        dialog.show();
        const auto edit = [&dialog](const char *name) { return dialog.findChild<QLineEdit *>(name); };
        QCOMPARE(edit("LVEdit1")->text(), "ABC");
        QCOMPARE(edit("LVEdit2")->text(), "01/01/2000");
        QCOMPARE(edit("LVEdit4")->text(), "1,50");
        QCOMPARE(dialog.findChild<QComboBox *>("LVEdit5")->currentText(), "P07");

        edit("LVEdit1")->selectAll();
        QTest::keyClicks(edit("LVEdit1"), "xyz12");
        auto *said = new ScriptedMessages;
        const auto before = installMessages(std::unique_ptr<Messages>(said));
        for (const char *wrong : {"88,5", "12345"}) {
            edit("LVEdit3")->selectAll();
            QTest::keyClicks(edit("LVEdit3"), wrong);
            dialog.findChild<QPushButton *>("Button1")->click();
        }
        QCOMPARE(said->said, QStringList({"\"88,5\" não é um número inteiro", "\"12345\" tem algarismos demais"}));
        edit("LVEdit3")->selectAll();
        QTest::keyClicks(edit("LVEdit3"), "1.234");
        edit("LVEdit4")->selectAll();
        QTest::keyClicks(edit("LVEdit4"), "1.234,56");
        dialog.findChild<QPushButton *>("Button1")->click();
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
        QCOMPARE(
            dialog.ParamLines(),
            QStringList({"FIXO=$STRING,5,0,Fixo,x", "CLIENTE=@STRING,50,1,Código do cliente,XYZ12",
                         "DIA=@DATE,10,0,Dia,36526", "LOTE=@INTEGER,14,4,Lote,1234", "TAXA=@FLOAT,10,2,Taxa,1234.56",
                         "PARCELA=@STRING,50,1,Parcela,P07", "VAZIO=@DATE,10,0,Vazio,0"}));
    }

    void listFromTheDatabase()
    {
        QTemporaryDir folder;
        setProgramFolder(folder.path());
        QVERIFY(replaceFile(folder.filePath("conexoes.ini"), "[BASE]\r\nDRIVER=SQLITE\r\nDATABASE=base.sqlite\r\n"));
        {
            QSqlDatabase base = QSqlDatabase::addDatabase("QSQLITE", "filling");
            base.setDatabaseName(folder.filePath("base.sqlite"));
            QVERIFY(base.open());
            QSqlQuery(base).exec("create table cidade (nome text)");
            QSqlQuery(base).exec("insert into cidade values ('Belém'), ('Natal')");
        }
        QSqlDatabase::removeDatabase("filling");

        Tfrmgetpar dialog({.lines = {"CIDADE=@STRING,50,1,Cidade,@SQL=select nome from cidade order by nome",
                                     "OUTRA=@STRING,50,0,Outra,@SQL=select nada"},
                           .kind = "SQL",
                           .connection = "BASE"});
        auto *list = dialog.findChild<QComboBox *>("LVEdit1");
        QCOMPARE(list->count(), 3);
        QCOMPARE(list->itemText(1), "BELÉM");
        list->setCurrentIndex(1);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        QCOMPARE(dialog.focusWidget(), list);
        dialog.findChild<QPushButton *>("LVBM1")->click();
        list->lineEdit()->selectAll();
        QTest::keyClicks(list, "Na"); // not completed to NATAL

        auto *other = dialog.findChild<QComboBox *>("LVEdit2");
        QCOMPARE(other->count(), 0);
        auto *toggle = dialog.findChild<QPushButton *>("LVBM2");
        toggle->click();
        QCOMPARE(toggle->text(), "C");
        QTest::keyClicks(other, "Recife");
        dialog.findChild<QPushButton *>("Button1")->click();
        QCOMPARE(dialog.ParamLines(),
                 QStringList({"CIDADE=@STRING,50,1,Cidade,Na", "OUTRA=@STRING,50,0,Outra,Recife"}));
    }
};

QTEST_MAIN(GetParTest)
#include "getpar_test.moc"
