#pragma once

#include "engine/documentrun.h"
#include "output/exportrun.h"

#include <span>

// A number for the data on the pages of each document, by which it is known again. What a script dates doesn't count:
// it is new each time.
std::vector<quint64> digestsOf(const DocumentRun &document, std::span<const PageRange> parts);

quint64 digestOf(QByteArrayView bytes);
