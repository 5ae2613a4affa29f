#include "script/conversion.h"
#include "figure.h"
#include "folders.h"
#include "platform/files.h"
#include "platform/text.h"

#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>

#include <cstdlib>

// A text file of a million lines becomes a data file, beside a Python script that does the same.

static constexpr char Layout[] = "PROJECT=Notas,F\r\n"
                                 "PAGE=NOTA,N,1,1,1,1,1\r\n"
                                 "FIELD=NOTA,CODIGO,STRING,8,1,0,\r\n"
                                 "FIELD=NOTA,NOME,STRING,30,1,0,\r\n"
                                 "FIELD=NOTA,CIDADE,STRING,20,1,0,\r\n"
                                 "FIELD=NOTA,DATA,DATE,8,1,0,\r\n"
                                 "FIELD=NOTA,VALOR,FLOAT,12,1,2,\r\n";

static constexpr char Script[] = "@BEGIN_TYPEPAR\r\nTYPEFILE=TEXTO\r\n@END_TYPEPAR\r\n"
                                 "@BEGIN_INTPAR\r\nDECIMALS=2\r\n@END_INTPAR\r\n"
                                 "@BEGIN_SCRIPT\r\n"
                                 "WHILE ReadLn(L) <> EOF DO\r\n"
                                 "BEGIN\r\n"
                                 "  NOTA.REC1.CODIGO := GetString(L, 1, 8);\r\n"
                                 "  NOTA.REC1.NOME := TrimStr(GetString(L, 9, 30));\r\n"
                                 "  NOTA.REC1.CIDADE := UpperStr(TrimStr(GetString(L, 39, 20)));\r\n"
                                 "  NOTA.REC1.DATA := GetDate(L, 59, 8);\r\n"
                                 "  NOTA.REC1.VALOR := GetFloat(L, 67, 12);\r\n"
                                 "  BeginPage(NOTA);\r\n"
                                 "  WriteRecord(NOTA, REC1);\r\n"
                                 "  EndPage(NOTA)\r\n"
                                 "END\r\n"
                                 "@END_SCRIPT\r\n";

static void writeInput(const QString &name, int lines)
{
    static const char *const names[] = {"João da Silva", "Maria Aparecida de Souza", "Antônio Müller", "Ana"};
    static const char *const cities[] = {"São Paulo", "Belém", "Ribeirão Preto"};
    QFile file(name);
    if (!file.open(QIODevice::WriteOnly))
        std::exit(2);
    for (int i = 0; i < lines; ++i) {
        const QString line = QString::number(i).rightJustified(8, u'0') + QString(names[i % 4]).leftJustified(30) +
                             QString(cities[i % 3]).leftJustified(20) +
                             QString::number(1 + i % 28).rightJustified(2, u'0') +
                             QString::number(1 + i % 12).rightJustified(2, u'0') + "2024" +
                             QString::number(i * 37LL % 10000000).rightJustified(12, u'0');
        file.write(toAnsi(line.leftJustified(98)) + "\r\n");
    }
}

// The most memory that the process ever had, in MB.
static double peakMemory()
{
    const QByteArray status = *readFile("/proc/self/status");
    return status.mid(status.indexOf("VmHWM:") + 6, 20).trimmed().split(' ')[0].toDouble() / 1024;
}

int main()
{
    QTemporaryDir folder;
    const QString own = folder.path() + '/';
    if (!replaceFile(own + "layout.idw", QByteArray(Layout)) || !replaceFile(own + "script.sct", QByteArray(Script)))
        return 2;
    writeInput(own + "small.txt", 50'000);
    writeInput(own + "large.txt", 1'000'000);

    Host host;
    TDataModule1 module(host);
    const auto convert = [&](const char *input) {
        const QString result = module.RunScript({.DescFile = own + "layout.idw",
                                                 .ScriptFile = own + "script.sct",
                                                 .InputFile = own + input,
                                                 .OutputFile = own + "output.txt"});
        if (!result.startsWith("<ok>")) {
            std::fputs(qPrintable(result), stderr);
            std::exit(2);
        }
    };
    convert("small.txt");
    const double before = peakMemory();
    const double seconds = shortestRun(3, [&] { convert("large.txt"); });
    const double grown = peakMemory() - before;

    const double python = shortestRun(3, [&] {
        if (QProcess::execute(
                "python3", {SOURCE_FOLDER "/bench/conversion/convert.py", own + "large.txt", own + "python.txt"}) != 0)
            std::exit(2);
    });
    if (*readFile(own + "output.txt") != *readFile(own + "python.txt")) {
        std::fputs("The two conversions differ.\n", stderr);
        return 2;
    }
    figureAtMost("1,000,000 lines of text, 12 functions a line", seconds, python, "s, the time of Python");
    figureAtMost("memory that they take more than 50,000 lines", grown, 5, "MB");
}
