#include "script/conversion.h"

#include "conversion/sqlrun.h"
#include "conversion/textrun.h"
#include "platform/paths.h"

#include <QFile>
#include <QFileInfo>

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

    // The pictures of an earlier run lie beside its output.
    if (!complete.OutputFile.isEmpty()) {
        const QString folder = QFileInfo(complete.OutputFile).path() + u'/';
        for (const QString &picture : filesIn(folder, QStringLiteral("LVIMG*.*")))
            QFile::remove(folder + picture);
    }

    const bool isText = *kind == ScriptKind::Text || (request.fromLibrary && *kind != ScriptKind::Sql);
    if (isText)
        return TextRun(*this, host, complete).run();
    return SqlRun(*this, host, complete).run();
}
