#include "folders.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "postgres.h"
#include "script/conversion.h"

#include <QDir>
#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>
#include <QTemporaryDir>
#include <QTest>

// Whole conversions. A case is a folder with a layout, its inputs and the data file that all of them must give, as
// UTF-8 with plain line ends: "texto.sct" converts "entrada.txt", "sql.sct" the database that "banco.sql" fills.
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

    static void fillDatabase(const QString &statements, const QString &driver, const QString &host, const QString &name)
    {
        {
            QSqlDatabase base = QSqlDatabase::addDatabase(driver, "filling");
            base.setHostName(host);
            base.setUserName(host.isEmpty() ? "" : PostgresServer::User);
            base.setDatabaseName(name);
            QVERIFY2(base.open(), qPrintable(base.lastError().text()));
            for (const QString &statement : statements.split(";\n", Qt::SkipEmptyParts)) {
                QSqlQuery query(base);
                QVERIFY2(query.exec(statement), qPrintable(query.lastError().text()));
            }
        }
        QSqlDatabase::removeDatabase("filling");
    }

private slots:
    void initTestCase()
    {
        postgresFolder = postgres.start();
        QVERIFY2(!postgresFolder.isEmpty(), "PostgreSQL did not start.");
    }

    void cases_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QString>("source");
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
        for (const QString &name : {QString("layout.idw"), script, QString("entrada.txt")})
            QVERIFY(replaceFile(own + name, toAnsi(withCrLf(textFile(folder + name)))));
        const QString statements = textFile(folder + "banco.sql");
        QString settings = "DRIVER=SQLITE\nDATABASE=banco.sqlite\n";
        if (source == "sqlite") {
            fillDatabase(statements, "QSQLITE", {}, own + "banco.sqlite");
        } else if (!fromText) {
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
        for (int i = 0; i < std::max(lines.size(), expected.size()); ++i)
            QVERIFY2(lines.value(i) == expected.value(i),
                     qPrintable(QString("line %1: \"%2\"").arg(i + 1).arg(lines.value(i))));
        QCOMPARE(lines.size(), expected.size());
    }
};

QTEST_GUILESS_MAIN(ConversionTest)
#include "conversion_test.moc"
