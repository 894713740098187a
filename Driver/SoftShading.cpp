/*
 * Decides how faces get their colours, either from one surface that is handed to the geometry or
 * from a shader that works pixel by pixel. SetLook chooses material, alpha and light for a look
 * and notes whether pixels are needed; MakeShader then packs this state with the vertices into a
 * Coat, whose Shade lays light, material, light map and decals over a span. Coordinate sets,
 * texture matrices and decals have to be in place before MakeShader, which reads them. Coats share
 * the one lighting, so SetLights lets waiting faces finish before it changes anything.
 */
#include "SoftShading.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "SoftGeometry.h"
#include "SoftLineDrawing.h"
#include "SoftLook.h"
#include "SoftRims.h"
#include "materials/QORDecalProjector.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizVertexBuffer.h"

using namespace SoftLanes;

namespace {

// That of the attributes.
uint32_t GetOwnAlpha(const SoftLook& look, QORVizElementType type) {
  constexpr uint32_t DefaultTransparentAlpha = 179;
  const uint32_t alpha = SoftColor::ToByte(look.color[3]);
  // A transparent element whose colour comes from the colour map has no alpha of its own. Highlights are
  // solid.
  const bool isMapped = look.hasColorOfTable && !look.isHighlighted;
  // Only an alpha of 255 gives way to the default of 179, about 70 percent; a lower one from the
  // attributes stands.
  return type == QORVizTransparentElements && alpha == 255 && isMapped ? DefaultTransparentAlpha : alpha;
}

// Of an element whose material may have put it among the transparent ones. A colour of the material replaces
// that of the attributes, and with it how clear they are; only display lists with a material of the engine
// put elements there for both.
uint32_t GetAlpha(const SoftLook& look, QORVizElementType type, const SoftMaterial& material,
                  float solidity) {
  const bool isOwnClear = look.isClear && (look.visMaterial || !material.HasOwnColor());
  // With an own alpha of 128 and a solidity of 0.5 this is 128 / 255 * 0.5, so about 64 as a byte.
  // Where the attributes do not count, the alpha factor takes their place.
  const float own = isOwnClear ? GetOwnAlpha(look, type) / 255.0f : look.alphaFactor;
  return SoftColor::ToByte(own * solidity);
}

// What is left to a surface when a layer decides the rest pixel by pixel.
float GetSolidity(const SoftMaterial& material, bool hasLayer) {
  return hasLayer && material.physical ? material.alpha : material.GetSolidity();
}

// With the ambient light and the headlight worked in, or without any light.
SoftSurface GetSurface(const SoftLook& look, const SoftMaterial& material, uint32_t alpha,
                       bool withLight = true) {
  SoftSurface surface;
  surface.alpha = alpha;
  float ambient = look.ambient, diffuse = look.diffuse, specular = 0;
  if (const SoftLegacyMaterial& legacy = material.legacy; legacy.isActive) {
    std::copy_n(legacy.colors[QORAmbientColor], 3, surface.ambient);
    std::copy_n(legacy.colors[QORDiffuseColor], 3, surface.diffuse);
    std::copy_n(legacy.colors[QORSpecularColor], 3, surface.specular);
    ambient = legacy.coefficients[QORAmbientCoefficient];
    diffuse = legacy.coefficients[QORDiffuseCoefficient];
    specular = legacy.coefficients[QORSpecularCoefficient];
    // The result is an exponent of the cosine: a shininess of 0.5 becomes 64.
    constexpr float SharpestGloss = 128;
    surface.shininess = legacy.coefficients[QORShininess] * SharpestGloss;
  } else {
    std::copy_n(look.color, 3, surface.ambient);
    std::copy_n(look.color, 3, surface.diffuse);
  }
  // Ambient light and headlight share the whole: with an ambient light of 0.2 and coefficients of
  // 1, a colour keeps 0.2 of itself as ambient and 0.8 as diffuse, and shows in full where it
  // faces the eye. Without light both stay whole for the lighting to weigh.
  for (int i = 0; i < 3; ++i) {
    surface.ambient[i] *= (withLight ? look.ambientLight[i] : 1) * ambient;
    surface.diffuse[i] *= (withLight ? 1 - look.ambientLight[i] : 1) * diffuse;
    surface.specular[i] *= specular;
  }
  return surface;
}

SoftAlpha GetAlphaUse(QORVizElementType type) {
  if (type == QORVizAlphaTestedElements) return SoftAlpha::Cuts;
  return type == QORVizTransparentElements ? SoftAlpha::Blends : SoftAlpha::Ignored;
}

SoftMatrix GetUVMatrix(const float* transform) {
  // The array holds the shift, the angle in radians and the scale. Points are rows, so the shift
  // stands in the last row and comes after turning and scaling: {0.5, 0, 0, 2} takes u to 2 * u +
  // 0.5.
  const double cosine = std::cos(transform[2]) * transform[3], sine = std::sin(transform[2]) * transform[3];
  SoftMatrix matrix;
  auto& m = matrix.m;
  m[0][0] = cosine, m[0][1] = sine;
  m[1][0] = -sine, m[1][1] = cosine;
  m[3][0] = transform[0], m[3][1] = transform[1];
  return matrix;
}

QOR3x3Matrix ToUVMatrix(const SoftMatrix& matrix) {
  const auto get = [&](int row, int column) { return static_cast<float>(matrix.m[row][column]); };
  return {QORMathVector2Df(get(0, 0), get(0, 1)), QORMathVector2Df(get(1, 0), get(1, 1)),
          QORMathPoint2Df(get(3, 0), get(3, 1))};
}

}  // namespace

void SoftShading::BeginView() {
  _isByPixel = false;
  _material = _none;
  _materials.clear();
  _decals.clear();
  _lights.reset();
  _lightMapTexture = nullptr;
}

// Materials are found by the address of their source, and for one view only, as BeginView empties
// the map. Of the graphic materials only the dear ones are kept there; others are converted anew
// at each look. A material of the engine takes precedence, and without any the answer is _none.
std::shared_ptr<const SoftMaterial> SoftShading::FindMaterial(const SoftLook& look) {
  const auto find = [this](const auto& source) {
    std::shared_ptr<const SoftMaterial>& material = _materials[&source];
    if (!material) material = std::make_shared<SoftMaterial>(source);
    return material;
  };
  if (look.visMaterial) return find(*look.visMaterial);
  if (!look.material) return _none;
  if (SoftMaterial::IsDear(*look.material)) return find(*look.material);
  return std::make_shared<SoftMaterial>(*look.material);
}

void SoftShading::SetLights(const SoftLook& look) {
  const auto [red, green, blue] = look.ambientLight;
  const std::array lights{static_cast<float>(look.isLit), red, green, blue};
  // Coats refer to _lighting instead of copying it, so faces that wait have to be drawn before it
  // changes. The comparison avoids that wait while looks share the same light.
  if (_lights == lights) return;
  _raster.FinishWaiting();  // under those before
  _lights = lights;
  _lighting.isOn = look.isLit;
  _lighting.SetAmbient(Floats{red, green, blue, 0});
}

void SoftShading::SetLook(const SoftLook& look, QORVizElementType type, bool isTypeLit) {
  if (look.leavesMarks) {
    _isByPixel = false;
    _material = _none;
    _surface.reset();
    _geometry.SetLit(false);
    return _geometry.SetFaceColor(SoftLineDrawing::Mark);
  }
  // Without diffuse light the colours of the picture are identifiers that somebody wants back.
  const bool isShaded = isTypeLit && look.diffuse != 0;
  _isByPixel = false;
  const std::shared_ptr<const SoftMaterial> found = FindMaterial(look);
  _material = look.showsMaterials ? found : _none;
  const SoftMaterial& material = *_material;
  const bool hasLayer = isShaded && (material.physical || material.legacy.sampler);
  // A lowlight covers the material, which still decides how clear the part is.
  const float solidity = GetSolidity(*found, hasLayer);
  // The alpha of the attributes alone serves while nothing in the material is clear; with a layer
  // or a solidity below 1 the material has its say, too.
  const SoftSurface surface =
      GetSurface(look, material,
                 hasLayer || solidity < 1 ? GetAlpha(look, type, *found, solidity) : GetOwnAlpha(look, type));
  _geometry.SetLit(isShaded && look.isLit);
  _geometry.SetSurface(surface);
  _geometry.SetFaceColor(SoftColor::FromRGB(look.color, surface.alpha));

  // Gloss is smaller than what corners can tell of it.
  const bool isGlossy = surface.shininess > 0, isPlain = _lighting.IsPlain();
  const bool hasLightMap = isShaded && look.showsMaterials && _lightMapTexture && _isLightMapOn;
  _showsDecals = isShaded && look.showsMaterials && !_decals.empty();
  _surface.reset();
  if (isShaded && look.isLit && !material.physical && (isGlossy || !isPlain)) {
    // In plain lighting the light is worked into the surface, and the normal is enough to find the
    // colour. Otherwise the lighting has the ambient light itself, and here it would count twice.
    _surface = GetSurface(look, material, 0, isPlain);
    _surface->alpha = surface.alpha;
  }
  if (!hasLayer && !_surface && !hasLightMap && !_showsDecals) return;
  SetLights(look);
  _isByPixel = true;
  _color = Floats{look.color[0], look.color[1], look.color[2], surface.alpha / 255.0f};
  _alpha = GetAlphaUse(type);
  if (_showsDecals)
    for (Decal& decal : _decals) PrepareDecal(decal, look);
  _lightMap.reset();
  if (auto texture = hasLightMap ? SoftTexture::Get(*_lightMapTexture) : nullptr) {
    // A new channel each time, as Coats of waiting faces may still hold the one before.
    const auto lightMap = std::make_shared<SoftChannel>();
    lightMap->coding = texture->IsLinear() ? SoftChannel::Coding::Linear : SoftChannel::Coding::Gamma;
    // Alpha becomes value * 0 + 1, so that of the light map's texture has no effect.
    lightMap->multiplier[3] = 0, lightMap->addend[3] = 1;
    lightMap->sampler.emplace(std::move(texture), QORTextureLinear, QORTextureLinearMipMapLinear,
                              QORTextureClampToEdge, QORTextureClampToEdge);
    _lightMap = lightMap;
  }
}

void SoftShading::SetPlainSurface(const SoftLook& look, QORVizElementType type, SoftGeometry& geometry) {
  if (look.leavesMarks) return;  // which are all alike
  // Runs are drawn on several threads, so this uses nothing but its arguments and a constant
  // material, which C++ initialises just once.
  static const SoftMaterial none;
  const SoftSurface surface = GetSurface(look, none, GetOwnAlpha(look, type));
  geometry.SetSurface(surface);
  geometry.SetFaceColor(SoftColor::FromRGB(look.color, surface.alpha));
}

// Decals.

void SoftShading::PushDecal(const QORDecalProjector& projector, const QORGraphicMaterial& material,
                            const QOR4x4Matrix& frame, const float* uvTransform) {
  Decal& decal = _decals.emplace_back();
  QOR4x4Matrix placement;
  // The product leads from the box through its frame and the world to the eye. Its inverse is
  // kept, to find the place of what is seen within the box.
  projector.GetMatrix(placement);
  // A flat box holds nothing, and stays in the list for its pop.
  if (!(SoftMatrix(placement) * SoftMatrix(frame) * _geometry.GetWorldToEye())
           .GetAffineInverse(decal.eyeToBox))
    return;
  // Set only when the box can be inverted: PrepareDecal passes over a decal without a source, and
  // Coats skip it for want of a material.
  decal.source = &material;
  if (projector.GetBoundingGeom() == QORDecalProjector::eBoundingCylinder)
    decal.shape = Decal::Shape::Cylinder;
  if (projector.GetBoundingGeom() == QORDecalProjector::eBoundingSphere) decal.shape = Decal::Shape::Sphere;
  const double scales[] = {projector.GetImplicitScaleU(), projector.GetImplicitScaleV()};
  // Maps -HalfSize to 0 and HalfSize to the scale: with a scale of 3 the borders of the box get 0
  // and 3, its centre 1.5.
  for (int axis = 0; axis < 2; ++axis) {
    decal.toTexture.m[axis][axis] = scales[axis] / (2 * Decal::HalfSize);
    decal.toTexture.m[3][axis] = scales[axis] / 2;
  }
  if (uvTransform) decal.toTexture = decal.toTexture * GetUVMatrix(uvTransform);
}

void SoftShading::PopDecal() {
  if (!_decals.empty()) _decals.pop_back();
}

// Not before a face needs it: every list hears of every decal.
void SoftShading::PrepareDecal(Decal& decal, const SoftLook& look) {
  if (!decal.source) return;
  if (!decal.material) decal.material = std::make_shared<SoftMaterial>(*decal.source);
  // The material is converted once, but the surface follows each look, as it depends on its light
  // and alpha factor. White keeps the colour of the part from tinting the decal.
  SoftLook white = look;
  std::fill_n(white.color, 4, 1);
  decal.surface = GetSurface(white, *decal.material,
                             SoftColor::ToByte(GetSolidity(*decal.material, true) * look.alphaFactor));
  decal.isLit = look.isLit;
}

// Texture coordinates.

void SoftShading::SetCoordinateSet(unsigned slot, unsigned key) {
  if (slot < _setKeys.size()) _setKeys[slot] = key;
}

void SoftShading::SetUVTransform(const float* transform) {
  _uvTransform = GetUVMatrix(transform);
}

void SoftShading::PushTextureMatrix(const SoftMatrix& matrix) {
  _textureMatrices.push_back(matrix * _textureMatrices.back());
}

void SoftShading::PopTextureMatrix() {
  // The bottom matrix stays whatever is popped, because PushTextureMatrix and FindMapping read
  // back() without a test.
  if (_textureMatrices.size() > 1) _textureMatrices.pop_back();
}

// A light map lies on the geometry, whatever moves the textures of the material.
bool SoftShading::FindMapping(UVSlot slot, const Vertices& vertices, const SoftMatrix& sampler,
                              SoftMapping& mapping) const {
  const bool isLightMap = slot == VisMaterialEnum::eUVSlot_Lightmap;
  mapping = isLightMap ? SoftMapping() : _material->mapping;
  auto semantic = VisMaterialEnum::eUVTrfSemanticDefault;
  if (_application && !isLightMap) semantic = _application->GetUVTrfSemantic();
  // Coordinates pass through the transforms of the material and the slot, then _uvTransform, the
  // texture matrices and last the sampler. With a semantic other than the default, Combine merges
  // those of slot and sampler into this last step.
  SoftMatrix last = sampler;
  if (const int id = _application ? _application->GetMappingOnUVSlot(slot) : -1; id >= 0) {
    const VisMappingOperatorInfo& info = _application->GetMapping(id);
    if (semantic == VisMaterialEnum::eUVTrfSemanticDefault)
      mapping.toTexture = mapping.toTexture * SoftMatrix(info.m_UVTransform);
    else
      last = SoftMatrix(VisMaterialMapping::Combine(semantic, info.m_UVTransform, ToUVMatrix(sampler)));
    if (info.m_ImplicitMOP != VisMaterialEnum::eMappingNone) {
      mapping.projection = info.m_ImplicitMOP;
      mapping.toProjector = SoftMatrix(info.m_Projection);
    }
  }
  if (!isLightMap) mapping.toTexture = mapping.toTexture * _uvTransform * _textureMatrices.back();
  mapping.toTexture = mapping.toTexture * last;
  const QORVizVertexBuffer* const buffer = vertices.buffer;
  if (!buffer) {
    mapping.coordinates = vertices.coordinates;
    return mapping.Covers(vertices.coordinates.count);
  }
  if (const QORVisTextureCoordinateSet* const set =
          QORVisTextureCoordinateSet::FindShown(*buffer, _setKeys[slot]))
    mapping.coordinates = {set->GetCoordinates(), set->GetDimension(), set->GetNumberOfVertices()};
  return mapping.Covers(buffer->GetNumberOfVertices());
}

// All that the pixels of one face depend on.
class SoftShading::Coat final : public SoftShader {
 public:
  // Copies or shares what it needs of the look, which may have changed by the time a waiting face
  // is drawn. Only the lighting is held by reference.
  Coat(const SoftShading& shading, const Vertices& vertices)
      : _lighting(shading._lighting),
        _isSolid(shading._alpha == SoftAlpha::Ignored && shading._geometry.GetLook().surface.alpha != 0),
        _sight(shading._geometry.GetModelToEye(), shading._geometry.HasPerspective()),
        _surface(shading._surface),
        _layer(shading._material, _lighting, _sight, shading._color, shading._alpha,
               [&](int parameter, const SoftMatrix& sampler, SoftMapping& mapping) {
                 const VisMaterialApplication* const application = shading._application;
                 return shading.FindMapping(application && parameter >= 0
                                                ? application->GetParameterUVSlot(parameter)
                                                : VisMaterialEnum::eUVSlot_Default,
                                            vertices, sampler, mapping);
               }) {
    // Inner sides get neither light map nor decals.
    if (vertices.areInside) return;
    if (shading._lightMap &&
        shading.FindMapping(VisMaterialEnum::eUVSlot_Lightmap, vertices, {}, _lightMapMapping))
      _lightMap = shading._lightMap;
    if (!shading._showsDecals) return;
    for (const Decal& decal : shading._decals) {
      if (decal.material) AddDecal(decal);
    }
  }

  bool IsNeeded() const { return _layer.IsNeeded() || _surface || _lightMap || !_decals.empty(); }
  void Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const override;
  // If only a layer over lit colours or a light map is left, faces without a place in the texture
  // can do without the shader, and IsNeededAt tells them by their vertices.
  bool IsNeededEverywhere() const override {
    return _surface || !_decals.empty() || !_layer.NeedsLitColors();
  }
  bool IsNeededAt(size_t vertex) const override {
    return _layer.IsNeededAt(vertex) || (_lightMap && _lightMapMapping.HasPlace(vertex));
  }
  bool IsSolid() const override { return _isSolid; }

 private:
  void AddDecal(const Decal& source) {
    SoftDecal& decal = _decals.emplace_back(source);
    decal.modelToBox = _sight.toEye * decal.eyeToBox;
    decal.layer = std::make_shared<SoftLayer>(
        source.material, _lighting, _sight, Floats{1, 1, 1, source.surface.alpha / 255.0f}, SoftAlpha::Blends,
        [&decal](int, const SoftMatrix& sampler, SoftMapping& mapping) {
          // A point goes from the model to the box and on to the texture, so the vertices need no
          // coordinates and the mapping always succeeds.
          mapping = {{}, VisMaterialEnum::eMappingPlanar, decal.modelToBox, decal.toTexture * sampler};
          return true;
        });
  }
  void LightSurface(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const;

  // _layer is built from _lighting and _sight, so these have to be declared before it.
  const SoftLighting& _lighting;
  const bool _isSolid;
  const SoftSight _sight;
  const std::optional<SoftSurface> _surface;
  const SoftLayer _layer;
  std::shared_ptr<const SoftChannel> _lightMap;
  SoftMapping _lightMapMapping;
  std::vector<SoftDecal> _decals;
};

SoftShading::Shader SoftShading::MakeShader(const Vertices& vertices) const {
  // Rims replace the Coat altogether. Their colour is made opaque, and a line width of 0 counts as
  // 1.
  if (_rims) {
    const SoftGeometry::Look& look = _geometry.GetLook();
    return _rims->MakeShader(
        {look.lineColor | SoftColor::Opaque, std::max<int>(look.lineStyle.width, 1), _rimsFollowView});
  }
  auto coat = std::make_shared<Coat>(*this, vertices);
  return coat->IsNeeded() ? coat : nullptr;
}

void SoftShading::Coat::LightSurface(const SoftTriangle& triangle, int x, int y, int count,
                                     uint32_t* colors) const {
  const auto& [a, b, c] = triangle.corners;
  // Equal normals at all corners allow one colour for the whole span where the light does not vary
  // over it either.
  const bool isFlat =
      std::equal(a.normal, a.normal + 3, b.normal) && std::equal(a.normal, a.normal + 3, c.normal);
  if (_lighting.IsPlain()) {
    if (isFlat) return void(std::fill_n(colors, count, _surface->GetColor(_sight.GetNormal(a))));
    const SoftTriangle::Run normals = _sight.GetNormals(triangle, x, y);
    for (int i = 0; i < count; ++i) colors[i] = _surface->GetColor(Normalize(normals.At(i).value));
    return;
  }
  // Any point can stand for the face here, so corner a serves. A normal that points away from the
  // eye is turned round.
  if (isFlat && _lighting.IsEvenOn(*_surface)) {
    Floats point = {};
    for (int i = 0; i < 3; ++i) point[i] = static_cast<float>(_sight.toEye.Get(a.point, i));
    const Floats normal = _sight.GetNormal(a), toEye = _sight.GetWayToEye(point);
    std::fill_n(colors, count,
                _lighting.Shade(*_surface, point, Dot(normal, toEye) < 0 ? -normal : normal, toEye,
                                _lighting.FindLights(point, point, 1, nullptr)));
    return;
  }
  const SoftTriangle::Run points = _sight.GetPoints(triangle, x, y),
                          normals = _sight.GetNormals(triangle, x, y);
  const Floats normal = normals.At(0).value;
  constexpr int Worthwhile = 8;
  // From 8 pixels on, a flat face without gloss lets FindLights gather light in far, which each
  // pixel then reads at its own point. Otherwise far stays as constructed.
  const bool isEven = isFlat && count >= Worthwhile && !(_surface->shininess > 0);
  SoftLighting::EvenLight far;
  const auto lights = _lighting.FindLights(points.At(0).value, points.At(count - 1).value, isEven ? 0 : 1,
                                           isFlat ? &normal : nullptr, isEven ? &far : nullptr);
  for (int i = 0; i < count; ++i) {
    const Floats point = points.At(i).value, toEye = _sight.GetWayToEye(point);
    colors[i] = _lighting.Shade(*_surface, point, SoftSight::GetSeenNormal(normals.At(i).value, toEye), toEye,
                                lights, far.Get(point));
  }
}

void SoftShading::Coat::Shade(const SoftTriangle& triangle, int x, int y, int count, uint32_t* colors) const {
  // One entry for each pixel, so count must not exceed MostPixels. They are filled only with a
  // light map, and the first corner tells for the whole triangle whether it has a place there.
  Floats factors[SoftRaster::Painter::MostPixels];
  const Floats* const lightMap =
      _lightMap && _lightMapMapping.HasPlace(triangle.corners[0].vertex) ? factors : nullptr;
  if (lightMap) {
    SoftTriangle::Sample places[SoftRaster::Painter::MostPixels];
    _lightMap->Get(&_lightMapMapping, triangle, x, y, count, factors, places);
  }
  // The layer gets colours that are lit already, by pixel or from the corners; if it needs none,
  // the array is left for it to fill.
  if (_surface)
    LightSurface(triangle, x, y, count, colors);
  else if (_layer.NeedsLitColors())
    triangle.GetColors(x, y, count, colors);
  _layer.Shade(triangle, x, y, count, lightMap, colors);
  // Backwards, so the decal pushed first is laid on last, over the others.
  for (const SoftDecal& decal : _decals | std::views::reverse)
    decal.Shade(triangle, x, y, count, lightMap, _sight, colors);
}
