#pragma once

#include "controls/form.h"
#include "output/exportrun.h"
#include "output/sendsettings.h"
#include "store/records.h"

class QListWidget;

// The page range of a dialog that prints, exports or sends, and which of its pages count.
struct PageChoice
{
    explicit PageChoice(const Host &host);
    void refresh(const JobSettings &job); // the numbers follow the choice
    Result<> check(const QString &nothing) const;
    void store(Host &host) const;

    int pages; // 0 all, 1 the current page, 2 a range
    int first = 1, last = 1;
    bool even, odd;

private:
    int shown = -1;
};

// A dialog that begins with the choice of pages.
class PagesForm : public Form
{
protected:
    PagesForm(const QString &title, Host &host, QWidget *owner);
    void choosePages();
    void chooseParity();
    void refresh() override;

    Host &host;
    PageChoice choice;

private:
    QSpinBox *paginaini = nullptr, *paginafim = nullptr;
};

// A field of the project, as a reference: "[EMAIL]" for one that all pages have, or "PAGE.FIELD" for one of them.
class TFrmEmailFields : public Form
{
public:
    enum Kind { OnEveryPage, Qualified };
    TFrmEmailFields(const QString &caption, const ProjectContent &project, QString &FieldName, Kind kind = OnEveryPage,
                    QWidget *owner = nullptr);

private:
    QListWidget *ListBox1;
};

// The account that mails are sent with. What else "lastemail.cnf" holds stays.
class TFrmConfigEmail : public Form
{
public:
    explicit TFrmConfigEmail(QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    MailSettings settings;
    QWidget *vsmtp_oculto;
};

// One mail with everything that goes into it. It begins with what was sent last.
class TFrmEmailset : public Form
{
public:
    TFrmEmailset(ExportFormat format, MailCommand &mail, const ProjectContent &project, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> check();

    MailCommand &mail;
    QWidget *vsmtp_oculto;
};

// A file on an FTP server.
class TFrmFtpset : public Form
{
public:
    // Type of an export, or -1 for a data file that is fetched.
    TFrmFtpset(ExportFormat format, FtpCommand &command, QWidget *owner = nullptr);

private:
    Result<> check();

    FtpCommand &command;
};

// Both ask where exported documents go, and remember the answer. Nothing when it was given up.
std::optional<FtpCommand> AskFtpTarget(ExportFormat format, QWidget *owner);
std::optional<MailCommand> AskMailTarget(ExportFormat format, const ProjectContent &project, QWidget *owner);

// Where pictures that are named after a field go.
class TFrmConfigNomeArquivo : public Form
{
public:
    TFrmConfigNomeArquivo(const QString &PageName, QString &folder, QString &prefix, QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    Result<> check();

    const QString PageName;
    QString &folder, &prefix;
    int kind = 0, shownKind = 0;
    QLineEdit *Edit2;
};

// A mail for each document, or a PDF for each into a folder or onto a server.
class TFrmEnviarEmail : public PagesForm
{
public:
    TFrmEnviarEmail(Host &host, const ProjectContent &project, bool MultiFile, bool HasPageKey,
                    QWidget *owner = nullptr);

    ExportTarget target() const;
    ExportFormat format() const; // with the password it is stored in the run when the choice is confirmed
    const QString &attachmentName() const { return attachment; }

protected:
    void refresh() override;

private:
    void mailFields();
    void fileFields();
    QLineEdit *fieldBox(const QString &name, const QString &chooser, const QString &title, QString &field);
    Result<> chooseHtml();
    Result<> store();
    Result<> checkMail();
    Result<> checkFiles();

    const ProjectContent &project;
    const bool MultiFile, HasPageKey;
    MailSettings mail;
    MultiFileSettings files;
    int image = 2; // "QDX", "GIF", "PDF"
    int messageKind = 0;
    QString password, attachment;

    QLineEdit *VTSENHAPDF, *VTPREFIXO = nullptr;
    QPushButton *btnsenhapdf;
};

// A button beside a box, which chooses what goes into it; the box gets room for so many letters.
QPushButton *beside(QLineEdit *box, QPushButton *chooser, int letters);

// Passwords of a PDF are letters and digits; a field that holds them is chosen, not typed, and goes as a whole.
void limitToPdfPassword(QLineEdit *box);
