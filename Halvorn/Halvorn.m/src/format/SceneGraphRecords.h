#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "format/QORQMVContainer.h"

// The reps of a file, in the main streamer of its container "SceneGraph". Each rep is a record of its own,
// followed by those of its children:
//   code of the class, number of children, the rep itself as a part (see QORStreamer)
// or, for a rep that stands before in another place too:
//   `KnownRep`, its number as 4 bytes, counting the records of the first kind
// The levels of detail of a rep count as its last children, and stand in no other place.
// So a reader finds all records without looking into them, and several threads read them.
namespace SceneGraphRecords {

constexpr unsigned char KnownRep = 154;
// Reps on the longest way down, also through those that stand in several places.
constexpr uint32_t MaxDepth = 1000;
// Occurrences of reps, each counted as often as it is reached.
constexpr uint32_t MaxOccurrences = 1000000000;
// A stream holds less than 2 GiB. One that is longer than this gets no further records: they go to others
// with numbers, of which a file may have hundreds.
constexpr unsigned FullStream = 1u << 25;

// A rep with all below it.
struct Extent {
  uint32_t occurrences = 1;
  uint32_t depth = 1;

  // False when it becomes more than a file may hold.
  bool AddChild(const Extent& child) {
    occurrences += child.occurrences;
    depth = std::max(depth, child.depth + 1);
    return occurrences <= MaxOccurrences && depth <= MaxDepth;
  }
};

inline std::string GetStreamName(int number) {
  return QORQMVContainer::MainStream + (number == 0 ? "" : std::to_string(number + 1));
}

}  // namespace SceneGraphRecords
