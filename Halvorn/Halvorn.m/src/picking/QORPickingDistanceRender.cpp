/*
 * Decides which of several hits the current path keeps: the nearest, or after PreferFront the one
 * in front. A path without a hit holds a distance so large that the first real hit beats it, so it
 * must be reset whenever a hit is dropped.
 */
#include "picking/QORPickingDistanceRender.h"

#include <cmath>
#include <limits>

#include "picking/QORPickPathList.h"

QORPickingDistanceRender::QORPickingDistanceRender(const QORSupport& support, float x, float y,
                                                   float halfSize, QORPickPathList& hits, Measure measure)
    : QORPickingRender(support, x, y, halfSize, halfSize, hits), _measure(measure) {
  _current_path->SetDistance(GetNoDistance());
}

float QORPickingDistanceRender::GetNoDistance() const {
  return _measure == Measure::Pixels ? MostPixels : std::numeric_limits<float>::max();
}

int QORPickingDistanceRender::SetPickPath(const QORMathPoint& point, const QORMathDirectionf& direction,
                                          float depth, float dimension, int id, float distance) {
  if (!_pickingEnabled) return 0;
  QORPickPath& path = GetCurrentPath();
  const float known = path.GetDistance();
  // Rounding lets hits that look the same tie, so that depth decides: 2.3451 and 2.3459 both
  // become 2.345.
  if (_measure == Measure::Pixels) distance = std::floor(distance * 1000) / 1000;
  // When the front is preferred, distance counts only for the first hit; after that a hit must lie
  // strictly less deep, however near it is.
  const bool isBetter = _prefersFront && known < GetNoDistance()
                            ? depth < path.GetDeep()
                            : known > distance || (known == distance && path.GetDeep() >= depth);
  if (!isBetter) return 0;
  path.SetIntersection(point);
  path.SetNormal(direction);
  path.SetTangent(direction);
  path.SetDeep(depth);
  path.SetDimension(dimension);
  path.SetId(id);
  path.SetPrimitiveItem(_visPrimitiveItem, _visPrimitiveKind);
  path.SetDistance(distance);
  return 1;
}

int QORPickingDistanceRender::SetPickPath(const QORMathPoint& point, float dimension, float distance) {
  return SetPickPath(point, QORMathDirectionf(0, 0, 1), 0, dimension, _current_path->GetId(), distance);
}

void QORPickingDistanceRender::AddPickPath(int kind) {
  if (_pickPathList.GetPathCount() < _pickPathList.GetMaxPickLimit())
    QORPickingRender::AddPickPath(kind);
  else
    ForgetHit(*_current_path);
}

void QORPickingDistanceRender::ForgetHit(QORPickPath& path) const {
  QORPickingRender::ForgetHit(path);
  path.SetDistance(GetNoDistance());
}

void QORPickingDistanceRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) {
  // Only separate endless lines need the flag passed on to PickLine3D.
  if (kind != QORLineSegments || flag != TessInfinite)
    return QORPickingRender::ImmediateDraw3DLine(points, count, kind, flag);
  bool hit = false;
  for (int i = 0; points && i + 1 < count; i += 2) {
    const float* const a = points + 3 * size_t(i);
    hit |= PickLine3D(a, a + 3, 1, nullptr, i / 2 + 1, flag) != 0;
  }
  if (hit) RecordLine();
}
