#pragma once

#include "editor/pageeditor.h"

// Fields as text: on the clipboard, in ".dob" files, and from a plain list of columns.

// Without keys, codes and order, which belong to the page.
QString fieldSetText(const std::vector<FieldRecord> &fields);

// The print mask of a field, for another one.
QString maskText(const QString &mask);
Result<QString> readMaskText(const QString &text);

struct FieldSet
{
    std::vector<FieldRecord> fields;
    QStringList leftOut; // what could not be read or added, and why
    QStringList renamed; // "CLIENTE agora é CLIENTE1": rules and scripts may know the first name
};
Result<FieldSet> readFieldSet(const QString &text);
// A field in each line: "NAME|TYPE|SIZE|DECIMALS".
FieldSet readFieldList(const QString &text);

// Behind the other fields of the page, under names that are free there.
Result<> addFields(PageEditor &editor, FieldSet &set);
