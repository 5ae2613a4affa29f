#pragma once

#include "controls/form.h"
#include "script/sqlsession.h"

#include <QTimer>

class OpenDatabase;
class QTableWidget;
struct SqlLogin;

// The rows that a script will read: those of its main command, and of one of the details for the row in front.
class TFrmSql : public Form
{
public:
    TFrmSql(const SqlLogin &login, const SqlSection &sql, const QStringList &ExtParLines, int detail,
            QWidget *owner = nullptr);
    ~TFrmSql() override;
    Result<> load();

protected:
    void refresh() override;

private:
    Result<> readRows();
    void RunDetail();

    const std::unique_ptr<SqlLogin> login;
    const SqlSection sql;
    const QStringList ExtParLines;
    const std::unique_ptr<OpenDatabase> database;
    QList<QVariantList> rows; // of the upper grid
    bool hasMore = false, asking = false;
    int detail;
    QTimer soon; // whoever runs through the rows waits for none of them
    QTableWidget *DBGrid1, *DBGrid2;
    QPushButton *more;
};
