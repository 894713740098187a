#pragma once

#include <vector>

#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DCustomRep.h"
#include "support/Stage.h"

// What lies around a point of the picture, the best hit first.
class Pick {
 public:
  Pick(QORSupport& support, float x, float y, float halfSize) {
    QORPickingRender render(support, x, y, halfSize, halfSize, _hits);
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

inline QORRep* GetLeaf(QORPickPath& hit) {
  hit.InitToLeafRep();
  return hit.NextElement();
}

// The colour of the primitive that was hit, told by the rep and the number of the sub-element.
inline uint32_t GetColor(QORPickPath& hit) {
  QORGraphicAttributeSet look;
  static_cast<QOR3DCustomRep*>(GetLeaf(hit))->GetAttribut(hit.GetCurrentSubElement(), look);
  return look.GetSecondWord();
}
