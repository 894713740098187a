/*
 * Lists the members of the lighting blocks with their keys, ranges and codes, and works out
 * sampling counts and parameter groups. Each call of Fields builds a fresh vector of pointers into
 * its block, through which the static helpers of QORVisEnvBlock compare the block or exchange it
 * with a bag of parameters. The order of a list is the order of storage, and for the voxel block
 * it also decides which group a member belongs to. Renaming a key makes bags with the old name
 * count as lacking it, so the member would keep its present value.
 */
#include "ambiance/QORVisGlobalLightingData.h"

#include <algorithm>

namespace {

// Also indexed by enumerator, when SSAO picks its fallback, so each entry must stand at the
// position of its value: DynamicRadiusFromBE is 1 and is the second entry.
constexpr QORVisField::Code RadiusTypes[] = {
    {QORVisSSAOData::FixedRadius, 0, "QORVisSSAOData::FixedRadius"},
    {QORVisSSAOData::DynamicRadiusFromBE, 1, "QORVisSSAOData::DynamicRadiusFromBE"}};

}  // namespace

// Uniform light has no list of its own and uses this one as it is. The activation is marked
// NotRead, so its key serves for writing only.
QORVisFields QORVisGlobalIlluminationEnvData::Fields() {
  return {
      QORVisFieldOf(_activation, "Activation").With(QORVisField::NotRead),
      QORVisFieldOf(_coef, "Coef"),
      QORVisFieldOf(_color, "Color"),
      QORVisFieldOf(_automaticColor, "AutomaticColor"),
  };
}

QORVisFields QORVisFacticeLightsGIEnvData::Fields() {
  // The shared members come first, so they keep the same place in the order for both variants. The
  // call must name the base class: a plain Fields() would be dispatched back to this override and
  // recurse without end.
  return Join({QORVisGlobalIlluminationEnvData::Fields(),
               {
                   QORVisFieldOf(_kAmb, "AmbientCoef"),
                   QORVisFieldOf(_kAmbEye, "AmbientEyeCoef"),
                   QORVisFieldOf(_kAmbLight, "ActivationLightCoef"),
               }});
}

// The base class contributes no fields, so its two members are listed here. Dots in a key open
// levels: "Blur.EdgeDetection.Z.Ratio" lies three levels down, next to its Strength. A radius type
// outside the table, say 7, becomes DynamicRadiusFromBE. The third option has no key, so it takes
// part in comparison but is neither a parameter nor stored.
QORVisFields QORVisSSAOData::Fields() {
  return {
      QORVisFieldOf(_radiusType, "RadiusType").Coded(RadiusTypes, &RadiusTypes[DynamicRadiusFromBE]),
      QORVisFieldOf(_radius, "Radius"),
      QORVisFieldOf(_adaptativeRadius, "AdaptativeRadius.Activation"),
      QORVisFieldOf(_adaptativeMaxRadius, "AdaptativeRadius.Max"),
      QORVisFieldOf(_adaptativeMaxRadiusPixel, "AdaptativeRadius.MaxPixel"),
      QORVisFieldOf(_adaptativeMinRadius, "AdaptativeRadius.Min"),
      QORVisFieldOf(_adaptativeMinRadiusPixel, "AdaptativeRadius.MinPixel"),
      QORVisFieldOf(_aoMode, "AOMode"),
      QORVisFieldOf(_computeAOMode, "ComputeAOMode"),
      QORVisFieldOf(_shadowsColor, "ShadowsColor"),
      QORVisFieldOf(_attenuation, "Attenuation"),
      QORVisFieldOf(_contrast, "Contrast"),
      QORVisFieldOf(_power, "Power"),
      QORVisFieldOf(_randomKernelSize, "RandomeKernelSize"),
      QORVisFieldOf(_samplingQuality, "SamplingQuality"),
      QORVisFieldOf(_slotAngle, "SlotAngle"),
      QORVisFieldOf(_usePlane, "UsePlane"),
      QORVisFieldOf(_ignoreQualitySetting, "IgnoreQualitySetting").Ignored(),
      QORVisFieldOf(_blurMode, "Blur.Mode"),
      QORVisFieldOf(_blur, "Blur.Activation"),
      QORVisFieldOf(_blurLevel, "Blur.Level"),
      QORVisFieldOf(_blurEdgeDetectionFromZ, "Blur.EdgeDetection.Z.Ratio"),
      QORVisFieldOf(_blurEdgeDetectionFromZStrength, "Blur.EdgeDetection.Z.Strength"),
      QORVisFieldOf(_blurEdgeDetectionFromNormal, "Blur.EdgeDetection.Normal.Ratio"),
      QORVisFieldOf(_aoMapScale, "AOMapScale"),
      QORVisFieldOf(_linearZActivation, "LinearZActivation"),
      QORVisFieldOf(_mergeAOAndZ, "MergeAOAndZ"),
      QORVisFieldOf(_optimAOMode, "OptimAOMode"),
      QORVisFieldOf(_options[2]),
  };
}

// Only these two members count when blocks are compared or turned into parameters; the two
// inherited from the base aren't in the list.
QORVisFields QORVisHQAOData::Fields() {
  return {
      QORVisFieldOf(_power, "Power").Range(0, 10, 0.01f),
      QORVisFieldOf(_radius, "Radius").Range(0, 1000000, 1),
  };
}

// GetGroup cuts this list at _boundingBox and at _showVoxels, so a new member must go into the
// right stretch: the 12 before the first are visual, the 7 from there on are quality, and the 8
// from _showVoxels on are debug. State names stand in the order of the values they label: the
// default _size of 4 is "512", the side that GetVoxelSize computes for it.
QORVisFields QORVisVoxelAOData::Fields() {
  return {
      QORVisFieldOf(_color, "Color"),
      QORVisFieldOf(_power, "Power").Range(0, 10, 0.01f),
      QORVisFieldOf(_contrast, "Contrast").Range(0, 4, 0.01f),
      QORVisFieldOf(_offsetMultiplier, "OffsetMultiplier").Range(0, 10, 0.01f),
      QORVisFieldOf(_angleMultiplier, "AngleMultiplier").Range(0, 10, 0.01f),
      QORVisFieldOf(_distanceMultiplier, "DistanceMultiplier").Range(0, 10, 0.01f),
      QORVisFieldOf(_startDistanceMultiplier, "StartDistanceMultiplier").Range(0, 10, 0.01f),
      QORVisFieldOf(_radiusType, "RadiusType").States("Fixed;FromBE;"),
      QORVisFieldOf(_radius, "Radius").Range(0, 100, -1),
      QORVisFieldOf(_aoMin, "AOMin").Range(0, 1, 0.01f),
      QORVisFieldOf(_aoMax, "AOMax").Range(0, 1, 0.01f),
      QORVisFieldOf(_slotAngle, "SlotAngle").Range(0, 90, 0.1f),
      QORVisFieldOf(_boundingBox, "BoudindBox"),
      QORVisFieldOf(_updateEachFrame, "UpdateEachFrame"),
      QORVisFieldOf(_size, "Size").States("32;64;128;256;512;1024;"),
      QORVisFieldOf(_sampling, "Sampling").Range(2, 40),
      QORVisFieldOf(_mipmapMode, "MipmapMode").States("Default;TriLinear;TriLinearWithOcclusion;TriOcc;"),
      QORVisFieldOf(_voxelMode, "VoxelMode").States("Default;Derivative;ConervativeRaster;"),
      QORVisFieldOf(_disableMSAA, "DisableMSAA"),
      QORVisFieldOf(_showVoxels, "ShowVoxels"),
      QORVisFieldOf(_mip, "Mip").Range(0, 10),
      QORVisFieldOf(_zTest, "ZTest"),
      QORVisFieldOf(_debugAlpha, "DebugAlpha").Range(0, 1, 0.01f),
      QORVisFieldOf(_debugDirection, "DebugDirection").States("None;Ox;Oy;Oz;"),
      QORVisFieldOf(_debugColorMode, "DebugColorMode").States("TextureCoordinates;Value;"),
      QORVisFieldOf(_debugOccRef, "DebugOccRef"),
      QORVisFieldOf(_debugOccDirection, "DebugOccDirection").States("None;Ox;Oy;Oz;"),
  };
}

// Here the quality setting does count in comparisons, unlike in SSAO.
QORVisFields QORVisReflectedLightingData::Fields() {
  return {
      QORVisFieldOf(_usePlane, "UsePlane"),
      QORVisFieldOf(_ignoreQualitySetting, "IgnoreQualitySetting"),
  };
}

QORVisFields QORVisSSRData::Fields() {
  // Base members first, again by a qualified call to avoid endless recursion. Two blocks that
  // differ only in _radFromRoughMipsCount are equal, as that field is left out of the comparison.
  return Join({QORVisReflectedLightingData::Fields(),
               {
                   QORVisFieldOf(_rayDepthDiscontinuity, "RayDepthDiscontinuity"),
                   QORVisFieldOf(_rayMarchingPrecision, "RayMarchingPrecision"),
                   QORVisFieldOf(_rayZBias, "RayZBias"),
                   QORVisFieldOf(_radianceFromRoughness, "RadianceFromRoughness"),
                   QORVisFieldOf(_radFromRoughMipsCount, "RadFromRoughMipsCount").Ignored(),
                   QORVisFieldOf(_maxDepthResolutionX, "MaxDepthResolutionX"),
                   QORVisFieldOf(_maxDepthResolutionY, "MaxDepthResolutionY"),
                   QORVisFieldOf(_lowResDepthDivider, "LowResDepthDivider"),
                   QORVisFieldOf(_rayMarchingZHierarchy, "RayMarchingZHierarchy"),
                   QORVisFieldOf(_activeOnGround, "ActiveOnGround"),
                   QORVisFieldOf(_activeOnOpaque, "ActiveOnOpaque"),
                   QORVisFieldOf(_temporalFilter, "TemporalFilter"),
                   QORVisFieldOf(_rayBasedReprojection, "RayBasedReprojection"),
                   QORVisFieldOf(_pixelResolveJitter, "PixelResolveJitter"),
               }});
}

// Mode 0 has as many directions as samples: with the default quality 1 that is 16. Mode 1 reads
// the table, so quality 3 gives 16 and quality 0 gives 4. Other modes, and mode 1 with a quality
// above 3, give 8; the size is tested before the table is indexed.
unsigned QORVisSSAOData::GetNumAOSamplingDir() const {
  constexpr unsigned directions[] = {4, 8, 8, 16};
  if (_aoMode == 0) return GetNumAOSample();
  return _aoMode == 1 && _samplingQuality < std::size(directions) ? directions[_samplingQuality] : 8;
}

// Finds the borders of the groups by the address of a member, not by its value, so two flags that
// are both true aren't mistaken for each other. The cast is needed because a field holds a plain
// bool*, and the variants match only if both kind and address agree.
QORVisFields QORVisVoxelAOData::GetGroup(Parameters::Type group) const {
  const QORVisFields all = ConstFields();
  const auto from = [&all](const bool& member) {
    return std::ranges::find(all, QORVisField::Pointer(const_cast<bool*>(&member)), &QORVisField::value);
  };
  // The ranges are half open: the member that ends one group begins the next, so the three groups
  // cover the list without overlap.
  switch (group) {
    case Parameters::Visual:
      return {all.begin(), from(_boundingBox)};
    case Parameters::Quality:
      return {from(_boundingBox), from(_showVoxels)};
    case Parameters::Debug:
      return {from(_showVoxels), all.end()};
    case Parameters::All:
      return all;
  }
  // Reached for a number that is no group, such as 3. The empty list makes both parameter methods
  // do nothing.
  return {};
}

void QORVisVoxelAOData::GetParameters(QORVisParameters& parameters, Parameters::Type group) const {
  ToParameters(GetGroup(group), parameters);
}

// GetGroup is constant, yet its fields hold pointers to the real members, and writing through them
// is what changes this block. Members of other groups are untouched even if the bag has their
// keys.
void QORVisVoxelAOData::SetParameters(const QORVisParameters& parameters, Parameters::Type group) {
  FromParameters(GetGroup(group), parameters);
}
