#pragma once

#include <QString>

#include <memory>

class QWidget;

// Starts the runtime for a project and a data file and waits for it, from any program that links this:
//
//     TLvR run;
//     run.LVProjeto = "nota.lvr";
//     run.LVDatafile = "dados.txt";
//     run.LVTipoCmd = TLvR::cprint;
//     run.LVModal = true;
//     if (run.Execute() && run.LVStatus == 0) ...      // every page has come out
//
// To link, with this header beside prog.cpp and BIN for the folder of the programs:
//
//     g++ -fPIC prog.cpp BIN/lvr.so -Wl,-rpath,BIN $(pkg-config --cflags --libs Qt6Core)
//
// What is missing (runtime, project, data file) is told through the messages service; the runtime tells of the rest
// itself. Many runs of one project go faster in step mode, where one runtime keeps the project open:
//
//     run.StepMode = true;
//     bool done = run.Execute() && run.LVStatus == 0; // the first step
//     run.LVDatafile = "outros.txt";
//     done = run.Step() && run.LVStatus == 0 && done; // and each further one
//     run.SendClose();
class TLvR
{
public:
    enum Ttipocmd { cpreview, cprint, cexport };
    enum Ttipoobj { ctodos, cvariaveis, coverlay };
    enum TIntercala { cDefault, cTrue, cFalse };
    enum Ttipoexport { Datafile, BitMap, GIF, PDF, QdxFile, QdxDados };
    enum Tresolution { p96, p144, p192, p288 };
    enum Tpaletacor { colorida, monocromatica };
    enum TDuplex { d0Projeto, d1Simplex, d2Vertical, d3Horizontal, d4DefaultPrinter };

    explicit TLvR(QWidget *Owner = nullptr); // of the messages
    ~TLvR();                                 // ends a runtime in step mode
    TLvR(const TLvR &) = delete;

    // False when the runtime couldn't be started, or ended before it took over its command or step file. After a
    // runtime in step mode was killed, the next call answers false, and the one after it works. Names without a folder
    // are completed in the properties.
    bool Execute();

    // How the last run or step has ended: 0 every page came out, 1 pages, documents or files are missing, 2 all pages
    // came out, but some have a fault: "<???>" or "erro" in the place of a value, code or slip line; digits cut off; a
    // barcode that no reader takes; a value that a script couldn't read, or letters that it lost; a chart's value that
    // is no number; a damaged or missing picture; a field that the page lacks. -1: Execute didn't wait for the end, as
    // LVModal and steps do.
    // A step that fails leaves an older PDF as it is: go by the status and not by the file.
    int LVStatus = -1;

    Ttipocmd LVTipoCmd = cpreview;
    QString LVProjeto;
    bool LVCnfFile = false;      // the project's own command file, beside it, counts and not these properties
    QString LVDatafile;          // a file, an address, or "%DEFAULT%" for the project's sample data
    QString LVPrinter;           // "DEFAULT" is the system's
    QString LVFilePrint;         // print into this file
    bool LVTrocaArquivo = false; // the user may choose another data file in the preview
    Ttipoobj LVTipoObj = ctodos;
    int LVBandejaBin1 = -1, LVBandejaBin2 = -1;
    TIntercala LVBandejaIntercala = cDefault;
    int LVBandejaQtdIntercala = -1;
    QString LVBandejaBoneca; // trays by page and copy: "PAGE.1=7,..."
    quint16 LVCopias = 0;    // 0 here and below: not given
    bool LVPares = true, LVImpares = true;
    quint16 LVpgSplit = 0, LVpgInicial = 0, LVpgFinal = 0;
    quint16 LVoffsetX = 0, LVoffsetY = 0; // 1/10 mm
    Ttipoexport LVTipoExportacao = Datafile;
    QString LVArquivoExportacao; // with its ".pdf": else "nota.01" becomes "nota.pdf"
    Tresolution LVResolucao = p96;
    Tpaletacor LVPaletaCor = colorida;
    bool LVQuiet = false;    // no windows: what goes wrong is in the runtime's log
    bool LVModal = false;    // wait until the runtime ends
    bool LVValidate = false; // check every value of the data file
    QString LVLogFile;
    bool LVKillFile = false; // delete the data file when all has come out: 0 or 2
    QString LVParScript;     // "NAME=value,NAME=value"
    QString LVSQLUser, LVSQLPassword, LVSQLDataBase;
    TDuplex LVDuplex = d0Projeto;

    // ---- Step mode. A step changes the command, data file, printer, pages, copies, offsets and export; the rest, as
    // LVProjeto and LVParScript, waits for the next Execute. LVpgSplit and LVKillFile have no effect. Copies, pages and
    // offsets that are 0 stay as the steps before had them: LVpgInicial = 1 and a high LVpgFinal print all again.

    bool Step();                            // writes the next step and waits until the runtime has done it
    bool SendStep(const QString &FileName); // only writes it
    bool SendClose();                       // ends the runtime; false when it had ended before
    QString StepFile() const;               // where the runtime looks for steps

    bool StepMode = false;   // asks Execute for it
    bool StepActive = false; // a runtime waits for steps; the next Execute ends it first
    QString StepRuntime;     // its program
    qint64 ProcessId = 0;    // of the runtime that was started last

private:
    bool fail(const QString &text) const;
    bool findRuntime(QString &runtime) const;
    bool completeNames();
    bool writeCommandFile(const QString &file) const;
    bool isTaken(const QString &file) const;
    void resetStep();
    int takeStatus();
    void forgetStatus();

    QWidget *owner;
    QString statusFile; // the runtime writes it
    // A runtime in step mode ends when the program that has started it is gone.
    struct Watch;
    std::unique_ptr<Watch> watch;
};
