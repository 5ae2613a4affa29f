#include "engine/printlock.h"

#include "platform/paths.h"

#include <QFileInfo>

namespace {

int holders = 0;
LockFile held;

} // namespace

PrintLock::PrintLock(int patienceMs)
{
    if (++holders > 1 || QFileInfo::exists(inProgramFolder(QStringLiteral("lvnolock.inc"))))
        return;
    if (auto lock = LockFile::take(inProgramFolder(QStringLiteral("TEMP/lvlock.inc")), patienceMs))
        held = std::move(*lock);
}

PrintLock::~PrintLock()
{
    if (--holders == 0)
        held.release();
}
