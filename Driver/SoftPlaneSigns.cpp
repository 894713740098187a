/*
 * Projects the corners of a plane to tell whether its back shows and where its texts go.
 * GetBackColor judges by the turn of three corners and takes the colour of the first vertex;
 * DrawText picks an upper corner and copies letters, texel by texel, from the shared label font
 * into the raster. Where streams are missing or a corner can't be projected, both leave without a
 * result.
 */
#include "SoftPlaneSigns.h"

#include <algorithm>
#include <cmath>

#include "SoftColor.h"
#include "SoftGeometry.h"
#include "SoftLabelFont.h"
#include "SoftStreams.h"
#include "drawinfo/vIVertexAssembly.h"

using Stream = vIDrawInfoStream;

namespace {

// The first vertices are the corners, clockwise as seen from the front.
constexpr size_t UpperRight = 0, UpperLeft = 3, Corners = 4;

}  // namespace

bool SoftPlaneSigns::GetBackColor(const vIVertexAssembly& assembly, const Measure& measure,
                                  float* color) const {
  Stream& vertices = *assembly.GetVertexBuffer();
  const std::vector<float> points = SoftStreams::ReadPoints(vertices, measure);
  SoftRaster::Vertex corners[3];
  for (size_t i = 0; i < 3; ++i) {
    if (points.size() < 3 * Corners || !_geometry.Project(&points[3 * i], corners[i])) return false;
  }
  // With a (10, 0), b (10, 10) and c (0, 10) this gives 0 * 10 - 10 * -10 = 100, the front.
  // Mirrored it is negative, the back; a plane seen edge-on gives 0 and counts as front.
  const auto [a, b, c] = corners;
  // From the front they go around clockwise, and rows count downwards.
  if (int64_t{b.x - a.x} * (c.y - a.y) - int64_t{b.y - a.y} * (c.x - a.x) >= 0) return false;
  const std::vector<float> colors = SoftStreams::ReadColumn(vertices, Stream::eColor, 3, vertices.GetCount());
  if (colors.empty()) return false;
  std::copy_n(colors.data(), 3, color);
  return true;
}

// As they are seen, labels start at the left corner, and the mark of the orientation at the right one.
void SoftPlaneSigns::DrawText(const vIVertexAssembly& assembly, std::span<const uint32_t> indices,
                              const Measure& measure, uint32_t color) {
  Stream& vertices = *assembly.GetVertexBuffer();
  const size_t count = vertices.GetCount();
  const std::vector<float> places = SoftStreams::ReadColumn(vertices, Stream::eArrowTextScreenAndTextureCoord,
                                                            4, count),
                           uvs = SoftStreams::ReadColumn(vertices, Stream::eUV, 2, count),
                           points = SoftStreams::ReadPoints(vertices, measure);
  SoftRaster::Vertex corners[2];
  if (points.size() < 3 * Corners || places.empty() || uvs.empty() ||
      !_geometry.Project(&points[3 * UpperLeft], corners[0]) ||
      !_geometry.Project(&points[3 * UpperRight], corners[1]))
    return;
  // Seen from behind, the upper left corner is on the right. A label with left at 10 and right at
  // 90 compares true with false and takes corner 0; with the two swapped it takes corner 1, again
  // the one at 10.
  const SoftRaster::Vertex& at =
      corners[assembly.HasShaderOption(vShader_Label) == (corners[1].x < corners[0].x)];
  const SoftLabelFont& font = SoftCharacterFont::Get().GetLabelFont();
  const SoftRaster::Blending blending(_raster);
  constexpr size_t LetterIndices = 6;
  for (size_t i = 0; i + LetterIndices <= indices.size(); i += LetterIndices) {
    // LayOut gives each letter four corners, upper left, lower left, upper right, lower right,
    // hence the 3.
    const size_t first = indices[i], last = first + 3;  // upper left and lower right
    if (last >= count) return;
    const auto texel = [&](size_t value) {
      return std::clamp(static_cast<int>(std::lround(uvs[value] * SoftLabelFont::Size)), 0,
                        SoftLabelFont::Size);
    };
    const int x = at.GetColumn() + static_cast<int>(places[4 * first]),
              y = at.GetRow() - static_cast<int>(places[4 * last + 1]);
    // Texture rows count upwards and screen rows downwards: with y at 100, the lowest row of the
    // letter lands on 99, the next on 98.
    for (int row = texel(2 * last + 1); row < texel(2 * first + 1); ++row) {
      const uint8_t* const coverage = font.GetRow(row);
      for (int column = texel(2 * first); column < texel(2 * last); ++column) {
        if (coverage[column] != 0)
          _raster.Pixel(x + column - texel(2 * first), y - 1 - (row - texel(2 * last + 1)), at.z,
                        SoftColor::WithAlpha(color, coverage[column]));
      }
    }
  }
}
