#pragma once

#include <QString>

// What people copy from web pages, mails, PDFs and spreadsheets, as they would have typed it.

// Accents join their letters, foreign blanks, dashes and ligatures become plain ones, and signs that nobody sees go,
// soft hyphens among them: a page would show these. What no file of the system can hold even then stays, to be refused.
QString plainText(const QString &copied);

// "(R$ 1 234,50)" becomes "-1234,50". Any other text stays, and so do two cells, 1 and 300.
QString plainAmount(const QString &copied);
