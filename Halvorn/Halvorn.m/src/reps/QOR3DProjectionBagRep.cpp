/*
 * Shows its children at a place and size relative to the viewport. For each draw GetPlaceFor works
 * out a matrix from the present viewpoint, and DrawShading and DrawPath both push it around the
 * drawing of the base class, so that picks meet the content where it is seen. The rep's own sphere
 * is kept infinite, and the size of the content is measured apart from it.
 */
#include "reps/QOR3DProjectionBagRep.h"

#include <algorithm>
#include <cmath>

#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOR3DProjectionBagRep, QOR3DBagRep);

using Bag = QOR3DProjectionBagRep;

Bag::~QOR3DProjectionBagRep() = default;

Bag* Bag::CreateRep() {
  return QORWithDrawInfo(new Bag);
}

void Bag::SetRelativePosition(float x, float y) {
  _x = std::max(x, 0.f), _y = std::min(y, 1.f);
  QORTellChange(*this, QORChange::Settings);
}

void Bag::SetRelativeScale(float scale) {
  // Only the size counts, so -0.5 becomes 0.5; a negative factor would turn the content inside
  // out.
  _scale = std::abs(scale);
  QORTellChange(*this, QORChange::Settings);
}

void Bag::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  // Kept apart, because the rep's sphere is made infinite below and can no longer tell the size.
  _given = sphere;
  QOR3DRep::SetBoundingElement(sphere);
  // The children are drawn elsewhere than they lie in the model, so a finite sphere would have
  // them culled by the wrong place.
  GetSphere().SetInfinite();
}

void Bag::AddBoundingElement(const QOR3DBoundingSphere& sphere) {
  QOR3DRep::AddBoundingElement(sphere);
  GetSphere().SetInfinite();
}

// The bag's own sphere won't do: being infinite, it remembers only the last child.
QOR3DBoundingSphere Bag::GetContent() const {
  QOR3DBoundingSphere content = _given;
  if (!content.HasVolume()) {
    // Cleared first, so that the centre of a given sphere without volume does not enter the sum.
    content = {};
    for (QORRep* const child : _children) content += static_cast<QOR3DRep*>(child)->GetBoundingElement();
  }
  if (_matrix) content *= *_matrix;
  return content;
}

QOR4x4Matrix Bag::GetPlaceFor(QORRender& render) const {
  QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return {};
  float width, height, left, bottom, viewWidth, viewHeight;
  render.GetWidthAndHeight(width, height);
  viewpoint->GetAccurateGLViewport(left, bottom, viewWidth, viewHeight);
  // A viewport size of 0 stands for that of the whole support. With a width of 800, left at 100
  // and _x at 0.25, x is 300.
  const float x = (viewWidth == 0 ? width : viewWidth) * _x + left;
  // The viewport's bottom is measured upwards, y downwards from the top. With a height of 600, a
  // viewport of the same height at bottom 0 and _y at 0.25, y is 600 - 0.75 * 600 = 150.
  const float y = height - ((1 - _y) * (viewHeight == 0 ? height : viewHeight) + bottom);
  QORMathPoint nearPoint, farPoint;
  viewpoint->ComputeModelFromPixel(x, y, nearPoint, farPoint, width, height, render.GetMMInSupportUnit(),
                                   render.GetPixelRatioWH());
  // Half way between the near and the far point, which leaves the content depth on both sides.
  const QORMathPoint middle = nearPoint + (farPoint - nearPoint) * 0.5;

  const QOR3DBoundingSphere content = GetContent();
  const double pixels = 2 * content.GetRadius() / render.GetPixelFromModelRatio(QORMathPointf(middle));
  // A radius of 50 at 0.5 model units a pixel spans 200 pixels. On a support of 1000 by 600 with
  // _scale at 0.1 it should span 100, so the factor is 0.5. Content without size keeps 1.
  const double scale = pixels == 0 ? 1 : std::max(width, height) * _scale / pixels;
  if (!std::isfinite(scale)) return {};
  // Scaling takes the centre c to c * scale. The translation takes that away again and adds the
  // middle, so the centre lands there exactly.
  return {QORMathVector(scale, 0, 0), QORMathVector(0, scale, 0), QORMathVector(0, 0, scale),
          QORMathVector(middle) - QORMathVector(QORMathPoint(content.GetCenter())) * scale};
}

void Bag::DrawShading(QORRender& render, int inside) {
  QOR4x4Matrix place = GetPlaceFor(render);
  QORRender* const placed = render.PushMatrix(place);
  if (!placed) return;
  QOR3DBagRep::DrawShading(*placed, inside);
  render.PopMatrix(placed);
}

void Bag::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  QOR4x4Matrix place = GetPlaceFor(render);
  QORRender* const placed = render.PushMatrix(place);
  if (!placed) return;
  QOR3DBagRep::DrawPath(*placed, inside, path);
  render.PopMatrix(placed);
}

void Bag::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DBagRep::Stream(streamer, writeTag);
  for (const float value : {_x, _y, _scale}) streamer.WriteFloat(value);
  // The sphere as it was given, not the infinite one of the rep. UnStream must read it last as
  // well.
  _given.Stream(streamer, 0);
}

void Bag::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  for (float* const value : {&_x, &_y, &_scale}) streamer.ReadFloat(*value);
  _given.UnStream(streamer);
}
