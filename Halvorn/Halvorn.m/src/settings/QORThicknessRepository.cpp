#include "settings/QORThicknessRepository.h"

#include "rep/QORGraphicAttributeSet.h"

int QORGetPixelThickness(int thickness, int) {
  constexpr int LastSettled = 8;
  constexpr int FirstFixed = QORGraphicAttributeSet::LastThickness + 1, LastFixed = 63;
  if (thickness >= 1 && thickness <= LastSettled) return thickness;
  if (thickness >= FirstFixed && thickness <= LastFixed) return thickness - FirstFixed + 1;
  return 1;
}
