#include "scripted/formsamples.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "scripted/externalvariables.h"
#include "scripted/readermasks.h"
#include "scripted/scripteditor.h"
#include "scripted/sqldialogs.h"
#include "scripted/sqlviewer.h"
#include "scripted/viewtext.h"
#include "sqlwork.h"

static QString fileWith(const QString &extension, const QString &text)
{
    const QString file = MakeTempFileName(extension);
    if (const auto written = replaceFile(file, toAnsi(withCrLf(text))); !written)
        qFatal("%s", qPrintable(written.error().text));
    return file;
}

static QWidget *editorOf(const QString &script)
{
    auto editor = newScriptEditor({.DescFile = fileWith(".idw", "PAGE=FATURA,N,2,3,\n"
                                                                "FIELD=FATURA,NOME,STRING,40,1,0,\n"
                                                                "FIELD=FATURA,VALOR,FLOAT,14,1,2,\n"
                                                                "FIELD=FATURA,ITENS,MEMO,60,12,0,\n"),
                                   .ScriptFile = fileWith(".sct", script)});
    if (!editor)
        qFatal("%s", qPrintable(editor.error().text));
    return editor->release();
}

QList<FormSample> scriptedForms()
{
    static QString date = "DD/MM/AAAA", time = "HH:MM", dateTime = "DDMMAAAAHHMMSS", word = "GETSTRING";
    static const QList<PageRecords> pages{{"FATURA", 6}, {"BOLETO", 1}};
    static const ExternalParameter variable = ExternalParameter::fromLine("TAXA=@FLOAT,14,3,Taxa de juros,1.5");
    static QString title = "Segunda via de fatura";
    static SqlSection sql = SqlSection::fromLines(
        {"@USER=maria", "@DATABASE=MSSQL@VENDAS,SERVIDOR", "@COMMAND=select nome, valor from fatura", "NOME=String",
         "VALOR=Float", "@DETAIL=select produto from item where cliente = :NOME", "PRODUTO=String"});
    static QStringList external{"VENCIMENTO=@DATE,8,0,Vencimento,0.0"};
    static int detail = 0;
    static QString listed = "@SQL=select nome@$from cidade", chosen = "SUL";
    static SqlSection remittance = SqlSection::fromLines({"@DATABASE=DOCUMENTOS", "@COMMAND=DOZORUVOROR"});
    static QStringList fixed{"EMPRESA=$STRING,50,0,,SUL", "APLICACAO=$STRING,50,0,,CONTAS", "REMESSA=$STRING,50,0,,12",
                             "LOTE=@INTEGER,14,4,Código do Lote,0"};
    return {
        {"Tfrmeditscript",
         [] {
             return editorOf("@BEGIN_EXTPAR\nVENCIMENTO=@DATE,8,0,Vencimento,0.0\n@END_EXTPAR\n@BEGIN_SCRIPT\n"
                             "while ReadLn(S) <> EOF do\nBegin\n   FATURA.REC1.NOME := GetString(S,1,0);\n"
                             "   BeginPage(FATURA);\n   WriteRecord(FATURA,REC1);\n   EndPage(FATURA);\nEnd;\n"
                             "@END_SCRIPT\n");
         }},
        {"Tfrmeditscriptsql",
         [] {
             return editorOf("@BEGIN_TYPEPAR\nTYPEFILE=SQL\n@END_TYPEPAR\n@BEGIN_SQL\n@DATABASE=VENDAS\n"
                             "@COMMAND=select nome, valor from fatura\nNOME=String\nVALOR=Float\n@END_SQL\n"
                             "@BEGIN_SCRIPT\nwhile ReadSQL <> EOF do\nBegin\n   FATURA.REC1.NOME := SQL.NOME;\nEnd;\n"
                             "@END_SCRIPT\n");
         }},
        {"TFrmCreateScript", [] { return new TFrmCreateScript({}, false); }},
        {"Tfrmlocalizarpalavra", [] { return new Tfrmlocalizarpalavra(word); }},
        {"TFrmHelp", [] { return new TFrmHelp(scriptHelp(*scriptFunctionNamed("GetString"), ScriptSource::Text)); }},
        {"TFrmGetString", [] { return new TFrmGetString("GetDate"); }},
        {"Tfrmbeginpage", [] { return new Tfrmbeginpage("BeginPage", pages); }},
        {"TFrmWriteRecord", [] { return new TFrmWriteRecord("WriteRecord", pages); }},
        {"TFrmMultLineWW", [] { return new TFrmMultLineWW; }},
        {"TFrmConstantes", [] { return new TFrmConstantes; }},
        {"TFrmDateMask", [] { return new TFrmDateMask(date); }},
        {"TFrmTimeMask", [] { return new TFrmTimeMask(time); }},
        {"TFrmDateTimeMask", [] { return new TFrmDateTimeMask(dateTime); }},
        {"Tfrmincvar", [] { return new Tfrmincvar({}, &variable); }},
        {"TFrmHTMLTitle", [] { return new TFrmHTMLTitle(title); }},
        {"TFrmParSQL", [] { return new TFrmParSQL(sql, external, detail); }},
        {"TFrmParDETAIL", [] { return new TFrmParDETAIL(sql.commands[1], {}, sql.commands[0].columns, external); }},
        {"TFrmparconnect", [] { return new TFrmparconnect(sql.connection, SqlSession::sources(ScriptKind::Sql)); }},
        {"TFrmTestarComando",
         [] { return new TFrmTestarComando("Variáveis do SQL Command", sql.commands[0].columns); }},
        {"TFrmSqlVar", [] { return new TFrmSqlVar(listed, {}); }},
        {"TFrmSql", [] { return new TFrmSql({}, sql, external, 0); }},
        {"TFrmLVDBMselecao",
         [] {
             return new TFrmLVDBMselecao("Empresas", {"NORTE", "SUL"}, chosen);
         }},
        {"TFrmParDozoruvoror", [] { return new TFrmParDozoruvoror(remittance, fixed); }},
        {"TFrmDbExplorer",
         [] {
             auto *form = new TFrmDbExplorer({});
             form->showTables({{"CLIENTES", "CLIENTES", {}}, {"FATURAS", "FATURAS", {}}});
             return form;
         }},
        {"TFrmViewText",
         [] {
             auto *form = new TFrmViewText;
             form->setFieldSeparator(";");
             Form::attempt(form,
                           [form] { return form->open(fileWith(".txt", "0001;Maria da Silva;25122026;150,00\n")); });
             return form;
         }},
    };
}
