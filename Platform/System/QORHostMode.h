#pragma once

#include "System/QORExport.h"

// A mode that the host's user interface switches on for the whole process. In it, small things are measured
// and picked by other rules.
QOR_EXPORT bool isA2X();
QOR_EXPORT void QORSetA2X(bool on);
