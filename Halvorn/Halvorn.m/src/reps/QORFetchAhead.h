#pragma once

#include "System/list.h"
#include "graph/QORRep.h"

// Scenes are larger than caches: children come from memory while those before them are drawn, level by level.

inline void QORFetch(const void* object) {
  constexpr int CacheLine = 64;
  const char* const bytes = static_cast<const char*>(object);
  for (int line = 0; line < 3; ++line) __builtin_prefetch(bytes + line * CacheLine);
}

// Before child `i` is drawn.
inline void QORFetchAhead(const list<QORRep>& children, int i) {
  if (i + 1 >= children.Size()) return;
  QORFetch(children[i + 3]);
  if (const QORRep* const child = children[i + 2]) child->FetchContent(true);
  children[i + 1]->FetchContent(false);
}
