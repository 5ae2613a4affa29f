#include "editor/copytext.h"
#include "editor/create.h"
#include "editor/forms.h"
#include "editorfixture.h"
#include "platform/files.h"
#include "store/columns.h"

#include <QClipboard>
#include <QGuiApplication>

// Objects as text. What other programs of the family wrote is read, and what is written here they read.
class CopyTextTest : public QObject
{
    Q_OBJECT
private slots:
    void formatOfALabel();
    void everyKindAndBack();
    void linesOfTexts_data();
    void linesOfTexts();
    void wherePastedObjectsLie();
    void fieldsOfOtherPages();
    void fieldsOfOtherProjects();
    void brokenTexts_data();
    void brokenTexts();
    void objectFiles();
    void forms();
};

static const char Everything[] = "field NOME String 20\n    RESULTMASK = Maria\nfield OBS Memo 60x4\n"
                                 "field VENDAS Graphic 2x3\nfield COD BarCode 10\n    TYPECODBAR = Code39\n"
                                 "field ATIVO CheckBox 1\nfield LOGO Image 20\nfield SEXO GroupBox 1\n"
                                 "field FOTO FileImage 60\n";

void CopyTextTest::formatOfALabel()
{
    OpenPage page("Label 40,60 100x32\n    TEXT = duas\n    | linhas\n    font = Arial 10 bold\n    VISIBLE = X\n");
    QCOMPARE(objectText(page.editor, {1, 9}),
             QString("BEGIN_COPY; P|600|794|1123|30|30|20|20|0|1\n"
                     "BEGIN_OBJECT: Label\n    CODPAGE: 1\n    EDITTYPE: N\n    DESCRIPTION: Label1\n"
                     "    ROTATION: 0\n    OBJECTLEFT: 40\n    OBJECTTOP: 60\n    OBJECTWIDTH: 100\n"
                     "    OBJECTHEIGHT: 32\n    VISIBLE: S\n    COLUMNSPACE: 0\n    ALIGNMENT: 1\n"
                     "    VALIGNMENT: 1\n    FONTNAME: Arial\n    FONTCHARSET: 0\n    FONTCOLOR: 0\n"
                     "    FONTSIZE: 10\n    FONTBOLD: S\n    FONTITALIC: N\n    FONTUNDERLINE: N\n"
                     "    FONTSTRIKEOUT: N\n    FONTTRANSPARENT: S\n    WORDWRAP: N\n"
                     "    FONTFILLCOLOR: 16777215\n    FONTBORDERCOLOR: 0\n    AUTOSIZE: N\n    BORDER: N\n"
                     "    FORMATBORDER: 0\n    TEXT: (duas\n    linhas\n    )\nEND_OBJECT;\nEND_COPY;\n")
                 .replace("\n", "\r\n"));
}

void CopyTextTest::everyKindAndBack()
{
    OpenPage page(Everything);
    PageEditor &editor = page.editor;
    for (const FieldRecord &field : std::vector(editor.fields()))
        VERIFY_DONE(createForField(editor, {100, 100}, field.code));
    VERIFY_DONE(CreateBoxObject(editor, {100, 100}, {200, 200}));
    VERIFY_DONE(CreateLineObject(editor, {100, 100}, {200, 200}));
    VERIFY_DONE(CreateLabelObject(editor, {100, 100}, {200, 200}, "a"));
    VERIFY_DONE(CreateImageObject(editor, {100, 100}));
    VERIFY_DONE(CreateExpressionObject(editor, {100, 100}, "VALOR * 2\r\n"));
    VERIFY_DONE(CreateIifObject(editor, {100, 100}, "@EXP1=\r\n@END\r\n"));
    VERIFY_DONE(CreateViaTextObject(editor, {100, 100}, {"", "b", ""}));
    VERIFY_DONE(CreateTextBankObject(editor, {100, 100}, {"1", "2"}));
    VERIFY_DONE(CreateBarCodeBankObject(editor, {100, 100}, {"1", "2"}));
    const int kinds = int(editor.objects().size());
    QCOMPARE(kinds, 17);

    // "N" is read as the size of corners that it is drawn with.
    VERIFY_DONE(editor.change({7}, 0, [](ObjectRecord &groupBox) { groupBox.wordWrap = 'G'; }));

    QList<int> copied;
    for (const ObjectRecord &object : editor.objects())
        copied += object.code;
    const QString text = objectText(editor, copied);
    QCOMPARE(*pasteText(editor, text), Pasted::Complete);
    QCOMPARE(editor.selection().size(), kinds);
    const QList<int> pasted = editor.selection();
    // But for their names the new ones read like the old.
    QString again = objectText(editor, pasted);
    for (int i = 0; i < kinds; ++i)
        again.replace("    DESCRIPTION: " + editor.object(pasted[i])->description + "\r\n",
                      "    DESCRIPTION: " + editor.object(copied[i])->description + "\r\n");
    const QStringList read = again.split("\r\n"), written = text.split("\r\n");
    for (qsizetype i = 0; i < written.size(); ++i)
        QCOMPARE(read.value(i), written[i]);
    for (int i = 0; i < kinds; ++i) {
        ObjectRecord before = *editor.object(copied[i]), after = *editor.object(pasted[i]);
        QCOMPARE(after.sample, before.sample);
        QCOMPARE(after.barcodeType, before.barcodeType);
        QCOMPARE(after.picture, before.picture);
    }
}

void CopyTextTest::linesOfTexts_data()
{
    QTest::addColumn<QString>("text");
    QTest::newRow("empty lines at both ends") << "\r\na\r\n\r\n";
    QTest::newRow("parentheses") << "(a\r\n)b\r\n    )\r\n)\r\nc\r\n";
    QTest::newRow("like a key") << "a\r\nEND_OBJECT;\r\n    CODFIELD: 3\r\n";
    QTest::newRow("nothing") << "";
}

void CopyTextTest::linesOfTexts()
{
    QFETCH(QString, text);
    OpenPage page;
    VERIFY_DONE(CreateLabelObject(page.editor, {100, 100}, {200, 200}, text));
    VERIFY_DONE(CreateBoxObject(page.editor, {100, 100}, {200, 200}));
    QCOMPARE(*pasteText(page.editor, objectText(page.editor, {1, 2})), Pasted::Complete);
    QCOMPARE(page.editor.objects().size(), 4u);
    QCOMPARE(page.editor.object(3)->text, text);
}

void CopyTextTest::wherePastedObjectsLie()
{
    OpenPage page("Label 40,60 40x16 a\nLabel 100,60 40x16 b\n");
    PageEditor &editor = page.editor;
    editor.select({2});
    VERIFY_DONE(copyObjects(editor));
    VERIFY_DONE(pasteObjects(editor));
    VERIFY_DONE(pasteObjects(editor));
    QCOMPARE(page.places(), "1:40,60 2:100,60 3:112,72 4:124,84");
    QCOMPARE(editor.selection(), QList<int>({4}));
    VERIFY_DONE(cutObjects(editor));
    VERIFY_DONE(pasteObjects(editor));
    QCOMPARE(page.places(), "1:40,60 2:100,60 3:112,72 4:124,84");
    QCOMPARE(editor.object(4)->text, "b\r\n");
}

void CopyTextTest::fieldsOfOtherPages()
{
    OpenPage page("field CLIENTE String 20\nfield NOTA String 9\nfield QTD Memo 9x2\nEdit 40,60 40x16 CLIENTE\n"
                  "Edit 40,80 40x16 NOTA\nMemo 40,90 40x16 QTD\n"
                  "page B\nfield X String 9\nfield CLIENTE Date 10\nfield QTD String 5\n");
    PageEditor &editor = page.editor;
    const QString text = objectText(editor, {1, 2, 3});
    QVERIFY(page.session.Page.last());
    auto scripted = std::make_unique<ScriptedMessages>();
    ScriptedMessages &answers = *scripted;
    const auto before = installMessages(std::move(scripted));
    answers.answers = {Answer::No, Answer::Yes};
    VERIFY_DONE(pasteText(editor, text));
    QCOMPARE(editor.objects().size(), 1u);
    QCOMPARE(editor.object(1)->field, 2); // by its name
    VERIFY_DONE(pasteText(editor, text));
    QCOMPARE(editor.objects().size(), 3u);
    QCOMPARE(editor.field(4)->description, "NOTA");
    QCOMPARE(editor.object(3)->field, 4);
    QCOMPARE(answers.said.filter("Campo NOTA não pertence a esta página. Deseja inclui-lo?").size(), 2);
    QCOMPARE(answers.said.filter("Campo QTD - Tipo de Dado incompatível").size(), 2);
    installMessages(nullptr);
}

void CopyTextTest::fieldsOfOtherProjects()
{
    QString text;
    {
        OpenPage other("field OUTRO String 20\nfield MAIS String 20\nEdit 40,60 40x16 OUTRO\n"
                       "Label 40,60 40x16 a\nEdit 40,60 40x16 MAIS\nEdit 40,90 40x16 OUTRO\n");
        text = objectText(other.editor, {1, 2, 3, 4});
    }
    OpenPage page("field MEU String 20\n");
    auto scripted = std::make_unique<ScriptedMessages>();
    ScriptedMessages &answers = *scripted;
    const auto before = installMessages(std::move(scripted));
    answers.answers = {Answer::Yes};
    VERIFY_DONE(pasteText(page.editor, text));
    QCOMPARE(answers.said, QStringList({"Campos inexistentes: OUTRO, MAIS"}));
    QCOMPARE(page.editor.objects().size(), 1u);
    installMessages(nullptr);
}

void CopyTextTest::brokenTexts_data()
{
    QTest::addColumn<QString>("from");
    QTest::addColumn<QString>("to");
    QTest::addColumn<int>("outcome");
    QTest::addColumn<int>("objects");
    const int complete = int(Pasted::Complete), part = int(Pasted::InPart), nothing = int(Pasted::NotObjects),
              cut = int(Pasted::CutOff);
    QTest::newRow("other text") << "BEGIN_COPY;"
                                << "Olá" << nothing << 2;
    QTest::newRow("no objects") << "BEGIN_OBJECT: Label"
                                << "Linha" << part << 2;
    QTest::newRow("unknown kind") << "BEGIN_OBJECT: Box"
                                  << "BEGIN_OBJECT: Project" << part << 3;
    QTest::newRow("odd angle") << "ROTATION: 90"
                               << "ROTATION: 45" << part << 3;
    QTest::newRow("a key is missing") << "    BRUSHSTYLE: 1\r\n"
                                      << "" << part << 3;
    QTest::newRow("a number is none") << "BRUSHSTYLE: 1"
                                      << "BRUSHSTYLE: x" << part << 3;
    QTest::newRow("a number is too large") << "BRUSHSTYLE: 1"
                                           << "BRUSHSTYLE: 99999999999" << part << 3;
    QTest::newRow("letters that are taken otherwise") << "FONTBOLD: N"
                                                      << "FONTBOLD: ?" << complete << 4;
    QTest::newRow("the end is missing") << "END_COPY;"
                                        << "" << part << 4;
    QTest::newRow("ends in a text") << "    )\r\nBOXROUND"
                                    << "" << cut << 3;
}

void CopyTextTest::brokenTexts()
{
    OpenPage page("Label 40,60 40x16 a\nBox 40,60 40x16\n    ROTATION = 90\n");
    QString text = objectText(page.editor, {1, 2});
    QFETCH(QString, from);
    QFETCH(QString, to);
    if (from.contains("BOXROUND"))
        text.truncate(text.lastIndexOf("    )\r\n"));
    else
        text.replace(from, to);
    page.editor.PasteCount = 1;
    const auto outcome = pasteText(page.editor, text);
    QVERIFY(outcome);
    QTEST(int(*outcome), "outcome");
    QTEST(int(page.editor.objects().size()), "objects");
    QCOMPARE(page.editor.PasteCount, *outcome == Pasted::NotObjects || *outcome == Pasted::CutOff ? 1 : 2);
}

void CopyTextTest::objectFiles()
{
    OpenPage page("Label 40,60 40x16 Ação\n");
    const QString name = page.home.filePath("logo.txt");
    page.editor.select({1});
    VERIFY_DONE(saveObjectFile(page.editor, name));
    QVERIFY(!saveObjectFile(page.editor, name)); // nobody allowed to replace it
    QVERIFY(readFile(name + ".sob")->contains("    TEXT: (A\xE7\xE3o\r\n"));
    VERIFY_DONE(pasteObjectFile(page.editor, name + ".sob"));
    QCOMPARE(page.places(), "1:40,60 2:52,72");
    QCOMPARE(pasteObjectFile(page.editor, name).error().text, QString("Arquivo %1 não é do tipo Objeto.").arg(name));
    QVERIFY(!pasteObjectFile(page.editor, page.home.filePath("nada.sob")));
}

void CopyTextTest::forms()
{
    OpenPage page("field NOME String 20\n");
    PageEditor &editor = page.editor;
    const QString file = page.home.filePath("carta.sob");
    VERIFY_DONE(page.session.packWorkFolder(page.home.filePath("TABLES/F0001"), ArchiveKind::FormTemplate));
    VERIFY_DONE(CreateEditObject(editor, {100, 100}, 1));
    VERIFY_DONE(CreateBoxObject(editor, {200, 100}, {300, 200}));
    page.session.Project.set(PROJECT::DESCRIPTION, "CARTA");
    VERIFY_DONE(page.session.Project.post());
    VERIFY_DONE(SavePageAsForm(editor, file));

    VERIFY_DONE(NewFormFromTemplate(editor, 1, "NOVO"));
    QCOMPARE(editor.objects().size(), 0u);
    QCOMPARE(editor.projectRecord().description, "NOVO");
    VERIFY_DONE(openForm(editor, file));
    QCOMPARE(page.places(), "1:100,100 2:200,100");
    QCOMPARE(editor.projectRecord().description, "CARTA");
    QVERIFY(!page.session.Modified);
    QCOMPARE(openForm(editor, page.home.filePath("TABLES/F0001")).error().text, "Formulário Inválido");
    QCOMPARE(NewFormFromTemplate(editor, 99, "NOVO").error().text, "Erro de instalação do LvFormakit");
    QCOMPARE(editor.objects().size(), 2u); // still open

    // A damaged one is never saved over by itself.
    const QByteArray whole = *readFile(file);
    VERIFY_DONE(replaceFile(file, whole.first(whole.lastIndexOf("    OBJECTLEFT"))));
    auto scripted = std::make_unique<ScriptedMessages>();
    const QStringList &said = scripted->said;
    installMessages(std::move(scripted));
    const auto uninstalled = qScopeGuard([] { installMessages(nullptr); });
    VERIFY_DONE(openForm(editor, file));
    QCOMPARE(editor.objects().size(), 1u);
    QCOMPARE(said.size(), 1);
    QCOMPARE(page.editor.project.OpenProjectFile, QString());
    VERIFY_DONE(replaceFile(file, "Prezado cliente"));
    QVERIFY(openForm(editor, file).error().text.startsWith("Formulário Inválido"));
    QVERIFY(!page.session.isOpen());
}

QTEST_MAIN(CopyTextTest)
#include "copytext_test.moc"
