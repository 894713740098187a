#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"

// What a long list keeps while many items are taken out of it in any order: an index of those that are left.
// The others stay in the array as gaps, which are closed when somebody looks at the items.
class QOR_EXPORT QORListGaps {
 public:
  // Stands in place of the number of free entries while the list has gaps. It then counts no items itself.
  static constexpr int32_t Open = -1;

  // Whether this thread's searches, of which the last one went so far into a list, have cost as much as an
  // index of it.
  static bool AreWorthIt(int32_t distance, int32_t count);

  // Of an array that has so many free entries behind its items. Null when memory is short: then the list goes
  // on without.
  static QORListGaps* Create(const void* items, int32_t count, int32_t free);

  bool Remove(const void* item);
  // False when there is no room: then the gaps have to be closed first.
  bool Append(const void* item);

  // These take the fields of the list. Several threads may look at it at once: the first one that wants its
  // items closes the gaps, and ends this.
  static int32_t Count(QORListGaps* const& gaps, const int32_t& count, const int32_t& free);
  // Whether the list has the item; answers false when the gaps are closed by now.
  static bool Look(QORListGaps* const& gaps, const int32_t& free, const void* item, bool& has);
  static void Close(QORListGaps* const& gaps, int32_t& count, int32_t& free, int32_t& cursor);

 private:
  QORListGaps(const void* items, int32_t count, int32_t free);

  const void* Get(int32_t place) const;
  void Set(int32_t place, const void* item);
  void Note(const void* item);
  // Where it lies in the index; behind the end when it has left.
  size_t Find(const void* item) const;

  char* const _items;
  int32_t _end, _free, _left = 0;
  std::vector<const void*> _index;  // by a hash of the items
};
