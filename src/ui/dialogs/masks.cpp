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
    choice("Dia", "&Dia:", {"1", "01", "None"}, date.day);
    choice("Mes", "&Mês:", {"3", "03", "Mar", "Março", "None"}, date.month);
    choice("Ano", "A&no:", {"99", "1999", "None"}, date.year);
    nextColumn();
    choice(order, "&Ordem Data:", {"DMA", "MDA", "AMD"}, date.order);
    const QStringList separators{"/", "-", ".", ",", "Espaço"};
    const QList<QChar> characters{u'/', u'-', u'.', u',', u' '};
    choice(separator + u'1', "&1º Separador:", separators, coded<QChar>(date.firstSeparator, characters));
    choice(separator + u'2', "&2º Separador:", separators, coded<QChar>(date.secondSeparator, characters));
    endColumns();
}

void MaskForm::finishMask(const QString &topic)
{
    text(maskName, "EditMask", mask)->setReadOnly(true);
    beginLine("Exemplo:");
    example = new QLabel(this);
    field("exemplo", {}, example);
    endLine();
    confirm("btnconfirma", "Con&firma");
    cancel("btncancela", "&Cancela");
    helpTopic(topic);
    help("btnajuda", "&Ajuda");
}

void MaskForm::showMask(const QString &built, const QString &formatted)
{
    mask = built;
    example->setText(formatted);
}

TFrmDateEditMask::TFrmDateEditMask(QString &MaskDate, QWidget *owner)
    : MaskForm("Date", MaskDate, "MaskDate", owner), date(DateMaskParts::parse(MaskDate))
{
    dateFields(date, "Ordem", "SepDate");
    finishMask("vejamascaradate");
}

void TFrmDateEditMask::refresh()
{
    showMask(date.mask(), FormatDateMask(date.mask(), SampleDate));
}

static const QStringList &halfDays()
{
    static const QStringList names{"12 Horas", "24 Horas"};
    return names;
}

static const QStringList &timeLengths()
{
    static const QStringList names{"HH:MM:SS", "HH:MM", "HH"};
    return names;
}

TFrmTimeEditMask::TFrmTimeEditMask(QString &MaskTime, QWidget *owner)
    : MaskForm("Time", MaskTime, "MaskTime", owner), time(TimeMaskParts::parse(MaskTime))
{
    beginColumns();
    radio("FormatoTime", "Formato", halfDays(), coded<bool>(time.halfDay, {true, false}));
    nextColumn();
    radio("OrdemTime", "Ordem", timeLengths(), time.length);
    endColumns();
    finishMask("vejamascaratime");
}

void TFrmTimeEditMask::refresh()
{
    showMask(time.mask(), FormatTimeMask(time.mask(), SampleTime));
}

TFrmDateTimeEditMask::TFrmDateTimeEditMask(QString &MaskDateTime, QWidget *owner)
    : MaskForm("DateTime", MaskDateTime, "MaskDateTime", owner), parts(DateTimeMaskParts::parse(MaskDateTime))
{
    dateFields(parts.date, "Ordem1DateTime", "SepDateTime");
    beginColumns();
    radio("Formato2DateTime", "Formato", halfDays(), coded<bool>(parts.time.halfDay, {true, false}));
    nextColumn();
    radio("OrdDtime", "Ordem", timeLengths(), parts.time.length);
    endColumns();
    finishMask("vejamascaradatetime");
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
    : MaskForm("Float", MaskFloat, "MaskFloat", owner), parts(FloatMaskParts::parse(MaskFloat)),
      currency(!parts.currency.isEmpty()), value(withPoint(valor, decimais))
{
    const QStringList separators{".", ","};
    const auto place = [](QChar separator) { return separator == u',' ? 1 : 0; };
    const auto separator = [](int place) { return place == 1 ? QChar(u',') : QChar(u'.'); };
    choice(
        "SepDecimal", "Separador &Decimal", separators,
        {[=, this] { return place(parts.decimal); }, [=, this](int chosen) { parts.setDecimal(separator(chosen)); }});
    beginLine();
    check("ChkSepMilhar", "Separador de &Milhar",
          {[this] { return !parts.thousands.isNull(); },
           [this](bool wanted) {
               if (wanted)
                   parts.setThousands(u'.');
               else
                   parts.thousands = QChar();
           }});
    thousands = choice("SepMilhar", {}, separators,
                       {[=, this] { return parts.thousands.isNull() ? -1 : place(parts.thousands); },
                        [=, this](int chosen) { parts.setThousands(separator(chosen)); }});
    endLine();
    number("CasaDecimal", "Casas D&ecimais:", parts.decimals, 0, 10);
    beginLine();
    QCheckBox *hasCurrency = check("ChkMoeda", "Moeda C&orrente", currency);
    currencyText = text("Moeda", {}, parts.currency, qMax(5, int(parts.currency.size())));
    currencyText->setValidator(new QuotelessRule(currencyText));
    connect(hasCurrency, &QCheckBox::clicked, currencyText, [this](bool wanted) {
        if (wanted)
            currencyText->setFocus();
    });
    endLine();
    yesNo("supzeros", "Suprime caracteres se valor for zero", parts.hidesZero);
    finishMask("vejamascarafloat");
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
