#pragma once

#include "fonts/GlyphSupport.h"
#include "fonts/QOR2DGeomText.h"

// Walks along a text and says where each glyph goes.
class GlyphPen {
 public:
  // `gap` lies between two characters, in font units. A gap along the line may be stretched.
  GlyphPen(const QOR2DGeomTextAttributeSet& attributes, const QORMathPoint2Df& start, float gap,
           float gapStretch = 1);

  // The place of the next glyph. `centre` is the middle of its cell: glyphs of a column are centred.
  QORMathPoint2Df Place(const GlyphCell& cell, float centre);

 private:
  float Distance(const GlyphCell& cell) const;

  const QOR2DGeomTextAttributeSet& _attributes;
  QORMathPoint2Df _pen;
  double _alongX, _alongY;        // where the text goes
  double _baselineX, _baselineY;  // where the characters' x axis points
  float _gap, _gapStretch;
  GlyphCell _previous;
  bool _first = true;
};
