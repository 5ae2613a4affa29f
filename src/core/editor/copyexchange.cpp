#include "editor/copytext.h"

#include "platform/files.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "platform/trust.h"

#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>

namespace {

bool isObjectFile(const QString &name)
{
    return sameText(QFileInfo(name).suffix().trimmed(), u"sob");
}

// For the commands that hand objects on: what is pasted next lies beside them.
QString handedOn(PageEditor &editor)
{
    if (!editor.selection().isEmpty())
        editor.PasteCount = 1;
    return objectText(editor, editor.selection());
}

} // namespace

Result<> copyObjects(PageEditor &editor)
{
    if (editor.project.Saving)
        return Error::givenUp();
    QGuiApplication::clipboard()->setText(handedOn(editor));
    return {};
}

Result<> cutObjects(PageEditor &editor)
{
    if (auto copied = copyObjects(editor); !copied)
        return copied;
    editor.PasteCount = 0;
    return editor.remove(QList(editor.selection()));
}

Result<> pasteObjects(PageEditor &editor, QWidget *owner)
{
    const QString text = QGuiApplication::clipboard()->text();
    if (text.isEmpty())
        return Error::givenUp();
    editor.clearSelection();
    const auto pasted = pasteText(editor, text, owner);
    if (!pasted)
        return pasted.error();
    if (*pasted == Pasted::CutOff)
        QGuiApplication::clipboard()->clear(); // another try would end the same way
    return {};
}

QString objectLibraryFolder()
{
    const QString library = fileNamed(QStringLiteral("Objects_Library"));
    return QFileInfo(library).isDir() ? library : projectsFolder();
}

Result<> saveObjectFile(PageEditor &editor, const QString &name, QWidget *owner)
{
    if (editor.project.Saving)
        return Error::givenUp();
    const QString file = isObjectFile(name) ? name : name + QStringLiteral(".sob");
    if (QFileInfo::exists(file) && !messages().mayReplace(owner, file))
        return Error::givenUp();
    return replaceFile(file, toAnsi(handedOn(editor)));
}

Result<Pasted> pasteObjectFile(PageEditor &editor, const QString &name, QWidget *owner)
{
    if (!isObjectFile(name))
        return Error{QStringLiteral("Arquivo %1 não é do tipo Objeto.").arg(name)};
    if (!QFileInfo(name).isFile())
        return Error{QStringLiteral("Arquivo %1 não foi localizado.").arg(name)};
    const auto content = readFile(name);
    if (!content)
        return content.error();
    editor.clearSelection();
    return pasteText(editor, fromAnsi(*content), owner);
}
