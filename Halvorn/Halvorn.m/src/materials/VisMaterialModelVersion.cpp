/*
 * Translates between material model descriptions and their labels in files, and lists the
 * supported ones. Print is the only source of labels: GetLabel calls it directly, and FromString
 * finds a description by printing the known ones until one matches. A change to a label, a suffix
 * or IsSupported therefore affects both writing and reading, and stored labels that are no longer
 * printed can't be read.
 */
#include "materials/VisMaterialModelVersion.h"

#include <string>

namespace VisMaterialModelVersion {
namespace {

// Indexed by Type, so the order must be that of the enumeration.
constexpr const char* BaseLabels[NB_TYPES] = {"Invalid",
                                              "Visu.Basic",
                                              "Visu.SpecularGlossiness",
                                              "Visu.ShaderOverride",
                                              "Visu.KVPBR",
                                              "QBK.Complex",
                                              "QBK.AnisotropicMetal",
                                              "QBK.Basic",
                                              "QBK.CarPaint",
                                              "QBK.ClearGlass",
                                              "QBK.ColoredGlass",
                                              "QBK.Diamond",
                                              "QBK.Diffuse",
                                              "QBK.Emissive",
                                              "QBK.FrostedGlass",
                                              "QBK.PolishedMetal",
                                              "QBK.PolishedPlastic",
                                              "QBK.SatinatedMetal",
                                              "QBK.SoftPlastic",
                                              "QBK.Translucent",
                                              "MIA.Complex",
                                              "MIA.Diffuse",
                                              "MIA.Diamond",
                                              "MIA.ClearGlass",
                                              "MIA.ColoredGlass",
                                              "MIA.FrostedGlass",
                                              "MIA.SoftPlastic",
                                              "MIA.PolishedPlastic",
                                              "MIA.PolishedMetal",
                                              "MIA.AnisotropicMetal",
                                              "MIA.SatinatedMetal",
                                              "MIA.ReflectiveTranslucent",
                                              "MIP.CarPaint",
                                              "MIP.MetallicPaint",
                                              "XRite.CarPaint2",
                                              "MDL.Generic"};

// The number of pairs accepted here must stay equal to the array size in the header: 30 types of
// the default case with 3 releases each, 3 for eKVPBR and 1 each for eBasic, eXRiteCarPaint2 and
// eMDLGeneric make 96.
constexpr bool IsSupported(Type type, Release release) {
  switch (type) {
    case eBasic:
      return release == e19x;
    case eShaderOverride:
      return false;
    case eKVPBR:
      return release == e19x || release == e21x || release == e22x;
    case eXRiteCarPaint2:
      return release == e20x;
    case eMDLGeneric:
      return release == e21x;
    default:
      return release == e17x || release == e19x || release == e21x;
  }
}

// Runs at compile time, where one pair too many makes at() fail the build. One too few would go
// unnoticed and leave an invalid description at the end. The result is sorted by type, then by
// release.
constexpr auto ListSupported() {
  std::remove_const_t<decltype(TypeDesc::supportedMaterialModelVersions)> versions;
  size_t count = 0;
  for (int type = eBasic; type < NB_TYPES; ++type) {
    for (const Release release : {e17x, e19x, e20x, e21x, e22x})
      if (IsSupported(Type{type}, release)) versions.at(count++) = {Type{type}, release};
  }
  return versions;
}

// Releases e19x and e20x have no suffix. eSpecularGlossiness differs twice: without a release it
// gets "@17x", and with e22x it gets none, so several of its descriptions share a label. Among the
// supported ones each label is unique.
const char* GetSuffix(Type type, Release release) {
  if (release == eNoRelease && type != eSpecularGlossiness) return "";
  if (release <= e17x) return "@17x";
  if (release == e21x) return "@21x";
  return release == e22x && type != eSpecularGlossiness ? "@22x" : "";
}

std::string Print(Type type, Release release) {
  // Up to e19x this type has a label of its own; later it follows the table, as in
  // "Visu.KVPBR@21x". The plain "Visu.KVPBR" is thus the label of no supported model.
  if (type == eKVPBR && release <= e19x) return "Visu.EVisuPBR";
  // A type out of range prints as "Invalid" instead of reading past the table.
  return std::string(BaseLabels[type > eInvalid && type < NB_TYPES ? type : eInvalid]) +
         GetSuffix(type, release);
}

}  // namespace

// Both constants are initialized at compile time, so the initializers of other static objects can
// use them in whatever order they run.
constinit const TypeDesc TypeDesc::InvalidTypeDesc;
constinit const std::array<TypeDesc, 96> TypeDesc::supportedMaterialModelVersions = ListSupported();

QORUnicodeString TypeDesc::GetLabelFromTypeRelease(Type type, Release release) {
  return QORUnicodeString(Print(type, release));
}

HRESULT TypeDesc::FromString(const QORUnicodeString& label, TypeDesc& desc) {
  const std::string_view text(label.ConvertToChar(), label.GetLengthInByte());
  // Writes to desc only on a match, which keeps it unchanged on failure. The comparison is exact,
  // including case.
  const auto takes = [&](const TypeDesc& known) {
    if (Print(known._type, known._release) != text) return false;
    desc = known;
    return true;
  };
  for (const TypeDesc& known : supportedMaterialModelVersions)
    if (takes(known)) return S_OK;
  // Not in the list, as the pool doesn't serve it, but its label "Visu.ShaderOverride" must still
  // be readable.
  return takes({eShaderOverride, e19x}) ? S_OK : E_UNEXPECTED;
}

}  // namespace VisMaterialModelVersion
