#pragma once

#include <functional>
#include <vector>

#include "culling/QORCullingRender.h"

class QORVisAnnotation;
class VisSGOccurrenceNode;

// A culling render that goes through the occurrences of a viewpoint's observer (VisSGObserverManager), and
// passes over a branch by its box. What no observer follows is drawn as usual. Filtered, it draws only the
// occurrences that aren't observable: what an engine leaves to the display lists.
class QOR_EXPORT VisSGOccurrenceRender : public QORCullingRender {
 public:
  VisSGOccurrenceRender(const QORSupport& support, bool unfiltered)
      : QORCullingRender(support), _unfiltered(unfiltered) {}

  using QORCullingRender::DrawViewpoint;
  void PushFilter(QORVisFilter* filter) override;
  void PopFilter(QORVisFilter* filter) override;
  void DrawOccurrenceGraph(VisSGOccurrenceNode& node) { DrawOccurrence(node, false); }
  void DrawOccurrenceGraph_Filtered(VisSGOccurrenceNode& node) { DrawOccurrence(node, true); }

 protected:
  // Whether the node's rep does no more to what is below it than its placement, its attributes and its
  // filters say.
  static bool DrawsAllSons(const VisSGOccurrenceNode& node);
  // Whether something around the bag tells its parts apart: annotations do, caps, which close solid by solid,
  // and transformed textures, as parts with materials of their own end the transformation.
  bool TellsPartsApart(const QORRep& bag) const;
  // Calls `draw` within the bag, under all that it imposes, unless nothing in it shows.
  void DrawInside(VisSGOccurrenceNode& bag, const std::function<void()>& draw);

 private:
  void DrawViewpointReps(QORViewpoint& viewpoint) override;
  bool IsOutOfSight(const VisSGOccurrenceNode& node);
  void DrawOccurrence(VisSGOccurrenceNode& node, bool filtered);
  void EnterFrame(QORRep& bag, const std::function<void()>& draw);

  const bool _unfiltered;
  std::vector<const QORVisAnnotation*> _annotations;  // in force
};
