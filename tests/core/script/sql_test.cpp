#include "conversionfixture.h"
#include "platform/tablefile.h"
#include "platform/tabletext.h"
#include "script/sqlsession.h"

#include <QDir>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <QTest>

// Scripts that read databases: the readers, the kinds of sources, and what is refused.
class SqlTest : public QObject
{
    Q_OBJECT

    static void fill(const QString &file, const QStringList &statements)
    {
        {
            QSqlDatabase base = QSqlDatabase::addDatabase("QSQLITE", "filling");
            base.setDatabaseName(file);
            QVERIFY(base.open());
            for (const QString &statement : statements)
                QVERIFY2(QSqlQuery(base).exec(statement), qPrintable(statement));
        }
        QSqlDatabase::removeDatabase("filling");
    }

    // A connection TESTE to a database of its own.
    struct Database : Conversion
    {
        explicit Database(const QStringList &statements)
        {
            fill(file("teste.sqlite"), statements);
            put("conexoes.ini", "[OUTRA]\nDRIVER=ODBC\n\n[Teste]\nDRIVER=SQLITE\nDATABASE=teste.sqlite\n");
        }
        QString run(const QString &commands, const QString &script)
        {
            sql = "@DATABASE=TESTE\n" + commands;
            return Conversion::run(script);
        }
        QString errorLog() const { return text("lvscript.log"); }
    };

    static QStringList orders()
    {
        return {"create table pedido (num integer, cliente text, total double, dia text, hora text, ativo boolean)",
                "insert into pedido values (1, 'Ana', 12.5, '2024-02-29', '2024-02-29 13:05:09', 1)",
                "insert into pedido values (2, 'Beto', 7, '05/03/2021', null, 0)",
                "insert into pedido values (3, null, null, null, '2024-02-29T13:05:09-03:00', null)",
                "create table item (pedido integer, nome text)",
                "insert into item values (1, 'x'), (1, 'y'), (3, 'z')"};
    }

private slots:
    void readers()
    {
        Database base(orders());
        const QString columns = "NUM=Integer\nCLIENTE=String\nTOTAL=Float\nDIA=Date\nHORA=DateTime\nATIVO=Integer\n";
        const QString line = "WriteLn(IntToStr(SQL.NUM) + SQL.CLIENTE + ',' + FormatFloat(SQL.TOTAL, '##9.99') + ',' + "
                             "FormatDate(SQL.DIA) + ',' + FormatDateTime(SQL.HORA, ''))";
        QCOMPARE(base.run("@COMMAND=select * from pedido order by num\n" + columns,
                          "WHILE ReadSQL <> EOF DO " + line +
                              "; WriteLn(IntToStr(ReadSQL) + FormatFloat(COUNT_LINE, '9'));" + line +
                              "; ResetSQL; ReadSQL;" + line + "; WriteLn(FormatFloat(COUNT_LINE, '9'))"),
                 "<ok>|");
        QCOMPARE(base.output(), "1Ana,12.50,29022024,29022024130509\n"
                                "2Beto,7.00,05032021,30121899000000\n"
                                "3,0.00,,29022024130509\n"
                                "-13\n"
                                "0,0.00,,30121899000000\n"
                                "1Ana,12.50,29022024,29022024130509\n"
                                "1\n");
    }

    // A server writes money for the country that it is set to.
    void money()
    {
        Database base({"create table preco (valor text)", "insert into preco values ('R$ 1.234,56'), ('-R$ 0,50'), "
                                                          "('1 234,50 €'), ('¥1,235'), ('₲ 1.234.567'), "
                                                          "('($1,234.50)'), ('Rs.5'), ('preço')"});
        QCOMPARE(base.run("@COMMAND=select valor from preco\nVALOR=Float",
                          "WHILE ReadSQL <> EOF DO WriteLn(FormatFloat(SQL.VALOR, '9.99'))"),
                 "<ok>|");
        QCOMPARE(base.output(), "1234.56\n-0.50\n1234.50\n1235.00\n1234567.00\n-1234.50\n0.00\n0.00\n");
    }

    void valuesOfAnotherTypeThanDeclared()
    {
        Database base(orders());
        QCOMPARE(
            base.run(
                "@COMMAND=select num, total, dia, num as texto, '1.234,5' as valor from pedido where num < 3 order "
                "by num\nNUM=Float\nTOTAL=Integer\nDIA=String\nTEXTO=String\nVALOR=Float",
                "WHILE ReadSQL <> EOF DO WriteLn(FormatFloat(SQL.NUM, '9') + ',' + IntToStr(SQL.TOTAL) + ',' + "
                "SQL.DIA + ',' + SQL.TEXTO + ',' + FormatFloat(SQL.VALOR, '9.9'))"),
            "<ok>|");
        QCOMPARE(base.output(), "1,12,2024-02-29,1,1234.5\n2,7,05/03/2021,2,1234.5\n");
    }

    // Half of the documents must never pass for all of them.
    void aQueryThatBreaksOff()
    {
        Database base(orders());
        const QString result =
            base.run("@COMMAND=select case num when 3 then abs(-9223372036854775807 - 1) else num end as "
                     "num from pedido\nNUM=Integer",
                     "WHILE ReadSQL <> EOF DO WriteLn(IntToStr(SQL.NUM))");
        QVERIFY2(result.startsWith("<error3>|<7>|integer overflow"), qPrintable(result));
    }

    // A script may try a query. But who gets a document with its empty value has to be told.
    void queriesThatFail_data()
    {
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("told"); // or marked
        QTest::newRow("tried") << "IF SQLString('select a from nada') = '' THEN NOTA.REC1.NOME := 'x'" << QString();
        QTest::newRow("no row") << "NOTA.REC1.NOME := SQLString('select num from pedido where num = 0')" << QString();
        QTest::newRow("in a field") << "s := SQLString('select a from nada'); NOTA.REC1.NOME := s"
                                    << "select a from nada";
        QTest::newRow("in a sum") << "NOTA.REC1.VALOR := 5.0 - SQLFloat('select a from nada')"
                                  << "select a from nada";
        QTest::newRow("refused") << "SQLString('attach ''/alheio/loja.sqlite'' as a')"
                                 << "linhas [LOJA], DRIVER=SQLITE e DATABASE=/alheio/loja.sqlite";
    }
    void queriesThatFail()
    {
        QFETCH(QString, script);
        QFETCH(QString, told);
        Database base(orders());
        base.request.isForPages = true;
        QCOMPARE(base.run("@COMMAND=select num from pedido",
                          script + "; BeginPage(NOTA); WriteRecord(NOTA, REC1); EndPage(NOTA)"),
                 "<ok>|");
        const QString found = base.losses.join('/') + base.marks();
        QVERIFY2(told.isEmpty() ? found.isEmpty() : found.endsWith(told), qPrintable(found));
    }

    void misreadColumns_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QStringList>("texts");
        QTest::addColumn<QString>("marks");
        QTest::newRow("amounts") << "Float" << QStringList{"1.234,50",         "1234.50",    "R$ 5",   "",
                                                           "ISENTO",           "12/05/2026", "(5,00)", "R$ CR 5,00",
                                                           "4111111111111111", "1.5E3",      "9 mil"}
                                 << "value 12/05/2026, value (5,00), credit R$ CR 5,00, value 9 mil";
        QTest::newRow("whole numbers") << "Integer" << QStringList{"12", "007", "12,00", "12-A", "26.996", "12.000"}
                                       << "code 12-A, code 26.996, code 12.000";
        QTest::newRow("dates") << "Date" << QStringList{"12/05/2026", "2026-05-12", "20260512", "2026-05-12 10:11:12.7",
                                                        "46027",      "0000-00-00", "050127",   "2027-02-31",
                                                        "5/1/2027"}
                               << "value 050127, value 2027-02-31, value 5/1/2027";
        QTest::newRow("times") << "Time" << QStringList{"09:35", "09:35:10.7", "0.5", "0935"} << "value 0935";
        QTest::newRow("moments") << "DateTime"
                                 << QStringList{"2026-05-12 10:11:12.999", "2026-05-12T10:11:12-03:00",
                                                "12/05/26 10:11"}
                                 << "value 12/05/26 10:11";
    }
    void misreadColumns()
    {
        QFETCH(QString, type);
        QFETCH(QStringList, texts);
        Database base({"create table conta (v text)", "insert into conta values ('" + texts.join("'), ('") + "')"});
        base.request.isForPages = true;
        QCOMPARE(base.run("@COMMAND=select v from conta\nV=" + type,
                          "WHILE ReadSQL <> EOF DO WriteLn('1/' + FormatFloat(SQL.V))"),
                 "<ok>|");
        QTEST(base.marks(), "marks");
    }

    void decimalsOfWholeNumbers()
    {
        Database base(orders());
        base.request.isForPages = true;
        QCOMPARE(base.run("@COMMAND=select total from pedido\nTOTAL=Integer",
                          "WHILE ReadSQL <> EOF DO WriteLn('1/' + IntToStr(SQL.TOTAL)); "
                          "WriteLn('1/' + IntToStr(SQLInteger('select avg(total) from pedido')))"),
                 "<ok>|");
        QCOMPARE(base.marks(), "code 12.5"); // the average was to be rounded
    }

    void details()
    {
        Database base(orders());
        const QString commands = "@COMMAND=select num from pedido order by num\nNUM=Integer\n"
                                 "@DETAIL=select nome from item where pedido = :NUM order by nome\nNOME=String\n"
                                 "@DETAIL1=select nome from nada where pedido = :SQL.NUM\nOUTRO=String";
        QCOMPARE(base.run(commands, "WHILE ReadSQL <> EOF DO BEGIN s := IntToStr(SQL.NUM); WHILE ReadDETAIL <> EOF DO "
                                    "s := s + DETAIL.NOME; ResetDETAIL; ReadDETAIL; WriteLn(s + DETAIL.NOME + "
                                    "IntToStr(ReadDETAIL2)) END"),
                 "<ok>|");
        QCOMPARE(base.output(), "1xyx-1\n2-1\n3zz-1\n");
        QCOMPARE(base.errorLog().count("DETAIL1"), 1); // once, not for each row
        QVERIFY(base.errorLog().contains("no such table: nada"));

        // Documents without their items are no success.
        const QString result = base.run(commands, "WHILE ReadSQL <> EOF DO WHILE ReadDETAIL1 <> EOF DO WriteLn('x')");
        QVERIFY2(result.startsWith("<error3>") && result.contains("no such table: nada"), qPrintable(result));
    }

    // SQLite knows the type of an expression only when it has a value.
    void expressionsWithoutAFirstValue()
    {
        Database base(orders());
        QCOMPARE(
            base.run("@COMMAND=select num, upper(cliente) as nome from pedido order by num desc\nNOME=String\n"
                     "@DETAIL=select nome || '!' as coisa from item where pedido = :NUM and :NUM < 3\nCOISA=String",
                     "WHILE ReadSQL <> EOF DO BEGIN ReadDETAIL; WriteLn(SQL.NOME + DETAIL.COISA) END"),
            "<ok>|");
        QCOMPARE(base.output(), "\nBETO\nANAx!\n");
    }

    void singleValues()
    {
        Database base(orders() + QStringList("create table foto (f blob)") +
                      QStringList("insert into foto values (x'424D00')"));
        QCOMPARE(base.run("@COMMAND=select 1",
                          "WriteLn(SQLString('select cliente from pedido where num = 1') + SQLString('select nada'));"
                          "WriteLn(IntToStr(SQLInteger('select count(*) from pedido')) + IntToStr(SQLInteger('')));"
                          "WriteLn(FormatFloat(SQLFloat('select total from pedido'), '9.9'));"
                          "WriteLn(FormatDate(SQLDate('select dia from pedido')));"
                          "WriteLn(SQLMultLine('select nome from item order by 1'));"
                          "WriteLn(SQLImage('select f from foto', 'bmp') + SQLImage('select f from foto', 'png'))"),
                 "<ok>|");
        QCOMPARE(base.output(), "Ana\n30\n12.5\n29022024\nx y z\n@LVIMG_00001.BMP\n");
        QCOMPARE(*readFile(base.file("LVIMG_00001.BMP")), QByteArray("BM\0", 3));
        QVERIFY(base.errorLog().contains("select nada")); // why that value is empty
        QCOMPARE(base.run("@COMMAND=select 1", "Exit"), "<ok>");
        QVERIFY(!QFile::exists(base.file("LVIMG_00001.BMP")));
    }

    void numbersOfSlips()
    {
        Database base({"create table numero (n integer primary key, aviso text)"});
        for (const char *number : {"1\n", "2\n"}) {
            QCOMPARE(base.run("@COMMAND=select 1", "WriteLn(IntToStr(SQLInteger('insert into numero (aviso) "
                                                   "values (''x'') returning n')))"),
                     "<ok>|");
            QCOMPARE(base.output(), number);
        }
    }

    void refusals_data()
    {
        QTest::addColumn<QString>("commands");
        QTest::addColumn<QString>("script");
        QTest::addColumn<QString>("result");
        const auto row = [](const char *name, const char *commands, const char *script, const QString &result) {
            QTest::newRow(name) << QString(commands) << QString(script) << result;
        };
        row("no connection", "@DATABASE=", "", "<error4>|<0>|String de conexão não foi informada");
        row("a missing parameter", "@COMMAND=select * from pedido where cliente = :cli", "",
            "<error4>|<0>|Variável Externa CLI não foi definida");
        row("a mistake in the command", "@COMMAND=select * from nada", "",
            "<error4>|<0>|Erro de Execução do SQL Command//no such table: nada Unable to execute statement");
        row("an undeclared column", "@COMMAND=select 1", "x := SQL.NADA", "<error4>|<7>|Invalid SQL field Name");
        row("in a detail", "@COMMAND=select 1\n@DETAIL2=select :SQL.X", "",
            "<error4>|<10>|Invalid SQL field Name in Detail2 command");
    }
    void refusals()
    {
        QFETCH(QString, commands);
        QFETCH(QString, script);
        Database base(orders());
        QTEST(base.run(commands, script), "result");
    }

    // Whoever has no file of his own, as a scheduled run, uses the one beside the programs.
    void settingsBesideThePrograms()
    {
        Database base(orders());
        const QTemporaryDir installed;
        const QString beside = installed.filePath("conexoes.ini");
        fill(installed.filePath("loja.sqlite"),
             {"create table loja (nome text)", "insert into loja values ('Centro')"});
        QVERIFY(replaceFile(beside, "\xEF\xBB\xBF[Loja]\nDRIVER=SQLITE\nDATABASE=loja.sqlite\n\n"
                                    "[TESTE]\nDRIVER=SQLITE\nDATABASE=nada.sqlite\n"));
        setProgramFile(installed.filePath("lvrun"));
        const auto restored = qScopeGuard([] { setProgramFile({}); });
        const auto connect = [](const QString &name) { return SqlSession().ConnectDatabase({}, {}, name); };
        QVERIFY(connect("TESTE") && connect("loja")); // the own file comes first
        const auto sources = SqlSession::sources(ScriptKind::Dozoruvoror);
        QCOMPARE(sources.size(), 3);
        const auto missing = connect("NADA");
        QVERIFY(!missing);
        for (const QString &file : {base.file("conexoes.ini"), beside})
            QVERIFY2(missing.error().text.contains(file), qPrintable(missing.error().text));
    }

    void otherDatabases_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<bool>("allowed");
        const auto attach = [](const char *file) { return QStringLiteral("attach '%1/") + file + "' as outro"; };
        QTest::newRow("beside the own one") << attach("dados/loja.sqlite") << true;
        QTest::newRow("below it") << attach("dados/2026/loja.sqlite") << true;
        QTest::newRow("elsewhere") << attach("alheio/loja.sqlite") << false;
        QTest::newRow("up from there") << attach("dados/../alheio/loja.sqlite") << false;
        QTest::newRow("behind a link") << attach("dados/atalho/loja.sqlite") << false;
        QTest::newRow("worked out") << "attach '%1/alheio/' || 'loja.sqlite' as outro" << false;
        QTest::newRow("named in the settings") << attach("dada/loja.sqlite") << true;
        QTest::newRow("a copy beside") << "vacuum into '%1/dados/copia.sqlite'" << true;
        QTest::newRow("a file elsewhere") << "vacuum into '%1/alheio/copia.sqlite'" << false;
        QTest::newRow("in memory") << "attach ':memory:' as outro" << true;
        QTest::newRow("without another one") << "vacuum" << true;
    }
    // A script reads and changes the database that its connection names, not those of other programs.
    void otherDatabases()
    {
        QFETCH(QString, command);
        QFETCH(bool, allowed);
        Conversion conversion;
        for (const char *folder : {"dados", "dados/2026", "alheio", "dada"}) {
            QVERIFY(QDir().mkpath(conversion.file(folder)));
            fill(conversion.file(QLatin1String(folder) + "/loja.sqlite"), {"create table loja (nome text)"});
        }
        QVERIFY(QFile::link(conversion.file("alheio"), conversion.file("dados/atalho")));
        conversion.put("conexoes.ini", "[LOJA]\nDRIVER=SQLITE\nDATABASE=dados/loja.sqlite\n\n"
                                       "[DADA]\nDRIVER=SQLITE\nDATABASE=dada/loja.sqlite\n");
        SqlSession session;
        QVERIFY(session.ConnectDatabase({}, {}, "LOJA"));
        const auto done = session.open(command.replace("%1", conversion.file("")));
        const QString why = done ? QString() : done.error().text;
        QVERIFY2(allowed ? bool(done) : why.startsWith("ATTACH"), qPrintable(why));
        QVERIFY(!QFileInfo::exists(conversion.file("alheio/copia.sqlite")));
    }

    void lettersOutsideTheCodePage()
    {
        const QString decomposed = QString("José").normalized(QString::NormalizationForm_D);
        Database base({"create table gente (nome text)", "insert into gente values ('" + decomposed + "'), ('Łódź')"});
        QCOMPARE(base.run("@COMMAND=select nome from gente\nNOME=String", "WHILE ReadSQL <> EOF DO WriteLn(SQL.NOME)"),
                 "<ok>|");
        QCOMPARE(base.output(), "José\n?ód?\n");
        QVERIFY(base.errorLog().contains("SQL_NOME, linha 2\n"));
        QVERIFY(!base.errorLog().contains("linha 1\n"));
    }

    void passwordsStayOutOfMessages()
    {
        Database base({});
        base.put("conexoes.ini",
                 "[TESTE]\nDRIVER=POSTGRESQL\nSERVER NAME=" + base.file("segredo") + "\nPASSWORD=segredo\n");
        const QString result = base.run("@COMMAND=select 1", "");
        QVERIFY(result.contains("Erro de Conexão"));
        QVERIFY(!result.contains("segredo"));
        QVERIFY(!base.errorLog().contains("segredo"));
    }

    // ---- Table files

    static void makeTable(const Conversion &place, const QString &name, const QString &text)
    {
        const QString file = place.file(name + ".table");
        QVERIFY(replaceFile(file, text.toUtf8()));
        const auto table = readTableText(file);
        QVERIFY2(table, table ? "" : qPrintable(table.error().text));
        QDir().mkpath(place.file("dados"));
        QVERIFY(writeTable(**table, place.file("dados")));
    }

    void tableFiles_data()
    {
        QTest::addColumn<QString>("connection");
        QTest::addColumn<QString>("command");

        const QString folder = "STANDARD@%1/dados", file = "FILEDB@%1/dados/Clientes.db";
        QTest::newRow("by name") << folder << "select clientes.nome, desde from clientes where desde < :ATE";
        QTest::newRow("with extension") << folder
                                        << "select \"clientes.DB\".nome, desde from clientes.DB where desde < :ATE";
        QTest::newRow("quoted") << folder << "select c.nome, c.desde from \"clientes.db\" c where c.desde < :ATE";
        QTest::newRow("between apostrophes") << folder << "select nome, desde from 'clientes.db' where desde < :ATE";
        QTest::newRow("a date as text") << folder
                                        << "select nome, desde from clientes where desde < '7/01/2024' and "
                                           "substring(nome from 1 for 2) <> 'clientes'";
        QTest::newRow("a single file") << file << "select nome, desde from $FileDB where desde < :ATE";
        QTest::newRow("quoted already") << file << "select nome, desde from \"$FILEDB\" where desde < :ATE";
    }
    void tableFiles()
    {
        QFETCH(QString, connection);
        QFETCH(QString, command);
        Conversion conversion;
        makeTable(conversion, "Clientes",
                  "columns\n CODIGO long key\n NOME text 30\n DESDE date\nrows\nCODIGO | NOME | DESDE\n"
                  "7 | José | 2024-02-29\n8 | Ana | 2025-01-01\n");
        makeTable(conversion, "Itens",
                  "columns\n CLIENTE long key\n VALOR number key\nrows\nCLIENTE | VALOR\n7 | 1.5\n7 | 2\n8 | 3\n");
        const bool single = connection.startsWith("FILEDB");
        conversion.request.InputFile = single ? conversion.file("dados/Clientes.db") : QString();
        conversion.extPar = "ATE=$DATE,8,0,Até,45400";
        conversion.sql = "@DATABASE=" + connection.arg(conversion.folder.path()) + "\n@COMMAND=" + command +
                         "\nNOME=String\nDESDE=Date\n@DETAIL=select sum(valor) as soma from itens i join clientes c on "
                         "c.codigo = i.cliente where c.nome = :NOME\nSOMA=Float";
        QCOMPARE(conversion.run("WHILE ReadSQL <> EOF DO BEGIN ReadDETAIL; WriteLn(SQL.NOME + FormatDate(SQL.DESDE) + "
                                "FormatFloat(DETAIL.SOMA, '9.9')) END"),
                 "<ok>|");
        QCOMPARE(conversion.output(), "José290220243.5\n");
    }

    void accentsInTableFiles()
    {
        Conversion conversion;
        makeTable(conversion, "Clientes", "columns\n NOME text 30 key\nrows\nNOME\nJosé Conceição\nANA\n");
        conversion.sql = "@DATABASE=STANDARD@" + conversion.file("dados") +
                         "\n@COMMAND=select nome, lower(nome) as menor from clientes where upper(upper(nome)) like "
                         "upper('joSÉ') || ' CONCEIÇÃO'\nNOME=String\nMENOR=String";
        QCOMPARE(conversion.run("ReadSQL; WriteLn(SQL.NOME + SQL.MENOR)"), "<ok>|");
        QCOMPARE(conversion.output(), "José Conceiçãojosé conceição\n");
    }

    void tableFilesStandAlone_data()
    {
        QTest::addColumn<QString>("command");
        QTest::newRow("attach") << "attach database '%1' as outro";
        QTest::newRow("vacuum") << "vacuum into '%1'";
    }
    // Files of other programs are no tables, and none is written.
    void tableFilesStandAlone()
    {
        QFETCH(QString, command);
        Conversion conversion;
        makeTable(conversion, "Clientes", "columns\n NOME text 30 key\nrows\nNOME\nAna\n");
        conversion.sql = "@DATABASE=STANDARD@" + conversion.file("dados") +
                         "\n@COMMAND=" + command.arg(conversion.file("outro.sqlite")) + "\nNOME=String";
        const QString result = conversion.run("ReadSQL");
        QVERIFY2(result.startsWith("<error4>|"), qPrintable(result));
        QVERIFY(!QFileInfo::exists(conversion.file("outro.sqlite")));
    }

    // ---- The select that the program makes itself

    void generatedSelect()
    {
        const QString memo = QString("0123456789").repeated(60);
        Database base({"create table cad_tipodoc_fields (empresa_id, tipodoc_id, nome_field, type_field, origem_field, "
                       "ordem_field)",
                       "insert into cad_tipodoc_fields values ('ACME', 'CONTA', 'cod_lote', 'Integer', 1, 1), "
                       "('ACME', 'CONTA', 'codordem_lote', 'Integer', 1, 2), ('ACME', 'CONTA', 'texto', 'Memo', 2, 1)",
                       "create table REM_ACME_CONTA_R1 (cod_lote integer, codordem_lote integer, texto text)",
                       "insert into REM_ACME_CONTA_R1 values (5, 2, 'b'), (5, 1, '" + memo + "'), (6, 1, 'c')"});
        const auto run = [&](const QString &parameters) {
            base.extPar = "EMPRESA=$STRING,50,0,,ACME@4\nAPLICACAO=$STRING,50,0,,CONTA\nREMESSA=$STRING,50,0,,R1\n"
                          "ORDENACAO=$STRING,50,0,,codordem_lote desc;cod_lote\nLOTE=@INTEGER,14,4,,5\n"
                          "ORDEM_LOTE=@INTEGER,14,8,,0\n";
            base.request.ExtParValues = parameters;
            base.sql =
                "@DATABASE=TESTE\n@COMMAND=DOZORUVOROR\nCODORDEM_LOTE=Integer\nPARTITION_LOTE=Integer\nTEXTO=String";
            base.put("layout.idw", base.layout);
            base.put("script.sct", "@BEGIN_TYPEPAR\nTYPEFILE=DOZORUVOROR\n@END_TYPEPAR\n@BEGIN_SQL\n" + base.sql +
                                       "\n@END_SQL\n@BEGIN_EXTPAR\n" + base.extPar +
                                       "@END_EXTPAR\n@BEGIN_SCRIPT\nWHILE ReadSQL <> EOF DO WriteLn(IntToStr("
                                       "SQL.CODORDEM_LOTE) + ',' + IntToStr(SQL.PARTITION_LOTE) + ',' + "
                                       "IntToStr(Length(SQL.TEXTO)))\n@END_SCRIPT\n");
            return Conversion::plain(TDataModule1(*base.host).RunScript(base.request));
        };
        QCOMPARE(run(""), "<ok>|");
        QCOMPARE(base.output(), "2,4,1\n1,4,600\n");
        QCOMPARE(run("LOTE=9"), "<error4>|<0>|Erro de Execução SQL Vazio");
        QCOMPARE(run("EMPRESA="), "<error4>|<0>|Erro de Execução do SQL Command//Empresa não foi informada");
        QCOMPARE(run("REMESSA=R1; drop table cad_tipodoc_fields"),
                 "<error4>|<0>|Erro de Execução do SQL Command//Nome não permitido: R1; drop table cad_tipodoc_fields");
        QCOMPARE(run("ORDENACAO=cod_lote limit 0"),
                 "<error4>|<0>|Erro de Execução do SQL Command//Ordenação não permitida: cod_lote limit 0");
        QCOMPARE(run("APLICACAO=X"),
                 "<error4>|<0>|Erro de Execução do SQL Command//Campos da Tabela Remessa não foram identificados");
    }

    void testOfADetailCommand()
    {
        Database base(orders());
        SqlSession session;
        QVERIFY(session.ConnectDatabase({}, {}, "teste"));
        const auto missing = session.TestDetailCommand("select * from pedido where num = :N", "X=Integer");
        QVERIFY(!missing);
        QCOMPARE(missing.error().text, "SQL Field Name \"N\" não foi localizado");
        const auto rows =
            session.TestDetailCommand("select num, total as \"1º valor\", count(*), 'a' as \"?\" from pedido "
                                      "where num = :n",
                                      "N=Integer");
        QVERIFY(rows);
        QStringList columns;
        for (const SqlRows::Column &column : (*rows)->columns())
            columns += column.varName + '=' + column.type;
        QCOMPARE(columns.mid(0, 2), QStringList({"NUM=Integer", "VALOR=Float"}));
        QCOMPARE(columns.value(3).section('=', 0, 0), "FIELD1");
    }

    void sources()
    {
        const Conversion place;
        place.put("conexoes.ini", "[OUTRA]\nDRIVER=ODBC\n\n[MSSQL]\nODBC DRIVER=x\n[Teste]\nDRIVER=SQLITE\n");
        const auto all = SqlSession::sources(ScriptKind::Sql), named = SqlSession::sources(ScriptKind::Dozoruvoror);
        QCOMPARE(all.size(), 10);
        QCOMPARE(named.size(), 2);
        QCOMPARE(all[6].driver, "MSSQL Driver");
        QCOMPARE(named[0].type, "ODBC Alias");
        QCOMPARE(named[1].name + named[1].type, "TesteBDE Alias");
    }

    void tablesOfASource()
    {
        Database base(orders() + QStringList("create view \"Mês 1\" as select num as \"Nº\" from pedido"));
        makeTable(base, "Clientes", "columns\n NOME text 30 key\nrows\nNOME\nAna\n");
        SqlSession session;
        const auto describe = [&session](const QString &source) {
            QStringList found;
            if (!session.ConnectDatabase({}, {}, source))
                return found;
            const auto tables = session.tables();
            for (const SqlSession::Table &table : *tables) {
                found += table.shown + ' ' + table.inserted;
                const auto columns = session.columnsOf(table);
                for (const SqlSession::TableColumn &column : *columns)
                    found += column.inserted;
            }
            return found;
        };
        QCOMPARE(describe("teste"), QStringList({"ITEM ITEM", "PEDIDO", "NOME", "MÊS 1 \"Mês 1\"", "\"Nº\"",
                                                 "PEDIDO PEDIDO", "NUM", "CLIENTE", "TOTAL", "DIA", "HORA", "ATIVO"}));
        QCOMPARE(describe("STANDARD@" + base.file("dados")), QStringList({"CLIENTES CLIENTES", "NOME"}));
    }

    // A grid asks for the details of the row that somebody clicks at.
    void detailsOfAnyRow()
    {
        Database base(orders());
        SqlSession session;
        QVERIFY(session.ConnectDatabase({}, {}, "teste"));
        QVERIFY(session.PrepareSqlCommand("select num from pedido order by num", {}));
        SqlRows &rows = *session.mainRows();
        QVERIFY(*rows.next());
        const QVariantList first = rows.values();
        while (*rows.next()) {}
        QVERIFY(session.PrepareDetail(0, "select nome from item where pedido = :num", {}, &first));
        QVERIFY(*session.detailRows(0)->next());
        QCOMPARE(session.detailRows(0)->text(0), "x");
    }
};

QTEST_GUILESS_MAIN(SqlTest)
#include "sql_test.moc"
