#pragma once

#include "formats/bankslips.h"
#include "platform/result.h"

// The contents of a bank object while a person puts them together: which bank, for a text which kind, and what each
// item takes its value from. Every error is for a message box and leaves everything as it was.
class BankList
{
public:
    // The stored list; empty for a new object. What the library no longer offers becomes its first bank or kind.
    static Result<BankList> open(QStringView stored, BankText::Mode mode, const BankLibrary &library = bankSlips());

    const QStringList &banks() const { return offeredBanks; }
    const QStringList &kinds() const { return offeredKinds; } // of the chosen bank; none for a barcode
    const QString &bank() const { return chosenBank; }
    const QString &kind() const { return chosenKind; }

    // Another bank or kind starts with items that have no value: ask first when hasAssociations() says so.
    bool hasAssociations() const;
    Result<> chooseBank(const QString &name);
    Result<> chooseKind(const QString &name);

    qsizetype size() const { return lines.size(); }
    const QString &line(qsizetype item) const { return lines[item]; } // as it is shown, in columns
    BankItem item(qsizetype item) const { return BankItem::parse(lines[item]); }
    void associate(qsizetype item, const QString &association); // "[FIELD]", a fixedBankValue(), or nothing

    // The items as the library has them now; those that it still has keep their values.
    Result<> refresh();

    // The first item whose field the page doesn't have, or -1; the message names the field.
    qsizetype missingField(const QStringList &fieldsOfPage, QString &message) const;

    QString text() const; // to be stored

private:
    using Function = bool (BankLibrary::*)(QStringList &) const;
    Result<QStringList> ask(Function function, QStringList list) const;
    Result<> build(const QString &bank, const QString &kind, const QStringList &kinds);

    const BankLibrary *slips = nullptr;
    BankText::Mode mode = BankText::Text;
    QStringList offeredBanks, offeredKinds, lines;
    QString chosenBank, chosenKind;
};
