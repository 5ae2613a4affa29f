#include "conversion/outputfile.h"

#include "platform/files.h"

Result<> OutputFile::create(const QString &path, bool newOnly)
{
    file.setFileName(path);
    pending.clear();
    pending.reserve(BlockSize + BlockSize / 8);
    written = 0;
    failure.clear();
    const QIODevice::OpenMode mode = newOnly ? QIODevice::NewOnly : QIODevice::Truncate;
    if (!file.open(QIODevice::ReadWrite | QIODevice::Unbuffered | mode))
        return Error{file.errorString()};
    return {};
}

Result<> OutputFile::flush()
{
    if (failure.isEmpty() && !pending.isEmpty()) {
        bool good = file.isSequential() || file.seek(written);
        // A disk that fills up takes the first part of a block and tells why only when the rest is offered.
        for (qint64 done = 0; good && done < pending.size();) {
            const qint64 taken = file.write(pending.constData() + done, pending.size() - done);
            good = taken > 0;
            done += qMax<qint64>(0, taken);
        }
        if (good)
            written += pending.size();
        else
            failure = cannotWrite(name(), file.errorString()).text;
        pending.resize(0);
    }
    if (!failure.isEmpty())
        return Error{failure};
    return {};
}

Result<> OutputFile::close()
{
    if (!file.isOpen())
        return {};
    const auto done = flush();
    file.close();
    if (done && file.error() != QFileDevice::NoError)
        return cannotWrite(name(), file.errorString());
    return done;
}

Result<QByteArray> OutputFile::read(qint64 start, qint64 end)
{
    if (const auto done = flush(); !done)
        return done.error();
    const qint64 length = std::max<qint64>(0, end - start);
    QByteArray bytes;
    if (file.seek(start))
        bytes = file.read(length);
    if (bytes.size() != length)
        return Error{QStringLiteral("Erro de leitura do arquivo saida: ") + file.errorString()};
    return bytes;
}

Result<> OutputFile::replaceBy(OutputFile &other)
{
    const QString target = name(), source = other.name();
    if (const auto done = other.close(); !done)
        return done;
    file.close();
    const auto moved = moveOver(source, target);
    file.setFileName(target);
    if (!file.open(QIODevice::ReadWrite | QIODevice::Unbuffered | QIODevice::ExistingOnly))
        return Error{file.errorString()};
    written = file.size();
    pending.resize(0);
    return moved;
}

void OutputFile::discard()
{
    file.close();
    file.remove();
}
