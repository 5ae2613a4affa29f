#pragma once

#include "formats/expression.h"

#include <QMap>

// One record of a page, with a field for each thing that a value can do to an expression.
class TestPage : public PageValues
{
public:
    QList<FieldSlot> fields;
    QStringList values; // null: the record has none
    QString lines{QStringLiteral("one\r\ntwo")};

    TestPage()
    {
        add("NOME", FieldType::String, "Ana");
        add("CIDADE", FieldType::String, "São Paulo");
        add("QTD", FieldType::Numeric, "00010");
        add("VALOR", FieldType::Float, "1234.50", 10, 2);
        add("SALDO", FieldType::Float, "-3.50", 10, 2);
        add("NADA", FieldType::Numeric, "");
        add("CHAVE", FieldType::Numeric, "12345678901234567890");
        add("VAZIO", FieldType::Memo, {});
        add("DATA", FieldType::Date, "05032024", 8);
        add("SEMDATA", FieldType::Date, "", 8);
        add("ZEROS", FieldType::Date, "00000000", 8);
        add("BRANCOS", FieldType::DateTime, "              ", 14);
        add("SEMHORA", FieldType::Time, "      ", 6);
        add("RUIM", FieldType::Date, "99999999", 8);
        add("LISTA", FieldType::GroupBox, "1,2");
        add("TEXTO", FieldType::Memo, "", 2);
        fields.last().lines = 3;
        add("SINAIS", FieldType::String, "a(b)[c]'d'");
        add("MARCAS", FieldType::String, "A{1}A @A@ FORMAT_DATE(", 40);
        add("ERRO", FieldType::String, "erro");
    }

    void add(const char *name, FieldType type, const QString &value, int size = 20, int decimals = 0)
    {
        fields += {name, type, size, 1, decimals};
        values += value;
    }

    Has fieldValue(int slot, QStringView &value) const override
    {
        value = values[slot];
        return values[slot].isNull() ? Nothing : values[slot] == u"1.234.567" ? WrongNumber : Value;
    }
    QStringView fieldLines(int) const override { return lines; }
    double systemValue(SystemValue which) const override
    {
        switch (which) {
        case SystemValue::Date:
            return 45356; // 5 March 2024
        case SystemValue::DateTime:
            return 45356 + 13.75 / 24;
        case SystemValue::Time:
            return 13.75 / 24;
        case SystemValue::PageNumber:
            return 7;
        case SystemValue::ViaNumber:
            return 2;
        default:
            return 0;
        }
    }
};
