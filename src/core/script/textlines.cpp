#include "script/textlines.h"

#include "platform/text.h"

#include <cstring>

Result<> TextLines::open(const QString &path)
{
    file.close();
    starts = {0};
    file.setFileName(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return Error{file.errorString()};
    QByteArray block(1 << 20, Qt::Uninitialized);
    qint64 place = 0;
    for (qint64 count; (count = file.read(block.data(), block.size())) != 0; place += count) {
        if (count < 0)
            return Error{file.errorString()};
        const char *const begin = block.constData(), *const end = begin + count;
        for (const char *at = begin;
             (at = static_cast<const char *>(std::memchr(at, '\n', size_t(end - at)))) != nullptr;)
            starts.push_back(place + (++at - begin));
    }
    if (starts.back() < place)
        starts.push_back(place);
    return {};
}

Result<QString> TextLines::line(qint64 number)
{
    if (number < 1 || number > count())
        return QString();
    const qint64 start = starts[size_t(number) - 1], size = std::min(starts[size_t(number)] - start, MaxShown);
    if (!file.seek(start))
        return Error{file.errorString()};
    QByteArray bytes = file.read(size);
    if (bytes.size() != size)
        return Error{QStringLiteral("O arquivo foi alterado.")};
    bytes.removeIf([](char c) { return c == '\n' || c == '\r' || c == '\f' || c == 0; });
    return fromAnsi(bytes);
}
