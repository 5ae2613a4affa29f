#include "config/pagesetup.h"
#include "folders.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "store/columns.h"

#include <QRadioButton>
#include <QTemporaryDir>
#include <QtTest>

// The page dialog as it is used.
class PageSetupTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase() { setProgramFolder(folder.path()); }
    void init()
    {
        told = new ScriptedMessages;
        installMessages(std::unique_ptr<Messages>(told));
    }
    void cleanup() { installMessages(nullptr); }

    void labelsInCentimetres();
    void confirmChecksTheName();
    void marginsGrowUnderObjects();
    void divisionHidesObjects();
    void pagesComeAndGo();

private:
    QTemporaryDir folder;
    ScriptedMessages *told = nullptr;
};

namespace {

struct NewProject
{
    explicit NewProject(int unit = MeasureUnit::Pixels)
    {
        settings.MeasureUnit = unit;
        if (!session.CreateProjectTables() || !session.addFirstRows({}))
            qFatal("The project can't be made");
        dialog = std::make_unique<TFrmPage>(editor);
        dialog->show();
        (void)QTest::qWaitForWindowActive(dialog.get());
    }
    void press(const char *name) { dialog->findChild<QAbstractButton *>(name)->click(); }
    // As somebody does it who knows the keys: the box, the value, nothing more.
    void type(const char *name, const QString &text)
    {
        auto *box = dialog->findChild<QWidget *>(name);
        box->setFocus();
        auto *line = qobject_cast<QLineEdit *>(box);
        line = line ? line : box->findChild<QLineEdit *>();
        line->selectAll();
        QTest::keyClicks(line, text);
    }

    Host host;
    ProjectSession session{host};
    DesignerSettings settings;
    PageEditor editor{session, settings};
    std::unique_ptr<TFrmPage> dialog;
};

} // namespace

void PageSetupTest::labelsInCentimetres()
{
    NewProject project(MeasureUnit::Centimetres);
    project.type("DESCRIPTION", "etiq");
    project.type("VTTOPMARGIN", "1,27");
    project.type("VTBOTTOMMARGIN", "1.27");
    project.type("VTLEFTMARGIN", "0,5");
    project.type("VTRIGHTMARGIN", "99");
    project.type("VTLABELCOLUMNS", "3");
    project.type("VTLABELLINES", "10");
    project.press("LABELORDER1");
    project.press("BtnConfirma");
    const PageRecord page = project.editor.page();
    QCOMPARE(page.description, "ETIQ");
    QCOMPARE(page.topMargin, 48);
    QCOMPARE(page.bottomMargin, 48);
    QCOMPARE(page.leftMargin, 19);
    QCOMPARE(page.rightMargin, 254); // the greatest that the printer's paper allows
    QCOMPARE(QSize(page.formWidth, page.formHeight), QSize(174, 103));
    QCOMPARE(page.labelOrder, 'N');
    QCOMPARE(told->said, QStringList());
    QVERIFY(project.session.Modified);
    project.press("Btnretorna");
    QVERIFY(!project.dialog->isVisible());
}

void PageSetupTest::confirmChecksTheName()
{
    NewProject project;
    told->answers = {Answer::Yes};
    project.press("BtnNovaPagina");
    QCOMPARE(project.dialog->findChild<QLineEdit *>("DESCRIPTION")->selectedText(), "PAGE2");
    project.type("DESCRIPTION", "PAGE1");
    project.press("BtnConfirma"); // the accelerator leaves the focus in the box
    QCOMPARE(told->said.last(), "Encontrada outra página com o mesmo nome");
    project.dialog->reject();
    QCOMPARE(told->said.last(), "Alterações Pendentes");
    QVERIFY(project.dialog->isVisible());
    project.press("BtnCancela");
    QCOMPARE(project.session.Page.text(PAGE::DESCRIPTION), "PAGE2");
    project.dialog->reject();
    QVERIFY(!project.dialog->isVisible());
}

void PageSetupTest::marginsGrowUnderObjects()
{
    NewProject project;
    for (const int place : {20, 200}) {
        ObjectRecord label;
        label.type = ObjectKind::Label;
        label.left = label.top = place;
        QVERIFY(project.editor.insert(label));
    }
    const auto tops = [&] { return std::pair(project.editor.objects()[0].top, project.editor.objects()[1].top); };
    told->answers = {Answer::Yes, Answer::No};
    project.type("VTTOPMARGIN", "36");
    project.press("BtnConfirma");
    QCOMPARE(tops(), std::pair(40, 220));
    project.type("VTTOPMARGIN", "50");
    project.press("BtnConfirma");
    QCOMPARE(tops(), std::pair(50, 220));
    QCOMPARE(told->said.size(), 2);
    project.type("VTRIGHTMARGIN", "50");
    project.press("BtnConfirma"); // moves nothing, asks nothing
    QCOMPARE(told->said.size(), 2);
}

void PageSetupTest::divisionHidesObjects()
{
    NewProject project;
    for (const int place : {20, 600}) {
        ObjectRecord label;
        label.type = ObjectKind::Label;
        label.left = label.top = place;
        QVERIFY(project.editor.insert(label));
    }
    project.type("VTLABELLINES", "2");
    project.press("BtnConfirma");
    QCOMPARE(told->said.size(), 1);
    QVERIFY2(told->said[0].startsWith("Objetos fora da primeira etiqueta: 1."), qPrintable(told->said[0]));
    project.type("VTLABELLINES", "3"); // no other is hidden now
    project.press("BtnConfirma");
    QCOMPARE(told->said.size(), 1);
}

void PageSetupTest::pagesComeAndGo()
{
    NewProject project;
    auto *remove = project.dialog->findChild<QPushButton *>("BtnExcluirPagina");
    QVERIFY(!remove->isEnabled());
    told->answers = {Answer::Cancel, Answer::Yes, Answer::No, Answer::Yes};
    project.press("BtnNovaPagina");
    QCOMPARE(project.session.Page.count(), 1);
    project.press("BtnNovaPagina");
    QCOMPARE(project.editor.page().description, "PAGE2");
    remove->click();
    QCOMPARE(project.session.Page.count(), 2);
    remove->click();
    QCOMPARE(project.editor.page().description, "PAGE1");
    QVERIFY(!remove->isEnabled());
}

QTEST_MAIN(PageSetupTest)
#include "pagesetup_test.moc"
