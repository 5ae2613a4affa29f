#include "formats/maskparts.h"

#include <QTest>

class MaskPartsTest : public QObject
{
    Q_OBJECT

private slots:
    // What an editor reads from a mask and writes again prints the same.
    void masks_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("mask");
        QTest::addColumn<QString>("written");
        const auto row = [](const char *type, const char *mask, const char *written = nullptr) {
            QTest::addRow("%s %s", type, mask) << QString(type) << QString(mask) << QString(written ? written : mask);
        };
        row("Date", "DD/MM/AAAA");
        row("Date", "D-MMM-AA");
        row("Date", "MMMM DD,AAAA");
        row("Date", "AAAA.m/d");
        row("Date", "DD-MM/AAAA"); // each separator stays in its place
        row("Date", "MM/AAAA", "MM/d/AAAA");
        row("Date", "", "DD/MM/AAAA");
        row("Time", "hh:MM");
        row("Time", "HH");
        row("Time", "", "HH:MM:SS");
        row("DateTime", "D.M.AA hh:MM:SS");
        row("DateTime", "DD/MM/AAAA", "DD/MM/AAAA HH:MM:SS");
        row("Float", "9.999,99");
        row("Float", "#,###.##");
        row("Float", "9.999");
        row("Float", "9999");
        row("Float", "9999.9");
        row("Float", "9.99", "9999.99"); // one separator with two decimals behind it is no thousands separator
        row("Float", "\"R$ \"9.999,99");
        row("Float", "9999,99\"US$\"");
        row("Float", "\"open", "\"open\"9999");
        row("Float", "'R$ '9.999,99", "\"R$ \"9.999,99");
        row("Float", "#,##'US$'", "####,##\"US$\"");
        row("Float", "R$ 9.999,99", "\"$\"9.999,99"); // as it prints
        row("String", "U,S,2,4");
        row("String", "l,n", "L,N");
        row("String", "U", "N,N");
        row("String", "N,S,3", "N,S,1,255");
        row("String", "N,S,a,b", "N,S,1,32000");
    }
    void masks()
    {
        QFETCH(QString, type);
        QFETCH(QString, mask);
        QFETCH(QString, written);
        const QString own = type == "Date"       ? DateMaskParts::parse(mask).mask()
                            : type == "Time"     ? TimeMaskParts::parse(mask).mask()
                            : type == "DateTime" ? DateTimeMaskParts::parse(mask).mask()
                            : type == "Float"    ? FloatMaskParts::parse(mask).mask()
                                                 : StringMaskParts::parse(mask).mask();
        QCOMPARE(own, written);
    }

    void separatorsOfNumbersDiffer()
    {
        FloatMaskParts parts;
        parts.setDecimal('.');
        QCOMPARE(parts.mask(), "9,999.99");
        parts.setThousands('.');
        QCOMPARE(parts.mask(), "9.999,99");
        parts.setThousands({});
        parts.setDecimal('.');
        QCOMPARE(parts.mask(), "9999.99");
    }

    void groups()
    {
        const QString mask = "@10,L,1,5,R,0";
        QCOMPARE(maskOfGroups(maskGroups(mask)), mask);
        QCOMPARE(maskOfGroups({}), "");
    }

    void example()
    {
        DateMaskParts parts;
        parts.year = DateMaskParts::NoYear;
        parts.month = DateMaskParts::MonthMarch;
        QCOMPARE(parts.mask(), "DD/MMMM/a");
        QCOMPARE(FormatDateMask(parts.mask(), SampleDate), "01/Março");
    }
};

QTEST_GUILESS_MAIN(MaskPartsTest)
#include "maskparts_test.moc"
