#pragma once

#include <vector>

#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DCustomRep.h"
#include "support/Stage.h"
#include "twod/QOR2DCustomRep.h"
#include "viewpoint/QOR2DViewpoint.h"

// Takes the usual way to every rep, where others pass over most of a scene.
struct VisitingRender final : QORPickingRender {
  using QORPickingRender::QORPickingRender;
};

// What lies around a point of the picture, the best hit first.
template <class Render>
class PickBy {
 public:
  PickBy(QORSupport& support, float x, float y, float halfSize) {
    Render render(support, x, y, halfSize, halfSize, _hits);
    render.Draw(support.GetListOfViewpoint(), 0, 0);
    _hits.SortGraphicAttributeSet(QORPickNearest);
  }

  int Count() const { return _hits.GetPathCount(); }
  // Null when nothing was hit.
  QORPickPath* Best() const { return _hits.GetPickPathList()[0]; }
  const list<QORPickPath>& All() const { return _hits.GetPickPathList(); }

 private:
  QORPickPathList _hits;
};

using Pick = PickBy<QORPickingRender>;

inline QORRep* GetLeaf(QORPickPath& hit) {
  hit.InitToLeafRep();
  return hit.NextElement();
}

// The colour of the primitive that was hit, told by the rep and the number of the sub-element.
inline uint32_t GetColor(QORPickPath& hit) {
  QORGraphicAttributeSet look;
  QORRep* const leaf = GetLeaf(hit);
  if (leaf->IsA3DRep())
    static_cast<QOR3DCustomRep*>(leaf)->GetAttribut(hit.GetCurrentSubElement(), look);
  else
    static_cast<QOR2DCustomRep*>(leaf)->GetAttribut(hit.GetCurrentSubElement(), look);
  return look.GetSecondWord();
}

// Over the space of the stage, with the origin in the middle. A unit is a pixel.
inline QOR2DViewpoint& AddSheet(Stage& stage, QOR2DRep* rep) {
  QOR2DViewpoint* const viewpoint = new QOR2DViewpoint(QORMathPoint2Df(), 1);
  viewpoint->SetZoom(1 / stage.GetSupport().GetMMInSupportUnit());
  viewpoint->AddRep(rep);
  stage.GetSupport().AddViewpoint(viewpoint, 1);
  return *viewpoint;
}
