#include "entry/pagechecks.h"

#include "engine/recordvalues.h"
#include "entry/fieldinput.h"
#include "formats/fieldvalues.h"
#include "formats/placeholder.h"
#include "platform/text.h"
#include "script/extenso.h"
#include "store/entrysettings.h"

namespace {

class RecordChecks
{
public:
    RecordChecks(const PageLayout &page, const RecordValues &values, const QList<FieldPosition> &typedNow)
        : layout(page), values(values)
    {
        for (const FieldPosition &at : typedNow)
            if (at.record == values.record)
                typed += nameOf(page.fields[size_t(at.slot)]);
    }

    QString faultOf(int slot) const
    {
        const FieldLayout &field = layout.fields[size_t(slot)];
        if (field.record.isEntry != 'S') // nobody could put it right
            return {};
        if (isMandatory(field.record) && (isBlank(slot) || isUntouched(slot)))
            return QStringLiteral("O campo %1 é obrigatório").arg(fieldLabel(field.record));
        if (isBlank(slot))
            return {};
        for (const RuleText &rule : validationRules(field.record)) {
            const QString named = upper(rule.left + rule.right) + nameOf(field);
            const auto isNamed = [&named](const QString &name) { return named.contains(name); };
            if (!isNamed(QStringLiteral("[SYS_")) || std::ranges::any_of(typed, isNamed))
                if (const QString fault = faultBy(rule, field); !fault.isEmpty())
                    return fault;
        }
        return {};
    }

private:
    static QString nameOf(const FieldLayout &field) { return u'[' + upper(field.record.description) + u']'; }

    bool isBlank(int slot) const
    {
        QStringView value;
        return values.fieldValue(slot, value) == PageValues::Nothing || value.trimmed().isEmpty();
    }

    // Nobody has typed anything over the "XXXX" of a new field.
    bool isUntouched(int slot) const
    {
        const FieldLayout &field = layout.fields[size_t(slot)];
        QStringView value;
        return isPlaceholder(field.type, field.record.value) && values.fieldValue(slot, value) &&
               value.trimmed() == field.record.value.trimmed();
    }

    QString faultBy(const RuleText &rule, const FieldLayout &field) const
    {
        if (isBlankField(rule.left) || isBlankField(rule.right))
            return {};
        const auto valueOf = [&](const QString &side) {
            return ruleValue(side, field.type, layout.fieldSlots, values);
        };
        const auto left = valueOf(rule.left), right = valueOf(rule.right);
        if (!left || !right)
            return QStringLiteral("A regra do campo %1 tem um erro e não pôde ser conferida: %2 %3 %4. Avise quem "
                                  "preparou o formulário.")
                .arg(fieldLabel(field.record), rule.left, rule.comparison, rule.right);
        if (ruleHolds(left.text, rule.comparison, right.text))
            return {};
        return rule.message.isEmpty() ? QStringLiteral("Valor incorreto no campo ") + fieldLabel(field.record)
                                      : rule.message;
    }

    // "[TOTAL]" of a field that has not been filled in yet.
    bool isBlankField(const QString &side) const
    {
        if (!side.startsWith(u'[') || side.indexOf(u']') != side.size() - 1)
            return false;
        const int slot = layout.slotOf(QStringView(side).sliced(1).chopped(1));
        return slot >= 0 && isBlank(slot);
    }

    const PageLayout &layout;
    const RecordValues &values;
    QStringList typed; // now, as rules name it
};

} // namespace

bool ruleHolds(QString left, const QString &comparison, QString right)
{
    const auto digits = [&left](int count) { return left.section(u'.', 0, 0).rightJustified(count, u'0'); };
    if (comparison == QLatin1String("CPF"))
        return IsValidCPF(digits(11));
    if (comparison == QLatin1String("CGC"))
        return IsValidCGC(digits(14));
    return CompareValues(left.trimmed(), right.trimmed(), comparison);
}

std::optional<EntryFault> faultOnPage(TypedDocument &document, int page, const QList<FieldPosition> &typedNow)
{
    const auto data = document.ParsePage(page);
    if (!data)
        return EntryFault{{page, 1, 0}, data.error().text};
    const PageLayout &layout = (*data)->layout();
    const QDateTime now = QDateTime::currentDateTime();
    RecordValues values(**data, now, page + 1, document.pageCount(), 1);
    for (values.record = 1; values.record <= layout.page.cells(); ++values.record) {
        if (!(*data)->hasRecord(values.record))
            continue;
        const RecordChecks checks(layout, values, typedNow);
        for (int slot = 0; slot < int(layout.fields.size()); ++slot)
            if (const QString fault = checks.faultOf(slot); !fault.isEmpty()) {
                if (document.holdsDefaults(page, values.record))
                    break;
                return EntryFault{{page, values.record, slot}, fault};
            }
    }
    return {};
}

std::optional<EntryFault> faultInDocument(TypedDocument &document, const std::function<bool(int)> &goOn)
{
    for (int page = 0; page < document.pageCount() && goOn(page); ++page)
        if (auto fault = faultOnPage(document, page))
            return fault;
    return {};
}
