/*
 * Steps along a text path by keeping _at in units of the text's font and working out each origin
 * in units of the glyph's font, hence the division by unit on the way in and the multiplication on
 * the way out.
 */
#include "opentype/SfntPen.h"

#include <utility>

using Attributes = QOR2DGeomTextAttributeSet;

QORMathPoint2Df SfntPen::Place(const QOROpenTypeGlyph::Metrics& metrics, float gap, float unit) {
  const auto advance = static_cast<float>(metrics.advance), top = static_cast<float>(metrics.top);
  const auto bottom = static_cast<float>(metrics.bottom);
  const bool isFirst = std::exchange(_isAtStart, false);
  QORMathPoint2Df origin;
  switch (_path) {
    case Attributes::Down:
      origin = QORMathPoint2Df(-advance / 2, isFirst ? 0 : _at.y / unit - top);
      // With top 700, bottom -200, gap 50 and unit 1, the first origin is at y = 0 and the pen
      // goes to -250. The next origin is -250 - 700 = -950, which puts the top of that glyph
      // exactly at the pen.
      _at.y = (origin.y + bottom - gap) * unit;
      break;
    case Attributes::Left:
      origin.x = isFirst ? advance : _at.x / unit - advance;
      _at.x = (origin.x - gap) * unit;
      break;
    case Attributes::Up:
      origin = QORMathPoint2Df(-advance / 2, isFirst ? 0 : _at.y / unit - bottom);
      _at.y = (origin.y + top + gap) * unit;
      break;
    default:
      origin.x = _at.x / unit;
      _at.x += (advance + gap) * unit;
  }
  return origin;
}

void SfntPen::Kern(float step) {
  _at.x += _path == Attributes::Left ? -step : step;
}
