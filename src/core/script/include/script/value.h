#pragma once

#include "script/origin.h"

#include <QByteArray>
#include <QString>

#include <concepts>
#include <vector>

// What a value, a parameter or an argument of the script language can be: one or more of these bits.
using TypeSet = int;
namespace Types {
enum Bits : TypeSet {
    Void = 1,
    Boolean = 2,
    Integer = 4,
    Float = 8,
    Text = 16,
    Basic = 31,
    Var = 32,   // a variable or an element of an array; a parameter with it receives the variable itself
    Array = 64, // the basic bit names the type of the elements
    Func = 128, // a call; a parameter with it receives the call unevaluated
    Open = 256, // the parameter may repeat
};
}
QString TypeSetText(TypeSet types); // "VAR INTEGER", as messages name a type

struct ScriptArray;

// A value of a script. Texts are Windows-1252 bytes, as they stand in the files on both ends of a conversion, so that
// a line is never converted on its way. Numbers need no memory of their own; texts and arrays are shared until written.
class ScriptValue
{
public:
    enum Kind : quint8 { Empty, Boolean, Integer, Float, Text, Array }; // in the order of the bits of Types

    ScriptValue() noexcept : bits(0) {}
    template <std::same_as<bool> Bool> ScriptValue(Bool value) noexcept : tag(Boolean), bits(0) { truth = value; }
    ScriptValue(int value) noexcept : tag(Integer), bits(0) { whole = value; }
    ScriptValue(double value) noexcept : tag(Float), number(value) {}
    ScriptValue(QByteArray bytes) noexcept : tag(Text), string(std::move(bytes)) {}
    ScriptValue(const char *ascii) : ScriptValue(QByteArray(ascii)) {}
    ScriptValue(const QString &text);
    ScriptValue(ScriptArray array);
    ScriptValue(const ScriptValue &other) { copy(other); }
    ScriptValue(ScriptValue &&other) noexcept { take(other); }
    ScriptValue &operator=(const ScriptValue &other) { return *this = ScriptValue(other); }
    ScriptValue &operator=(ScriptValue &&other) noexcept
    {
        if (this != &other) {
            release();
            take(other);
        }
        return *this;
    }
    ~ScriptValue() { release(); }

    Kind kind() const { return tag; }
    bool isEmpty() const { return tag == Empty; }
    bool isNumber() const { return tag == Integer || tag == Float; }
    TypeSet types() const { return tag < Array ? 1 << tag : arrayTypes(); } // a basic bit; Types::Array for an array

    // The value as another kind: a float becomes the nearest integer (a half the even one), a text is read as a
    // number. What can't be converted throws ERTE, which stops the script at the call that asked.
    bool toBoolean() const { return tag == Boolean ? truth : convertToBoolean(); }
    int toInteger() const { return tag == Integer ? whole : convertToInteger(); }
    double toFloat() const { return tag == Float ? number : tag == Integer ? whole : convertToFloat(); }
    QByteArray toBytes() const { return tag == Text ? string : convertToBytes(); }
    QString toText() const; // the same as QString

    // Only for a value of that kind.
    const QByteArray &bytes() const { return string; }
    QByteArray &writableBytes() { return string; }
    const ScriptArray &array() const { return *block; }
    ScriptArray &writableArray(); // a copy of its own when others share it

    Origin origin;
    void inherit(Origin from); // of what a function made this value

private:
    void copy(const ScriptValue &other)
    {
        origin = other.origin;
        tag = other.tag;
        if (tag < Text)
            bits = other.bits;
        else
            share(other);
    }
    void take(ScriptValue &other) noexcept
    {
        origin = other.origin;
        tag = other.tag;
        if (tag == Text) {
            new (&string) QByteArray(std::move(other.string));
        } else {
            bits = other.bits;
            if (tag == Array) {
                block = other.block;
                other.tag = Empty;
            }
        }
    }
    void release()
    {
        if (tag >= Text)
            destroy();
    }
    TypeSet arrayTypes() const;
    void share(const ScriptValue &other);
    void destroy();
    bool convertToBoolean() const;
    int convertToInteger() const;
    double convertToFloat() const;
    QByteArray convertToBytes() const;

    Kind tag = Empty;
    union {
        quint64 bits; // all of the value, unless it is a text
        bool truth;
        int whole;
        double number;
        QByteArray string;
        ScriptArray *block;
    };
};

// An array with 1 to 12 dimensions, each counted from 0; in the list of its elements the first index runs fastest.
struct ScriptArray
{
    ScriptArray(TypeSet elementTypes, std::vector<int> sizes); // every element false, 0, 0.0 or ''

    TypeSet elementTypes;
    std::vector<int> sizes;
    std::vector<ScriptValue> elements;

    static constexpr int MaxDimensions = 12;
    static constexpr size_t MaxElements = 1 << 24; // half a gigabyte
    void resizeLast(int size);                     // the elements that remain keep their places

private:
    friend class ScriptValue;
    static size_t elementCount(const std::vector<int> &sizes); // throws ERTE when there are too many
    int users = 0;
};
