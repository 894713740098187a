/*
 * Makes the rep that stands for a part and reports it to the view when a culling render finds it
 * visible.
 */
#include "PartRep.h"

#include "View.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QORAABox.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

PartRep* PartRep::Create(const float center[3], float radius) {
  PartRep* const rep = QORWithDrawInfo(new PartRep);
  rep->SetBoundingBox(QORAABox(QORMathPointf(center), QORMathVectorf(radius, radius, 0.3f * radius)));
  return rep;
}

void PartRep::DrawShading(QORRender& render, int inside) {
  int wholeInside = inside;
  const QORSupport* const support = render.GetSupport();
  if (render.IsACullingRender() && support && OkToDraw(render, &wholeInside)) {
    // The cast relies on main having installed a View; a support without a service is skipped.
    if (auto* const view = static_cast<View*>(support->GetLetter().GetCullingResultsService()))
      view->See(*this);
  }
  QOR3DLDHBagRep::DrawShading(render, inside);
}
