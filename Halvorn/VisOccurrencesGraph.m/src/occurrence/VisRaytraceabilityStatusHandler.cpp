/*
 * Judges whether reps and materials suit the ray tracer. The check for a culling render first asks
 * for the rep's status; a bag that is an inner node is then judged by its filters alone, other
 * observed reps by their children or the current material.
 */
#include "occurrence/VisRaytraceabilityStatusHandler.h"

#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "materials/QORGraphicMaterial.h"
#include "occurrence/VisSGRepClass.h"
#include "render/QORRender.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"

using Statuses = VisSGObserverRepStatusHandler;

bool VisRaytraceabilityStatusHandler::CheckMaterialRaytraceability(const QORGraphicMaterial* material) {
  return !material || material->getShaderMode() != QORShaderFromFile;
}

Statuses::Status VisRaytraceabilityStatusHandler::CheckRepRaytraceability(QORRep& rep) {
  // Custom reps are settled before the default handler is asked, so its answer for them doesn't
  // count.
  if (rep.GetMetaObject() == QOR3DCustomRep::MetaObject()) return Statuses::TerminalNode;
  bool fullyCompiled;
  return VisSGObserverDefaultRepStatusHandler().GetStatus(rep, fullyCompiled);
}

bool VisRaytraceabilityStatusHandler::CheckRepRaytraceabilityInCullingRenderContext(QORRep& rep,
                                                                                    const QORRender& render) {
  const Statuses::Status status = CheckRepRaytraceability(rep);
  if (status == Statuses::NotObserved) return false;
  if (status == Statuses::InnerNode && VisSGRepClass::Of(rep).isFilterBag)
    return IsFilterRaytraceable(static_cast<QOR3DFilterBagRep&>(rep));
  const list<QORRep>* const children = rep.GetChildren();
  // With children the current material isn't looked at; a rep without any needs a material that
  // passes, or none.
  return (children && children->Size() != 0) || CheckMaterialRaytraceability(render.GetCurrentMaterial());
}

bool VisRaytraceabilityStatusHandler::IsFilterRaytraceable(const QOR3DFilterBagRep& bag) {
  // One filter of these four types is enough to refuse the bag.
  return std::ranges::none_of(
      std::array{QORVisAnnotation::GetFilterType(), QORVisCurveClippingFilter::GetFilterType(),
                 QORVisClippingVolumesFilter::GetFilterType(), QORVisClippingSphereFilter::GetFilterType()},
      [&](unsigned type) { return bag.GetFilterNumber(type) != 0; });
}
