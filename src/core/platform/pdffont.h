#pragma once

#include "pdfcontent.h"
#include "pdffile.h"

// Puts a font with the characters that were used into the file.
void writePdfFont(PdfFile &file, int object, const PdfUses::Font &font);
