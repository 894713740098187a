/*
 * Steps a pen from cell to cell along the text path. The constructor turns the path into a
 * direction, Distance measures from the previous cell's edge to the next one's, and Place moves
 * the pen and remembers the cell, so glyphs must be placed in text order.
 */
#include "fonts/GlyphPen.h"

#include "Math/QORMathConstant.h"

using Attributes = QOR2DGeomTextAttributeSet;

// The attributes are kept by reference and must outlive the pen.
GlyphPen::GlyphPen(const Attributes& attributes, const QORMathPoint2Df& start, float gap, float gapStretch)
    : _attributes(attributes), _pen(start), _gap(gap), _gapStretch(gapStretch) {
  double along = attributes.baselineAngle;
  if (attributes.textPath == Attributes::Down) along = attributes.upAngle + QORPI;
  if (attributes.textPath == Attributes::Left) along = attributes.baselineAngle + QORPI;
  if (attributes.textPath == Attributes::Up) along = attributes.upAngle;
  _alongX = std::cos(along), _alongY = std::sin(along);
  _baselineX = std::cos(double{attributes.baselineAngle}),
  _baselineY = std::sin(double{attributes.baselineAngle});
}

float GlyphPen::Distance(const GlyphCell& cell) const {
  const float x = _attributes.scaleX, y = _attributes.scaleY;
  const float gap = _gap * (_attributes.scale * _gapStretch);
  switch (_attributes.textPath) {
    case Attributes::Down:
      // With no gap, a previous bottom of -200 and a top of 700 give 900 font units, scaled by y.
      return (_gap - _previous.bottom + cell.top) * y;
    case Attributes::Left:
      return gap - _previous.left * x + cell.right * x;
    case Attributes::Up:
      return (_previous.top + _gap - cell.bottom) * y;
    default:
      return _previous.right * x + gap - cell.left * x;
  }
}

QORMathPoint2Df GlyphPen::Place(const GlyphCell& cell, float centre) {
  // The first glyph has no predecessor and stays at the start point.
  if (!_first) {
    const float distance = Distance(cell);
    _pen.x = static_cast<float>(_pen.x + distance * _alongX);
    _pen.y = static_cast<float>(_pen.y + distance * _alongY);
  }
  _first = false;
  _previous = cell;
  if (_attributes.textPath != Attributes::Down && _attributes.textPath != Attributes::Up) return _pen;
  // The shift applies to the returned point, not to _pen, so the column's axis stays straight. A
  // centre of 250 at scaleX 0.02 moves the glyph back by 5.
  const double back = -centre * _attributes.scaleX;
  return QORMathPoint2Df(static_cast<float>(_pen.x + back * _baselineX),
                         static_cast<float>(_pen.y + back * _baselineY));
}
