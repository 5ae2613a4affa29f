#include "folders.h"
#include "store/projecttext.h"

#include <QTemporaryDir>
#include <QtTest>

class ProjectTextTest : public QObject
{
    Q_OBJECT
private slots:
    void readsWhatIsSaid();
    void comesBackTheSame();
    void saysWhereItIsWrong_data();
    void saysWhereItIsWrong();
    void warnsOfWhatCantPrint();
};

static const QString Sample = QStringLiteral(SOURCE_FOLDER "/tests/core/store/sample");

void ProjectTextTest::readsWhatIsSaid()
{
    const auto project = readProjectText(Sample);
    QVERIFY2(project, qPrintable(project ? QString() : project.error().text));
    QCOMPARE(project->pages.size(), size_t(3));
    QCOMPARE(project->project.width, 794);

    const PageContent &note = project->pages[0];
    QCOMPARE(note.page.leftMargin, 38);
    QCOMPARE(note.page.formWidth, 794 - 38 - 30);
    QCOMPARE(note.fields[0].value, QStringLiteral("Maria "));
    QCOMPARE(note.fields[2].valueText, QStringLiteral("Primeira\r\nsegunda\tlinha\r\nÇÃO\r\nquarta"));
    QCOMPARE(note.fields[3].imageItemName, QStringLiteral("BRASIL"));

    const ObjectRecord &edit = note.objects[1];
    QCOMPARE(edit.field, 1);
    QCOMPARE(edit.fontColor, 0x0080FF);
    QCOMPARE(edit.description, QStringLiteral("Edit1"));
    QCOMPARE(note.objects[3].lineDirection, 1);
    QCOMPARE(note.objects[5].varLabel, QStringLiteral("VALOR * 2\r\n"));
    QVERIFY(note.objects[7].picture.startsWith("BM"));
    QCOMPARE(note.objects[8].text, QStringLiteral("duas\r\nlinhas"));
    QCOMPARE(note.objects[9].code, 31); // after a number that was given
    QCOMPARE(project->pages[1].page.cells(), 6);
    QCOMPARE(project->pages[1].objects[0].text, QStringLiteral("  com brancos "));
}

void ProjectTextTest::comesBackTheSame()
{
    const QTemporaryDir folder;
    const auto project = readProjectText(Sample);
    QVERIFY(writeProjectText(*project, folder.path()));
    const auto again = readProjectText(folder.path());
    QVERIFY2(again, qPrintable(again ? QString() : again.error().text));

    QCOMPARE(cellsOf(again->project), cellsOf(project->project));
    QCOMPARE(cellsOf(again->imageLists[0].items[0]), cellsOf(project->imageLists[0].items[0]));
    QCOMPARE(again->pages.size(), project->pages.size());
    for (size_t p = 0; p < project->pages.size(); ++p) {
        const PageContent &was = project->pages[p], &is = again->pages[p];
        QCOMPARE(cellsOf(is.page), cellsOf(was.page));
        QCOMPARE(is.fields.size(), was.fields.size());
        for (size_t i = 0; i < was.fields.size(); ++i)
            QCOMPARE(cellsOf(is.fields[i]), cellsOf(was.fields[i]));
        QCOMPARE(is.objects.size(), was.objects.size());
        for (size_t i = 0; i < was.objects.size(); ++i)
            QCOMPARE(cellsOf(is.objects[i]), cellsOf(was.objects[i]));
    }
}

void ProjectTextTest::saysWhereItIsWrong_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("expected");
    QTest::newRow("column") << "project A\npage B\n  TOPMARGEM = 1"
                            << "linha 3: TOPMARGEM";
    QTest::newRow("field") << "project A\npage B\nEdit 1,1 2x2 NOME"
                           << "linha 3: a página não tem o campo NOME";
    QTest::newRow("number") << "project A\n  RESOLUTION = alta"
                            << "linha 2: alta";
    QTest::newRow("too many labels") << "project A\npage B\n  cells = 40000x2"
                                     << "linha 3: 40000";
    QTest::newRow("endless place") << "project A\npage B\nEdit 99999999999mm,1 2x2"
                                   << "linha 3: ";
    QTest::newRow("a letter of another alphabet") << "project Ac\u0327a\u0303o\npage B\nLabel 1,1 2x2 \"Łódź\""
                                                  << "linha 3: a letra Ł";
    QTest::newRow("too long") << "project A\npage B\n  ONLYFIRST = SIM"
                              << "linha 3: ONLYFIRST";
    QTest::newRow("name too long") << "project A\npage Etiquetas de endereço"
                                   << "linha 2: DESCRIPTION";
    QTest::newRow("no text to go on") << "page A\nfield B\nEdit 1,1 2x2 B\n  | mais"
                                      << "linha 4: não há texto";
    QTest::newRow("no page") << "project A\nfield B"
                             << "linha 2";
    QTest::newRow("nothing to print") << "project A"
                                      << "não tem página";
    QTest::newRow("page twice") << "page A\npage B\npage a"
                                << "linha 3: já há uma página";
    QTest::newRow("field twice") << "page A\nfield NOME\nfield Nome"
                                 << "linha 3: a página já tem o campo";
    QTest::newRow("barcode type")
        << "page A\nfield B BarCode 9\n TYPECODBAR = CODE128A_l\nfield C BarCode 9\n TYPECODBAR = Code93"
        << "linha 5: código de barras Code93";
    QTest::newRow("picture outside") << "project A\npage B\nImage 1,1 2x2 ../x.bmp"
                                     << "linha 3";
}

void ProjectTextTest::saysWhereItIsWrong()
{
    QFETCH(QString, text);
    QFETCH(QString, expected);
    const QTemporaryDir folder;
    QFile file(folder.filePath("project.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(text.toUtf8());
    file.close();
    const auto project = readProjectText(folder.path());
    QVERIFY(!project);
    QVERIFY2(project.error().text.contains(expected), qPrintable(project.error().text));
}

// Such texts are packed all the same.
void ProjectTextTest::warnsOfWhatCantPrint()
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("project.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write("page A\nfield VALOR Float 9.2\n"
               "Expression 1,1 2x2 'Total ' & FORMAT_FLOAT([VALOR],'9.999,99')\n"
               "Expression 1,1 2x2 [VALLOR] * 2\n"
               "Expression 1,1 2x2 [VALOR] * (2\n"
               "IIF 1,1 2x2\n  VARLABEL = @EXP1=[VALOR]@OPER=>@EXP2=[LIMITE]@THEN='a'@ELSE='b'@END\n"
               "TextBank 1,1 2x2\n  VARLABEL = 001 - Banco do Brasil\n    | Código do Banco\n"
               "TextBank 1,1 2x2\n  VARLABEL = 999 - Banco da Praça\n"
               "field A Numeric 5\nfield B Numeric 5\n  EDITMASK = 00000\nEdit 1,1 2x2 A\nEdit 1,1 2x2 B\n"
               "Edit 1,1 2x2 VALOR\n");
    file.close();
    QStringList warnings;
    const auto project = readProjectText(folder.path(), &warnings);
    QVERIFY2(project, qPrintable(project ? QString() : project.error().text));
    const QStringList expected{"linha 4: ", "linha 5: ", "linha 6: ", "linha 11: ", "linha 16: ", "linha 18: "};
    QVERIFY2(warnings.size() == expected.size(), qPrintable(warnings.join('\n')));
    for (qsizetype i = 0; i < expected.size(); ++i)
        QVERIFY2(warnings[i].contains(expected[i]), qPrintable(warnings[i]));
    QVERIFY2(warnings[3].contains("banco 999"), qPrintable(warnings[3]));
}

QTEST_MAIN(ProjectTextTest)
#include "projecttext_test.moc"
