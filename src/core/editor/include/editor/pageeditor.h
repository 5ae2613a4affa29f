#pragma once

#include "editor/designersettings.h"
#include "store/projectsession.h"

#include <QSize>

#include <unordered_map>

// What `changed` tells of.
enum class PageChange {
    Selection = 1,
    Objects = 2, // rows of the page's objects
    Page = 4,    // another page, or its own row: its size, margins and guides
    Project = 8, // the project's row, fields or pictures
    Journal = 16
};
Q_DECLARE_FLAGS(PageChanges, PageChange)
Q_DECLARE_OPERATORS_FOR_FLAGS(PageChanges)

// The open page as whoever draws a form sees it: its objects, what is selected, what can be undone. Every command on
// objects is a function that is given a PageEditor (editor/align.h, editor/zorder.h ...); windows only ask and pass on.
// Objects are named by CODOBJECT. The page is the row under ProjectSession::Page; without one there are no objects.
class PageEditor : public QObject
{
    Q_OBJECT
public:
    PageEditor(ProjectSession &project, DesignerSettings &settings);

    ProjectSession &project;
    DesignerSettings &settings;
    int PasteCount = 0; // how often the same text was pasted; every other command sets it back to 0

    // As the rows were posted last. What these answer holds until the next change.
    const ProjectRecord &projectRecord() const;
    const PageRecord &page() const;                                         // with its geometry
    const std::vector<ObjectRecord> &objects() const { return objectsNow; } // from bottom to top
    const ObjectRecord *object(int code) const;                             // null when there is none
    const std::vector<FieldRecord> &fields() const;                         // of the page, in their order
    const FieldRecord *field(int code) const;
    QSize listPictureSize(int list, int item) const; // as a VarImage shows it; nothing when there is none
    QSize cell() const; // what is drawn on: the first label cell with the margins left of and above it, 1/96 inch

    // In the order in which they were selected; the first is the reference object. Each page keeps its own.
    const QList<int> &selection() const;
    bool isSelected(int code) const { return selection().contains(code); }
    std::vector<const ObjectRecord *> selectedObjects() const;
    const ObjectRecord *reference() const;
    bool SelectionRotatable() const;      // no picture among them
    void select(const QList<int> &codes); // these alone, in this order
    void toggle(int code);
    void clearSelection() { select({}); }

    // One command on some objects: drops the page's journal rows of the kind, keeps each object as it was, lets the
    // work change it, posts it, marks the project modified. Kind 0 keeps nothing. When a row can't be posted, all are
    // as they were. Like all that follow it is given up silently while a save runs.
    Result<> change(const QList<int> &codes, char kind, const std::function<void(ObjectRecord &)> &work);
    Result<> changeSelected(char kind, const std::function<void(ObjectRecord &)> &work)
    {
        return change(QList(selection()), kind, work);
    }
    // A new object on top of the page with the next numbers and name of its kind, moved into the margins; answers its
    // CODOBJECT. It is not selected. The work sees it when it has its name, for texts that show it.
    Result<int> insert(ObjectRecord object, const std::function<void(ObjectRecord &)> &named = {});
    Result<> remove(const QList<int> &codes); // into the journal as 'D'
    Result<> undo(char kind);                 // what came back is selected
    void forgetUndo(char kind);
    void beginUndo(char kind); // drops the journal rows of the kind, once in each step

    // For what is shown beside the tables: `changed` tells of it.
    void tell(PageChanges what, const QList<int> &objects = {});

    // Several changes as one step of undo.
    class Step
    {
    public:
        explicit Step(PageEditor &editor) : editor(editor) { ++editor.steps; }
        ~Step()
        {
            if (--editor.steps == 0)
                editor.begunKinds.clear();
        }
        Step(const Step &) = delete;

    private:
        PageEditor &editor;
    };

    // A size that composing found (texts that size themselves, barcodes): stored, but no change that anybody made.
    void storeMeasuredSize(int code, QSize size);

signals:
    // Once for all that an event of the program changed, when it is over. With the codes of the objects that were
    // added, changed or removed; an empty list with PageChange::Objects means all of them.
    void changed(PageChanges what, const QList<int> &objects);

private:
    friend class Step;
    void keep(char kind, const ObjectRecord &object);
    Result<> mayChange() const;
    Result<> store(const ObjectRecord &object);
    Result<> append(const ObjectRecord &object);
    void recount();

    void followPage();
    void objectsChanged(const QList<qint64> &changedRows);
    void readObjects();

    Dataset rows; // the objects of all pages, in drawing order
    int pageShown = 0;
    size_t placeOf(int code) const; // in objectsNow
    // A page may have tens of thousands of objects, and commands ask for each of them: none is searched for.
    std::vector<ObjectRecord> objectsNow;         // sorted by order and code
    std::unordered_map<int, int> orders;          // of objectsNow by code
    std::unordered_map<qint64, int> codeOfRow;    // of objectsNow
    mutable std::map<int, QList<int>> selections; // by page
    // Read when somebody asks, and again after a change.
    mutable std::optional<ProjectRecord> projectNow;
    mutable std::optional<PageRecord> pageNow;
    mutable std::optional<std::vector<FieldRecord>> fieldsNow;

    PageChanges untold;
    QList<int> untoldObjects; // some more than once
    bool allObjects = false;  // changed
    bool measuring = false;
    int steps = 0;
    QByteArray begunKinds; // whose journal rows belong to the step that is going on
};
