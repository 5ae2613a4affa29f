#pragma once

#include "platform/result.h"

// Before any project is touched: all tables of the TABLES folder can be read, and the preferences have a row for each
// kind of object that can be created, which those of older installations lack.
Result<> OpenReferenceTables();
