#pragma once

#include "store/records.h"

// The two texts that describe a project's data to the rest of the family.

// The pages in their order, and after each its fields in the order of the record:
//     PROJECT=VENDAS,F
//     PAGE=NOTA,N,2,1,1,1,1                    first pages only, rows, columns, copies, page code, order
//     FIELD=NOTA,VALOR,FLOAT,12,1,2,PK         type, size, lines, decimals, key
QByteArray layoutIndex(const ProjectContent &project);

// A data file of one document with the sample values of the required fields; the others are empty.
QByteArray sampleDataFile(const ProjectContent &project);
