#pragma once

#include "strategies/vBodyView.h"
#include "strategies/vImplDrawable_CommonDef.h"
#include "strategies/vStrategyManager.h"

class vVertexWriter;

// Lays out and writes the points of a body: semantic by semantic, in groups of one look and symbol. Their
// ranges count vertices.
class QOR_EXPORT vImplDrawable_MarkerGPStrategy {
 public:
  using Groups = std::array<UniquePtMap, 5>;  // from the boundary points to the free ones

  static const auto& GetMarkerGPStrategy() { return *vStrategyManager::s_MarkerStrategies[0]; }

  // Answers the number of points.
  uint32_t _AnalysePoints(const vBodyView& body, TemporaryDrawInfo& build, Groups& groups) const;
  // Once the assembly is declared.
  void _AssignRange(const vBodyView& body, const Groups& groups, TemporaryDrawInfo& build) const;
  void _CopyVertex(const vBodyView& body, const vDrawInfoAdapter& ranges, const vVertexWriter& out) const;
};
