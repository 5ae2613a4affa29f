#pragma once

#include "controls/form.h"
#include "script/scriptfile.h"
#include "scripted/sqllogin.h"

class QListWidget;
class TDateEdit;

// A variable whose value a run asks for or is given.
class Tfrmincvar : public Form
{
public:
    // Without a variable, a new one whose name is none of those used. A text may take its values from the rows of a
    // database.
    explicit Tfrmincvar(const QStringList &used, const ExternalParameter *edited = nullptr, QWidget *owner = nullptr,
                        const std::function<SqlLogin()> &login = {});
    QString line() const;

protected:
    void refresh() override;

private:
    Result<> check();
    bool isWhole() const;

    ExternalParameter variable;
    const QStringList used;
    const bool isNew;
    int type = 0, shownType, asked = 0, upper = 0, size = 8;
    double number = 0;
    QLineEdit *vtnome, *vtdesc;
    QLineEdit *Edit1;
    QSpinBox *vtdec;
    TNumEdit *NumEdit1;
    TDateEdit *DateEdit1;
    QLabel *Label5;
};

// The list "Variáveis Externas" with what can be done to it.
class ExternalVariables : public QWidget
{
    Q_OBJECT
public:
    explicit ExternalVariables(QWidget *owner = nullptr);

    const QStringList &lines() const { return ExtParLines; }
    void setLines(const QStringList &lines);
    std::function<SqlLogin()> login; // of a script that reads a database
    bool keepsFixedOnes = false;     // those of a DOZORUVOROR script can't be changed or excluded

signals:
    void changed();
    void chosen(const QString &name); // double-clicked

private:
    Result<> include();
    Result<> exclude();
    Result<> edit();
    Result<> move(int by);
    Result<> check(const QString &refusal) const;

    QStringList ExtParLines;
    QListWidget *ListBox2;
};
