#pragma once

#include "reps/QOR3DLDHReps.h"

// Stands in the scene for a part, whether its mesh is loaded or not, and tells the view of a support when a
// frame sees it.
class PartRep final : public QOR3DLDHBagRep {
 public:
  static PartRep* Create(const float center[3], float radius);

  void DrawShading(QORRender& render, int inside) override;
};
