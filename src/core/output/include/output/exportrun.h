#pragma once

#include "output/deliveries.h"
#include "output/pageoutput.h"

#include <variant>

// A PDF for each document, named after what one of its fields holds, with a prefix if there is one.
struct NamedDocuments
{
    QString field; // "[NOME]"
    QString prefix;
    QString folder;                     // where they are put
    std::optional<FtpCommand> server{}; // or sent to, there into the folder of its remote path
};

// A picture of each page of one layout, named after one of its fields and put into the folder of the run's location.
struct NamedPages
{
    QString page, field, prefix;
};

// Where an export goes when a dialog has asked for it. Nothing: as the location of the run says, a file or an address.
using ExportTarget = std::variant<std::monostate, FtpCommand, MailCommand, NamedDocuments, NamedPages>;

// Whether each document has a file or a mail of its own.
bool isByDocument(const ExportTarget &target);

// Exports pages of the loaded document as the run asks for it, without a window: as data file, pictures, PDF or
// document archive, into one file, one for every few pages, or one for each document that is sent. A failure is in the
// log, and leaves files that were there as they were.
RunResult exportDocument(DocumentRun &document, ProjectSession &session, const ExportTarget &target = {},
                         const QString &attachmentName = {});

// The name of an exported file with the extension of its type, when it may be written there.
Result<QString> exportFile(const Host &host, const QString &workFolder, const QString &name);
QString exportExtension(ExportFormat format); // "pdf"

// A text that names a file: without what file systems give a meaning to.
QString MakeFileNameSafe(const QString &text);

// Pages counted from 1.
struct PageRange
{
    int first = 1, last = 1;
    bool operator==(const PageRange &) const = default;
};

// The documents of a range. One begins with a page that has a key and goes on while the key stays the same or is
// empty; a page without a key that continues nothing is a document of its own. Of pages whose key was left blank, only
// the address tells whose they are. Copies stay with their page.
std::vector<PageRange> documentsByKey(const PageIndex &index, PageRange range,
                                      const std::function<bool(int page)> &isAddressedAsBefore = {});

// The files of an export with a number of pages for each: the pages that count, from their first to their last.
std::vector<PageRange> splitPages(PageRange range, int pagesEach, bool even, bool odd);
