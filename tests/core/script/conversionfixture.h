/*
 * Sets up a conversion in a temporary folder, runs it and keeps what it gave for the test to look
 * at. A test changes the public texts first, then calls run, which writes them out as files and
 * passes their paths to RunScript; output and marks then tell of the latest run. The constructor
 * makes its folder the program folder, so the Conversion built last is the one in force.
 */
#pragma once

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "script/conversion.h"

#include <QTemporaryDir>

// A small conversion in a folder of its own. Texts have plain line ends.
struct Conversion
{
    QTemporaryDir folder;
    // A test may put its own host here before run; it must live until the run is over.
    Host *host = &unattended;
    QStringList losses;
    MisreadLines misread;
    QString layout = "PROJECT=Teste,F\n"
                     "PAGE=NOTA,N,1,1,1,1,1\n"
                     "FIELD=NOTA,NOME,STRING,5,1,0,\n"
                     "FIELD=NOTA,VALOR,FLOAT,12,1,2,\n"
                     "FIELD=NOTA,OBS,MEMO,40,2,0,\n"
                     "PAGE=CARTAO,N,2,1,1,2,2\n"
                     "FIELD=CARTAO,NOME,STRING,20,1,0,\n";
    QString intPar, extPar, sql, input;
    ConversionRequest request;

    Conversion()
    {
        setProgramFolder(folder.path());
        request.DescFile = file("layout.idw");
        request.ScriptFile = file("script.sct");
        request.InputFile = file("entrada.txt");
        request.OutputFile = file("saida.txt");
    }

    QString file(const QString &name) const { return folder.path() + '/' + name; }
    void put(const QString &name, const QString &text) const
    {
        // Ends the whole test program, since a run without its files would prove nothing.
        if (!replaceFile(file(name), toAnsi(withCrLf(text))))
            qFatal("%s can't be written", qPrintable(name));
    }
    QString text(const QString &name) const
    {
        const auto content = readFile(file(name));
        return content ? fromAnsi(*content).remove('\r') : QString();
    }

    // The run result; "|" stands for the LF CR between its parts, "/" for a line end in the message.
    static QString plain(QString result) { return result.replace("\r\n", "/").replace("\n\r", "|"); }
    QString run(const QString &script)
    {
        // Any text in sql makes this a database conversion, even if input is set too.
        const QString kind = sql.isEmpty() ? "TEXTO" : "SQL";
        put("layout.idw", layout);
        // Null writes no file, so one from an earlier run stays; an empty text that isn't null
        // writes an empty file.
        if (!input.isNull())
            put("entrada.txt", input);
        put("script.sct", "@BEGIN_TYPEPAR\nTYPEFILE=" + kind + "\n@END_TYPEPAR\n@BEGIN_INTPAR\n" + intPar +
                              "\n@END_INTPAR\n@BEGIN_SQL\n" + sql + "\n@END_SQL\n@BEGIN_EXTPAR\n" + extPar +
                              "\n@END_EXTPAR\n@BEGIN_SCRIPT\n" + script + "\n@END_SCRIPT\n");
        TDataModule1 module(*host);
        const QString result = module.RunScript(request);
        losses = module.Losses;
        // Moved out because the module ends with this call; each run replaces what the one before
        // left.
        misread = std::move(module.Misread);
        return plain(result);
    }
    QString output() const { return text("saida.txt"); }
    // What pages will tell: "value 1234.50".
    QString marks() const
    {
        // Indexed by the number of the reading, so the order must follow that enum: reading 6 with
        // the text "1234.50" gives "value 1234.50".
        static constexpr const char *names[] = {"", "no day", "cut", "credit", "unanswered", "code", "value"};
        QStringList marks;
        for (const MisreadLines::Line &line : misread.between(0, INT64_MAX))
            marks += names[size_t(line.reading)] + (' ' + misread.textOf(line));
        return marks.join(", ");
    }

private:
    Host unattended;
};
