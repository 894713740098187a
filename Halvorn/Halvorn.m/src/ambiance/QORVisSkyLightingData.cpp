/*
 * Describes the blocks of sky lighting as lists of fields, and works out how the filtering of
 * procedural maps is spread over frames and mip levels. The lists point at the members themselves,
 * so a list must not outlive its object. The general SetParameters runs over the virtual Fields(),
 * so it reaches the members of a derived block too. The overrides here save what must not change,
 * call it, and put the saved values back.
 */
#include "ambiance/QORVisSkyLightingData.h"

#include <bit>

#include "System/QORGetEnv.h"

QORVisFields QORVisBaseIBLData::Fields() {
  // Stored values are found by these key texts, not by the names of the members: under a changed
  // key, older values would no longer be read.
  return {
      QORVisFieldOf(_specularScaleFactor, "SpecularScaleFactor"),
      QORVisFieldOf(_diffuseScaleFactor, "DiffuseScaleFactor"),
      QORVisFieldOf(_transfoMatrix, "TransfoMatrix").With(QORVisField::ComparedAsIdentity),
      QORVisFieldOf(_correctionType, "CorrectionType").States("None;Box;Cylinder;Sphere;CutSphere;"),
      QORVisFieldOf(_correctionShapeSize, "CorrectionShapeSize").ComparedIf(_correctionType),
      QORVisFieldOf(_correctionShapeSpace, "CorrectionShapeSpace")
          .With(QORVisField::ComparedAsIdentity)
          .ComparedIf(_correctionType),
      QORVisFieldOf(_correctionLinkShape, "CorrectionLinkShape")
          .States("ModelBE;Ground;")
          .ComparedIf(_correctionType),
      QORVisFieldOf(_correctionLinkShotPos, "CorrectionLinkShotPos")
          .States("ModelBE;Ground;")
          .ComparedIf(_correctionType),
      QORVisFieldOf(_correctionShotPosLinkScale, "CorrectionShotPosLinkScale").ComparedIf(_correctionType),
  };
}

// Each map appears as the name of a file, with a key, and as a loaded texture, without one. The
// streamer neither reads nor writes a texture field.
QORVisFields QORVisIBLData::Fields() {
  return Join({{
                   QORVisFieldOf(_diffuseMap, "DiffuseMap"),
                   QORVisFieldOf(_specularMap, "SpecularMap"),
                   QORVisFieldOf(_diffuseTexture),
                   QORVisFieldOf(_specularTexture),
               },
               QORVisBaseIBLData::Fields()});
}

QORVisFields QORVisProceduralIBLData::Fields() {
  return Join({{
                   QORVisFieldOf(_diffuseSize, "DiffuseSize"),
                   QORVisFieldOf(_diffuseSamples, "DiffuseSamples"),
                   QORVisFieldOf(_specularSize, "SpecularSize"),
                   QORVisFieldOf(_specularSamples, "SpecularSamples"),
                   QORVisFieldOf(_sampling, "Sampling").States("Normal;Filtered;"),
                   QORVisFieldOf(_maxIntensity, "MaxIntensity"),
                   QORVisFieldOf(_inputType, "InputType").States("LatLong;CubeMap;"),
                   QORVisFieldOf(_inputMap, "InputMap"),
                   QORVisFieldOf(_shootPosition, "ShootPosition"),
                   QORVisFieldOf(_regenerate),
                   QORVisFieldOf(_inputTexture),
               },
               QORVisBaseIBLData::Fields()});
}

QORVisFields QORVisEnvMapData::Fields() {
  // Dots in a key separate levels of the store, so Texture and Size of the cube map both lie in
  // Reflection.CubeMap.
  return {
      QORVisFieldOf(_mode, "Mode"),
      QORVisFieldOf(_ambientColor, "Color.Ambient"),
      QORVisFieldOf(_diffuseColor, "Color.Diffuse"),
      QORVisFieldOf(_specularColor, "Color.Specular"),
      QORVisFieldOf(_cubeMap, "Reflection.CubeMap.Texture"),
      QORVisFieldOf(_sphereMap, "Reflection.SphereMap"),
      QORVisFieldOf(_diffuseCubeMap, "DiffuseCubeMap"),
      QORVisFieldOf(_cubeMapSize, "Reflection.CubeMap.Size"),
      QORVisFieldOf(_transfoMatrix, "TransfoMatrix"),
  };
}

QORVisFields QORVisMediaSkyScatteringData::Fields() {
  // Heights are in millimetres: the default atmosphereHeight of 1e8 is 100 km, hR of 8e6 is 8 km
  // and hM of 1.2e6 is 1.2 km.
  return {
      QORVisFieldOf(atmosphereHeight, "atmosphereHeight"),
      QORVisFieldOf(sunScatteringIntensity, "sunScatteringIntensity"),
      QORVisFieldOf(hM, "hM"),
      QORVisFieldOf(betaM, "betaM"),
      QORVisFieldOf(mieG, "mieG"),
      QORVisFieldOf(hR, "hR"),
      QORVisFieldOf(betaR, "betaR"),
      QORVisFieldOf(averageGroundReflectance, "averageGroundReflectance"),
      QORVisFieldOf(reflectedLightAttenuation, "reflectedLightAttenuation"),
      QORVisFieldOf(nightHazeColor, "nightHazeColor"),
      QORVisFieldOf(nightHazeSkyIntensity, "nightHazeSkyIntensity"),
      QORVisFieldOf(nightHazeSkyPower, "nightHazeSkyPower"),
      QORVisFieldOf(nightHazeFogIntensity, "nightHazeFogIntensity"),
      QORVisFieldOf(skyTransmittance, "skyTransmittance").Ignored(),
      QORVisFieldOf(skyIrradiance, "skyIrradiance").Ignored(),
      QORVisFieldOf(skyInScatter, "skyInScatter").Ignored(),
      QORVisFieldOf(transmittanceTexture),
      QORVisFieldOf(irradianceTexture),
      QORVisFieldOf(inScatterTexture),
  };
}

bool QORVisBaseIBLData::AreLocalReflectionsActivated() {
  return QORGetEnv("QORVISAMBIANCE_ACTIVATE_LOCAL_REFLECTIONS");
}

void QORVisBaseIBLData::SetParameters(const QORVisParameters& parameters) {
  // The general call may overwrite the size, so it is saved first. Without local reflections the
  // block keeps the size it had, which need not be the default.
  const QORMathVectorf size = _correctionShapeSize;
  QORVisSkyLightingData::SetParameters(parameters);
  if (!AreLocalReflectionsActivated()) _correctionShapeSize = size;
}

void QORVisProceduralIBLData::SetParameters(const QORVisParameters& parameters) {
  const QORString map = _inputMap;
  const QORMathPoint position = _shootPosition;
  QORVisBaseIBLData::SetParameters(parameters);
  // _inputType is the new one by now, so the parameters themselves decide which value counts. With
  // LatLong a position given along with the map is dropped, and the former one stays.
  if (_inputType == Shot)
    _inputMap = map;
  else
    _shootPosition = position;
}

// The defaults give 512 * 512 * 512 = 2^27 samples for the specular map, hence 64 frames, and 32 *
// 32 * 16384 = 2^24 for the diffuse one, hence 8. Fractions are cut off. The square is taken in 32
// bits, so size has to stay below 65536.
int64_t QORVisProceduralIBLData::_ComputeDeferredNumStep(uint32_t size, uint32_t samples) {
  constexpr float SamplesPerFrame = 1 << 21;
  const float work = static_cast<float>(size * size) * static_cast<float>(samples);
  return work <= SamplesPerFrame ? 1 : static_cast<int64_t>(work / SamplesPerFrame);
}

unsigned QORVisProceduralIBLData::ComputeSpecularMipLevel() const {
  constexpr unsigned Most = 8;
  // A size of 512 has a bit width of 10 and gives level 8, the highest; 256 gives 7 and 2 gives 0.
  // Widths below 2 are handled apart, because the unsigned subtraction would wrap.
  const unsigned levels = std::bit_width(_specularSize);
  return levels < 2 ? Most : std::min(levels - 2, Most);
}
