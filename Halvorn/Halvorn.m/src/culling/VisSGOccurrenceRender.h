#pragma once

#include "culling/QORCullingRender.h"

class VisSGOccurrenceNode;

// A culling render that goes through the occurrences of a viewpoint's observer (VisSGObserverManager), and
// passes over a branch by its box. What no observer follows is drawn as usual. Filtered, it draws only the
// occurrences that aren't observable: what an engine leaves to the display lists.
class QOR_EXPORT VisSGOccurrenceRender : public QORCullingRender {
 public:
  VisSGOccurrenceRender(const QORSupport& support, bool unfiltered)
      : QORCullingRender(support), _unfiltered(unfiltered) {}

  using QORCullingRender::DrawViewpoint;
  void DrawOccurrenceGraph(VisSGOccurrenceNode& node) { DrawOccurrence(node, false); }
  void DrawOccurrenceGraph_Filtered(VisSGOccurrenceNode& node) { DrawOccurrence(node, true); }

 private:
  void DrawViewpointReps(QORViewpoint& viewpoint) override;
  bool IsOutOfSight(const VisSGOccurrenceNode& node);
  void DrawOccurrence(VisSGOccurrenceNode& node, bool filtered);
  void DrawSons(VisSGOccurrenceNode& node, bool filtered);

  const bool _unfiltered;
};
