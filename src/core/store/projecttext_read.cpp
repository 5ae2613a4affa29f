#include "store/projecttext.h"

#include "formats/banklist.h"
#include "formats/chartsettings.h"
#include "formats/expressioncheck.h"
#include "formats/fieldvalues.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "recordcolumns.h"
#include "store/columns.h"
#include "store/printer.h"
#include "textdefaults.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

struct Setting
{
    int line = 0;
    QString key, value;
};

struct Item
{
    int line = 0;
    QString kind, subject;
    QStringList further; // lines of the text that ends the subject
    std::vector<Setting> settings;
};

// A broken text ends the whole reading; the public function turns this into its Result.
struct Wrong
{
    int line;
    QString why;
};

QString withoutPictures(QString value)
{
    for (QChar &c : value)
        if (c.unicode() >= ControlPictures && c.unicode() < ControlPictures + 0x20)
            c = QChar(c.unicode() - ControlPictures);
    return value;
}

// Quotes keep blanks at the ends.
QString plainValue(QStringView written)
{
    QStringView inner = written.trimmed();
    if (inner.size() >= 2 && inner.startsWith(u'"') && inner.endsWith(u'"'))
        inner = inner.sliced(1, inner.size() - 2);
    return withoutPictures(inner.toString());
}

QString takeWord(QString &rest)
{
    rest = rest.trimmed();
    const bool quoted = rest.startsWith(u'"');
    const qsizetype end = quoted ? rest.indexOf(u'"', 1) : rest.indexOf(u' ');
    QString word = end < 0 ? rest.mid(quoted) : rest.mid(quoted, end - quoted);
    word = withoutPictures(word.replace(QuoteInWord, u'"'));
    rest = end < 0 ? QString() : rest.mid(end + 1).trimmed();
    return word;
}

bool endsWithText(const Item &item)
{
    const ObjectSubject subject = rowOf(kindNamed(item.kind)).subject;
    return subject == ObjectSubject::Text || subject == ObjectSubject::VarLabel;
}

std::vector<Item> itemsOf(const QString &text)
{
    std::vector<Item> items;
    int number = 0;
    for (const QString &line : linesOf(text)) {
        ++number;
        const QString trimmed = line.trimmed();
        if (trimmed.isEmpty() || trimmed.startsWith(u'#'))
            continue;
        if (const QString letter = outsideAnsi(withoutPictures(trimmed).remove(QuoteInWord)); !letter.isEmpty())
            throw Wrong{number, QStringLiteral("a letra %1 não cabe em um projeto").arg(letter)};
        if (!line.front().isSpace()) {
            Item item{number, {}, trimmed, {}, {}};
            item.kind = takeWord(item.subject);
            items.push_back(item);
            continue;
        }
        if (items.empty())
            throw Wrong{number, QStringLiteral("falta o item a que a linha pertence")};
        std::vector<Setting> &settings = items.back().settings;
        if (trimmed.startsWith(u'|')) {
            const QString more = plainValue(QStringView(trimmed).sliced(1));
            if (!settings.empty())
                settings.back().value += QStringLiteral("\r\n") + more;
            else if (endsWithText(items.back()))
                items.back().further += more;
            else
                throw Wrong{number, QStringLiteral("não há texto a continuar")};
            continue;
        }
        const qsizetype equals = trimmed.indexOf(u'=');
        if (equals < 0)
            throw Wrong{number, QStringLiteral("esperado COLUNA = valor")};
        settings.push_back(
            {number, trimmed.first(equals).trimmed(), plainValue(QStringView(trimmed).sliced(equals + 1))});
    }
    return items;
}

// A record with the samples of its page, to try expressions with: the dialogs' own check also refuses some that print.
class SampleValues : public PageValues
{
public:
    explicit SampleValues(const std::vector<FieldRecord> &records) : records(records)
    {
        for (const FieldRecord &field : records)
            fields.append({upper(field.description), fieldTypeOf(field.type), field.size, field.lines, field.decimals});
    }

    Has fieldValue(int slot, QStringView &value) const override
    {
        value = records[size_t(slot)].value;
        const FieldType type = fields[slot].type;
        return value.isEmpty() && type != FieldType::String && type != FieldType::BarCode ? Nothing : Value;
    }
    QStringView fieldLines(int slot) const override { return records[size_t(slot)].valueText; }
    double systemValue(SystemValue) const override { return 1; }

    const std::vector<FieldRecord> &records;
    QList<FieldSlot> fields;
};

class Reader
{
public:
    explicit Reader(const QString &folder) : folder(folder) {}

    ProjectContent read(const QString &text)
    {
        for (const Item &item : itemsOf(text)) {
            const QString kind = item.kind.toLower();
            if (kind == QLatin1String("project"))
                readProject(item);
            else if (kind == QLatin1String("page"))
                readPage(item);
            else if (kind == QLatin1String("field"))
                readField(item);
            else if (kind == QLatin1String("images"))
                readImageList(item);
            else if (kind == QLatin1String("picture"))
                readImageItem(item);
            else
                readObject(item);
        }
        if (content.pages.empty())
            throw Wrong{1, QStringLiteral("o projeto não tem página (page NOME)")};
        for (PageContent &page : content.pages)
            page.page.x = pageGeometry(page.page, content.project);
        return std::move(content);
    }

    // Of a project that was read: what will be missing or wrong on its pages.
    QStringList warnings(const ProjectContent &project) const
    {
        QStringList told;
        auto line = objectLines.begin();
        for (const PageContent &page : project.pages) {
            const SampleValues values(page.fields);
            for (const ObjectRecord &object : page.objects) {
                for (const QString &fault : faultsOf(object, values))
                    told += QStringLiteral("linha %1: %2").arg(*line).arg(fault);
                ++line;
            }
        }
        return told;
    }

private:
    // What a field without a mask loses on the page.
    static QStringList maskFault(const FieldRecord &field)
    {
        const FieldType type = fieldTypeOf(field.type);
        if (type == FieldType::Numeric)
            return {QStringLiteral("o campo %1 sai em branco, falta EDITMASK").arg(field.description)};
        if (type == FieldType::Date || type == FieldType::Time || type == FieldType::DateTime)
            return {QStringLiteral("o campo %1 não sai como data ou hora, falta EDITMASK").arg(field.description)};
        if (type == FieldType::Float && field.decimals > 0)
            return {QStringLiteral("o campo %1 sai sem decimais, falta EDITMASK").arg(field.description)};
        return {};
    }

    static QStringList faultsOf(const ObjectRecord &object, const SampleValues &values)
    {
        QStringList faults;
        const auto needField = [&](QStringView name) {
            if (!name.isEmpty() && slotNamed(values.fields, name) < 0)
                faults += QStringLiteral("a página não tem o campo %1").arg(name);
        };
        const auto tryText = [&](const QString &text) {
            const TextExpression expression(text, values.fields);
            const QStringList missing = expression.missingFields();
            for (const QString &name : missing)
                needField(name);
            if (!missing.isEmpty() || expression.ResolveText(values))
                return;
            const auto mistake = CheckExpression(text, values.fields);
            faults += QStringLiteral("a expressão %1 não pode ser calculada").arg(text) +
                      (mistake ? QStringLiteral(": ") + mistake->text : QString());
        };
        switch (object.type) {
        case ObjectKind::Edit:
            for (const FieldRecord &field : values.records)
                if (field.code == object.field && field.printMask.isEmpty())
                    faults += maskFault(field);
            break;
        case ObjectKind::Expression:
            tryText(object.varLabel.trimmed());
            break;
        case ObjectKind::Iif: {
            const ConditionText parts = ConditionText::parse(object.varLabel);
            for (const QString &text : {parts.left, parts.right, parts.thenText, parts.elseText})
                tryText(text);
            break;
        }
        case ObjectKind::Graphic: {
            const ChartAxis y = ChartSettings::parse(object.varLabel).y;
            for (const QString &limit : {y.maximum, y.minimum, y.increment})
                needField(chartField(limit));
            break;
        }
        case ObjectKind::TextBank:
        case ObjectKind::BarCodeBank: {
            const QStringList stored = linesOf(object.varLabel);
            QStringList banks;
            bankSlips().Monta_Bank(banks);
            if (!banks.contains(stored.value(0).trimmed()))
                faults += QStringLiteral("banco %1 desconhecido").arg(stored.value(0));
            for (const QString &item : stored)
                if (const QString from = BankItem::parse(item).association; from.startsWith(u'['))
                    needField(QStringView(from).sliced(1).chopped(from.endsWith(u']')));
            break;
        }
        case ObjectKind::None: // the others name no fields
        case ObjectKind::Box:
        case ObjectKind::CheckBox:
        case ObjectKind::Memo:
        case ObjectKind::Image:
        case ObjectKind::BarCode:
        case ObjectKind::Line:
        case ObjectKind::Label:
        case ObjectKind::VarImage:
        case ObjectKind::ViaText:
        case ObjectKind::GroupBox:
        case ObjectKind::FileImage:
            break;
        }
        return faults;
    }

    int number(int line, const QString &value, const ColumnLimits &limits = {})
    {
        bool good = false;
        if (value.startsWith(u'#') && value.size() == 7) {
            const int rgb = value.mid(1).toInt(&good, 16);
            if (good)
                return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | rgb >> 16;
        }
        const int plain = value.toInt(&good);
        if (!good)
            throw Wrong{line, QStringLiteral("%1 não é um número").arg(value)};
        if (plain < limits.least || plain > limits.most)
            throw Wrong{line,
                        QStringLiteral("%1 não está entre %2 e %3").arg(value).arg(limits.least).arg(limits.most)};
        return plain;
    }

    QByteArray file(int line, const QString &name)
    {
        if (name.isEmpty())
            return {};
        const auto bytes = isPlainFileName(name) ? readFile(storedPath(folder, name)) : Error{name};
        if (!bytes)
            throw Wrong{line, QStringLiteral("o arquivo %1 não pode ser lido").arg(name)};
        return *bytes;
    }

    template <class Record> void set(Record &record, const Setting &setting)
    {
        for (const auto &[column, member, limits] : columnsOf<Record>()) {
            if (!sameText(setting.key, QLatin1String(column.name).toString()))
                continue;
            const Member at = member(record);
            if (std::holds_alternative<int *>(at) || std::holds_alternative<ObjectKind *>(at))
                assign(at, number(setting.line, setting.value, limits));
            else if (std::holds_alternative<QByteArray *>(at))
                assign(at, file(setting.line, setting.value));
            else if (!limits.memo && setting.value.size() > std::max(limits.characters, 1) &&
                     !std::holds_alternative<std::optional<double> *>(at))
                throw Wrong{setting.line,
                            QStringLiteral("%1 comporta %2 caracteres").arg(setting.key).arg(limits.characters)};
            else
                assign(at, setting.value.isEmpty() ? QVariant() : QVariant(setting.value));
            return;
        }
        throw Wrong{setting.line, QStringLiteral("%1 não é uma coluna daqui").arg(setting.key)};
    }

    template <class Record> void setName(Record &record, const Item &item, const QString &name)
    {
        set(record, {item.line, QStringLiteral("DESCRIPTION"), name});
    }

    // A value such as "16 16 8 8", or lengths such as "210mm".
    int length(int line, const QString &text)
    {
        static const QRegularExpression form(QStringLiteral("^(-?\\d+(?:\\.\\d+)?)(mm)?$"));
        const auto match = form.match(text);
        if (!match.hasMatch())
            throw Wrong{line, QStringLiteral("%1 não é uma medida").arg(text)};
        const double value = match.captured(1).toDouble(),
                     dots = match.captured(2).isEmpty() ? value : value * 96 / 25.4;
        return number(line, QString::number(roundHalfEven(std::clamp(dots, -1e6, 1e6))), PlaceLimits);
    }

    void readProject(const Item &item)
    {
        ProjectRecord &project = content.project;
        setName(project, item, plainValue(item.subject));
        PrinterDescription papers;
        papers.papers = standardPapers();
        PrinterMode mode;
        for (const Setting &setting : item.settings) {
            if (sameText(setting.key, u"RESOLUTION"))
                mode.resolution = std::max(number(setting.line, setting.value), 1);
            if (!sameText(setting.key, u"paper"))
                continue;
            QString name = setting.value;
            mode.landscape = name.endsWith(QStringLiteral(" landscape"), Qt::CaseInsensitive);
            name.chop(mode.landscape ? 10 : 0);
            const QStringList size = name.split(u'x');
            const auto known = std::ranges::find_if(
                papers.papers, [&](const PaperDescription &paper) { return sameText(paper.name, name); });
            if (known != papers.papers.end()) {
                mode.paper = known->code;
            } else if (size.size() == 2) {
                mode.paper = 256;
                const ColumnLimits tenths{.least = 1, .most = 99999};
                mode.customTenths = {number(setting.line, size[0], tenths), number(setting.line, size[1], tenths)};
            } else {
                throw Wrong{setting.line, QStringLiteral("papel %1 desconhecido").arg(name)};
            }
        }
        setPaper(project, papers, mode);
        for (const Setting &setting : item.settings)
            if (!sameText(setting.key, u"paper"))
                set(project, setting);
    }

    PageContent &page(const Item &item)
    {
        if (content.pages.empty())
            throw Wrong{item.line, QStringLiteral("falta a página (page NOME)")};
        return content.pages.back();
    }

    void readPage(const Item &item)
    {
        PageRecord record = defaults.page(content.project);
        setName(record, item, plainValue(item.subject));
        if (std::ranges::any_of(content.pages, [&](const PageContent &other) {
                return sameText(other.page.description, record.description);
            }))
            throw Wrong{item.line, QStringLiteral("já há uma página %1").arg(record.description)};
        // Twice: the cells share what the margins leave, and may be set as well.
        for (int round = 0; round < 2; ++round) {
            for (const Setting &setting : item.settings) {
                if (sameText(setting.key, u"cells")) {
                    const QStringList cells = setting.value.split(u'x');
                    set(record, {setting.line, QLatin1String(PAGE::LABELCOLUMNS.name), cells[0]});
                    set(record, {setting.line, QLatin1String(PAGE::LABELLINES.name), cells.value(1)});
                } else if (sameText(setting.key, u"margins")) {
                    const QStringList edges = setting.value.split(u' ', Qt::SkipEmptyParts);
                    if (edges.size() != 4)
                        throw Wrong{setting.line, QStringLiteral("margins = esquerda superior direita inferior")};
                    record.leftMargin = length(setting.line, edges[0]);
                    record.topMargin = length(setting.line, edges[1]);
                    record.rightMargin = length(setting.line, edges[2]);
                    record.bottomMargin = length(setting.line, edges[3]);
                } else {
                    set(record, setting);
                }
            }
            if (round == 0)
                fitCells(record, content.project);
        }
        defaults.count(record);
        content.pages.push_back({record, {}, {}});
    }

    void readField(const Item &item)
    {
        PageContent &owner = page(item);
        QString rest = item.subject;
        const QString name = takeWord(rest);
        const QString type = rest.isEmpty() ? fieldTypeWords().front() : takeWord(rest);
        const auto known =
            std::ranges::find_if(fieldTypeWords(), [&](const QString &one) { return sameText(one, type); });
        if (known == fieldTypeWords().end())
            throw Wrong{item.line, QStringLiteral("tipo de campo %1 desconhecido").arg(type)};
        FieldRecord record = defaults.field(owner.page.code, *known);
        setName(record, item, name);
        if (std::ranges::any_of(owner.fields,
                                [&](const FieldRecord &other) { return sameText(other.description, name); }))
            throw Wrong{item.line, QStringLiteral("a página já tem o campo %1").arg(name)};
        if (!rest.isEmpty()) { // 40, 12.2 or 40x3
            const auto setNumber = [&](Column column, const QString &value) {
                set(record, {item.line, QLatin1String(column.name), value});
            };
            setNumber(FIELDS::FIELDSIZE, rest.section(QRegularExpression(QStringLiteral("[.x]")), 0, 0));
            if (rest.contains(u'.'))
                setNumber(FIELDS::DECIMALS, rest.section(u'.', 1));
            if (rest.contains(u'x'))
                setNumber(FIELDS::FIELDLINES, rest.section(u'x', 1));
        }
        for (const Setting &setting : item.settings) {
            if (sameText(setting.key, u"sample"))
                (isLinesType(record.type) ? record.valueText : record.value) = setting.value;
            else
                set(record, setting);
            if (sameText(setting.key, u"TYPECODBAR") && !setting.value.isEmpty()) {
                record.barcodeType = barcodeTypeNamed(setting.value);
                if (record.barcodeType.isEmpty())
                    throw Wrong{setting.line, QStringLiteral("código de barras %1 desconhecido").arg(setting.value)};
            }
        }
        const auto list = std::ranges::find(content.imageLists, record.imageList, &ImageListRecord::code);
        if (record.imageList && list != content.imageLists.end()) {
            record.imageListName = list->description;
            const auto picture = std::ranges::find(list->items, record.imageItem, &ImageItemRecord::code);
            if (picture != list->items.end())
                record.imageItemName = picture->description;
        }
        if (record.sample.isEmpty())
            record.sample = printedSample(record);
        defaults.count(record);
        owner.fields.push_back(record);
    }

    void readObject(const Item &item)
    {
        PageContent &owner = page(item);
        const ObjectKind kind = kindNamed(item.kind);
        if (kind == ObjectKind::None)
            throw Wrong{item.line, QStringLiteral("%1 não é um item de projeto").arg(item.kind)};

        QString rest = item.subject;
        const QStringList place = takeWord(rest).split(u','), size = takeWord(rest).split(u'x');
        if (place.size() != 2 || size.size() != 2)
            throw Wrong{item.line, QStringLiteral("esperado: %1 esquerda,topo LARGURAxALTURA").arg(item.kind)};

        const ObjectSubject subject = rowOf(kind).subject;
        const FieldRecord *field = nullptr;
        if (subject == ObjectSubject::Field && !rest.isEmpty()) {
            const QString name = plainValue(rest);
            const auto found = std::ranges::find_if(
                owner.fields, [&](const FieldRecord &one) { return sameText(one.description, name); });
            if (found == owner.fields.end())
                throw Wrong{item.line, QStringLiteral("a página não tem o campo %1").arg(name)};
            field = &*found;
        }
        ObjectRecord record = defaults.object(owner.page.code, kind, field);
        record.left = length(item.line, place[0]);
        record.top = length(item.line, place[1]);
        record.width = length(item.line, size[0]);
        record.height = length(item.line, size[1]);
        if (kind == ObjectKind::Line)
            record.lineDirection = lineDirectionOf(record);
        const QStringList lines = (rest.isEmpty() ? QStringList() : QStringList(plainValue(rest))) + item.further;
        if (subject == ObjectSubject::Text)
            record.text = lines.join(QStringLiteral("\r\n"));
        else if (subject == ObjectSubject::VarLabel && !lines.isEmpty())
            record.varLabel = lines.join(QStringLiteral("\r\n")) + QStringLiteral("\r\n");
        else if (subject == ObjectSubject::Picture)
            record.picture = file(item.line, plainValue(rest));

        for (const Setting &setting : item.settings) {
            if (sameText(setting.key, u"font"))
                setFont(record, setting);
            else
                set(record, setting);
        }
        defaults.count(record);
        objectLines.push_back(item.line);
        owner.objects.push_back(record);
    }

    // Courier New 10 bold underline
    void setFont(ObjectRecord &record, const Setting &setting)
    {
        QStringList words = setting.value.split(u' ', Qt::SkipEmptyParts);
        const std::pair<const char *, char ObjectRecord::*> styles[] = {{"bold", &ObjectRecord::fontBold},
                                                                        {"italic", &ObjectRecord::fontItalic},
                                                                        {"underline", &ObjectRecord::fontUnderline},
                                                                        {"strikeout", &ObjectRecord::fontStrikeOut}};
        for (const auto &[name, flag] : styles)
            record.*flag = words.removeAll(QLatin1String(name)) ? 'S' : 'N';
        if (words.size() > 1) {
            set(record, {setting.line, QLatin1String(OBJECTS::FONTSIZE.name), words.takeLast()});
            record.fontName = words.join(u' ');
        } else {
            throw Wrong{setting.line, QStringLiteral("esperado: font = Nome tamanho")};
        }
    }

    void readImageList(const Item &item)
    {
        ImageListRecord record = defaults.imageList();
        setName(record, item, plainValue(item.subject));
        for (const Setting &setting : item.settings)
            set(record, setting);
        defaults.count(record);
        content.imageLists.push_back(record);
    }

    void readImageItem(const Item &item)
    {
        if (content.imageLists.empty())
            throw Wrong{item.line, QStringLiteral("falta a lista de imagens (images NOME)")};
        ImageListRecord &list = content.imageLists.back();
        ImageItemRecord record = defaults.imageItem(list);
        QString rest = item.subject;
        setName(record, item, takeWord(rest));
        record.picture = file(item.line, plainValue(rest));
        const QSize size = pictureSize(record.picture);
        record.width = size.width();
        record.height = size.height();
        for (const Setting &setting : item.settings)
            set(record, setting);
        list.items.push_back(record);
    }

    QString folder;
    TextDefaults defaults;
    ProjectContent content;
    std::vector<int> objectLines; // in their order
};

} // namespace

Result<ProjectContent> readProjectText(const QString &folder, QStringList *warnings)
{
    const QString name = folder + u'/' + ProjectTextFile;
    const auto text = readFile(name);
    if (!text)
        return text.error();
    try {
        Reader reader(folder);
        ProjectContent project = reader.read(QString::fromUtf8(*text).normalized(QString::NormalizationForm_C));
        if (warnings)
            for (const QString &warning : reader.warnings(project))
                *warnings += QStringLiteral("%1, %2").arg(name, warning);
        return project;
    } catch (const Wrong &wrong) {
        return Error{QStringLiteral("%1, linha %2: %3").arg(name).arg(wrong.line).arg(wrong.why)};
    }
}
