#pragma once

#include <array>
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
class SoftRims;
class VisMaterialApplication;
struct SoftLook;

// The stage that decides which colours the pixels of faces get. Where these depend on nothing but the angle
// to the light, it is enough to give the geometry a surface; all else is done by shaders, which show the
// material, under its decals, in the light of its light map.
class SoftShading {
 public:
  using Shader = std::shared_ptr<const SoftShader>;

  SoftShading(SoftRaster& raster, SoftGeometry& geometry, SoftLighting& lighting)
      : _raster(raster), _geometry(geometry), _lighting(lighting) {}

  // Materials may have changed since the last view.
  void BeginView();
  void SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit);
  // The same for faces without a material while no shader is needed, whatever waits or is set here.
  static void SetPlainSurface(const SoftLook& look, QORVizElementType type, SoftGeometry& geometry);
  // What the material of that look demands.
  std::optional<bool> HidesBackFaces() const { return _material->hidesBackFaces; }
  // Whether it shows nothing but the attributes.
  bool HasPlainMaterial() const {
    return !_material->legacy.isActive && !_material->legacy.sampler && !_material->physical &&
           _material->alpha == 1;
  }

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

  // While they are set, faces leave only notes for them.
  void SetRims(SoftRims* rims, bool followsView) {
    _rims = rims;
    _rimsFollowView = followsView;
  }

  // Whether faces may need one.
  bool HasShaders() const { return _isByPixel || _rims; }
  // For the faces over a buffer, or those that have no coordinates. Null when they need none. It never
  // changes, and lasts until the view ends.
  Shader GetShader(const QORVizVertexBuffer* buffer) const {
    return HasShaders() ? MakeShader({buffer, {}}) : nullptr;
  }
  // For what is seen where a solid is cut: its material, without what lies on its faces.
  Shader GetInnerShader() const { return _isByPixel ? MakeShader({nullptr, {}, true}) : nullptr; }
  // Whether the material shows more than a surface of one colour.
  bool HasLayer() const { return _material->physical || _material->legacy.sampler; }
  // For vertices that lie in no buffer.
  Shader GetShader(const SoftCoordinates& coordinates) const {
    return HasShaders() ? MakeShader({nullptr, coordinates}) : nullptr;
  }

 private:
  using UVSlot = VisMaterialEnum::UVSlot;
  struct Vertices {
    const QORVizVertexBuffer* buffer;
    SoftCoordinates coordinates;  // without a buffer
    bool areInside = false;
  };
  struct Decal : SoftDecal {
    const QORGraphicMaterial* source = nullptr;
    std::shared_ptr<const SoftMaterial> material;
  };
  class Coat;

  std::shared_ptr<const SoftMaterial> FindMaterial(const SoftLook& look);
  void SetLights(const SoftLook& look);
  void PrepareDecal(Decal& decal, const SoftLook& look);
  Shader MakeShader(const Vertices& vertices) const;
  // The sampler moves the texture last.
  bool FindMapping(UVSlot slot, const Vertices& vertices, const SoftMatrix& sampler,
                   SoftMapping& mapping) const;

  SoftRaster& _raster;
  SoftGeometry& _geometry;
  SoftLighting& _lighting;

  std::unordered_map<const void*, std::shared_ptr<const SoftMaterial>>
      _materials;  // of holders, for one view
  const std::shared_ptr<const SoftMaterial> _none = std::make_shared<SoftMaterial>();
  std::shared_ptr<const SoftMaterial> _material = _none;
  std::list<Decal> _decals;
  std::optional<std::array<float, 4>> _lights;  // the last ones that were set in this view

  SoftRims* _rims = nullptr;
  bool _rimsFollowView = false;

  // What shaders are made of; none when the surface is all.
  bool _isByPixel = false;
  std::optional<SoftSurface> _surface;  // of a legacy material that is lit pixel by pixel
  bool _showsDecals = false;
  SoftLanes::Floats _color = {};
  SoftAlpha _alpha = SoftAlpha::Ignored;

  const IVisTexture* _lightMapTexture = nullptr;
  bool _isLightMapOn = false;
  std::shared_ptr<const SoftChannel> _lightMap;  // null for none

  const VisMaterialApplication* _application = nullptr;
  std::array<std::optional<unsigned>, VisMaterialEnum::NB_UV_SLOTS> _setKeys;
  SoftMatrix _uvTransform;
  std::vector<SoftMatrix> _textureMatrices{1};
};
