#pragma once

#include "System/list.h"
#include "graph/QORRep.h"

// Scenes are larger than caches: children, and then what these hold, come from memory while those before them
// are drawn.

inline void QORFetch(const void* object) {
  constexpr int CacheLine = 64;
  const char* const bytes = static_cast<const char*>(object);
  for (int line = 0; line < 3; ++line) __builtin_prefetch(bytes + line * CacheLine);
}

// Before child `i` is drawn.
inline void QORFetchAhead(const list<QORRep>& children, int i) {
  constexpr int Ahead = 8, ContentAhead = 2;
  for (int next = i == 0 ? 1 : i + Ahead; next <= i + Ahead; ++next) {
    const QORRep* const child = children[next];
    if (!child) break;
    QORFetch(child);
  }
  if (i < Ahead - ContentAhead) return;  // whoever looked into the first ones would wait for them
  if (const QORRep* const child = children[i + ContentAhead]) child->FetchContent();
}
