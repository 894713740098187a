/*
 * Collects the distinct codes of a text in a small array that gives way to a table of marks, and
 * lists them on request.
 */
#include "fonts/GlyphSupport.h"

#include <algorithm>

namespace {
constexpr int CodeCount = 65536;
}

void BuildGlyphCodeList(GlyphCodeSet& set, int count, const char16_t* codes) {
  if (count < 1 || !codes) return;
  // Duplicates count here too: three codes added to three present ones switch to the table even if
  // they are the same.
  if (!set._present && count + set._count <= GlyphCodeSet::InlineCount) {
    for (int i = 0; i < count; ++i) {
      char16_t* const end = set._inline + set._count;
      if (std::find(set._inline, end, codes[i]) == end) set._inline[set._count++] = codes[i];
    }
    return;
  }
  if (!set._present) {
    set._present = std::make_unique<bool[]>(CodeCount);
    // _count already includes these codes and stays as it is.
    for (int i = 0; i < set._count; ++i) set._present[set._inline[i]] = true;
  }
  for (int i = 0; i < count; ++i) {
    bool& present = set._present[codes[i]];
    set._count += !present;
    present = true;
  }
}

std::vector<char16_t>& GrowTextCodeBuffer(GlyphCodeSet& set) {
  // Each call refills the same vector, so a list obtained earlier changes with it.
  set._codes.clear();
  if (!set._present) {
    set._codes.assign(set._inline, set._inline + set._count);
    return set._codes;
  }
  set._codes.reserve(set._count);
  for (int code = 0; code < CodeCount; ++code) {
    if (set._present[code]) set._codes.push_back(static_cast<char16_t>(code));
  }
  return set._codes;
}
