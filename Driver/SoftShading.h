#pragma once

#include <optional>
#include <vector>

#include "SoftTextureShader.h"
#include "graph/QORVizElementType.h"

class QORVizVertexBuffer;
class SoftGeometry;
class VisMaterialApplication;
struct SoftLook;

// The stage that decides which colours the pixels of faces get. Where these depend on nothing but the angle
// to the light, it is enough to give the geometry a surface; for all else it makes a shader.
class SoftShading {
 public:
  explicit SoftShading(SoftGeometry& geometry) : _geometry(geometry) {}

  void SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit);

  // How textures are laid on: by the application's mapping, which may be null, or else the material's; with
  // the set of coordinates whose name has this hash key; and then moved by the transform and the matrices.
  void SetApplication(const VisMaterialApplication* application);
  void SetCoordinateSet(std::optional<unsigned> key) { _setKey = key; }
  // Offsets along u and v, rotation in radians, scale.
  void SetUVTransform(const float* transform);
  void PushTextureMatrix(const SoftMatrix& matrix);
  void PopTextureMatrix();

  // For the faces over a buffer, or those that have no coordinates. Null when they need none; valid until the
  // next call.
  const SoftShader* GetShader(const QORVizVertexBuffer* buffer) {
    if (!_textured) return nullptr;
    return buffer ? PrepareShader(*buffer) : GetShader(SoftCoordinates());
  }
  // For vertices that lie in no buffer.
  const SoftShader* GetShader(const SoftCoordinates& coordinates) {
    return _textured ? PrepareShader(coordinates, coordinates.count) : nullptr;
  }

 private:
  const SoftShader* PrepareShader(const QORVizVertexBuffer& buffer);
  const SoftShader* PrepareShader(const SoftCoordinates& coordinates, size_t vertexCount);
  SoftMapping& NeedMapping();
  void FindMapping(SoftMapping& mapping) const;
  SoftCoordinates GetCoordinates(const QORVizVertexBuffer& buffer) const;

  SoftGeometry& _geometry;
  const QORGraphicMaterial* _material = nullptr;
  std::optional<SoftTextureShader> _textured;

  const VisMaterialApplication* _application = nullptr;
  std::optional<unsigned> _setKey;
  SoftMatrix _uvTransform;
  std::vector<SoftMatrix> _textureMatrices{1};
  bool _mappingChanged = true;
};
