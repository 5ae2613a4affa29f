#include "editor/forms.h"

#include "editor/copytext.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "platform/trust.h"
#include "store/columns.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

namespace {

Result<> openTemplate(ProjectSession &project, const QString &fileName, int number)
{
    const QString file = fileNamed(QStringLiteral("TABLES/F%1").arg(number, 4, 10, QChar(u'0')));
    if (!QFileInfo::exists(file))
        return Error{QStringLiteral("Erro de instalação do LvFormakit")};
    if (!project.UnpackProject(fileName, ArchiveKind::FormTemplate, number))
        return Error{QStringLiteral("Arquivo de Projeto Inconsistente")};
    if (project.OpenProjectTables())
        return {};
    project.CloseWorkFolder();
    return Error{QStringLiteral("Inconsistências na abertura do Projeto")};
}

Result<> setName(ProjectSession &project, const QString &name)
{
    project.Project.set(PROJECT::DESCRIPTION, name);
    return project.Project.post();
}

} // namespace

Result<> SavePageAsForm(PageEditor &editor, const QString &fileName)
{
    if (editor.project.Saving || !editor.page().code)
        return Error::givenUp();
    QList<int> codes;
    for (const ObjectRecord &object : editor.objects())
        codes.append(object.code);
    if (auto written = replaceFile(fileName, toAnsi(objectText(editor, codes))); !written)
        return written;
    editor.project.forgetUnsaved();
    editor.clearSelection();
    return {};
}

Result<> openForm(PageEditor &editor, const QString &fileName, QWidget *owner)
{
    if (!QFileInfo::exists(fileName))
        return Error{QStringLiteral("Formulário Inexistente")};
    if (!sameText(QFileInfo(fileName).suffix().trimmed(), u"sob"))
        return Error{QStringLiteral("Formulário Inválido")};
    ProjectSession &project = editor.project;
    if (auto opened = openTemplate(project, fileName, 1); !opened)
        return opened;
    auto closed = qScopeGuard([&] { project.CloseWorkFolder(); });
    editor.PasteCount = 0; // the objects lie where they were
    const auto pasted = pasteObjectFile(editor, fileName, owner);
    if (!pasted)
        return pasted.error();
    if (*pasted == Pasted::NotObjects)
        return Error{QStringLiteral("Formulário Inválido\n%1").arg(QDir::toNativeSeparators(fileName))};
    if (auto named = setName(project, project.FormName); !named)
        return named;
    editor.PasteCount = 0;
    editor.clearSelection();
    project.Modified = false;
    closed.dismiss();
    if (*pasted != Pasted::Complete) {
        project.OpenProjectFile.clear();
        messages().warn(owner,
                        QStringLiteral("O formulário %1 foi lido só em parte: está danificado ou mostra campos que "
                                       "não existem aqui.\n\nAo salvar, escolha outro nome para não perder o "
                                       "restante.")
                            .arg(QDir::toNativeSeparators(fileName)));
    }
    return {};
}

Result<> NewFormFromTemplate(PageEditor &editor, int templateNumber, const QString &name)
{
    ProjectSession &project = editor.project;
    if (auto opened = openTemplate(project, {}, templateNumber); !opened)
        return opened;
    project.FormName = name;
    project.Modified = true;
    auto named = setName(project, name);
    if (!named)
        project.CloseWorkFolder();
    return named;
}
