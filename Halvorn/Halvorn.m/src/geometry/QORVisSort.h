#pragma once

#include <type_traits>

#include "System/QORExport.h"

// Sorts in place, ascending, that can tell where each element went. T is int, float, double or void*. A
// comparison is negative when its first argument comes first and 0 for equivalent ones; without one the
// values decide. The indices may be null.

// What the indices of a sort hold afterwards.
enum QORVisSortMode : int {
  QORVisSortRanks = 0,  // at each former place, the new one
  // They come filled. QORVisHeapSort: with a permutation that labels the elements; each label gets the new
  // place of its element. Rows: each former place gets the index that stood at its new one.
  QORVisSortGiven = 1,
  QORVisSortCarried = 2  // rows only: they come filled, and move with their rows
};

template <class T>
using QORVisValueOrder = std::type_identity_t<int (*)(T& a, T& b)>;
template <class T>
using QORVisRowOrder = std::type_identity_t<int (*)(T* a, T* b, int length)>;

template <class T>
QOR_EXPORT void QORVisHeapSort(T* values, int count, QORVisValueOrder<T> order, int* indices, int mode);
template <class T>
QOR_EXPORT void QORVisHeapSort(T* values, int count, int* indices, int mode);

// Rows of `length` values, by default in lexicographic order; only the pointers move.
template <class T>
QOR_EXPORT void QORVisHeapSortMOpt(T** rows, int length, int count, QORVisRowOrder<T> order, int* indices,
                                   int mode);
template <class T>
QOR_EXPORT void QORVisHeapSortMOpt(T** rows, int length, int count, int* indices, int mode);
// Stable, and for few rows.
template <class T>
QOR_EXPORT void QORVisInsertionSortMOpt(T** rows, int length, int count, QORVisRowOrder<T> order,
                                        int* indices, int mode);

// The fastest. The indices move with their rows; unless they are given they start as 0, 1, 2 and so on.
template <class T>
QOR_EXPORT void QORVisIntroSortMOpt(T** rows, int length, int count, QORVisRowOrder<T> order, int* indices,
                                    int indicesGiven);
template <class T>
QOR_EXPORT void QORVisIntroSortMOpt(T** rows, int length, int count, int* indices, int indicesGiven);
