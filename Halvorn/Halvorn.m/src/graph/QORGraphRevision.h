#pragma once

#include <atomic>
#include <cstdint>

#include "System/QORExport.h"

// Tells whoever keeps tables about reps that they may be out of date, for all graphs of the process at once.
// Only the first change after somebody looked is written down, so threads that build graphs share no write.
class QOR_EXPORT QORGraphRevision {
 public:
  // Links between reps, the order of children, and the identifiers that reps are searched by.
  static QORGraphRevision Structure;
  // Ends of reps to which a weak reference points.
  static QORGraphRevision WeakReferences;
  // Weak references that went over to another rep.
  static QORGraphRevision Successions;
  // Vertices that frames moved to other buffers, so as to compute texture coordinates.
  static QORGraphRevision MappedVertices;
  // Where the paths of annotations and context filters lead, as the host's strategies say.
  static QORGraphRevision FilterPaths;
  // Values and textures of materials, which don't know who shows them.
  static QORGraphRevision Materials;

  // Never 0, and the same as before only when nothing has changed.
  uint64_t Get() {
    const uint64_t value = _value.load(std::memory_order_relaxed);
    return value & IsSeen ? value : _value.fetch_or(IsSeen, std::memory_order_relaxed) | IsSeen;
  }
  void Change() {
    if (_value.load(std::memory_order_relaxed) & IsSeen) _value.fetch_add(1, std::memory_order_relaxed);
  }

 private:
  static constexpr uint64_t IsSeen = 1;

  alignas(64) std::atomic<uint64_t> _value{0};
};
