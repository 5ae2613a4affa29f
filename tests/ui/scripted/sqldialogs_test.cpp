#include "scripted/sqldialogs.h"
#include "scripted/sqlviewer.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "scripted/scripteditor.h"
#include "scripted/scripttext.h"

#include <QLineEdit>
#include <QListWidget>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QTest>

class SqlDialogsTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase()
    {
        setProgramFolder(folder.path());
        QVERIFY(replaceFile(folder.filePath("conexoes.ini"), "[BASE]\r\nDRIVER=SQLITE\r\nDATABASE=base.sqlite\r\n"));
        {
            QSqlDatabase base = QSqlDatabase::addDatabase("QSQLITE", "filling");
            base.setDatabaseName(folder.filePath("base.sqlite"));
            QVERIFY(base.open());
            QVERIFY(QSqlQuery(base).exec("create table cliente (codigo integer, nome text)"));
            QVERIFY(QSqlQuery(base).exec("create table item (cliente integer, valor real)"));
            QVERIFY(QSqlQuery(base).exec("insert into cliente values (1, 'Maria'), (2, 'José')"));
            QVERIFY(QSqlQuery(base).exec("insert into item values (1, 5), (2, 7), (2, 8)"));
            QVERIFY(QSqlQuery(base).exec("create table pedido (dia date, entrega date, hora time, feito datetime, "
                                         "total decimal(10,2), pago money, numero bigint, itens smallint, dias int(3), "
                                         "cliente varchar(40))"));
            QVERIFY(QSqlQuery(base).exec("create table cad_empresas (empresa_id text)"));
            QVERIFY(QSqlQuery(base).exec("insert into cad_empresas values ('NORTE'), ('O''SUL')"));
            QVERIFY(QSqlQuery(base).exec("create table cad_tipodoc (empresa_id text, tipodoc_id text)"));
            QVERIFY(QSqlQuery(base).exec("insert into cad_tipodoc values ('O''SUL', 'CONTAS'), ('NORTE', 'X')"));
        }
        QSqlDatabase::removeDatabase("filling");
        auto scripted = std::make_unique<ScriptedMessages>();
        said = scripted.get();
        installMessages(std::move(scripted));
    }

    void connectionStrings_data()
    {
        QTest::addColumn<QString>("connection");
        for (const char *connection : {"MSSQL@DB1,SRV1", "ORACLE@ORA", "BASE", "STANDARD@"})
            QTest::newRow(connection) << connection;
    }
    void connectionStrings()
    {
        QFETCH(QString, connection);
        const QString before = connection;
        TFrmparconnect dialog(connection, SqlSession::sources(ScriptKind::Sql));
        dialog.show();
        dialog.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(dialog.result(), int(QDialog::Accepted));
        QCOMPARE(connection, before);
    }

    void aCommandIsCheckedAtTheDatabase()
    {
        SqlSection sql;
        sql.connection = "BASE";
        sql.commands[1] = {{"select 1"}, {"X=Integer"}};
        sql.commands[2] = {{"select 2"}, {"Y=Integer"}};
        QStringList external;
        int detail = 0;
        TFrmParSQL dialog(sql, external, detail);
        dialog.show();
        auto *command = dialog.findChild<ScriptText *>("Memo1");
        auto *ok = dialog.findChild<QPushButton *>("btnconfirma");

        command->setLines({"select codigo, nome", "from cliente where codigo = :LOTE"});
        ok->click();
        QVERIFY(dialog.isVisible());
        QVERIFY2(said->said.last().contains("LOTE"), qPrintable(said->said.last()));
        QVERIFY(sql.commands[0].lines.isEmpty());

        command->setLines({"select codigo, nome", "from cliente"});
        ok->click();
        QVERIFY2(!dialog.isVisible(), qPrintable(said->said.last()));
        QCOMPARE(sql.commands[0].lines, QStringList({"select codigo, nome", "from cliente"}));
        QCOMPARE(sql.commands[0].columns.size(), 2);
        QVERIFY(sql.commands[0].columns[1].startsWith("NOME="));

        TFrmParSQL again(sql, external, detail); // without a command there is no DETAIL; the others stay
        again.show();
        again.findChild<ScriptText *>("Memo1")->clear();
        again.findChild<QPushButton *>("btnconfirma")->click();
        QVERIFY(sql.commands[0].columns.isEmpty() && sql.commands[1].lines.isEmpty());
        QCOMPARE(sql.commands[2].lines, QStringList{"select 2"});
    }

    void columnsHaveTheTypesOfTheirTable()
    {
        SqlSection sql;
        sql.connection = "BASE";
        sql.commands[0] = {{"select * from pedido"}, {"DIA=String"}}; // which the script counts on
        QStringList external;
        int detail = 0;
        TFrmParSQL dialog(sql, external, detail);
        dialog.show();
        dialog.findChild<QPushButton *>("btnconfirma")->click();
        QVERIFY2(!dialog.isVisible(), qPrintable(said->said.last()));
        QCOMPARE(sql.commands[0].columns.join(' '),
                 "DIA=String ENTREGA=Date HORA=Time FEITO=DateTime TOTAL=Float "
                 "PAGO=Float NUMERO=Float ITENS=Integer DIAS=Integer CLIENTE=String");
    }

    void columnsFollowTheTableThatIsSelected()
    {
        TFrmDbExplorer explorer({{}, {}, "BASE"});
        QVERIFY(explorer.load());
        explorer.show();
        auto *tables = explorer.findChild<QListWidget *>("ListBox1");
        auto *columns = explorer.findChild<QListWidget *>("ListBox2");
        const auto first = [columns] { return columns->count() ? columns->item(0)->text().section(' ', 0, 0) : ""; };
        QCOMPARE(first(), "EMPRESA_ID");
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(tables, Qt::Key_Down);
        QCOMPARE(first(), ""); // never those of another one
        QTRY_COMPARE(first(), "CODIGO");
        emit columns->itemDoubleClicked(columns->item(0));
        QCOMPARE(explorer.PickedText, "CLIENTE.CODIGO");
    }

    void theEditorInsertsVariablesAndKeepsTheSection()
    {
        const ScriptEditing editing{.ScriptFile = folder.filePath("script.sct")};
        const QByteArray section = "@BEGIN_SQL\r\n@USER=u\r\n@PASSWORD=p\r\n@DATABASE=BASE\r\n@COMMAND=select 1\r\n"
                                   "A=Integer\r\n@DETAIL1=select 2\r\nB=Integer\r\n@END_SQL\r\n";
        QVERIFY(replaceFile(editing.ScriptFile, "@BEGIN_TYPEPAR\r\nTYPEFILE=SQL\r\n@END_TYPEPAR\r\n" + section));
        const auto editor = newScriptEditor(editing);
        QVERIFY(editor);
        (*editor)->show();
        (*editor)->findChild<QComboBox *>("ComboBox5")->setCurrentText("DETAIL1");
        for (const char *name : {"ListBox5", "ListBox6"}) {
            auto *list = (*editor)->findChild<QListWidget *>(name);
            QCOMPARE(list->count(), 1);
            emit list->itemDoubleClicked(list->item(0));
        }
        QCOMPARE((*editor)->findChild<ScriptText *>("Memo1")->text(), "SQL.ADETAIL1.B");
        (*editor)->findChild<QPushButton *>("btnconfirma")->click();
        const auto stored = readFile(editing.ScriptFile);
        QVERIFY(stored);
        QVERIFY2(stored->contains(section), stored->constData());
    }

    void rowsOfTheDetailFollowThoseAbove()
    {
        SqlSection sql;
        sql.commands[0].lines = QStringList{"select codigo, nome from cliente order by codigo"};
        sql.commands[2].lines = QStringList{"select valor from item where cliente = :CODIGO order by valor"};
        sql.commands[3].lines = QStringList{"select nada"};
        TFrmSql viewer({{}, {}, "BASE"}, sql, {}, 1);
        QVERIFY(viewer.load());
        viewer.show();
        auto *above = viewer.findChild<QTableWidget *>("DBGrid1"), *below = viewer.findChild<QTableWidget *>("DBGrid2");
        QCOMPARE(above->item(1, 1)->text(), "José");
        QTRY_COMPARE(below->rowCount(), 1);
        above->setCurrentCell(1, 0);
        QTRY_COMPARE(below->rowCount(), 2);
        QCOMPARE(below->item(1, 0)->text(), "8");
        viewer.findChild<QComboBox *>("ComboBox5")->setCurrentIndex(2);
        QTRY_COMPARE(below->rowCount(), 0);

        const auto wrong = TFrmSql({{}, {}, "BASE"}, {}, {}, 0).load();
        QVERIFY(!wrong);
        QCOMPARE(wrong.error().text, "Erro de execução do SQL Command");
    }

    void aVariableTakesItsValuesFromRows()
    {
        QString value = "@SQL=select nome@$from cliente";
        TFrmSqlVar dialog(value, {{}, {}, "BASE"});
        dialog.show();
        auto *command = dialog.findChild<ScriptText *>("Memo1");
        QCOMPARE(command->text(), "select nome\r\nfrom cliente");
        command->setLines({"select nome", "from ninguem"});
        dialog.findChild<QPushButton *>("Button1")->click();
        QVERIFY(dialog.isVisible());
        command->setLines({"select codigo", "from cliente"});
        dialog.findChild<QPushButton *>("Button1")->click();
        QCOMPARE(value, "@SQL=select codigo@$from cliente");
    }

    // A company's name is data of the query, whatever it holds.
    void aRemittanceIsChosenPartByPart()
    {
        SqlSection sql;
        sql.connection = "BASE";
        QStringList external{"EMPRESA=$STRING,50,0,,", "APLICACAO=$STRING,50,0,,CONTAS", "REMESSA=$STRING,50,0,,12"};
        TFrmParDozoruvoror dialog(sql, external);
        dialog.show();
        const auto press = [&dialog](const char *name) { dialog.findChild<QPushButton *>(name)->click(); };
        const auto shown = [&dialog](const char *name) { return dialog.findChild<QLineEdit *>(name)->text(); };
        QCOMPARE(shown("vtremessa"), "000012");
        press("SpeedButton7");
        QCOMPARE(said->said.last(), "Empresa não foi informada");
        const auto choose = [&](const char *button, int row) {
            QTimer answer;
            connect(&answer, &QTimer::timeout, this, [row] {
                auto *front = dynamic_cast<TFrmLVDBMselecao *>(QApplication::activeModalWidget());
                if (!front)
                    return;
                front->findChild<QListWidget *>("ListBox1")->setCurrentRow(row);
                front->findChild<QPushButton *>("Button1")->click();
            });
            answer.start(10);
            press(button);
        };
        choose("SpeedButton5", 1);
        QCOMPARE(shown("vtempresa"), "O'SUL");
        choose("SpeedButton7", 0);
        QCOMPARE(shown("vtapp"), "CONTAS");
        press("Button5");
        QCOMPARE(said->said.last(), "Ordenação não foi informada");
        press("SpeedButton6");
        QCOMPARE(shown("vtremessa"), QString());
    }

private:
    QTemporaryDir folder;
    ScriptedMessages *said = nullptr;
};

QTEST_MAIN(SqlDialogsTest)
#include "sqldialogs_test.moc"
