#pragma once

#include "System/QORExport.h"

class QORRender;
class QORRep;

// Tells what the ray tracer can draw.
class QOR_EXPORT VisRaytraceabilityStatusHandler {
 public:
  // Custom reps, and the bags that take part in the occurrence graph.
  static bool CheckRepRaytraceabilityInCullingRenderContext(QORRep& rep, const QORRender& render);
};
