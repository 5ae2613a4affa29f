#include "store/schemas.h"

#include "platform/text.h"
#include "recordcolumns.h"
#include "store/columns.h"

#include <QFileInfo>
#include <QRegularExpression>

#include <algorithm>

namespace {

template <class Record> std::vector<ColumnDefinition> definitions()
{
    std::vector<ColumnDefinition> columns;
    Record record;
    for (const auto &[column, member, limits] : columnsOf<Record>()) {
        ColumnDefinition definition{QLatin1String(column.name), ColumnType::Long, 0};
        const Member at = member(record);
        if (std::holds_alternative<char *>(at)) {
            definition.type = ColumnType::Text;
            definition.size = 1;
        } else if (std::holds_alternative<QString *>(at)) {
            definition.type = limits.memo ? ColumnType::Memo : ColumnType::Text;
            definition.size = limits.characters;
        } else if (std::holds_alternative<QByteArray *>(at)) {
            definition.type = ColumnType::Graphic;
            definition.size = 1;
        } else if (std::holds_alternative<std::optional<double> *>(at)) {
            definition.type = ColumnType::Number;
        }
        columns.push_back(definition);
    }
    return columns;
}

ColumnDefinition definition(Column column, ColumnType type = ColumnType::Long, int size = 0)
{
    return {QLatin1String(column.name), type, size};
}

std::vector<ColumnDefinition> undoColumns()
{
    auto columns = definitions<ObjectRecord>();
    const auto varLabel = std::ranges::find(columns, QLatin1String(OBJECTS::VARLABEL.name), &ColumnDefinition::name);
    columns.insert(varLabel + 1, definition(UNDOOBJECTS::TYPEUNDO, ColumnType::Text, 1));
    columns.insert(columns.begin() + 1, definition(UNDOOBJECTS::CODSEQ));
    return columns;
}

IndexDefinition index(const char *name, const char *columns)
{
    return {QLatin1String(name), QString::fromLatin1(columns).split(u';')};
}

} // namespace

std::span<const Schema> projectSchemas()
{
    static const Schema list[ProjectTableCount] = {
        {QStringLiteral("Project"), definitions<ProjectRecord>(), 0, {}},
        {QStringLiteral("ImageList"), definitions<ImageListRecord>(), 1, {}},
        {QStringLiteral("ImageItem"),
         definitions<ImageItemRecord>(),
         2,
         {index("IE1IMAGEITEM", "CODIMAGELIST;IMITEMORDER")}},
        {QStringLiteral("Page"), definitions<PageRecord>(), 1, {index("IE1PAGE", "PAGEORDER")}},
        {QStringLiteral("Fields"), definitions<FieldRecord>(), 2, {index("IE1FIELDS", "CODPAGE;FIELDSORDER")}},
        {QStringLiteral("Objects"),
         definitions<ObjectRecord>(),
         2,
         {index("IE1OBJECTS", "CODPAGE;OBJECTORDER"), index("IE2OBJECTS", "CODPAGE;DESCRIPTION")}},
        {QStringLiteral("UndoObjects"), undoColumns(), 2, {}},
        {QStringLiteral("ObjectsSelect"),
         {definition(OBJECTSSELECT::CODPAGE), definition(OBJECTSSELECT::ORDERSEL),
          definition(OBJECTSSELECT::OBJECTORDER), definition(OBJECTSSELECT::CODOBJECT),
          definition(OBJECTSSELECT::OBJECTTYPE)},
         2,
         {}},
    };
    return list;
}

const Schema &schemaOf(ProjectTable table)
{
    return projectSchemas()[size_t(table)];
}

bool isTableFile(const QString &fileName)
{
    // Indexes have three characters from X or Y on; older programs write more of them than we do, and checks (VAL).
    static const QRegularExpression ending(QStringLiteral("^(db|px|mb|val|[xy][0-9a-g][0-9a-f])$"),
                                           QRegularExpression::CaseInsensitiveOption);
    const QFileInfo file(fileName);
    return ending.match(file.suffix()).hasMatch() &&
           std::ranges::any_of(projectSchemas(), [name = file.completeBaseName()](const Schema &schema) {
               return sameText(name, schema.name);
           });
}
