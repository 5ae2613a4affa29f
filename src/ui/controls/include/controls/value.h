#pragma once

#include "platform/dataset.h"

#include <concepts>
#include <functional>
#include <optional>

// Where the value of a control lives: a variable, a column of the row under a dataset's cursor ({page, PAGE::VIAS}), or
// whatever two functions read and write. A flag may also be a letter, "S" or "N", as the records keep it.
template <class T> class Value
{
public:
    Value(T &variable)
        : read([&variable] { return variable; }), write([&variable](const T &value) { variable = value; }),
          remember([&variable] { return [&variable, before = variable] { variable = before; }; })
    {
    }
    Value(Dataset &rows, Column column); // writing starts editing the row
    Value(std::function<T()> reader, std::function<void(const T &)> writer)
        : read(std::move(reader)), write(std::move(writer)),
          remember([read = read, write = write] { return [write, before = read()] { write(before); }; })
    {
    }
    template <class Letter>
    requires(std::same_as<T, bool> && (std::same_as<Letter, char> || std::same_as<Letter, QString>))
        Value(Letter &letter)
        : read([&letter] { return letter == Letter('S'); }),
          write([&letter](bool value) { letter = Letter(value ? 'S' : 'N'); }),
          remember([&letter] { return [&letter, before = letter] { letter = before; }; })
    {
    }

    template <class Choice> // whose values count as the items of a list do
    requires(std::same_as<T, int> &&std::is_enum_v<Choice>) Value(Choice &choice)
        : read([&choice] { return int(choice); }), write([&choice](int value) { choice = Choice(value); }),
          remember([&choice] { return [&choice, before = choice] { choice = before; }; })
    {
    }

    T get() const { return read(); }
    void set(const T &value) const { write(value); }
    Dataset *rows() const { return dataset; }
    // Gives the value back as it is now. Rows do that themselves.
    std::function<void()> keep() const { return dataset ? std::function<void()>() : remember(); }

    // The same place read and written another way.
    template <class U> Value<U> as(std::function<U(const T &)> from, std::function<T(const U &)> to) const
    {
        Value<U> other([read = read, from] { return from(read()); },
                       [write = write, to](const U &value) { write(to(value)); });
        other.remember = remember; // what is none of the codes must come back too
        other.dataset = dataset;
        return other;
    }

private:
    template <class> friend class Value;

    std::function<T()> read;
    std::function<void(const T &)> write;
    std::function<std::function<void()>()> remember;
    Dataset *dataset = nullptr;
};

template <> Value<int>::Value(Dataset &rows, Column column);
template <> Value<double>::Value(Dataset &rows, Column column);
template <> Value<bool>::Value(Dataset &rows, Column column);
template <> Value<std::optional<double>>::Value(Dataset &rows, Column column);
template <> Value<QString>::Value(Dataset &rows, Column column);

// A choice that is stored by code, for lists and radio buttons: coded<QString>({page, PAGE::LABELORDER}, {"S", "N"}).
// What is none of the codes shows as the last one; it is written only when somebody chooses.
template <class T> Value<int> coded(const Value<T> &value, const QList<T> &codes)
{
    return value.template as<int>(
        [codes](const T &code) {
            const qsizetype place = codes.indexOf(code);
            return int(place < 0 ? codes.size() - 1 : place);
        },
        [codes](int place) { return codes.value(place); });
}
