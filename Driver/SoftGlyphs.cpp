#include "SoftGlyphs.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int W = 3;

}  // namespace

SoftGlyphs::SoftGlyphs(SoftRaster& raster, const SoftGeometry& geometry, const Texture& texture,
                       const float* origin)
    : _raster(raster), _geometry(geometry), _texture(texture), _origin{origin[0], origin[1], origin[2]} {
  const SoftMatrix& matrix = geometry.GetModelToPicture();
  std::copy_n(matrix.m[0], 4, _toPicture[0]);
  std::copy_n(matrix.m[1], 4, _toPicture[1]);
  matrix.Map(origin, _toPicture[2]);
  SnapToPixels();

  constexpr int columns[] = {0, 1, W};
  const auto get = [&](int row, int column) { return _toPicture[row % 3][columns[column % 3]]; };
  double determinant = 0;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      _toPlane[column][row] = get(row + 1, column + 1) * get(row + 2, column + 2) -
                              get(row + 1, column + 2) * get(row + 2, column + 1);
      if (row == 0) determinant += get(0, column) * _toPlane[column][0];
    }
  _isSeen = determinant != 0;  // else from the side
}

void SoftGlyphs::SnapToPixels() {
  constexpr double tolerance = 1e-4;
  auto& m = _toPicture;
  const double differences[] = {m[0][0] - 1, m[0][1], m[0][W], m[1][0], m[1][1] + 1, m[1][W], m[2][W] - 1};
  for (const double difference : differences)
    if (std::abs(difference) > tolerance) return;
  m[0][0] = 1, m[1][1] = -1;
  m[0][1] = m[1][0] = 0;
  m[2][0] = std::round(m[2][0]);
  m[2][1] = std::round(m[2][1]);
}

SoftGlyphs::Point SoftGlyphs::ToPlane(double x, double y) const {
  const auto get = [&](int column) {
    return x * _toPlane[0][column] + y * _toPlane[1][column] + _toPlane[2][column];
  };
  return {get(0) / get(2), get(1) / get(2)};
}

float SoftGlyphs::GetTexel(int x, int y) const {
  const bool isInside = x >= 0 && y >= 0 && x < _texture.width && y < _texture.height;
  return isInside ? _texture.texels[static_cast<size_t>(y) * static_cast<size_t>(_texture.width) +
                                    static_cast<size_t>(x)]
                  : 0;
}

// Between the centres of four texels.
float SoftGlyphs::GetLevel(double x, double y) const {
  const double left = std::floor(x - 0.5), below = std::floor(y - 0.5);
  const auto right = static_cast<float>(x - 0.5 - left), up = static_cast<float>(y - 0.5 - below);
  const int column = static_cast<int>(left), row = static_cast<int>(below);
  const float lower = GetTexel(column, row) * (1 - right) + GetTexel(column + 1, row) * right;
  const float upper = GetTexel(column, row + 1) * (1 - right) + GetTexel(column + 1, row + 1) * right;
  return lower * (1 - up) + upper * up;
}

// Those that may show it.
SoftRaster::Rectangle SoftGlyphs::GetPixels(const Letter& letter) const {
  constexpr double smallestW = 1e-12;
  const SoftRaster::Rectangle& clip = _raster.GetClip();
  const double marginX = _texture.margin / std::abs(letter.texels.x),
               marginY = _texture.margin / std::abs(letter.texels.y);
  const auto [left, right] = std::minmax(letter.from.x, letter.to.x);
  const auto [bottom, top] = std::minmax(letter.from.y, letter.to.y);
  double low[2] = {INFINITY, INFINITY}, high[2] = {-INFINITY, -INFINITY};
  int behind = 0;
  for (const double x : {left - marginX, right + marginX})
    for (const double y : {bottom - marginY, top + marginY}) {
      const auto map = [&](int column) {
        return x * _toPicture[0][column] + y * _toPicture[1][column] + _toPicture[2][column];
      };
      const bool isBehind = !(map(W) > smallestW);
      behind += isBehind;
      for (int i = 0; i < 2 && !isBehind; ++i) {
        low[i] = std::min(low[i], map(i) / map(W));
        high[i] = std::max(high[i], map(i) / map(W));
      }
    }
  if (behind == 4) return {};
  if (behind > 0) return clip;
  const auto limit = [](double value, int from, int to) {
    return static_cast<int>(std::clamp(value, static_cast<double>(from), static_cast<double>(to)));
  };
  return {limit(std::floor(low[0]), clip.left, clip.right), limit(std::floor(low[1]), clip.top, clip.bottom),
          limit(std::ceil(high[0]), clip.left, clip.right), limit(std::ceil(high[1]), clip.top, clip.bottom)};
}

// As the middle of the letter needs it.
SoftGlyphs::Grid SoftGlyphs::GetGrid(const Letter& letter, const SoftRaster::Rectangle& pixels) const {
  constexpr double maxSamples = 8, nearlyOne = 0.01, smallestStep = 1e-4;
  const double x = (pixels.left + pixels.right) / 2.0, y = (pixels.top + pixels.bottom) / 2.0;
  const Point middle = ToPlane(x, y);
  const auto getTexels = [&](const Point& neighbour) {
    return std::hypot((neighbour.x - middle.x) * letter.texels.x, (neighbour.y - middle.y) * letter.texels.y);
  };
  const auto getCount = [&](double texels) {
    return static_cast<int>(std::clamp(std::ceil(texels - nearlyOne), 1.0, maxSamples));
  };
  const double across = getTexels(ToPlane(x + 1, y)), along = getTexels(ToPlane(x, y + 1));
  const int columns = getCount(across), rows = getCount(along);
  return {columns, rows,
          static_cast<float>(std::max(std::sqrt(across * along / (columns * rows)), smallestStep))};
}

float SoftGlyphs::GetCoverage(const Letter& letter, const Grid& grid, int column, int row) const {
  constexpr float levelsOfTexel = 16, edge = 127.5f;
  const float sharpness = 1 / (levelsOfTexel * grid.step);
  const auto isWithin = [&](double texel, double a, double b) {
    return texel >= std::min(a, b) - _texture.margin && texel <= std::max(a, b) + _texture.margin;
  };
  float sum = 0;
  for (int i = 0; i < grid.columns; ++i)
    for (int j = 0; j < grid.rows; ++j) {
      const Point at = ToPlane(column + (i + 0.5) / grid.columns, row + (j + 0.5) / grid.rows);
      const double x = letter.texelFrom.x + (at.x - letter.from.x) * letter.texels.x;
      const double y = letter.texelFrom.y + (at.y - letter.from.y) * letter.texels.y;
      if (!isWithin(x, letter.texelFrom.x, letter.texelTo.x) ||
          !isWithin(y, letter.texelFrom.y, letter.texelTo.y))
        continue;
      const float level = GetLevel(x, y);
      sum += _texture.hasDistances ? std::clamp((level - edge) * sharpness + 0.5f, 0.0f, 1.0f) : level / 255;
    }
  return sum / static_cast<float>(grid.columns * grid.rows);
}

void SoftGlyphs::Draw(const float* corners, const float* uvs, uint32_t color) {
  const double width = _texture.width, height = _texture.height;
  Letter letter = {{corners[0], corners[1]},
                   {corners[4], corners[5]},
                   {uvs[0] * width, uvs[1] * height},
                   {uvs[4] * width, uvs[5] * height},
                   {}};
  letter.texels = {(letter.texelTo.x - letter.texelFrom.x) / (letter.to.x - letter.from.x),
                   (letter.texelTo.y - letter.texelFrom.y) / (letter.to.y - letter.from.y)};
  const bool isEmpty = letter.from.x == letter.to.x || letter.from.y == letter.to.y;
  if (!_isSeen || isEmpty) return;
  const SoftRaster::Rectangle pixels = GetPixels(letter);
  const Grid grid = GetGrid(letter, pixels);
  const auto alpha = static_cast<float>(color >> 24);
  for (int row = pixels.top; row < pixels.bottom; ++row)
    for (int column = pixels.left; column < pixels.right; ++column) {
      const auto opacity = static_cast<uint32_t>(GetCoverage(letter, grid, column, row) * alpha + 0.5f);
      if (opacity == 0) continue;
      const Point at = ToPlane(column + 0.5, row + 0.5);
      const float point[3] = {_origin[0] + static_cast<float>(at.x), _origin[1] + static_cast<float>(at.y),
                              _origin[2]};
      SoftRaster::Vertex projected;
      if (_geometry.Project(point, projected))
        _raster.Pixel(column, row, projected.z, (color & 0xFFFFFF) | opacity << 24);
    }
}
