/*
 * Turns a picture into linear light over all directions and blurs it for matt or glossy surfaces.
 * An image becomes float texels first; a cube map becomes six such pictures, which are then looked
 * up by direction to fill one map. The convolutions shrink their source, gather light for each
 * texel of a small result, and bring that to the asked height with Resample. GetDirection and
 * Toward must stay inverse to each other, since a map is written by the one and read by the other.
 */
#include "textures/QOREnvironmentMap.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "System/QORHolder.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORWideTexels.h"
#include "threading/QORParallelFor.h"

namespace {

using Color = QOREnvironmentMap::Color;
using Vector = QORMathVectorf;
constexpr float Pi = std::numbers::pi_v<float>;

void Add(Color& sum, const Color& color, float weight) {
  for (size_t i = 0; i < sum.size(); ++i) sum[i] += color[i] * weight;
}

Color Divide(Color sum, float weight) {
  for (float& channel : sum) channel /= weight;
  return sum;
}

// Takes the middle of the texel, so no direction lies on a pole or on the seam. In a map of 4 by
// 2, texel (0, 0) has longitude (0.5 - 0.125) * 360 = 135 degrees and latitude (0.25 - 0.5) * 180
// = -45 degrees.
Vector GetDirection(int x, int y, int width, int height) {
  const float longitude = (0.5f - (x + 0.5f) / width) * 2 * Pi, latitude = ((y + 0.5f) / height - 0.5f) * Pi;
  return {std::cos(latitude) * std::cos(longitude), std::cos(latitude) * std::sin(longitude),
          std::sin(latitude)};
}

// In proportion to the solid angle of the texels of a row.
float GetRowWeight(int y, int height) {
  // Of 4 rows the outer ones weigh 0.38 and the inner ones 0.92. The middle of a row is off the
  // pole, so the weight stays above zero and sums of it can be divided by.
  return std::sin((y + 0.5f) / height * Pi);
}

// The axes of a face are perpendicular and of length 1, which the projection onto the face relies
// on. A face with levels gives its first one; a missing face stays null and makes the map empty
// later.
std::array<QOREnvironmentMap::Face, 6> GetFaces(const QORVizCubicEnvMap& cube) {
  const auto face = [&cube](QORViz_CubeMap side) -> const QORPixelImage* {
    const QORVizFacePixelImage* const image = cube.GetFace(side);
    const auto* const levels = dynamic_cast<const QORVizFaceWithMipMap*>(image);
    return levels ? static_cast<const QORPixelImage*>(levels->GetMipMap(1)) : image;
  };
  return {{{face(QORVizPositiveX), {1, 0, 0}, {0, 0, -1}, {0, 1, 0}},
           {face(QORVizNegativeX), {-1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
           {face(QORVizPositiveY), {0, 1, 0}, {1, 0, 0}, {0, 0, -1}},
           {face(QORVizNegativeY), {0, -1, 0}, {1, 0, 0}, {0, 0, 1}},
           {face(QORVizPositiveZ), {0, 0, 1}, {1, 0, 0}, {0, 1, 0}},
           {face(QORVizNegativeZ), {0, 0, -1}, {-1, 0, 0}, {0, 1, 0}}}};
}

// Gives no texels, rather than an error, when the image has no buffer or can't be converted.
std::vector<Color> ReadTexels(const QORPixelImage& image, size_t count) {
  const QORMMPIBuffer* const buffer = image.GetPixelsBufferToRead();
  if (!buffer || count == 0) return {};
  if (const QORWideTexels* const wide = QORWideTexels::Find(image.GetFormat())) {
    // A buffer too short for the size of the picture must not be read past its end.
    if (buffer->GetSize() < count * wide->GetSize()) return {};
    std::vector<Color> texels(count);
    for (size_t i = 0; i < count; ++i)
      texels[i] = wide->Read(buffer->GetBufferForRead() + i * wide->GetSize());
    return texels;
  }
  // Other formats are converted and then read by this same function, so a copy may be converted
  // once more on its way to RGBA. The base's Duplicate is named outright to bypass overrides.
  if (image.GetFormat() != RGBA) {
    const QORHolder<QORPixelImage> copy(
        image.QORPixelImage::Duplicate(image.GetFormat() == RGB_S3TC_DXT1 ? RGB : RGBA));
    return copy ? ReadTexels(*copy, count) : std::vector<Color>();
  }
  // Built once, at the first use. The sRGB curve is linear up to 0.04045, which is 10.3 of 255,
  // hence the limit of 10; a byte of 188 gives about 0.50. Alpha is no light and is only divided
  // by 255.
  static const auto linear = [] {
    std::array<float, 256> table;
    for (int i = 0; i < 256; ++i)
      table[i] = i <= 10 ? i / (255 * 12.92f) : std::pow((i / 255.f + 0.055f) / 1.055f, 2.4f);
    return table;
  }();
  std::vector<Color> texels(count);
  const unsigned char* bytes = buffer->GetBufferForRead();
  for (size_t i = 0; i < count; ++i, bytes += 4)
    texels[i] = {linear[bytes[0]], linear[bytes[1]], linear[bytes[2]], bytes[3] / 255.f};
  return texels;
}

// A direction of the GGX lobe about +z, and how blurred the map must be to fill the gaps between them.
struct LobeSample {
  Vector direction;
  // Index into the levels that ConvolveGGX makes, 0 being the finest.
  size_t level;
};

// Spreads the half vectors evenly over the GGX distribution, turning each by the golden ratio, and
// reflects the view along +z about them. No chance is involved, so the same arguments give the
// same samples.
std::vector<LobeSample> SampleLobe(float width, int count, int mapHeight, size_t levelCount) {
  // The mean solid angle of a texel: the sphere's 4 Pi over 2 * mapHeight * mapHeight texels.
  const float square = width * width, texelAngle = 2 * Pi / (static_cast<float>(mapHeight) * mapHeight);
  std::vector<LobeSample> samples;
  for (int i = 0; i < count; ++i) {
    const float share = (i + 0.5f) / count,
                turn = static_cast<float>(std::fmod(i * std::numbers::phi, 1.0)) * 2 * Pi;
    // The squared cosine of the half vector; the doubled angle then gives that of the reflected
    // direction. With width 1 and share 0.25 they are 0.75 and 0.5. From share 0.5 on, such a lobe
    // points below the surface and is skipped.
    const float halfSquare = (1 - share) / (1 + (square - 1) * share), cosine = 2 * halfSquare - 1;
    if (cosine <= 0) continue;
    const float sine = std::sqrt(std::max(1 - cosine * cosine, 0.f)), spread = halfSquare * (square - 1) + 1;
    // The solid angle one sample stands for, the inverse of count times its density. With width 1,
    // 1024 samples and a map 32 high it is twice a texel's, so the level is log2(2) / 2 + 1 = 1.5,
    // cut to 1. Halving the logarithm fits levels whose texels grow fourfold, and the clamp keeps
    // the index inside the list.
    const float angle = 4 * Pi * spread * spread / (square * count);
    const float level = std::clamp(std::log2(angle / texelAngle) / 2 + 1, 0.f, levelCount - 1.f);
    samples.push_back({{sine * std::cos(turn), sine * std::sin(turn), cosine}, static_cast<size_t>(level)});
  }
  return samples;
}

}  // namespace

// Cube maps are tested first and handed to the constructor for faces. A null image fails both
// casts and leaves the map empty.
QOREnvironmentMap::QOREnvironmentMap(const QORPixelImage* image, float maximum) {
  if (const auto* const cube = dynamic_cast<const QORVizCubicEnvMap*>(image)) {
    *this = QOREnvironmentMap(GetFaces(*cube), maximum);
    return;
  }
  if (const auto* const levels = dynamic_cast<const QORVizTextureWithMipMap*>(image))
    image = levels->GetMipMap(1);
  if (!image) return;
  image->GetSize(_width, _height);
  _texels = ReadTexels(*image, static_cast<size_t>(_width) * _height);
  for (Color& texel : _texels) {
    // The comparison is false for NaN as well, so that becomes 0 along with negative values, and
    // infinity is cut to the maximum. One such texel would otherwise spoil every mean it enters.
    for (float& channel : texel) channel = channel > 0 ? std::min(channel, maximum) : 0;
  }
}

// A face spans 90 degrees and the map's height 180, so the map gets twice the height of the first
// face: 256 gives 512, within the limits below.
QOREnvironmentMap::QOREnvironmentMap(const std::array<Face, 6>& faces, float maximum) {
  constexpr int LeastHeight = 128, MostHeight = 2048;
  std::vector<QOREnvironmentMap> pictures;
  for (const Face& face : faces) {
    if (pictures.emplace_back(face.image, maximum).IsEmpty()) return;
  }
  *this = QOREnvironmentMap(
      std::clamp(2 * pictures[0]._height, LeastHeight, MostHeight), [&](const Vector& direction) {
        // The face whose axis is nearest to the direction is the one it passes through. Its
        // projection is the greatest of six, so it is positive and can be divided by.
        const auto face =
            std::ranges::max_element(faces, {}, [&](const Face& any) { return any.forward * direction; });
        // Reaches the face's plane at distance 1, where the face runs from -1 to 1, and halves
        // that to fit 0 to 1. Direction (1, 0.5, 0) meets the +x face at u = 0.5, v = 0.75.
        const float scale = 0.5f / (face->forward * direction);
        return pictures[face - faces.begin()].At(0.5f + face->right * direction * scale,
                                                 0.5f + face->up * direction * scale);
      });
}

QOREnvironmentMap::QOREnvironmentMap(int height, const std::function<Color(const Vector&)>& light)
    : _width(2 * height), _height(height), _texels(static_cast<size_t>(_width) * _height) {
  QORParallelFor(_height, [&](int y) {
    for (int x = 0; x < _width; ++x)
      _texels[static_cast<size_t>(y) * _width + x] = light(GetDirection(x, y, _width, _height));
  });
}

// Undoes GetDirection. The arc tangents need only ratios, so the length doesn't matter; +y gives u
// = 0.25.
Color QOREnvironmentMap::Toward(const Vector& direction) const {
  const float across = std::sqrt(direction.x * direction.x + direction.y * direction.y);
  return At(0.5f - std::atan2(direction.y, direction.x) / (2 * Pi),
            0.5f + std::atan2(direction.z, across) / Pi, true);
}

// Mixes the four nearest texels. With a width of 4, u = 0.5 gives x = 2.5: half of texel 1 and
// half of texel 2.
Color QOREnvironmentMap::At(float u, float v, bool wraps) const {
  // In texels from the middle of one that lies before the first; what is no number gives 0.
  const auto place = [](float share, int size) {
    return (share > 0 ? std::min(share, 1.f) : 0) * size + 0.5f;
  };
  const float x = place(u, _width), y = place(v, _height);
  const int column = static_cast<int>(x), row = static_cast<int>(y);
  // At the sides the neighbour is the texel across the seam, or the edge texel again. Rows don't
  // wrap; they are held at the poles.
  const int left = column > 0 ? column - 1 : wraps ? _width - 1 : 0;
  const int right = column < _width ? column : wraps ? 0 : _width - 1;
  const Color* const below = &_texels[static_cast<size_t>(std::max(row - 1, 0)) * _width];
  const Color* const above = &_texels[static_cast<size_t>(std::min(row, _height - 1)) * _width];
  const float s = x - column, t = y - row;
  Color color{};
  Add(color, below[left], (1 - s) * (1 - t));
  Add(color, below[right], s * (1 - t));
  Add(color, above[left], (1 - s) * t);
  Add(color, above[right], s * t);
  return color;
}

// Never enlarges, so each block holds at least one texel. The integer bounds leave neither gap nor
// overlap: 10 rows become 4 from rows 0-1, 2-4, 5-6 and 7-9.
QOREnvironmentMap QOREnvironmentMap::Shrink(int height) const {
  QOREnvironmentMap small;
  small._width = std::min(_width, 2 * height);
  small._height = std::min(_height, height);
  small._texels.resize(static_cast<size_t>(small._width) * small._height);
  QORParallelFor(small._height, [&](int y) {
    for (int x = 0; x < small._width; ++x) {
      Color sum{};
      float total = 0;
      for (int row = y * _height / small._height; row < (y + 1) * _height / small._height; ++row) {
        const float weight = GetRowWeight(row, _height);
        for (int column = x * _width / small._width; column < (x + 1) * _width / small._width; ++column) {
          Add(sum, _texels[static_cast<size_t>(row) * _width + column], weight);
          total += weight;
        }
      }
      small._texels[static_cast<size_t>(y) * small._width + x] = Divide(sum, total);
    }
  });
  return small;
}

// Only interpolates between neighbours, so a much smaller result would miss texels; Shrink has to
// come first for that.
QOREnvironmentMap QOREnvironmentMap::Resample(int height) const {
  if (height == _height && _width == 2 * height) return *this;
  return {height, [this](const Vector& direction) { return Toward(direction); }};
}

QOREnvironmentMap QOREnvironmentMap::ConvolveLambert(int height) const {
  constexpr int Fine = 32;  // the cosine blurs all that is finer
  // Resample makes sure of exactly 64 by 32 texels, even when the source is smaller or of another
  // shape. The list of areas is filled in the same order, so one index serves both.
  const QOREnvironmentMap source = Shrink(Fine).Resample(Fine);
  std::vector<Vector> areas;
  for (int y = 0; y < Fine; ++y) {
    for (int x = 0; x < 2 * Fine; ++x)
      areas.push_back(GetDirection(x, y, 2 * Fine, Fine) * GetRowWeight(y, Fine));
  }
  // Weighs light by cosine and solid angle, with nothing from behind the surface. Dividing by the
  // sum of weights leaves even light unchanged.
  const auto gather = [&](const Vector& normal) {
    Color sum{};
    float total = 0;
    for (size_t i = 0; i < areas.size(); ++i) {
      const float weight = std::max(areas[i] * normal, 0.f);
      Add(sum, source._texels[i], weight);
      total += weight;
    }
    return Divide(sum, total);
  };
  return QOREnvironmentMap(std::min(height, 2 * Fine), gather).Resample(height);
}

QOREnvironmentMap QOREnvironmentMap::ConvolveGGX(float roughness, int height, int sampleCount) const {
  // The lower limit keeps the divisions by the width finite for a roughness of 0.
  const float width = std::clamp(roughness * roughness, 1e-3f, 1.f);
  // Some texels across the lobe are enough.
  const int fine = std::min(height, std::max(static_cast<int>(6 / width), 16));
  // A roughness of 0.5 has width 0.25 and needs 6 / 0.25 = 24 rows, so the levels are 48, 24 and
  // 12 high if the source and the asked height allow it.
  std::vector<QOREnvironmentMap> levels{Shrink(2 * fine)};
  while (levels.back()._height >= 16) levels.push_back(levels.back().Shrink(levels.back()._height / 2));
  // One set serves every texel. At least 2 are taken, because a single one at width 1 would have
  // cosine 0 and be dropped, leaving a total of zero to divide by.
  const std::vector<LobeSample> samples =
      SampleLobe(width, std::max(sampleCount, 2), levels[0]._height, levels.size());
  const auto gather = [&](const Vector& normal) {
    // Two axes perpendicular to the normal carry the samples from +z to it.
    Vector east(-normal.y, normal.x, 0);
    east = east * (1 / east.Norm());  // no texel lies on a pole
    const Vector north = normal ^ east;
    Color sum{};
    float total = 0;
    for (const auto& [along, level] : samples) {
      Add(sum, levels[level].Toward(east * along.x + north * along.y + normal * along.z), along.z);
      total += along.z;
    }
    return Divide(sum, total);
  };
  return QOREnvironmentMap(fine, gather).Resample(height);
}
