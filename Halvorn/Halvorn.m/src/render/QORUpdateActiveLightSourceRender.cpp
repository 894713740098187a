/*
 * Visits the light source reps of a scene and switches each on or off by a running count kept on
 * the support.
 */
#include "render/QORUpdateActiveLightSourceRender.h"

#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"

QORImplementClass(QORUpdateActiveLightSourceRender, QORRepRender);

// Nothing is loaded for its sake.
static constexpr int NoSemanticLevel = -1;

QORUpdateActiveLightSourceRender::QORUpdateActiveLightSourceRender(const QORSupport& support)
    : QORRepRender(support) {
  SetSemanticLevel(NoSemanticLevel);
}

QORUpdateActiveLightSourceRender::QORUpdateActiveLightSourceRender(
    const QORUpdateActiveLightSourceRender& source)
    : QORRepRender(source) {
  SetSemanticLevel(NoSemanticLevel);
}

int QORUpdateActiveLightSourceRender::DrawRepresentation(QORRep& rep, int, void*&) {
  QOR3DLightSourceRep* const light = QORSysDynamicCast<QOR3DLightSourceRep>(&rep);
  // AddLight runs for lights past the limit too. With a limit of 8, a result of 8 switches the
  // light on and 9 switches it off.
  if (light && GetSupport()) light->SetActive(GetSupport()->AddLight() <= QORSupport::GetMaxLightNumber());
  return 1;
}
