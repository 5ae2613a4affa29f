#pragma once

#include "engine/pagepainter.h"
#include "engine/recordvalues.h"

// The text that an object shows of a record. One that can't be worked out shows "<???>" and is told of.
QString objectText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values,
                   PageOutcome &outcome);

// A text or the digits of a barcode; those of data that can't be used print as an error, and are told of too.
QString bankValue(const ObjectLayout &object, const RecordValues &values, PageOutcome &outcome);

bool isBubbleText(const ObjectRecord &record); // drawn as bubbles that a machine reads

// Everything that a search finds in an object.
QString searchableText(const ObjectLayout &object, const FieldValue *value, const RecordValues &values);
