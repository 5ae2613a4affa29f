#pragma once

#include <QValidator>

// A copied text as a field of one line takes it: lines and cells are joined with blanks.
QString oneLine(const QString &copied);

// What no file of the system can hold is refused while it is typed, not lost later. Where capitals are asked
// for, what is typed turns into them.
class TextRule : public QValidator
{
public:
    explicit TextRule(QObject *owner, bool capitals = false) : QValidator(owner), capitals(capitals) {}
    State validate(QString &text, int &caret) const override;

private:
    const bool capitals;
};

// Names of pages and fields: capitals, digits and "_", a letter first.
class NameRule : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString &text, int &) const override;
};

// Texts that stand in single quotes somewhere can't hold one.
class QuotelessRule : public TextRule
{
public:
    using TextRule::TextRule;
    State validate(QString &text, int &caret) const override;
};

// Letters that a name can't hold are dropped while it is typed.
class NameLettersRule : public TextRule
{
public:
    NameLettersRule(QObject *owner, QString dropped, bool capitals = false)
        : TextRule(owner, capitals), dropped(std::move(dropped))
    {
    }
    State validate(QString &text, int &caret) const override;

private:
    const QString dropped;
};

// What numbers consist of: see platform/typednumber.h.
class NumberRule : public QValidator
{
public:
    using QValidator::QValidator;
    State validate(QString &text, int &) const override;
    static bool mayBegin(QStringView text); // a number, perhaps unfinished or wrong
};
