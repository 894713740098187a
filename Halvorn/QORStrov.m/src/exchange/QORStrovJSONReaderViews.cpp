// The sections that say how a scene is lit and seen.

#include "System/QORCheck.h"
#include "System/QORString.h"
#include "environment/QORVisInfiniteEnvironmentFactory.h"
#include "exchange/QORStrovJSONReaderHelper.h"

using namespace strov;
using Helper = QORStrovJSONReaderHelper;

// Formats without lights and cameras succeed at once, without a look at the section. In the others
// it is mandatory, and ReadLightInstance reads its entries. The sections of lights, cameras and
// render frames follow the same pattern.
bool Helper::ReadLightInstances() {
  return !HasLightsAndCameras(m_FormatVersion) ||
         ReadSection("lightInstances", Mandatory, m_StrxTemplate.m_LightInstances,
                     &Helper::ReadLightInstance);
}

// Fails only for an entry that is no object. What the getters return isn't looked at, so a missing
// member doesn't fail the entry here.
bool Helper::ReadLightInstance(Json entry, QORStrovLightInstanceRecord& instance) {
  if (!entry.IsObject()) return false;
  GetInt(entry, "light", instance.m_Light, Mandatory);
  GetBool(entry, "castShadows", instance.m_CastShadows);
  GetFloatArray(entry, "matrix", instance.m_Matrix);
  GetBool(entry, "cameraAligned", instance.m_CameraAligned);
  return true;
}

bool Helper::ReadLights() {
  return !HasLightsAndCameras(m_FormatVersion) ||
         ReadSection("lights", Mandatory, m_StrxTemplate.m_Lights, &Helper::ReadLight);
}

bool Helper::ReadLight(Json entry, QORStrovLightRecord& light) {
  if (!entry.IsObject()) return false;
  // Read first, since the type chooses the fields that the sizes go to. A disk light with "radius"
  // 0.5 sets m_DiskRadius and leaves m_TubeRadius and m_SphereRadius as they were. Types other
  // than the four below take no size.
  GetWord(entry, "type", lightTypeWords, light.m_Type, Mandatory);
  if (light.m_Type == TubeLight) {
    GetFloat(entry, "width", light.m_TubeWidth);
    GetFloat(entry, "radius", light.m_TubeRadius);
  } else if (light.m_Type == RectangleLight) {
    GetFloat(entry, "width", light.m_Width);
    GetFloat(entry, "height", light.m_Height);
  } else if (light.m_Type == SphereLight) {
    GetFloat(entry, "radius", light.m_SphereRadius);
  } else if (light.m_Type == DiskLight) {
    GetFloat(entry, "radius", light.m_DiskRadius);
  }
  GetString(entry, "name", light.m_Name);
  GetFloatArray(entry, "emissionColor", light.m_EmissionColor);
  GetFloat(entry, "emissionValue", light.m_EmissionValue);
  GetFloat(entry, "cutoffAngle", light.m_CutoffAngle);
  GetFloat(entry, "falloffAngle", light.m_FalloffAngle);
  GetInt(entry, "image", light.m_Image);
  GetString(entry, "projection", light.m_Projection);
  GetWord(entry, "emissionMode", emissionModeWords, light.m_EmissionMode);
  GetFloatArray(entry, "sun_direction", light.m_SunDirection);
  GetFloat(entry, "intensity", light.m_Intensity);
  GetFloat(entry, "altitude", light.m_Altitude);
  return true;
}

bool Helper::ReadCameras() {
  return !HasLightsAndCameras(m_FormatVersion) ||
         ReadSection("cameras", Mandatory, m_StrxTemplate.m_Cameras, &Helper::ReadCamera);
}

bool Helper::ReadCamera(Json entry, QORStrovCameraRecord& camera) {
  if (!entry.IsObject()) return false;
  GetString(entry, "name", camera.m_Name);
  GetWord(entry, "type", cameraTypeWords, camera.m_Type);
  // Whatever isn't Camera2D goes this way, where no member is mandatory. The type must be set by
  // now, as Read3DCamera tests it again.
  if (camera.m_Type != Camera2D) {
    Read3DCamera(entry, camera);
    // Has to follow Read3DCamera, because a tone mapper writes to m_Exposure as well: with
    // "exposure" 1 in the camera and 2 in its tone mapper, the camera ends up with 2.
    ReadPostEffects(entry, camera);
    return true;
  }
  GetDoubleArray(entry, "matrix", camera.m_Matrix, Mandatory);
  GetFloat(entry, "zoom", camera.m_Zoom, Mandatory);
  GetFloat(entry, "zoomRatio", camera.m_ZoomRatio, Mandatory);
  GetString(entry, "zoomType", camera.m_ZoomType, Mandatory);
  GetFloatArray(entry, "origin", camera.m_Origin, Mandatory);
  return true;
}

void Helper::Read3DCamera(Json entry, QORStrovCameraRecord& camera) {
  GetDoubleArray(entry, "matrix", camera.m_Matrix);
  GetBool(entry, "autoNearFar", camera.m_AutoNearFar);
  GetFloatArray(entry, "nearFar", camera.m_NearFar);
  GetFloatArray(entry, "sensorSize", camera.m_SensorSize);
  GetFloatArray(entry, "sensorShift", camera.m_SensorShift);
  GetFloat(entry, "sensitivity", camera.m_Sensitivity);
  GetFloat(entry, "exposure", camera.m_Exposure);
  GetFloat(entry, "shutterSpeed", camera.m_ShutterSpeed);
  // An orthographic camera has a scale in place of a lens, so the members below aren't read for
  // it, and the two flags among them keep the values of the record.
  if (camera.m_Type == Orthographic) {
    GetFloatArray(entry, "scale", camera.m_Scale);
    return;
  }
  GetFloat(entry, "focalLength", camera.m_FocalLength);
  // The flag keeps whether the document gave a distance, which the number alone can't tell from a
  // default.
  camera.m_HasFocusDistance = GetFloat(entry, "focusDistance", camera.m_FocusDistance);
  GetFloat(entry, "aperture", camera.m_Aperture);
  GetInt(entry, "blades", camera.m_Blades);
  GetFloat(entry, "bladeRotation", camera.m_BladeRotation);
  camera.m_HasProjectionDir = GetFloatArray(entry, "projectionDir", camera.m_ProjectionDir);
}

void Helper::ReadToneMapper(Json entry, QORStrovCameraRecord& camera) {
  std::string type;
  // A camera without a tone mapper has no type here and leaves before the check, so nothing is
  // reported for it. Any other type than "Photographic" is reported, and m_ToneMapper and the
  // exposure stay as they are.
  if (!GetString(entry, "type", type) ||
      !QORCheckTrue(type == "Photographic", "Strov 3.2 spec supports only Photographic ToneMapper type"))
    return;
  QORStrovToneMapperRecord& mapper = camera.m_ToneMapper.emplace();
  mapper.m_Type = Photographic;
  GetFloat(entry, "crushBlack", mapper.m_CrushBlack);
  GetFloat(entry, "burnHighlight", mapper.m_BurnHighlight);
  GetFloat(entry, "saturation", mapper.m_Saturation);
  GetFloatArray(entry, "colorCorrection", mapper.m_ColorCorrection);
  GetFloat(entry, "exposure", camera.m_Exposure);
}

void Helper::ReadPostEffects(Json entry, QORStrovCameraRecord& camera) {
  GetFloat(entry, "gammaCorrection", camera.m_GammaCorrection);
  ReadToneMapper(entry["toneMapper"], camera);
  // Being there is enough to switch the effect on: an empty object gives a bloom with the defaults
  // of its record. Without the member m_Bloom isn't touched. Autoexposure works alike.
  if (Json bloom = entry["bloom"]; !bloom.IsNULL()) {
    camera.m_Bloom = QORStrovCameraRecord::Bloom();
    GetFloat(bloom, "intensity", camera.m_Bloom->intensity);
    GetFloat(bloom, "lightThreshold", camera.m_Bloom->lightThreshold);
  }
  // The argument is made before GetFloat runs, so vignetting is set even if the entry has no
  // "power".
  if (Json vignetting = entry["vignetting"]; !vignetting.IsNULL())
    GetFloat(vignetting, "power", camera.m_Vignetting.emplace());
  GetInt(entry, "colorGrading", camera.m_ColorGrading);
  if (Json exposure = entry["autoexposure"]; !exposure.IsNULL()) {
    camera.m_AutoExposure = QORStrovCameraRecord::AutoExposure();
    GetBool(exposure, "autoexposure", camera.m_AutoExposure->enabled);
    GetFloat(exposure, "clampMin", camera.m_AutoExposure->clampMin);
    GetFloat(exposure, "clampMax", camera.m_AutoExposure->clampMax);
    GetInt(exposure, "regionOfInterest", camera.m_AutoExposure->regionOfInterest);
  }
}

bool Helper::ReadRenderFrames() {
  return !HasLightsAndCameras(m_FormatVersion) ||
         ReadSection("renderFrames", Mandatory, m_StrxTemplate.m_RenderFrames, &Helper::ReadRenderFrame);
}

bool Helper::ReadRenderFrame(Json entry, QORStrovRenderFrameRecord& frame) {
  if (!entry.IsObject()) return false;
  GetString(entry, "name", frame.m_Name);
  GetInt(entry, "camera", frame.m_Camera, Mandatory);
  GetFloatArray(entry, "resolution", frame.m_Resolution);
  GetString(entry, "layer", frame.m_Layer);
  return true;
}

// Unlike an ambiance, the active frame must be there once the format has lights and cameras;
// without it the reading fails.
bool Helper::ReadActiveRenderFrame() {
  if (!HasLightsAndCameras(m_FormatVersion)) return true;
  Json frame = GetObjectMember(m_ManifestRoot, "activeRenderFrame");
  return !frame.IsNULL() && ReadIntElement(frame, m_StrxTemplate.m_ActiveRenderFrame);
}

bool Helper::ReadAmbiance() {
  Json entry = m_ManifestRoot["ambiance"];
  // An ambiance is optional in every format, so a manifest without one is no failure, and
  // m_pAmbiance stays null.
  if (!HasLightsAndCameras(m_FormatVersion) || !entry) return true;
  QORCheckTrue(m_StrxTemplate.m_pAmbiance == nullptr);
  m_StrxTemplate.m_pAmbiance = std::make_unique<QORStrovAmbianceRecord>();
  // The template owns the record from here on. If a section below fails, the record stays there
  // with what was read so far.
  QORStrovAmbianceRecord& ambiance = *m_StrxTemplate.m_pAmbiance;
  ambiance.m_Name = entry["name"].AsString();
  ambiance.m_IsPredefined =
      QORVisInfiniteEnvironmentFactory::IsAPredefinedAmbiance(ambiance.m_Name.c_str(), "All");
  // The name is all that counts for a predefined ambiance; a transform, background or lights
  // beside it are ignored.
  if (ambiance.m_IsPredefined) return true;
  GetFloatArray(entry, "transform", ambiance.m_Transform);
  // Stops at the first section that fails. The render settings come last and can't fail.
  if (!ReadBackground(entry["background"], ambiance) ||
      !ReadBackgroundGeometry(entry["backgroundGeometry"], ambiance) ||
      !ReadGround(entry["ground"], ambiance) || !ReadAmbianceLights(entry, ambiance))
    return false;
  ReadRenderSettings(entry["renderSettings"], ambiance);
  return true;
}

bool Helper::ReadBackground(Json entry, QORStrovAmbianceRecord& ambiance) {
  // A missing background is fine, but one that is there and is no object fails. The geometry and
  // the ground keep the same rule.
  if (!entry.IsObject()) return !entry;
  // A missing or unknown word gives NoBackground, for which no colors are read.
  const int type = ambiance.m_BackgroundType =
      CodeOf(backgroundTypeWords, entry["type"].AsString(), NoBackground);
  Json colors = entry["colors"];
  if (!colors.IsNULL() && !colors.IsArray()) return false;
  // The type, not the length of the array, says how many colors are read. A Gradient with three
  // colors uses the first two.
  const int count = type == ColorBackground ? 1 : type == Gradient ? 2 : type == GradientWithHorizon ? 4 : 0;
  for (int i = 0; i < count; ++i) {
    Json color = colors[i];
    // A color that is missing keeps the value of the record: a Gradient with one color sets only
    // m_BackgroundColors[0]. An entry that is there but is no array fails.
    if (!color) continue;
    if (!color.IsArray()) return false;
    ambiance.m_BackgroundColors[i] = {color[0].AsFloat(), color[1].AsFloat(), color[2].AsFloat(),
                                      color[3].AsFloat()};
  }
  GetFloat(entry, "horizonHeight", ambiance.m_HorizonHeight);
  GetInt(entry, "image", ambiance.m_BackgroundImage);
  // The present value is also the fallback, so a missing or unknown word changes nothing.
  ambiance.m_SizeScaling = CodeOf(sizeScalingWords, entry["sizeScaling"].AsString(), ambiance.m_SizeScaling);
  GetFloat(entry, "intensity", ambiance.m_BackgroundIntensity);
  return true;
}

bool Helper::ReadBackgroundGeometry(Json entry, QORStrovAmbianceRecord& ambiance) {
  if (!entry.IsObject()) return !entry;
  ambiance.m_BackgroundGeometryType = entry["type"].AsString();
  GetFloat(entry, "size", ambiance.m_BackgroundGeometrySize);
  GetFloatArray(entry, "shootPosition", ambiance.m_ShootPosition);
  return true;
}

bool Helper::ReadGround(Json entry, QORStrovAmbianceRecord& ambiance) {
  if (!entry.IsObject()) return !entry;
  ambiance.m_GroundType = entry["type"].AsString();
  GetFloat(entry, "height", ambiance.m_GroundHeight);
  // The type is kept as text and compared exactly. A ground of another type gets only its type and
  // height.
  if (ambiance.m_GroundType == "transparent") {
    GetFloat(entry, "reflectivity", ambiance.m_Reflectivity);
    GetFloat(entry, "glossiness", ambiance.m_Glossiness);
    GetFloat(entry, "shadowIntensity", ambiance.m_ShadowIntensity);
  } else if (ambiance.m_GroundType == "physical") {
    GetInt(entry, "material", ambiance.m_GroundMaterial);
  }
  return true;
}

// Takes the whole ambiance, since both kinds of lights are its direct members. Only
// "directionalLights" can fail it, by being there without being an array.
bool Helper::ReadAmbianceLights(Json entry, QORStrovAmbianceRecord& ambiance) {
  if (Json light = entry["environmentLight"]; !light.IsNULL())
    ReadLightInstance(light, ambiance.m_EnvironmentLight.emplace());
  Json lights = entry["directionalLights"];
  if (!lights.IsArray()) return !lights;
  // Each instance is appended before it is read, so the list gets one for each element of the
  // array, in the same order.
  for (unsigned i = 0; i < lights.Size(); ++i)
    ReadLightInstance(lights[i], ambiance.m_DirectionalLights.emplace_back());
  return true;
}

// Returns nothing, as all settings are optional: what the document lacks stays as the record has
// it.
void Helper::ReadRenderSettings(Json entry, QORStrovAmbianceRecord& ambiance) {
  Json occlusion = entry["ambientOcclusion"];
  GetBool(occlusion, "activation", ambiance.m_AOActivation);
  GetFloat(occlusion, "radius", ambiance.m_AORadius);
  GetFloat(occlusion, "intensity", ambiance.m_AOIntensity);
  GetBool(entry["reflection"], "activation", ambiance.m_ReflectionActivation);
}
