/*
 * Lets the user choose, from the company down to a record in a lot, what a remittance script
 * reads, and turns that into external parameters. The table of parts drives the form, and its rows
 * must stand in the order of TFrmParDozoruvoror::Part. pick() demands the parts above the wanted
 * one, runs that part's query with them and offers the first column in TFrmLVDBMselecao. take()
 * prepares the command to learn its columns and only then writes to the caller's section and
 * parameters, so a cancelled or failed dialog leaves both as they were.
 */
#include "platform/messages.h"
#include "platform/text.h"
#include "scripted/sqldialogs.h"
#include "sqlwork.h"

#include <QListWidget>
#include <QRegularExpressionValidator>

namespace {

// The external parameters that hold the parts, and what asks the database for the values of each.
const struct
{
    // The line breaks off where the value belongs; pick() and external() append it.
    const char *name, *line;
    // 0 stands for a text that is not padded.
    int digits; // of a number
    // Lot and Place have no message for a missing value because require() is not called with a
    // count that reaches them.
    const char *title, *missing, *query;
} parts[] = {
    {"EMPRESA", "EMPRESA=$STRING,50,0,,", 0, "Empresas", "Empresa não foi informada",
     "select empresa_id from cad_empresas order by empresa_id"},
    {"APLICACAO", "APLICACAO=$STRING,50,0,,", 0, "Aplicações", "Aplicação não foi informada",
     "select tipodoc_id from cad_tipodoc where empresa_id = :EMPRESA order by tipodoc_id"},
    {"REMESSA", "REMESSA=$STRING,50,0,,", 6, "Remessas", "Remessa não foi informada",
     "select cod_remessa from cad_remessas where empresa_id = :EMPRESA and tipodoc_id = :APLICACAO "
     "order by cod_remessa"},
    {"ORDENACAO", "ORDENACAO=$STRING,50,0,,", 0, "Ordenação", "Ordenação não foi informada",
     "select conteudo_indice from cad_tipodoc_indices where empresa_id = :EMPRESA and tipodoc_id = :APLICACAO "
     "order by ordem_indice"},
    {"LOTE", "LOTE=@INTEGER,14,4,Código do Lote,", 4, "Lotes", "",
     "select cod_lote from cad_lotes where empresa_id = :EMPRESA and tipodoc_id = :APLICACAO and "
     "cod_remessa = :REMESSA order by cod_lote"},
    {"ORDEM_LOTE", "ORDEM_LOTE=@INTEGER,14,8,Ordenação do Registro no Lote,", 8, "", "", ""},
};

// "12" with a count of 6 becomes "000012". A longer number is not cut.
QString digits(const QString &value, int count)
{
    return QString::number(intOr(value.trimmed(), 0)).rightJustified(count, u'0');
}

// "IDX_NOME (NOME,CIDADE)" sorts by NOME;CIDADE.
QString orderOf(const QString &index)
{
    // A text without a parenthesis gives an empty order.
    return index.section(u'(', 1).section(u')', 0, 0).replace(u',', u';');
}

// A memo comes in eight columns, and the script sees only the first.
QStringList variablesOf(const SqlRows &rows)
{
    QStringList lines;
    for (const SqlRows::Column &column : rows.columns()) {
        const qsizetype piece = column.name.indexOf(u'$');
        // The limit keeps a name that ends in "$" within its bounds; the character is then the "$"
        // itself and counts as no piece number. "obs$1" is listed as OBS, while "obs$2" to "obs$8"
        // are passed over.
        const QChar number = piece < 0 ? QChar() : column.name.at(qMin(piece + 1, column.name.size() - 1));
        if (number >= u'2' && number <= u'8')
            continue;
        lines += (number == u'1' ? upper(column.name.left(piece)) : column.varName) + "=" + column.type;
    }
    return lines;
}

} // namespace

TFrmLVDBMselecao::TFrmLVDBMselecao(const QString &title, const QStringList &items, QString &chosen, QWidget *owner)
    : Form(title, owner)
{
    auto *list = new QListWidget(this);
    list->addItems(items);
    // An earlier choice that is not among the items gives -1, so no row is current and confirming
    // reports that nothing was selected.
    list->setCurrentRow(int(items.indexOf(chosen)));
    field("ListBox1", {}, list);
    QPushButton *ok = confirm("Button1", "Con&Firma", [list, &chosen]() -> Result<> {
        if (!list->currentItem())
            return Error{"Nenhum item foi selecionado"};
        chosen = list->currentItem()->text();
        return {};
    });
    cancel("Button2", "&Cancela");
    connect(list, &QListWidget::itemDoubleClicked, ok, &QPushButton::click);
}

TFrmParDozoruvoror::TFrmParDozoruvoror(SqlSection &sql, QStringList &ExtParLines, QWidget *owner)
    : Form("Parâmetros do SQL Command", owner), sql(sql), edited(sql), ExtParLines(ExtParLines)
{
    for (size_t i = 0; i < Parts; ++i) {
        const auto variable =
            ExternalParameter::fromValue(parts[i].name, valueNamed(ExtParLines, QString(parts[i].name)));
        // Lot and Place are integers in which 0 means none and shows as an empty box; a lot of 12
        // shows as "0012". The parts before them are texts, put in capitals.
        if (i >= Lot)
            values[i] =
                variable.integer() > 0 ? digits(QString::number(variable.integer()), parts[i].digits) : QString();
        else
            values[i] = upper(variable.text());
    }
    // An empty remittance must skip the padding, or it would turn into "000000" and pass for a
    // chosen one.
    if (!values[Remittance].isEmpty())
        values[Remittance] = digits(values[Remittance], parts[Remittance].digits);

    beginLine("Alias / String de Conexão");
    text("Edit5", {}, edited.connection)->setReadOnly(true);
    button("SpeedButton3", "...", [this] {
        return chooseConnection(this, ScriptKind::Dozoruvoror, edited.connection);
    })->setToolTip("Escolher a conexão");
    button("SpeedButton4", "Limpar", [this]() -> Result<> {
        edited.connection.clear();
        // The values were read through the connection that is being dropped, so they go with it.
        values.fill({});
        return {};
    });
    endLine();
    part(Company, "Empresa", "vtempresa", "SpeedButton5", "SpeedButton6");
    part(Application, "Aplicação", "vtapp", "SpeedButton7", "SpeedButton8");
    part(Remittance, "Código da Remessa", "vtremessa", "SpeedButton9", "SpeedButton10");
    part(Order, "Ordenação", "vtordenacao", "SpeedButton11", "SpeedButton12");
    part(Lot, "Código do Lote", "vtlote", "SpeedButton13", "SpeedButton14");
    part(Place, "Ordem do Registro no Lote", "vtordemlote", nullptr, "SpeedButton15");
    confirm("Button5", "Con&Firma", [this] { return take(); });
    cancel("Button6", "&Cancela");
}

// Builds the row of one part. With a pick button the box is read-only and filled by pick();
// without one the number is typed, limited to digits and to the width in the table.
void TFrmParDozoruvoror::part(Part part, const QString &caption, const char *edit, const char *pick, const char *clear)
{
    beginLine(caption);
    QLineEdit *made = edits[part] = capitals(edit, {}, values[part]);
    if (pick) {
        made->setReadOnly(true);
        button(pick, "...", [this, part] { return this->pick(part); })->setToolTip("Escolher: " + caption);
    } else {
        made->setMaxLength(parts[part].digits);
        made->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), made));
        made->setInputMethodHints(Qt::ImhPreferNumbers);
        onLeave(made, [this, part]() -> Result<> {
            // Leaving the box with nothing or zeros in it clears the part; a 5 in the record order
            // becomes "00000005".
            const bool isNone = intOr(values[part], 0) == 0;
            values[part] = isNone ? QString() : digits(values[part], parts[part].digits);
            return {};
        });
    }
    // What was chosen below it belongs to another value.
    button(clear, "Limpar", [this, part]() -> Result<> {
        std::fill(values.begin() + part, values.end(), QString());
        edits[part]->setFocus();
        return {};
    });
    endLine();
}

Result<> TFrmParDozoruvoror::require(int count)
{
    for (int i = 0; i < count; ++i)
        if (values[size_t(i)].trimmed().isEmpty()) {
            edits[size_t(i)]->setFocus();
            return Error{parts[i].missing};
        }
    return {};
}

Result<> TFrmParDozoruvoror::pick(Part part)
{
    // The count excludes the part itself, so exactly the parts above it are demanded.
    if (auto complete = require(part); !complete)
        return complete;
    QStringList given;
    // The parts above are passed on even where the query does not name them, as with ORDENACAO for
    // the lots.
    for (int i = 0; i < part; ++i)
        given += QString(parts[i].line) + values[size_t(i)];
    const auto found = firstColumn(this, {edited.user, edited.password, edited.connection}, parts[part].query, given);
    if (!found) {
        Error error = found.error();
        error.text.replace("Erro de Execução do SQL Command", "Erro de Acesso ao Banco de Dados");
        return error;
    }
    QStringList items = *found;
    // Orders and lots are put into the form that values keeps, so the dialog can find the present
    // choice among them.
    for (QString &item : items)
        item = part == Order ? orderOf(item) : part == Lot ? digits(item, parts[part].digits) : item;
    if (TFrmLVDBMselecao(parts[part].title, items, values[part], this).exec() != QDialog::Accepted)
        return {};
    // Remittances are offered as the database returns them and get their leading zeros here.
    if (parts[part].digits > 0)
        values[part] = digits(values[part], parts[part].digits);
    edits[part]->setFocus();
    return {};
}

// Replaces the lines of parameters that the script already has; a part without such a line is not
// added. The numbers lose their padding, "0012" becoming 12, and an empty one is written as 0.
QStringList TFrmParDozoruvoror::external() const
{
    QStringList lines = ExtParLines;
    for (size_t i = 0; i < Parts; ++i)
        if (const qsizetype line = lineNamed(lines, QString(parts[i].name)); line >= 0)
            lines[line] = parts[i].line + (i >= Lot ? QString::number(intOr(values[i], 0)) : values[i].trimmed());
    return lines;
}

Result<> TFrmParDozoruvoror::take()
{
    if (edited.connection.trimmed().isEmpty())
        return Error{"Alias / String de Conexão não foi informada"};
    // This message comes up only when company and application are filled in. Otherwise
    // require(Lot) below names the first part that is missing.
    if (values[Remittance].trimmed().isEmpty() && require(Remittance)) {
        edits[Remittance]->setFocus();
        return Error{"Código da Remessa não foi informado"};
    }
    // Covers company, application, remittance and order. Lot and Place may stay empty.
    if (auto complete = require(Lot); !complete)
        return complete;
    const QString command = scriptKindName(ScriptKind::Dozoruvoror);
    const QStringList lines = external();
    const auto columns = askDatabase<QStringList>(
        this, {edited.user, edited.password, edited.connection}, [=](SqlSession &session) -> Result<QStringList> {
            if (auto opened = session.PrepareSqlCommand(command, lines); !opened)
                return opened.error();
            return variablesOf(*session.mainRows());
        });
    if (!columns)
        return columns.error();
    // The command consists of the name of the script kind alone, since the parameters say which
    // documents are meant.
    edited.commands[0] = {{command}, edited.commands[0].withKnownTypes(*columns)};
    sql = edited;
    ExtParLines = lines;
    return {};
}
