/*
 * Computes signed distances in two passes: one measures how far each pixel lies from the covered
 * area, the other, on the inverted picture, how far from the uncovered one. Each pass seeds edge
 * pixels from their coverage and then spreads offsets to the nearest edge pixel through row
 * sweeps. The passes share the distance and offset buffers, so one object works on one picture at
 * a time.
 */
#include "texturefonts/QORFreeTypeDistanceTransform.h"

#include <algorithm>
#include <cmath>

void QORFreeTypeDistanceTransform::Apply(const unsigned char* image, size_t width, size_t height,
                                         unsigned char* out) {
  _width = width;
  _height = height;
  std::vector<unsigned char> coverage(image, image + width * height);
  const std::vector<float> outside = Transform(coverage);
  for (unsigned char& pixel : coverage) pixel = static_cast<unsigned char>(255 - pixel);
  const std::vector<float> inside = Transform(coverage);
  for (size_t i = 0; i < coverage.size(); ++i) {
    // With a scale of 32, a pixel 2 outside the edge gets 64 + 128 = 192 and is stored as 63; one
    // 2 inside ends at 191.
    const float level = (outside[i] - inside[i]) * _scale + 127.5f + 0.5f;
    out[i] = static_cast<unsigned char>(255 - static_cast<int>(std::clamp(level, 0.0f, 255.0f)));
  }
}

// Distances from what is covered. Pixels of the edge know theirs from their coverage; the others learn from
// their neighbours where the nearest one of the edge is, in one sweep up and one down.
std::vector<float> QORFreeTypeDistanceTransform::Transform(const std::vector<unsigned char>& coverage) {
  const auto width = static_cast<float>(_width), height = static_cast<float>(_height);
  const float farAway = std::sqrt(width * width + height * height);
  _offsets.assign(coverage.size(), {});
  _distances.resize(coverage.size());
  // Full coverage starts at -0.5, so that a direct neighbour gets 1 - 0.5 = 0.5; negatives are cut
  // to 0 only after the sweeps.
  for (size_t i = 0; i < coverage.size(); ++i)
    _distances[i] = coverage[i] ? 0.5f - static_cast<float>(coverage[i]) / 255 : farAway;

  const auto update = [this](size_t x, size_t y) {
    constexpr int neighbours[][2] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
    for (const auto& [dx, dy] : neighbours) Update(x, y, dx, dy);
  };
  const auto sweepRow = [&](size_t y) {
    for (size_t x = 1; x + 1 < _width; ++x) update(x, y);
    for (size_t x = _width - 1; x-- > 1;) update(x, y);
  };
  // Border pixels are read but not updated, since Update looks at all eight neighbours. The check
  // also keeps the unsigned bounds from wrapping.
  if (_width > 2 && _height > 2) {
    for (size_t y = 1; y + 1 < _height; ++y) sweepRow(y);
    for (size_t y = _height - 1; y-- > 1;) sweepRow(y);
  }
  for (float& distance : _distances) distance = std::max(distance, 0.0f);
  return _distances;
}

void QORFreeTypeDistanceTransform::Update(size_t x, size_t y, int dx, int dy) {
  const auto step = [this](int right, int up) { return up * static_cast<ptrdiff_t>(_width) + right; };
  const auto pixel = static_cast<ptrdiff_t>(y * _width + x), neighbour = pixel + step(dx, dy);
  // If the right neighbour's edge pixel lies at (2, 1) from it, ours lies at (3, 1), about 3.16
  // away.
  const Offset known = _offsets[static_cast<size_t>(neighbour)], offset = {known.x + dx, known.y + dy};
  const float length = std::sqrt(static_cast<float>(offset.x * offset.x + offset.y * offset.y));
  const float distance = length + _distances[static_cast<size_t>(neighbour + step(known.x, known.y))];
  if (_distances[static_cast<size_t>(pixel)] <= distance) return;
  _distances[static_cast<size_t>(pixel)] = distance;
  _offsets[static_cast<size_t>(pixel)] = offset;
}
