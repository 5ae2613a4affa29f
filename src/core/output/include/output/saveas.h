#pragma once

#include "platform/result.h"

#include <QString>

// "Salvar Como" of a document that is shown: a copy of its archive, byte for byte. The copy is whole or not there, and
// never replaces the archive that is open.
Result<> saveDocumentAs(const QString &archive, const QString &target);
// What is proposed in a folder: the archive's own name, with "bk_" before it where it lies itself.
QString proposedCopy(const QString &archive, const QString &folder);
