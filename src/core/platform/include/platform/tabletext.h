#pragma once

#include "platform/table.h"

// A table as text, for those who read, edit and compare it. The file is called like the table: Alignment.table.
//
//     # Lines like this one are comments. The columns of the key come first.
//     columns
//         DRIVERNAME  text 128  key
//         TAMMAXX     long
//     # What a row has that says nothing else:
//         DUPLEX      short  = 1
//         PAPERNAMES  memo 10
//     index IE1PDRIVERS = TAMMAXX;DUPLEX
//
//     rows
//     DRIVERNAME       | TAMMAXX
//     Lumivarta Driver | 5080
//     # Columns that have no place in the line, and further lines of a text:
//         PAPERNAMES = A4
//         | Letter
//
// Types: text, date, short, long, number, logical, memo, graphic. Dates are written 2024-02-29, logical values true and
// false, pictures as the name of a file beside the text. Nothing at all is null; as the first value of a line it is
// written "". Quotes keep blanks at the ends of a text. \x7C is the character with this number: needed for "|" between
// the cells of a line and for control characters.
Result<TablePointer> readTableText(const QString &path);
