#pragma once

#include "strategies/vBodyView.h"
#include "strategies/vImplDrawable_CommonDef.h"
#include "strategies/vStrategyManager.h"

// Lays out and writes the indices of a body's edges, which address the vertices of its faces: as segments,
// or as one strip an edge. The edges of a semantic follow one another; wire edges come last, in groups of one
// look. The range of an edge has the number of the edge.
class QOR_EXPORT vImplDrawable_EdgeGPStrategy {
 public:
  constexpr explicit vImplDrawable_EdgeGPStrategy(bool strips) : _strips(strips) {}
  static const auto& GetLineListStrategy() {
    return *vStrategyManager::s_EdgeStrategies[vStrategyManager::EdgeLineList];
  }
  static const auto& GetLineStripStrategy() {
    return *vStrategyManager::s_EdgeStrategies[vStrategyManager::EdgeLineStrip];
  }

  PrimitivesInfo _CountIndices(const vBodyView::Element& edge) const;
  void _AnalyseEdges(const vBodyView& body, TemporaryDrawInfo& build, UniqueGASMap& wireGroups,
                     PrimitivesInfo& total) const;
  // Once the assembly is declared.
  void _AssignRange(const vBodyView& body, const UniqueGASMap& wireGroups, TemporaryDrawInfo& build) const;
  void _CopyIndex(const vBodyView& body, const vDrawInfoAdapter& ranges, std::span<uint32_t> destination,
                  unsigned baseVertex) const;

 private:
  bool _strips;
};
