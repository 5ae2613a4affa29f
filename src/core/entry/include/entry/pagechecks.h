#pragma once

#include "entry/typeddocument.h"

// What is wrong with a value that was typed, and where it stands.
struct EntryFault
{
    FieldPosition at;
    QString text;
};

// The mandatory fields and the rules of a page, which may compare one field with another. A label that still holds its
// defaults was not filled in, and is not asked about. Only what is typed now has to fit today's date.
std::optional<EntryFault> faultOnPage(TypedDocument &document, int page, const QList<FieldPosition> &typedNow = {});

// The first fault of all pages. The work is told each page, and may end the search by answering false.
std::optional<EntryFault> faultInDocument(TypedDocument &document, const std::function<bool(int page)> &goOn);

// Whether a rule between two worked-out texts holds: signed numbers of any length, and the check digits of a CPF or
// CGC that lost its leading zeros.
bool ruleHolds(QString left, const QString &comparison, QString right);
