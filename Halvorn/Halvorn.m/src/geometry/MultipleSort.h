#pragma once

#include <type_traits>

#include "System/QORExport.h"

// Merging of numbers and tuples that coincide: sort a list, strip it of what lies within a tolerance of its
// predecessor, then search it. T is int, float or double. A map may be null; after the sort it tells for each
// former place where its value went, and the strip keeps it true. Searches answer a place, or -1.

template <class T>
QOR_EXPORT void SingleSort(T* values, int count, int* map);
template <class T>
QOR_EXPORT void SingleStrip(T* values, int* count, int* map, std::type_identity_t<T> tolerance);
template <class T>
QOR_EXPORT int SingleSearch(const T* values, int count, std::type_identity_t<T> key,
                            std::type_identity_t<T> tolerance);

// Items of `dimension` values, which lie one after the other, ordered by their first value, then by the
// second, and so on. Totals and places count values. Equal items come in an order that callers rely on.
template <class T>
QOR_EXPORT void MultipleSort(T* values, int dimension, int total, int* map);
template <class T>
QOR_EXPORT void MultipleStrip(T* values, int dimension, int* total, int* map,
                              std::type_identity_t<T> tolerance);
template <class T>
QOR_EXPORT int MultipleSearch(const T* values, int dimension, int total, const T* key,
                              std::type_identity_t<T> tolerance);

// Pointers to items, of which only the pointers move; counts and places are those of items. This strip
// compares with the last item that it kept, so a run never spans more than the tolerance.
template <class T>
QOR_EXPORT void MultipleSortOpt(T** items, int dimension, int count, int* map);
template <class T>
QOR_EXPORT void MultipleStripOpt(T** items, int dimension, int* count, int* map,
                                 std::type_identity_t<T> tolerance);
