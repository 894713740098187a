#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "System/QORExport.h"

class QORRep;

// The edges that came and went since a lazy observer last caught up. Reps are only addresses here.
class QOR_EXPORT VisSGEdgesOperations {
 public:
  enum class operation { none = 0, addition = 1, deletion = 2, neutral = 3, addition_executed = 4 };
  struct MarkedEdgeInfo {
    QORRep* parent;
    QORRep* child;
    operation initial, current;
    bool wasObservable;  // the child, when the edge was first recorded
    uint64_t time;       // of the last addition
  };

  // An edge that is as it was at first becomes neutral.
  MarkedEdgeInfo& MarkSceneGraphEdgeForAddition(QORRep& parent, QORRep& child);
  MarkedEdgeInfo& MarkSceneGraphEdgeForDeletion(QORRep& parent, QORRep& child);
  // Forgets the edge: neutral when it was recorded, else deletion.
  operation UnmarkSceneGraphEdgeForAddition(QORRep& parent, QORRep& child);
  MarkedEdgeInfo* GetEdgeInfo(QORRep& parent, QORRep& child);
  size_t ClearEntriesOfEdgesStartingWithParent(QORRep& parent);
  size_t EdgesCount() const { return _edges.size(); }
  void Clear() { _edges.clear(); }
  // Empties the table. They come in the order of their addition, which is that of a bag's children.
  std::vector<MarkedEdgeInfo> Take();

 private:
  MarkedEdgeInfo& Mark(QORRep& parent, QORRep& child, operation what);

  std::map<std::pair<QORRep*, QORRep*>, MarkedEdgeInfo> _edges;
  uint64_t _time = 0;
};
