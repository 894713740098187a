#pragma once

#include <vector>

#include "geometry/QOR2DBoundingBox.h"

class QOR2DRep;
class QOR3x3Matrix;

// What lies on a sheet, for whoever wants to see all of it. Texts and symbols keep their size on the screen:
// how much of the sheet they cover depends on its scale.
class QORSheetContent {
 public:
  explicit QORSheetContent(float pixelsPerMM) : _pixelsPerMM(pixelsPerMM) {}

  // What the rep shows; the matrix leads from its frame to the sheet. Texts are measured for so many pixels a
  // unit of the model, and need no more at a smaller scale.
  void Add(QOR2DRep& rep, const QOR3x3Matrix& toSheet, double pixelsPerUnit);
  // All in one, with the same room on each side.
  void Add(const QOR2DBoundingBox& box);

  // From where to where it reaches, along x or y.
  struct Range {
    double low, high;
  };
  Range GetRange(int axis, double pixelsPerUnit) const;
  // The largest scale up to the given one at which so many pixels show all. Texts that would leave the rest
  // less than half its size get no room from then on.
  double FitScale(int axis, double pixelsPerUnit, double pixels);

 private:
  struct Item {
    Range sides[2];
    double roomBefore[2], roomBehind[2];  // in pixels
    bool isText;
  };

  bool AddText(QOR2DRep& rep, const QOR3x3Matrix& toSheet, double pixelsPerUnit);

  const float _pixelsPerMM;
  std::vector<Item> _items;
};
