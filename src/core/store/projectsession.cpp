#include "store/projectsession.h"

#include "archiveset.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/tablefile.h"
#include "platform/trust.h"
#include "recordcolumns.h"
#include "store/columns.h"
#include "store/entrysettings.h"
#include "store/projectvalues.h"
#include "store/unsavedproject.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>

namespace {

struct KindOfArchive
{
    ArchiveKind kind;
    const char *extension;
    const char *setting;
    const char *password;
};
constexpr KindOfArchive kinds[] = {
    {ArchiveKind::Design, ".lvd", "Archives/DesignPassword", "QMB"},
    {ArchiveKind::Run, ".lvr", "Archives/RunPassword", "KRV"},
    {ArchiveKind::Filler, ".lvf", "Archives/FillerPassword", "PWJ"},
    {ArchiveKind::Document, ".qdx", "Archives/DocumentPassword", "GDL"},
    {ArchiveKind::FormTemplate, "", "Archives/DesignPassword", "QMB"},
};

ProjectTables emptyTables()
{
    ProjectTables tables;
    for (size_t i = 0; i < ProjectTableCount; ++i)
        tables.all[i] = std::make_shared<Table>(projectSchemas()[i]);
    return tables;
}

// A table as this version knows it: columns are found by name, and those that the file lacks are empty.
Result<TablePointer> withSchema(const Table &read, const Schema &schema)
{
    auto table = std::make_shared<Table>(schema);
    std::vector<int> positions;
    for (const ColumnDefinition &column : schema.columns)
        positions.push_back(read.schema().position(column.name));
    for (int row = 0; row < read.rowCount(); ++row) {
        QVariantList cells;
        cells.reserve(qsizetype(positions.size()));
        for (const int position : positions)
            cells.append(position < 0 ? QVariant() : read.cell(row, position));
        if (auto added = table->appendRow(cells); !added)
            return added.error();
    }
    return table;
}

} // namespace

static const KindOfArchive &about(ArchiveKind kind)
{
    return *std::ranges::find(kinds, kind, &KindOfArchive::kind);
}

QByteArray archivePassword(ArchiveKind kind)
{
    return Settings::text(QLatin1String(about(kind).setting), QLatin1String(about(kind).password)).toLatin1();
}

Result<Archive> openArchive(const QString &file, ArchiveKind kind)
{
    auto archive = Archive::open(file, archivePassword(kind));
    if (archive && !archive->hasRightPassword())
        if (auto usual = Archive::open(file, about(kind).password); usual && usual->hasRightPassword())
            return usual;
    return archive;
}

ArchiveKind archiveKindOf(const QString &fileName)
{
    for (const KindOfArchive &known : kinds)
        if (*known.extension && fileName.endsWith(QLatin1String(known.extension), Qt::CaseInsensitive))
            return known.kind;
    return ArchiveKind::Design;
}

ProjectSession::ProjectSession(Host &host) : host(host)
{
    (void)ImageList.setOrder(QStringLiteral("CODIMAGELIST"));
    (void)ImageItem.setOrder(QStringLiteral("CODIMAGELIST;IMITEMORDER"));
    (void)Page.setOrder(QStringLiteral("PAGEORDER"));
    (void)Fields.setOrder(QStringLiteral("CODPAGE;FIELDSORDER"));
    (void)Objects.setOrder(QStringLiteral("CODPAGE;OBJECTORDER"));
    (void)ObjectsNames.setOrder(QStringLiteral("CODPAGE;OBJECTORDER"));

    const QString page = QStringLiteral("CODPAGE"), list = QStringLiteral("CODIMAGELIST");
    ImageItem.setMaster(&ImageList, list, list);
    for (Dataset *detail : {&Fields, &Objects, &ObjectsNames})
        detail->setMaster(&Page, page, page);
    calculateColumns();
}

ProjectSession::~ProjectSession()
{
    keeping = {}; // waits
    if (Modified) // the desktop ended before anybody had answered
        UnsavedProject::putAside(workFolder());
    CloseWorkFolder();
}

void ProjectSession::calculateColumns()
{
    for (const auto &[column, member] : geometryColumns())
        Page.calculate(QLatin1String(column.name), [this, member](const Row &row) -> QVariant {
            return pageFrom(row, projectFrom(Project.row())).x.*member;
        });

    // The name of an image list, or of one of its pictures.
    const auto description = [this](ProjectTable table, std::initializer_list<int> codes) -> QVariant {
        const Table &names = *open[table];
        for (int row = 0; row < names.rowCount(); ++row) {
            int column = 0;
            bool same = true;
            for (const int code : codes)
                same = same && names.cell(row, column++).toInt() == code;
            if (same)
                return names.cell(row, column); // the description follows the codes
        }
        return {};
    };
    Fields.calculate(QLatin1String(FIELDS::descimagelist.name), [description](const Row &row) -> QVariant {
        const int list = row.integer(FIELDS::CODIMAGELIST);
        return list ? description(ProjectTable::ImageList, {list}) : QVariant();
    });
    Fields.calculate(QLatin1String(FIELDS::descimageitem.name), [description](const Row &row) -> QVariant {
        const int list = row.integer(FIELDS::CODIMAGELIST), item = row.integer(FIELDS::CODIMAGEITEM);
        return list && item ? description(ProjectTable::ImageItem, {list, item}) : QVariant();
    });
    Fields.calculate(QLatin1String(FIELDS::QDXKEY.name),
                     [](const Row &row) -> QVariant { return row.text(FIELDS::CONSISTFUNC).left(3); });
    Fields.calculate(QLatin1String(FIELDS::formatopreenche.name), [](const Row &row) -> QVariant {
        const QString hint = fillingHint(row.text(FIELDS::TYPEFIELD));
        return hint.isEmpty() ? QVariant() : hint;
    });
    ObjectsNames.calculate(QLatin1String(OBJECTSNAMES::orderdesc.name), [](const Row &row) -> QVariant {
        const QString name = row.text(OBJECTS::DESCRIPTION).trimmed();
        return row.integer(OBJECTS::CODFIELD)
                   ? QStringLiteral("%1 (%2)").arg(name, row.text(OBJECTS::DESCFIELD).trimmed())
                   : name;
    });
}

void ProjectSession::setOpen(WorkFolder &&taken, ProjectTables &&tables)
{
    CloseWorkFolder();
    folder = std::move(taken);
    open = std::move(tables);
}

Result<WorkFolder> ProjectSession::takeFolder()
{
    if (!InstanceFolderSuffix.isEmpty())
        CloseWorkFolder(); // there is only the one
    return WorkFolder::take(InstanceFolderSuffix);
}

Result<> ProjectSession::CreateProjectTables()
{
    auto taken = takeFolder();
    if (!taken)
        return taken.error();
    setOpen(std::move(*taken), emptyTables());
    OpenProjectFile.clear();
    return {};
}

Result<ProjectTables> ProjectSession::readTables(const QString &from) const
{
    ProjectTables tables = emptyTables();
    for (const ProjectTable kind : {ProjectTable::Project, ProjectTable::ImageList, ProjectTable::ImageItem,
                                    ProjectTable::Page, ProjectTable::Fields, ProjectTable::Objects}) {
        const Schema &schema = schemaOf(kind);
        const QString file = storedPath(from, schema.name + QStringLiteral(".db"));
        if (!QFileInfo::exists(file))
            return Error{QStringLiteral("O arquivo de projeto não contém a tabela %1").arg(schema.name)};
        const auto read = readTable(file);
        if (!read)
            return read.error();
        const auto fitting = withSchema(**read, schema);
        if (!fitting)
            return fitting.error();
        tables[kind] = *fitting;
    }
    if (tables[ProjectTable::Page]->rowCount() > MaximumPages)
        return Error{QStringLiteral("Excedido o número máximo de páginas permitidas em um projeto")};
    return tables;
}

Result<> ProjectSession::UnpackProject(const QString &fileName, ArchiveKind kind, int templateNumber)
{
    auto taken = takeFolder();
    if (!taken)
        return taken.error();
    const QString file = kind == ArchiveKind::FormTemplate
                             ? fileNamed(QStringLiteral("TABLES/F%1").arg(templateNumber, 4, 10, QChar(u'0')))
                             : fileName;
    if (kind == ArchiveKind::Design)
        ArchiveSet::finish(file);
    if (kind == ArchiveKind::Filler) // or what is typed into it now would be replaced when the design is opened next
        ArchiveSet::finish(file.chopped(4) + QStringLiteral(".lvd"));
    const QByteArray seen = kind == ArchiveKind::Design ? fingerprintOf(file) : QByteArray();
    const auto archive = openArchive(file, kind);
    if (!archive)
        return archive.error();
    if (auto extracted = archive->extractAll(taken->path()); !extracted)
        return extracted;
    if (kind == ArchiveKind::Design || kind == ArchiveKind::FormTemplate)
        for (const char *leftover : {"default.txt", "FILEOUT.txt", "lvwdefault.txt", "lvwdefault.idx"})
            QFile::remove(storedPath(taken->path(), QLatin1String(leftover)));
    // The data of a document are finished: a script beside them is none of the project's, but of whoever sent it.
    if (kind == ArchiveKind::Document)
        for (const QString &script : filesIn(taken->path(), QStringLiteral("script.sct")))
            QFile::remove(taken->path() + u'/' + script);
    auto tables = readTables(taken->path());
    if (!tables)
        return tables.error();

    setOpen(std::move(*taken), std::move(*tables));
    archiveSeen = seen;
    const bool ownName = kind == ArchiveKind::Design || kind == ArchiveKind::FormTemplate;
    OpenProjectFile = ownName ? fileName : fileName.chopped(4) + QStringLiteral(".lvd");
    return {};
}

Result<> ProjectSession::OpenProjectTables()
{
    if (!isOpen())
        return Error{QStringLiteral("Nenhum projeto aberto")};
    Project.setTable(open[ProjectTable::Project]);
    if (Project.first()) {
        // 35 is the number of a line of versions that was given up; its tables are the same.
        const int version = Project.integer(PROJECT::VERSAO);
        const bool known =
            version == 35 || QString::number(version).startsWith(QString::number(ProjectVersion).first(1));
        if (!known) {
            Project.setTable({});
            return Error{QStringLiteral("Versão do Projeto incompatível")};
        }
        if (version != ProjectVersion) {
            Project.set(PROJECT::VERSAO, ProjectVersion);
            if (auto posted = Project.post(); !posted)
                return posted;
        }
    }

    Journal.clear();
    const std::pair<Dataset *, ProjectTable> datasets[] = {
        {&ImageList, ProjectTable::ImageList}, {&ImageItem, ProjectTable::ImageItem},
        {&Page, ProjectTable::Page},           {&Fields, ProjectTable::Fields},
        {&Objects, ProjectTable::Objects},     {&ObjectsNames, ProjectTable::Objects}};
    for (const auto &[dataset, table] : datasets) {
        dataset->setTable(open[table]);
        dataset->first();
    }
    countObjects();
    return {};
}

void ProjectSession::countObjects()
{
    PageCounters.clear();
    const ProjectContent project = content();
    for (const PageContent &page : project.pages) {
        PageCounters.addPage(page.page.code);
        for (const ObjectRecord &object : page.objects)
            PageCounters.countObject(object);
    }
}

void ProjectSession::CloseWorkFolder()
{
    for (Dataset *dataset : {&Fields, &ObjectsNames, &Objects, &Page, &ImageItem, &ImageList, &Project})
        dataset->setTable({});
    open = {};
    PageCounters.clear();
    Journal.clear();
    Modified = toldOfChange = false;
    archiveSeen.clear();
    forgetUnsaved();
    folder.release();
}
