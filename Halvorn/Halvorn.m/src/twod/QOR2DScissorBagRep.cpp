/*
 * Restricts a bag to polygons that lie in one flat float array, and narrows its bounds to match.
 * SetScissorPolygon and UnStream cut the array to the length that its own counts give, and
 * MeasureContent relies on this when it walks the points. An empty array means that there is no
 * restriction.
 */
#include "twod/QOR2DScissorBagRep.h"

#include <algorithm>
#include <cmath>

#include "graph/QORRepChange.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR2DScissorBagRep, QOR2DBagRep);

namespace {

// Stands in for the size of a caller's array, which is not known, and keeps the length within the
// int that Stream writes.
constexpr double MostFloats = 1 << 28;

// How many floats the array has; 0 when its counts make no sense.
size_t GetLength(const float* polygon, double available) {
  const double polygons = std::abs(polygon[0]);
  double length = 1 + polygons;
  // The negated test refuses NaN too. It comes before the loop, so that the counts themselves lie
  // within the array.
  if (!(length <= available)) return 0;
  for (int i = 1; i <= polygons; ++i) {
    if (!(polygon[i] >= 0)) return 0;
    // For {-1, 4, ...} the length starts at 2 and grows by 2 * 4 to 10 floats.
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
  QORTellChange(*this, QORChange::Size);
}

// Nothing is seen beyond the polygons. Their outlines are, unless the bag is empty.
bool QOR2DScissorBagRep::MeasureContent(QORContent content) {
  // The bag goes first, as it fills the box that is narrowed below.
  const bool hasHidden = QOR2DBagRep::MeasureContent(content);
  QOR2DBoundingBox& box = GetBox();
  if (_polygon.empty() || box.IsEmpty()) return hasHidden;
  QOR2DBoundingBox window;
  // The points begin after the first float and the counts: with -2 in front, at index 3.
  const size_t points = 1 + static_cast<size_t>(std::abs(_polygon[0]));
  for (size_t i = points; i + 1 < _polygon.size(); i += 2)
    window += QOR2DBoundingBox(QORMathPoint2Df(_polygon[i], _polygon[i + 1]), 0);
  if (!window.HasVolume()) return hasHidden;
  // Texts may reach into it from anywhere beside.
  const bool isKnown = !box.IsInfinite() && !box.IsContain() && box.GetSizeMM() == 0;
  // Without outlines only the overlap can show: a window from 0 to 10 and children from 4 to 20
  // leave 4 to 10. With outlines the whole window counts.
  if (_polygon[0] < 0 && isKnown) {
    window.xmin = std::max(window.xmin, box.xmin), window.xmax = std::min(window.xmax, box.xmax);
    window.ymin = std::max(window.ymin, box.ymin), window.ymax = std::min(window.ymax, box.ymax);
    if (window.xmin > window.xmax || window.ymin > window.ymax) window = QOR2DBoundingBox();
  }
  box = window;
  return hasHidden;
}

// A highlight stays within the polygons. Their outlines are no part of it.
void QOR2DScissorBagRep::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (_polygon.empty()) return QOR2DBagRep::DrawPath(render, inside, path);
  // Works on a copy, since the sign that turns the outlines off must not stay in the rep.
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
  // Floats beyond the counted points are dropped, and counts that make no sense leave no polygons.
  _polygon.resize(GetLength(_polygon.data(), length));
}
