/*
 * Judges whether a KVPBR material can be carried into a later release, and does it.
 * VisMaterialConvert first asks IsConversionPossible; a lossless case goes straight through
 * LosslessConversion, a lossy one through LossyConversion, by way of a temporary e21x material if
 * the target is e22x and the source isn't e21x. Both start by copying parameters that share a
 * name, then overwrite the sheen's parameters, and in SheenApproximation the albedo too, with
 * computed ones. Channel holds what is read from the source, Output writes to the target, and
 * VisTexels holds the pixels worked on in between.
 */
#include "materialmodels/VisMaterialConversion.h"

#include <algorithm>
#include <cmath>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "geometry/QOR3x3Matrix.h"
#include "materialmodels/VisMaterialPerformanceTranslator.h"
#include "materialmodels/VisTexels.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialFactory.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"

using namespace VisMaterialModelVersion;
using namespace VisMaterialValues;

namespace VisMaterialConversion {
namespace {

using Sampler = VisMaterialTextureSampler;
using Color = std::array<float, 3>;

constexpr const char *Albedo = "albedo", *Sheen = "sheen", *SheenColor = "sheenColor",
                     *SheenRoughness = "sheenRoughness";
// The comparisons are strict, so a strength of exactly 0.001 still counts as nothing.
constexpr float Negligible = 0.001f;

const l_VisMaterialModel& GetLetter(const VisMaterial& material) {
  return *material.GetMaterialModel()->GetLetter();
}

Release GetRelease(const VisMaterial& material) {
  return GetLetter(material).GetTypeDesc().GetRelease();
}

// A texturable parameter of the source. One that the release lacks has no texture and no sampler.
struct Channel {
  // Reads everything once, so later writes to the target don't affect it. If the name is unknown,
  // the defaults stay: value -1, a neutral modifier, no texture and no sampler.
  Channel(const VisMaterial& material, const char* name) {
    const int index = GetLetter(material).GetParamIndex(name);
    if (index < 0) return;
    texture = GetDrawnTexture(material, index);
    hasSampler = SUCCEEDED(material.GetParameterSampler(index, sampler));
    Check(material.GetParameterValuesf(index, value.data(), value.size()), "GetParameterValuesf", material,
          index);
    // Starts from the neutral modifier. For a parameter of one element just x is read, so y and z
    // keep multiplier 1 and addend 0, and Modify is meant to be called with k = 0.
    QORMathVectorf m(1, 1, 1), a(0, 0, 0);
    if (GetLetter(material).GetParam(index).GetNumberOfElements() == 1)
      material.GetParameterMADModifier1f(index, m.x, a.x);
    else
      material.GetParameterMADModifier3f(index, m, a);
    multiplier = {m.x, m.y, m.z}, addend = {a.x, a.y, a.z};
  }

  // The result isn't clamped. A sample of 0.5 with multiplier 0.8 and addend 0.1 gives 0.5 * 0.8 +
  // 0.1 = 0.5.
  float Modify(float sample, int k = 0) const { return std::fma(sample, multiplier[k], addend[k]); }
  float GetLinear(int k) const { return gamma_to_linear_sRGB(value[k]); }
  // The colour, darkened in linear light.
  QORMathVectorf GetScaled(float factor) const {
    // Decodes, scales and encodes again. A stored 0.5 is about 0.214 in linear light; times 0.15
    // that is 0.032, stored as about 0.2, whereas scaling the stored number itself would give
    // 0.075 and look far darker.
    const auto scaled = [&](int k) { return linear_to_gamma_sRGB(GetLinear(k) * factor); };
    return {scaled(0), scaled(1), scaled(2)};
  }
  bool IsConvertible() const { return VisTexels::IsTextureConvertible(texture); }
  // Textures are combined texel by texel, so they must be laid on at the same scale.
  bool IsLaidLike(const Channel& other) const {
    // Without a sampler on either side there is nothing to disagree about. Otherwise the
    // determinants must be exactly equal; rotation and offset don't change a determinant, so they
    // aren't compared.
    return !hasSampler || !other.hasSampler ||
           sampler.GetTransform().GetDeterminant() == other.sampler.GetTransform().GetDeterminant();
  }

  Color value = {-1, -1, -1}, multiplier = {1, 1, 1}, addend = {};
  IVisTexturePtr texture;
  Sampler sampler;
  bool hasSampler = false;
};

// A parameter of the target.
struct Output {
  // The index is looked up once and not checked, so the target's release must have the parameter.
  // The material is held by reference and must outlive this object.
  Output(VisMaterial& material, const char* name)
      : material(material), index(GetLetter(material).GetParamIndex(name)) {}

  void Set(float value) const { SetFloat(material, index, value); }
  void Set(const QORMathVectorf& color) const { SetColor(material, index, color); }
  void Set(const VisTexels& texels) const {
    Check(material.SetParameterTexture(index, texels.MakeTexture()), "SetParameterTexture", material, index);
  }
  void Set(const Sampler& sampler) const {
    Check(material.SetParameterSampler(index, sampler), "SetParameterSampler", material, index);
  }
  void SetModifier(const Color& multiplier, const Color& addend) const {
    Check(material.SetParameterMADModifier3f(index, QORMathVectorf(multiplier.data()),
                                             QORMathVectorf(addend.data())),
          "SetParameterMADModifier3f", material, index);
  }

  VisMaterial& material;
  const int index;
};

// Replaces each colour channel k of each texel by change(its linear value, texel, k).
void ChangeInLinearLight(const VisTexels& colors, auto&& change) {
  // A fourth component, the alpha, is left as it is. Textures with fewer than three components
  // have just those changed.
  const int channels = std::min(colors.GetComponentCount(), 3);
  for (size_t i = 0, count = colors.GetCount(); i < count; ++i) {
    unsigned char* const texel = colors[i];
    for (int k = 0; k < channels; ++k)
      texel[k] = VisToByte(linear_to_gamma_sRGB(change(gamma_to_linear_sRGB(VisFromByte(texel[k])), i, k)));
  }
}

// The lossless conversion.

void CopyParameter(const VisMaterial& source, int from, VisMaterial& target, int to) {
  namespace Translator = VisMaterialPerformanceTranslator;
  // The values pass through one buffer that has the source's type and size, so both parameters
  // must agree in type and number of elements.
  const VisMaterialParameter &iParam = GetLetter(source).GetParam(from),
                             &oParam = GetLetter(target).GetParam(to);
  const int numElem = iParam.GetNumberOfElements();
  QORCheckTrue(numElem == oParam.GetNumberOfElements());
  QORCheckTrue(iParam.GetType() == oParam.GetType());
  if (iParam.GetType() == VisMaterialParameter::eInt) {
    std::vector<int> values(numElem, -1);
    Check(source.GetParameterValuesi(from, values.data(), numElem), "GetParameterValuesi", source, from);
    Check(target.SetParameterValuesi(to, values.data(), numElem), "SetParameterValuesi", target, to);
  } else if (iParam.GetType() != VisMaterialParameter::eTexture) {
    // Every type but integers and pure textures is read as floats. A pure texture has no values
    // and goes straight on to the part below.
    std::vector<float> values(numElem, -1);
    Check(source.GetParameterValuesf(from, values.data(), numElem), "GetParameterValuesf", source, from);
    Check(target.SetParameterValuesf(to, values.data(), numElem), "SetParameterValuesf", target, to);
  }
  if (!iParam.IsTexturable()) return;
  // Modifiers are carried over for one or three elements; a parameter of another size gets its
  // texture without them.
  if (iParam.IsMADSupported() && numElem == 1)
    Translator::TranslateMADModifier1f(source, target, from, to, 1, 0);
  if (iParam.IsMADSupported() && numElem == 3)
    Translator::TranslateMADModifier3f(source, target, from, to, {1, 1, 1}, {0, 0, 0});
  Translator::TranslateTexture(source, target, from, to);
}

// The latest release has no strength of the sheen: it goes into the colour.
void BakeSheen(const VisMaterial& source, VisMaterial& target) {
  // Runs after the plain copy, so the target's sheen colour already holds the source's. Each early
  // return for unreadable texels leaves that copy standing.
  const Channel sheen(source, Sheen), color(source, SheenColor);
  const Output output(target, SheenColor);
  // Two plain values need no texture: the colour is scaled by the strength in linear light.
  if (!sheen.texture && !color.texture) return output.Set(color.GetScaled(sheen.value[0]));
  // Strengths are plain numbers and are read as linear; colours are stored gamma encoded. Once the
  // sizes match, one texel index serves both.
  VisTexels strengths(sheen.texture, VisTexels::Linear), colors(color.texture, VisTexels::Gamma);
  if (strengths && colors) VisTexels::MatchSizes(colors, strengths);
  if ((sheen.texture && !strengths) || (color.texture && !colors)) return;
  // Only the strength is a texture, so a blank RGB image of its size is made to receive the
  // constant colour. It has to be laid on as the strength was, hence the sheen's sampler.
  if (!colors) {
    colors = strengths.MakeBlack(RGB);
    output.Set(sheen.sampler);
  }
  // The product is taken in linear light: a colour of 0.8 under a strength of 0.5 becomes 0.4
  // before it is encoded again. Without a colour texture the black canvas's value is ignored and
  // the constant colour is used.
  ChangeInLinearLight(colors, [&](float value, size_t texel, int k) {
    return (color.texture ? value : color.GetLinear(k)) *
           (strengths ? sheen.Modify(VisFromByte(*strengths[texel])) : sheen.value[0]);
  });
  output.Set(colors);
}

// Replaces the copied roughness by its square root, so 0.25 becomes 0.5. In a texture a byte of
// 64, about 0.25, becomes about 128. If the texels can't be read, the plain copy stays.
void TakeRootOfSheenRoughness(const VisMaterial& source, VisMaterial& target) {
  const Channel roughness(source, SheenRoughness);
  const Output output(target, SheenRoughness);
  if (!roughness.texture) return output.Set(std::sqrt(roughness.value[0]));
  const VisTexels texels(roughness.texture, VisTexels::Linear);
  for (unsigned char& byte : texels.GetBytes()) byte = VisToByte(std::sqrt(VisFromByte(byte)));
  if (texels) output.Set(texels);
}

// Only between exactly these two releases do the strength and the roughness need recalculating.
// LossyConversion also uses this to tell that no sheen is left to approximate.
bool IsLastStep(const VisMaterial& source, const VisMaterial& target) {
  return GetRelease(source) == e21x && GetRelease(target) == e22x;
}

// Parameters are matched by name. Those the target lacks are dropped, and those the source lacks
// keep what the target already had. The copy must come first, since the two steps after it
// overwrite some of its results.
void LosslessConversion(const VisMaterial& source, VisMaterial& target) {
  for (int from = 0; from < source.GetNumberOfParameters(); ++from)
    if (const int to = target.GetParameterIndex(GetLetter(source).GetParamName(from)); to >= 0)
      CopyParameter(source, from, target, to);
  if (!IsLastStep(source, target)) return;
  BakeSheen(source, target);
  TakeRootOfSheenRoughness(source, target);
}

// The first release's sheen is only a strength. It becomes a sheen in the colour of the albedo, the smoother
// the stronger it is, over a darker albedo.
class SheenApproximation {
 public:
  // The texels are loaded from the channels' textures, so _sheen and _albedo must stay declared
  // before _strengths and _colors; members are initialised in the order of declaration.
  SheenApproximation(const VisMaterial& source, VisMaterial& target)
      : _target(target),
        _sheen(source, Sheen),
        _albedo(source, Albedo),
        _strengths(_sheen.texture, VisTexels::Linear),
        _colors(_albedo.texture, VisTexels::Gamma) {}

  // The order matters, because the steps share _colors and _strengths and change them in place.
  // The sheen colour needs the albedo before WriteAlbedo darkens it, and the albedo needs the
  // strengths before WriteRoughness turns them into roughness. On failure the sheen colour has
  // already been written.
  bool Run() {
    WriteSheenColor();
    const bool newAlbedoGenerated = WriteAlbedo();
    if (!QORCheckTrue(newAlbedoGenerated, "Albedo texture wasn't generated")) return false;
    WriteRoughness();
    return true;
  }

 private:
  // The cube of what the sheen leaves over, but at least 0.15: a strength of 0.2 gives 0.8³ =
  // 0.512, while 0.5 would give 0.125 and is raised to 0.15. The floor keeps a strong sheen from
  // turning the albedo black.
  static float GetAttenuation(float strength) {
    return std::max(0.15f, (1 - strength) * (1 - strength) * (1 - strength));
  }
  // A strength of 0.3 gives 0.7; from 0.8 upwards it stays at 0.2.
  static float GetRoughness(float strength) { return std::max(0.2f, 1 - strength); }
  // Clamps before the cast, since modified values can leave the range 0 to 1. A value of 0.5 gives
  // 127.5, rounded to 128.
  static unsigned char Round(float value) {
    return static_cast<unsigned char>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255));
  }

  void WriteSheenColor() const {
    const Output output(_target, SheenColor);
    if (!_colors) return output.Set(QORMathVectorf(_albedo.value.data()));
    // The copied texels are still unmodified, so the albedo's multiplier and addend have to go
    // along with them.
    output.Set(_colors.CopyWithoutAlpha());
    output.SetModifier(_albedo.multiplier, _albedo.addend);
    // The border is seen outside the image and must be a colour here. It therefore comes from the
    // albedo even when the rest of the sampler is the sheen's, whose border is a strength.
    Sampler sampler = _strengths ? _sheen.sampler : _albedo.sampler;
    sampler.borderColor = _albedo.sampler.borderColor;
    output.Set(sampler);
  }

  bool WriteAlbedo() {
    const Output output(_target, Albedo);
    // Of all of it, or of the border where the strength is a texture.
    const float attenuation = GetAttenuation(_strengths ? _sheen.sampler.borderColor.Red() : _sheen.value[0]);
    // With no texels on either side the darkened value is enough.
    if (!_strengths && !_colors) return output.Set(_albedo.GetScaled(attenuation)), true;

    Sampler sampler = _colors ? _albedo.sampler : _sheen.sampler;
    QORVisColorf& border = sampler.borderColor;
    // Without an albedo texture the border takes the constant albedo, in linear light, and is then
    // darkened like the rest. A border of 0.8 where the strength's border is 0.2 becomes 0.8 *
    // 0.512 = 0.41.
    if (!_colors) border.SetRGBA(_albedo.GetLinear(0), _albedo.GetLinear(1), _albedo.GetLinear(2), 1);
    border.SetRGB(border.Red() * attenuation, border.Green() * attenuation, border.Blue() * attenuation);
    output.Set(sampler);

    // Must come before the loop below, which reads both images with the same index and needs
    // colours to write into.
    if (_strengths && !GenerateAlbedoTexture()) return false;
    ChangeInLinearLight(_colors, [&](float value, size_t texel, int k) {
      return _albedo.Modify(value, k) *
             (_strengths ? GetAttenuation(_sheen.Modify(VisFromByte(*_strengths[texel]))) : attenuation);
    });
    output.Set(_colors);
    // The albedo's modifier is now part of the texels. The one copied earlier has to be made
    // neutral, or it would be applied twice.
    output.SetModifier({1, 1, 1}, {});
    return true;
  }

  // Sees to a colour for each texel of the strength.
  bool GenerateAlbedoTexture() {
    if (_colors) {
      VisTexels::MatchSizes(_colors, _strengths);
    } else {
      // The canvas has three components per texel, so i % 3 runs through red, green and blue. An
      // albedo of (1, 0.5, 0) fills it with 255, 128, 0, 255 and so on.
      _colors = _strengths.MakeBlack(RGB);
      for (size_t i = 0; unsigned char& byte : _colors.GetBytes()) byte = Round(_albedo.value[i++ % 3]);
    }
    // Fails if either image is empty, or if the colours have two components and so can't hold red,
    // green and blue.
    return _colors && _strengths && _colors.GetComponentCount() != 2;
  }

  // It uses up the strengths.
  void WriteRoughness() const {
    const Output output(_target, SheenRoughness);
    if (!_strengths) return output.Set(GetRoughness(_sheen.Modify(_sheen.value[0])));
    // The sheen's modifier is worked into the bytes, so the target gets none. The bytes are
    // overwritten, which is why this step comes last.
    for (unsigned char& byte : _strengths.GetBytes())
      byte = Round(GetRoughness(_sheen.Modify(VisFromByte(byte))));
    output.Set(_strengths);
    Sampler sampler = _sheen.sampler;
    // The border held a strength in red and goes through the same formula as the texels.
    sampler.borderColor.SetRGBA(GetRoughness(sampler.borderColor.Red()), 0, 0, 1);
    output.Set(sampler);
  }

  VisMaterial& _target;
  const Channel _sheen, _albedo;
  VisTexels _strengths, _colors;
};

// The copy comes first and the approximation writes over it. In the last step BakeSheen has
// already dealt with the sheen, so nothing more is done.
bool LossyConversion(const VisMaterial& source, VisMaterial& target) {
  LosslessConversion(source, target);
  return IsLastStep(source, target) || SheenApproximation(source, target).Run();
}

// What is possible.

bool AreAlbedoAndSheenCompatible(const Channel& albedo, const Channel& sheen) {
  // If neither has a texture, there are no texels to combine and their samplers don't matter.
  return albedo.IsConvertible() && sheen.IsConvertible() &&
         ((!albedo.texture && !sheen.texture) || albedo.IsLaidLike(sheen));
}

Result JudgeFirstStep(const VisMaterial& source) {
  // Textures that can't be combined are ruled out before the strength is looked at, so even a
  // negligible sheen doesn't make them convertible.
  const Channel sheen(source, Sheen);
  if (!AreAlbedoAndSheenCompatible(Channel(source, Albedo), sheen)) return eImpossible;
  // The texels aren't read: for a texture, a multiplier or an addend above the threshold is enough
  // to count as sheen. A multiplier of 0 with an addend of 0.3 gives 0.3 and makes the conversion
  // lossy.
  const float strength =
      sheen.texture ? std::max(sheen.multiplier[0], sheen.addend[0]) : sheen.Modify(sheen.value[0]);
  if (strength > Negligible) return eLossy;
  const l_VisMaterialModel& letter = GetLetter(source);
  const float emission = GetFloat(source, letter.GetParamIndex("emissionValue"));
  const QORMathVectorf color = GetModifiedColor(source, letter.GetParamIndex("emissionColor"));
  // Emission counts only together with a clear coat. A colour of (0, 0, 0.01) at an emission of
  // 0.05 sums to 0.0005 and is negligible, whatever the coat.
  const bool emits = color.x * emission + color.y * emission + color.z * emission > Negligible;
  return emits && GetModifiedFloat(source, letter.GetParamIndex("clearcoat")) > Negligible ? eLossy
                                                                                           : eLossless;
}

bool CanBakeSheen(const VisMaterial& source) {
  const Channel sheen(source, Sheen), color(source, SheenColor);
  // A plain strength of exactly 1 leaves the colour as it was copied, so its texture needn't be
  // convertible. The roughness must be in any case, as its root is taken texel by texel.
  const bool isFull = !sheen.texture && sheen.value[0] == 1;
  return sheen.IsConvertible() && (isFull || color.IsConvertible()) &&
         Channel(source, SheenRoughness).IsConvertible() && sheen.IsLaidLike(color);
}

}  // namespace

Result IsConversionPossible(const VisMaterial& source, const TypeDesc& target) {
  if (target.GetType() != eKVPBR || GetLetter(source).GetTypeDesc().GetType() != eKVPBR) return eImpossible;
  const Release from = GetRelease(source), to = target.GetRelease();
  // The release must rise, and only e21x and e22x can be targets. For e22x the sheen must be
  // bakeable whatever the source's release, so a source of e19x has to pass both this and
  // JudgeFirstStep.
  if (from >= to || (to != e21x && to != e22x) || (to == e22x && !CanBakeSheen(source))) return eImpossible;
  return from == e19x ? JudgeFirstStep(source) : eLossless;
}

Result VisMaterialConvert(const VisMaterial& material, VisMaterial& oMaterial) {
  const Result result = IsConversionPossible(material, GetLetter(oMaterial).GetTypeDesc());
  // A lossless case takes one pass, even from e19x to e22x. An impossible one returns with
  // oMaterial untouched unless the environment variable is set.
  if (result == eLossless) LosslessConversion(material, oMaterial);
  if (result == eLossless ||
      (result == eImpossible && !QORGetEnv("VisMaterialConversion_ignoreRestrictions")))
    return result;
  const VisMaterial* source = &material;
  QORHolder<VisMaterial> between;
  // The sheen's approximation and its baking are separate steps, so a lossy way to e22x needs an
  // e21x material in between. The inner call has e21x as its target and can't come back into this
  // branch.
  if (GetRelease(oMaterial) == e22x && GetRelease(material) != e21x) {
    const VisMaterialFactory factory;
    between.reset(factory.CreateMaterial(factory.GetKVPBRModel_Versioned(e21x)));
    VisMaterialConvert(material, *between);
    source = between.get();
  }
  // Reads from the material in between if there is one, which makes this the last step. The answer
  // is the one judged beforehand.
  QORCheckTrue(LossyConversion(*source, oMaterial));
  return result;
}

}  // namespace VisMaterialConversion
