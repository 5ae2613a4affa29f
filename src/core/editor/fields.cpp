#include "editor/fields.h"

#include "editor/contents.h"
#include "editor/fieldrules.h"
#include "names.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "store/columns.h"
#include "store/entrysettings.h"

#include <QRegularExpression>

#include <algorithm>

namespace {

// Before the field is posted: what it lacks.
Result<> checkField(const FieldRecord &field)
{
    if (field.description.trimmed().isEmpty())
        return Error{QStringLiteral("Nome do Campo é obrigatório")};
    if (field.size == 0)
        return Error{QStringLiteral("Tamanho do Campo não pode ser zero")};
    if (field.lines == 0 && lineLimits(field).most > 0)
        return Error{QStringLiteral("Número de Linhas de Campo %1 não pode ser zero").arg(field.type)};
    return {};
}

QList<int> objectsOf(const PageEditor &editor, int field)
{
    QList<int> codes;
    for (const ObjectRecord &object : editor.objects())
        if (object.field == field)
            codes.append(object.code);
    return codes;
}

} // namespace

QList<FieldSlot> fieldsOfPage(const PageEditor &editor)
{
    QList<FieldSlot> fields;
    for (const FieldRecord &field : editor.fields())
        fields.append({upper(field.description), fieldTypeOf(field.type), field.size, field.lines, field.decimals});
    return fields;
}

Result<> addField(PageEditor &editor)
{
    int code = 0, order = 0, number = 0;
    for (const FieldRecord &field : editor.fields()) {
        code = std::max(code, field.code);
        order = std::max(order, field.order);
        if (field.description.startsWith(QLatin1String("FIELD")))
            number = std::max(number, intOr(QStringView(field.description).sliced(5), 0));
    }
    FieldRecord field;
    takeType(field, QStringLiteral("String"));
    field.page = editor.page().code;
    field.code = code + 1;
    field.order = order + 1;
    field.description = QStringLiteral("FIELD%1").arg(number + 1);
    if (!editor.project.Fields.append())
        return Error::givenUp();
    setRow(editor.project.Fields, field);
    return {};
}

Result<> checkFieldName(const PageEditor &editor)
{
    const int code = editor.project.Fields.integer(FIELDS::CODFIELD);
    QString before;
    QStringList others;
    for (const FieldRecord &field : editor.fields())
        if (field.code == code)
            before = field.description;
        else
            others += field.description;
    return checkName(editor.project.Fields.text(FIELDS::DESCRIPTION), before, others, QStringLiteral("Campo"),
                     QStringLiteral("Encontrado outro campo com o mesmo nome"));
}

Result<> storeField(PageEditor &editor)
{
    Dataset &row = editor.project.Fields;
    FieldRecord field = fieldFrom(row.row());
    if (auto checked = checkField(field); !checked)
        return checked;
    if (auto checked = checkFieldName(editor); !checked)
        return checked;
    // Defaults that older projects hold are left alone.
    const FieldRecord *before = editor.field(field.code);
    if (!before || before->value != field.value || before->type != field.type ||
        before->barcodeType != field.barcodeType)
        if (auto checked = checkDefault(field); !checked)
            return checked;
    if (field.type == u"BarCode") {
        if (!isSymbol(field))
            field.valueText.clear();
        else if (field.valueText.isEmpty())
            field.valueText = field.barcodeType == u"Pdf417" ? QStringLiteral("2412010103") : QStringLiteral("0000");
    }
    setRow(row, field);
    if (auto posted = row.post(); !posted)
        return posted;
    editor.project.Modified = true;
    const QSize picture = editor.listPictureSize(field.imageList, field.imageItem);
    return editor.change(objectsOf(editor, field.code), 0, [&](ObjectRecord &object) {
        showField(object, field, picture);
        if (isSymbol(field))
            object.varLabel = field.valueText;
    });
}

Result<> deleteField(PageEditor &editor)
{
    const int code = editor.project.Fields.integer(FIELDS::CODFIELD);
    if (auto removed = editor.remove(objectsOf(editor, code)); !removed)
        return removed;
    editor.forgetUndo(UndoJournal::Deleted);
    if (!editor.project.Fields.remove())
        return Error{QStringLiteral("O campo não pôde ser excluído")};
    editor.project.Modified = true;
    return {};
}

QStringList usesOfField(const PageEditor &editor, const QString &name)
{
    const auto isNamed = [wanted = QString(u'[' + upper(name) + u']')](const QString &text) {
        return upper(text).remove(u' ').contains(wanted);
    };
    QStringList uses;
    for (const ObjectRecord &object : editor.objects()) {
        const char *definition = rowOf(object).definition;
        if (*definition && isNamed(object.varLabel))
            uses += QStringLiteral("%1 %2").arg(QString::fromUtf8(definition), object.description);
    }
    for (const FieldRecord &field : editor.fields()) {
        const QList<RuleText> rules = validationRules(field);
        if (std::ranges::any_of(rules, [&](const RuleText &rule) { return isNamed(rule.left) || isNamed(rule.right); }))
            uses += QStringLiteral("regra do campo %1").arg(field.description);
        if (relatedCheckBoxes(field).contains(upper(name)))
            uses += QStringLiteral("lista do campo %1").arg(field.description);
    }
    const QRegularExpression variable(QStringLiteral("\\b%1\\.REC\\d+\\.%2\\b").arg(editor.page().description, name),
                                      QRegularExpression::CaseInsensitiveOption);
    const auto script = readFile(storedPath(editor.project.workFolder(), QStringLiteral("script.sct")));
    if (script && fromAnsi(*script).contains(variable))
        uses += QStringLiteral("script do projeto, que deixa de funcionar");
    return uses;
}

Result<> orderFields(PageEditor &editor, const QList<int> &codes)
{
    Dataset fields(editor.project.tables()[ProjectTable::Fields]);
    for (int place = 0; place < codes.size(); ++place) {
        if (!fields.locate(QStringLiteral("CODPAGE;CODFIELD"), {editor.page().code, codes[place]}))
            continue;
        fields.set(FIELDS::FIELDSORDER, place + 1);
        if (auto posted = fields.post(); !posted) {
            fields.cancel();
            return posted;
        }
    }
    editor.project.Modified = true;
    return {};
}

Result<> giveKey(PageEditor &editor, const QString &code)
{
    Dataset &row = editor.project.Fields;
    row.set(FIELDS::CONSISTFUNC, code);
    if (auto stored = storeField(editor); !stored)
        return stored;
    Dataset others(editor.project.tables()[ProjectTable::Fields]);
    const std::vector<FieldRecord> known = editor.fields(); // the editor reads them anew after each post
    for (const FieldRecord &field : known) {
        if (code.isEmpty() || field.keyCode != code || field.code == row.integer(FIELDS::CODFIELD) ||
            !others.locate(QStringLiteral("CODPAGE;CODFIELD"), {field.page, field.code}))
            continue;
        others.set(FIELDS::CONSISTFUNC, QString());
        if (auto posted = others.post(); !posted) {
            others.cancel();
            return posted;
        }
    }
    return {};
}
