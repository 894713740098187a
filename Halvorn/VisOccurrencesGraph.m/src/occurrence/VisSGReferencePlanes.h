#pragma once

#include <unordered_map>
#include <vector>

#include "graph/QORRepWeakRef.h"

class VisSGOccurrenceNode;
class VisSGOccurrenceObserver;

// Filled reference planes are transparent, and too many of them hide the model. While an observer has more
// occurrences of them than the variable "VisuNbMaxRefPlane" says, or 100, they are forced to wireframe.
class VisSGReferencePlanes {
 public:
  explicit VisSGReferencePlanes(VisSGOccurrenceObserver& observer) : _observer(observer) {}

  // Of a QOR3DReferencePlaneRep. The planes follow in a deferred task, since that edits them.
  void AddRefPlaneToList(const VisSGOccurrenceNode& node);
  // Any node.
  void RemoveRefPlaneFromList(const VisSGOccurrenceNode& node);
  // Forces or releases those that wait for it.
  void SetRefPlaneForceWireframeMode();

 private:
  void Reconsider(const QORRep_WR& plane);
  bool IsListed(QORRep& plane) const;

  VisSGOccurrenceObserver& _observer;
  std::unordered_map<const VisSGOccurrenceNode*, QORRep_WR> _planes;
  std::vector<QORRep_WR> _waiting;
  bool _areTooMany = false;
};
