#pragma once

#include "picking/QORPickingSelectionRender.h"

// Selects the reps that lie wholly inside the window: all of them is shown, and inside it or on its border.
// Endless ones never are. Point clouds are selected as far as the window reaches: they get its frustum.
class QOR_EXPORT QORPickingInsideRender : public QORPickingSelectionRender {
  QORDeclareClass;

  // The middle of the window and half its size.
  QORPickingInsideRender(const QORSupport& support, float x, float y, float dx, float dy,
                         QORPickPathList& hits)
      : QORPickingSelectionRender(support, x, y, dx, dy, hits,
                                  {.wanted = Inside, .vetoing = Outside | Clipped}) {}

  void DrawPointCloud(QOR3DPointCloudRep& cloud, const QORMathBox& box) override;

 private:
  bool ComputeFrustum(double (&planes)[6][4]) const;
};
