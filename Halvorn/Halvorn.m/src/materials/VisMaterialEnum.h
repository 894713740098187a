#pragma once

#include <cstdint>

// The enumerations of material applications.
class VisMaterialEnum {
 public:
  // What a set of texture coordinates is used for.
  enum UVSlot : int32_t {
    eUVSlot_None = 0,
    eUVSlot_Default,
    eUVSlot_Lightmap,
    eUVSlot_Reserved,
    eUVSlot_Sticker,
    eUVSlot_Custom1,
    eUVSlot_Custom2,
    eUVSlot_Custom3,
    eUVSlot_Custom4,
    NB_UV_SLOTS
  };
  // Projections by which a driver makes texture coordinates.
  enum MappingOperator : uint32_t {
    eMappingNone = 0,
    eMappingPlanar,
    eMappingSpherical,
    eMappingSphericalNormalized,
    eMappingCubic,
    eMappingCylindrical,
    eMappingInfiniteCylindrical,
    eMappingInfiniteCylindricalNormalized,
    eMappingInfiniteCylindricalNormalizedAnglePreserving,
    NB_MAPPING_OPERATOR
  };
  // Only drivers know what these mean.
  enum LightMapMode : uint32_t { eLightMapModeOff = 0, eLightMapModeOn = 1 };
  enum UVTrfSemantic : uint32_t { eUVTrfSemanticDefault = 0 };
  enum Property : uint32_t { ePropertyLightMapMode = 0 };

  VisMaterialEnum() = delete;
};
