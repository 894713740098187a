#pragma once

#include "strategies/vBodyView.h"
#include "strategies/vImplDrawable_CommonDef.h"
#include "strategies/vStrategyManager.h"

struct QORTootleMeshInfo;
class vVertexWriter;

// What the analysis finds of the faces of a body.
struct PrimitivesInfoData {
  PrimitivesInfo running;
  PrimitivesInfo level[vBodyView::MaxLODSlots];  // by slot
  uint32_t expandedVertexCount = 0, expandedLODVertexCount = 0;
  uint32_t transparentFaceCount = 0;
  UniqueMatMap groups;
};

// Lays out, lists and writes the faces of a body, in groups of one look. Whichever layout is asked for, they
// become lists of triangles. The vertices of the body's buffers come first in the stream; behind them each
// level of detail, and then each face, that has one normal gets "expanded" vertices of its own, which carry
// it.
class QOR_EXPORT vImplDrawable_FaceGPStrategy {
 public:
  static const auto& GetTriListStrategy() {
    return *vStrategyManager::s_FaceStrategies[vStrategyManager::TriList];
  }
  static const auto& GetTriStripStrategy() {
    return *vStrategyManager::s_FaceStrategies[vStrategyManager::TriStrip];
  }
  static const auto& GetTriListAndStripStrategy() {
    return *vStrategyManager::s_FaceStrategies[vStrategyManager::TriListAndStrip];
  }
  static const auto& GetDegenTriStripStrategy() {
    return *vStrategyManager::s_FaceStrategies[vStrategyManager::DegenTriStrip];
  }

  // Without the triangles of strips that repeat a corner. The expanded vertices are added, if it has any.
  PrimitivesInfo _CountIndices(const QORViz3DFaceView& face, uint32_t* expandedVertexCount = nullptr) const;
  void _AnalyseFaces(const vBodyView& body, TemporaryDrawInfo& build, PrimitivesInfoData& found) const;
  // Once the assemblies are declared.
  void _AssignRange(const vBodyView& body, const PrimitivesInfoData& found, TemporaryDrawInfo& build) const;
  void _CreateOptimizedCommands(const vBodyView& body, const PrimitivesInfoData& found,
                                TemporaryDrawInfo& build) const;

  // Of these levels of detail; with a count of 0, of the faces. A triangle with a corner that its buffer
  // lacks shrinks to a point.
  void _CopyIndex(const vBodyView& body, const vDrawInfoAdapter& ranges, std::span<uint32_t> destination,
                  unsigned baseVertex, unsigned lodStart, unsigned lodCount) const;
  HRESULT _CopyVertex(const vBodyView& body, const vVertexWriter& out, bool isLOD, TextureSetup texture,
                      uint32_t uvKey) const;
  // Reorders the triangles of each range by itself, where the optimiser is set to that. The mesh is left
  // describing the last one.
  HRESULT _TootleOptimizeFaces(const vDrawInfoAdapter& ranges, QORTootleMeshInfo& mesh, bool isLOD) const;
};
