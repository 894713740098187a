#pragma once

#include <unordered_map>

#include "Math/QORMathPoint.h"
#include "graph/QORBagNesting.h"
#include "graph/QORRep.h"

class QOR3DBoundingSphere;
class QOR3DRep;
class QOR3DViewpoint;

// The bounds of a layer in a world of this scale.
QOR3DBoundingSphere QORMeasureInWorld(QOR3DRep& bag, const QORMathVector& scale, QORContent content);

// Picks work on a clone. Whoever turns the depth of a hit into a distance asks the viewpoint itself for its
// planes, which change only with the scene and the view. Any number of threads may pick in one window.
void QORTellPlanes(const QOR3DViewpoint& from, QOR3DViewpoint& to);

// Measures what a viewpoint draws, but for marks and dialogs; `content` tells what counts of the scene, and
// `measure` answers the bounds of another layer.
template <class Bounds>
Bounds QORMeasureLayers(const auto& viewpoint, QORContent content, auto&& measure) {
  Bounds bounds;
  bounds += viewpoint.GetBag()->GetBoundsOf(content);
  const QORContent shown = viewpoint.IsShowSpace() ? QORContent::Shown : QORContent::Whole;
  for (auto* const bag : {viewpoint.GetBagFurtive(), viewpoint.GetBagOnTop(), viewpoint.GetBagPrehighlight()})
    bounds += measure(*bag, shown);
  return bounds;
}

// Measures what the hidden space shows of a scene: hidden reps, and all that lies below hidden bags. Of other
// bags only those are looked into that have something hidden below. `place` takes the bounds of children to
// the frame of their bag.
template <class Rep, class Bounds>
class QORHiddenBounds {
 public:
  explicit QORHiddenBounds(void (*place)(Rep& bag, Bounds& bounds)) : _place(place) {}

  Bounds Get(Rep& rep) {
    const Bounds& whole = rep.GetBoundsOf(QORContent::Whole);
    if (rep.IsHidden()) return whole;
    const QORBagNesting nesting;
    if (!rep.HasHiddenContent() || nesting.IsTooDeep()) return {};
    const list<QORRep>* const children = rep.GetChildren();
    QORRep* const first = children ? (*children)[0] : nullptr;  // a bag may have nothing but levels
    if (!first || first->IsA3DRep() != rep.IsA3DRep()) return whole;
    if (const auto known = _known.find(&rep); known != _known.end()) return known->second;
    Bounds content;
    for (QORRep* const child : *children) content += Get(static_cast<Rep&>(*child));
    _place(rep, content);
    return _known[&rep] = content;
  }

 private:
  void (*const _place)(Rep& bag, Bounds& bounds);
  std::unordered_map<const QORRep*, Bounds> _known;
};
