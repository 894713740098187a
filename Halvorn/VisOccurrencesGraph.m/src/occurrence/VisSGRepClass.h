#pragma once

#include "occurrence/VisSGOccurrenceNode.h"

// What the occurrence graph makes of a class of reps, worked out once for the class.
struct VisSGRepClass {
  static VisSGRepClass Of(const QORRep& rep);

  VisSGOccurrenceNode::RegisteredTypes registeredType;
  bool mayBeLeaf, mayBeNode;
  bool isLeftOut;     // the graph ends above it
  bool getsSonsLate;  // a bag of large data
  bool isFilterBag, isPLMBag, isCustomRep, isReferencePlane, isIsoBag;
};
