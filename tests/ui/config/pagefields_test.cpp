#include "config/pagesetup.h"
#include "editor/create.h"
#include "folders.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "store/columns.h"

#include <QSpinBox>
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
    void lengthIsTypedWhole();
    void wrongDefaultKeepsTheBox();
    void clickOnAnotherFieldStores();
    void whoNamesAFieldIsTold();
    void fieldsFollowThePage();
    void entrySettings();
    void keyBelongsToOneField();
    void symbolOptionsReachTheObjects();
    void maskGoesToAnotherField();
    void hiddenWayToACheckBox();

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
    void add(const char *type)
    {
        press("btnnovocampo");
        choose("TYPEFIELD", type);
        press("btnconfirmacampo");
    }
    // What somebody does in the dialog that is about to open; it must close itself.
    void next(const std::function<void(QWidget &)> &work)
    {
        QTimer::singleShot(0, this, [work] {
            QWidget *opened = QApplication::activeModalWidget();
            QVERIFY(opened);
            work(*opened);
            QVERIFY(!opened->isVisible());
        });
    }
    static void pressIn(QWidget &form, const char *name) { form.findChild<QAbstractButton *>(name)->click(); }
    static void typeIn(QWidget &form, const char *name, const QString &text)
    {
        auto *edit = form.findChild<QLineEdit *>(name);
        edit->setFocus();
        edit->selectAll();
        QTest::keyClicks(edit, text);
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
    QCOMPARE(last().sample, "99.999,99");
    QVERIFY(!dialog->findChild<QWidget *>("TYPEFIELD")->isEnabled());

    press("btnnovocampo");
    choose("TYPEFIELD", "BarCode");
    choose("TYPECODBAR", "Ean13dv");
    type("FIELDVALUE3", "12a3");
    press("btnconfirmacampo");
    QCOMPARE(last().description, "FIELD1");
    QCOMPARE(last().value, "123");
    QCOMPARE(last().sample.size(), 13);
    press("btnnovocampo");
    press("Btncancelacampo");
    QCOMPARE(project->editor.fields().size(), 2u);
    QCOMPARE(told->said, QStringList());
}

void PageFieldsTest::lengthIsTypedWhole()
{
    press("btnnovocampo");
    type("FIELDVALUE", "Maria Araujo");
    press("btnconfirmacampo");
    type("VTFIELDSIZE", "60");
    press("btnconfirmacampo");
    QCOMPARE(last().size, 60);
    QCOMPARE(last().value, "Maria Araujo");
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
    QCOMPARE(last().sample, "28/02/2001");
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

    press("btnnovocampo");
    choose("TYPEFIELD", "Date");
    type("FIELDVALUE", "31022001");
    told->said.clear();
    list->setFocus(Qt::MouseFocusReason);
    list->setCurrentIndex(list->model()->index(0, 0));
    QCoreApplication::processEvents();
    QCOMPARE(told->said, QStringList("Formato válido para este tipo de campo (DDMMAAAA)"));
    QCOMPARE(project->editor.fields().size(), 2u);
}

void PageFieldsTest::whoNamesAFieldIsTold()
{
    add("Float");
    ObjectRecord object;
    object.type = ObjectKind::Expression;
    object.description = "Expression1";
    object.varLabel = "[ field1 ] * 2";
    QVERIFY(project->editor.insert(object));

    told->answers = {Answer::No};
    type("DESCRIPTIONCAMPO", "TOTAL");
    press("btnconfirmacampo");
    QVERIFY2(told->said.last().contains("expressão Expression1"), qPrintable(told->said.last()));
    QCOMPARE(last().description, "FIELD1");
    told->answers = {Answer::Yes};
    press("btnconfirmacampo");
    QCOMPARE(last().description, "TOTAL");
    const qsizetype before = told->said.size();
    told->answers = {Answer::Yes};
    press("btnexcluircampo"); // which nothing names any more
    QVERIFY(!told->said.mid(before).join(QString()).contains("Expression1"));
    QVERIFY(project->editor.fields().empty());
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

void PageFieldsTest::entrySettings()
{
    add("Float");
    next([this](QWidget &settings) {
        next([this](QWidget &rule) {
            pressIn(rule, "Button3");
            QCOMPARE(told->said.takeLast(), "Condicional não foi informada");
            rule.findChild<QComboBox *>("ComboBox1")->setCurrentText(">");
            typeIn(rule, "mens", "Use mais de 10 @ dia");
            for (const char *wrong : {"1.000,00", "[NADA]", "10"}) {
                typeIn(rule, "EXP2", wrong);
                pressIn(rule, "Button3");
            }
            QVERIFY(told->said.takeLast().startsWith("\"[NADA]\" não pode ser calculado"));
            QVERIFY(told->said.takeLast().startsWith("\"1.000,00\" não pode ser calculado"));
        });
        pressIn(settings, "Button1");
        typeIn(settings, "RANGEMIN", "20,5");
        typeIn(settings, "RANGEMAX", "3");
        pressIn(settings, "btnconfirmacampo");
        QCOMPARE(told->said.takeLast(), "Intervalo incorreto");
        settings.close(); // nothing typed is lost by the way
        QCOMPARE(told->said.takeLast(), "Alterações Pendentes");
        typeIn(settings, "RANGEMAX", "30");
        settings.findChild<QAbstractButton *>("AUX10")->click(); // LowerCase
        pressIn(settings, "btnconfirmacampo");
    });
    press("BtnDataEntry");
    QCOMPARE(last().combo.trimmed(), "@EXP1=[FIELD1]@OPER=>@EXP2=10@MSG=Use mais de 10 @ dia");
    QCOMPARE(last().rangeMin, 20.5);
    next([this](QWidget &settings) {
        next([](QWidget &rules) {
            pressIn(rules, "Button1");
            pressIn(rules, "Button3");
        });
        pressIn(settings, "Button2");
        pressIn(settings, "Btncancelacampo");
    });
    press("BtnDataEntry");
    QVERIFY(!last().combo.isEmpty());
    QVERIFY(!dialog->isPending());
}

void PageFieldsTest::keyBelongsToOneField()
{
    add("Float");
    add("String");
    auto *list = dialog->findChild<RowsView *>("DBGrid1");
    const auto clickTwice = [list](int row) {
        const QPoint at = list->visualRect(list->model()->index(row, 0)).center();
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, at);
        QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, at);
    };
    next([](QWidget &keys) {
        pressIn(keys, "RadioGroup11");
        pressIn(keys, "Button1");
    });
    clickTwice(1);
    QCOMPARE(last().keyCode, "PK");
    clickTwice(0);
    QCOMPARE(told->said.last(), "Somente campos do tipo String, Numeric e Date poderão ser definidos como chave");
}

void PageFieldsTest::symbolOptionsReachTheObjects()
{
    add("BarCode");
    QVERIFY(!dialog->findChild<QWidget *>("btnpdf417")->isVisible());
    choose("TYPECODBAR", "Pdf417");
    press("btnconfirmacampo");
    QVERIFY(CreateBarCodeObject(project->editor, {50, 50}, 1));
    next([](QWidget &options) {
        options.findChild<QSpinBox *>("vtcolunas")->setValue(4);
        options.findChild<QSpinBox *>("vty")->setValue(12);
        pressIn(options, "vtautoreduction");
        pressIn(options, "btnconfirma");
    });
    press("btnpdf417");
    QCOMPARE(last().valueText, "24040101121");
    QCOMPARE(project->editor.objects().back().varLabel, last().valueText);
}

void PageFieldsTest::maskGoesToAnotherField()
{
    add("Float");
    add("Float");
    auto *mask = dialog->findChild<QLineEdit *>("EDITMASK");
    project->session.Fields.first();
    project->session.Fields.set(FIELDS::EDITMASK, "'R$ '9.999,99");
    press("btnconfirmacampo");
    mask->setFocus();
    QTest::keyClick(mask, Qt::Key_C, Qt::ControlModifier);
    project->session.Fields.last();
    QTest::keyClick(mask, Qt::Key_V, Qt::ControlModifier);
    QCOMPARE(last().printMask, "'R$ '9.999,99");
    QCOMPARE(last().sample, "R$ 9.999.999,99");
}

void PageFieldsTest::hiddenWayToACheckBox()
{
    add("Date");
    QTest::mouseDClick(dialog->findChild<QWidget *>("Panel2"), Qt::LeftButton);
    QCOMPARE(last().type, "CheckBox");
    QCOMPARE(last().value, "S");
    QVERIFY(!dialog->isPending());
}

QTEST_MAIN(PageFieldsTest)
#include "pagefields_test.moc"
