#pragma once

#include <cstdint>
#include <vector>

#include "SoftRaster.h"

// Hidden line removal: a view without its hidden lines. It begins as any other: its faces come first, and
// their depths hide the lines behind them. But in place of their colours they leave marks. Before the first
// line these give way to what was there before the faces.
class SoftLineDrawing {
 public:
  // How many pixels away from one there is what may change it.
  static constexpr int Reach = 16;

  explicit SoftLineDrawing(SoftRaster& raster) : _raster(raster) {}

  // The marks, as colours of faces. Those whose outlines nobody else finds take the second one: it leaves a
  // line in this colour where the face ends before something farther.
  static constexpr uint32_t Mark = 0;
  uint32_t GetMarkWithLine(const float* color);

  void Begin(const SoftRaster::Rectangle& area, int lineWidth);
  bool HasMarks() const { return _hasMarks; }
  void ReplaceMarks();

 private:
  // Most are of one colour, and then only that is kept.
  struct Row {
    uint32_t color;
    std::vector<uint32_t> pixels;
    std::vector<int> lines;  // the columns where there is one
  };

  void ForEachRow(auto&& visit);
  void FindLines(Row& row, int y) const;
  float GetStep(int x, int y) const;
  bool EndsTowards(int x, int y, int dx, int dy) const;

  SoftRaster& _raster;
  SoftRaster::Rectangle _area{};
  std::vector<Row> _rows;  // of the area, as it was
  int _lineWidth = 1;
  bool _hasMarks = false, _hasLines = false;
};
