#include "editor/align.h"
#include "editor/contents.h"
#include "editor/copytext.h"
#include "editor/grid.h"
#include "editor/moving.h"
#include "editor/selection.h"
#include "editor/spacing.h"
#include "editor/style.h"
#include "editor/zorder.h"
#include "editorfixture.h"

#include <QRandomGenerator>

#include <set>

// Hundreds of commands in a row, as nobody would think them up. After each the rows, the selection, the journal and
// what a window was told must agree, and undo must bring back what the journal keeps.
class RandomTest : public QObject
{
    Q_OBJECT
private slots:
    void commands_data();
    void commands();
};

#define HOLDS(condition) QVERIFY2(condition, where.constData())

namespace {

QString text(const ObjectRecord &object)
{
    QStringList cells;
    for (const QVariant &cell : cellsOf(object))
        cells += cell.typeId() == QMetaType::QByteArray ? QString::number(qHash(cell.toByteArray())) : cell.toString();
    return cells.join(u'|');
}

// Knows the page from `changed` alone, as a canvas does.
struct Follower
{
    explicit Follower(PageEditor &editor) : editor(editor)
    {
        QObject::connect(&editor, &PageEditor::changed, &editor, [this](PageChanges what, const QList<int> &codes) {
            if (what & PageChange::Selection)
                selection = this->editor.selection();
            if (!(what & PageChange::Objects))
                return;
            if (codes.isEmpty())
                shown.clear();
            for (const ObjectRecord &object : this->editor.objects())
                if (codes.isEmpty() || codes.contains(object.code))
                    shown[object.code] = text(object);
            for (const int code : codes)
                if (!this->editor.object(code))
                    shown.erase(code);
        });
    }
    PageEditor &editor;
    QList<int> selection;
    std::map<int, QString> shown;
};

} // namespace

void RandomTest::commands_data()
{
    QTest::addColumn<quint32>("seed");
    for (const quint32 seed : {1u, 2u})
        QTest::addRow("seed %u", seed) << seed;
}

void RandomTest::commands()
{
    QFETCH(quint32, seed);
    QRandomGenerator random(seed);
    OpenPage page("field NOME String 20\nfield OBS Memo 60x4\nfield VENDAS Graphic 2x3\nfield COD BarCode 10\n"
                  "    TYPECODBAR = Code39\nfield ATIVO CheckBox 1\nfield LOGO Image 20\nfield SEXO GroupBox 1\n"
                  "page B\nfield NOME String 20\nLabel 40,40 10x10 outro\n");
    PageEditor &editor = page.editor;
    Follower follower(editor);
    page.settings.AnchorList = {96, 300, 500};
    installMessages(std::make_unique<ScriptedMessages>());
    const auto upTo = [&](int end) { return int(random.bounded(end)); };
    const auto anywhere = [&] { return QPoint(upTo(900) - 50, upTo(1200) - 50); };
    QString clip;

    const std::vector<std::pair<const char *, std::function<Result<>()>>> commands = {
        {"box", [&]() -> Result<> { return (void)CreateBoxObject(editor, anywhere(), anywhere()), Result<>(); }},
        {"line", [&]() -> Result<> { return (void)CreateLineObject(editor, anywhere(), anywhere()), Result<>(); }},
        {"field", [&]() -> Result<> { return (void)createForField(editor, anywhere(), 1 + upTo(8)), Result<>(); }},
        {"expression", [&]() -> Result<> { return (void)CreateExpressionObject(editor, anywhere()), Result<>(); }},
        {"click",
         [&]() -> Result<> {
             const int code = HitTest(editor, anywhere());
             editor.select(code ? QList<int>{code} : QList<int>());
             return {};
         }},
        {"toggle",
         [&]() -> Result<> {
             if (const int code = HitTest(editor, anywhere()))
                 editor.toggle(code);
             return {};
         }},
        {"band",
         [&]() -> Result<> {
             editor.select(objectsInBand(editor, anywhere(), anywhere()));
             return {};
         }},
        {"next", [&]() -> Result<> { return selectNeighbour(editor, upTo(2)), Result<>(); }},
        {"drag",
         [&] {
             MovedOutline outline(editor, anywhere());
             outline.moveTo(anywhere());
             return outline.commit(editor);
         }},
        {"resize",
         [&]() -> Result<> {
             if (!editor.reference())
                 return {};
             ResizedOutline outline(editor, *editor.reference(), {Handle(upTo(8))});
             outline.moveTo(anywhere());
             return outline.commit(editor);
         }},
        {"keys",
         [&] {
             return moveSelected(editor, {upTo(40) - 20, upTo(40) - 20});
         }},
        {"size keys", [&] { return resizeSelected(editor, upTo(3) - 1, 0); }},
        {"align", [&] { return align(editor, horizontalChoice(upTo(7)), verticalChoice(upTo(7))); }},
        {"grid", [&] { return alignToGrid(editor); }},
        {"front", [&] { return bringToFront(editor); }},
        {"back", [&] { return sendToBack(editor); }},
        {"rotate",
         [&]() -> Result<> { return editor.SelectionRotatable() ? rotate(editor, 90 * upTo(4)) : Result<>(); }},
        {"font", [&] { return setFont(editor, {.name = "Arial", .size = 8 + upTo(9)}); }},
        {"spacing",
         [&]() -> Result<> {
             const auto spacing = spacingOfSelected(editor);
             return spacing ? ApplySpacing(editor, *spacing) : Result<>();
         }},
        {"delete", [&] { return upTo(3) ? Result<>() : editor.remove(QList(editor.selection())); }},
        {"copy", [&]() -> Result<> { return clip = objectText(editor, editor.selection()), Result<>(); }},
        {"paste",
         [&]() -> Result<> {
             if (editor.objects().size() > 150)
                 return {};
             const auto pasted = pasteText(editor, clip);
             return pasted ? Result<>() : pasted.error();
         }},
        {"undo", [&] { return editor.undo("DMR"[upTo(3)]); }},
        {"page",
         [&]() -> Result<> {
             return (void)(upTo(2) ? page.session.Page.first() : page.session.Page.last()), Result<>();
         }},
        {"save", [&] { return upTo(8) ? Result<>() : page.session.SaveProject(page.home.filePath("p.lvd")); }},
    };

    for (int step = 0; step < 400; ++step) {
        const auto &[name, command] = commands[size_t(upTo(int(commands.size())))];
        std::map<int, QPoint> before;
        for (const ObjectRecord &object : editor.objects())
            before[object.code] = {object.left, object.top};
        const int pageCode = editor.page().code;
        const auto done = command();
        const QByteArray where = "step " + QByteArray::number(step) + ", " + name;
        VERIFY_DONE(done);

        // The rows as a print run would read them.
        const ProjectContent stored = page.session.content();
        const auto &objects = stored.pages[size_t(editor.page().order - 1)].objects;
        HOLDS(objects.size() == editor.objects().size());
        std::set<QString> names;
        for (size_t i = 0; i < objects.size(); ++i) {
            HOLDS(text(objects[i]) == text(editor.objects()[i]));
            HOLDS(names.insert(objects[i].description).second);
        }
        for (const int code : editor.selection())
            HOLDS(editor.object(code) && editor.selection().count(code) == 1);
        for (const char kind : {UndoJournal::Moved, UndoJournal::Resized})
            for (const ObjectRecord &row : page.session.Journal.rows(editor.page().code, kind))
                HOLDS(editor.object(row.code));

        QCoreApplication::processEvents();
        HOLDS(follower.shown.size() == objects.size());
        for (const ObjectRecord &object : objects)
            HOLDS(follower.shown[object.code] == text(object));
        HOLDS(std::ranges::equal(follower.selection, editor.selection()));

        // What moved others than by a new step of the journal is no move of a person.
        if (QByteArrayView(name) == "drag" || QByteArrayView(name) == "align" || QByteArrayView(name) == "keys") {
            if (upTo(3) || pageCode != editor.page().code)
                continue;
            const QList<int> selected = editor.selection();
            VERIFY_DONE(editor.undo(UndoJournal::Moved));
            for (const ObjectRecord &object : editor.objects()) {
                const PageGeometry &x = editor.page().x;
                const QPoint inside(std::max(before[object.code].x(), x.leftMargin),
                                    std::max(before[object.code].y(), x.topMargin));
                const QPoint now(object.left, object.top);
                HOLDS(now == before[object.code] || now == inside);
            }
            editor.select(selected);
            QCoreApplication::processEvents();
        }
    }
    installMessages(nullptr);
}

QTEST_MAIN(RandomTest)
#include "random_test.moc"
