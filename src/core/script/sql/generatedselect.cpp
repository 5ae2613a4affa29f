#include "platform/text.h"
#include "script/scriptfile.h"
#include "sql/command.h"
#include "sql/scanner.h"

static const QString prefix = QStringLiteral("Erro de Execução do SQL Command\r\n\r\n");

// Names come from the caller and stand in the text of the command: nothing but a name gets there.
static Result<> checkName(const QString &name)
{
    if (isSqlName(name))
        return {};
    return Error{prefix + "Nome não permitido: " + name};
}

// Columns, each with or without ASC or DESC.
static Result<QString> checkedOrder(const QString &order)
{
    QStringList parts;
    for (const QString &part : QString(order).replace(u';', u',').split(u',')) {
        const QStringList words = part.simplified().split(u' ');
        const QString direction = upper(words.value(1));
        if (words.size() > 2 || (words.size() == 2 && direction != u"ASC" && direction != u"DESC"))
            return Error{prefix + "Ordenação não permitida: " + part};
        if (const auto good = checkName(words[0]); !good)
            return good.error();
        parts += words.join(u' ');
    }
    return parts.join(u", ");
}

// A memo is read in slices of 255 characters, NAME$1 to NAME$8; the reader of the rows joins them.
static QStringList columnsOf(const QString &name, bool memo, int partition)
{
    QStringList columns;
    if (!memo) {
        columns += name;
        if (name == u"CODORDEM_LOTE")
            columns += QStringLiteral("floor(%1) as PARTITION_LOTE").arg(partition);
    }
    for (int slice = 0; memo && slice < 8; ++slice)
        columns += QStringLiteral("substring(%1,%2,255) as \"%1$%3\"").arg(name).arg(slice * 255 + 1).arg(slice + 1);
    return columns;
}

Result<BoundCommand> generatedSelect(const QStringList &extVars, const SqlOpener &open)
{
    const auto variable = [&extVars](const QString &name) {
        const auto parameter = ExternalParameter::fromValue({}, valueNamed(extVars, name));
        return parameter.type == u"INTEGER" ? QString::number(parameter.integer()) : parameter.text();
    };
    const QString given = variable("EMPRESA"), application = variable("APLICACAO"), remittance = variable("REMESSA");
    const qsizetype at = given.indexOf(u'@');
    const QString company = at < 0 ? given : given.left(at).trimmed();
    const int partition = at < 0 ? 1 : intOr(given.mid(at + 1), 1);
    const struct
    {
        const QString &name;
        const char *missing;
    } parts[] = {{company, "Empresa não foi informada"},
                 {application, "Aplicação não foi informada"},
                 {remittance, "Remessa não foi informada"}};
    for (const auto &part : parts) {
        if (part.name.isEmpty())
            return Error{prefix + QString(part.missing)};
    }
    for (const auto &part : parts) {
        if (const auto good = checkName(part.name); !good)
            return good.error();
    }

    const Error unknown{prefix + "Campos da Tabela Remessa não foram identificados"};
    const auto fields =
        open({QStringLiteral("select nome_field,type_field from cad_tipodoc_fields where empresa_id = :empresa "
                             "and tipodoc_id = :aplicacao order by origem_field, ordem_field"),
              {company, application}});
    if (!fields)
        return unknown;
    QStringList columns;
    for (;;) {
        const auto more = (*fields)->next();
        if (!more)
            return unknown;
        if (!*more)
            break;
        const QString name = upper((*fields)->value(0).toString()).trimmed();
        if (const auto good = checkName(name); !good)
            return good.error();
        columns += columnsOf(name, (*fields)->value(1).toString().trimmed() == u"Memo", partition);
    }
    if (columns.isEmpty())
        return unknown;

    BoundCommand select;
    select.text = "select " + columns.join(u", ") + " from REM_" + company + u'_' + application + u'_' + remittance;
    const int lot = intOr(variable("LOTE"), 0), order = intOr(variable("ORDEM_LOTE"), 0);
    if (lot != 0) {
        select.text += " where COD_LOTE = :lote";
        select.values += lot;
        if (order != 0) {
            select.text += " and CODORDEM_LOTE = :ordem";
            select.values += order;
        }
    }
    if (const QString wanted = variable("ORDENACAO"); !wanted.isEmpty()) {
        const auto sorted = checkedOrder(wanted);
        if (!sorted)
            return sorted.error();
        select.text += " order by " + *sorted;
    }
    return select;
}
