#pragma once

#include "strategies/vBodyView.h"
#include "strategies/vImplDrawable_CommonDef.h"
#include "strategies/vStrategyManager.h"

class vVertexWriter;

// Lays out and writes the lines of a body, which have points of their own: all as segments, or polylines as
// strips behind all segments. Lines among the edges come first, then wires and isos in groups of one look.
// The last line of a tube has streams of its own.
class QOR_EXPORT vImplDrawable_LineGPStrategy {
 public:
  using Groups = std::array<UniqueGASMap, 2>;  // of wires and of isos

  constexpr explicit vImplDrawable_LineGPStrategy(bool strips) : _strips(strips) {}
  static const auto& GetLineListStrategy() {
    return *vStrategyManager::s_LineStrategies[vStrategyManager::LineList];
  }
  static const auto& GetLineListAndStripStrategy() {
    return *vStrategyManager::s_LineStrategies[vStrategyManager::LineListAndStrip];
  }

  PrimitivesInfo _CountIndices(const vBodyView::Element& line) const;
  // Answers the number of vertices.
  uint32_t _AnalyseLines(const vBodyView& body, TemporaryDrawInfo& build, Groups& groups,
                         PrimitivesInfo& total) const;
  // Once the assemblies are declared.
  void _AssignRange(const vBodyView& body, const Groups& groups, TemporaryDrawInfo& build,
                    const PrimitivesInfo& total) const;
  HRESULT _CopyVertex(const vBodyView& body, bool lastLod, const vVertexWriter& out) const;
  HRESULT _CopyIndex(const vBodyView& body, const vDrawInfoAdapter& ranges, bool lastLod,
                     std::span<uint32_t> destination, unsigned baseVertex) const;

 private:
  vIndexBufferRange GetRange(const vBodyView::Element& line) const;

  bool _strips;
};
