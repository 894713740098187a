/*
 * Draws rectangles of a one-byte texture that lie in a plane of the model, seen through a
 * projection. The constructor sets up the mapping from plane to picture and back, which everything
 * else relies on. Add decides for each letter whether its texels can be copied one to one or have
 * to be sampled, and stores the pixels it may touch. Draw then goes over the stored letters within
 * the rows it is given, without changing the object.
 */
#include "SoftGlyphs.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftColor.h"

namespace {

constexpr int W = 3;

}  // namespace

SoftGlyphs::SoftGlyphs(const SoftProjection& projection, const SoftRaster::Rectangle& clip, Texture texture,
                       const float* origin, uint32_t color)
    : _projection(projection),
      _clip(clip),
      _texture(std::move(texture)),
      _color(color),
      _origin{origin[0], origin[1], origin[2]} {
  const SoftMatrix& matrix = projection.toPicture;
  std::copy_n(matrix.m[0], 4, _toPicture[0]);
  std::copy_n(matrix.m[1], 4, _toPicture[1]);
  matrix.Map(origin, _toPicture[2]);
  // Has to come before the inverse is made, so that the way back fits the snapped matrix.
  SnapToPixels();

  constexpr int columns[] = {0, 1, W};
  // Depth is left out, which leaves a 3x3 matrix of x, y and w. Taking rows and columns in a
  // circle gives the cofactors their signs without further ado. They aren't divided by the
  // determinant, since GetTexel divides by the third coordinate and any common factor drops out
  // there.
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
  // Holds when a unit of the plane is one pixel, upright, without perspective and at the same
  // depth everywhere. The second axis is -1 because rows of the picture count downwards. An origin
  // at (100.3, 49.6) then moves to (100, 50).
  const double differences[] = {m[0][0] - 1, m[0][1], m[0][2], m[0][W],    m[1][0],
                                m[1][1] + 1, m[1][2], m[1][W], m[2][W] - 1};
  for (const double difference : differences)
    if (std::abs(difference) > tolerance) return;
  m[0][0] = 1, m[1][1] = -1;
  m[0][1] = m[1][0] = 0;
  m[2][0] = std::round(m[2][0]);
  m[2][1] = std::round(m[2][1]);
  _isSnapped = true;
}

void SoftGlyphs::MapToTexels(Letter& letter) const {
  // Joins both steps, from pixel to plane and from plane to texel, into one matrix, so that a
  // sample costs a single division. With from.x 10, texelFrom.x 40 and 2 texels a unit the offset
  // is 20, and x 11 in the plane gives texel 42.
  const double x = letter.texelFrom.x - letter.from.x * letter.texels.x;
  const double y = letter.texelFrom.y - letter.from.y * letter.texels.y;
  for (int row = 0; row < 3; ++row) {
    const double* const m = _toPlane[row];
    letter.toTexel[row][0] = m[0] * letter.texels.x + m[2] * x;
    letter.toTexel[row][1] = m[1] * letter.texels.y + m[2] * y;
    letter.toTexel[row][2] = m[2];
  }
}

inline SoftGlyphs::Point SoftGlyphs::GetTexel(const Letter& letter, double x, double y) const {
  const auto& m = letter.toTexel;
  const double scale = 1 / (x * m[0][2] + y * m[1][2] + m[2][2]);
  return {(x * m[0][0] + y * m[1][0] + m[2][0]) * scale, (x * m[0][1] + y * m[1][1] + m[2][1]) * scale};
}

// Between the centres of four texels.
inline float SoftGlyphs::GetLevel(const Point& texel) const {
  const double x = texel.x - 0.5, y = texel.y - 0.5;
  // A cast rounds towards zero, so one is added before and taken off after it to round down. For
  // texel.x 0.2, x is -0.3 and left becomes -1, which counts as empty below; a plain cast would
  // give 0 and a negative weight.
  const int left = static_cast<int>(x + 1) - 1, below = static_cast<int>(y + 1) - 1;  // both are above -1
  const auto right = static_cast<float>(x - left), up = static_cast<float>(y - below);
  if (left < 0 || below < 0 || left + 1 >= _texture.width || below + 1 >= _texture.height) return 0;
  const unsigned char* const lower = _texture.texels + static_cast<ptrdiff_t>(below) * _texture.width + left;
  const unsigned char* const upper = lower + _texture.width;
  const float bottom = static_cast<float>(lower[0]) + static_cast<float>(lower[1] - lower[0]) * right;
  const float top = static_cast<float>(upper[0]) + static_cast<float>(upper[1] - upper[0]) * right;
  return bottom + (top - bottom) * up;
}

// What is no number becomes the lowest.
static int Limit(double value, int from, int to) {
  // The upper limit is applied before the cast, because a double that doesn't fit into an int must
  // not be converted.
  return value > from ? static_cast<int>(std::min<double>(value, to)) : from;
}

// Those that may show it.
SoftRaster::Rectangle SoftGlyphs::GetPixels(const Letter& letter) const {
  constexpr double smallestW = 1e-12;
  // The margin is given in texels and is needed in units of the plane.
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
      // Written as a negation so that a w that is no number counts as behind, too.
      const bool isBehind = !(map(W) > smallestW);
      behind += isBehind;
      for (int i = 0; i < 2 && !isBehind; ++i) {
        low[i] = std::min(low[i], map(i) / map(W));
        high[i] = std::max(high[i], map(i) / map(W));
      }
    }
  if (behind == 4) return {};
  // A rectangle that passes through the plane of the eye has no bounds in the picture, and its
  // corners in front would give too small ones. So all of the clip is looked at.
  if (behind > 0) return _clip;
  return {
      Limit(std::floor(low[0]), _clip.left, _clip.right), Limit(std::floor(low[1]), _clip.top, _clip.bottom),
      Limit(std::ceil(high[0]), _clip.left, _clip.right), Limit(std::ceil(high[1]), _clip.top, _clip.bottom)};
}

// As the middle of the letter needs it.
SoftGlyphs::Grid SoftGlyphs::GetGrid(const Letter& letter, const SoftRaster::Rectangle& pixels) const {
  constexpr int maxSamples = 8;
  constexpr double nearlyOne = 0.01, smallestStep = 1e-4;
  const double x = (pixels.left + pixels.right) / 2.0, y = (pixels.top + pixels.bottom) / 2.0;
  // Measures how many texels one step to the next column and one to the next row cover, and takes
  // about a sample for each. With 2.5 texels across and 1 along there are 3 columns and 1 row, and
  // the step is sqrt(2.5 / 3), about 0.91. The subtracted hundredth keeps 1.005 texels from
  // costing a second sample. The lower bound of the step matters to GetCoverage, which divides by
  // it.
  const Point middle = GetTexel(letter, x, y);
  const auto getDistance = [&](const Point& p) { return std::hypot(p.x - middle.x, p.y - middle.y); };
  const auto getCount = [&](double texels) { return Limit(std::ceil(texels - nearlyOne), 1, maxSamples); };
  const double across = getDistance(GetTexel(letter, x + 1, y)),
               along = getDistance(GetTexel(letter, x, y + 1));
  const int columns = getCount(across), rows = getCount(along);
  return {columns, rows,
          static_cast<float>(std::max(std::sqrt(across * along / (columns * rows)), smallestStep))};
}

inline float SoftGlyphs::GetCoverage(const Letter& letter, const Grid& grid, int column, int row) const {
  constexpr float levelsOfTexel = 16, edge = 127.5f;
  // Makes the ramp from empty to full one step wide. With a step of 0.5 the sharpness is 1/8, so
  // level 123.5 gives 0, 127.5 gives a half and 131.5 gives 1.
  const float sharpness = 1 / (levelsOfTexel * grid.step);
  const int margin = _texture.margin;
  float sum = 0;
  for (int i = 0; i < grid.columns; ++i)
    for (int j = 0; j < grid.rows; ++j) {
      // Samples sit in the middle of their cells: two columns look at 0.25 and 0.75 of the pixel.
      const Point texel = GetTexel(letter, column + (i + 0.5) / grid.columns, row + (j + 0.5) / grid.rows);
      // Keeps neighbours in the texture from showing up. Skipped samples still count in the
      // divisor, so they make the pixel fainter. A texel that is no number is skipped as well.
      if (!(texel.x >= letter.texelFrom.x - margin && texel.x <= letter.texelTo.x + margin &&
            texel.y >= letter.texelFrom.y - margin && texel.y <= letter.texelTo.y + margin))
        continue;
      const float level = GetLevel(texel);
      sum += _texture.hasDistances ? std::clamp((level - edge) * sharpness + 0.5f, 0.0f, 1.0f) : level / 255;
    }
  return sum / static_cast<float>(grid.columns * grid.rows);
}

// False where the letter isn't seen.
bool SoftGlyphs::GetDepth(const Letter& letter, const Point& texel, float& depth) const {
  // Goes back from the texel to the plane and from there to the model, because the projection
  // judges points of the model. The depth is left alone when the point isn't seen.
  const double x = letter.from.x + (texel.x - letter.texelFrom.x) / letter.texels.x;
  const double y = letter.from.y + (texel.y - letter.texelFrom.y) / letter.texels.y;
  const float point[3] = {_origin[0] + static_cast<float>(x), _origin[1] + static_cast<float>(y), _origin[2]};
  SoftRaster::Vertex projected;
  if (!_projection.IsSeen(point, projected)) return false;
  depth = projected.z;
  return true;
}

// Letters that lie on the pixels need no more than that; false for others.
bool SoftGlyphs::PlaceTexels(Letter& letter) const {
  constexpr double tolerance = 1e-3;
  const auto isOdd = [](double value) { return std::abs(value - 1) > tolerance; };
  // Copying needs a snapped plane, plain coverage and one texel for each pixel. A single corner
  // that isn't seen also sends the letter to sampling, which asks again for every pixel.
  if (!_isSnapped || _texture.hasDistances || isOdd(letter.texels.x) || isOdd(letter.texels.y)) return false;
  for (const Point& corner : {letter.texelFrom, Point{letter.texelTo.x, letter.texelFrom.y},
                              Point{letter.texelFrom.x, letter.texelTo.y}, letter.texelTo})
    if (!GetDepth(letter, corner, letter.depth)) return false;
  const auto round = [](double value) { return static_cast<int>(std::lround(value)); };
  // The size is rounded apart from the place, so a letter keeps its width wherever it stands. With
  // the origin at 100, from.x 10.4 and to.x 17.4 it covers columns 110 to 117, the last one
  // excluded.
  const int left = round(letter.from.x + _toPicture[2][0]), bottom = round(_toPicture[2][1] - letter.from.y);
  letter.pixels = {left, bottom - round(letter.to.y - letter.from.y),
                   left + round(letter.to.x - letter.from.x), bottom};
  return true;
}

void SoftGlyphs::CopyTexels(const Letter& letter, SoftRaster& raster, SoftRaster::Rows rows) const {
  const auto round = [](double value) { return static_cast<int>(std::lround(value)); };
  const auto& [left, top, right, bottom] = letter.pixels;
  const int firstColumn = round(letter.texelFrom.x), firstRow = round(letter.texelFrom.y);
  const uint32_t alpha = SoftColor::GetAlpha(_color);
  for (int row = std::max(top, rows.top); row < std::min(bottom, rows.bottom); ++row) {
    // Texture rows start at the bottom and picture rows at the top, so row bottom - 1 reads
    // firstRow.
    const unsigned char* const line =
        _texture.texels + static_cast<ptrdiff_t>(firstRow + bottom - 1 - row) * _texture.width + firstColumn;
    // Adding 127 rounds to the nearest: level 128 under alpha 200 gives 25727 / 255, which is 100.
    // Nothing is mixed where the opacity is 0.
    for (int column = left; column < right; ++column)
      if (const uint32_t opacity = (line[column - left] * alpha + 127) / 255)
        raster.Mix(column, row, letter.depth, SoftColor::WithAlpha(_color, opacity));
  }
}

void SoftGlyphs::Add(const float* corners, const float* uvs) {
  const double width = _texture.width, height = _texture.height;
  Letter letter = {};
  // Of the four corners just the first and the third are read, which lie opposite each other.
  letter.from = {corners[0], corners[1]}, letter.to = {corners[4], corners[5]};
  letter.texelFrom = {uvs[0] * width, uvs[1] * height}, letter.texelTo = {uvs[4] * width, uvs[5] * height};
  letter.texels = {(letter.texelTo.x - letter.texelFrom.x) / (letter.to.x - letter.from.x),
                   (letter.texelTo.y - letter.texelFrom.y) / (letter.to.y - letter.from.y)};
  // A letter without width or height has divided by zero above, which floating point allows. It
  // leaves here before those values are used.
  if (!_isSeen || letter.from.x == letter.to.x || letter.from.y == letter.to.y) return;
  letter.isCopied = PlaceTexels(letter);
  if (!letter.isCopied) {
    MapToTexels(letter);
    letter.pixels = GetPixels(letter);
    letter.grid = GetGrid(letter, letter.pixels);
  }
  const auto& [left, top, right, bottom] = letter.pixels;
  if (left >= right || top >= bottom) return;
  // Letters that overlap count twice, so this measures work and not area.
  _pixelCount += static_cast<size_t>(right - left) * (bottom - top);
  _rows = _letters.empty() ? SoftRaster::Rows{top, bottom}
                           : SoftRaster::Rows{std::min(_rows.top, top), std::max(_rows.bottom, bottom)};
  _letters.push_back(letter);
}

void SoftGlyphs::Draw(SoftRaster& raster, SoftRaster::Rows rows) const {
  const auto alpha = static_cast<float>(SoftColor::GetAlpha(_color));
  for (const Letter& letter : _letters) {
    if (letter.isCopied) {
      CopyTexels(letter, raster, rows);
      continue;
    }
    const auto& [left, top, right, bottom] = letter.pixels;
    for (int row = std::max(top, rows.top); row < std::min(bottom, rows.bottom); ++row)
      for (int column = left; column < right; ++column) {
        // Coverage is taken over the whole pixel and depth at its centre. Depth is asked for last,
        // since most of its cost can be saved where the opacity is 0.
        const auto opacity = static_cast<uint32_t>(
            Limit(GetCoverage(letter, letter.grid, column, row) * alpha + 0.5f, 0, 255));
        float depth;
        if (opacity != 0 && GetDepth(letter, GetTexel(letter, column + 0.5, row + 0.5), depth))
          raster.Mix(column, row, depth, SoftColor::WithAlpha(_color, opacity));
      }
  }
}
