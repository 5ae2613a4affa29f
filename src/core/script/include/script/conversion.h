#pragma once

#include "formats/misreadlines.h"
#include "host/host.h"
#include "platform/sourcefile.h"
#include "script/builtins.h"
#include "script/scriptfile.h"

// What a conversion is asked to do.
struct ConversionRequest
{
    QString DescFile{};   // the layout index of the project, "lvwdefault.idw"
    QString ScriptFile{}; // "script.sct"
    QString InputFile{};  // the text to convert; for SQL scripts the table file of a "FILEDB@" connection
    std::shared_ptr<const SourceFile> Opened{}; // that text, where it has to be this one whatever takes its name
    QString OutputFile{};                       // the data file to write; an existing one is replaced
    bool ShowProgress = false;
    bool AskParameters = false;
    QString ExtParValues{};                 // a line "NAME=value" for each external parameter
    QString User{}, Password{}, Database{}; // in place of those of an SQL script

    bool isForPages = false; // which tell what was read as another value; others get it in the log, once
    bool isWatched = false;  // by somebody who can mend the data before the pages are printed, and hears it at once

    // Programs that call the script library know a smaller set of functions and no DOZORUVOROR scripts.
    bool fromLibrary = false;
};

// The conversion engine: runs a project's script over a text file or the rows of SQL queries and writes the data file
// of the documents. One run at a time.
class TDataModule1
{
public:
    explicit TDataModule1(Host &host) : host(host) {}

    // "<ok>" at the beginning means success. Anything else is "<error", a code, the position in the script and the
    // message, at most 255 characters; "Operation aborted" and "Processamento interrompido pelo operador" in it mean
    // that the operator gave up.
    QString RunScript(const ConversionRequest &request);
    QStringList Losses;     // what the documents of the last run lack although it succeeded
    bool ReadsUtf8 = false; // it has seen to the accents of such a text
    bool CutsUtf8 = false;  // it has taken columns by their places, and accents in front have moved them

    // Breaks a text into lines that fit a width in 1/96 inch, for MultLineWW.
    TextWrapper WrapText;

    MisreadLines Misread; // in its data file

    quint32 RandomSeed = 0; // a program's scripts draw the same numbers after each start

    // Settings of the script editors.
    bool AutoSaveEnabled = false;
    int AutoSaveMinutes = 1;
    bool AutoSaveConfirm = true;

private:
    Host &host;
};
