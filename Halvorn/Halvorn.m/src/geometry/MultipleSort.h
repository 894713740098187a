#pragma once

#include "System/QORExport.h"

// Sorts items of `dimension` values, which lie one after the other, by their first value, then by the second,
// and so on. `total` counts values. The map, if any, tells for each place where its value went. Equal items
// come in an order of their own that callers rely on.
QOR_EXPORT void MultipleSort(float* values, int dimension, int total, int* map);
