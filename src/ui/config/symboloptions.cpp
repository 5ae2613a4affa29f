#include "config/symboloptions.h"

#include "platform/numberformat.h"

#include <QLabel>

TFrmPdf417::TFrmPdf417(QString &Parameters, const QString &value, QWidget *owner)
    : Form(QStringLiteral("Formatação Gráfica do Código Pdf417"), owner), options(Pdf417Options::parse(Parameters)),
      value(value)
{
    number(QStringLiteral("vtlinhas"), QStringLiteral("&Linhas:"), options.grid.rows, 3, 89);
    number(QStringLiteral("vtcolunas"), QStringLiteral("Col&unas:"), options.grid.columns, 3, 29);
    number(QStringLiteral("vteclevel"), QStringLiteral("&Ec Level:"), options.level, 1, 5);
    number(QStringLiteral("vtx"), QStringLiteral("Proporção &X:"), options.moduleWidth, 1, 5);
    number(QStringLiteral("vty"), QStringLiteral("Proporção &Y:"), options.moduleHeight, 1, 15);
    check(QStringLiteral("vtautoreduction"), QStringLiteral("Auto &Reduction"), options.shrink)
        ->setToolTip(QStringLiteral("Usa menos linhas e colunas quando os dados são poucos"));
    beginGroup(QStringLiteral("Dimensões Físicas do Código:"));
    pixels = note({});
    inches = note({});
    endGroup();
    room = note({});
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"), [this, &Parameters]() -> Result<> {
        Parameters = options.text();
        return {};
    });
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}

void TFrmPdf417::refresh()
{
    options.grid = ValidatePdf417(options.grid, options.level);
    const QSize size = SizePdf417(options.grid, options.moduleWidth, options.moduleHeight);
    const auto inch = [](int dots) { return FloatToStrPoint(dots / 96.0).left(5); };
    pixels->setText(QStringLiteral("%1 x %2 pixels").arg(size.width()).arg(size.height()));
    inches->setText(QStringLiteral("%1 x %2 polegadas").arg(inch(size.width()), inch(size.height())));
    room->setText(options.hold(value) ? QString()
                                      : QStringLiteral("O valor do campo não cabe no código:\n"
                                                       "aumente as linhas ou as colunas."));
}

TFrmQrCode::TFrmQrCode(QString &Option, QWidget *owner)
    : Form(QStringLiteral("Formatação Gráfica do Código QrCode"), owner)
{
    radio(QStringLiteral("rgdigito"), QStringLiteral("Concatenar Dígito Verificador CRC16 no final dos dados?"),
          {QStringLiteral("Não"), QStringLiteral("Sim")},
          {[&Option] { return int(Option.toInt() == 1); }, [&Option](int item) { Option = QString::number(item); }}, 2);
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
}
