#pragma once

#include <functional>
#include <span>

#include "SoftRaster.h"

class SoftGeometry;
class vIVertexAssembly;

// What reference planes have beside their rectangle, as their draw information describes it: the colour of
// their back, and texts at their upper corners.
class SoftPlaneSigns {
 public:
  SoftPlaneSigns(SoftRaster& raster, const SoftGeometry& geometry) : _raster(raster), _geometry(geometry) {}

  // How many units of the model a millimetre on the screen is, at a point; null for planes of fixed size.
  using Measure = std::function<double(const float*)>;
  // False for a plane that shows its front. The texts have the colours of their plane.
  bool GetBackColor(const vIVertexAssembly& assembly, const Measure& measure, float* color) const;
  void DrawText(const vIVertexAssembly& assembly, std::span<const uint32_t> indices, const Measure& measure,
                uint32_t color);

 private:
  SoftRaster& _raster;
  const SoftGeometry& _geometry;
};
