#include "controls/dateedit.h"

#include "formats/copiedtext.h"
#include "formats/fieldvalues.h"
#include "formats/readings.h"
#include "platform/dates.h"
#include "platform/messages.h"
#include "platform/rounding.h"
#include "platform/text.h"
#include "unfocused.h"

#include <QTimer>

#include <algorithm>
#include <cmath>

TDateEdit::TDateEdit(QWidget *owner) : LineBox(owner)
{
    setInputMethodHints(Qt::ImhPreferNumbers);
    ApplyMask();
    connect(this, &QLineEdit::textChanged, this, &TDateEdit::Change);
}

// The last digits of a part, filled up with zeros in front.
static QString lastDigits(const QString &part, int count)
{
    return part.rightJustified(count, u'0').right(count);
}

static QString twoDigits(int number)
{
    return lastDigits(QString::number(number), 2);
}

bool TDateEdit::IsEmptyDate(const QString &text) const
{
    return text == u"00/00/00" || text == u"00/00/0000" ||
           std::all_of(text.begin(), text.end(), [this](QChar c) { return c == u' ' || c == separator; });
}

int TDateEdit::DaysInMonth(int month, int year)
{
    return QDate(qMax(1, year), month, 1).daysInMonth();
}

// Two digits are of this century.
static int fullYear(const QString &year, const QDate &today)
{
    return intOr(year, 0) + (year.size() == 2 ? today.year() / 100 * 100 : 0);
}

QString TDateEdit::NormalizeDateText(const QString &text) const
{
    if (IsEmptyDate(text))
        return {};
    const QDate now = today();
    const int width = century ? 4 : 2;
    const QString thisYear = QString::number(now.year()).right(width);

    QString plain = QString(text).remove(u' ');
    const QString digits = QString(plain).remove(separator);
    if (const QString date = withDayFirst(digits); century && digits.size() == 8 && date != digits)
        plain = date.left(2) + separator + date.mid(2, 2) + separator + date.mid(4);
    const qsizetype first = plain.indexOf(separator), last = plain.lastIndexOf(separator);
    QString year = last < 0 ? QString() : plain.mid(last + 1).left(4).right(width);
    if (year.isEmpty() && !assumeDefault)
        return {};
    year = thisYear.left(width - year.size()) + year;

    const auto corrected = [this](const QString &part, int now, int highest) {
        const int number = intOr(lastDigits(part, 2), 0);
        if (number >= 1 && number <= highest)
            return number;
        return !assumeDefault ? 0 : number > highest ? highest : now;
    };
    const int month = corrected(last > first ? plain.mid(first + 1, last - first - 1) : QString(), now.month(), 12);
    if (month == 0)
        return {};
    const int longest = DaysInMonth(month, fullYear(year, now));
    const int day = corrected(first < 0 ? plain : plain.left(first), std::min(now.day(), longest), longest);
    if (day == 0)
        return {};
    return twoDigits(day) + separator + twoDigits(month) + separator + year;
}

// False for a date that the calendar does not have: one of the year 0.
static bool daysOf(const QString &text, QChar separator, const QDate &today, double &days)
{
    days = 0;
    if (text.isEmpty())
        return true;
    const QStringList parts = text.split(separator);
    const int year = fullYear(parts.value(2), today);
    const QDate date(year, intOr(parts.value(1), 0), intOr(parts.value(0), 0));
    if (date.isValid() && year > 0)
        days = serialOf(date);
    return date.isValid() && year > 0;
}

void TDateEdit::SetDateText(const QString &text)
{
    const QString normal = NormalizeDateText(text);
    if (normal == dateText)
        return;
    dateText = normal;
    if (!daysOf(dateText, separator, today(), dateValue))
        messages().fail(this, QStringLiteral("A data %1 não existe").arg(dateText));
    ApplyMask();
}

void TDateEdit::SetDateValue(double days)
{
    days = double(roundHalfEven(days));
    if (days == dateValue)
        return;
    dateValue = days;
    const QDate date = DayZero.addDays(qint64(days));
    const QString year = lastDigits(QString::number(date.year()), century ? 4 : 2);
    dateText = days <= 0 ? QString() : twoDigits(date.day()) + separator + twoDigits(date.month()) + separator + year;
    ApplyMask();
}

void TDateEdit::SetCentury(bool fourDigits)
{
    century = fourDigits;
    dateText = NormalizeDateText(dateText);
    ApplyMask();
}

void TDateEdit::SetSeparator(QChar character)
{
    dateText.replace(separator, character);
    separator = character;
    ApplyMask();
}

void TDateEdit::ApplyMask()
{
    const QString part = "00", between = QStringLiteral("\\") + separator;
    const QString mask = part + between + part + between + part + (century ? part : QString());
    applying = true;
    if (inputMask() != mask)
        setInputMask(mask);
    setText(dateText);
    applying = false;
}

void TDateEdit::Change()
{
    if (applying || (!hasFocus() && !IsEmptyDate(text())))
        return;
    dateText = NormalizeDateText(text());
    daysOf(dateText, separator, today(), dateValue); // an impossible date is refused when the field is left
}

// The mask would make 12/20/24 of 1-2-2024.
void TDateEdit::take(const QString &copied)
{
    const auto read = WrittenMoment::read(plainText(copied), u"DD/MM/AAAA HH:MM:SS");
    const auto days = read && !read->hasRemark ? read->value() : std::nullopt;
    if (days && *days >= 1)
        SetDateValue(std::floor(*days));
    else
        messages().tell(this, MessageKind::Refusal, QStringLiteral("O texto copiado não é uma data."), {});
}

bool TDateEdit::leave()
{
    const QString typed = text(), normal = NormalizeDateText(typed);
    if (normal.isEmpty() && !IsEmptyDate(typed)) {
        dateText = typed;
        emit dateError();
        return false;
    }
    dateText = normal;
    const bool possible = daysOf(dateText, separator, today(), dateValue);
    ApplyMask();
    if (!possible)
        messages().fail(this, QStringLiteral("A data %1 não existe").arg(dateText));
    return possible;
}

void TDateEdit::focusOutEvent(QFocusEvent *event)
{
    if (leavesField(event) && !leave())
        QTimer::singleShot(0, this, [this] {
            setFocus();
            offer();
        });
    QLineEdit::focusOutEvent(event);
    update();
}

void TDateEdit::paintEvent(QPaintEvent *event)
{
    if (hasFocus())
        QLineEdit::paintEvent(event);
    else
        paintUnfocused(*this, IsEmptyDate(text()) ? QString() : text());
}
