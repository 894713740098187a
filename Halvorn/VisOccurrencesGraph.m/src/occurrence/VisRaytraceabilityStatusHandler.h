#pragma once

#include "occurrence/VisSGObserverRepStatusHandler.h"

class QOR3DFilterBagRep;
class QORGraphicMaterial;
class QORRender;

// Tells what the ray tracer can draw.
class QOR_EXPORT VisRaytraceabilityStatusHandler {
 public:
  // All but those with a shader of the application.
  static bool CheckMaterialRaytraceability(const QORGraphicMaterial* material);
  // Custom reps, and what takes part in the occurrence graph.
  static VisSGObserverRepStatusHandler::Status CheckRepRaytraceability(QORRep& rep);
  // Also goes by a bag's filters, and by the material that a leaf is drawn in.
  static bool CheckRepRaytraceabilityInCullingRenderContext(QORRep& rep, const QORRender& render);
  static bool IsFilterRaytraceable(const QOR3DFilterBagRep& bag);
};
