#include "printing/paperdialogs.h"

#include "store/columns.h"

#include <QListWidget>
#include <QRegularExpressionValidator>

TFrmCustom::TFrmCustom(QSize &tenths, const CustomLimits &limits, QWidget *owner)
    : Form("Custom", owner), limits(limits)
{
    const auto hold = [this](const QString &across, const QString &down) {
        const QSize held = heldCustomSize(this->limits, across, down);
        width = QString::number(held.width());
        length = QString::number(held.height());
        return held;
    };
    hold(QString::number(tenths.width()), QString::number(tenths.height()));
    note("Dimensões do Papel (0,1mm):");
    static const QRegularExpression digits("[0-9]*");
    const auto side = [&](const char *name, const QString &caption, QString &value, int least, int most) {
        QLineEdit *edit = text(QLatin1String(name), caption, value, 5);
        edit->setValidator(new QRegularExpressionValidator(digits, edit));
        edit->setInputMethodHints(Qt::ImhPreferNumbers);
        unit(edit, QStringLiteral("(%1 ... %2)").arg(least).arg(most));
        onLeave(edit, [this, hold]() -> Result<> {
            hold(width, length);
            return {};
        });
    };
    side("tamx", "C&omprimento:", width, limits.smallest.width(), limits.largest.width());
    side("tamy", "Al&tura:", length, limits.smallest.height(), limits.largest.height());
    confirm("BtnConfirma", "Con&firma", [this, hold, &tenths]() -> Result<> {
        tenths = hold(width, length);
        return {};
    });
    cancel("BtnCancela", "&Cancela");
    helpTopic("vejacustom");
    help("btnajuda", "&Ajuda");
}

TFrmSelDriver::TFrmSelDriver(QString &DriverName, QWidget *owner)
    : ListForm("Seleção de Drivers Disponíveis para o KORDEX", owner)
{
    attempt([this]() -> Result<> {
        DriverCatalogue catalogue(this);
        if (auto opened = catalogue.open(); !opened)
            return opened;
        for (bool more = catalogue.drivers.first(); more; more = catalogue.drivers.next())
            names += catalogue.drivers.text(PDRIVERS::DRIVERNAME);
        return {};
    });
    chosen = int(names.indexOf(DriverName));
    QListWidget *list = lines(
        "driver", "Drivers Disponívies", [this] { return names; }, chosen);
    QPushButton *push = confirm("BtnConfirma", "Con&firma", [this, &DriverName]() -> Result<> {
        DriverName = names.value(chosen);
        return {};
    });
    connect(list, &QListWidget::itemDoubleClicked, push, &QPushButton::click);
    cancel("BtnCancela", "&Cancela");
}
