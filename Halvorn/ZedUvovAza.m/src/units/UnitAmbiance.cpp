/*
 * Carries an ambiance into its document record and back, one part at a time: placement,
 * background, ground, environment, directional lights and render settings. Lights are not kept
 * inside the record: ConvertAmbiance appends their descriptions to a list shared with the caller,
 * and the record holds instances that index into it. Images go to the export context in the same
 * way and come back as indices. DeserializeAmbiance therefore needs the very light and texture
 * lists that the record's indices were made for. An index that matches no light of the wanted kind
 * is passed over.
 */
#include "ambiance/QORVisAmbiance.h"
#include "textures/IVisTexture.h"
#include "units/UnitConverters.h"

namespace vis::unit {
namespace {

using Scene = QORVisAmbiance;
using Backdrop = Scene::Background;
using Textures = std::vector<IVisTexturePtr>;

// The type named by the caller picks the overload of GetBackground, so one ambiance can be read
// both as the common Background, for its intensity, and as its particular kind.
template <class Kind>
Kind BackgroundOf(const Scene& ambiance) {
  Kind kind;
  ambiance.GetBackground(kind);
  return kind;
}

// The image is a copy, so callers can pass members of const values. Its texture is loaded before
// the pointer is read and handed to the context.
std::optional<Index> AddImage(Scene::Image image, ExportContext& context) {
  image.LoadIVisTexture();
  return context.AddImage(image.GetTexturePtr());
}

// The record's colors have no names, only positions, so the order given here must be the one that
// DeserializeColors is called with.
std::vector<Float4> ConvertColors(std::initializer_list<QORVisColorf> colors) {
  std::vector<Float4> numbers;
  for (const QORVisColorf& color : colors)
    numbers.push_back({color.Red(), color.Green(), color.Blue(), color.Alpha()});
  return numbers;
}

// Those that the record lacks stay.
void DeserializeColors(const Background& record, std::initializer_list<QORVisColorf*> colors) {
  // Stops at the shorter of the two lists. A record with two colors, read into the four of a
  // gradient with horizon, sets top and bottom and leaves groundTop and groundBottom at their
  // defaults. The list is tested for presence before its size is read.
  for (size_t i = 0; record.colors && i < std::min(colors.size(), record.colors->size()); ++i)
    std::ranges::copy((*record.colors)[i], colors.begin()[i]->RGBA());
}

// The identity is left out of the record. Reading leaves a default frame alone when there is no
// matrix. The comparison is exact, so a matrix that is off by rounding is still written.
std::optional<Matrix4> ConvertMatrix(const QOR4x4Matrix& matrix) {
  Matrix4 numbers;
  matrix.GetMatrixInFloat(numbers.data());
  return numbers == IdentityFrame ? std::nullopt : std::optional(numbers);
}

// Must not be called for an ambiance without background: the last branch takes every type not
// named before it for a back plate.
Background ConvertBackground(const Scene& ambiance, ExportContext& context) {
  Background record;
  record.intensity = BackgroundOf<Backdrop>(ambiance).intensity;
  const Backdrop::EType type = ambiance.GetBackgroundType();
  // Uniform becomes 0, which is Color, and the next kind becomes 1, which is Gradient. A value
  // inserted into just one of the two enumerations would shift all kinds after it.
  record.type = static_cast<BackgroundType>(type - Backdrop::eUniform);  // in the same order
  if (type == Backdrop::eUniform) {
    record.colors = ConvertColors({BackgroundOf<Backdrop::Color>(ambiance).color});
  } else if (type == Backdrop::eGradient) {
    const auto kind = BackgroundOf<Backdrop::Gradient>(ambiance);
    record.colors = ConvertColors({kind.top, kind.bottom});
  } else if (type == Backdrop::eGradientWithHorizon) {
    const auto kind = BackgroundOf<Backdrop::GradientWithHorizon>(ambiance);
    record.colors = ConvertColors({kind.top, kind.bottom, kind.groundTop, kind.groundBottom});
    record.horizonHeight = kind.horizonHeight;
  } else if (type == Backdrop::eCubeMap) {
    record.image = AddImage(BackgroundOf<Backdrop::CubeMap>(ambiance).image, context);
  } else if (type == Backdrop::eLatLong) {
    record.image = AddImage(BackgroundOf<Backdrop::LatLong>(ambiance).image, context);
  } else {
    const auto kind = BackgroundOf<Backdrop::BackPlate>(ambiance);
    record.image = AddImage(kind.image, context);
    // A scaling outside this range stays out of the record, and reading then falls back to the
    // best fit. The cast keeps the number, so both enumerations have to number these three alike.
    if (kind.sizeScaling >= kind.eBestFit && kind.sizeScaling <= kind.eFitHeight)
      record.sizeScaling = static_cast<SizeScaling>(kind.sizeScaling);
  }
  return record;
}

// The intensity is set through the common Background and the rest through the particular kind,
// mirroring how ConvertBackground reads them. A record of type Sky matches no branch, so it sets
// the intensity alone.
void DeserializeBackground(const Background& record, const Textures& textures, Scene& ambiance) {
  ambiance.SetBackground(Backdrop{record.intensity});
  // Looked up once for the three kinds that show an image; the color and gradient branches don't
  // use it.
  Scene::Image image;
  image = TextureAt(textures, record.image);
  if (record.type == BackgroundType::Color) {
    Backdrop::Color kind;
    DeserializeColors(record, {&kind.color});
    ambiance.SetBackground(kind);
  } else if (record.type == BackgroundType::Gradient) {
    Backdrop::Gradient kind;
    DeserializeColors(record, {&kind.top, &kind.bottom});
    ambiance.SetBackground(kind);
  } else if (record.type == BackgroundType::GradientWithHorizon) {
    Backdrop::GradientWithHorizon kind;
    DeserializeColors(record, {&kind.top, &kind.bottom, &kind.groundTop, &kind.groundBottom});
    // Without a height in the record, the default of the freshly made kind stays.
    kind.horizonHeight = record.horizonHeight.value_or(kind.horizonHeight);
    ambiance.SetBackground(kind);
  } else if (record.type == BackgroundType::Cubemap) {
    ambiance.SetBackground(Backdrop::CubeMap{image});
  } else if (record.type == BackgroundType::LatLong) {
    ambiance.SetBackground(Backdrop::LatLong{image});
  } else if (record.type == BackgroundType::Backplate) {
    const SizeScaling scaling = record.sizeScaling.value_or(SizeScaling::BestFit);
    ambiance.SetBackground(
        Backdrop::BackPlate{image, static_cast<Backdrop::BackPlate::ESizeScaling>(scaling)});
  }
}

// The height belongs to the common Ground and the glass values to Transparent, so both are read
// before the type is looked at. No ground gives an empty result, and a type that is neither none
// nor physical is recorded as transparent.
std::optional<Ground> ConvertGround(const Scene& ambiance) {
  Scene::Ground ground;
  Scene::Ground::Transparent glass;
  ambiance.GetGround(ground);
  ambiance.GetGround(glass);
  if (ambiance.GetGroundType() == ground.eNone) return {};
  if (ambiance.GetGroundType() == ground.ePhysical)
    return PhysicalGround{.height = ground.height, .color = {}};
  return TransparentGround{.height = ground.height,
                           .color = {},
                           .reflectivity = glass.reflectivity,
                           .glossiness = glass.glossiness,
                           .shadowIntensity = glass.shadowIntensity};
}

// Both alternatives of the record have a height, so it is set first without asking which one is
// held. The second call then settles the kind.
void DeserializeGround(const Ground& record, Scene& ambiance) {
  ambiance.SetGround(Scene::Ground{std::visit([](const auto& kind) { return kind.height; }, record)});
  if (const auto* glass = std::get_if<TransparentGround>(&record))
    ambiance.SetGround(
        Scene::Ground::Transparent{glass->reflectivity, glass->glossiness, glass->shadowIntensity});
  else
    ambiance.SetGround(Scene::Ground::Physical());
}

// Appends without looking for an equal light, so each call adds an entry. With two lights already
// in the list, the new one lies at index 2 and the instance refers to 2. The shadow and camera
// flags stay unset for the caller to fill in.
LightInstance AddLight(const Light& light, const QOR4x4Matrix& frame, std::vector<Light>& lights) {
  lights.push_back(light);
  return {ConvertMatrix(frame), static_cast<Index>(lights.size() - 1), {}, {}};
}

// Null if the index is negative or past the end, or if the light there is of another kind, so
// callers can probe for one kind after another. The pointer leads into the list and holds only as
// long as the list isn't changed.
template <class Kind>
const Kind* LightOf(const LightInstance& instance, const std::vector<Light>& lights) {
  return instance.light >= 0 && instance.light < std::ssize(lights)
             ? std::get_if<Kind>(&lights[instance.light])
             : nullptr;
}

// An ambiance can have a sky and an environment at once, but the record has room for one light. An
// active sky wins, and the environment's image is then not exported.
std::optional<LightInstance> ConvertEnvironment(const Scene& ambiance, std::vector<Light>& lights,
                                                ExportContext& context) {
  Scene::SkyLight sky;
  Scene::EnvironmentLight around;
  ambiance.GetSkyLight(sky);
  ambiance.GetEnvironmentLight(around);
  // Both kinds are recorded as white, with the environment's value as the strength of the
  // emission. A sky takes the environment's transformation too.
  const LightCommon white{{}, {1, 1, 1}, around.value};
  if (sky.activation) {
    SkyLight record{white};
    record.sun_direction = {sky.sunDirection.x, sky.sunDirection.y, sky.sunDirection.z};
    record.intensity = sky.intensity;
    record.altitude = sky.observerAltitude;
    return AddLight(record, around.transformation, lights);
  }
  // Asked only after the sky, since a sky is recorded even when the environment has no type.
  if (around.type == around.eNone) return {};
  EnvironmentLight record{white};
  record.name = "environment0";
  record.projection = around.type == around.eLatLong ? Projection::LatLong : Projection::Cubemap;
  // The light's image is a plain index and not an optional, so a missing image is written as
  // NoIndex.
  record.image = AddImage(around.image, context).value_or(NoIndex);
  return AddLight(record, around.transformation, lights);
}

// The kind of light found at the instance's index decides what is set. A light of another kind, or
// an index outside the list, leaves the ambiance as it is.
void DeserializeEnvironment(const LightInstance& instance, const std::vector<Light>& lights,
                            const Textures& textures, Scene& ambiance) {
  if (const auto* sky = LightOf<SkyLight>(instance, lights)) {
    const auto [x, y, z] = sky->sun_direction;
    ambiance.SetSkyLight(Scene::SkyLight{{x, y, z}, sky->altitude, sky->intensity, true});
  } else if (const auto* record = LightOf<EnvironmentLight>(instance, lights)) {
    Scene::EnvironmentLight around;
    around.value = record->emissionValue;
    around.type = record->projection == Projection::LatLong ? around.eLatLong : around.eCubeMap;
    around.image = TextureAt(textures, record->image);
    if (instance.matrix) around.transformation.SetElements(instance.matrix->data());
    ambiance.SetEnvironmentLight(around);
  }
}

// The light's description holds color and value, while frame, shadows and alignment belong to the
// instance.
LightInstance ConvertDirectional(const Scene::Light& source, std::vector<Light>& lights) {
  DirectionalLight record;
  record.emissionColor = {source.color.Red(), source.color.Green(), source.color.Blue()};
  record.emissionValue = source.value;
  LightInstance instance = AddLight(record, source.frame, lights);
  instance.castShadows = source.castShadows;
  // Set only when true. Any axis other than the camera's is left out and reads back as global.
  if (source.axis == source.eCamera) instance.cameraAligned = true;
  return instance;
}

void DeserializeDirectional(const LightInstance& instance, const std::vector<Light>& lights,
                            Scene& ambiance) {
  const auto* record = LightOf<DirectionalLight>(instance, lights);
  if (!record) return;
  Scene::Light source;
  // Copies red, green and blue; alpha keeps the value that a new light has.
  std::ranges::copy(record->emissionColor, source.color.RGBA());
  source.value = record->emissionValue;
  if (instance.matrix) source.frame.SetElements(instance.matrix->data());
  source.castShadows = instance.castShadows.value_or(false);
  source.axis = instance.cameraAligned.value_or(false) ? source.eCamera : source.eGlobal;
  ambiance.AddLight(source);
}

}  // namespace

// The list may already hold lights from elsewhere: new ones are appended, and the indices in the
// record count from the start of the whole list. The environment's light comes before the
// directional ones.
Ambiance ConvertAmbiance(const Scene& ambiance, std::vector<Light>& lights, ExportContext& context) {
  Ambiance record;
  record.name = ambiance.GetID().CastToCharPtr();
  QORMathTransformation placement;
  ambiance.GetTransformation(placement);
  // An identity placement is left out. Otherwise emplace makes the record's array first, and the
  // coefficients are then copied into it.
  if (std::array<double, 16> coefficients; !placement.IsIdentity()) {
    placement.GetCoef(coefficients.data(), coefficients.size());
    std::ranges::copy(coefficients, record.transform.emplace().begin());
  }
  if (ambiance.GetBackgroundType() != Backdrop::eNone)
    record.background = ConvertBackground(ambiance, context);
  if (Scene::BackgroundGeometry geometry; ambiance.GetBackgroundGeometryType() != geometry.eNone) {
    ambiance.GetBackgroundGeometry(geometry);
    const QORMathPoint& p = geometry.shootPosition;
    // The point's coordinates are narrowed to float, so positions far from the origin lose digits.
    record.backgroundGeometry = BackgroundGeometry{
        .size = geometry.size,
        .shootPosition = Float3{static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)}};
  }
  record.ground = ConvertGround(ambiance);
  record.environmentLight = ConvertEnvironment(ambiance, lights, context);
  // Without directional lights the record has no list at all, not an empty one. The loop below can
  // use the list unchecked because it runs only when the count isn't zero.
  if (ambiance.GetNumLights()) record.directionalLights.emplace();
  for (unsigned i = 0; i < ambiance.GetNumLights(); ++i) {
    Scene::Light source;
    ambiance.GetLight(i, source);
    record.directionalLights->push_back(ConvertDirectional(source, lights));
  }
  Scene::RenderSettings settings;
  ambiance.GetAmbientOcclusion(settings.ambientOcclusion);
  ambiance.GetReflections(settings.reflections);
  const auto& occlusion = settings.ambientOcclusion;
  record.renderSettings = {{occlusion.activation, occlusion.radius, occlusion.intensity},
                           {settings.reflections.activation}};
  return record;
}

// Parts that the record lacks are not set, so they keep what Create gave them. The render settings
// are no optional part and are set each time.
Scene* DeserializeAmbiance(const Ambiance& record, const std::vector<Light>& lights,
                           const Textures& textures) {
  Scene* ambiance = Scene::Create(record.name.c_str());
  if (record.transform) {
    std::array<double, 16> coefficients;
    std::ranges::copy(*record.transform, coefficients.begin());
    QORMathTransformation placement;
    placement.SetCoefficients(coefficients.data(), coefficients.size());
    ambiance->SetTransformation(placement);
  }
  if (record.background) DeserializeBackground(*record.background, textures, *ambiance);
  if (const auto& geometry = record.backgroundGeometry) {
    const auto [x, y, z] = geometry->shootPosition.value_or(Float3{});
    ambiance->SetBackgroundGeometry(Scene::BackgroundGeometry{geometry->size, QORMathPoint(x, y, z)});
    // The conversion writes size and shoot position but no shape, so the geometry is made a sphere
    // here.
    ambiance->SetBackgroundGeometry(Scene::BackgroundGeometry::Sphere());
  }
  if (record.ground) DeserializeGround(*record.ground, *ambiance);
  if (record.environmentLight) DeserializeEnvironment(*record.environmentLight, lights, textures, *ambiance);
  if (record.directionalLights)
    for (const LightInstance& instance : *record.directionalLights)
      DeserializeDirectional(instance, lights, *ambiance);
  const AmbientOcclusion& occlusion = record.renderSettings.ambientOcclusion;
  ambiance->SetAmbientOcclusion(Scene::RenderSettings::AmbientOcclusion{
      .radius = occlusion.radius, .intensity = occlusion.intensity, .activation = occlusion.activation});
  ambiance->SetReflections(Scene::RenderSettings::Reflections{record.renderSettings.reflection.activation});
  return ambiance;
}

}  // namespace vis::unit
