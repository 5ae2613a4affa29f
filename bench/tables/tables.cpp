#include "figure.h"
#include "platform/dataset.h"
#include "platform/tablefile.h"
#include "store/columns.h"
#include "store/schemas.h"

#include <QTemporaryDir>

namespace {

constexpr int Rows = 10000, Pages = 32;

// Objects as a large project has them: short texts, a memo now and then, most columns with a value.
void fill(Dataset &objects)
{
    for (int i = 0; i < Rows; ++i) {
        objects.append();
        for (const ColumnDefinition &column : objects.table()->schema().columns) {
            if (column.type == ColumnType::Long)
                objects.set(column.name, i % 500);
            else if (column.type == ColumnType::Text)
                objects.set(column.name, QStringLiteral("S"));
        }
        objects.set(OBJECTS::CODPAGE, i % Pages + 1);
        objects.set(OBJECTS::CODOBJECT, i);
        objects.set(OBJECTS::TYPE, i % 17 + 1);
        objects.set(OBJECTS::DESCRIPTION, QStringLiteral("Label%1").arg(i));
        objects.set(OBJECTS::FONTNAME, QStringLiteral("Arial"));
        objects.set(OBJECTS::TEXT, QString(i % 200, u'x'));
        (void)objects.post();
    }
}

} // namespace

int main()
{
    const QTemporaryDir folder;
    Dataset objects(std::make_shared<Table>(schemaOf(ProjectTable::Objects)));
    figureAtMost("10,000 objects typed in, 70 columns each", shortestRun(1, [&] { fill(objects); }) * 1e3, 1000, "ms");
    const auto written = shortestRun(5, [&] { (void)writeTable(*objects.table(), folder.path()); });
    figureAtMost("written with their indexes", written * 1e3, 500, "ms");

    TablePointer table;
    const auto opened = shortestRun(10, [&] { table = *readTable(folder.filePath(QStringLiteral("Objects.db"))); });
    figureAtMost("opened", opened * 1e3, 100, "ms");

    Dataset walker(table);
    qint64 sum = 0;
    const auto walk = [&] {
        for (bool more = walker.first(); more; more = walker.next())
            sum += walker.integer(OBJECTS::LEFT) + walker.integer(OBJECTS::TOP) + walker.integer(OBJECTS::WIDTH) +
                   walker.integer(OBJECTS::HEIGHT);
    };
    (void)walker.setFilter([](const Row &row) {
        return row.integer(OBJECTS::TYPE) != 8 && row.text(OBJECTS::FONTNAME) == QLatin1String("Arial");
    });
    figureAtMost("a filtered walk that reads four numbers, each row", shortestRun(20, walk) / Rows * 1e6, 1, "µs");

    const auto renumber = shortestRun(5, [&] {
        int order = 16001;
        walker.forEach([&](Dataset &row) { row.set(OBJECTS::ORDER, order++); });
    });
    figureAtMost("a new drawing order, each row", renumber / Rows * 1e6, 10, "µs");
    return sum == 0;
}
