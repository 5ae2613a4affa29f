#pragma once

#include "controls/form.h"
#include "editor/pageeditor.h"
#include "formats/condition.h"

class QListWidget;

// How the current field of the page is typed in data entry: label, instructions, allowed values or rules, range.
class TFrmDataEntry : public Form
{
public:
    explicit TFrmDataEntry(PageEditor &editor, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void listFields();
    Result<> includeRule();
    Result<> changeRules();
    Result<> tryRule(const RuleText &rule) const;

    PageEditor &editor;
    Dataset &fields;
    std::vector<QWidget *> whenTyped;
    QLineEdit *rangeMin = nullptr;
};

using RuleTrial = std::function<Result<>(const RuleText &)>;

// One validation rule. One that can't be worked out would stop everybody in data entry.
class TFrmIncFormulasCampo : public Form
{
public:
    TFrmIncFormulasCampo(RuleText &rule, const QString &title, const RuleTrial &trial, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    RuleText &rule;
    QLineEdit *right = nullptr;
};

// The rules of a field, as the lines that its row keeps.
class TFrmExcFormulaCampo : public Form
{
public:
    TFrmExcFormulaCampo(QStringList &rules, RuleTrial trial, QWidget *owner = nullptr);

private:
    Result<> change();
    void show(int row);

    QStringList lines;
    const RuleTrial trial;
    QListWidget *list;
};

// The part that a field plays among the keys of its page: "PK", "AK1" to "AK9", or none.
class TFrmKey : public Form
{
public:
    explicit TFrmKey(QString &code, QWidget *owner = nullptr);
};
