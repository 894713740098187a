#include "reps/QOR3DProjectionBagRep.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "System/QORMutex.h"
#include "culling/QORCullingRender.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QOR3DProjectionBagRep, QOR3DBagRep);

using Bag = QOR3DProjectionBagRep;

// The matrix is that of one view at a time, and others may be drawn on other threads. Frames hold this lock
// already, and whoever has the content mapped takes it.
static QORMutex& GetMutex() {
  return QORCullingRender::GetCullingMutex();
}

Bag::~QOR3DProjectionBagRep() = default;

Bag* Bag::CreateRep() {
  return QORWithDrawInfo(new Bag);
}

void Bag::SetRelativePosition(float x, float y) {
  _x = std::max(x, 0.f), _y = std::min(y, 1.f);
  QORTellChange(*this, QORChange::Settings);
}

void Bag::SetRelativeScale(float scale) {
  _scale = std::abs(scale);
  QORTellChange(*this, QORChange::Settings);
}

void Bag::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  _given = sphere;
  QOR3DRep::SetBoundingElement(sphere);
  GetSphere().SetInfinite();
}

void Bag::AddBoundingElement(const QOR3DBoundingSphere& sphere) {
  QOR3DRep::AddBoundingElement(sphere);
  GetSphere().SetInfinite();
}

// The bag's own sphere won't do: being infinite, it remembers only the last child.
QOR3DBoundingSphere Bag::GetContent() {
  if (_given.HasVolume()) return _given;
  QOR3DBoundingSphere content;
  for (int i = 0; QORRep* const child = _children[i]; ++i)
    content += static_cast<QOR3DRep*>(child)->GetBoundingElement();
  return content;
}

void Bag::UpdatePositionMatrix(QORRender& render) {
  QOR3DViewpoint* const viewpoint = render.Get3DViewpoint();
  if (!viewpoint) return;
  float width, height, left, bottom, viewWidth, viewHeight;
  render.GetWidthAndHeight(width, height);
  viewpoint->GetAccurateGLViewport(left, bottom, viewWidth, viewHeight);
  const float x = (viewWidth == 0 ? width : viewWidth) * _x + left;
  const float y = height - ((1 - _y) * (viewHeight == 0 ? height : viewHeight) + bottom);
  QORMathPoint nearPoint, farPoint;
  viewpoint->ComputeModelFromPixel(x, y, nearPoint, farPoint, width, height, render.GetMMInSupportUnit(),
                                   render.GetPixelRatioWH());
  const QORMathPoint middle = nearPoint + (farPoint - nearPoint) * 0.5;

  const QOR3DBoundingSphere content = GetContent();
  const double pixels = 2 * content.GetRadius() / render.GetPixelFromModelRatio(QORMathPointf(middle));
  const double scale = pixels == 0 ? 1 : std::max(width, height) * _scale / pixels;
  if (!std::isfinite(scale)) return;
  QOR4x4Matrix placement;
  placement.SetComponents(QORMathVector(scale, 0, 0), QORMathVector(0, scale, 0), QORMathVector(0, 0, scale),
                          middle - QORMathVector(QORMathPoint(content.GetCenter())) * scale);
  if (!_matrix)
    _matrix = new QOR4x4Matrix(placement);
  else if (!_matrix->IsEqualTo(placement))
    *_matrix = placement;
}

// Filters read the matrix before anything is drawn.
void Bag::Draw(QORRender& render, int inside) {
  const std::lock_guard lock(GetMutex());
  UpdatePositionMatrix(render);
  QOR3DBagRep::Draw(render, inside);
}

void Bag::DrawShading(QORRender& render, int inside) {
  const std::lock_guard lock(GetMutex());
  UpdatePositionMatrix(render);
  QOR3DBagRep::DrawShading(render, inside);
}

void Bag::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  const std::lock_guard lock(GetMutex());
  UpdatePositionMatrix(render);
  QOR3DBagRep::DrawPath(render, inside, path);
}

void Bag::Stream(QORStreamer& streamer, int writeTag) {
  const std::lock_guard lock(GetMutex());
  QOR3DBagRep::Stream(streamer, writeTag);
  for (const float value : {_x, _y, _scale}) streamer.WriteFloat(value);
  _given.Stream(streamer, 0);
}

void Bag::UnStream(QORStreamer& streamer) {
  QOR3DBagRep::UnStream(streamer);
  for (float* const value : {&_x, &_y, &_scale}) streamer.ReadFloat(*value);
  _given.UnStream(streamer);
}
