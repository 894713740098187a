/*
 * Blends the colours of a triangle's three vertices across it and multiplies them with what the
 * shader below, or else the triangle itself, gives for each pixel. Faces and lines read their
 * vertex colours through the same function.
 */
#pragma once

#include <algorithm>
#include <memory>

#include "SoftShader.h"
#include "primitives/VisBufferRuns.h"

// Colours that the vertices of a face or a line bring along. They tint what the face would look like in
// white.
class SoftVertexColors final : public SoftShader {
 public:
  using Colors = std::shared_ptr<const VisComponentRun>;
  // The shader below may be null.
  SoftVertexColors(Colors colors, std::shared_ptr<const SoftShader> below, SoftAlpha alpha,
                   bool hasOpaqueLines)
      : _colors(std::move(colors)),
        _below(std::move(below)),
        _alpha(alpha),
        _hasOpaqueLines(hasOpaqueLines) {}

  // Vertices without one are white.
  static SoftLanes::Floats Get(const VisComponentRun& colors, size_t vertex) {
    // Components that the run lacks keep their 1, so three of them make an opaque colour. Bytes
    // are scaled: 51 becomes 0.2.
    SoftLanes::Floats color = {1, 1, 1, 1};
    const auto at = static_cast<unsigned>(vertex);
    for (unsigned i = 0; vertex < colors.count && i < std::min(colors.dimension, 4u); ++i)
      color[i] =
          colors.kind == VisDataType_Float ? colors.Get<float>(at, i) : colors.Get<uint8_t>(at, i) / 255.0f;
    return SoftLanes::Saturate(color);
  }

  bool ColorsLines() const override { return true; }
  SoftLanes::Floats GetLineColor(size_t vertex) const override {
    SoftLanes::Floats color = Get(*_colors, vertex);
    if (_hasOpaqueLines) color[3] = 1;
    return color;
  }
  // SoftBands may lay the depths of a solid face before its colours, so alpha must not matter here
  // or below.
  bool IsSolid() const override { return _alpha == SoftAlpha::Ignored && _below && _below->IsSolid(); }
  void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const override {
    // This has to come first, as the loop tints in place what it finds in the colours.
    if (_below)
      _below->Shade(triangle, x, y, count, colors);
    else
      triangle.GetColors(x, y, count, colors);
    const auto& [a, b, c] = triangle.corners;
    const SoftTriangle::Run own(triangle, x, y,
                                {Get(*_colors, a.vertex), Get(*_colors, b.vertex), Get(*_colors, c.vertex)});
    for (int i = 0; i < count; ++i) {
      // What the shader below left empty stays empty, whatever the alpha of the vertices.
      if (SoftColor::GetAlpha(colors[i]) == 0) continue;
      const SoftLanes::Floats tinted =
          SoftLanes::Saturate(own.At(i).value) * SoftLanes::ToChannels(colors[i]);
      colors[i] = UseAlpha(SoftLanes::ToColor(tinted), _alpha);
    }
  }

 private:
  const Colors _colors;
  const std::shared_ptr<const SoftShader> _below;
  const SoftAlpha _alpha;
  const bool _hasOpaqueLines;
};
