#pragma once

#include "pdf/pdfcontent.h"
#include "pdf/pdffile.h"

// Puts a font with the characters that were used into the file.
void writePdfFont(PdfFile &file, int object, const PdfUses::Font &font);
