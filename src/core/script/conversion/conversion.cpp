#include "script/conversion.h"

#include "conversion/sqlrun.h"
#include "conversion/textrun.h"
#include "platform/paths.h"

#include <QFile>
#include <QFileInfo>

namespace {

struct Outcome
{
    QString result;
    quint32 randomSeed = 0;
    QStringList losses{};
    bool readsUtf8 = false, cutsUtf8 = false;
    MisreadLines misread{};
};

template <class Run>
Outcome convert(Caller &caller, const ConversionRequest &request, quint32 randomSeed, const TextWrapper &wrapText)
{
    try {
        Run run(caller, request, randomSeed);
        run.WrapText = wrapText;
        const QString result = run.run();
        return {result, run.RandomSeed, run.Losses, run.ReadsUtf8, run.CutsUtf8, std::move(run.misreadLines)};
    } catch (const std::exception &error) { // no memory for the script or its variables
        return {failedResult(4, 0, QString::fromLocal8Bit(error.what())), randomSeed};
    }
}

} // namespace

QString TDataModule1::RunScript(const ConversionRequest &request)
{
    ConversionRequest complete = request;
    for (QString *name : {&complete.DescFile, &complete.ScriptFile, &complete.InputFile, &complete.OutputFile}) {
        if (!name->isEmpty())
            *name = absoluteName(*name);
    }

    const auto kind = ReadScriptKind(complete.ScriptFile);
    if (!kind)
        return failedResult(4, 0, kind.error().text);

    // The pictures of an earlier run lie beside its output. Scripts of other programs can't write any.
    if (!complete.OutputFile.isEmpty() && !request.fromLibrary) {
        const QString folder = QFileInfo(complete.OutputFile).path() + u'/';
        for (const QString &picture : filesIn(folder, QStringLiteral("LVIMG*.*")))
            QFile::remove(folder + picture);
    }

    const bool isText = *kind == ScriptKind::Text || (request.fromLibrary && *kind != ScriptKind::Sql);
    if (!isText && request.fromLibrary)
        complete.InputFile.clear();
    const auto outcome = std::make_shared<Outcome>();
    outcome->randomSeed = RandomSeed;
    const bool ended = runBeside(host, [complete, isText, outcome, wrapText = WrapText](Caller &caller) {
        *outcome = isText ? convert<TextRun>(caller, complete, outcome->randomSeed, wrapText)
                          : convert<SqlRun>(caller, complete, outcome->randomSeed, wrapText);
    });
    if (request.ShowProgress)
        host.hideProgress();
    if (!ended)
        return failedResult(4, 0, GivenUpText);
    RandomSeed = outcome->randomSeed;
    Losses = outcome->losses;
    ReadsUtf8 = outcome->readsUtf8;
    CutsUtf8 = outcome->cutsUtf8;
    Misread = std::move(outcome->misread);
    return outcome->result;
}
