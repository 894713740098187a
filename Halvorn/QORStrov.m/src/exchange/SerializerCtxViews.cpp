// Cameras, post effects and the ambiance.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numbers>

#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisPostEffects.h"
#include "exchange/SerializerCtx.h"
#include "exchange/StrovMappings.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QOREnvMapGenerator.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/VisTextureFactory.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

using namespace strov;

namespace {

// Alpha is dropped, because the span covers just the first three floats behind RGBA(). ColorsOf
// below keeps all four.
VisJSONValue RGBOf(const QORVisColorf& color) {
  return ArrayOf(std::span(color.RGBA(), 3));
}

VisJSONValue ColorsOf(std::initializer_list<QORVisColorf> colors) {
  VisJSONValue array;
  for (const QORVisColorf& color : colors) Append(array) = ArrayOf(std::span(color.RGBA(), 4));
  return array;
}

VisJSONValue CoordinatesOf(const auto& p) {
  return ArrayOf(std::array{p.x, p.y, p.z});
}

// The image has to be loaded before its pointer is asked for. The result can be null, and the
// callers test it before they write a texture.
IVisTexturePtr Loaded(QORVisAmbiance::Image image) {
  image.LoadIVisTexture();
  return image.GetTexturePtr();
}

// Kind selects the overload of GetBackground that fills it, so callers must name the struct that
// matches the background's type. The base struct works for the values that all types share.
template <class Kind>
Kind GetBackground(const QORVisAmbiance& ambiance) {
  Kind kind;
  ambiance.GetBackground(kind);
  return kind;
}

// Fills the JSON entry of a camera with its type and the values that go with that type. Parallel
// viewpoints return early with a scale; the rest get the optical values. Neither the camera record
// nor the matrix is touched here, that is left to Write3DCamera.
void WriteProjection(const QORSupport& support, QOR3DViewpoint& viewpoint, float width, float height,
                     VisJSONValue& entry) {
  // Without a window size the ratio falls back to 1, which also avoids a division by zero.
  const QORMathPoint2D sensor = viewpoint.GetSensorSize(width > 0 && height > 0 ? width / height : 1);
  const Float2 usual = QORStrovCameraRecord().m_SensorSize;
  // The size is left out when it agrees with the default of a fresh camera record to within 1e-5,
  // so a reader has to assume that default.
  if (std::abs(sensor.x - usual[0]) > 1e-5 || std::abs(sensor.y - usual[1]) > 1e-5)
    entry["sensorSize"] = ArrayOf(std::array{sensor.x, sensor.y});
  if (viewpoint.GetProjectionType() == QORProjectionParallel) {
    float left, right, bottom, top, nearPlane, farPlane;
    viewpoint.GetFrustum(width, height, support.GetMMInSupportUnit(), support.GetRatioWH(), &left, &right,
                         &bottom, &top, &nearPlane, &farPlane);
    entry["type"] = cameraTypeWords[Orthographic];
    // Size of the visible region over the size of the sensor, for each direction. A frustum from
    // -50 to 50 on a sensor 40 wide gives 100 / 40 = 2.5.
    entry["scale"] = ArrayOf(
        Float2{static_cast<float>((right - left) / sensor.x), static_cast<float>((top - bottom) / sensor.y)});
    return;
  }
  entry["type"] = cameraTypeWords[Perspective];
  entry["focusDistance"] = viewpoint.GetFocusDistance();
  entry["aperture"] = std::min(viewpoint.GetAperture(), FLT_MAX);  // JSON has no infinity
  entry["blades"] = viewpoint.GetBlades();
  entry["bladeRotation"] = viewpoint.GetBladeRotation();
  // The angle is in degrees and enters the tangent unhalved, so it counts as half the field of
  // view across the sensor's width. A width of 36 and an angle of 20 give 36 / (2 * 0.364), about
  // 49.5.
  entry["focalLength"] =
      static_cast<float>(sensor.x) / (2 * std::tan(viewpoint.GetAngle() * std::numbers::pi_v<float> / 180));
  if (viewpoint.IsProjectionDirection())
    entry["projectionDir"] = CoordinatesOf(viewpoint.GetProjectionDirection());
}

// The levels from 1 on, as far as the generator has made them.
std::vector<IVisTexturePtr> Convolve(const QOREnvMapGeneratorDesc& description) {
  void* handle = nullptr;
  QORVizTextureWithMipMap* result = nullptr;
  std::vector<IVisTexturePtr> levels;
  if (FAILED(QOREnvMapGenerator::Begin(description, description.sampleCount, handle))) return levels;
  QOREnvMapGenerator::StepLatLong(handle, result);
  // Ends at the first level that is missing, so the result may be shorter than levelCount, or
  // empty. Callers that need the full chain must compare the sizes.
  for (int level = 1; result && level <= description.levelCount && result->GetMipMap(level); ++level)
    levels.push_back(VisTextureFactory::CreateTexture(
        static_cast<const QORPixelImage*>(result->GetMipMap(level)), false, true));
  // Comes after the loop, which still reads the mip maps that were obtained through this handle.
  QOREnvMapGenerator::End(handle);
  return levels;
}

}  // namespace

// Walks the list up to its null end and writes the first viewpoint that AsMain accepts; later ones
// are ignored. If none is accepted, neither a camera nor a render frame is added.
void SerializerCtx::WriteCameras(const QORSupport& support) {
  for (int i = 0; QORViewpoint* viewpoint = support.GetListOfViewpoint()[i]; ++i)
    if (QOR3DViewpoint* main = QOR3DViewpoint::AsMain(viewpoint)) return Write3DCamera(support, *main);
}

// Describes the viewpoint twice, in the JSON and in a record for the template, and then adds a
// render frame to both that refers to the camera. Whatever is changed for one form has to be
// changed for the other.
void SerializerCtx::Write3DCamera(const QORSupport& support, QOR3DViewpoint& shared) {
  // Clicks on other threads tell the shared one its near and far planes.
  const QORHolder<QOR3DViewpoint> copy(QOROrThrow(shared.Clone()));
  QOR3DViewpoint& viewpoint = *copy;
  VisJSONValue& entry = Append(m_RootJson["cameras"]);
  if (const QORVisPostEffects* effects = support.GetLetter().GetResultPostEffects())
    WritePostEffects(entry, *effects);
  float width, height;
  support.GetWidthAndHeight(width, height);
  entry["shutterSpeed"] = viewpoint.GetShutterSpeed();
  WriteProjection(support, viewpoint, width, height, entry);
  QORStrovCameraRecord camera;
  // The same test as in WriteProjection, so that the record and the JSON agree on the type.
  camera.m_Type = viewpoint.GetProjectionType() == QORProjectionParallel ? Orthographic : Perspective;
  const QORMathDirectionf r = viewpoint.GetRightDirection(), u = viewpoint.GetUpDirection(),
                          s = viewpoint.GetSightDirection();
  const QORMathPoint& p = viewpoint.GetEyePosition();
  // Four groups of four: right, up, the reversed sight direction and the eye position. The camera
  // thus looks along its own negative z axis: a sight of (0, 0, -1) gives the third axis (0, 0,
  // 1).
  camera.m_Matrix = {r.x, r.y, r.z, 0, u.x, u.y, u.z, 0, -s.x, -s.y, -s.z, 0, p.x, p.y, p.z, 1};
  entry["matrix"] = ArrayOf(camera.m_Matrix);

  QORStrovRenderFrameRecord frame;
  VisJSONValue& framed = Append(m_RootJson["renderFrames"]);
  // AddCamera returns the number of the camera, which both forms of the frame store.
  framed["camera"] = frame.m_Camera = m_StrovTemplate.AddCamera(camera);
  // Without a width the JSON has no resolution and the record keeps its default. The JSON gets
  // whole pixels with the fraction cut off, so 1279.6 becomes 1279.
  if (width > 0) {
    frame.m_Resolution = {width, height};
    framed["resolution"] = ArrayOf(std::array{static_cast<int>(width), static_cast<int>(height)});
  }
  m_StrovTemplate.AddRenderFrame(frame);
}

// Goes into the JSON alone; unlike Write3DCamera it adds no camera record and no render frame.
void SerializerCtx::Write2DCamera(const QOR2DViewpoint& viewpoint) {
  VisJSONValue& entry = Append(m_RootJson["cameras"]);
  entry["type"] = cameraTypeWords[Camera2D];
  // A zoom type without a word in the table yields null, and the property is then left out.
  if (const char* type = WordOf(zoomTypeWords, viewpoint.GetZoomType())) entry["zoomType"] = type;
  entry["matrix"] = ArrayOf(std::span(viewpoint.GetMatrix().GetMatrix(), 16));
  entry["zoom"] = viewpoint.GetZoom();
  entry["zoomRatio"] = viewpoint.GetRatioWH();
  entry["origin"] = ArrayOf(Float2{viewpoint.GetOrigin().x, viewpoint.GetOrigin().y});
}

// A getter that returns false means that the effect isn't there in that form, and its properties
// are left out. Vignetting, exposure and gamma correction all hang on the photographic tone
// mapping and disappear together with it.
void SerializerCtx::WritePostEffects(VisJSONValue& camera, const QORVisPostEffects& effects) {
  if (QORVisPostEffects::Bloom::Basic bloom; effects.GetBloom(bloom)) {
    camera["bloom"]["intensity"] = bloom.intensity;
    camera["bloom"]["lightThreshold"] = bloom.intensityThreshold;
  }
  if (QORVisPostEffects::ToneMapping::Photographic mapping; effects.GetToneMapping(mapping)) {
    camera["vignetting"]["power"] = mapping.vignetting;
    VisJSONValue& mapper = camera["toneMapper"];
    mapper["type"] = "Photographic";
    mapper["crushBlack"] = mapping.crushBlack;
    mapper["burnHighlight"] = mapping.burnHighlight;
    mapper["saturation"] = mapping.saturation;
    mapper["colorCorrection"] = RGBOf(mapping.colorCorrection);
    camera["exposure"] = mapping.exposure;
    // The clamps and the region are written just for an active automatic exposure, so a missing
    // entry means that it is off.
    if (const auto& exposure = mapping.autoExposure; exposure.activation) {
      VisJSONValue& entry = camera["autoexposure"];
      entry["autoexposure"] = true;
      entry["clampMin"] = exposure.clampMin;
      entry["clampMax"] = exposure.clampMax;
      if (exposure.regionOfInterest)
        entry["regionOfInterest"] = WriteTextureImage(exposure.regionOfInterest, false);
    }
    camera["gammaCorrection"] = mapping.gammaCorrection;
  }
  if (QORVisPostEffects::ColorGrading::LUT grading; effects.GetColorGrading(grading) && grading.lookupTable)
    camera["colorGrading"] = WriteTextureImage(grading.lookupTable, false);
}

// Fills the one ambiance of the document. An identity placement, a missing background or a missing
// ground leaves no member behind, while the render settings are written even when both effects are
// off. The lights themselves go into the root list "lights", and the ambiance refers to them by
// number.
void SerializerCtx::WriteAmbiance(const QORVisAmbiance& ambiance) {
  VisJSONValue& entry = m_RootJson["ambiance"];
  entry["name"] = ambiance.GetID().IsEmpty() ? "DefaultAmbiance" : ambiance.GetID().CastToCharPtr();
  QORMathTransformation placement;
  ambiance.GetTransformation(placement);
  if (std::array<double, 16> coefficients; !placement.IsIdentity()) {
    placement.GetCoefficients(coefficients.data(), coefficients.size());
    entry["transform"] = ArrayOf(coefficients);
  }
  if (ambiance.GetBackgroundType() != QORVisAmbiance::Background::eNone)
    WriteBackground(ambiance, entry["background"]);
  // The fresh geometry only lends its enumerator to this test; its values are read after the type
  // is known to be a sphere.
  if (QORVisAmbiance::BackgroundGeometry geometry; ambiance.GetBackgroundGeometryType() == geometry.eSphere) {
    ambiance.GetBackgroundGeometry(geometry);
    VisJSONValue& sphere = entry["backgroundGeometry"];
    sphere["type"] = "sphere";
    sphere["size"] = geometry.size;
    sphere["shootPosition"] = CoordinatesOf(geometry.shootPosition);
  }
  if (ambiance.GetGroundType() != QORVisAmbiance::Ground::eNone) WriteGround(ambiance, entry["ground"]);
  WriteEnvironmentLight(ambiance, entry);
  WriteDirectionalLights(ambiance, entry);

  QORVisAmbiance::RenderSettings settings;
  ambiance.GetAmbientOcclusion(settings.ambientOcclusion);
  ambiance.GetReflections(settings.reflections);
  VisJSONValue& occlusion = entry["renderSettings"]["ambientOcclusion"];
  occlusion["activation"] = settings.ambientOcclusion.activation;
  occlusion["radius"] = settings.ambientOcclusion.radius;
  occlusion["intensity"] = settings.ambientOcclusion.intensity;
  entry["renderSettings"]["reflection"]["activation"] = settings.reflections.activation;
}

// Must not be called for eNone, because the last branch takes whatever type is left for a
// latitude-longitude image. WriteAmbiance checks this beforehand.
void SerializerCtx::WriteBackground(const QORVisAmbiance& ambiance, VisJSONValue& entry) {
  using Kind = QORVisAmbiance::Background;
  const Kind::EType type = ambiance.GetBackgroundType();
  // Read through the base struct, since the intensity is common to all types.
  entry["intensity"] = GetBackground<Kind>(ambiance).intensity;
  entry["type"] = backgroundTypeWords[type];
  IVisTexturePtr image;
  if (type == Kind::eUniform) {
    entry["colors"] = ColorsOf({GetBackground<Kind::Color>(ambiance).color});
  } else if (type == Kind::eGradient) {
    const auto gradient = GetBackground<Kind::Gradient>(ambiance);
    entry["colors"] = ColorsOf({gradient.top, gradient.bottom});
  } else if (type == Kind::eGradientWithHorizon) {
    const auto gradient = GetBackground<Kind::GradientWithHorizon>(ambiance);
    // The order carries the meaning: sky top, sky bottom, ground top, ground bottom. A plain
    // gradient has the first two.
    entry["colors"] = ColorsOf({gradient.top, gradient.bottom, gradient.groundTop, gradient.groundBottom});
    entry["horizonHeight"] = gradient.horizonHeight;
  } else if (type == Kind::eBackPlate) {
    const auto plate = GetBackground<Kind::BackPlate>(ambiance);
    image = Loaded(plate.image);
    if (const char* scaling = WordOf(sizeScalingWords, plate.sizeScaling)) entry["sizeScaling"] = scaling;
  } else {
    image = Loaded(type == Kind::eCubeMap ? GetBackground<Kind::CubeMap>(ambiance).image
                                          : GetBackground<Kind::LatLong>(ambiance).image);
  }
  // Null for plain colors and gradients, and also when an image didn't load; the type and
  // intensity stand in the entry either way.
  if (image) SetTextureImage(image, entry);
}

// The height is common to both kinds. Anything that isn't transparent is written as physical, so
// the caller has to rule out eNone first.
void SerializerCtx::WriteGround(const QORVisAmbiance& ambiance, VisJSONValue& entry) {
  QORVisAmbiance::Ground ground;
  ambiance.GetGround(ground);
  entry["height"] = ground.height;
  if (QORVisAmbiance::Ground::Transparent glass; ambiance.GetGroundType() == ground.eTransparent) {
    ambiance.GetGround(glass);
    entry["type"] = "transparent";
    entry["reflectivity"] = glass.reflectivity;
    entry["glossiness"] = glass.glossiness;
    entry["shadowIntensity"] = glass.shadowIntensity;
    return;
  }
  QORVisAmbiance::Ground::Physical solid;
  ambiance.GetGround(solid);
  entry["type"] = "physical";
  // Wraps the bare material, because WriteMaterialApplication works on an application. Without a
  // material the ground gets no "material" index.
  const QORMaterialApplication application(solid.material.GetMaterial(), Inherit, NoLayer);
  if (solid.material.GetMaterial())
    WriteIndex(entry, "material", WriteMaterialApplication(application.GetVisuImpl(), true));
}

// Writes one light for either the sky or the surrounding image. An active sky wins: the function
// then returns before the name, the projection and the image.
void SerializerCtx::WriteEnvironmentLight(const QORVisAmbiance& ambiance, VisJSONValue& entry) {
  QORVisAmbiance::SkyLight sky;
  QORVisAmbiance::EnvironmentLight around;
  ambiance.GetSkyLight(sky);
  ambiance.GetEnvironmentLight(around);
  if (!sky.activation && around.type == around.eNone) return;
  VisJSONValue& instance = entry["environmentLight"];
  // Taken before the light is appended, so it is the number the new one will get: with two lights
  // in the list it is 2. Appending first would make it point one too far.
  instance["light"] = m_RootJson["lights"].Size();
  if (!around.transformation.IsIdentity()) instance["matrix"] = ArrayOf(ToNumbers(around.transformation));
  VisJSONValue& light = Append(m_RootJson["lights"]);
  light["emissionColor"] = ArrayOf(Float3{1, 1, 1});
  light["emissionValue"] = around.value;
  light["type"] = lightTypeWords[sky.activation ? SkyLight : EnvironmentLight];
  if (sky.activation) {
    light["sun_direction"] = CoordinatesOf(sky.sunDirection);
    light["intensity"] = sky.intensity;
    light["altitude"] = sky.observerAltitude;
    return;
  }
  light["name"] = "environment0";
  if (const char* projection = WordOf(projectionWords, around.type)) light["projection"] = projection;
  if (const IVisTexturePtr image = Loaded(around.image)) SetTextureImage(image, light);
}

void SerializerCtx::WriteDirectionalLights(const QORVisAmbiance& ambiance, VisJSONValue& entry) {
  for (unsigned i = 0; i < ambiance.GetNumLights(); ++i) {
    QORVisAmbiance::Light source;
    ambiance.GetLight(i, source);
    // The light shines along the negative z axis of its frame; an identity frame gives (0, 0, -1).
    source.SetDirection(source.frame * QORMathDirectionf(0, 0, -1));
    VisJSONValue& instance = Append(entry["directionalLights"]);
    // As for the environment light, the size before the append is the number of the light added
    // below.
    instance["light"] = m_RootJson["lights"].Size();
    instance["castShadows"] = source.castShadows;
    if (source.axis == source.eCamera) instance["cameraAligned"] = true;
    instance["matrix"] = ArrayOf(ToNumbers(source.frame));
    VisJSONValue& light = Append(m_RootJson["lights"]);
    light["emissionColor"] = RGBOf(source.color);
    light["type"] = lightTypeWords[DirectionalLight];
    light["emissionValue"] = source.value;
  }
}

void SerializerCtx::WritePreconvolvedIBL(const QORVisAmbiance& ambiance) {
  constexpr char name[] = "EXT_IBL_Preconvolved";
  DeclareExtension(name, true);
  VisJSONValue& extension = m_RootJson["extensions"][name];
  QORVisAmbiance::EnvironmentLight around;
  ambiance.GetEnvironmentLight(around);
  const IVisTexturePtr texture = Loaded(around.image);
  // This holder owns the exported picture and lends it to both writers, whose generator
  // descriptions point to it. It has to live until the second one is done.
  const QORHolder<QORPixelImage> source(texture ? IVisTextureExporter::ExportOmitAlpha(texture) : nullptr);
  if (!source) return;
  WriteLambertLevel(extension, *source);
  WriteGGXLevels(extension, *source);
}

void SerializerCtx::WriteLambertLevel(VisJSONValue& extension, QORPixelImage& source) {
  int width, height;
  source.GetSize(width, height);
  // The height is a 64th of the source's width but at least 32: a width of 4096 gives 64, while
  // 1024 would give 16 and is raised to 32.
  const auto levels = Convolve({.source = &source,
                                .convolution = QOREnvMapGeneratorDesc::Lambert,
                                .height = std::max(32, width / 64),
                                .sampleCount = static_cast<int>(_settings.iblLambertParameter),
                                .levelCount = 1,
                                .steps = 16});
  if (levels.empty()) return;
  SetTextureImage(levels.front(), extension["Lambert"]);
  extension["Lambert"]["projection"] = "latlong";
}

void SerializerCtx::WriteGGXLevels(VisJSONValue& extension, QORPixelImage& source) {
  QOREnvMapGeneratorDesc description{.source = &source,
                                     .sampleCount = static_cast<int>(_settings.iblGGXParameter)};
  int width;
  // The generator works at the height of the source, which GetSize puts straight into the
  // description.
  source.GetSize(width, description.height);
  const auto levels = Convolve(description);
  // All levels or none: a chain that broke off early would assign the wrong roughness to the
  // levels it has.
  if (std::ssize(levels) != description.levelCount) return;
  VisJSONValue& glossy = extension["GGX"];
  // The first entry is level 1. Level 0 isn't among them, as the flag below tells the reader to
  // take the original image for it.
  for (const IVisTexturePtr& level : levels) {
    VisJSONValue& entry = Append(glossy["mips"]);
    entry["projection"] = "latlong";
    SetTextureImage(level, entry);
  }
  glossy["roughnessMapping"] = "LINEAR";
  glossy["useOriginalAsZero"] = true;
}
