/*
 * Two dialogs edit the options of bar codes that are stored as text. The Pdf417 one parses the
 * text into options, lets the controls change them and writes the text back on Confirm, while its
 * refresh() corrects the grid and shows the resulting size. The QrCode one has a single switch
 * that reads and writes the caller's string itself.
 */
#include "config/symboloptions.h"

#include "platform/numberformat.h"

#include <QLabel>

TFrmPdf417::TFrmPdf417(QString &Parameters, const QString &value, QWidget *owner)
    : Form("Formatação Gráfica do Código Pdf417", owner), options(Pdf417Options::parse(Parameters)), value(value)
{
    number("vtlinhas", "&Linhas:", options.grid.rows, 3, 89);
    number("vtcolunas", "Col&unas:", options.grid.columns, 3, 29);
    number("vteclevel", "&Ec Level:", options.level, 1, 5);
    number("vtx", "Proporção &X:", options.moduleWidth, 1, 5);
    number("vty", "Proporção &Y:", options.moduleHeight, 1, 15);
    check("vtautoreduction", "Auto &Reduction", options.shrink)
        ->setToolTip("Usa menos linhas e colunas quando os dados são poucos");
    beginGroup("Dimensões Físicas do Código:");
    pixels = note({});
    inches = note({});
    endGroup();
    room = note({});
    confirm("btnconfirma", "Con&firma", [this, &Parameters]() -> Result<> {
        Parameters = options.text();
        return {};
    });
    cancel("btncancela", "&Cancela");
}

void TFrmPdf417::refresh()
{
    // The corrected grid goes back into options before anything is measured, so the size shown and
    // the test of the value both rest on it.
    options.grid = ValidatePdf417(options.grid, options.level);
    const QSize size = SizePdf417(options.grid, options.moduleWidth, options.moduleHeight);
    // Counts 96 dots to the inch, so 240 dots are 2.5; the text is cut to five characters at most.
    const auto inch = [](int dots) { return FloatToStrPoint(dots / 96.0).left(5); };
    pixels->setText(QStringLiteral("%1 x %2 pixels").arg(size.width()).arg(size.height()));
    inches->setText(QStringLiteral("%1 x %2 polegadas").arg(inch(size.width()), inch(size.height())));
    room->setText(options.hold(value) ? QString()
                                      : QStringLiteral("O valor do campo não cabe no código:\n"
                                                       "aumente as linhas ou as colunas."));
}

TFrmQrCode::TFrmQrCode(QString &Option, QWidget *owner) : Form("Formatação Gráfica do Código QrCode", owner)
{
    // Only a stored 1 selects Sim; toInt() gives 0 for empty or unreadable text, which selects
    // Não.
    radio("rgdigito", "Concatenar Dígito Verificador CRC16 no final dos dados?", {"Não", "Sim"},
          {[&Option] { return int(Option.toInt() == 1); }, [&Option](int item) { Option = QString::number(item); }}, 2);
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
}
