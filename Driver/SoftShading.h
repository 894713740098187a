#pragma once

#include <list>
#include <optional>
#include <unordered_map>
#include <vector>

#include "SoftLayer.h"
#include "graph/QORVizElementType.h"

class IVisTexture;
class QORDecalProjector;
class QORVizVertexBuffer;
class SoftGeometry;
class VisMaterialApplication;
struct SoftLook;

// The stage that decides which colours the pixels of faces get. Where these depend on nothing but the angle
// to the light, it is enough to give the geometry a surface; for all else it is the shader: the material,
// under its decals, in the light of its light map.
class SoftShading final : private SoftShader {
 public:
  SoftShading(SoftGeometry& geometry, SoftLighting& lighting) : _geometry(geometry), _lighting(lighting) {}

  // Materials may have changed since the last view.
  void BeginView();
  void SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit);
  // What the material of that look demands.
  std::optional<bool> HidesBackFaces() const { return _material->hidesBackFaces; }

  // How textures are laid on: by the application's mappings, or else the material's; with the set of
  // coordinates whose name has the hash key of their slot; and then moved by the transform and the matrices.
  void SetApplication(const VisMaterialApplication* application) { _application = application; }
  void SetCoordinateSet(unsigned slot, unsigned key);
  void ForgetCoordinateSets() { _setKeys = {}; }
  // Offsets along u and v, rotation in radians, scale.
  void SetUVTransform(const float* transform);
  void PushTextureMatrix(const SoftMatrix& matrix);
  void PopTextureMatrix();

  // These hold from the next look on. The texture, which may be null, and the material outlive the view.
  void SetLightMap(const IVisTexture* texture) { _lightMapTexture = texture; }
  void SwitchLightMap(bool on) { _isLightMapOn = on; }
  // In the frame of the rep that the projector is attached to. Of two decals the first lies above.
  void PushDecal(const QORDecalProjector& projector, const QORGraphicMaterial& material,
                 const QOR4x4Matrix& frame, const float* uvTransform);
  void PopDecal();

  // False when no face needs a shader.
  bool HasLayer() const { return _layer.has_value(); }
  // For the faces over a buffer, or those that have no coordinates. Null when they need none; valid until the
  // next call.
  const SoftShader* GetShader(const QORVizVertexBuffer* buffer) {
    return _layer ? PrepareShader({buffer, {}}) : nullptr;
  }
  // For vertices that lie in no buffer.
  const SoftShader* GetShader(const SoftCoordinates& coordinates) {
    return _layer ? PrepareShader({nullptr, coordinates}) : nullptr;
  }

 private:
  using UVSlot = VisMaterialEnum::UVSlot;
  struct Vertices {
    const QORVizVertexBuffer* buffer;
    SoftCoordinates coordinates;  // without a buffer
  };
  struct Decal : SoftDecal {
    const QORGraphicMaterial* source = nullptr;
    std::optional<SoftMaterial> material;  // its own, since it is laid in its own way
  };

  void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const override;
  void LightSurface(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const;
  SoftMaterial& FindMaterial(const SoftLook& look);
  void SetLights(const SoftLook& look);
  void PrepareDecal(Decal& decal, const SoftLook& look);
  const SoftShader* PrepareShader(const Vertices& vertices);
  bool FindMapping(UVSlot slot, const Vertices& vertices, SoftMapping& mapping) const;
  SoftCoordinates GetCoordinates(const QORVizVertexBuffer& buffer, std::optional<unsigned> key) const;

  SoftGeometry& _geometry;
  SoftLighting& _lighting;
  std::optional<SoftSurface> _surface;  // of a legacy material that is lit pixel by pixel
  SoftSight _sight;

  std::unordered_map<const void*, SoftMaterial> _materials;  // of holders, for one view
  SoftMaterial _none, _legacy;
  SoftMaterial* _material = &_none;
  std::optional<SoftLayer> _layer;  // none when the surface is all
  std::list<Decal> _decals;

  const IVisTexture* _lightMapTexture = nullptr;
  bool _isLightMapOn = false;
  SoftChannel _lightMap;

  const VisMaterialApplication* _application = nullptr;
  std::array<std::optional<unsigned>, VisMaterialEnum::NB_UV_SLOTS> _setKeys;
  SoftMatrix _uvTransform;
  std::vector<SoftMatrix> _textureMatrices{1};
};
