#include "dialogs/masks.h"

#include "controls/textrule.h"

#include <QCheckBox>
#include <QLabel>

MaskForm::MaskForm(const QString &type, QString &mask, const QString &maskName, QWidget *owner)
    : Form(QStringLiteral("Máscara de Impressão (%1)").arg(type), owner), mask(mask), maskName(maskName)
{
    keepValue(mask);
}

void MaskForm::dateFields(DateMaskParts &date, const QString &order, const QString &separator)
{
    beginColumns();
    choice(QStringLiteral("Dia"), QStringLiteral("&Dia:"),
           {QStringLiteral("1"), QStringLiteral("01"), QStringLiteral("None")}, date.day);
    choice(QStringLiteral("Mes"), QStringLiteral("&Mês:"),
           {QStringLiteral("3"), QStringLiteral("03"), QStringLiteral("Mar"), QStringLiteral("Março"),
            QStringLiteral("None")},
           date.month);
    choice(QStringLiteral("Ano"), QStringLiteral("A&no:"),
           {QStringLiteral("99"), QStringLiteral("1999"), QStringLiteral("None")}, date.year);
    nextColumn();
    choice(order, QStringLiteral("&Ordem Data:"), {QStringLiteral("DMA"), QStringLiteral("MDA"), QStringLiteral("AMD")},
           date.order);
    const QStringList separators{QStringLiteral("/"), QStringLiteral("-"), QStringLiteral("."), QStringLiteral(","),
                                 QStringLiteral("Espaço")};
    const QList<QChar> characters{u'/', u'-', u'.', u',', u' '};
    choice(separator + u'1', QStringLiteral("&1º Separador:"), separators,
           coded<QChar>(date.firstSeparator, characters));
    choice(separator + u'2', QStringLiteral("&2º Separador:"), separators,
           coded<QChar>(date.secondSeparator, characters));
    endColumns();
}

void MaskForm::finishMask(const QString &topic)
{
    text(maskName, QStringLiteral("EditMask"), mask)->setReadOnly(true);
    beginLine(QStringLiteral("Exemplo:"));
    example = new QLabel(this);
    field(QStringLiteral("exemplo"), {}, example);
    endLine();
    confirm(QStringLiteral("btnconfirma"), QStringLiteral("Con&firma"));
    cancel(QStringLiteral("btncancela"), QStringLiteral("&Cancela"));
    helpTopic(topic);
    help(QStringLiteral("btnajuda"), QStringLiteral("&Ajuda"));
}

void MaskForm::showMask(const QString &built, const QString &formatted)
{
    mask = built;
    example->setText(formatted);
}

TFrmDateEditMask::TFrmDateEditMask(QString &MaskDate, QWidget *owner)
    : MaskForm(QStringLiteral("Date"), MaskDate, QStringLiteral("MaskDate"), owner),
      date(DateMaskParts::parse(MaskDate))
{
    dateFields(date, QStringLiteral("Ordem"), QStringLiteral("SepDate"));
    finishMask(QStringLiteral("vejamascaradate"));
}

void TFrmDateEditMask::refresh()
{
    showMask(date.mask(), FormatDateMask(date.mask(), SampleDate));
}

static const QStringList &halfDays()
{
    static const QStringList names{QStringLiteral("12 Horas"), QStringLiteral("24 Horas")};
    return names;
}

static const QStringList &timeLengths()
{
    static const QStringList names{QStringLiteral("HH:MM:SS"), QStringLiteral("HH:MM"), QStringLiteral("HH")};
    return names;
}

TFrmTimeEditMask::TFrmTimeEditMask(QString &MaskTime, QWidget *owner)
    : MaskForm(QStringLiteral("Time"), MaskTime, QStringLiteral("MaskTime"), owner),
      time(TimeMaskParts::parse(MaskTime))
{
    beginColumns();
    radio(QStringLiteral("FormatoTime"), QStringLiteral("Formato"), halfDays(),
          coded<bool>(time.halfDay, {true, false}));
    nextColumn();
    radio(QStringLiteral("OrdemTime"), QStringLiteral("Ordem"), timeLengths(), time.length);
    endColumns();
    finishMask(QStringLiteral("vejamascaratime"));
}

void TFrmTimeEditMask::refresh()
{
    showMask(time.mask(), FormatTimeMask(time.mask(), SampleTime));
}

TFrmDateTimeEditMask::TFrmDateTimeEditMask(QString &MaskDateTime, QWidget *owner)
    : MaskForm(QStringLiteral("DateTime"), MaskDateTime, QStringLiteral("MaskDateTime"), owner),
      parts(DateTimeMaskParts::parse(MaskDateTime))
{
    dateFields(parts.date, QStringLiteral("Ordem1DateTime"), QStringLiteral("SepDateTime"));
    beginColumns();
    radio(QStringLiteral("Formato2DateTime"), QStringLiteral("Formato"), halfDays(),
          coded<bool>(parts.time.halfDay, {true, false}));
    nextColumn();
    radio(QStringLiteral("OrdDtime"), QStringLiteral("Ordem"), timeLengths(), parts.time.length);
    endColumns();
    finishMask(QStringLiteral("vejamascaradatetime"));
}

void TFrmDateTimeEditMask::refresh()
{
    showMask(parts.mask(), FormatByMask(u"DateTime", {}, parts.mask(), SampleDateTime, 14));
}

// Digits as the data file has them: "123456" with two decimals is "1234.56".
static QString withPoint(const QString &digits, int decimals)
{
    if (decimals <= 0)
        return digits;
    const QString filled = digits.rightJustified(decimals + 1, u'0');
    return filled.chopped(decimals) + u'.' + filled.right(decimals);
}

TFrmFloatEditMask::TFrmFloatEditMask(QString &MaskFloat, int decimais, const QString &valor, QWidget *owner)
    : MaskForm(QStringLiteral("Float"), MaskFloat, QStringLiteral("MaskFloat"), owner),
      parts(FloatMaskParts::parse(MaskFloat)), currency(!parts.currency.isEmpty()), value(withPoint(valor, decimais))
{
    const QStringList separators{QStringLiteral("."), QStringLiteral(",")};
    const auto place = [](QChar separator) { return separator == u',' ? 1 : 0; };
    const auto separator = [](int place) { return place == 1 ? QChar(u',') : QChar(u'.'); };
    choice(
        QStringLiteral("SepDecimal"), QStringLiteral("Separador &Decimal"), separators,
        {[=, this] { return place(parts.decimal); }, [=, this](int chosen) { parts.setDecimal(separator(chosen)); }});
    beginLine();
    check(QStringLiteral("ChkSepMilhar"), QStringLiteral("Separador de &Milhar"),
          {[this] { return !parts.thousands.isNull(); },
           [this](bool wanted) {
               if (wanted)
                   parts.setThousands(u'.');
               else
                   parts.thousands = QChar();
           }});
    thousands = choice(QStringLiteral("SepMilhar"), {}, separators,
                       {[=, this] { return parts.thousands.isNull() ? -1 : place(parts.thousands); },
                        [=, this](int chosen) { parts.setThousands(separator(chosen)); }});
    endLine();
    number(QStringLiteral("CasaDecimal"), QStringLiteral("Casas D&ecimais:"), parts.decimals, 0, 10);
    beginLine();
    QCheckBox *hasCurrency = check(QStringLiteral("ChkMoeda"), QStringLiteral("Moeda C&orrente"), currency);
    currencyText = text(QStringLiteral("Moeda"), {}, parts.currency, qMax(5, int(parts.currency.size())));
    currencyText->setValidator(new QuotelessRule(currencyText));
    connect(hasCurrency, &QCheckBox::clicked, currencyText, [this](bool wanted) {
        if (wanted)
            currencyText->setFocus();
    });
    endLine();
    yesNo(QStringLiteral("supzeros"), QStringLiteral("Suprime caracteres se valor for zero"), parts.hidesZero);
    finishMask(QStringLiteral("vejamascarafloat"));
}

void TFrmFloatEditMask::refresh()
{
    if (!currency) {
        parts.currency.clear();
        parts.currencyBehind = false;
    }
    thousands->setEnabled(!parts.thousands.isNull());
    currencyText->setEnabled(currency);
    showMask(parts.mask(), FormatFloatMask(parts.mask(), value));
}
