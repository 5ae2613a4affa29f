#include "scripted/sqlviewer.h"

#include "sqlwork.h"

#include <QComboBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QSplitter>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

constexpr int RowsAtOnce = 500;

// Rows as they leave the thread of the database.
struct Fetched
{
    QStringList headings{};
    QList<QVariantList> rows{};
    QList<QStringList> texts{};
    bool hasMore = false;
};

Result<Fetched> fetch(SqlRows &from)
{
    Fetched found;
    for (const SqlRows::Column &column : from.columns())
        found.headings += column.name;
    while (found.rows.size() < RowsAtOnce) {
        const auto more = from.next();
        if (!more)
            return more.error();
        if (!*more)
            return found;
        found.rows += from.values();
        QStringList texts;
        for (int i = 0; i < int(from.columns().size()); ++i)
            texts += from.text(i);
        found.texts += texts;
    }
    found.hasMore = true;
    return found;
}

QTableWidget *newGrid(QWidget *owner, const char *name)
{
    auto *grid = new QTableWidget(owner);
    grid->setObjectName(name);
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setSelectionBehavior(QAbstractItemView::SelectRows);
    grid->setSelectionMode(QAbstractItemView::SingleSelection);
    grid->setTabKeyNavigation(false);
    grid->verticalHeader()->setDefaultSectionSize(grid->fontMetrics().height() + 6);
    grid->setMinimumSize(80 * grid->fontMetrics().averageCharWidth(), 120);
    return grid;
}

void append(QTableWidget *grid, const Fetched &found)
{
    if (grid->columnCount() == 0) {
        grid->setColumnCount(int(found.headings.size()));
        grid->setHorizontalHeaderLabels(found.headings);
    }
    int row = grid->rowCount();
    grid->setRowCount(row + int(found.texts.size()));
    for (const QStringList &texts : found.texts) {
        for (int column = 0; column < texts.size(); ++column)
            grid->setItem(row, column, new QTableWidgetItem(texts[column]));
        ++row;
    }
}

void empty(QTableWidget *grid)
{
    grid->setRowCount(0);
    grid->setColumnCount(0);
}

} // namespace

TFrmSql::TFrmSql(const SqlLogin &login, const SqlSection &sql, const QStringList &ExtParLines, int detail,
                 QWidget *owner)
    : Form("SQL", owner), login(std::make_unique<SqlLogin>(login)), sql(sql), ExtParLines(ExtParLines),
      database(std::make_unique<OpenDatabase>()), detail(detail)
{
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    auto *splitter = new QSplitter(Qt::Vertical, this);
    const auto panel = [splitter](const QString &title) {
        auto *group = new QGroupBox(title, splitter);
        new QVBoxLayout(group);
        return group;
    };
    QGroupBox *upper = panel("SQL Command"), *lower = panel("Detail Command");
    upper->layout()->addWidget(DBGrid1 = newGrid(upper, "DBGrid1"));
    auto *ComboBox5 = new QComboBox(lower);
    ComboBox5->setObjectName("ComboBox5");
    ComboBox5->addItems({"DETAIL", "DETAIL1", "DETAIL2", "DETAIL3", "DETAIL4"});
    ComboBox5->setCurrentIndex(detail);
    lower->layout()->addWidget(ComboBox5);
    lower->layout()->addWidget(DBGrid2 = newGrid(lower, "DBGrid2"));
    splitter->setChildrenCollapsible(false);
    field("Splitter1", {}, splitter);
    more = action("btnmais", "&Mais Linhas", [this] { return readRows(); });
    finish("Button1", "&Retorna");

    soon.setSingleShot(true);
    connect(&soon, &QTimer::timeout, this, &TFrmSql::RunDetail);
    connect(DBGrid1, &QTableWidget::currentCellChanged, this, [this](int row, int, int before) {
        if (row != before)
            soon.start(50);
    });
    connect(ComboBox5, &QComboBox::currentIndexChanged, this, [this](int chosen) {
        this->detail = chosen;
        soon.start(0);
    });
}

TFrmSql::~TFrmSql() = default;

void TFrmSql::refresh()
{
    more->setEnabled(hasMore);
}

Result<> TFrmSql::load()
{
    const auto connected = database->ask<bool>(this, [login = *login](SqlSession &session) -> Result<bool> {
        if (const auto done = session.ConnectDatabase(login.user, login.password, login.connection); !done)
            return done.error();
        return true;
    });
    if (!connected)
        return connected.error().silent ? connected.error() : Error{"Erro de conexão com o banco de dados"};
    const auto opened = database->ask<bool>(
        this, [command = sql.commands[0].lines.join("\r\n"), lines = ExtParLines](SqlSession &session) -> Result<bool> {
            if (const auto done = session.PrepareSqlCommand(command, lines); !done)
                return done.error();
            return true;
        });
    if (!opened)
        return opened.error().silent ? opened.error() : Error{"Erro de execução do SQL Command"};
    return readRows();
}

Result<> TFrmSql::readRows()
{
    const auto found = database->ask<Fetched>(this, [](SqlSession &session) { return fetch(*session.mainRows()); });
    hasMore = found && found->hasMore;
    if (!found)
        return found.error();
    rows += found->rows;
    append(DBGrid1, *found);
    if (DBGrid1->currentRow() < 0)
        DBGrid1->setCurrentCell(0, 0);
    changed();
    return {};
}

// A command that can't be run shows no rows, as one that finds none.
void TFrmSql::RunDetail()
{
    if (asking) { // this row came while the database looked for another one's
        soon.start(50);
        return;
    }
    empty(DBGrid2);
    const int row = DBGrid1->currentRow();
    const QString command = sql.commands[size_t(detail) + 1].lines.join("\r\n").trimmed();
    if (row < 0 || row >= rows.size() || command.isEmpty())
        return;
    asking = true;
    const auto found = database->ask<Fetched>(
        this, [=, number = detail, lines = ExtParLines, main = rows[row]](SqlSession &session) -> Result<Fetched> {
            if (const auto opened = session.PrepareDetail(number, command, lines, &main); !opened)
                return opened.error();
            return fetch(*session.detailRows(number));
        });
    asking = false;
    if (found && !soon.isActive())
        append(DBGrid2, *found);
}
