#pragma once

#include "conversion/datalayout.h"
#include "conversion/outputfile.h"
#include "formats/misreadlines.h"
#include "script/beside.h"
#include "script/builtins.h"
#include "script/conversion.h"

#include <map>
#include <vector>

// The state that the functions of a script share while a conversion runs, and the steps that text and SQL runs have
// in common.
class ConversionRun : public BuiltInHost
{
public:
    ConversionRun(Caller &caller, const ConversionRequest &request, quint32 randomSeed);
    ~ConversionRun() override;

    QString run(); // the run result

    // ---- For the functions

    bool AbortRequested() override { return caller.gaveUp(); }
    [[noreturn]] void fail(const QString &message); // ends the run with this message
    template <class T> void need(const Result<T> &done)
    {
        if (!done)
            fail(done.error().text);
    }
    void progressTo(qint64 position); // ends the run when the operator has given up
    void showTitle(const QString &title, qint64 steps);
    template <class Append> void write(Append append) { need(output.write(append)); }
    QString askFile(const FileQuestion &question); // empty in an unattended run

    struct Mark
    {
        QByteArray key;
        qint64 start, end;
    };

    // Postal codes from "first" to "last", in the order of the table. Characters 1 to 50 of the description tell of
    // the first code, the others of the last one.
    struct PostalRange
    {
        int first, last;
        QByteArray description;
    };
    const std::vector<PostalRange> &postalRanges();

    Caller &caller;
    quint32 RandomSeed;
    const ConversionRequest request;
    DataLayout layout;
    OutputFile output;
    DataLayout::Page *CurrentPage = nullptr; // between BeginPage and EndPage
    std::vector<Mark> MarkUpList;
    qint64 MarkUpCounter = 0; // where the current block of the output began
    TDataItem *countLine = nullptr;
    QString lastLog, refusedLog; // a script writes many lines into one
    QStringList Losses;
    bool ReadsUtf8 = false, CutsUtf8 = false;
    bool HasOwnLines = false;  // of WriteLn
    MisreadLines misreadLines; // of the data file, when it is for pages

    Origin noteMisread(QByteArrayView text, double value, Reading reading) override;
    Origin ofChangedAmount(Origin origin, QByteArrayView text) const override;
    Origin inNumericField(Origin origin, QByteArrayView written) const; // which shows codes
    // Pages tell what is wrong with their values. That of other files is in the log, under the name of the field or
    // function that wrote it. The value stands in the lines from "start" on.
    void tellMisread(Origin origin, const QByteArray &lines, qsizetype start, const QString &name);
    void tellMisread(Origin origin, QByteArrayView written, const QString &name);

    void noteCutLine(); // WriteLn has no room for the end of a text

    // The run goes on, but its documents lack something. The details are for the conversion's own log.
    void tellLoss(const QString &text, const QString &details = {});

protected:
    virtual Result<> prepare() = 0;                   // all that comes before the script runs
    virtual void addFunctions(TFuncs &functions) = 0; // those of this kind of run
    virtual void finish() {}

    Result<> readFiles(const QByteArray &formFeed); // layout and script, after the constants of every run
    Result<> applyParameters(const QString &kind, const ParameterRequest &connection);
    Result<> createOutput(const QString &input);
    Result<> resolvePages(QString &text); // PAGE.RECn.FIELD

    Result<> failAt(qsizetype position, const QString &message);

    // Where something was lost again and again. Of very many only the first are named.
    struct Places
    {
        static constexpr qint64 MostNamed = 1000;
        QStringList named;
        qint64 count = 0;
        void add(const QString &place)
        {
            if (++count <= MostNamed)
                named += place;
        }
    };
    void tellLosses(const QString &what, Places &places);
    Places lostLetters; // that no data file can hold

    TFuncs functions;
    TScript script;
    ScriptFile file;
    QStringList ExtParams;
    QString ErrorText;

private:
    void defineConstants(const QByteArray &formFeed);
    void tellMisreadValues();
    QString result(int code, int position, QString message) const;
    QHash<QString, Origin> takeValues(); // those of the caller; answers the lines with a misread one

    // The last texts that were misread. A script that only tries lines has many, and writes none of them; one that
    // sorts its input writes them long after.
    struct Misread
    {
        QByteArray text;
        double line; // of the input
    };
    Misread sourceOf(Origin origin) const;
    static constexpr quint32 MostMisread = 1 << 16;
    std::vector<Misread> misread;
    quint32 misreadCount = 0;
    struct MisreadValues
    {
        QStringList texts; // what was written there, up to a limit
        qint64 count = 0;
    };
    std::map<QString, MisreadValues> misreadValues; // that the log tells, by the name of their field or function
    Places cutLines;

    std::vector<PostalRange> ranges;
    Progress progress;
    qsizetype errorPosition = 0;
};

// What the callers of a conversion know as given up by the operator.
inline constexpr char GivenUpText[] = "Processamento interrompido pelo operador";

// "<error", the code, ">", the position and the message, cut to 255 characters.
QString failedResult(int code, int position, const QString &message);

void addOutputFunctions(TFuncs &functions, ConversionRun &run);
void addUtilityFunctions(TFuncs &functions, ConversionRun &run);
void addConvertFunction(TFuncs &functions, ConversionRun &run);

// The conversion's own error log, "lvscript.log" in the program folder.
void AppendErrorLog(const QString &text);
