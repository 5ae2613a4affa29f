#include "editor/imagelists.h"

#include "formats/framesize.h"
#include "platform/files.h"
#include "platform/text.h"
#include "store/columns.h"

#include <QFile>
#include <QStringBuilder>

#include <algorithm>

namespace {

constexpr int LongestNote = 50, LongestPassword = 8;

QString fileOf(const ProjectSession &project, int list, int item)
{
    return project.workFolder() % u'/' % QString::number(list) % u'_' % QString::number(item) % u".ic";
}

QString fileOf(const ProjectSession &project)
{
    return fileOf(project, project.ImageItem.integer(IMAGEITEM::CODIMAGELIST),
                  project.ImageItem.integer(IMAGEITEM::CODIMAGEITEM));
}

Result<> posted(Dataset &row)
{
    auto done = row.post();
    if (!done)
        row.cancel();
    return done;
}

// Every row of a table that refers to an item, or with item 0 to any of the list.
Result<> changeReferences(ProjectSession &project, ProjectTable table, int list, int item,
                          const std::function<void(Dataset &)> &work)
{
    constexpr Column List{"CODIMAGELIST"}, Item{"CODIMAGEITEM"}; // the same in both tables
    Dataset rows(project.tables()[table]);
    Result<> done = rows.setFilter(
        [=](const Row &row) { return row.integer(List) == list && (item == 0 || row.integer(Item) == item); });
    rows.forEach([&](Dataset &row) {
        if (!done)
            return;
        work(row);
        done = posted(row);
    });
    return done;
}

Result<> forget(ProjectSession &project, int list, int item)
{
    const auto clear = [item](Dataset &row) {
        row.set(Column{"CODIMAGEITEM"}, 0);
        if (item == 0)
            row.set(Column{"CODIMAGELIST"}, 0);
    };
    auto done = changeReferences(project, ProjectTable::Objects, list, item, [&](Dataset &object) {
        clear(object);
        object.set(OBJECTS::WIDTH, 0);
        object.set(OBJECTS::HEIGHT, 0);
    });
    return done ? changeReferences(project, ProjectTable::Fields, list, item, clear) : done;
}

Result<> begin(const ProjectSession &project, const Dataset &needed)
{
    if (project.Saving)
        return Error::givenUp();
    return needed.isEmpty() ? Result<>(Error::givenUp()) : Result<>();
}

Result<> finish(ProjectSession &project, Result<> done)
{
    project.Journal.clear();
    project.Modified = true;
    return done;
}

void number(Dataset &item, int order)
{
    item.set(IMAGEITEM::IMITEMORDER, order);
    item.set(IMAGEITEM::DESCRIPTION, QStringLiteral("ITEM%1").arg(order));
}

// The rows of the current list, without moving the cursor that windows show.
Result<> ofCurrentList(ProjectSession &project, Dataset &items)
{
    const int list = project.ImageList.integer(IMAGELIST::CODIMAGELIST);
    if (auto ordered = items.setOrder(QStringLiteral("CODIMAGELIST;IMITEMORDER")); !ordered)
        return ordered;
    return items.setFilter([list](const Row &row) { return row.integer(IMAGEITEM::CODIMAGELIST) == list; });
}

bool showItem(ProjectSession &project, int code)
{
    return project.ImageItem.locate(QStringLiteral("CODIMAGEITEM"), {code});
}

} // namespace

Result<> addImageList(ProjectSession &project)
{
    if (project.Saving)
        return Error::givenUp();
    const QString usual = QStringLiteral("IMAGELIST");
    int code = 0, number = 0;
    Dataset(project.tables()[ProjectTable::ImageList]).forEach([&](Dataset &list) {
        const QString name = list.text(IMAGELIST::DESCRIPTION);
        code = std::max(code, list.integer(IMAGELIST::CODIMAGELIST));
        if (name.startsWith(usual))
            number = std::max(number, intOr(QStringView(name).sliced(usual.size()), 0));
    });
    Dataset &lists = project.ImageList;
    if (!lists.append())
        return Error::givenUp();
    lists.set(IMAGELIST::CODIMAGELIST, code + 1);
    lists.set(IMAGELIST::DESCRIPTION, usual + QString::number(number + 1));
    return finish(project, posted(lists));
}

Result<> renameImageList(ProjectSession &project, const QString &name)
{
    if (auto may = begin(project, project.ImageList); !may)
        return may;
    const QString capitals = upper(name.trimmed());
    if (capitals.isEmpty())
        return Error{QStringLiteral("Descrição da Lista de Imagens é obrigatória")};
    if (!capitals[0].isLetter() ||
        !std::ranges::all_of(capitals, [](QChar c) { return c.isLetterOrNumber() || c == u'_'; }))
        return Error{QStringLiteral("Descrição da Lista de Imagens inválida")};
    const int own = project.ImageList.integer(IMAGELIST::CODIMAGELIST);
    bool isTaken = false;
    Dataset(project.tables()[ProjectTable::ImageList]).forEach([&](Dataset &list) {
        isTaken =
            isTaken || (list.integer(IMAGELIST::CODIMAGELIST) != own && list.text(IMAGELIST::DESCRIPTION) == capitals);
    });
    if (isTaken)
        return Error{QStringLiteral("Encontrada outra Lista de Imagens com o mesmo nome")};
    project.ImageList.set(IMAGELIST::DESCRIPTION, capitals);
    return finish(project, posted(project.ImageList));
}

Result<> removeImageList(ProjectSession &project)
{
    if (auto may = begin(project, project.ImageList); !may)
        return may;
    const int list = project.ImageList.integer(IMAGELIST::CODIMAGELIST);
    if (auto done = forget(project, list, 0); !done)
        return finish(project, done);
    Dataset items(project.tables()[ProjectTable::ImageItem]);
    if (auto own = ofCurrentList(project, items); !own)
        return own;
    items.forEach([&](Dataset &item) { QFile::remove(fileOf(project, list, item.integer(IMAGEITEM::CODIMAGEITEM))); });
    items.removeAll();
    project.ImageList.remove();
    return finish(project, {});
}

Result<> addImageItem(ProjectSession &project, const Picture &picture)
{
    if (auto may = begin(project, project.ImageList); !may)
        return may;
    const auto bytes = picture.stored();
    if (!bytes)
        return bytes.error();
    ImageItemRecord item;
    item.list = project.ImageList.integer(IMAGELIST::CODIMAGELIST);
    Dataset items(project.tables()[ProjectTable::ImageItem]);
    if (auto own = ofCurrentList(project, items); !own)
        return own;
    items.forEach([&item](Dataset &other) {
        item.code = std::max(item.code, other.integer(IMAGEITEM::CODIMAGEITEM));
        item.order = std::max(item.order, other.integer(IMAGEITEM::IMITEMORDER));
    });
    ++item.code;
    ++item.order;
    item.description = QStringLiteral("ITEM%1").arg(item.order);
    const QSize size = FrameSize::of(picture.size()).pixels();
    item.width = size.width();
    item.height = size.height();
    item.picture = *bytes;
    item.stretch = 'S';
    if (!project.ImageItem.append())
        return Error::givenUp();
    setRow(project.ImageItem, item);
    return finish(project, posted(project.ImageItem));
}

Result<> removeImageItem(ProjectSession &project)
{
    if (auto may = begin(project, project.ImageItem); !may)
        return may;
    const int list = project.ImageItem.integer(IMAGEITEM::CODIMAGELIST);
    if (auto done = forget(project, list, project.ImageItem.integer(IMAGEITEM::CODIMAGEITEM)); !done)
        return finish(project, done);
    QFile::remove(fileOf(project));
    project.ImageItem.remove();
    const int current = project.ImageItem.integer(IMAGEITEM::CODIMAGEITEM);
    Dataset items(project.tables()[ProjectTable::ImageItem]);
    Result<> done = ofCurrentList(project, items);
    int order = 0;
    items.forEach([&](Dataset &item) {
        if (!done)
            return;
        number(item, ++order);
        done = posted(item);
    });
    showItem(project, current);
    return finish(project, done);
}

Result<> moveImageItem(ProjectSession &project, int by)
{
    if (auto may = begin(project, project.ImageItem); !may)
        return may;
    const int code = project.ImageItem.integer(IMAGEITEM::CODIMAGEITEM);
    Dataset items(project.tables()[ProjectTable::ImageItem]);
    if (auto own = ofCurrentList(project, items); !own)
        return own;
    const qint64 other = items.bookmarkAt(project.ImageItem.position() + by);
    const qint64 one = items.bookmarkAt(project.ImageItem.position());
    if (other < 0)
        return {}; // the first and the last stay where they are
    const int order = items.row(one).integer(IMAGEITEM::IMITEMORDER);
    const int next = items.row(other).integer(IMAGEITEM::IMITEMORDER);
    Result<> done;
    for (const auto &[row, place] : {std::pair{one, next}, std::pair{other, order}}) {
        if (!done || !items.goTo(row))
            continue;
        number(items, place);
        done = posted(items);
    }
    showItem(project, code);
    return finish(project, done);
}

Result<> changeImageItem(ProjectSession &project, QSize size, char stretch, const Picture &picture)
{
    if (auto may = begin(project, project.ImageItem); !may)
        return may;
    ImageItemRecord item = imageItemFrom(project.ImageItem.row());
    item.width = size.width();
    item.height = size.height();
    item.stretch = stretch;
    if (!picture.isNull()) {
        const auto bytes = picture.stored();
        if (!bytes)
            return bytes.error();
        item.picture = *bytes;
    }
    setRow(project.ImageItem, item);
    if (auto done = posted(project.ImageItem); !done)
        return done;
    return finish(project, changeReferences(project, ProjectTable::Objects, item.list, item.code, [&](Dataset &object) {
                      object.set(OBJECTS::WIDTH, item.width);
                      object.set(OBJECTS::HEIGHT, item.height);
                  }));
}

ImageItemNotes imageItemNotes(const ProjectSession &project)
{
    return imageItemNotes(project, project.ImageItem.integer(IMAGEITEM::CODIMAGELIST),
                          project.ImageItem.integer(IMAGEITEM::CODIMAGEITEM));
}

ImageItemNotes imageItemNotes(const ProjectSession &project, int list, int item)
{
    const QStringList lines = linesOfFile(fileOf(project, list, item));
    return {lines.value(0).left(LongestNote), upper(lines.value(1).left(LongestPassword))};
}

Result<> setImageItemNotes(const ProjectSession &project, const ImageItemNotes &notes)
{
    const auto line = [](QString text, int longest) {
        return text.remove(u'\r').remove(u'\n').trimmed().left(longest);
    };
    const QString description = line(notes.description, LongestNote);
    const QString password = upper(line(notes.password, LongestPassword));
    const QString file = fileOf(project);
    if (description.isEmpty() && password.isEmpty()) {
        if (QFile::exists(file) && !QFile::remove(file))
            return Error{QStringLiteral("O arquivo %1 não pode ser apagado").arg(file)};
        return {};
    }
    return replaceFile(file, toAnsi(QString(description % u"\r\n" % password % u"\r\n")), Readable::ByOwner);
}
