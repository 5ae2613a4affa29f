#include "platform/pdf.h"
#include "platform/processes.h"
#include "recordingcanvas.h"
#include "testdocument.h"

#include <QTest>

namespace {

// Twice the design, so that its lengths are easy to follow.
constexpr int Dpi = 192;

QString pageOf(const QStringList &lines)
{
    return "@BEGIN_PAGE P\n" + lines.join('\n') + (lines.isEmpty() ? "" : "\n") + "@END_PAGE\n";
}

// A label that fills its box shows where an object lies.
const QString Filled = "    FONTTRANSPARENT = N\n";

} // namespace

class CompositionTest : public QObject
{
    Q_OBJECT

private slots:
    void cells_data()
    {
        QTest::addColumn<QString>("settings");
        QTest::addColumn<QList<QPoint>>("places"); // of the records 1, 2, 3 and 6
        // A4 of 1588 x 2246 dots with margins of 32: cells of 762 x 727.
        QTest::newRow("row by row") << "" << QList<QPoint>{{0, 0}, {762, 0}, {0, 727}, {762, 1454}};
        QTest::newRow("column by column") << "    LABELORDER = N\n"
                                          << QList<QPoint>{{0, 0}, {0, 727}, {0, 1454}, {762, 1454}};
        QTest::newRow("moved with each cell") << "    SUMARY = 11\n    AJTLEFTV = 10\n    AJTTOPV = 5\n"
                                              << QList<QPoint>{{0, 0}, {782, 0}, {0, 737}, {782, 1474}};
        QTest::newRow("moved once") << "    SUMARY = 00\n    AJTLEFTV = 10\n    AJTTOPV = 5\n"
                                    << QList<QPoint>{{0, 0}, {782, 0}, {0, 737}, {782, 1464}};
    }

    void cells()
    {
        QFETCH(QString, settings);
        QFETCH(QList<QPoint>, places);
        QString records;
        for (const char *number : {"1", "2", "3", "6"})
            records += QStringLiteral("@BEGIN_RECORD %1\nregistro %1\n@END_RECORD\n").arg(number);
        TestDocument document("project T\npage P\n    cells = 2x3\n" + settings +
                                  "field A String 20\nEdit 30,40 100x20 A\n" + Filled,
                              "@BEGIN_PAGE P\n" + records + "@END_PAGE\n");
        RecordingCanvas canvas(Dpi);
        document.draw(canvas);
        QCOMPARE(canvas.textsOnly(), QStringList({"registro 1", "registro 2", "registro 3", "registro 6"}));
        for (int i = 0; i < 4; ++i)
            QCOMPARE(canvas.fills[i].box.topLeft(), places[i] + QPoint(60, 80));
    }

    // A PDF keeps what the copies of a page share; their numbers and their faults stay their own.
    void copies()
    {
        QString project = "project T\npage P\n    VIAS = 2\nfield A String 20\nExpression 30,400 200x20 [FALTA]\n";
        for (int i = 0; i < 10; ++i)
            project += QStringLiteral("Edit 30,%1 100x20 A\n").arg(40 + 20 * i);
        const QString numbers = project + "Expression 30,300 200x20 [PAGE_NUMBER] * 100 + [VIA_NUMBER]\n";
        for (const bool isWrong : {false, true}) {
            TestDocument document(isWrong
                                      ? numbers + "Expression 30,350 200x20 1+\n" +
                                            QString(project.mid(project.indexOf("Edit"))).replace("Edit 30", "Edit 300")
                                      : numbers,
                                  pageOf({"Ana"}) + pageOf({"Rui"}));
            QCOMPARE(document.index.count(), 4);
            PagePainter painter = document.painter();
            QList<qsizetype> faults;
            PdfSource source;
            source.sheet = [](int page, PdfPage &) { return page < 4; };
            source.draw = [&](int page, Canvas &canvas) -> Result<> {
                const auto drawn = painter.DrawPage(page, {}, canvas);
                faults += drawn ? qsizetype(drawn->faults.size()) : -1;
                return {};
            };
            const QString pdf = document.folder + "/copies.pdf";
            QVERIFY(writePdfFile(pdf, source, {}));
            QCOMPARE(faults, QList<qsizetype>(4, 1 + isWrong));
            const auto text = runProgram("pdftotext", {"-layout", pdf, "-"});
            QVERIFY(text);
            const QStringList pages = QString::fromUtf8(text->output).split('\f');
            for (int page = 0; page < 4; ++page) {
                QCOMPARE(pages[page].count(page < 2 ? "Ana" : "Rui"), isWrong ? 20 : 10);
                QVERIFY(pages[page].contains(QString::number(100 * (page + 1) + page % 2 + 1)));
            }
        }
    }

    // On a page that is drawn upside down, by its design or for the printer, everything lies at the opposite corner.
    void turnedPages()
    {
        const QString page = "project T\npage P\n%1Label 10,20 100x30 x\n" + Filled;
        TestDocument upright(page.arg(""), pageOf({})), turned(page.arg("    ROTATION = 180\n"), pageOf({}));
        PageView view;
        view.margins = {8, 12};
        for (const bool byPrinter : {false, true}) {
            RecordingCanvas canvas(Dpi);
            view.upsideDown = byPrinter;
            (byPrinter ? upright : turned).draw(canvas, 0, view);
            QCOMPARE(canvas.fills[0].box.topLeft(), QPoint(1588 - 12 - 200 - 16, 2246 - 28 - 60 - 24));
            QCOMPARE(canvas.texts[0].degrees, 180);
        }
        view.upsideDown = false;
        view.offset = {100, -100}; // a centimetre
        RecordingCanvas canvas(Dpi);
        upright.draw(canvas, 0, view);
        QCOMPARE(canvas.fills[0].box.topLeft(), QPoint(20 + 76 - 8, 40 - 75 - 12));
    }

    // Also the sides of a box, and barcodes that are shorter than their objects.
    void turnedBoxAndBarcode_data()
    {
        QTest::addColumn<QString>("type");
        QTest::newRow("bars") << "I25";
        QTest::newRow("a symbol that shrinks to its value") << "Pdf417";
    }

    void turnedBoxAndBarcode()
    {
        QFETCH(QString, type);
        const QString page = "project T\npage P\n%1field C BarCode 4\n    TYPECODBAR = " + type +
                             "\nBarCode 10,20 300x30 C\n    VARLABEL = 24120101031\n"
                             "Box 10,100 100x50\n    LINECOLOR4 = 255\n";
        TestDocument upright(page.arg(""), pageOf({"1234"})),
            turned(page.arg("    ROTATION = 180\n"), pageOf({"1234"}));
        RecordingCanvas first(Dpi), second(Dpi);
        upright.draw(first);
        turned.draw(second);
        const auto redLine = [](const RecordingCanvas &canvas) {
            for (const RecordingCanvas::Line &line : canvas.lines)
                if (line.pen.color == 255)
                    return line.from.x();
            return -1;
        };
        QVERIFY(qAbs(redLine(first) - 20) < 4);
        QVERIFY(qAbs(redLine(second) - (1588 - 20)) < 4);
        const auto reaches = [](const RecordingCanvas &canvas) {
            int left = 9999, right = 0;
            for (const RecordingCanvas::Filled &bar : canvas.fills) {
                left = qMin(left, bar.color == Black ? bar.box.x() : left);
                right = qMax(right, bar.color == Black ? bar.box.x() + bar.box.width() : right);
            }
            return std::pair(left, right);
        };
        QVERIFY(qAbs(reaches(first).first - 20) < 4);
        QVERIFY(qAbs(reaches(second).second - (1588 - 20)) < 4);
    }

    void bubbleField()
    {
        TestDocument document("field B BarCode 4\n    TYPECODBAR = BolhaCode6cpi\n"
                              "BarCode 0,0 64x16 B\n    FONTNAME = ABCD\n"
                              "BarCode 0,50 64x16 B\n    LINESTYLE1 = 0\n",
                              pageOf({"0100"}));
        RecordingCanvas canvas(Dpi);
        document.draw(canvas);
        QCOMPARE(canvas.textsOnly().join(QString()), QStringLiteral("ACD"));
        QCOMPARE(canvas.shapes, 4 + 1 + 1); // circles, one filled; then the filled one alone
    }

    void texts()
    {
        TestDocument document("project T\npage P\n    VIAS = 3\n"
                              "field NOME String 20\nfield VALOR Float 10\n    DECIMALS = 2\nfield OBS Memo 20x2\n"
                              "Edit 0,0 99x20 NOME\n    VISIBLE = T\n"
                              "Expression 0,20 99x20 [NOME] & ' / ' & FORMAT_FLOAT([VALOR] * 2,'9.999,99')\n"
                              "Expression 0,40 99x20 [NOME] * 2\n"
                              "IIF 0,60 99x20 @EXP1=[VALOR]@OPER=>@EXP2=100@THEN='a@b.com'@ELSE='menos'@END\n"
                              "ViaText 0,80 99x20 Primeira via\n    VARLABEL = Primeira via\n    | Segunda via\n"
                              "Memo 0,100 99x40 OBS\n"
                              "Label 0,140 99x20 {/S}riscado{/s}\n"
                              "Edit 0,160 500x20 NOME\n    AUTOSIZE = S\n    ALIGNMENT = 2\n    VISIBLE = T\n",
                              pageOf({"erro", "1234.5", "um", "dois"}));
        QCOMPARE(document.index.count(), 3);
        RecordingCanvas canvas(Dpi);
        const PageOutcome outcome = document.draw(canvas, 1);
        QCOMPARE(canvas.textsOnly(), QStringList({"erro", "erro / 2.469,00", "<??\?>", "a@b.com", "Segunda via", "um",
                                                  "dois", "riscado", "erro"}));
        // A value that reads "erro" is no failure.
        QCOMPARE(outcome.faultTexts(), QStringList{"Erro na expressão \"Expression2\" (22)"});
        QCOMPARE(outcome.markedRegions.size(), 2);
        QCOMPARE(outcome.markedRegions[0], QRect(0, 0, 198, 40));
        QVERIFY(canvas.texts.last().at.x() < 20); // as wide as its text, and to the left

        RecordingCanvas third(Dpi);
        document.draw(third, 2);
        QVERIFY(!third.textsOnly().contains("Segunda via"));
    }

    // An amount that its field can't show is no other amount, wherever it is used.
    void amountTooLong()
    {
        TestDocument document("field VALOR Float 8.2\nfield NOME String 5\nEdit 0,0 99x20 VALOR\n"
                              "Expression 0,20 99x20 [VALOR] * 2\n"
                              "IIF 0,40 99x20 @EXP1=[VALOR]@OPER=>@EXP2=100@THEN='a'@ELSE='b'@END\n"
                              "TextBank 0,60 700x20\n    VARLABEL = 001 - Banco do Brasil\n    | Linha Digitável\n"
                              "    | Valor do Documento           F(11,2) [VALOR]\nEdit 0,80 99x20 NOME\n",
                              pageOf({"123456.78", "Ana"}), false);
        RecordingCanvas canvas(Dpi);
        const QStringList errors = document.draw(canvas).faultTexts();
        QCOMPARE(canvas.textsOnly(), QStringList({"<??\?>", "<??\?>", "<??\?>", "erro", "Ana"}));
        QCOMPARE(errors.size(), 4);
        for (const QString &error : errors)
            QVERIFY2(error.endsWith("O número 123456.78 não cabe no campo VALOR"), qPrintable(error));
    }

    // A mask takes digits by their places, so what is written otherwise would print as another date.
    void datesOfOtherForms()
    {
        TestDocument document("field D Date 8\n    EDITMASK = DD/MM/AAAA\nfield H Time 6\n    EDITMASK = HH:MM\n"
                              "Edit 0,0 99x20 D\nEdit 0,20 99x20 H\n",
                              pageOf({"10122026", " 093000"}) + pageOf({"101226", "0930"}) + pageOf({"00000000", ""}) +
                                  pageOf({" 1122026", " 93000"}) + pageOf({"10/12/2026", "09:30"}) +
                                  pageOf({"40122026", "93000"}) + pageOf({"1122026", "930"}) +
                                  pageOf({"10 12 2026", "9 30 0"}) + pageOf({"CONTRA ENTREGA", "-"}) +
                                  pageOf({"--------", "AAAAAA"}),
                              false);
        QStringList printed;
        for (int page = 0; page < 10; ++page) {
            RecordingCanvas canvas(Dpi);
            const QStringList errors = document.draw(canvas, page).faultTexts();
            printed += canvas.textsOnly().join(' ');
            QCOMPARE(errors.size(), page < 4 || page > 7 ? 0 : 2);
        }
        QCOMPARE(printed, QStringList({"10/12/2026 09:30", "10/12/26 09:30", "00/00/0000", " 1/12/2026  9:30"}) +
                              QStringList(4, "<??\?> <??\?>") + QStringList({"CONTRA ENTREGA -", "--/--/---- AA:AA"}));
    }

    // An amount without some of its digits is another one, which looks as right as any.
    void lostDigits_data()
    {
        QTest::addColumn<QString>("object");
        QTest::addColumn<QString>("value");
        QTest::addColumn<bool>("isTold");
        const auto row = [](const char *name, const char *object, const char *value, bool isTold) {
            QTest::newRow(name) << QString(object) << QString(value) << isTold;
        };
        row("room enough", "Edit 0,0 60x20 VALOR\n    ALIGNMENT = 2", "12345.67", false);
        row("the first digits", "Edit 0,0 60x20 VALOR\n    ALIGNMENT = 2", "112345.67", true);
        row("the last digits", "Edit 0,0 60x20 VALOR", "112345.67", true);
        row("less than half a digit", "Edit 0,0 67x20 VALOR\n    ALIGNMENT = 2", "112345.67", false);
        row("broken onto a line below the box", "Edit 0,0 70x20 PRECO\n    WORDWRAP = S", "112345.67", true);
        row("a box lower than its text", "Edit 0,0 90x14 VALOR", "112345.67", false);
        row("nothing but the heads of the digits", "Edit 0,0 90x6 VALOR\n    VALIGNMENT = 1", "112345.67", true);
        row("a box that follows its text", "Edit 0,0 9x9 VALOR\n    AUTOSIZE = S", "112345.67", false);
        row("turned", "Edit 0,0 20x60 VALOR\n    ROTATION = 90", "112345.67", true);
        row("a text that is an amount", "Edit 0,0 40x20 NOME", "112345.67", true);
        row("a name", "Edit 0,0 40x20 NOME", "Rua 112345", false);
        row("a name that was broken", "Edit 0,0 40x20 NOME\n    WORDWRAP = S", "Rua 112,50", false);
        row("a code that is cut at its end", "Edit 0,0 40x20 NOME", "00112345", false);
        row("a code that is cut at its beginning", "Edit 0,0 40x20 NOME\n    ALIGNMENT = 2", "00112345", true);
        row("a line of a memo", "Memo 0,0 50x40 ITENS\n    ALIGNMENT = 2", "112345.67", true);
        row("a line below a memo", "Memo 0,0 99x6 ITENS\n    VALIGNMENT = 1", "12.50", true);
        row("an item below a memo", "Memo 0,0 99x14 ITENS\n    VALIGNMENT = 1", "Porca 12,50", true);
        row("an address below a memo", "Memo 0,0 99x14 ITENS\n    ALIGNMENT = 2\n    VALIGNMENT = 1", "Rua Direita 12",
            false);
        row("over the edge of the paper", "Edit 760,0 90x20 VALOR", "112345.67", true);
        row("inside of it", "Edit 700,0 200x20 VALOR", "112345.67", false);
        row("beyond the paper", "Edit 900,0 90x20 VALOR", "112345.67", false);
        row("beside a text", "Expression 0,0 60x20 [MOEDA] & ' ' & Format_Float([VALOR],'9.999,99')", "112345.67",
            true);
        row("worked out", "Expression 0,0 60x20 'R$ ' & Format_Float([VALOR] * 2,'9.999,99')", "112345.67", true);
        row("behind words", "Expression 0,0 99x20 'Total a pagar: R$ ' & Format_Float([VALOR],'9.999,99')", "112345.67",
            true);
        row("a text with a number", "Expression 0,0 60x20 [NOME] & ' ' & Format_Float([VALOR],'9.999,99')", "1.00",
            false);
        row("hidden", "Edit 0,0 60x20 VALOR\n    VISIBLE = N", "112345.67", false);
        row("whole code", "BarCode 0,0 300x50 CODIGO", "PEDIDO-026", false);
        row("blanks behind a code", "BarCode 0,0 300x50 CODIGO", "PEDIDO-026     ", false);
        row("cut code", "BarCode 0,0 300x50 CODIGO", "PEDIDO-2026-000123", true);
        row("check digit that the type works out", "BarCode 0,0 300x50 EAN", "7896012202586", false);
        row("check digit that is another one", "BarCode 0,0 300x50 EAN", "7896012202580", true);
        row("code that a reader takes", "BarCode 0,0 300x50 CARTAO", "*ABC-123*", false);
        row("code without its asterisks", "BarCode 0,0 300x50 CARTAO", "ABC-123", true);
        row("code over the edge of the paper", "BarCode 700,0 300x50 CODIGO", "PEDIDO-026", true);
    }

    void lostDigits()
    {
        QFETCH(QString, object);
        QFETCH(QString, value);
        QFETCH(bool, isTold);
        TestDocument document("field VALOR Float 12.2\n    EDITMASK = 9.999,99\nfield PRECO Float 12.2\n"
                              "    EDITMASK = 'R$ '9.999,99\nfield NOME String 30\nfield CODIGO BarCode 10\n"
                              "    TYPECODBAR = Code128b\nfield EAN BarCode 12\n    TYPECODBAR = Ean13dv\n"
                              "field ITENS Memo 20x2\nfield MOEDA String 3\nfield CARTAO BarCode 14\n"
                              "    TYPECODBAR = Code39\n" +
                                  object + "\n",
                              pageOf({value, value, value, value, value, value, value, "R$", value}), false);
        RecordingCanvas canvas(Dpi);
        const std::vector<PageFault> faults = document.draw(canvas).faults;
        QCOMPARE(faults.size(), isTold);
        QVERIFY(!isTold || faults[0].kind == FaultKind::CutDigits);
    }

    // Whoever reads it looks for the item, and not for all that the memo has.
    void lostItem()
    {
        TestDocument document("field ITENS Memo 20x3\nMemo 0,0 99x14 ITENS\n    VALIGNMENT = 1\n",
                              pageOf({"Parafuso 1,50", "Porca 12,50", "Arruela"}), false);
        RecordingCanvas canvas(Dpi);
        const QStringList faults = document.draw(canvas).faultTexts();
        QCOMPARE(faults.size(), 1);
        QVERIFY2(faults[0].contains("\"Porca 12,50\" não cabe em"), qPrintable(faults[0]));
    }

    void datesYearFirst()
    {
        TestDocument document("field D Date 8\n    EDITMASK = DD/MM/AAAA\n"
                              "field M DateTime 14\n    EDITMASK = DD/MM/AAAA HH:MM\n"
                              "Edit 0,0 300x20 D\nEdit 0,20 300x20 M\n"
                              "Expression 0,40 300x20 FORMAT_DATE([D] + 1,'DD/MM/AAAA')\n",
                              pageOf({"20101231", "2010-12-31 134500"}) + pageOf({"2010-12-31", "25122026 134500"}) +
                                  pageOf({" 10012025", "25122026134500"}),
                              false);
        QStringList printed;
        for (int page = 0; page < 3; ++page) {
            RecordingCanvas canvas(Dpi);
            QCOMPARE(document.draw(canvas, page).faultTexts(), QStringList());
            printed += canvas.textsOnly().join(' ');
        }
        QCOMPARE(printed,
                 QStringList({"31/12/2010 31/12/2010 13:45 01/01/2011", "31/12/2010 25/12/2026 13:45 01/01/2011",
                              "10/01/2025 25/12/2026 13:45 11/01/2025"}));
    }

    // A code without its last digits may be another customer's.
    void cutCodes_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("printed");
        QTest::addColumn<bool>("isTold");      // where it's shown
        QTest::addColumn<bool>("isToldOfUse"); // by calculations and slips
        const auto row = [](const char *name, const char *code, const char *printed, bool isTold, bool ofUse) {
            QTest::newRow(name) << code << printed << isTold << ofUse;
        };
        row("that fits", "0012345678", "0012345678", false, false);
        row("zeros in front", "00000482117", "0000048211", true, true);
        row("longer", "12345678901", "1234567890", false, true);
        row("with letters", "12 un", "0000012000", true, true);
        row("blanks in front", "      12345678", "0012345678", false, false);
        row("blanks behind", "1234567890    ", "1234567890", false, false);
        row("with its check digit", "1234567890-1", "1234567890", false, false);
        row("with a dash inside", "1234567-89", "-123456789", true, true);
        row("with a sign behind its zeros", "0000000-89", "-000000089", false, false);
        row("with a slash that prints as 0", "123456/2026", "1234560202", true, true);
        row("none", "00000000000000", "0000000000", false, false);
    }
    void cutCodes()
    {
        QFETCH(QString, code);
        QFETCH(bool, isTold);
        QFETCH(bool, isToldOfUse);
        const QString field = "field N Numeric 10\n    EDITMASK = 0000000000\n", shown = "Edit 0,0 300x20 N\n";
        const QString slip = "TextBank 0,20 700x20\n    VARLABEL = 001 - Banco do Brasil\n    | Linha Digitável\n"
                             "    | Convênio                     N(07)   2701234\n"
                             "    | Nosso Número                 N(10)   [N]\n"
                             "    | Carteira                     N(02)   17\n"
                             "    | Data de Vencimento           D(08)   10122024\n"
                             "    | Valor do Documento           F(11,2) 181.42\n";
        const auto told = [&](const QString &objects) {
            TestDocument document(field + objects, pageOf({code}), false);
            RecordingCanvas canvas(Dpi);
            const QStringList errors = document.draw(canvas).faultTexts();
            if (objects == shown)
                [&] { QTEST(canvas.textsOnly().value(0), "printed"); }();
            return errors;
        };
        QCOMPARE(told(shown).size(), isTold);
        QCOMPARE(told("Expression 0,0 300x20 FORMAT_NUMERIC([N],'0000000000')\n").size(), isTold);
        QCOMPARE(told("Expression 0,0 300x20 [N] + 0\n").size(), isToldOfUse);
        QCOMPARE(told(shown + "    VISIBLE = N\n").size(), 0);
        const QStringList ofSlip = told(slip).filter("foi lido como");
        QCOMPARE(ofSlip.size(), isToldOfUse);
        if (isToldOfUse)
            QVERIFY2(ofSlip[0].contains("N: \"" + code), qPrintable(ofSlip[0]));
    }

    // A name that the list doesn't have costs the picture alone, and nothing where no object shows it.
    void pictureOfNoList()
    {
        TestDocument document("project T\nimages FIGURAS\npage P\nfield F Image 20\n    CODIMAGELIST = 1\n"
                              "field G Image 20\nfield A String 5\nVarImage 0,0 40x40 F\nEdit 0,60 99x20 A\n",
                              pageOf({"   ", "SELO", "Ana"}) + pageOf({"SELO", "", "Eva"}), false);
        RecordingCanvas canvas(Dpi);
        QCOMPARE(document.draw(canvas).faultTexts(), QStringList());
        const PageOutcome outcome = document.draw(canvas, 1);
        QCOMPARE(outcome.faultTexts(), QStringList("\"SELO\" no campo F não está na lista de imagens"));
        QVERIFY(outcome.faults[0].kind == FaultKind::Picture);
        QCOMPARE(canvas.textsOnly(), QStringList({"Ana", "Eva"}));
    }

    // A field that was renamed counts as 0 where it has its old name, and the run says so once for a sheet of labels.
    void missingField()
    {
        TestDocument document("project T\npage P\n    cells = 2x1\nfield A Float 8.2\n"
                              "Expression 0,0 99x20 [A] + [TOTAL]\nIIF 0,20 99x20 @EXP1=[SALDO]@OPER=>@EXP2=[A]"
                              "@THEN='a'@ELSE='b'@END\n",
                              "@BEGIN_PAGE P\n@BEGIN_RECORD 1\n2\n@END_RECORD\n@BEGIN_RECORD 2\n3\n@END_RECORD\n"
                              "@END_PAGE\n");
        RecordingCanvas canvas(Dpi);
        const PageOutcome outcome = document.draw(canvas);
        QCOMPARE(canvas.textsOnly(), QStringList({"2", "b", "3", "b"}));
        QCOMPARE(outcome.faults.size(), 2);
        QVERIFY(outcome.faults[0].text.contains("TOTAL") && outcome.faults[1].text.contains("SALDO"));
        QVERIFY(outcome.faults[0].kind == FaultKind::MissingField);
    }

    // A mask shows the first digits of a code on purpose, and those of an amount or a sum make another one.
    void shortMasks()
    {
        TestDocument document(
            "field N Numeric 5\nfield V Float 8.2\nExpression 0,0 99x20 FORMAT_NUMERIC([N],'000')\n"
            "Expression 0,20 99x20 FORMAT_NUMERIC([V],'00')\n"
            "Expression 0,40 99x20 FORMAT_NUMERIC([N]-[V],'00')\n"
            "Expression 0,60 99x20 FORMAT_NUMERIC([PAGE_NUMBER],'0')\n"
            "IIF 0,80 99x20 @EXP1=FORMAT_NUMERIC([N]-[V],'00')@OPER=<@EXP2=30@THEN='a'@ELSE='b'@END\n",
            pageOf({"12345", "12180.00"}) + pageOf({"00014", "12.50"}));
        const auto printed = [&document](int page, QStringList &told) {
            RecordingCanvas canvas(Dpi);
            told = document.draw(canvas, page).faultTexts();
            return canvas.textsOnly().join(' ');
        };
        QStringList told;
        QCOMPARE(printed(0, told), "123 12 16 1 a");
        QCOMPARE(told.size(), 3);
        QVERIFY2(told[0].endsWith("12180") && told[1].endsWith("165") && told[2].endsWith("165"),
                 qPrintable(told.join('\n')));
        QCOMPARE(printed(1, told), "014 12 01 2 a");
        QCOMPARE(told, QStringList());
    }

    // A number that a script has read of "1234,50" is right where a mask puts the comma back.
    void misreadByAScript()
    {
        TestDocument document("field VALOR Numeric 6\n    EDITMASK = ###0,00\nfield TOTAL Numeric 6\n"
                              "    EDITMASK = 000000\nEdit 0,0 100x20 VALOR\nEdit 0,40 100x20 TOTAL\n",
                              pageOf({"123450", "123450"}));
        const auto misread = std::make_shared<MisreadLines>();
        const qint64 first = qstrlen("@BEGIN_PAGE P\r\n"), second = first + qint64(qstrlen("123450\r\n"));
        for (const qint64 place : {first, second})
            misread->add(place, Reading::OtherCode, "1234,50");
        document.index.misread = misread;
        RecordingCanvas canvas(Dpi);
        QCOMPARE(document.draw(canvas).faultTexts(), QStringList("TOTAL: \"1234,50\" foi lido como 123450"));
    }

    // Who gets the data gets no marks, so the run that hands them over tells of them, each with its own customer.
    void misreadValuesOfCopies()
    {
        const QString data = "@BEGIN_PAGE P\r\n@BEGIN_RECORD 1\r\nAna\r\n1\r\n1\r\n@END_RECORD\r\n"
                             "@BEGIN_RECORD 2\r\nEva\r\n1250\r\n1275\r\n@END_RECORD\r\n@END_PAGE\r\n";
        TestDocument document("project T\npage P\n    cells = 2x1\nfield NOME String 9\n    CONSISTFUNC = PK\n"
                              "field VALOR Float 9.2\nfield OUTRO Float 9.2\nEdit 0,0 100x20 VALOR\n",
                              data);
        const auto misread = std::make_shared<MisreadLines>();
        misread->add(data.indexOf("1250"), Reading::OtherValue, "12.50");
        misread->add(data.indexOf("1275"), Reading::OtherValue, "12.75");
        document.index.misread = misread;
        const auto told = [](const PageOutcome &outcome) {
            QStringList lines;
            for (const PageFault &fault : outcome.faults)
                lines += fault.name + ' ' + fault.text;
            return lines;
        };
        const QString shown = "Eva VALOR: \"12.50\" foi lido como 1250.00";
        RecordingCanvas canvas(Dpi);
        QCOMPARE(told(document.draw(canvas)), QStringList(shown));
        QCOMPARE(told(*document.painter().misreadValues(0, CopiedAs::Pages)), QStringList(shown));
        QCOMPARE(told(*document.painter().misreadValues(0, CopiedAs::Data)),
                 QStringList({shown, "Eva OUTRO: \"12.75\" foi lido como 1275.00"}));
    }

    // Checked data are refused where a script has made another amount of them, and where a credit would be paid.
    void refusedReadings_data()
    {
        QTest::addColumn<int>("reading");
        QTest::addColumn<QString>("line");
        QTest::addColumn<bool>("isRefused");
        QTest::addColumn<bool>("isRefusedBySlip");
        const auto row = [](const char *name, Reading reading, const char *line, bool shown, bool paid) {
            QTest::newRow(name) << int(reading) << line << shown << paid;
        };
        row("another amount", Reading::OtherValue, "1250.000000", true, true);
        row("a credit without its sign", Reading::Credit, "1250.000000", false, true);
        row("another code", Reading::OtherCode, "1250", false, false);
        row("nothing", Reading::OtherValue, "", true, true);
    }
    void refusedReadings()
    {
        QFETCH(int, reading);
        QFETCH(QString, line);
        const auto isRefused = [&](const QString &object) {
            TestDocument document("field VALOR Float 9.2\n" + object, pageOf({line}), false);
            const auto misread = std::make_shared<MisreadLines>();
            misread->add(qstrlen("@BEGIN_PAGE P\r\n"), Reading(reading), "12.50");
            return !indexDataFile(SourceFile::open(document.folder + "/data.txt"), *document.layout, document.host,
                                  true, misread);
        };
        QTEST(isRefused("Edit 0,0 99x20 VALOR\n"), "isRefused");
        QTEST(isRefused("TextBank 0,0 700x20\n    VARLABEL = 001 - Banco do Brasil\n    | Linha Digitável\n"
                        "    | Valor do Documento           F(11,2) [VALOR]\n"),
              "isRefusedBySlip");
    }

    // A slip that can't be paid must not go out unnoticed.
    void bankSlipData_data()
    {
        QTest::addColumn<QString>("due");
        QTest::addColumn<QString>("value");
        QTest::addColumn<bool>("isRight");
        QTest::newRow("right") << "10122024"
                               << "181.42" << true;
        QTest::newRow("a date that doesn't exist") << "31022024"
                                                   << "181.42" << false;
        QTest::newRow("a negative value") << "10122024"
                                          << "-5.00" << false;
        QTest::newRow("a credit") << "10122024"
                                  << "5.00CR" << false;
    }

    void bankSlipData()
    {
        QFETCH(QString, due);
        QFETCH(QString, value);
        QFETCH(bool, isRight);
        const QString items = "    VARLABEL = 001 - Banco do Brasil\n%1"
                              "    | Convênio                     N(07)   2701234\n"
                              "    | Nosso Número                 N(10)   12345\n"
                              "    | Carteira                     N(02)   17\n"
                              "    | Data de Vencimento           D(08)   [DATA]\n"
                              "    | Valor do Documento           F(11,2) [VALOR]\n";
        TestDocument document("field DATA Date 8\nfield VALOR Float 12\n    DECIMALS = 2\nTextBank 0,0 700x20\n" +
                                  items.arg("    | Linha Digitável\n") + "BarCodeBank 0,40 405x50\n" + items.arg(""),
                              pageOf({due, value}), false);
        RecordingCanvas canvas(Dpi);
        const PageOutcome outcome = document.draw(canvas);
        QCOMPARE(outcome.faults.size(), isRight ? 0 : 2);
        QCOMPARE(canvas.textsOnly().contains("erro"), !isRight);
        const auto data = SourceFile::open(document.folder + "/data.txt");
        QCOMPARE(bool(indexDataFile(data, *document.layout, document.host, true)), isRight || value == "-5.00");
    }

    void passes_data()
    {
        QTest::addColumn<int>("pass");
        QTest::addColumn<QStringList>("shown");
        QTest::newRow("all") << int(PageView::Everything) << QStringList{"fixo", "dado"};
        QTest::newRow("data alone") << int(PageView::OnlyData) << QStringList{"dado"};
        QTest::newRow("the form alone") << int(PageView::OnlyFixed) << QStringList{"fixo"};
    }

    void passes()
    {
        QFETCH(int, pass);
        TestDocument document("field A String 9\nLabel 0,0 99x20 fixo\nEdit 0,20 99x20 A\n"
                              "Label 0,40 99x20 oculto\n    VISIBLE = N\nEdit 0,60 99x20 A\n    VISIBLE = P\n",
                              pageOf({"dado"}));
        RecordingCanvas canvas(Dpi);
        PageView view;
        view.pass = PageView::Pass(pass);
        view.toPrinter = true;
        document.draw(canvas, 0, view);
        QTEST(canvas.textsOnly(), "shown");
    }

    void frameGridAndStamp()
    {
        TestDocument document("project T\npage P\n    cells = 2x1\n    IMPLINES = S\n    LINESTYLE = 0\n"
                              "    MOLDURA = S\n    LINEHEIGHTM = 9\n",
                              "@BEGIN_PAGE P\n@BEGIN_RECORD 1\n@END_RECORD\n@END_PAGE\n");
        document.index.entries[0].Status = 1;
        RecordingCanvas canvas(Dpi);
        document.draw(canvas);
        QCOMPARE(canvas.textsOnly().join(' '), QStringLiteral("Documento CANCELADO"));
        canvas.lines.remove(0, canvas.lines.size() - 5);      // of the stamp
        QCOMPARE(canvas.lines[0].from, QPoint(762 + 32, 32)); // between the cells
        QCOMPARE(canvas.lines[0].to, QPoint(762 + 32, 2246 - 32));
        QCOMPARE(canvas.lines[1].pen.width, 6); // 9 / 2.9 at 100 dpi
        QCOMPARE(canvas.lines[1].from, QPoint(35, 35));
        QCOMPARE(canvas.lines[1].to, QPoint(1588 - 32 - 3, 35));
    }

    // Commands are drawn in the cell of their record, and those between two pages on the page that follows. Any page
    // finds the font that the pages before it have left.
    void drawingCommands()
    {
        const QString record = "@BEGIN_RECORD %1\n@@T,1,1,1,aqui\n@END_RECORD\n";
        TestDocument document("project T\npage P\n    cells = 2x1\n",
                              "@BEGIN_PAGE P\n" + record.arg(1) + "@END_PAGE\n@@F,Courier New,,,20\n@BEGIN_PAGE P\n" +
                                  record.arg(1) + record.arg(2) + "@END_PAGE\n@BEGIN_PAGE P\n" + record.arg(2) +
                                  "@END_PAGE\n");
        RecordingCanvas first(Dpi), second(Dpi), third(Dpi);
        document.draw(third, 2);
        document.draw(second, 1);
        document.draw(first);
        QCOMPARE(second.texts[0].at, QPoint(192, 192));
        QCOMPARE(second.texts[1].at, QPoint(762 + 192, 192));
        QVERIFY(second.texts[0].width > first.texts[0].width);
        QCOMPARE(third.texts[0].width, second.texts[1].width);
    }

    // What lies beyond the first cell is cut in every cell, but not on a screen.
    void pictures()
    {
        QImage image(100, 50, QImage::Format_RGB32);
        image.fill(Qt::red);
        TestDocument document("field FOTO FileImage 60\nFileImage 700,10 100x50 FOTO\n    STRETCH = N\n",
                              pageOf({"@foto.bmp"}));
        document.write("foto.bmp", *bmpBytes(image));
        RecordingCanvas canvas(Dpi), screen(96);
        QVERIFY(document.draw(canvas).faults.empty());
        document.draw(screen);
        QCOMPARE(canvas.pictures.size(), 1);
        QCOMPARE(canvas.pictures[0].first, QRect(1400, 20, 1556 - 1400, 100));
        QCOMPARE(screen.pictures[0].first, QRect(700, 10, 100, 50));

        TestDocument missing("field FOTO FileImage 60\nFileImage 10,10 100x50 FOTO\n", pageOf({"@../foto.bmp"}));
        QCOMPARE(missing.draw(canvas).faults.size(), 1);

        // One that lacks its end is shown as far as it goes. Nobody is told of what nobody sees.
        const QString object = "FileImage 10,10 100x50 FOTO\n";
        for (const QString &more : {QString(), QStringLiteral("    VISIBLE = N\n")}) {
            TestDocument damaged("field FOTO FileImage 60\n" + object + more, pageOf({"@foto.bmp"}));
            damaged.write("foto.bmp", bmpBytes(image)->chopped(500));
            RecordingCanvas part(Dpi);
            const std::vector<PageFault> faults = damaged.draw(part).faults;
            QCOMPARE(faults.size(), more.isEmpty() ? 1 : 0);
            QCOMPARE(part.pictures.size(), more.isEmpty() ? 1 : 0);
            QVERIFY(faults.empty() || faults[0].kind == FaultKind::Picture);
        }
    }

    // The ends of a chart's scale may come from the record.
    void chartScaleFromAField()
    {
        TestDocument document("field TETO Float 10\n    DECIMALS = 2\nfield G Graphic 1x2\nGraphic 0,0 400x300 G\n"
                              "    VARLABEL = @CNFGRAPH@\n    | ECONFIG=String,Float\n    | ELINHAS=2\n"
                              "    | YEAUTOMATICA=FALSE\n    | YEMAXIMOAUTOMATICO=FALSE\n    | YMAXIMUM=[TETO]\n",
                              pageOf({"500", "\"a\";10;-1", "\"b\";20;-1"}));
        RecordingCanvas canvas(Dpi);
        document.draw(canvas);
        QVERIFY(canvas.textsOnly().contains("500,00"));
    }

    void search_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<bool>("inData");
        QTest::addColumn<bool>("shown");
        QTest::newRow("a value, in other letters") << "joão" << true << true;
        QTest::newRow("the form") << "cliente" << false << true;
        QTest::newRow("worked out") << "JOÃO!" << false << true;
        QTest::newRow("a value that no object shows") << "segredo" << true << false;
        QTest::newRow("nowhere") << "pedro" << false << false;
    }

    void search()
    {
        QFETCH(QString, text);
        TestDocument document("field NOME String 20\nfield B String 20\nLabel 0,0 99x20 Cliente\n"
                              "Expression 0,20 99x20 [NOME] & '!'\n",
                              pageOf({"João", "segredo"}));
        PagePainter painter = document.painter();
        QTEST(*painter.PageContainsText(0, text, true, {}), "inData");
        QTEST(*painter.PageContainsText(0, text, false, {}), "shown");
    }
};

QTEST_MAIN(CompositionTest)
#include "composition_test.moc"
