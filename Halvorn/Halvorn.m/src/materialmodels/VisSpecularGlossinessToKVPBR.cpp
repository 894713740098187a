// From a specular-glossiness material to a KVPBR one.
#include <algorithm>
#include <numbers>

#include "base/QORVisBaseEnv.h"
#include "materialmodels/VisMaterialPerformanceTranslator.h"
#include "materialmodels/l_VisKVPBRModel.h"
#include "materialmodels/l_VisSpecularGlossinessModel.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "textures/IVisTexture.h"

namespace {

using From = l_VisSpecularGlossinessModel;
using To = l_VisKVPBRModel;
using namespace VisMaterialPerformanceTranslator;
using namespace VisMaterialValues;

// Works for one run of UpdatePerformanceMaterial. It keeps references to both materials and owns
// neither, so it must not outlive them. Values are converted here on the CPU, while textures keep
// their texels and are adapted through the multiplier and addend of the target's modifier.
class Translation {
 public:
  Translation(const VisMaterial& input, VisMaterial& output) : _input(input), _output(output) {}

  void TranslateSurface() const {
    SetFloat(_output, Id(To::eMetallic), 0);
    // At an infinite index of refraction Fresnel reflection is full at every angle, which leaves
    // the specular tint below to set the reflectance.
    SetFloat(_output, Id(To::eIOR), VisMaterialKind::Infinite);
    PassColor(From::eFresnelCoefficient, To::eSpecularTint, Color(From::eFresnelCoefficient));
    for (const auto& [from, to] : {std::pair(From::eOpacity, To::eCutoutOpacity),
                                   {From::eTransparency, To::eTransparency},
                                   {From::eAnisotropy, To::eAnisotropy},
                                   {From::eAnisotropyAngle, To::eAnisotropyRotation}})
      PassFloat(from, to, Float(from));
    const float t = Float(From::eTransparency);
    // Blends the diffuse colour towards white as transparency grows: a channel of 0.2 at
    // transparency 0.5 becomes 0.2 * 0.5 + 0.5 = 0.6. Only the value is blended; the modifier and
    // the texture pass with factor 1.
    PassColor(From::eDiffuse, To::eAlbedo, Color(From::eDiffuse) * (1 - t) + QORMathVectorf(t, t, t));
  }

  void TranslateRoughness() const {
    // Static, so the debug mode is read on the first call and later changes to it have no effect.
    static const bool forcesHighlight =
        QORVisBaseEnv::GetVisMaterialDebugMode("SpecGlossToKVPBR_ForceHighlt");
    // The cap keeps roughness at 0.025 or more, but it acts on the value only, not on texels.
    const float glossiness =
        forcesHighlight ? std::min(Float(From::eGlossiness), 0.975f) : Float(From::eGlossiness);
    // Texels can't be inverted in place, so the modifier does it: with -1 and 1 a glossiness texel
    // of 0.8 gives roughness 0.2. Without a texture the value is already inverted and the modifier
    // passes with 1 and 0.
    const bool invertsTexels = HasTexture(From::eGlossiness);
    PassFloat(From::eGlossiness, To::eRoughness, 1 - glossiness, invertsTexels ? -1 : 1,
              invertsTexels ? 1 : 0);
  }

  void TranslateNormals() const {
    static const bool inverts = QORVisBaseEnv::GetVisMaterialDebugMode("SpecGlossToKVPBR_InvertNormY");
    const int positiveY = GetInt(_input, Id(From::eNormalMapConventionPositiveY), 1);
    // The scale goes into X and Y while Z keeps factor 1. The sign of Y follows the convention
    // flag: scale 0.5 gives (0.5, 0.5, 1) for flag 1 and (0.5, -0.5, 1) for flag 0, and the debug
    // mode swaps the two.
    const float s = Float(From::eBumpScale);
    PassTexture(From::eNormalMap, To::eNormal);
    TranslateMADModifier3f(_input, _output, Id(From::eNormalMap), Id(To::eNormal),
                           {s, (inverts ? 1 - positiveY : positiveY) ? s : -s, 1}, {0, 0, 0});
  }

  void TranslateEmission() const {
    constexpr float Pi = std::numbers::pi_v<float>;
    const QORMathVectorf e = Color(From::eEmissive);
    const bool isTextured = HasTexture(From::eEmissive);
    PassColor(From::eEmissive, To::eEmissionColor, e * (Pi / 2), isTextured ? Pi : 1);
    // A switch of 0 or 1. Black without a texture gives 0, which l_VisKVPBRModel::IsEmissive needs
    // to call the material not emissive.
    SetFloat(_output, Id(To::eEmissionValue), isTextured || e.x + e.y + e.z > 0);
  }

  void TranslateFlakes() const {
    if (!GetInt(_input, Id(From::eFlakes))) return;
    PassColor(From::eFlakesColor, To::eFlakeColor, Color(From::eFlakesColor));
    // Maps 0 to 1 onto 0.25 to 0.45, so 0.5 becomes 0.35.
    PassFloat(From::eFlakesRoughness, To::eFlakeRoughness,
              Float(From::eFlakesRoughness) * 0.19999999f + 0.25f);
    // The size value is fixed; the input's scale contributes its modifier and texture, not its
    // number.
    PassFloat(From::eFlakesScale, To::eFlakeSize, 0.5f);
    PassFloat(From::eFlakesDensity, To::eFlakeCoverage, Float(From::eFlakesDensity) * 0.5f + 0.25f);
  }

  void TranslateSheen() const {
    // The bias is multiplied into the value alone, since no modifier is translated here.
    SetColor(_output, Id(To::eSheenColor), Color(From::eEdgeColor) * Float(From::eEdgeColorBias));
    PassTexture(From::eEdgeColor, To::eSheenColor);
  }

  // Where the input can have one.
  void PassTexture(From::Parameter from, To::Parameter to) const {
    bool texturable = false;
    _input.IsParameterTexturable(Id(from), texturable);
    if (texturable) TranslateTexture(_input, _output, Id(from), Id(to));
  }

 private:
  // Enumerators are not parameter indices, so each goes through the letter of its own material.
  // The two overloads keep input and output from being mixed up.
  int Id(From::Parameter from) const { return _input.GetMaterialModel()->GetLetter()->GetId(from); }
  int Id(To::Parameter to) const { return _output.GetMaterialModel()->GetLetter()->GetId(to); }
  float Float(From::Parameter from) const { return GetFloat(_input, Id(from)); }
  QORMathVectorf Color(From::Parameter from) const { return GetColor(_input, Id(from)); }
  // Of either kind: both pass.
  bool HasTexture(From::Parameter from) const { return GetDrawnTexture(_input, Id(from)) != nullptr; }

  // The value is written as given: factor and addend reach only the modifier, so a caller has to
  // apply the matching conversion to the value itself.
  void PassFloat(From::Parameter from, To::Parameter to, float value, float factor = 1,
                 float addend = 0) const {
    SetFloat(_output, Id(to), value);
    TranslateMADModifier1f(_input, _output, Id(from), Id(to), factor, addend);
    PassTexture(from, to);
  }

  void PassColor(From::Parameter from, To::Parameter to, const QORMathVectorf& value,
                 float factor = 1) const {
    SetColor(_output, Id(to), value);
    TranslateMADModifier3f(_input, _output, Id(from), Id(to), {factor, factor, factor}, {0, 0, 0});
    PassTexture(from, to);
  }

  const VisMaterial& _input;
  VisMaterial& _output;
};

}  // namespace

HRESULT l_VisSpecularGlossinessModel::UpdatePerformanceMaterial(const VisMaterial& ipMat,
                                                                VisMaterial& opPerfMat,
                                                                int iParamIndex) const {
  using namespace VisMaterialModelVersion;
  // The base class handles its share in full, whichever parameter changed.
  l_VisMaterialModel::UpdatePerformanceMaterial(ipMat, opPerfMat, AllParameters);
  const TypeDesc& output = opPerfMat.GetMaterialModel()->GetTypeDesc();
  if (output.GetType() == eSpecularGlossiness) return S_OK;
  // KVPBR output is accepted in this one release, since the steps below write parameters by its
  // enumerators.
  if (output != TypeDesc(eKVPBR, e22x)) return E_UNEXPECTED;

  const Translation translation(ipMat, opPerfMat);
  translation.TranslateSurface();
  translation.TranslateRoughness();
  translation.TranslateNormals();
  translation.TranslateEmission();
  translation.TranslateFlakes();
  // The steps above run on each call; those below run only in a full translation or when a
  // parameter named in their condition has changed.
  const auto changed = [&](Parameter parameter) {
    return iParamIndex == AllParameters || iParamIndex == _ids[parameter];
  };
  if (changed(eEdgeColor) || changed(eEdgeColorBias)) translation.TranslateSheen();
  if (changed(eDisplacement) || changed(eBumpScale))
    translation.PassTexture(eDisplacement, To::eDisplacement);
  return S_OK;
}
