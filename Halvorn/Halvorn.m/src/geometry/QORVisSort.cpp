/*
 * Sorts values or pointers to rows by heap, by insertion, or by splitting with a heap or insertion
 * sort at the end. The algorithms work on Elements, which swaps an optional index along with each
 * value, and know nothing of modes. SortRows and QORVisHeapSort for values turn the carried
 * indices into what the mode asks for. The row sorts bind the row length into the comparison
 * before they pass it on.
 */
#include "geometry/QORVisSort.h"

#include <cmath>
#include <functional>
#include <numeric>
#include <utility>
#include <vector>

namespace {

constexpr int FewestForHeap = 50;

template <class T>
int CompareValues(T& a, T& b) {
  // std::less also orders unrelated pointers, which a plain < does not promise for void*. The
  // second call yields 1 or 0.
  return std::less()(a, b) ? -1 : std::less()(b, a);
}

template <class T>
int CompareRows(T* a, T* b, int length) {
  for (int i = 0; i < length; ++i) {
    if (a[i] != b[i]) return std::less()(a[i], b[i]) ? -1 : 1;
  }
  return 0;
}

// Elements with the indices that move with them, if any.
template <class T>
struct Elements {
  void Swap(int a, int b) const {
    std::swap(values[a], values[b]);
    if (indices) std::swap(indices[a], indices[b]);
  }

  T* values;
  int* indices;
};

template <class T>
void SiftDown(Elements<T> heap, int parent, int size, auto compare) {
  // Parents from size / 2 on have no children. With 5 elements only 0 and 1 have some: 1 has 3 and
  // 4.
  while (parent < size / 2) {
    int largest = parent;
    for (const int child : {2 * parent + 1, 2 * parent + 2}) {
      if (child < size && compare(heap.values[child], heap.values[largest]) > 0) largest = child;
    }
    if (largest == parent) return;
    heap.Swap(parent, largest);
    parent = largest;
  }
}

template <class T>
void SortByHeap(Elements<T> elements, int count, auto compare) {
  for (int i = count / 2; i-- > 0;) SiftDown(elements, i, count, compare);
  // The root is the largest of what is left; it goes behind the shrinking heap, which makes the
  // order ascending.
  for (int size = count - 1; size > 0; --size) {
    elements.Swap(0, size);
    SiftDown(elements, 0, size, compare);
  }
}

template <class T>
void SortByInsertion(Elements<T> elements, int count, auto compare) {
  for (int i = 1; i < count; ++i) {
    // Only a strictly greater neighbour is passed, which keeps equivalent elements in their order.
    for (int j = i; j > 0 && compare(elements.values[j - 1], elements.values[j]) > 0; --j)
      elements.Swap(j - 1, j);
  }
}

std::vector<int> Places(int count) {
  std::vector<int> places(count);
  std::iota(places.begin(), places.end(), 0);
  return places;
}

// Runs a sort that carries indices, and turns them into what the mode asks for.
template <class T>
void SortRows(T** rows, int count, int* indices, int mode, auto sort) {
  if (!rows || count < 1) return;
  if (!indices || mode == QORVisSortCarried) return sort(Elements<T*>{rows, indices});
  std::vector<int> origins = Places(count);
  // A copy, because the loop below overwrites the indices while it still needs their former
  // values.
  const std::vector<int> labels = mode == QORVisSortRanks ? origins : std::vector(indices, indices + count);
  sort(Elements<T*>{rows, origins.data()});
  // After the sort, origins[i] is the former place of the row now at i. Rows c, a, b give the
  // origins 1, 2, 0 and so the ranks 2, 0, 1; given indices 10, 20, 30 become 30, 10, 20.
  for (int i = 0; i < count; ++i) indices[origins[i]] = labels[i];
}

// Splits at the first row as often as the budget allows; what is left then goes to the heap.
template <class T>
void QORVisIntroSortMOptStep(T** rows, int length, int count, int budget, QORVisRowOrder<T> order,
                             int* indices) {
  const Elements<T*> elements{rows, indices};
  while (budget-- > 0) {
    const int last = count - 1;
    int end = last;
    elements.Swap(0, last);
    // Rows before i come before the pivot, those from end to last do not, and those between are
    // unjudged. A row swapped in from the end is judged next, so i stays.
    for (int i = 0; i < end;) {
      if (order(rows[i], rows[last], length) < 0)
        ++i;
      else
        elements.Swap(i, --end);
    }
    elements.Swap(end, last);
    // The right part begins with the pivot and is never empty. When no row comes before the pivot
    // it is the whole range again, so the budget has to end the recursion. The left part is done
    // by the loop.
    QORVisIntroSortMOptStep(rows + end, length, count - end, budget, order,
                            indices ? indices + end : nullptr);
    if (end < 1) return;
    count = end;
  }
  // Carried, since the indices must move on with their rows through all parts; another mode would
  // renumber them within this one.
  QORVisHeapSortMOpt(rows, length, count, order, indices, QORVisSortCarried);
}

}  // namespace

template <class T>
void QORVisHeapSort(T* values, int count, QORVisValueOrder<T> order, int* indices, int mode) {
  if (!values || count < 1) return;
  std::vector<int> labels;
  if (indices) labels = mode == QORVisSortRanks ? Places(count) : std::vector(indices, indices + count);
  SortByHeap(Elements<T>{values, indices ? labels.data() : nullptr}, count, order);
  // The labels serve as subscripts here, so given ones must be a permutation of 0 to count - 1.
  // Any mode other than ranks is taken as given.
  for (int i = count; indices && i-- > 0;) indices[labels[i]] = i;
}

template <class T>
void QORVisHeapSort(T* values, int count, int* indices, int mode) {
  QORVisHeapSort(values, count, CompareValues<T>, indices, mode);
}

template <class T>
void QORVisHeapSortMOpt(T** rows, int length, int count, QORVisRowOrder<T> order, int* indices, int mode) {
  // Insertion sort handles the mode itself, so the indices mean the same on either side of this
  // limit.
  if (count < FewestForHeap) return QORVisInsertionSortMOpt(rows, length, count, order, indices, mode);
  SortRows(rows, count, indices, mode, [=](Elements<T*> elements) {
    SortByHeap(elements, count, [=](T* a, T* b) { return order(a, b, length); });
  });
}

template <class T>
void QORVisHeapSortMOpt(T** rows, int length, int count, int* indices, int mode) {
  QORVisHeapSortMOpt(rows, length, count, CompareRows<T>, indices, mode);
}

template <class T>
void QORVisInsertionSortMOpt(T** rows, int length, int count, QORVisRowOrder<T> order, int* indices,
                             int mode) {
  SortRows(rows, count, indices, mode, [=](Elements<T*> elements) {
    SortByInsertion(elements, count, [=](T* a, T* b) { return order(a, b, length); });
  });
}

template <class T>
void QORVisIntroSortMOpt(T** rows, int length, int count, QORVisRowOrder<T> order, int* indices,
                         int indicesGiven) {
  if (!rows || count < 1) return;
  // Done before the next check, so the indices are filled even when nothing is sorted.
  if (indices && !indicesGiven) std::iota(indices, indices + count, 0);
  if (length == 0 || !order) return;
  // Twice the natural logarithm, rounded down first: 1000 rows allow 12 splits in depth, while 1
  // or 2 rows allow none and go straight to the final sort.
  QORVisIntroSortMOptStep(rows, length, count, 2 * static_cast<int>(std::log(count)), order, indices);
}

template <class T>
void QORVisIntroSortMOpt(T** rows, int length, int count, int* indices, int indicesGiven) {
  QORVisIntroSortMOpt(rows, length, count, CompareRows<T>, indices, indicesGiven);
}

// The templates are defined in this file alone, so a further element type needs a line of its own
// below.
#define INSTANTIATE(T)                                                                   \
  template void QORVisHeapSort<T>(T*, int, QORVisValueOrder<T>, int*, int);              \
  template void QORVisHeapSort<T>(T*, int, int*, int);                                   \
  template void QORVisHeapSortMOpt<T>(T**, int, int, QORVisRowOrder<T>, int*, int);      \
  template void QORVisHeapSortMOpt<T>(T**, int, int, int*, int);                         \
  template void QORVisInsertionSortMOpt<T>(T**, int, int, QORVisRowOrder<T>, int*, int); \
  template void QORVisIntroSortMOpt<T>(T**, int, int, QORVisRowOrder<T>, int*, int);     \
  template void QORVisIntroSortMOpt<T>(T**, int, int, int*, int)

INSTANTIATE(int);
INSTANTIATE(float);
INSTANTIATE(double);
INSTANTIATE(void*);
