#pragma once

#include "System/QORExport.h"

class vImplDrawable_EdgeGPStrategy;
class vImplDrawable_FaceGPStrategy;
class vImplDrawable_LineGPStrategy;
class vImplDrawable_MarkerGPStrategy;

// Chooses how faces, edges and lines are laid out in index streams. Strips need an engine that knows
// primitive restart; a stream remembers that flag, so that it is filled as it was laid out. The environment
// variable VisSurfacicRepGPStrategy forces a choice: its bits 0 and 1 that of faces, bit 2 of edges, bit 3 of
// lines.
class QOR_EXPORT vStrategyManager {
 public:
  enum FaceLayout { TriList, TriStrip, TriListAndStrip, DegenTriStrip };
  enum EdgeLayout { EdgeLineList, EdgeLineStrip };
  enum LineLayout { LineList, LineListAndStrip };
  struct Layouts {
    FaceLayout faces;
    EdgeLayout edges;
    LineLayout lines;
    friend bool operator==(const Layouts&, const Layouts&) = default;
  };

  // By layout.
  static const vImplDrawable_FaceGPStrategy* const s_FaceStrategies[4];
  static const vImplDrawable_EdgeGPStrategy* const s_EdgeStrategies[2];
  static const vImplDrawable_LineGPStrategy* const s_LineStrategies[2];
  static const vImplDrawable_MarkerGPStrategy* const s_MarkerStrategies[1];

  static const vImplDrawable_FaceGPStrategy& GetFaceStrategy(bool primitiveRestart);
  static const vImplDrawable_EdgeGPStrategy& GetEdgeStrategy(bool primitiveRestart);
  static const vImplDrawable_LineGPStrategy& GetLineStrategy(bool primitiveRestart);
  static const vImplDrawable_MarkerGPStrategy& GetMarkerStrategy(bool primitiveRestart);

  static Layouts GetLayouts(bool primitiveRestart);
  // With this value of the variable; null for none.
  static Layouts GetLayouts(bool primitiveRestart, const char* forced);
};
