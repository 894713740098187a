#pragma once

#include "System/QORExport.h"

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

  static Layouts GetLayouts(bool primitiveRestart);
  // With this value of the variable; null for none.
  static Layouts GetLayouts(bool primitiveRestart, const char* forced);
};
