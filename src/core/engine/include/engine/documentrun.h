#pragma once

#include "engine/pagepainter.h"
#include "script/conversion.h"
#include "store/projectsession.h"

// The document of a run: its data file, converted first when the project has a script, and the place of each page in
// it. Everything that shows, prints or exports pages starts from here.
class DocumentRun
{
public:
    explicit DocumentRun(ProjectSession &session);
    ~DocumentRun();

    // Loads the data file of the run; without one the user is asked, or an unattended run fails. What went wrong has
    // been reported when the answer is false.
    bool StartRun();
    bool LoadDataFile(bool askValidation);

    // Where the data come from: "NO" for a data file as it is, else the kind of the project's conversion script.
    QString GetDataSourceType() const;

    const ProjectLayout &layout() const { return *project; }
    const PageIndex &index() const { return pages; }
    int pageCount() const { return pages.count(); }
    // The index file of a document archive knows no keys: whoever asks for documents has them read from the data.
    // Answers whether there are any; a failure has been reported.
    bool readKeys();
    // The file that was given, before any conversion; null when the data come from elsewhere. What changed during the
    // run was not printed as it is now.
    const std::shared_ptr<const SourceFile> &source() const { return given; }
    const QString &givenFile() const { return givenName; } // its name

    PagePainter painter() { return painter(pages); }
    PagePainter painter(const PageIndex &index) { return PagePainter(*project, index, pictures); }

    // The conversion left something out, or letters that no data file can hold. It has been reported.
    bool lacksData() const { return hasLosses; }

    QDateTime runStart = QDateTime::currentDateTime();

private:
    enum class Conversion { Done, Failed, Cancelled };
    Conversion RunConversion(QString &reason);
    void tellLosses(const QStringList &losses);
    QString scriptFile() const; // empty when the data file is used as it is

    ProjectSession &session;
    Host &host;
    std::unique_ptr<ProjectLayout> project;
    PageIndex pages;
    std::shared_ptr<const SourceFile> given;
    QString givenName;
    std::shared_ptr<const MisreadLines> misread; // where a script has written the data file
    PictureFiles pictures;
    QString sourceType;
    bool hasLosses = false, readsUtf8 = false, cutsUtf8 = false; // by the script
};

// Fails for data in UTF-8, whose accents would come out as two letters each, and in UTF-16.
Result<> checkEncoding(const SourceFile &given, const SourceFile &pages);

// This program is the one of the family that shows document archives: a setting names it.
bool isDocumentViewer();

// Breaks a text into the lines that a label of some width prints on the project's pages; conversion scripts ask for it.
TextWrapper textWrapper(const ProjectSession &project);
