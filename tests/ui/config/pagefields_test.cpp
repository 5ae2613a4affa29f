#include "config/pagesetup.h"
#include "folders.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "store/columns.h"

#include <QTemporaryDir>
#include <QtTest>

// Data fields as they are defined in their tab.
class PageFieldsTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { setProgramFolder(folder.path()); }
    void init();
    void cleanup();

    void fromNothing();
    void wrongDefaultKeepsTheBox();
    void clickOnAnotherFieldStores();
    void fieldsFollowThePage();

private:
    void press(const char *name) { dialog->findChild<QAbstractButton *>(name)->click(); }
    void type(const char *name, const QString &text)
    {
        auto *box = dialog->findChild<QWidget *>(name);
        QVERIFY2(box->isEnabled() && box->isVisible(), name);
        box->setFocus();
        auto *line = qobject_cast<QLineEdit *>(box);
        line = line ? line : box->findChild<QLineEdit *>();
        line->selectAll();
        QTest::keyClicks(line, text);
    }
    void choose(const char *name, const QString &item)
    {
        auto *list = dialog->findChild<QComboBox *>(name);
        QVERIFY2(list->isEnabled() && list->isVisible(), name);
        list->setCurrentIndex(list->findText(item));
    }
    const FieldRecord &last() const { return project->editor.fields().back(); }

    struct Project
    {
        Host host;
        ProjectSession session{host};
        DesignerSettings settings;
        PageEditor editor{session, settings};
    };
    QTemporaryDir folder;
    std::unique_ptr<Project> project;
    std::unique_ptr<TFrmPage> dialog;
    ScriptedMessages *told = nullptr;
};

void PageFieldsTest::init()
{
    told = new ScriptedMessages;
    installMessages(std::unique_ptr<Messages>(told));
    project = std::make_unique<Project>();
    QVERIFY(project->session.CreateProjectTables() && project->session.addFirstRows({}));
    dialog = std::make_unique<TFrmPage>(project->editor, PageTab::DataRecord);
    dialog->show();
    QVERIFY(QTest::qWaitForWindowActive(dialog.get()));
}

void PageFieldsTest::cleanup()
{
    dialog.reset();
    project.reset();
    installMessages(nullptr);
}

void PageFieldsTest::fromNothing()
{
    QVERIFY(!dialog->findChild<QWidget *>("DESCRIPTIONCAMPO")->isEnabled());
    press("btnnovocampo");
    type("DESCRIPTIONCAMPO", "valor");
    choose("TYPEFIELD", "Float");
    type("VTFIELDSIZE", "8");
    press("btnconfirmacampo");
    QCOMPARE(last().description, "VALOR");
    QCOMPARE(last().size, 8);
    QCOMPARE(last().resultMask, "99.999,99");
    QVERIFY(!dialog->findChild<QWidget *>("TYPEFIELD")->isEnabled());

    press("btnnovocampo");
    choose("TYPEFIELD", "BarCode");
    choose("TYPECODBAR", "Ean13dv");
    type("FIELDVALUE3", "12a3");
    press("btnconfirmacampo");
    QCOMPARE(last().description, "FIELD1");
    QCOMPARE(last().value, "123");
    QCOMPARE(last().resultMask.size(), 13);
    press("btnnovocampo");
    press("Btncancelacampo");
    QCOMPARE(project->editor.fields().size(), 2u);
    QCOMPARE(told->said, QStringList());
}

void PageFieldsTest::wrongDefaultKeepsTheBox()
{
    press("btnnovocampo");
    choose("TYPEFIELD", "Date");
    type("FIELDVALUE", "31022001");
    press("btnconfirmacampo");
    QCOMPARE(told->said, QStringList("Formato válido para este tipo de campo (DDMMAAAA)"));
    QVERIFY(project->editor.fields().empty());
    type("FIELDVALUE", "28022001");
    press("btnconfirmacampo");
    QCOMPARE(last().resultMask, "28/02/2001");
}

void PageFieldsTest::clickOnAnotherFieldStores()
{
    for (int i = 0; i < 2; ++i) {
        press("btnnovocampo");
        press("btnconfirmacampo");
    }
    auto *list = dialog->findChild<RowsView *>("DBGrid1");
    type("DESCRIPTIONCAMPO", "FIELD1"); // the name of the other one
    list->setCurrentIndex(list->model()->index(0, 0));
    QCOMPARE(told->said.last(), "Encontrado outro campo com o mesmo nome");
    QTRY_COMPARE(list->currentIndex().row(), 1);
    type("DESCRIPTIONCAMPO", "NOVO");
    list->setCurrentIndex(list->model()->index(0, 0));
    QCOMPARE(last().description, "NOVO");
    QCOMPARE(list->currentIndex().row(), 0);
}

void PageFieldsTest::fieldsFollowThePage()
{
    press("btnnovocampo");
    press("btnconfirmacampo");
    told->answers = {Answer::Yes, Answer::No};
    press("BtnNovaPagina");
    QCOMPARE(dialog->findChild<QComboBox *>("locpage1")->currentText(), "PAGE2");
    QCOMPARE(dialog->findChild<RowsView *>("DBGrid1")->model()->rowCount(), 0);
    choose("locpage1", "PAGE1");
    QCOMPARE(project->editor.page().description, "PAGE1");
    QCOMPARE(dialog->findChild<RowsView *>("DBGrid1")->model()->rowCount(), 1);
}

QTEST_MAIN(PageFieldsTest)
#include "pagefields_test.moc"
