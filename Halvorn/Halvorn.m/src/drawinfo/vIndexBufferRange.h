#pragma once

#include <cstdint>

// How the indices of a range connect their vertices.
enum vPrimitiveTopology : uint16_t {
  vTopology_Points = 0,
  vTopology_Lines = 1,
  vTopology_LineStrip = 2,
  vTopology_Triangles = 3,
  vTopology_TriangleStrip = 4,
  // The largest value of the index type begins a new strip.
  vTopology_TriangleStrips = 5,
  vTopology_LineStrips = 6,
  vTopology_Nothing = 7
};

// A run of indices of one vertex assembly; of its vertices, where it has no index stream.
struct vIndexBufferRange {
  uint32_t first = 0;
  uint32_t count = 0;
  uint32_t assembly = 0;  // among those of the draw information
  vPrimitiveTopology primitive = vTopology_Points;
  uint16_t unused = 0;

  friend bool operator==(const vIndexBufferRange&, const vIndexBufferRange&) = default;
};
static_assert(sizeof(vIndexBufferRange) == 16);

// What the geometry of a draw, or of a list of ranges, is to its rep.
struct vDrawableSemantic {
  enum Type : uint32_t {
    kNone = 0,
    kTriangle = 1,
    kLine = 2,
    kPoint = 3,
    kFace = 4,
    kEdge = 5,
    kBoundaryEdge = 6,
    kInternalSharpEdge = 7,
    kInternalSmoothEdge = 8,
    kWireEdge = 9,
    kBoundaryPoint = 10,
    kInternalSharpPoint = 11,
    kInternalSmoothPoint = 12,
    kSurfacicPoint = 13,
    kFreePoint = 14,
    kIsopar = 15,
    kApplicationDefined = 16,
    kAll = 0xFFFFFFFF,
    kMaxAllowed = 0
  };

  // The name without its "k"; "Error" for other numbers.
  static constexpr const char* ConvertToChar(uint32_t type) {
    constexpr const char* names[] = {"None",
                                     "Triangle",
                                     "Line",
                                     "Point",
                                     "Face",
                                     "Edge",
                                     "BoundaryEdge",
                                     "InternalSharpEdge",
                                     "InternalSmoothEdge",
                                     "WireEdge",
                                     "BoundaryPoint",
                                     "InternalSharpPoint",
                                     "InternalSmoothPoint",
                                     "SurfacicPoint",
                                     "FreePoint",
                                     "Isopar",
                                     "ApplicationDefined"};
    if (type == kAll) return "All";
    return type <= kApplicationDefined ? names[type] : "Error";
  }

  static constexpr bool IsTriangles(uint32_t type) { return type == kTriangle || type == kFace; }
  static constexpr bool IsLines(uint32_t type) {
    return type == kLine || (type >= kEdge && type <= kWireEdge) || type == kIsopar;
  }
};
