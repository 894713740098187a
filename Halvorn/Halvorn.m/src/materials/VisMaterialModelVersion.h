#pragma once

#include <array>
#include <cstdint>

#include "System/QORSysTypes.h"
#include "System/QORUnicodeString.h"

namespace VisMaterialModelVersion {

// The kinds of material models. Values are stored in files.
enum Type : int32_t {
  eInvalid = 0,
  eBasic,
  eSpecularGlossiness,
  eShaderOverride,
  eKVPBR,
  eQBKComplex,
  eQBKAnisotropicMetal,
  eQBKBasic,
  eQBKCarPaint,
  eQBKClearGlass,
  eQBKColoredGlass,
  eQBKDiamond,
  eQBKDiffuse,
  eQBKEmissive,
  eQBKFrostedGlass,
  eQBKPolishedMetal,
  eQBKPolishedPlastic,
  eQBKSatinatedMetal,
  eQBKSoftPlastic,
  eQBKTranslucent,
  eMIAComplex,
  eMIADiffuse,
  eMIADiamond,
  eMIAClearGlass,
  eMIAColoredGlass,
  eMIAFrostedGlass,
  eMIASoftPlastic,
  eMIAPolishedPlastic,
  eMIAPolishedMetal,
  eMIAAnisotropicMetal,
  eMIASatinatedMetal,
  eMIAReflectiveTranslucent,
  eMIPCarPaint,
  eMIPMetallicPaint,
  eXRiteCarPaint2,
  eMDLGeneric,
  NB_TYPES
};

// The versions of a kind's parameters, compared as numbers.
enum Release : int32_t { eNoRelease = 0, e17x = 4200, e19x = 4210, e20x = 4220, e21x = 4230, e22x = 4240 };

// Models of the family Visu are drawn as they are, the others through a translation.
enum Family : int32_t { eNoFamily = 0, eVisu, eQBK, eMIA, eXRite, eMDL };

// Names one material model. Label and family follow from its type and release.
class QOR_EXPORT TypeDesc {
 public:
  static const TypeDesc InvalidTypeDesc;
  // What the pool of models serves. Models of effects are made one for each effect, and are not among them.
  static const std::array<TypeDesc, 96> supportedMaterialModelVersions;

  constexpr TypeDesc() = default;
  constexpr TypeDesc(Type type, Release release) : _type(type), _release(release) {}
  // E_UNEXPECTED, and no change, for what is no label of a model.
  static HRESULT FromString(const QORUnicodeString& label, TypeDesc& desc);

  constexpr Type GetType() const { return _type; }
  constexpr Release GetRelease() const { return _release; }
  constexpr Family GetFamily() const {
    if (_type <= eInvalid || _type >= NB_TYPES) return eNoFamily;
    if (_type <= eKVPBR) return eVisu;
    if (_type <= eQBKTranslucent) return eQBK;
    if (_type <= eMIPMetallicPaint) return eMIA;
    return _type == eXRiteCarPaint2 ? eXRite : eMDL;
  }
  // The name in files, such as "Visu.KVPBR@22x".
  QORUnicodeString GetLabel() const { return GetLabelFromTypeRelease(_type, _release); }

  friend constexpr auto operator<=>(const TypeDesc&, const TypeDesc&) = default;

 private:
  static QORUnicodeString GetLabelFromTypeRelease(Type type, Release release);

  Type _type = eInvalid;
  Release _release = eNoRelease;
};

}  // namespace VisMaterialModelVersion
