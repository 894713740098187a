#include "twod/QOR2DScissorBagRep.h"

#include <cmath>

#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR2DScissorBagRep, QOR2DBagRep);

namespace {

constexpr double MostFloats = 1 << 28;

// How many floats the array has; 0 when its counts make no sense.
size_t GetLength(const float* polygon, double available) {
  const double polygons = std::abs(polygon[0]);
  double length = 1 + polygons;
  if (!(length <= available)) return 0;
  for (int i = 1; i <= polygons; ++i) {
    if (!(polygon[i] >= 0)) return 0;
    length += 2 * std::floor(polygon[i]);
  }
  return length <= available ? static_cast<size_t>(length) : 0;
}

}  // namespace

QOR2DScissorBagRep::~QOR2DScissorBagRep() = default;

QOR2DScissorBagRep* QOR2DScissorBagRep::CreateRep() {
  return new QOR2DScissorBagRep;
}

int QOR2DScissorBagRep::IsAScissorRep() const {
  return 1;
}

float* QOR2DScissorBagRep::GetScissorPolygon() const {
  return _polygon.empty() ? nullptr : const_cast<float*>(_polygon.data());
}

void QOR2DScissorBagRep::SetScissorPolygon(const float* polygon) {
  _polygon =
      polygon ? std::vector<float>(polygon, polygon + GetLength(polygon, MostFloats)) : std::vector<float>();
}

// A highlight stays within the polygons. Their outlines are no part of it.
void QOR2DScissorBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (_polygon.empty()) return QOR2DBagRep::DrawPath(render, inside, path);
  std::vector<float> polygon = _polygon;
  polygon[0] = -std::abs(polygon[0]);
  render.DrawScissor(polygon.data(), GetRepGAS());
  QOR2DBagRep::DrawPath(render, inside, path);
  render.EndDrawScissor();
}

void QOR2DScissorBagRep::Stream(QORStreamer& streamer, int) {
  QOR2DBagRep::Stream(streamer, 0);
  const int length = static_cast<int>(_polygon.size());
  streamer.WriteInt(length);
  streamer.WriteFloat(_polygon.data(), length);
}

void QOR2DScissorBagRep::UnStream(QORStreamer& streamer) {
  QOR2DBagRep::UnStream(streamer);
  _polygon.clear();
  int length;
  streamer.ReadInt(length);
  if (length <= 0 || !streamer.CheckCount(length, sizeof(float))) return;
  _polygon.resize(static_cast<size_t>(length));
  streamer.ReadFloat(_polygon.data(), length);
  _polygon.resize(GetLength(_polygon.data(), length));
}
