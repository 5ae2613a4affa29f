/*
 * Runs whole conversions and compares the files they write. The data-driven cases build a folder
 * by hand, fill a database where one is needed and call RunScript directly; the other tests go
 * through the Conversion fixture and onServer, which writes the connection settings before each
 * run. One PostgreSQL server, started before the first test, serves the whole class, so tables
 * made by one test are still there for the next. The program folder is shared state too: it has to
 * be set before a run.
 */
#include "conversionfixture.h"
#include "folders.h"
#include "postgres.h"
#include "script/sqlsession.h"

#include <QDir>
#include <QElapsedTimer>
#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>
#include <QTemporaryDir>
#include <QTest>

// Whole conversions. A case is a folder with a layout, its inputs and the data file that all of them must give, as
// UTF-8 with plain line ends: "texto.sct" converts "entrada.txt", "sql.sct" the database that "banco.sql" fills.
// Then what only a database server can do to a conversion.
class ConversionTest : public QObject
{
    Q_OBJECT

    PostgresServer postgres;
    QString postgresFolder;

    static QString textFile(const QString &path)
    {
        const auto content = readFile(path);
        return content ? QString::fromUtf8(*content) : QString();
    }

    // An empty host stands for a database that is just a file, which needs no user. The inner
    // block destroys the query and the connection object before removeDatabase, because Qt warns
    // about a connection still in use when its name is removed.
    static void fillDatabase(const QString &statements, const QString &driver, const QString &host, const QString &name)
    {
        {
            QSqlDatabase base = QSqlDatabase::addDatabase(driver, "filling");
            base.setHostName(host);
            base.setUserName(host.isEmpty() ? "" : PostgresServer::User);
            base.setDatabaseName(name);
            QVERIFY2(base.open(), qPrintable(base.lastError().text()));
            // Statements are cut only at a semicolon that ends a line, so one inside a line stays
            // in its statement. Each goes alone, as Qt's SQLite driver refuses several in one
            // call.
            for (const QString &statement : statements.split(";\n", Qt::SkipEmptyParts)) {
                QSqlQuery query(base);
                QVERIFY2(query.exec(statement), qPrintable(query.lastError().text()));
            }
        }
        QSqlDatabase::removeDatabase("filling");
    }

    // The commands of the script go to the server, by its own driver or through ODBC.
    QString onServer(Conversion &conversion, const QString &commands, const QString &script, bool odbc = false)
    {
        const QString settings = odbc ? "DRIVER=ODBC\nDATABASE=DRIVER={PostgreSQL Unicode};SERVER=%1;DATABASE=%2\n"
                                      : "DRIVER=POSTGRESQL\nSERVER NAME=%1\nDATABASE=%2\n";
        // The fixture's folder is the program folder, and the section name has to match the
        // @DATABASE line below.
        conversion.put("conexoes.ini", "[TESTE]\n" + settings.arg(postgresFolder, PostgresServer::Database) +
                                           "USER NAME=" + PostgresServer::User);
        conversion.sql = "@DATABASE=TESTE\n" + commands;
        return conversion.run(script);
    }

private slots:
    void initTestCase()
    {
        // Qt Test runs no test at all when this one fails, so the others can count on a folder
        // that is not empty.
        postgresFolder = postgres.start();
        QVERIFY2(!postgresFolder.isEmpty(), "PostgreSQL did not start.");
    }

    void cases_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QString>("source");
        // A folder with both scripts gives four rows, one from text and three from the database;
        // one with only "sql.sct" gives three.
        for (const QString &folder :
             QDir(SOURCE_FOLDER "/tests/core/script/conversion").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            const QDir files(SOURCE_FOLDER "/tests/core/script/conversion/" + folder);
            for (const char *source : {"texto", "sqlite", "postgresql", "odbc"}) {
                if (files.exists(source == QLatin1String("texto") ? "texto.sct" : "sql.sct"))
                    QTest::addRow("%s from %s", qPrintable(folder), source) << files.path() + '/' << QString(source);
            }
        }
    }
    void cases()
    {
        QFETCH(QString, folder);
        QFETCH(QString, source);
        QTemporaryDir place;
        const QString own = place.path() + '/';
        setProgramFolder(place.path());
        const bool fromText = source == "texto";
        const QString script = fromText ? "texto.sct" : "sql.sct";
        // A file the case lacks reads as an empty text, so a database case can do without
        // "entrada.txt".
        for (const QString &name : {QString("layout.idw"), script, QString("entrada.txt")})
            QVERIFY(replaceFile(own + name, toAnsi(withCrLf(textFile(folder + name)))));
        const QString statements = textFile(folder + "banco.sql");
        // The file name is relative here, while fillDatabase gets the full path; both have to lead
        // to the same file.
        QString settings = "DRIVER=SQLITE\nDATABASE=banco.sqlite\n";
        if (source == "sqlite") {
            fillDatabase(statements, "QSQLITE", {}, own + "banco.sqlite");
        } else if (!fromText) {
            // The rows for the server's own driver and for ODBC fill the same database, so the
            // tables of the row before must go first. A case with further tables needs them in
            // this list. The raised message level keeps the server quiet about tables that don't
            // exist.
            fillDatabase("set client_min_messages = warning;\ndrop table if exists clientes, itens;\n" + statements,
                         "QPSQL", postgresFolder, PostgresServer::Database);
            settings = source == "odbc" ? "DRIVER=ODBC\nDATABASE=DRIVER={PostgreSQL Unicode};SERVER=%1;DATABASE=%2\n"
                                        : "DRIVER=POSTGRESQL\nSERVER NAME=%1\nDATABASE=%2\n";
            settings = settings.arg(postgresFolder, PostgresServer::Database) + "USER NAME=" + PostgresServer::User;
        }
        QVERIFY(replaceFile(own + "conexoes.ini", toAnsi("[FATURAS]\n" + settings)));

        Host host;
        TDataModule1 module(host);
        const QString result = module.RunScript({.DescFile = own + "layout.idw",
                                                 .ScriptFile = own + script,
                                                 .InputFile = fromText ? own + "entrada.txt" : QString(),
                                                 .OutputFile = own + "saida.txt"});
        QCOMPARE(result, "<ok>\n\r");
        const QStringList lines = fromAnsi(*readFile(own + "saida.txt")).split("\r\n");
        const QStringList expected = textFile(folder + "esperado.txt").split('\n');
        // Runs to the end of the longer list, where value() gives an empty string past the shorter
        // one, so the first differing line is told. Four lines against the same four and a blank
        // fifth pass this loop, and only the count below finds them different.
        for (int i = 0; i < std::max(lines.size(), expected.size()); ++i)
            QVERIFY2(lines.value(i) == expected.value(i),
                     qPrintable(QString("line %1: \"%2\"").arg(i + 1).arg(lines.value(i))));
        QCOMPARE(lines.size(), expected.size());
    }

    // The slip has 19 digits, more than a double holds: at that size doubles are 2 apart, and it
    // would come out as 12345678901234568. The detail query finds its row only if the value also
    // goes back as a parameter unchanged. 3000000000 is past the 32-bit limit of 2147483647.
    void numbersKeepTheirDigits()
    {
        for (const bool odbc : {false, true}) {
            Conversion conversion;
            QCOMPARE(onServer(conversion,
                              "@COMMAND=select 12345678901234567.80::numeric(20,2) as slip, 12.50::numeric as price, "
                              "0.1::float8 as rate, 3000000000::bigint as big\n"
                              "SLIP=String\nPRICE=String\nRATE=String\nBIG=Integer\n"
                              "@DETAIL=select 'same' as found where 12345678901234567.80 = :SLIP\nFOUND=String",
                              "ReadSQL; ReadDETAIL; WriteLn(SQL.SLIP + ' ' + SQL.PRICE + ' ' + SQL.RATE + ' ' + "
                              "FormatFloat(SQL.BIG, '9') + ' ' + DETAIL.FOUND)",
                              odbc),
                     "<ok>|");
            QCOMPARE(conversion.output(), "12345678901234567.8 12.5 0.1 3000000000 same\n");
        }
    }

    // The server writes money as its locale wants, with a currency sign and grouped digits, not as
    // a plain number. The output joins both values without a space, so the minus belongs to the 5.
    void money()
    {
        for (const bool odbc : {false, true}) {
            Conversion conversion;
            QCOMPARE(onServer(conversion,
                              "@COMMAND=select 1234567.89::money as price, (-5)::money as less\nPRICE=Float\n"
                              "LESS=Float",
                              "ReadSQL; WriteLn(FormatFloat(SQL.PRICE, '9.99') + FormatFloat(SQL.LESS, '9.99'))", odbc),
                     "<ok>|");
            QCOMPARE(conversion.output(), "1234567.89-5.00\n");
        }
    }

    // Documents that go on with empty values would pass for good ones.
    void aConnectionThatIsLost()
    {
        // The first SQLString ends the very connection it runs on, so the second must stop the run
        // with an error. The later run shows the contrast: on a live connection a query that
        // merely fails, here for an unknown column, gives an empty value and the script goes on to
        // write "x".
        for (const bool odbc : {false, true}) {
            Conversion conversion;
            const QString script = "WHILE ReadSQL <> EOF DO WriteLn(SQLString('select pg_terminate_backend("
                                   "pg_backend_pid())') + SQLString('select nada'))";
            const QString result = onServer(conversion, "@COMMAND=select 1 union select 2", script, odbc);
            QVERIFY2(result.startsWith("<error3>|<33>|"), qPrintable(result));
            QCOMPARE(onServer(conversion, "@COMMAND=select 1", "WriteLn(SQLString('select nada') + 'x')", odbc),
                     "<ok>|");
            QCOMPARE(conversion.output(), "x\n");
        }
    }

    void spellingOfTables()
    {
        Conversion conversion;
        QCOMPARE(
            onServer(conversion, "@COMMAND=select 1",
                     "SQLString('create table \"Misto\" (a integer)'); SQLString('create table baixo (b integer)')"),
            "<ok>|");
        SqlSession session;
        QVERIFY(session.ConnectDatabase({}, {}, "TESTE"));
        QStringList found;
        const auto tables = session.tables();
        for (const SqlSession::Table &table : *tables) {
            // The server may hold tables of other tests as well. PostgreSQL folds unquoted names
            // to lower case, so BAIXO finds baixo without quotes, while Misto needs them to keep
            // its capital.
            if (table.shown == "MISTO" || table.shown == "BAIXO")
                found += table.inserted + '.' + session.columnsOf(table)->at(0).inserted;
        }
        QCOMPARE(found, QStringList({"BAIXO.B", "\"Misto\".A"}));
    }

    void onlyOneStatement()
    {
        Conversion conversion;
        QCOMPARE(onServer(conversion, "@COMMAND=select 1",
                          "SQLString('create table victim (name text)');"
                          "SQLString('insert into victim values (''a'')');"
                          "SQLString('select 1; drop table victim');"
                          "SQLString('select ''x'' || $$''$$; drop table victim; select ''''');"
                          "SQLString('select 1 /* /* */ '' */; drop table victim --''');"
                          "SQLString('select E''\\''''; drop table victim --''');"
                          "SQLString('select E''a''''\\'' x'' ; drop table victim; select ''''');"
                          "SQLString('select E''a''' + NL + '''\\'''' ; drop table victim; select ''''');"
                          "WriteLn(SQLString('select name from victim; -- done;'))"),
                 "<ok>|");
        QCOMPARE(conversion.output(), "a\n");
        conversion.extPar = "WHO=$STRING,9,0,,a";
        // The apostrophe and ":no" stand in a comment and must open no string and ask for no
        // parameter. The two command lines must be joined with a line break, or the comment would
        // swallow the second.
        QCOMPARE(onServer(conversion,
                          "@COMMAND=select name -- isn't it? :no\n@COMMAND=from victim where name = :who\nNAME=String",
                          "ReadSQL; WriteLn(SQL.NAME)"),
                 "<ok>|");
        QCOMPARE(conversion.output(), "a\n");
    }

    // The run is held up in a different place by each row: in the script, in the main query, in a
    // query for one value, and in a script loop while a huge result waits unread.
    void givenUpAtOnce_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<QString>("script");
        QTest::newRow("an endless loop") << "select 1"
                                         << "WHILE TRUE DO x := 1";
        QTest::newRow("a long query") << "select pg_sleep(60)"
                                      << "";
        QTest::newRow("a long query for one value") << "select 1"
                                                    << "x := SQLString('select pg_sleep(60)')";
        QTest::newRow("rows that nobody read") << "select * from generate_series(1, 50000000)"
                                               << "ReadSQL; WHILE TRUE DO x := 1";
    }
    void givenUpAtOnce()
    {
        QFETCH(QString, command);
        QFETCH(QString, script);
        struct Impatient : Host
        {
            // Stays true once 300 ms have passed. The timer must be started before the run, as
            // elapsed() means nothing on one that wasn't.
            bool cancelRequested() override { return since.elapsed() > 300; }
            QElapsedTimer since;
        } host;
        Conversion conversion;
        conversion.host = &host;
        host.since.start();
        const QString result = onServer(conversion, "@COMMAND=" + command, script);
        QVERIFY2(result.endsWith("Processamento interrompido pelo operador"), qPrintable(result));
        // Leaves time for connecting, yet far less than the 60 seconds of the sleeping queries, so
        // waiting one out fails even with the right message.
        QVERIFY2(host.since.elapsed() < 10000, qPrintable(QString::number(host.since.elapsed())));
    }
};

// No test needs a window, so this runs without a display. The moc file is included because the
// Q_OBJECT class is defined in this source file.
QTEST_GUILESS_MAIN(ConversionTest)
#include "conversion_test.moc"
