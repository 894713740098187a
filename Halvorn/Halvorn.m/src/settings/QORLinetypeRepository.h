#pragma once

#include "System/QORExport.h"

class QORVizDisplayContext;

// What a line type of an attribute set looks like. Type 1: 16 parts of a line, drawn where the bit is set,
// and how many pixels a part is long. Type 2: the code of a symbol. Numbers that are none are line type 1. A
// context answers from its own table.
QOR_EXPORT void QORGetLinetype(int lineType, unsigned short* pattern, unsigned short* ratio,
                               unsigned short* type, QORVizDisplayContext* context);
