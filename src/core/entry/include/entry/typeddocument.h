#pragma once

#include "engine/pagepainter.h"

#include <optional>

class PageLines;

// Where a value stands in a document that is typed.
struct FieldPosition
{
    int page = 0;   // from 0
    int record = 1; // label of the page, from 1
    int slot = 0;   // field, by its place in PageLayout::fields
    bool operator==(const FieldPosition &) const = default;
};

struct TypedValue
{
    int slot = 0;
    QString text; // as the data file has it; the lines of a Memo or Graphic parted by line ends
};

// The document that an operator types. Every value goes into its data file at once, so that a program that is killed
// loses none. A value replaces its own lines alone: what nobody typed stays byte for byte. Copies of a page are typed
// once, so its pages are fewer than those that are printed.
class TypedDocument
{
public:
    TypedDocument(const ProjectContent &project, const QString &workFolder, Host &host);
    ~TypedDocument();

    // What is wrong with the file has been told when the error is silent.
    Result<> open(const QString &dataFile);
    const QString &dataFile() const { return fileName; }

    const ProjectLayout &layout() const { return *project; }
    int pageCount() const { return int(pages.size()); }
    int layoutPage(int page) const { return index[pages[size_t(page)]].Page; }
    const PageLayout &pageLayout(int page) const { return project->pages[size_t(layoutPage(page))]; }
    int printedPage(int page) const { return pages[size_t(page)] + 1; } // its first copy, counted from 1
    int firstPage(int codPage) const; // the first page of this kind; 0 when there is none

    QString value(const FieldPosition &at) const;
    bool hasRecord(int page, int record) const; // labels without data are not printed
    // As a new page has it.
    QString defaultValue(const FieldPosition &at) const;
    bool holdsDefaults(int page, int record) const; // nobody has filled in this label

    // Writes values of one label, whatever their type wants. Refused is what would make the file unreadable.
    Result<> setValues(int page, int record, const std::vector<TypedValue> &values);

    // Pages begin with the default values of their fields. Those of plain-text projects are told apart by counting
    // alone, so whole documents are inserted and deleted there; pages that are printed once stay with the first.
    bool hasWholeDocuments() const { return !project->isFormatted(); }
    int behind(int page) const { return (hasWholeDocuments() ? documentOf(page).last : page) + 1; }
    Result<int> insertPage(int before, int kind = 0); // kind: position in ProjectLayout::pages; answers the new page
    Result<> deletePage(int page);

    // What leaves the program: the last labels of a sheet are left out when nobody filled them in and they would print
    // placeholders. Sheets that nobody touched stay. False when all is as in the data file, and nothing was written.
    Result<bool> writeFilled(const QString &target) const;

    Result<PageOutcome> DrawPage(int page, const PageView &view, Canvas &canvas);
    Result<const PageData *> ParsePage(int page); // its values as they print; until the next change

private:
    struct Document // of a plain-text project: its pages from first to last
    {
        int first = 0, last = 0;
    };
    struct PlainPage
    {
        int kind = 0, page = -1; // -1: a new one
    };

    Result<> load(Host &reader);
    Result<> reload();
    Result<> writeRange(qint64 from, qint64 length, const QByteArray &text);
    Result<> replaceRange(qint64 from, qint64 length, QByteArray text);
    Result<QByteArray> blockOf(int page) const;
    const PageLines *pageLines(int page) const;
    int lastFilledLabel(int page) const;
    QByteArray samplePage(int kind) const;

    bool isPrintedOnce(int kind) const { return project->pages[size_t(kind)].page.onlyFirst != 'N'; }
    Document documentOf(int page) const;
    int pageOf(const Document &document, int kind) const;
    Result<QByteArray> joined(const std::vector<PlainPage> &parts) const;
    Result<int> insertDocument(int before);
    Result<> deleteDocument(int page);
    qint64 startOf(int page) const { return index[pages[size_t(page)]].Offset; }
    qint64 endOf(int page) const { return startOf(page) + index[pages[size_t(page)]].Length; }

    Host &host;
    ProjectContent samples; // without objects: what new pages are made from
    std::unique_ptr<ProjectLayout> project;
    QString fileName;
    PageIndex index;
    std::vector<int> pages; // their places in the index
    PictureFiles pictures;
    std::optional<PagePainter> painter;
    mutable std::unique_ptr<PageLines> lines; // of the page asked for last
    mutable int linesPage = -1;
    mutable std::vector<std::unique_ptr<PageLines>> defaults; // of each kind of page
};
