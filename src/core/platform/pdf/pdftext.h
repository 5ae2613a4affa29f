#pragma once

#include "platform/rounding.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <string_view>

// PDF source text in the making. A number brings its separator with it.
class PdfText
{
public:
    PdfText &operator<<(std::string_view text)
    {
        bytes.append(text);
        return *this;
    }
    PdfText &operator<<(char text)
    {
        bytes.push_back(text);
        return *this;
    }
    PdfText &operator<<(qint64 number)
    {
        char digits[24];
        char *end = std::to_chars(digits, digits + sizeof digits - 1, number).ptr;
        *end++ = ' ';
        bytes.append(digits, size_t(end - digits));
        return *this;
    }
    PdfText &operator<<(int number) { return *this << qint64(number); }
    PdfText &operator<<(double number) { return decimal(roundHalfAway(number * 1000), 3); }

    // Whole numbers with their operator at once: barcodes have many.
    template <class... Numbers> PdfText &operation(std::string_view name, Numbers... numbers)
    {
        char text[sizeof...(Numbers) * 12 + 16], *to = text;
        const auto add = [&](int number) {
            to = std::to_chars(to, to + 12, number).ptr;
            *to++ = ' ';
        };
        (add(numbers), ...);
        to = std::copy(name.begin(), name.end(), to);
        bytes.append(text, size_t(to - text));
        return *this;
    }

    // A number counted in its last decimal place, without the zeros at its end.
    PdfText &decimal(qint64 number, int places)
    {
        while (places > 0 && number % 10 == 0) {
            number /= 10;
            --places;
        }
        if (places == 0)
            return *this << number;
        if (number < 0) {
            bytes.push_back('-');
            number = -number;
        }
        qint64 unit = 1;
        for (int i = 0; i < places; ++i)
            unit *= 10;
        if (number >= unit) {
            *this << number / unit;
            bytes.back() = '.';
        } else {
            bytes.push_back('.');
        }
        const std::string fraction = std::to_string(number % unit);
        bytes.append(size_t(places) - fraction.size(), '0').append(fraction).push_back(' ');
        return *this;
    }

    std::string bytes;
};
