/*
 * Builds eight short strokes at the corners of a square once, in the constructor, and draws them
 * as they are. The box is set there too, so it never has to be computed from the strokes.
 */
#include "twod/QORSightsRep.h"

#include "Math/QORMathPoint.h"
#include "graph/QORSupportTypes.h"
#include "render/QORRender.h"
#include "twod/QOR2DLineGP.h"

QORSightsRep* QORSightsRep::CreateRep(const QORMathPoint2Df& center, int halfSize, int strokeLength) {
  return new QORSightsRep(center, halfSize, strokeLength);
}

QORSightsRep::QORSightsRep(const QORMathPoint2Df& center, int halfSize, int strokeLength) {
  constexpr int Copy = 1, Segments = 0;
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetPickMode(1);
  attributes.SetColor(QORColorHighlight);
  SetGraphicAttributeSet(attributes);

  // For a centre of (100, 50) and a half size of 10, x runs from 90 to 110 and y from 40 to 60; a
  // stroke length of 4 makes the first stroke (90, 40) to (94, 40).
  const float x0 = center.x - halfSize, x1 = center.x + halfSize, y0 = center.y - halfSize,
              y1 = center.y + halfSize;
  const float l = static_cast<float>(strokeLength);
  const float strokes[8][4] = {{x0, y0, x0 + l, y0}, {x0, y1, x0 + l, y1}, {x1, y0, x1 - l, y0},
                               {x1, y1, x1 - l, y1}, {x0, y0, x0, y0 + l}, {x1, y0, x1, y0 + l},
                               {x0, y1, x0, y1 - l}, {x1, y1, x1, y1 - l}};
  // Sixteen points, taken in pairs. They must be copied, as the array ends with the constructor.
  _strokes.reset(new QOR2DLineGP(&strokes[0][0], 2 * std::size(strokes), Copy, Segments));
  // Else a bag that holds nothing more is culled.
  GetBox() = QOR2DBoundingBox(x0, x1, y0, y1);
}

QORSightsRep::QORSightsRep(const QORSightsRep& source)
    : QOR2DRep(source), _strokes(QORHold(source._strokes.get())) {}

QORSightsRep& QORSightsRep::operator=(const QORSightsRep& source) {
  QOR2DRep::operator=(source);
  _strokes = QORHold(source._strokes.get());
  return *this;
}

QORSightsRep::~QORSightsRep() = default;

void QORSightsRep::DrawShading(QORRender& render, int) {
  // No box is passed here, and the size isn't tested.
  if (_strokes && render.ViewMode(QORViewAnyBits) && render.IsDrawable(GetRepGAS(), *this, nullptr))
    _strokes->Draw(render);
}
