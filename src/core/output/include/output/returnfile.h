#pragma once

#include "platform/result.h"
#include "store/records.h"

// A filled data file on its way to another installation (".ret"): the project's settings in front of it, and every byte
// but line ends moved by three.
Result<> BuildReturnFile(const ProjectRecord &project, const QString &dataFile, const QString &target);
