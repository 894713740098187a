#pragma once

#include <vector>

#include "occurrence/VisSGPointerMap.h"

class VisSGOccurrenceNode;

// The announced occurrences in the order of a depth-first walk. For sources only.
struct VisSGDrawOrderTable {
  struct Order {
    std::vector<VisSGOccurrenceNode*> nodes;
    VisSGPointerMap<uint32_t> positions;
  };
  Order current;
  Order next;  // what the compile post-process builds
};
