#pragma once

#include "Math/QORMathPoint.h"
#include "opentype/QOROpenTypeGlyph.h"

// Moves along the path of a text, in units of the text's font. Glyphs of a column are centred on it.
class SfntPen {
 public:
  // A value of QOR2DGeomTextAttributeSet::Path.
  explicit SfntPen(int path) : _path(path) {}

  const QORMathPoint2Df& GetPosition() const { return _at; }
  // Answers the origin of the next glyph, and moves behind that. Metrics, gap and answer are in units of the
  // glyph's font, of which one counts `unit` here.
  QORMathPoint2Df Place(const QOROpenTypeGlyph::Metrics& metrics, float gap, float unit = 1);
  // Moves on along a row.
  void Kern(float step);

 private:
  int _path;
  bool _isAtStart = true;
  QORMathPoint2Df _at;
};
