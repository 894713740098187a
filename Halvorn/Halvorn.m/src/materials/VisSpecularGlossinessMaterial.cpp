/*
 * Keeps the UV transform parameters of a material in step with the transforms inside its texture
 * samplers. Both overrides run the base class first, then use the parameter's name to find the
 * texture whose sampler holds the transform. A read replaces the base value by the sampler's, and
 * a write builds a new sampler around the given transform. Other parameters, and accesses of
 * another length, keep the result of the base class.
 */
#include "materials/VisSpecularGlossinessMaterial.h"

#include <algorithm>

#include "System/QORCheck.h"
#include "materials/VisMaterialModel.h"

namespace {

using Sampler = VisMaterialTextureSampler;
constexpr int TransformSize = Sampler::Identity.size();

}  // namespace

VisMaterial* VisSpecularGlossinessMaterial::Copy() const {
  return new VisSpecularGlossinessMaterial(*this);
}

// Each transform follows its parameter in the model.
int VisSpecularGlossinessMaterial::GetUvTransformTextureIndex(int iIndex) const {
  const std::string_view name = GetMaterialModel()->GetParameterName(iIndex).ConvertToChar();
  return name.ends_with("UvTransform") ? iIndex - 1 : -1;
}

HRESULT VisSpecularGlossinessMaterial::FastGetParameterValue(int iIndex, int iNbElem, float* oVal) const {
  const HRESULT rc = VisMaterial::FastGetParameterValue(iIndex, iNbElem, oVal);
  const int texture =
      QORCheckTrue(SUCCEEDED(rc)) && iNbElem == TransformSize ? GetUvTransformTextureIndex(iIndex) : -1;
  if (texture < 0) return rc;
  Sampler sampler;
  const bool hasSampler = SUCCEEDED(GetParameterSampler(texture, sampler));
  // Writes TransformSize floats, which fit because iNbElem was compared with it above.
  std::ranges::copy(sampler.GetTransformComponents(), oVal);
  return hasSampler ? rc : S_FALSE;
}

HRESULT VisSpecularGlossinessMaterial::FastSetParameterValue(int iIndex, int iNbElem, const float* iVal) {
  const HRESULT rc = VisMaterial::FastSetParameterValue(iIndex, iNbElem, iVal);
  const int texture =
      QORCheckTrue(SUCCEEDED(rc)) && iNbElem == TransformSize ? GetUvTransformTextureIndex(iIndex) : -1;
  if (texture < 0) return rc;
  Sampler::Components transform;
  std::copy_n(iVal, TransformSize, transform.begin());
  Sampler sampler;
  if (FAILED(GetParameterSampler(texture, sampler))) return S_FALSE;
  // Identity onto identity changes nothing, so no sampler is set; S_FALSE still passes SUCCEEDED.
  if (transform == Sampler::Identity && sampler.GetTransformComponents() == Sampler::Identity) return S_FALSE;
  VisMaterialTextureSamplerWithTransform transformed(sampler);
  transformed.SetTransform(transform);
  return SetParameterSampler(texture, transformed);
}
