#include "store/projecttext.h"

#include "platform/files.h"
#include "platform/text.h"
#include "recordcolumns.h"
#include "store/columns.h"
#include "store/printer.h"
#include "textdefaults.h"

#include <QDir>

#include <algorithm>

namespace {

const QString LineBreak = QStringLiteral("\r\n");

QString withPictures(QString value)
{
    for (QChar &c : value)
        if (c.unicode() < 0x20)
            c = QChar(char16_t(ControlPictures + c.unicode()));
    return value;
}

QString writtenValue(const QString &plain)
{
    const QString value = withPictures(plain);
    const bool quote = value != value.trimmed() || (value.startsWith(u'"') && value.endsWith(u'"') && value.size() > 1);
    return quote ? u'"' + value + u'"' : value;
}

// One of several words of a line.
QString word(const QString &plain)
{
    const QString value = withPictures(plain).replace(u'"', QuoteInWord);
    const bool quote = value.isEmpty() || value.contains(u' ') || value != value.trimmed();
    return quote ? u'"' + value + u'"' : value;
}

QString lettersOnly(const QString &name)
{
    QString plain = lower(name);
    for (QChar &c : plain)
        if (!(c >= u'a' && c <= u'z') && !c.isDigit())
            c = u'_';
    return plain;
}

const char *extensionOf(const QByteArray &picture)
{
    if (picture.startsWith("BM"))
        return ".bmp";
    if (picture.startsWith("\xFF\xD8"))
        return ".jpg";
    if (picture.startsWith("GIF8"))
        return ".gif";
    return picture.startsWith("\x89PNG") ? ".png" : ".bin";
}

class Writer
{
public:
    explicit Writer(const QString &folder) : folder(folder) {}

    Result<QString> write(const ProjectContent &project)
    {
        writeProject(project.project);
        for (const ImageListRecord &list : project.imageLists)
            writeImageList(list);
        for (const PageContent &page : project.pages)
            writePage(page, project.project);
        if (!failure.text.isEmpty())
            return failure;
        return text;
    }

private:
    void line(const QString &content) { text += content.trimmed() + u'\n'; }

    void setting(const QString &key, const QString &value)
    {
        QStringList lines = value.split(LineBreak);
        text += QStringLiteral("    %1 = %2\n").arg(key, writtenValue(lines.takeFirst()));
        for (const QString &more : lines)
            text += QStringLiteral("    | ") + writtenValue(more) + u'\n';
    }

    // The columns that say something else than the defaults.
    template <class Record> void settings(Record record, Record defaults, const QString &pictureName = {})
    {
        for (const auto &[column, member, _] : columnsOf<Record>()) {
            const Member at = member(record);
            const QVariant cell = cellOf(at);
            if (cell == cellOf(member(defaults)))
                continue;
            const QString key = QLatin1String(column.name);
            if (std::holds_alternative<QByteArray *>(at))
                setting(key, picture(cell.toByteArray(), pictureName));
            else if (std::holds_alternative<int *>(at) && key.contains(QStringLiteral("COLOR")) && cell.toInt() >= 0)
                setting(key, colour(cell.toInt()));
            else
                setting(key, cell.toString());
        }
    }

    static QString colour(int value)
    {
        const int rgb = (value & 0xFF) << 16 | (value & 0xFF00) | (value >> 16 & 0xFF);
        return QStringLiteral("#%1").arg(rgb, 6, 16, QChar(u'0')).toUpper();
    }

    QString picture(const QByteArray &bytes, const QString &name)
    {
        if (bytes.isEmpty())
            return {};
        const QString plain = lettersOnly(name);
        QString file = plain + QLatin1String(extensionOf(bytes));
        for (int copy = 2; pictures.contains(file); ++copy)
            file = QStringLiteral("%1_%2%3").arg(plain).arg(copy).arg(QLatin1String(extensionOf(bytes)));
        pictures += file;
        if (auto written = replaceFile(folder + u'/' + file, bytes); !written)
            failure = written.error();
        return file;
    }

    void writeProject(const ProjectRecord &project)
    {
        line(QStringLiteral("project ") + writtenValue(project.description));
        ProjectRecord defaults;
        defaults.description = project.description;
        PrinterDescription papers;
        papers.papers = standardPapers();
        PrinterMode mode;
        mode.paper = project.paperSize;
        mode.landscape = project.orientation == 2;
        mode.resolution = project.resolution;
        if (!papers.paper(mode.paper)) {
            mode.paper = 256;
            mode.customTenths = {project.widthMm, project.heightMm};
            if (mode.landscape)
                mode.customTenths.transpose();
        }
        setPaper(defaults, papers, mode);
        const PaperDescription *known = papers.paper(mode.paper);
        const QString size =
            known ? known->name
                  : QStringLiteral("%1x%2").arg(mode.customTenths.width()).arg(mode.customTenths.height());
        setting(QStringLiteral("paper"), size + (mode.landscape ? QStringLiteral(" landscape") : QString()));
        if (project.resolution != ProjectRecord().resolution)
            setting(QLatin1String(PROJECT::RESOLUTION.name), QString::number(project.resolution));
        settings(project, defaults);
    }

    void writePage(const PageContent &content, const ProjectRecord &project)
    {
        const PageRecord &page = content.page;
        text += u'\n';
        line(QStringLiteral("page ") + writtenValue(page.description));
        PageRecord basis = defaults.page(project);
        basis.description = page.description;
        if (page.cells() != 1)
            setting(QStringLiteral("cells"), QStringLiteral("%1x%2").arg(page.labelColumns).arg(page.labelLines));
        basis.labelColumns = page.labelColumns;
        basis.labelLines = page.labelLines;
        const auto edges = [](const PageRecord &one) {
            return std::array{one.leftMargin, one.topMargin, one.rightMargin, one.bottomMargin};
        };
        if (edges(page) != edges(basis)) {
            setting(QStringLiteral("margins"), QStringLiteral("%1 %2 %3 %4")
                                                   .arg(page.leftMargin)
                                                   .arg(page.topMargin)
                                                   .arg(page.rightMargin)
                                                   .arg(page.bottomMargin));
            basis.leftMargin = page.leftMargin;
            basis.topMargin = page.topMargin;
            basis.rightMargin = page.rightMargin;
            basis.bottomMargin = page.bottomMargin;
        }
        fitCells(basis, project);
        settings(page, basis);
        defaults.count(page);

        for (const FieldRecord &field : content.fields)
            writeField(field);
        if (!content.fields.empty())
            text += u'\n';
        for (const ObjectRecord &object : content.objects)
            writeObject(object, content);
    }

    void writeField(const FieldRecord &field)
    {
        const bool known = fieldTypeWords().contains(field.type);
        FieldRecord basis = defaults.field(field.page, known ? field.type : fieldTypeWords().front());
        basis.description = field.description;
        QString size = QString::number(basis.size = field.size);
        if (field.decimals)
            size += u'.' + QString::number(basis.decimals = field.decimals);
        else if (field.lines != basis.lines)
            size += u'x' + QString::number(basis.lines = field.lines);
        line(QStringLiteral("field %1 %2 %3").arg(word(field.description), basis.type, size));
        QString &basisSample = isLinesType(field.type) ? basis.valueText : basis.value;
        const QString &sample = isLinesType(field.type) ? field.valueText : field.value;
        if (!sample.isEmpty())
            setting(QStringLiteral("sample"), sample);
        basisSample = sample;
        if (field.sample == printedSample(field))
            basis.sample = field.sample;
        settings(field, basis);
        defaults.count(field);
    }

    void writeObject(const ObjectRecord &object, const PageContent &page)
    {
        const ObjectKind kind = object.type == ObjectKind::None ? ObjectKind::Box : object.type;
        const ObjectSubject subject = rowOf(object).subject;
        const auto bound = std::ranges::find(page.fields, object.field, &FieldRecord::code);
        const bool hasField = subject == ObjectSubject::Field && object.field && bound != page.fields.end();
        ObjectRecord basis = defaults.object(object.page, kind, hasField ? &*bound : nullptr);
        basis.left = object.left;
        basis.top = object.top;
        basis.width = object.width;
        basis.height = object.height;
        if (object.type == ObjectKind::Line)
            basis.lineDirection = lineDirectionOf(object);

        QString rest;
        if (hasField) {
            rest = writtenValue(bound->description);
        } else if (subject == ObjectSubject::Text && !object.text.contains(u'\n')) {
            rest = writtenValue(basis.text = object.text);
        } else if (subject == ObjectSubject::VarLabel && object.varLabel.endsWith(LineBreak) &&
                   object.varLabel.count(u'\n') == 1 && object.varLabel.size() > 2) {
            rest = writtenValue(object.varLabel.chopped(2));
            basis.varLabel = object.varLabel;
        } else if (subject == ObjectSubject::Picture) {
            rest = picture(object.picture, pictureName(object, page));
            basis.picture = object.picture;
        }
        line(QStringLiteral("%1 %2,%3 %4x%5 ")
                 .arg(kindName(kind))
                 .arg(object.left)
                 .arg(object.top)
                 .arg(object.width)
                 .arg(object.height) +
             rest);

        const auto font = [](const ObjectRecord &one) {
            QString words = one.fontName + u' ' + QString::number(one.fontSize);
            for (const auto &[flag, name] : {std::pair{one.fontBold, " bold"},
                                             {one.fontItalic, " italic"},
                                             {one.fontUnderline, " underline"},
                                             {one.fontStrikeOut, " strikeout"}})
                words += QLatin1String(flag == 'S' ? name : "");
            return words;
        };
        const bool plainFlags = object.fontBold && object.fontItalic && object.fontUnderline && object.fontStrikeOut;
        const bool plainName = !object.fontName.isEmpty() && object.fontName == object.fontName.simplified();
        if (font(object) != font(basis) && plainFlags && plainName) {
            setting(QStringLiteral("font"), font(object));
            basis.fontName = object.fontName;
            basis.fontSize = object.fontSize;
            basis.fontBold = object.fontBold;
            basis.fontItalic = object.fontItalic;
            basis.fontUnderline = object.fontUnderline;
            basis.fontStrikeOut = object.fontStrikeOut;
        }
        settings(object, basis, pictureName(object, page));
        defaults.count(object);
    }

    static QString pictureName(const ObjectRecord &object, const PageContent &page)
    {
        return page.page.description + u'_' + object.description;
    }

    void writeImageList(const ImageListRecord &list)
    {
        text += u'\n';
        line(QStringLiteral("images ") + writtenValue(list.description));
        ImageListRecord basis = defaults.imageList();
        basis.description = list.description;
        settings(list, basis);
        defaults.count(list);
        ImageListRecord sofar = list;
        sofar.items.clear();
        for (const ImageItemRecord &item : list.items) {
            ImageItemRecord itemBasis = defaults.imageItem(sofar);
            itemBasis.description = item.description;
            itemBasis.picture = item.picture;
            const QSize size = pictureSize(item.picture);
            itemBasis.width = size.width();
            itemBasis.height = size.height();
            line(QStringLiteral("picture %1 ").arg(word(item.description)) +
                 picture(item.picture, list.description + u'_' + item.description));
            settings(item, itemBasis);
            sofar.items.push_back(item);
        }
    }

    QString folder, text;
    QStringList pictures;
    TextDefaults defaults;
    Error failure;
};

} // namespace

Result<> writeProjectText(const ProjectContent &project, const QString &folder)
{
    if (!QDir().mkpath(folder))
        return Error{QStringLiteral("A pasta %1 não pode ser criada").arg(QDir::toNativeSeparators(folder))};
    const auto text = Writer(folder).write(project);
    if (!text)
        return text.error();
    return replaceFile(folder + u'/' + ProjectTextFile, text->toUtf8());
}
