#pragma once

#include "drawinfo/vIDrawInfoStream.h"

// The layout of a primitive's vertices in one word: a bit for each role, and the forms of those that have
// several.
struct QOR_EXPORT AttributesInfo {
  using Role = vIDrawInfoStream::AttributeRole;
  enum Format : uint16_t {
    Positions2D = 1 << 0,
    Normals2D = 1 << 1,
    Tangents2D = 1 << 2,
    BiNormals2D = 1 << 3,
    ColorsWithAlpha = 1 << 4,
    ColorsAsFloats = 1 << 5  // otherwise four bytes
  };

  AttributesInfo() = default;
  explicit AttributesInfo(const vIDrawInfoStream::VBDesc& layout);
  operator uint32_t() const { return uint32_t{format} << 16 | roles; }

  bool Has(Role role) const { return roles >> role & 1; }
  void Add(Role role) { roles |= static_cast<uint16_t>(1 << role); }
  void Set(Format bit, bool on) { format = static_cast<uint16_t>(on ? format | bit : format & ~bit); }
  uint8_t GetTextureDimension() const { return static_cast<uint8_t>(format >> DimensionShift); }
  void SetTextureDimension(unsigned dimension) {
    format =
        static_cast<uint16_t>((format & ~(0xFF << DimensionShift)) | (dimension & 0xFF) << DimensionShift);
  }
  // With `positionsApart` all other attributes lie in a second buffer.
  vIDrawInfoStream::VBDesc GetVBDesc(bool positionsApart = false) const;

  static constexpr unsigned DimensionShift = 7;
  uint16_t roles = 1 << vIDrawInfoStream::ePosition;
  uint16_t format = ColorsWithAlpha | 3 << DimensionShift;
};
