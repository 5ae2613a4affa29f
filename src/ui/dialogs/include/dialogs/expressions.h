#pragma once

#include "controls/form.h"
#include "formats/expressioncheck.h"

class QListWidget;

// Puts an expression together from fields, variables, constants and functions, and checks it: an expression that is
// confirmed can be worked out. The fields are those of the page.
class TFrmDigitaTextExpresson : public Form
{
public:
    TFrmDigitaTextExpresson(QString &expression, const QList<FieldSlot> &fields,
                            ExpressionUse use = ExpressionUse::Text, QWidget *owner = nullptr);

private:
    void operators();
    void constants();
    QListWidget *list(const QString &name, const QString &caption, const QStringList &items,
                      const std::function<Result<>(int row)> &include, const QString &nothing);
    void insert(const QString &text, int caretBack = 0);
    Result<> includeFunction(const QString &function);
    Result<> test();

    QString &expression;
    const QList<FieldSlot> fields;
    const ExpressionUse use;
    QPlainTextEdit *edexpressao;
    QString constant;
    int constantType = 0; // String, Numeric, Float
    QLineEdit *edconstant = nullptr;
};

// The condition text of an IIF object.
class TFrmdigitaiif : public Form
{
public:
    TFrmdigitaiif(QString &condition, const QList<FieldSlot> &fields, QWidget *owner = nullptr);

private:
    void part(const QString &caption, const QString &name, const QString &builder, QString &value, ExpressionUse use);
    Result<> test();

    ConditionText parts;
    const QList<FieldSlot> fields;
    std::vector<QPlainTextEdit *> memos; // as ConditionMistake::Part counts them
};
