/*
 * Checks what the field lists offer for each tool, the captions shown with known field names, and
 * the settings that DesignerSettings keeps in files. The settings live below the program folder,
 * so an OpenPage comes first in each of those tests to point it at a temporary directory. A test
 * then either saves and compares the bytes, or writes files and looks at what load makes of them.
 */
#include "editor/create.h"
#include "editor/fieldlist.h"
#include "editorfixture.h"

#include <QFileInfo>

// The lists of fields, and what the designer remembers beyond a project.
class FieldListTest : public QObject
{
    Q_OBJECT
private slots:
    void entries();
    void captions();
    void droppedEntries();
    void settings();
    void settingsFiles_data();
    void settingsFiles();
    void projectFolder();
};

void FieldListTest::entries()
{
    OpenPage page("field VENC Date 10\nfield COD BarCode 9\n    TYPECODBAR = I25_M\nfield B BarCode 9\n"
                  "    TYPECODBAR = BolhaCode8cpi\nfield FOTO FileImage 9\nfield LOGO Image 9\n");
    // Puts each entry into one string, as code, text and glyph, with commas between entries.
    const auto list = [&](FieldTool tool) {
        QStringList lines;
        for (const FieldEntry &entry : fieldEntries(page.editor, tool))
            lines += QStringLiteral("%1 %2 %3").arg(entry.code).arg(entry.text).arg(entry.glyph);
        return lines.join(u',');
    };
    QCOMPARE(list(FieldTool::Edit), "1 VENC 0");
    // I25_M is shown as I25, while BolhaCode8cpi keeps its full name and has a glyph of its own.
    QCOMPARE(list(FieldTool::BarCode), "2 COD (I25) 13,3 B (BolhaCode8cpi) 14");
    QCOMPARE(list(FieldTool::Image), "4 FOTO 4,5 LOGO 4");
    // The computed entries don't come from the project's fields. The fifth one has to agree with
    // computedKind(5), which the test of dropped entries checks.
    QCOMPARE(fieldEntries(page.editor, FieldTool::Computed)[4].text, "BarCodeBank (Código Barras)");
}

void FieldListTest::captions()
{
    QCOMPARE(FieldCaption("NOSSONUM", "", true), " (Nosso Número)");
    // Names are compared with their letter case, so the lower case one has no caption.
    QCOMPARE(FieldCaption("nossonum", "", true), "");
    QCOMPARE(FieldCaption("MENS1", "", true), " (Linha de Mensagem 01)");
    QCOMPARE(FieldCaption("MENS10", "", true), " (Linha de Mensagem 10)");
    // Two numbers joined by an underscore stand for a range of lines, each number filled up to two
    // digits.
    QCOMPARE(FieldCaption("MENS1_2", "", true), " (Linhas de Mensagem 01-02)");
    QCOMPARE(FieldCaption("NOSSONUM", "", false), "");
}

void FieldListTest::droppedEntries()
{
    OpenPage page("field A Time 9\n");
    VERIFY_DONE(createForField(page.editor, {100, 100}, 1));
    QCOMPARE(page.editor.objects()[0].description, "Edit1");
    QList<ObjectKind> kinds;
    // Entries are counted from 1 here.
    for (int entry = 1; entry <= 5; ++entry)
        kinds += computedKind(entry);
    using enum ObjectKind;
    QCOMPARE(kinds, (QList<ObjectKind>{Expression, Iif, ViaText, TextBank, BarCodeBank}));
}

void FieldListTest::settings()
{
    OpenPage page;
    DesignerSettings settings;
    settings.load();
    settings.AutoSaveEnabled = true;
    settings.AutoSaveMinutes = 7;
    settings.LabelEditorDpi = 192;
    settings.AnchorList = {96, 1200};
    settings.SpacingKind = 2;
    // Each part is saved by its own call into its own file; nothing is written merely by setting a
    // member.
    VERIFY_DONE(settings.saveAutoSave());
    VERIFY_DONE(settings.saveLabelEditorDpi());
    VERIFY_DONE(settings.saveAnchors());
    VERIFY_DONE(settings.saveSpacing());
    const auto stored = [&](const char *name) {
        QFile file(page.home.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    QCOMPARE(stored("autosave.ini"), "AUTOSAVE=true\r\nTIME=7\r\nCONFIRM=true\r\n");
    // Anchors are stored one to a line, filled up with zeros to five digits.
    QCOMPARE(stored("TABLES/ancora.inc"), "00096\r\n01200\r\n");
    // The distances were never set and go out as -1.
    QCOMPARE(stored("TABLES/espace.inc"), "TYPE=2\r\nVERTICAL=-1\r\nHORIZONTAL=-1\r\n");
    DesignerSettings next;
    next.load();
    QCOMPARE(next.LabelEditorDpi, 192);
    QCOMPARE(next.AnchorList, settings.AnchorList);
    next.load(true); // the forms edition saves nothing by itself
    QVERIFY(!next.AutoSaveEnabled);
}

void FieldListTest::settingsFiles_data()
{
    QTest::addColumn<QByteArray>("autoSave");
    QTest::addColumn<QByteArray>("spacing");
    QTest::addColumn<QString>("values");
    // The values are switch, minutes, confirmation, kind and vertical distance. Switching on needs
    // the word true, in any letter case, but "no" doesn't switch the confirmation off. Minutes of
    // 0 are raised to 1.
    QTest::newRow("any letter case") << QByteArray("autosave=TRUE\nTime=0\nCONFIRM=no")
                                     << QByteArray("type=1\nVERTICAL=3200") << "1 1 1 1 3200";
    // A 1 doesn't count as true. 90 minutes come down to 60, while an unknown kind falls back to 0
    // and a distance above 3200 to -1, without being cut to the limit.
    QTest::newRow("too much") << QByteArray("AUTOSAVE=1\nTIME=90\nCONFIRM=False") << QByteArray("TYPE=3\nVERTICAL=3201")
                              << "0 60 0 0 -1";
    // Text in place of a number gives 1 minute and kind 0, a distance of 0 becomes -1, and the
    // missing confirmation stays on.
    QTest::newRow("no numbers") << QByteArray("AUTOSAVE=true\nTIME=abc") << QByteArray("TYPE=a\nVERTICAL=0")
                                << "1 1 1 0 -1";
}

void FieldListTest::settingsFiles()
{
    OpenPage page;
    const auto store = [&](const char *name, const QByteArray &content) {
        QFile file(page.home.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    };
    QFETCH(QByteArray, autoSave);
    QFETCH(QByteArray, spacing);
    store("autosave.ini", autoSave);
    // The folder TABLES is already there, made by OpenPage.
    store("TABLES/espace.inc", spacing);
    DesignerSettings settings;
    settings.load();
    QTEST(QStringLiteral("%1 %2 %3 %4 %5")
              .arg(settings.AutoSaveEnabled)
              .arg(settings.AutoSaveMinutes)
              .arg(settings.AutoSaveConfirm)
              .arg(settings.SpacingKind)
              .arg(settings.SpacingVertical),
          "values");
}

void FieldListTest::projectFolder()
{
    OpenPage page;
    const QString file = page.home.filePath("defsavdir.inc"), usual = page.home.filePath("PROJETOS");
    DesignerSettings settings;
    settings.load(); // deleting the programs must not delete projects
    QVERIFY(!settings.projectFolder().startsWith(page.home.path()) && settings.projectFolder().endsWith("/PROJETOS"));
    // The first load has written the file, or removing it would fail. It has to go, so that the
    // next load chooses afresh and finds the new folder PROJETOS beside the programs.
    QVERIFY(QFile::remove(file) && QDir().mkdir(usual));
    settings.load();
    QCOMPARE(settings.DefaultFolder, usual);
    QVERIFY(QFileInfo::exists(file));
    // A stored folder that doesn't exist is passed over on loading in favour of the usual one. One
    // that exists is kept, even the program folder itself.
    settings.DefaultFolder = page.home.filePath("gone");
    VERIFY_DONE(settings.saveDefaultFolder());
    settings.load();
    QCOMPARE(settings.DefaultFolder, usual);
    settings.DefaultFolder = page.home.path();
    VERIFY_DONE(settings.saveDefaultFolder());
    settings.load();
    QCOMPARE(settings.DefaultFolder, page.home.path());
    // The folder used last goes before the default one, which is still the program folder at this
    // point.
    settings.LastFolder = usual;
    QCOMPARE(settings.projectFolder(), usual);
}

QTEST_MAIN(FieldListTest)
#include "fieldlist_test.moc"
