/*
 * Carries what hangs on a material parameter beside its value (textures, samplers, multiply-add
 * modifiers) over to a parameter of the performance material, and holds the formulas for gamma,
 * reflectance and legacy glossiness. Both texture calls end in the same sampler copy. Legacy
 * glossiness images go through one process-wide cache behind a mutex, which builds a lookup table
 * from the scalar formula and keeps weak references, so a result lives only as long as somebody
 * uses it. The other functions keep no state.
 */
#include "materialmodels/VisMaterialPerformanceTranslator.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <unordered_map>

#include "Engine/VKLWeakPtr.h"
#include "System/QORCheck.h"
#include "drawing/QORGraphicsDriver.h"
#include "materialmodels/VisTexels.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialModel.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"

namespace VisMaterialPerformanceTranslator {
namespace {

const VisMaterialParameter& Describe(const VisMaterial& material, int index) {
  return material.GetMaterialModel()->GetLetter()->GetParam(index);
}

void TranslateSampler(const VisMaterial& inputMaterial, VisMaterial& outputMaterial, int inputParamId,
                      int outputParamIndex) {
  // The index has to be valid already, as the descriptor is fetched without a test. A parameter
  // that can't take a texture is reported, but the copy is still tried; if no sampler can be read,
  // the default one is passed on.
  const VisMaterialParameter& inputParam = Describe(inputMaterial, inputParamId);
  QORCheckTrue(inputParam.IsTexturable());
  VisMaterialTextureSampler inputTextureSampler;
  inputMaterial.GetParameterSampler(inputParamId, inputTextureSampler);
  QORCheckTrue(SUCCEEDED(outputMaterial.SetParameterSampler(outputParamIndex, inputTextureSampler)));
}

IVisTexturePtr Remap(const IVisTexturePtr& texture) {
  const VisTexels texels(texture, VisTexels::Linear);
  if (!texels) return texture;
  std::array<unsigned char, 256> remapped;
  // The curve needs a square root and sometimes a logarithm, so it is computed for the 256
  // possible bytes and then only looked up for each byte of the image.
  for (size_t byte = 0; byte < remapped.size(); ++byte)
    remapped[byte] = VisToByte(RemapLegacyGlossiness(VisFromByte(byte)));
  for (unsigned char& byte : texels.GetBytes()) byte = remapped[byte];
  return texels.MakeTexture();
}

// Materials that share a texture share what is made of it, and an edit of another parameter makes nothing.
class RemappedTextures {
 public:
  static RemappedTextures& Get() {
    // Made at first use and never destroyed, so it can still be called while other statics are
    // torn down at exit.
    static auto* const textures = new RemappedTextures;
    return *textures;
  }

  IVisTexturePtr Find(const IVisTexturePtr& source) {
    // Held during the remapping too: a second thread that asks for the same texture waits and then
    // finds the finished one.
    const std::lock_guard lock(_mutex);
    unsigned hash = 0;
    source->ComputeHash(hash);  // it may have new texels
    // The key is a bare address, which a new texture can get after the old one died. An entry
    // therefore counts only with the same hash and a source that is still alive.
    if (const auto it = _entries.find(source.Get()); it != _entries.end() && it->second.hash == hash)
      if (it->second.source.Lock())
        if (const IVisTexturePtr remapped = it->second.remapped.Lock()) return remapped;
    // Only a miss cleans up, dropping the entries whose result nobody holds any more, so the map
    // doesn't grow with dead textures.
    std::erase_if(_entries, [](const auto& entry) { return !entry.second.remapped.Lock(); });
    const IVisTexturePtr remapped = Remap(source);
    _entries[source.Get()] = {source, remapped, hash};
    return remapped;
  }

 private:
  struct Entry {
    // Weak, so that the cache keeps neither texture alive.
    VKL::vWeakPtr<IVisTexture> source, remapped;
    unsigned hash = 0;
  };

  std::mutex _mutex;
  std::unordered_map<const IVisTexture*, Entry> _entries;
};

}  // namespace

void TranslateTexture(const VisMaterial& inputMaterial, VisMaterial& outputMaterial, int inputParamId,
                      int outputParamIndex) {
  IVisTexturePtr inputTexture, inputPerfTexture;
  inputMaterial.GetParameterTexture(inputParamId, inputTexture);
  inputMaterial.GetParameterPerformanceTexture(inputParamId, inputPerfTexture);
  QORCheckTrue(SUCCEEDED(outputMaterial.SetParameterTexture(outputParamIndex, inputTexture)));
  // Set after the texture, even when null, so the input's performance texture replaces whatever
  // the call before put there.
  QORCheckTrue(SUCCEEDED(outputMaterial.SetParameterPerformanceTexture(outputParamIndex, inputPerfTexture)));
  TranslateSampler(inputMaterial, outputMaterial, inputParamId, outputParamIndex);
}

void TranslateOverrideTexture(const VisMaterial& inputMaterial, VisMaterial& outputMaterial, int inputParamId,
                              int outputParamIndex, const IVisTexturePtr& overrideTexture) {
  QORCheckTrue(SUCCEEDED(outputMaterial.SetParameterTexture(outputParamIndex, overrideTexture)));
  // Its format decides where it went.
  IVisTexturePtr performance;
  // A performance texture other than the override is left from before and would hide it, so it is
  // cleared. If the override itself went there, it stays.
  if (SUCCEEDED(outputMaterial.GetParameterPerformanceTexture(outputParamIndex, performance)) &&
      performance.Get() != overrideTexture.Get())
    outputMaterial.SetParameterPerformanceTexture(outputParamIndex, nullptr);
  TranslateSampler(inputMaterial, outputMaterial, inputParamId, outputParamIndex);
}

void TranslateMADModifier1f(const VisMaterial& inputMaterial, VisMaterial& outputMaterial,
                            int inputParamIndex, int outputParamIndex, float factor, float offset) {
  // Multiplier 1 and addend 0 change nothing, so without a modifier on the input just `factor` and
  // `offset` arrive. The input's addend isn't scaled: (0.5, 0.1) with factor 2 and offset 0 gives
  // (1, 0.1).
  float mult = 1, adder = 0;
  if (Describe(inputMaterial, inputParamIndex).IsMADSupported())
    QORCheckTrue(SUCCEEDED(inputMaterial.GetParameterMADModifier1f(inputParamIndex, mult, adder)));
  mult *= factor;
  adder += offset;
  QORCheckTrue(SUCCEEDED(outputMaterial.SetParameterMADModifier1f(outputParamIndex, mult, adder)));
}

void TranslateMADModifier3f(const VisMaterial& inputMaterial, VisMaterial& outputMaterial,
                            int inputParamIndex, int outputParamIndex, const QORMathVectorf& factor,
                            const QORMathVectorf& offset) {
  QORMathVectorf mult(1, 1, 1), adder(0, 0, 0);
  if (Describe(inputMaterial, inputParamIndex).IsMADSupported())
    QORCheckTrue(SUCCEEDED(inputMaterial.GetParameterMADModifier3f(inputParamIndex, mult, adder)));
  mult = {mult.x * factor.x, mult.y * factor.y, mult.z * factor.z};
  adder = adder + offset;
  QORCheckTrue(SUCCEEDED(outputMaterial.SetParameterMADModifier3f(outputParamIndex, mult, adder)));
}

void ApplyGammaCorrection(const VisMaterial& inputMaterial, int inputParamIndex, float* opValue) {
  constexpr float InverseGamma = 1.0f / 2.2f;
  if (!QORCheckPointer(opValue)) return;
  const VisMaterialParameter& parameter = Describe(inputMaterial, inputParamIndex);
  // The count comes from the parameter, so `opValue` must hold three floats. They are changed in
  // place, 0.5 to about 0.73, and must not be negative, as the power would be NaN.
  const int valueLength = parameter.GetNumberOfElements();
  if (!QORCheckTrue(valueLength == 3) || !parameter.IsGammaCorrection() || !IsGammaCorrectionAvailable())
    return;
  for (int i = 0; i < valueLength; ++i) opValue[i] = std::pow(opValue[i], InverseGamma);
}

float GetReflectance(float ior) {
  // An index of 1.5 gives 0.2 * 0.2 = 0.04, and 10 gives about 0.67; 1 reflects nothing.
  const float amplitude = (ior - 1.0f) / (ior + 1.0f);
  return amplitude * amplitude;
}

float RemapLegacyGlossiness(float glossiness) {
  const double g = glossiness;
  // Written as a negation so that NaN also ends here, as full gloss.
  if (!(g >= 0 && g <= 1)) return 1;
  const auto curved = static_cast<float>(g <= 0.1   ? g * 0.5
                                         : g <= 0.9 ? g - 0.05
                                                    : std::log(g * 2.0457) * 1.403);
  // 0.5 becomes 0.45 on the curve and 1 - sqrt(0.55), about 0.26, in the end. For 1 the logarithm
  // gives slightly more than 1, and without the clamp the root would be NaN.
  return 1 - std::sqrt(std::clamp(1 - curved, 0.0f, 1.0f));
}

IVisTexturePtr RemapLegacyGlossinessImage(const IVisTexturePtr& texture) {
  // The null test must come first, since the cache dereferences its source.
  return texture && VisTexels::IsTextureConvertible(texture) ? RemappedTextures::Get().Find(texture)
                                                             : texture;
}

}  // namespace VisMaterialPerformanceTranslator
