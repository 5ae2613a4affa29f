#pragma once

#include "host/runparameters.h"
#include "platform/result.h"

#include <QStringList>

#include <functional>

// What the runtime is asked to do: by its command line, a command file, or the first line of a data file.
class RunRequest
{
public:
    explicit RunRequest(RunParameters &run) : run(run) {}

    RunParameters &run;    // gets what is asked for
    int ParamFileMode = 0; // of the command file: 0 none, 1 beside the project, 2 in TEMP, 3 named
    QString ParamFile;
    bool StepModeRequested = false;
    bool hasCommand = false; // one of the command words was given
    QString refusal;         // why the run can't be what was meant
    QString unusedWords;     // of the command line or file, also values that can't be read
    // What only the first line of a data file asks for: whoever sent the file has written it.
    struct
    {
        bool otherData = false, target = false, commandFile = false;
    } byStranger;
    // The data file whose words are being read, if they are its own, and the folder where they may name files.
    struct
    {
        QString dataFile, folder;
    } stranger;

    // Reads the arguments, in order; a later one replaces what an earlier one said. Those that a data file brings may
    // not ask for everything: the log names what was left out.
    void readArguments(const QStringList &arguments, const QString &dataFile = {});
    // Reads "key = value" lines. They fill what the command line left open; a few always hold. False for what is no
    // command file. One that a data file named may ask for no more than that file itself.
    bool readCommandFile(const QString &text, const QString &dataFile = {});
    // The command file that belongs to the project, when there is one.
    QString commandFile() const;

private:
    void noteOtherData();
};

// The first argument that names a data file, here or by FTP, may bring a command line: the words of its first line,
// behind "@COMMAND@", come before the other arguments, which win. Who fetches answers the name of the local file.
struct CommandLine
{
    QStringList words;
    QString file{};       // that brought some of them
    qint64 start{};       // of its second line
    qsizetype fromFile{}; // so many are its words
};
using FetchDataFile = std::function<Result<QString>(const QString &address)>;
Result<CommandLine> withDataFileCommand(const QStringList &arguments, const FetchDataFile &fetch = {});

// What can be asked for on a command line, and the same in a command file.
QString commandLineHelp();

// The arguments that ask for the same run once more, from anywhere. Nobody waits for its end a second time.
QStringList argumentsOf(const RunParameters &run);

// The arguments for a log, without passwords.
QString loggedArguments(const QStringList &arguments);
