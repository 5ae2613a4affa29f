#include "conversion/textrun.h"

#include "conversion/references.h"
#include "platform/text.h"

#include <QFileInfo>

#include <algorithm>
#include <cstring>

Result<> TextRun::prepare()
{
    input.setFileName(request.InputFile);
    if (request.InputFile.isEmpty() || QFileInfo(request.InputFile).isDir() ||
        !input.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return Error{QStringLiteral("Erro de abertura do arquivo entrada")};
    if (request.Opened && !request.Opened->isAt(request.InputFile))
        return Error{QStringLiteral("O arquivo de entrada foi substituído")};
    if (const auto created = createOutput(request.InputFile); !created)
        return created;

    if (const auto read = readFiles("\r\f"); !read)
        return read;
    defineReaderSettings();
    if (const auto applied = applyParameters(QStringLiteral("TEXTO"), {}); !applied)
        return applied;

    ReadsUtf8 = std::ranges::any_of(file.script, [](const QString &line) { return isUtf8(toAnsi(line)); });
    if (ReadsUtf8)
        letters = Letters::Kept;
    QString text = file.script.join(u"\r\n");
    if (const auto resolved = resolvePages(text); !resolved)
        return resolved;
    // A variable has to be a text before the script is compiled.
    for (const QString &name : readLineVariables(text))
        script.SetVariable(name, QByteArray());
    script.SetText(text);
    showTitle(QStringLiteral("Aguarde, executando script ..."), input.size());
    return {};
}

void TextRun::defineReaderSettings()
{
    const auto define = [this](const QString &name, const char *usual) {
        const QString value = valueNamed(file.intPar, name);
        return &script.SetVariable(name, value.isEmpty() ? QByteArray(usual) : toAnsi(value));
    };
    fieldsSep = define("FIELDS_SEP", "");
    if (fieldsSep->Value().bytes() == "#")
        fieldsSep->SetValue("\t");
    decimalPoint = define("DECIMAL_POINT", "");
    dateMask = define("DATE_MASK", "DDMMAAAA");
    timeMask = define("TIME_MASK", "HHMMSS");
    dateTimeMask = define("DATETIME_MASK", "DDMMAAAAHHMMSS");
    const QString count = valueNamed(file.intPar, u"DECIMALS");
    decimals = &script.SetVariable(QStringLiteral("DECIMALS"), intOr(count, 2));
}

// ---- The input

bool TextRun::refill()
{
    if (buffer.isEmpty())
        buffer.resize(BlockSize);
    const qint64 count = input.read(buffer.data(), BlockSize);
    if (count < 0)
        fail(QStringLiteral("Erro de leitura do arquivo entrada: ") + input.errorString());
    next = buffer.constData();
    end = next + count;
    return count > 0;
}

void TextRun::rewind()
{
    if (!input.seek(0))
        fail(QStringLiteral("Erro de leitura do arquivo entrada: ") + input.errorString());
    next = end = nullptr;
    inputPosition = lineCounter = 0;
    endsInQuotes = false;
}

void TextRun::finish()
{
    if (missedSeparator == '\0' && !hasColumns)
        tellLoss(QStringLiteral("O script não tem separador de campos, e todos os valores ficaram vazios"));
    else if (missedSeparator && !hasColumns && !isInInput(*missedSeparator))
        tellLoss(
            QStringLiteral("Nenhuma linha da entrada tem o separador de campos do script, %1: da segunda coluna em "
                           "diante, todos os valores ficaram vazios")
                .arg(missedSeparator == '\t' ? QStringLiteral("a tabulação")
                                             : u'"' + fromAnsi(QByteArrayView(&*missedSeparator, 1)) + u'"'));
    tellLosses(QStringLiteral("Um texto entre aspas não termina na sua célula e desloca os valores seguintes: "),
               movedLines);
    lostLetters = hasColumns ? lostValues : lostLines;
    input.close();
}

// Also in lines that the script passes over.
bool TextRun::isInInput(char separator)
{
    QByteArray block;
    for (bool isFile = input.seek(0); isFile && !(block = input.read(BlockSize)).isEmpty();)
        if (block.contains(separator))
            return true;
    return false;
}

qint64 TextRun::ReadInputLine(QByteArray &line)
{
    line = QByteArray();
    qint64 taken = 0;
    bool hasFeed = false;
    while (next < end || refill()) {
        const auto *const feed = static_cast<const char *>(std::memchr(next, '\n', size_t(end - next)));
        const char *const stop = feed ? feed : end;
        taken += stop - next + (feed ? 1 : 0);
        line.append(next, stop - next);
        next = feed ? feed + 1 : end;
        hasFeed = feed;
        if (feed)
            break;
    }
    if (inputPosition == 0 && (line.startsWith("PK\x03\x04") || line.startsWith("\xD0\xCF\x11\xE0")))
        fail(QStringLiteral("A entrada não é um texto. Se é uma planilha, salve-a como CSV"));
    if (inputPosition == 0 && !hasFeed && line.trimmed().contains('\r'))
        fail(QStringLiteral(
            "As linhas da entrada terminam só com CR, e seriam lidas como uma única. Salve o arquivo com "
            "linhas do Windows (CR LF)"));
    if (line.endsWith('\r'))
        line.chop(1);
    QByteArray spare;
    if (const QByteArrayView clean = DataFile::cleaned(line, spare); clean.size() < line.size())
        line = clean.toByteArray();
    // Files that were put together have these in front of a line. Scripts may look for the end sign of DOS alone.
    while (line.size() > 1 && line.startsWith('\x1A'))
        line.remove(0, 1);
    if (line.startsWith("\xEF\xBB\xBF"))
        line.remove(0, 3);
    inputPosition += taken;
    return taken;
}
