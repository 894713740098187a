#pragma once

#include "System/QORExport.h"

// Whether somebody has asked for the meta-class of this name yet. What an object says of its class can only
// be a class that is known.
QOR_EXPORT bool QORIsClassKnown(const char* name);
