#include "editor/designersettings.h"

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QFileInfo>

#include <algorithm>
#include <optional>

namespace {

const QString AutoSaveFile = QStringLiteral("autosave.ini"), FolderFile = QStringLiteral("defsavdir.inc"),
              ZoomFile = QStringLiteral("tables\\editres.ini"), AnchorFile = QStringLiteral("TABLES\\ancora.inc"),
              SpacingFile = QStringLiteral("TABLES\\espace.inc");

Result<> writeLines(const QString &name, const QStringList &lines)
{
    QString text;
    for (const QString &line : lines)
        text += line + QStringLiteral("\r\n");
    return replaceFile(inProgramFolder(name), toAnsi(text));
}

// The value of a line "NAME=value"; the last line of a name holds.
std::optional<QString> valueOf(const QStringList &lines, QStringView name)
{
    std::optional<QString> value;
    for (const QString &line : lines)
        if (const qsizetype sign = line.indexOf(u'='); sign >= 0 && sameText(QStringView(line).first(sign), name))
            value = line.sliced(sign + 1);
    return value;
}

QString flag(bool value)
{
    return value ? QStringLiteral("true") : QStringLiteral("false");
}

} // namespace

void DesignerSettings::load(bool formsEdition)
{
    *this = {};
    FormsEdition = formsEdition;
    if (formsEdition) {
        const QString forms = fileNamed(QStringLiteral("FORMULARIOS"));
        if (QFileInfo(forms).isDir())
            DefaultFolder = forms;
    } else {
        const QStringList autoSave = linesOfFile(fileNamed(AutoSaveFile));
        AutoSaveEnabled = sameText(valueOf(autoSave, u"AUTOSAVE").value_or(QString()), u"TRUE");
        AutoSaveMinutes = std::clamp(intOr(valueOf(autoSave, u"TIME").value_or(QString()), 1), 1, 60);
        AutoSaveConfirm = !sameText(valueOf(autoSave, u"CONFIRM").value_or(QString()), u"FALSE");

        const QStringList folder = linesOfFile(fileNamed(FolderFile));
        DefaultFolder = folder.value(0);
        if (DefaultFolder.isEmpty() || !QFileInfo(DefaultFolder).isDir())
            DefaultFolder = projectsFolder();
        if (folder.isEmpty())
            (void)saveDefaultFolder(); // found again at the next start, or made then
    }

    const int dpi = intOr(linesOfFile(fileNamed(ZoomFile)).value(0), 96);
    LabelEditorDpi = dpi == 144 || dpi == 192 || dpi == 288 ? dpi : 96;

    for (const QString &line : linesOfFile(fileNamed(AnchorFile)))
        if (const int anchor = intOr(line, -1); anchor >= 0 && !AnchorList.contains(anchor))
            AnchorList.append(anchor);
    std::ranges::sort(AnchorList);

    const QStringList spacing = linesOfFile(fileNamed(SpacingFile));
    const auto between = [&](QStringView name, int lowest, int highest, int fallback) {
        const int value = intOr(valueOf(spacing, name).value_or(QString()), fallback);
        return value < lowest || value > highest ? fallback : value;
    };
    SpacingKind = between(u"TYPE", 0, 2, 0);
    SpacingVertical = between(u"VERTICAL", 1, 3200, -1);
    SpacingHorizontal = between(u"HORIZONTAL", 1, 3200, -1);
}

QString DesignerSettings::projectFolder() const
{
    for (const QString &folder : {LastFolder, DefaultFolder})
        if (QFileInfo(folder).isDir())
            return folder;
    return projectsFolder();
}

Result<> DesignerSettings::saveAutoSave() const
{
    return writeLines(AutoSaveFile, {QStringLiteral("AUTOSAVE=") + flag(AutoSaveEnabled),
                                     QStringLiteral("TIME=%1").arg(AutoSaveMinutes),
                                     QStringLiteral("CONFIRM=") + flag(AutoSaveConfirm)});
}

Result<> DesignerSettings::saveDefaultFolder() const
{
    return writeLines(FolderFile, {DefaultFolder});
}

Result<> DesignerSettings::saveLabelEditorDpi() const
{
    return writeLines(ZoomFile, {QString::number(LabelEditorDpi)});
}

Result<> DesignerSettings::saveAnchors() const
{
    QStringList lines;
    for (const int anchor : AnchorList)
        lines += QStringLiteral("%1").arg(anchor, 5, 10, QChar(u'0'));
    return writeLines(AnchorFile, lines);
}

Result<> DesignerSettings::saveSpacing() const
{
    return writeLines(SpacingFile,
                      {QStringLiteral("TYPE=%1").arg(SpacingKind), QStringLiteral("VERTICAL=%1").arg(SpacingVertical),
                       QStringLiteral("HORIZONTAL=%1").arg(SpacingHorizontal)});
}
