#pragma once

#include <memory>
#include <vector>

#include "Engine/VisCore.h"

class QORGraphicPrimitive;
class VisPrimitive;

// Copies the geometry of one primitive into flat buffers, whose indices draw it as separate points, segments
// or triangles. A class for each kind of primitive says where that keeps its arrays; the primitive must
// outlive its helper and stay as it is.
//
// A fill writes as much as the counts announce, or fails and writes nothing.
class SGPrimHelper {
 public:
  // Null for a class without helper.
  static std::unique_ptr<SGPrimHelper> Create(const QORGraphicPrimitive& gp);
  static std::unique_ptr<SGPrimHelper> Create(const VisPrimitive& primitive);
  virtual ~SGPrimHelper() = default;

  unsigned GetVertexCount() const { return _positions.count; }
  unsigned GetIndexCount() const { return CountIndices(VisDrawTypeMask_All); }
  unsigned GetTriangleCount() const { return CountIndices(VisDrawTypeMask_Triangles) / 3; }
  bool ContainsNormals() const { return _normals.count > 0; }
  bool ContainsTexCoords() const { return _texCoords.count > 0; }
  bool ContainsUVCoords() const { return _uvCoords.count > 0; }

  virtual HRESULT FillVertexBuffer(float* out) const {
    return _positions.dimension == 3 ? Fill(out, _positions, 3) : E_FAIL;
  }
  HRESULT FillNormalBuffer(float* out) const {
    return _normals.dimension == 3 ? Fill(out, _normals, 3) : E_FAIL;
  }
  // With 2 or 3 components; one that isn't stored is 0.
  HRESULT FillTexCoordBuffer(float* out, unsigned dimension) const;
  HRESULT FillUVBuffer(float* out) const { return Fill(out, _uvCoords, 2); }
  // The base is added to each index. Fails when one doesn't fit.
  HRESULT FillIndexBuffer16(uint16_t* out, uint16_t base) const;
  HRESULT FillIndexBuffer32(uint32_t* out, uint32_t base) const;

 protected:
  // Floats for each vertex. Without data they exist but can't be read.
  struct Component {
    const void* data = nullptr;
    unsigned count = 0;
    unsigned dimension = 3;
    size_t stride = dimension * sizeof(float);
  };
  // Vertices that are connected in one way. Without indices they follow one another.
  struct Run {
    unsigned drawType;
    unsigned count;
    const void* indices = nullptr;
    unsigned indexSize = sizeof(uint32_t);
    unsigned unitsPerVertex = 1;  // 3 where indices are offsets of floats
  };

  Component _positions, _normals, _texCoords, _uvCoords;
  std::vector<Run> _runs;
  bool _hasUnreadableRun = false;

 private:
  static void Walk(const Run& run, auto&& take);
  unsigned CountIndices(unsigned drawTypes) const;
  HRESULT Fill(float* out, const Component& component, unsigned dimension) const;
  template <class Index>
  HRESULT FillIndices(Index* out, Index base) const;
};
