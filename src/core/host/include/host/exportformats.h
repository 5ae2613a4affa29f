#pragma once

#include "host/runparameters.h"

#include <QString>

#include <array>

// What is known of the export formats: a row each, in the order of their numbers. A new one needs its row here, and in
// output what writes its kind.

struct ExportKind // what is said while files of a kind are made, and afterwards
{
    const char16_t *writing = u"", *failed = u"", *cancelled = u"";
    const char16_t *done = u"", *sent = u"";
};
inline constexpr ExportKind DataFiles{.writing = u"Exportando Arquivo de Dados ",
                                      .failed = u"Erro na gravação do arquivo de dados: ",
                                      .cancelled = u"Exportação de Arquivo de dados cancelada.",
                                      .done = u"Arquivo de dados exportado com sucesso!",
                                      .sent = u"Arquivo de dados exportado com sucesso!"};
inline constexpr ExportKind Pictures{.done = u"Páginas exportadas com sucesso!",
                                     .sent = u"Páginas exportadas com sucesso!"};
inline constexpr ExportKind PdfFiles{.writing = u"Gerando Arquivo ",
                                     .failed = u"Erro na exportação do Arquivo PDF: ",
                                     .cancelled = u"Exportação de Arquivo PDF cancelada.",
                                     .sent = u"Arquivo(s) PDF exportado com sucesso!"}; // it lies where it was wanted
inline constexpr ExportKind Archives{.writing = u"Exportando Arquivo QDX ",
                                     .failed = u"Erro na exportação do Arquivo QDX: ",
                                     .cancelled = u"Exportação de Arquivo QDX cancelada.",
                                     .done = u"Arquivo QDX exportado com sucesso!",
                                     .sent = u"Arquivo QDX exportado com sucesso!"};

struct ExportFormatRow
{
    ExportFormat format;
    const ExportKind &kind;
    const char *extension;
    const char16_t *help;           // behind its number
    const char16_t *choice;         // in the export dialog
    const char16_t *title, *filter; // of the file dialog; of pictures the beginning of their names is asked for
    const char16_t *parcel;         // what goes to a mail address or a server

    bool isPicture() const { return &kind == &Pictures; }
    bool isArchive() const { return &kind == &Archives; }
};

inline constexpr std::array<ExportFormatRow, 6> exportFormats{{
    {ExportFormat::Data, DataFiles, "txt", u"exporta os dados", u"Arquivo de &Dados", u"Arquivo de Exportação",
     u"Arquivos de Dados (*.txt)|*.txt", u"Arquivo Texto"},
    {ExportFormat::Bmp, Pictures, "bmp", u"páginas BMP", u"Páginas no Formato BitMap",
     u"Prefixo do Arquivo de Exportação (BMP)", u"*.bmp|*.bmp", u"Arquivos BMP"},
    {ExportFormat::Gif, Pictures, "gif", u"GIF", u"Páginas no Formato GIF", u"Prefixo Arquivo de Exportação (GIF)",
     u"*.gif|*.gif", u"Arquivos GIF"},
    {ExportFormat::Pdf, PdfFiles, "pdf", u"PDF", u"Arquivo &PDF", u"Arquivo de Exportação (PDF)",
     u"Arquivos PDF (*.pdf)|*.pdf", u"Arquivo PDF"},
    {ExportFormat::Qdx, Archives, "qdx", u"documento QDX", u"Arquivo QDX File", u"Arquivo QDX (Lumivarta Viewer)",
     u"Documentos (*.qdx)|*.qdx", u"Arquivo QDX"},
    {ExportFormat::QdxData, Archives, "qdx", u"QDX sem projeto", u"Arquivo QDX Dados",
     u"Arquivo QDX (Lumivarta Viewer)", u"Documentos (*.qdx)|*.qdx", u"Arquivo QDX"},
}};
static_assert(exportFormats.size() == size_t(ExportFormat::Last) + 1);
static_assert([] {
    for (size_t i = 0; i < exportFormats.size(); ++i)
        if (exportFormats[i].format != ExportFormat(i))
            return false;
    return true;
}());

// The data file stands for a format that wasn't given.
inline const ExportFormatRow &rowOf(ExportFormat format)
{
    return exportFormats[format == ExportFormat::None ? 0 : size_t(format)];
}
