#include "dialogs/designeroptions.h"
#include "dialogs/ordering.h"
#include "dialogs/pagetypes.h"
#include "platform/messages.h"
#include "programfolder.h"

#include <QListWidget>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

// The dialogs for pages and for the designer itself.
class DialogsTest : public QObject
{
    Q_OBJECT

private slots:
    void cleanupTestCase() { installMessages(nullptr); }

    void pageTypes()
    {
        auto *told = new ScriptedMessages;
        installMessages(std::unique_ptr<Messages>(told));
        ProjectRecord project;
        project.paperSize = 11; // A5: two types of its own
        PageType chosen;
        TFrmPageTypes dialog(project, chosen);
        dialog.show();
        auto *types = dialog.findChild<RowsView *>("pagetypes");
        QCOMPARE(types->model()->rowCount(), 2);

        // A new type is chosen at once, whatever types other papers have.
        QTimer::singleShot(0, [] {
            auto *form = QApplication::activeModalWidget();
            form->findChild<QPushButton *>("btnconfirma")->click(); // without a name it stays open
            form->findChild<QLineEdit *>("descricao")->setText("Meia folha");
            form->findChild<QSpinBox *>("ms")->setValue(5000);
            form->findChild<QPushButton *>("btnconfirma")->click();
        });
        dialog.findChild<QPushButton *>("btninclui")->click();
        QCOMPARE(told->said, QStringList("Descrição da Configuração de Página é obrigatória"));
        QCOMPARE(types->model()->rowCount(), 3);
        QCOMPARE(types->currentIndex().data().toString(), "Meia folha");

        types->setCurrentIndex(types->model()->index(1, 0));
        told->answers = {Answer::Yes};
        dialog.findChild<QPushButton *>("btnexclui")->click();
        QCOMPARE(types->currentIndex().data().toString(), "Meia folha");
        dialog.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(chosen.description, "Meia folha");
        QCOMPARE(chosen.top, project.topMax); // as a typed margin
    }

    void orderOfFields()
    {
        QList<OrderEntry> fields{{1, "A"}, {2, "B"}, {3, "C"}, {4, "D"}};
        TFrmFieldOrder dialog(fields, 2);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        auto *list = dialog.findChild<QListWidget *>("fieldlist");
        list->item(2)->setSelected(true);
        const auto names = [list] {
            QString all;
            for (int i = 0; i < list->count(); ++i)
                all += list->item(i)->isSelected() ? list->item(i)->text() : list->item(i)->text().toLower();
            return all;
        };
        QCOMPARE(names(), "aBCd");
        QTest::keyClick(list, Qt::Key_Up, Qt::ControlModifier);
        QCOMPARE(names(), "BCad");
        dialog.findChild<QPushButton *>("btnsobe")->click(); // the block touches the top
        QCOMPARE(names(), "BCad");
        dialog.findChild<QPushButton *>("btndesce")->click();
        dialog.findChild<QPushButton *>("btndesce")->click();
        QCOMPARE(names(), "adBC");
        dialog.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(fields, QList<OrderEntry>({{1, "A"}, {4, "D"}, {2, "B"}, {3, "C"}}));
    }

    void codesThatNoListHas()
    {
        int rotation = 270, paper = 2;
        TFrmAlterarFormato dialog(rotation, paper);
        dialog.show();
        QVERIFY(dialog.findChild<QRadioButton *>("RadioGroup22")->isChecked());
        dialog.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(rotation, 90);
        QCOMPARE(paper, 11);
    }

    void designerOptions()
    {
        DesignerSettings settings;
        settings.AutoSaveEnabled = true;
        TFrmAutoSave saving(settings);
        saving.show();
        saving.findChild<QRadioButton *>("RadioGroup11")->click();
        saving.findChild<QSpinBox *>("vtempo")->setValue(15);
        saving.findChild<QRadioButton *>("RadioGroup21")->click();
        saving.findChild<QPushButton *>("btnconfirma")->click();
        QFile written(folder.at("autosave.ini"));
        QVERIFY(written.open(QFile::ReadOnly));
        QCOMPARE(written.readAll(), QByteArray("AUTOSAVE=false\r\nTIME=15\r\nCONFIRM=false\r\n"));

        qputenv("HOME", folder.at(QString()).toLocal8Bit());
        QString projects;
        TFrmPastaDefault place(projects);
        place.show();
        place.findChild<QPushButton *>("btnconfirma")->click();
        QCOMPARE(projects, projectsFolder());
        QVERIFY(QDir(projects).exists());
    }

private:
    ProgramFolder folder;
};

QTEST_MAIN(DialogsTest)
#include "dialogs_test.moc"
