#pragma once

#include "drivers/driver.h"
#include "printing/listform.h"
#include "store/records.h"

// The tray from which a copy of a page takes its paper, and a command that projects keep with it; no job sends it.
struct CopyTray
{
    QString page{};
    int code = 1, copy = 1;
    int tray = 0; // 0 the job's
    QString finish{};
};

// A tray as its place in the list of a printer. Cancel gives back its code, since another printer has other places.
Value<int> trayValue(int &code, const std::vector<TrayDescription> &trays);

// For a project, which has little room: copies without a tray of their own and without a finish code need no line.
Result<> shortenTrayList(QString &trayList);

// Trays and finish codes for every copy of every page. A tray list has a line "PPCC=tray", with the finish code right
// behind the tray.
class TFrmBandejas : public ListForm
{
public:
    TFrmBandejas(QString &trayList, const std::vector<PageRecord> &pages, const std::vector<TrayDescription> &trays,
                 QWidget *owner = nullptr);

protected:
    void refresh() override;

private:
    void readTrays(const std::vector<PageRecord> &pages);
    QStringList shown() const;
    Result<> apply();

    QString &trayList;
    const std::vector<TrayDescription> trays;
    std::vector<CopyTray> copies;
    int chosen = 0;
    QPushButton *btnlimpar, *btfc;
};

// The trays of a driver of the catalogue.
class TFrmBinSourse : public ListForm
{
public:
    explicit TFrmBinSourse(std::vector<TrayDescription> &trays, QWidget *owner = nullptr);

private:
    Result<> change(int place);
    Result<> exclude();

    std::vector<TrayDescription> edited;
    int chosen = 0;
};

// Includes a tray, or gives the one in that place another name.
class TFrmAltBinSource : public Form
{
public:
    TFrmAltBinSource(std::vector<TrayDescription> &trays, int place, QWidget *owner = nullptr);

private:
    int code = 1;
    QString description;
};

QStringList trayNames(const std::vector<TrayDescription> &trays); // "15 - Superior"
