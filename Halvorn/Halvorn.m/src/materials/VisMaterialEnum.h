#pragma once

#include <cstdint>

#include "System/QORExport.h"

class QORUnicodeString;

// The enumerations of physically based materials and of material applications.
class QOR_EXPORT VisMaterialEnum {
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
  // How the texture of a "Visu.Basic" material is combined with its colour.
  enum TextureFunction : int32_t {
    eTextureModulate = 0,
    eTextureBlend,
    eTextureDecal,
    eTextureReplace,
    NB_TEXTURE_FUNCTION
  };
  // Only drivers know what these mean.
  enum LightMapMode : uint32_t { eLightMapModeOff = 0, eLightMapModeOn = 1 };
  enum UVTrfSemantic : uint32_t { eUVTrfSemanticDefault = 0 };
  enum Property : uint32_t { ePropertyLightMapMode = 0 };

  VisMaterialEnum() = delete;

  // The names in documents. What is unknown is reported, and becomes the value 0 or the name "None".
  static void Convert(const QORUnicodeString& name, MappingOperator& out);
  static void Convert(const QORUnicodeString& name, UVSlot& out);
  static void Convert(MappingOperator value, QORUnicodeString& out);
  static void Convert(UVSlot iSlot, QORUnicodeString& out);
};
