#pragma once

#include <QString>

#include <optional>
#include <utility>
#include <variant>

// Why something could not be done: one sentence that the user can act on.
// A silent error is a command that was given up on purpose; nobody is told.
struct Error
{
    QString text;
    bool silent = false;
    bool refusesValue = false; // that somebody typed, who may be typing the next one already

    static Error givenUp() { return {{}, true}; }
    static Error refusal(Error why)
    {
        why.refusesValue = true;
        return why;
    }
};

// The outcome of an operation that can fail in the ordinary course of things.
template <class T = void> class [[nodiscard]] Result
{
public:
    Result(T value) : state(std::in_place_index<0>, std::move(value)) {}
    Result(Error error) : state(std::in_place_index<1>, std::move(error)) {}

    explicit operator bool() const { return state.index() == 0; }
    T &operator*() & { return std::get<0>(state); }
    const T &operator*() const & { return std::get<0>(state); }
    T &&operator*() && { return std::get<0>(std::move(state)); }
    T *operator->() { return &std::get<0>(state); }
    const T *operator->() const { return &std::get<0>(state); }
    const Error &error() const { return std::get<1>(state); }

private:
    std::variant<T, Error> state;
};

template <> class [[nodiscard]] Result<void>
{
public:
    Result() = default;
    Result(Error error) : failure(std::move(error)) {}

    explicit operator bool() const { return !failure; }
    const Error &error() const { return *failure; }

private:
    std::optional<Error> failure;
};
