#pragma once

#include "platform/result.h"
#include "platform/sourcefile.h"
#include "store/records.h"

// A filled data file on its way to another installation (".ret"): the project's settings in front of it, and every byte
// but line ends moved by three.
Result<> BuildReturnFile(const ProjectRecord &project, const QString &dataFile, const QString &target);

// The data of such a file as a data file again; false, and no target, for any other file. It comes by mail: neither its
// settings nor a command among its data have any effect.
Result<bool> ReadReturnFile(const SourceFile &file, const QString &target);
