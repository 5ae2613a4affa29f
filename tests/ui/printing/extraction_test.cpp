/*
 * Runs the dialogs that turn a project or one picture into PCL files, renders those files with
 * printedPcl and measures the dark dots on the pages. initTestCase builds a project folder once;
 * init then opens it in a new session before each test row and clears the files left by the row
 * before. A test presses the form's buttons, reads the files through written and joins them with
 * the calls of a print job, because a stored macro or font prints nothing until its number is
 * used. Where the dialog writes a profile, played turns it into such a job.
 */
#include "folders.h"
#include "ghostpcl.h"
#include "platform/files.h"
#include "platform/imagecanvas.h"
#include "platform/paths.h"
#include "printing/extractionforms.h"
#include "store/projecttext.h"

#include <QPushButton>
#include <QRegularExpression>
#include <QtTest>

// Projects and pictures as files for PCL printers, through their dialogs.
class ExtractionTest : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase();
    void init();
    void cleanup() { installMessages(nullptr); }

    void filesAreLoadedAndCalled_data();
    void filesAreLoadedAndCalled();
    void kordexMeetsItsTexts_data();
    void kordexMeetsItsTexts();
    void failedExtractionKeepsTheOldFiles();
    void limits();
    void chart();
    void onePicture_data();
    void onePicture();

private:
    QByteArray written(const QString &name)
    {
        // A missing file gives empty content, so a comparison with expected text fails instead of
        // reading through a result that isn't there.
        const auto content = readFile(home.filePath("notas_masc/" + name));
        return content ? *content : QByteArray();
    }
    // Members are destroyed from the last to the first: the session goes before the host it was
    // made with, and the folder goes after both.
    QTemporaryDir home;
    std::unique_ptr<Host> host;
    std::unique_ptr<ProjectSession> session;
    ScriptedMessages *told = nullptr;
    RecordingPrintSystem printers{{}};
};

namespace {

constexpr int Dpi = 300;
const PclSheet A4{.tenths = {2100, 2970}};

// Several tests lean on this text. The default font and the bold 12 make two fonts to extract, the
// cells and margins fix where the four labels begin, and the picture has to stay the last object
// because onePicture takes it with back().
const char Project[] = "project NOTAS\n    paper = A4\n    RESOLUTION = 300\n    LEFTMIN = 23\n    TOPMIN = 16\n"
                       "images LOGOS\npicture TOPO logo.png\n    WIDTH = 96\n    HEIGHT = 48\n"
                       "page NOTA\n    cells = 2x2\n    IMPLINES = S\n    margins = 10mm 10mm 10mm 10mm\n"
                       "field NOME String 30\n    sample = Ana\n"
                       "field CONSUMO Graphic 1x2\n    sample = \"jan\";10;-1\n        | \"fev\";20;-1\n"
                       "Label 20mm,20mm 40mmx6mm Nome\n"
                       "Edit 20mm,30mm 40mmx6mm NOME\n    BORDER = S\n"
                       "Edit 20mm,40mm 40mmx6mm NOME\n    font = Arial 12 bold\n    AUTOSIZE = S\n    BORDER = S\n"
                       "CheckBox 20mm,50mm 40mmx6mm NOME\n    TEXT = Pago\n"
                       "Graphic 20mm,80mm 40mmx30mm CONSUMO\n"
                       "Image 20mm,60mm 30mmx15mm logo.png\n    DESCRIPTION = A/B:C\n    STRETCH = S\n";

PrinterDescription laser()
{
    PrinterDescription printer;
    printer.name = printer.driver = "Laser";
    printer.isDefault = true;
    printer.papers = standardPapers();
    printer.resolutions = {300, 1200};
    return printer;
}

// Counts the dots darker than middle grey. bottom() and right() of a QRect are its last row and
// column, hence the inclusive loops. The box must lie on the page, as pixel() has no valid result
// outside it.
int inkIn(const QImage &page, const QRect &box)
{
    int dots = 0;
    for (int y = box.top(); y <= box.bottom(); ++y)
        for (int x = box.left(); x <= box.right(); ++x)
            dots += qGray(page.pixel(x, y)) < 128;
    return dots;
}

QRect millimetres(int x, int y, int width, int height)
{
    // Whole numbers that round down: 20 mm are 20 * 300 * 10 / 254 = 236 dots. Place and size are
    // rounded separately, so an edge can be a dot off and the checks leave some room.
    const auto dots = [](int mm) { return mm * Dpi * 10 / 254; };
    return {dots(x), dots(y), dots(width), dots(height)};
}

void click(Form &form, const char *button)
{
    // Directly connected slots run before click() returns, which lets a test look at files and
    // messages on its next line. The name must belong to a button of the form, as findChild gives
    // null otherwise.
    form.findChild<QPushButton *>(button)->click();
}

// Plays what the profile of the older print system says: its files and masks, and the texts or pictures of the data.
enum Played { Masks, Texts, Pictures };
// Appends PCL for each profile line it knows and skips the others. Files, fonts, positions and
// data values are followed in every pass; the last argument only selects what marks the page: the
// numbered masks, the texts, or the pictures named by the data. Separate passes thus give pages
// that can be compared place by place.
QByteArray played(const QStringList &profile, const std::function<QByteArray(const QString &)> &file,
                  Played what = Masks)
{
    QByteArray job, value;
    // Each .fnext takes the next line of relat.txt, and a new call of played starts at the first
    // again. There must be at least as many lines as .fnext commands, since takeFirst needs a list
    // that isn't empty.
    QStringList values = QString::fromLatin1(file("relat.txt")).split("\r\n");
    // Positions count 300 dots to the inch, so 1.5 becomes 450; the offset further down counts 720
    // to the inch, so 0.5 becomes 360.
    const auto dots = [](const QString &inches) { return QByteArray::number(qRound(300 * inches.toDouble())); };
    for (const QString &line : profile) {
        // Even an empty line splits into one empty word, so words[0] exists for every line.
        const QStringList words = line.split(' ');
        // A call with "%0" in quotes as its number takes the macro number from the current data
        // value, and only the pictures pass sends it.
        const QByteArray number = words.value(1).toLatin1();
        if (line.startsWith(".fimpgr prn "))
            job += file(words.value(2));
        else if (words[0] == ".fmcrinit")
            job += "\033&f" + number + "Y\033&f0X";
        else if (words[0] == ".fmcrend")
            job += "\033&f1X";
        else if (words[0] == ".fmcrper")
            job += "\033&f10X";
        else if (words[0] == ".fmcrcall" && what == (number == "\"%0\"" ? Pictures : Masks))
            job += "\033&f" + (what == Pictures ? value : number) + "y3X";
        else if (words[0] == ".fnext")
            value = values.takeFirst().toLatin1();
        else if (words[0] == ".flt") // Arial in points
            job += "\033(19U\033(s1p" + words.value(3).toLatin1() + "v0s0b16602T";
        else if (words[0] == ".fhdvd")
            job += "\033*p" + dots(words.value(1)) + "x" + dots(words.value(2)) + "Y";
        else if (line == "%0" && what == Texts)
            job += value;
        else if (words[0] == ".foffset")
            job += "\033&l" + QByteArray::number(qRound(720 * words[1].toDouble())) + "u" +
                   QByteArray::number(qRound(720 * words[2].toDouble())) + "Z";
    }
    return job;
}

} // namespace

void ExtractionTest::initTestCase()
{
    setProgramFolder(home.path());
    QVERIFY(QDir(home.path()).mkpath("TABLES"));
    for (const QString &file : QDir(BUILD_FOLDER "/bin/TABLES").entryList({"PDrivers.*"}))
        QVERIFY(QFile::copy(BUILD_FOLDER "/bin/TABLES/" + file, home.filePath("TABLES/" + file)));
    QVERIFY(QDir(home.path()).mkpath("notas"));
    QImage logo(96, 48, QImage::Format_RGB32);
    // Solid black makes coverage measurable: nearly the whole place of the picture has to be dark.
    logo.fill(Qt::black);
    QVERIFY(logo.save(home.filePath("notas/logo.png")));
    QVERIFY(replaceFile(home.filePath("notas/project.txt"), Project));
}

void ExtractionTest::init()
{
    auto scripted = std::make_unique<ScriptedMessages>();
    told = scripted.get();
    installMessages(std::move(scripted));
    printers = RecordingPrintSystem({laser()});
    // The old session goes while its host still exists; replacing the host first would leave the
    // session with a destroyed one.
    session.reset();
    host = std::make_unique<Host>();
    session = std::make_unique<ProjectSession>(*host);
    QVERIFY(openProjectText(*session, home.filePath("notas")));
    // The output folder follows from this name: notas.lvd leads to notas_masc, where written
    // looks.
    session->OpenProjectFile = home.filePath("notas.lvd");
    QDir(home.filePath("notas_masc")).removeRecursively();
    QFile::remove(home.filePath("ABC.prn"));
}

void ExtractionTest::filesAreLoadedAndCalled_data()
{
    QTest::addColumn<bool>("kordex");
    QTest::newRow("with their own instructions") << false;
    QTest::newRow("as the profile of KORDEX says") << true;
}

void ExtractionTest::filesAreLoadedAndCalled()
{
    QFETCH(bool, kordex);
    TFrmGeraKordex form(*session, nullptr, printers);
    QCOMPARE(form.plan.masks[0].listed(), QString("NOTA (MASC1.prn)"));
    QStringList items;
    for (const ExtractedItem &item : form.plan.items)
        items += item.listed();
    // Fonts and pictures share one run of numbers that starts at 64, fonts first: 64 and 65 for
    // the two fonts, 66 for the picture. The job below uses these numbers.
    QCOMPARE(items, QStringList({"Arial_0_0_10_n_s (FONT64.prn)", "Arial_0_0_12_B_s (FONT65.prn)",
                                 "LOGOS_TOPO (ILIST66.prn)"}));
    if (kordex)
        form.findChild<QCheckBox *>("vkordex")->click();
    click(form, "btnconfirma");
    const auto file = [this](const QString &name) { return written(name); };
    QByteArray job;
    if (kordex) {
        QCOMPARE(told->said.last(), QString("Arquivos gerados com sucesso."));
        const QStringList profile = QString::fromLatin1(written("profile.txt")).split("\r\n");
        // The offset goes back to zero after the mask page, so the picture of macro 66 prints on
        // its own page without the shift of the mask.
        job = played(profile, file) + "\f" + "\033&l0u0Z\033&f66y3X\f";
        QVERIFY(!QFile::exists(home.filePath("notas_masc/FONT64.prn")));
    } else {
        QCOMPARE(told->said.last(), QString("Extração das Máscaras, SoftFontes e ImageList realizada com sucesso!"));
        // The file opens the definition of macro 1 and at its end closes it and makes it
        // permanent, so that a printer reset doesn't drop it.
        QVERIFY(written("MASC1.prn").startsWith("\033&f1Y\033&f0X\033*t300R"));
        QVERIFY(written("MASC1.prn").endsWith("\f\033&f1X\033&f10X"));
        // Definitions go first, as a call finds only what the printer already holds. The first
        // page calls the mask and the picture, the second writes a text in font 65.
        job = written("inicio.prn") + written("MASC1.prn") + written("ILIST66.prn") + written("FONT65.prn") +
              "\033&u300D\033&f1y3X\033&f66y3X\f\033(65X\033*p600x600YAna\f";
    }
    const QList<QImage> pages = printedPcl(job + written("fim.prn"), Dpi);
    QVERIFY(pages.size() >= 2);
    const QImage &mask = pages[0];
    // Four labels, each with a frame for its data and a square to tick; a text that sizes itself has no frame.
    for (const QPoint label : {QPoint(0, 0), QPoint(95, 0), QPoint(0, 138), QPoint(95, 138)}) {
        // The label steps come from the sheet: (210 - 20) / 2 = 95 mm across and (297 - 20) / 2 =
        // 138.5 mm down, taken as 138. The boxes measured below leave room for the lost half.
        const auto at = [&](int x, int y, int width, int height) {
            return inkIn(mask, millimetres(x + label.x(), y + label.y(), width, height));
        };
        QVERIFY(at(20, 20, 12, 5) > 100);
        // The two long sides of the frame have 472 dots each, 944 together, which passes 800 even
        // with lines one dot thick.
        QVERIFY(at(20, 29, 40, 8) > 800);
        // The inside stays empty because the data comes with the job and not with the mask.
        QCOMPARE(at(21, 31, 38, 4), 0);
        QCOMPARE(at(20, 39, 40, 8), 0);
        QVERIFY(at(20, 50, 20, 5) > 100);
        // A square millimetre holds about 139 dots, so 130 asks for a picture that is black nearly
        // throughout.
        QVERIFY(at(21, 61, 28, 13) > 28 * 13 * 130);
        QCOMPARE(at(20, 80, 40, 30), 0);
    }
    QVERIFY(inkIn(pages[1], pages[1].rect()) > 100);
}

void ExtractionTest::kordexMeetsItsTexts_data()
{
    QTest::addColumn<bool>("landscape");
    QTest::newRow("upright") << false;
    QTest::newRow("across") << true;
}

// Texts stand in their frames, pictures too.
void ExtractionTest::kordexMeetsItsTexts()
{
    QFETCH(bool, landscape);
    // Each Box shares its rectangle with the Edit or VarImage after it: the drawn box is the
    // measure for the text or picture that comes with the data.
    const QByteArray project =
        QByteArray("project NOTAS\n    paper = A4") + (landscape ? " landscape" : "") +
        "\n    RESOLUTION = 300\n    TYPEPROJECT = T\n    LEFTMIN = 15\n    TOPMIN = 17\nimages LOGOS\npicture TOPO "
        "logo.png\n    WIDTH = 96\n"
        "    HEIGHT = 48\npage NOTA\nfield NOME String 30\n    sample = Ana\n"
        "field LOGO Image 20\n    CODIMAGELIST = 1\nBox 20mm,30mm 40mmx6mm\nEdit 20mm,30mm 40mmx6mm NOME\n"
        "    font = Arial 12\nBox 96,400 96x48\nVarImage 96,400 96x48 LOGO\n";
    QVERIFY(QDir(home.path()).mkpath("kordex"));
    QVERIFY(replaceFile(home.filePath("kordex/project.txt"), project));
    QFile::copy(home.filePath("notas/logo.png"), home.filePath("kordex/logo.png"));
    session = std::make_unique<ProjectSession>(*host);
    const auto opened = openProjectText(*session, home.filePath("kordex"));
    QVERIFY2(opened, qPrintable(opened ? QString() : opened.error().text));
    // Sends the output to notas_masc, which init empties, although this project lies in another
    // folder.
    session->OpenProjectFile = home.filePath("notas.lvd");
    TFrmGeraKordex form(*session, nullptr, printers);
    form.findChild<QCheckBox *>("vkordex")->click();
    click(form, "btnconfirma");
    QCOMPARE(told->said.last(), QString("Arquivos gerados com sucesso."));
    const QStringList profile = QString::fromLatin1(written("profile.txt")).split("\r\n");
    QByteArray job;
    // One page for each pass: boxes on page 0, texts on page 1, pictures on page 2.
    for (const Played what : {Masks, Texts, Pictures})
        job += played(
                   profile, [this](const QString &name) { return written(name); }, what) +
               "\f";
    QList<QImage> pages = printedPcl(job + written("fim.prn"), Dpi);
    QCOMPARE(pages.size(), 3);
    // Turned upright, the landscape pages can be measured by the same rows and columns as the
    // others.
    for (QImage &page : pages)
        if (landscape)
            page = page.transformed(QTransform().rotate(90));
    const auto inked = [&pages](int page, int top, int bottom) {
        // The smallest rectangle around the dark dots from row top up to, but without, row bottom.
        // With no ink it stays null, and contains() is false for a null rectangle, so a text that
        // didn't print fails the test.
        QRect all;
        for (int y = top; y < bottom; ++y)
            for (int x = 0; x < pages[page].width(); ++x)
                if (qGray(pages[page].pixel(x, y)) < 128)
                    all |= QRect(x, y, 1, 1);
        return all;
    };
    // Row 800 parts the two boxes: the first ends near 36 mm, about 425 dots, and the second lies
    // below.
    const int middle = 800, end = pages[0].height();
    const QRect frame = inked(0, 0, middle), text = inked(1, 0, end);
    QVERIFY2(frame.contains(text) && text.left() - frame.left() < 12,
             qPrintable(QDebug::toString(frame) + QDebug::toString(text)));
    QVERIFY(std::abs(frame.top() - millimetres(0, 30, 1, 1).top()) < 6);
    const QRect around = inked(0, middle, end), picture = inked(2, 0, end);
    QVERIFY2((around.topLeft() - picture.topLeft()).manhattanLength() < 8 && picture.width() > 280,
             qPrintable(QDebug::toString(around) + QDebug::toString(picture)));
}

void ExtractionTest::failedExtractionKeepsTheOldFiles()
{
    TFrmGeraKordex form(*session, nullptr, printers);
    click(form, "btnconfirma");
    const QByteArray before = written("MASC1.prn");
    QVERIFY(QFile::remove(home.filePath("notas_masc/ILIST66.prn")));
    QVERIFY(QDir(home.path()).mkpath("notas_masc/ILIST66.prn/x")); // nothing can take this name
    click(form, "btnconfirma");
    // The same form reports both runs, so a last message equal to the one before would mean that
    // the failure was reported as success.
    QVERIFY2(told->said.last() != told->said.value(told->said.size() - 2), qPrintable(told->said.join('\n')));
    QCOMPARE(written("MASC1.prn"), before);
    QCOMPARE(QDir(home.filePath("notas_masc")).entryList({"extracao*"}), QStringList());
}

void ExtractionTest::limits()
{
    ProjectContent many;
    many.pages.resize(33);
    QVERIFY(!planExtraction(many));
    many.pages.resize(32);
    // Each size needs a font of its own. The numbers 64 to 999 are 936, so 937 sizes are refused;
    // with one less, the last font gets 64 + 935 = 999.
    for (int size = 0; size < 937; ++size) {
        ObjectRecord object;
        object.type = ObjectKind::Edit;
        object.fontSize = size;
        many.pages[0].objects.push_back(object);
    }
    QVERIFY(!planExtraction(many));
    many.pages[0].objects.pop_back();
    QCOMPARE(planExtraction(many)->items.back().file, QString("FONT999.prn"));
}

void ExtractionTest::chart()
{
    const ProjectContent project = session->content();
    for (const ObjectRecord &object : project.pages[0].objects) {
        if (object.type != ObjectKind::Graphic)
            continue;
        const QString file = home.filePath("chart.prn");
        QVERIFY(extractPicture(project, session->workFolder(), object, {.sheet = A4, .dpi = Dpi}, file));
        // The file only defines a macro. The job around it resets the printer, chooses A4 upright
        // and calls number 1, the one used when the options name no other.
        const QList<QImage> pages = printedPcl("\033E\033&l26a0o0E" + *readFile(file) + "\033&f1y3X\f\033E", Dpi);
        QCOMPARE(pages.size(), 1);
        QVERIFY(inkIn(pages[0], millimetres(20, 80, 40, 30)) > 1000);
        return;
    }
    QFAIL("no chart");
}

void ExtractionTest::onePicture_data()
{
    QTest::addColumn<bool>("inPlace");
    QTest::newRow("where it lies on its page") << true;
    QTest::newRow("in the corner") << false;
}

void ExtractionTest::onePicture()
{
    QFETCH(bool, inPlace);
    const ProjectContent project = session->content();
    TFrmGeraImagePcl form(*session, project.pages[0].objects.back(), nullptr, printers);
    QCOMPARE(form.file, home.filePath("ABC.prn"));
    // A number other than 1 shows that the option reaches the file, whose definition and call
    // below both use 5.
    form.options.macro = 5;
    form.options.inPlace = inPlace;
    click(form, "btnconfirma");
    QVERIFY2(told->said.last().endsWith("gerado com sucesso."), qPrintable(told->said.last()));
    const QByteArray file = *readFile(form.file);
    QVERIFY(file.startsWith("\033&f5Y\033&f0X\033*t300R\033&u300D"));
    QVERIFY(file.endsWith("\033&f1X\033&f10X"));
    const QList<QImage> pages = printedPcl("\033E\033&l26a0o0E" + file + "\033&f5y3X\f\033E", Dpi);
    QCOMPARE(pages.size(), 1);
    const QRect place = inPlace ? millimetres(20, 60, 30, 15) : millimetres(6, 4, 30, 15);
    // The place has 354 * 177 = 62658 dots, and nine tenths of them are 56392. Three dots off each
    // side leave 348 * 171 = 59508, so the picture must be dark almost everywhere.
    QVERIFY(inkIn(pages[0], place.adjusted(3, 3, -3, -3)) > place.width() * place.height() * 9 / 10);
    // Equal counts mean that no ink lies more than 6 dots outside the expected place.
    QCOMPARE(inkIn(pages[0], pages[0].rect()), inkIn(pages[0], place.adjusted(-6, -6, 6, 6)));
}

QTEST_MAIN(ExtractionTest)
#include "extraction_test.moc"
