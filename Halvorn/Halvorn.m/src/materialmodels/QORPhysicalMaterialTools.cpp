/*
 * Reads or writes one part of a sampler, or the whole of it, over the scalar and colour channels
 * and the sampler of the maps. The public functions just name the part; GetCommon and SetAll do
 * the walking, and std::invoke takes a member pointer and std::identity alike. Nothing is kept
 * between calls: the material passed in is the only state.
 */
#include "materialmodels/QORPhysicalMaterialTools.h"

#include <cstring>
#include <functional>

#include "materialmodels/QORIPhysicalMaterial.h"

using namespace KLT;
using Tools = QORPhysicalMaterialTools;

namespace {

// A part is a member of a sampler, or std::identity for all of it.

template <class T>
bool HaveSameBits(const T& a, const T& b) {
  // Bytes decide, not operator==: in a border colour 0.0 and -0.0 differ, whereas a NaN agrees
  // with its own copy.
  return std::memcmp(&a, &b, sizeof(T)) == 0;
}

// Leaves out the maps, which the callers treat through GetMapsSampling.
void ForEachChannel(auto&& action) {
  ForEach<ParameterFloat::Type>(action);
  ForEach<ParameterFloat3::Type>(action);
}

template <class T>
HRESULT GetCommon(const QORIPhysicalMaterial* material, auto part, T* common) {
  if (!material || !common) return E_INVALIDARG;
  TextureSampler sampler;
  HRESULT result = material->GetParameterSampling(ParameterFloat::Type{}, sampler);
  if (FAILED(result)) return result;
  *common = std::invoke(part, sampler);
  // The walk can't stop early. After a failure no further sampler is read and the last one is
  // compared again, so an error stays or becomes E_FAIL but never turns back into success.
  ForEachChannel([&](auto channel) {
    if (SUCCEEDED(result)) result = material->GetParameterSampling(channel, sampler);
    if (!HaveSameBits(*common, std::invoke(part, sampler))) result = E_FAIL;
  });
  // By now common holds the first channel's part even if the answer is a failure, so callers have
  // to look at the result.
  return HaveSameBits(*common, std::invoke(part, material->GetMapsSampling())) ? result : E_FAIL;
}

template <class T>
T GetCommon(const QORIPhysicalMaterial* material, T TextureSampler::*part) {
  T common;
  return SUCCEEDED(GetCommon(material, part, &common)) ? common : T::eInvalid;
}

template <class T>
unsigned SetAll(QORIPhysicalMaterial* material, auto part, const T value) {
  if (!material) return 0;
  const auto changes = [&](TextureSampler& sampler) {
    return !HaveSameBits(std::exchange(std::invoke(part, sampler), value), value);
  };
  unsigned count = 0;
  ForEachChannel([&](auto channel) {
    TextureSampler sampler;
    if (FAILED(material->GetParameterSampling(channel, sampler))) return;
    // A sampler that had the value already counts without a call to the setter; otherwise it
    // counts if the setter succeeds. One that can't be read is neither changed nor counted.
    count += !changes(sampler) || SUCCEEDED(material->SetParameterSampling(channel, sampler));
  });
  // A copy, so that the material changes through SetMapsSampling alone.
  TextureSampler maps = material->GetMapsSampling();
  return count + (!changes(maps) || SUCCEEDED(material->SetMapsSampling(maps)));
}

}  // namespace

HRESULT Tools::GetSampling(const Material* material, TextureSampler* sampler) {
  return GetCommon(material, std::identity(), sampler);
}

HRESULT Tools::GetBorderColor(const Material* material, QORVisColorf* color) {
  return GetCommon(material, &TextureSampler::borderColor, color);
}

Filtering::Type Tools::GetMinFilterType(const Material* material) {
  return GetCommon(material, &TextureSampler::minFilter);
}

Filtering::Type Tools::GetMagFilterType(const Material* material) {
  return GetCommon(material, &TextureSampler::magFilter);
}

Filtering::Type Tools::GetMipFilterType(const Material* material) {
  return GetCommon(material, &TextureSampler::mipFilter);
}

Wrapping::Mode Tools::GetTexCoordUWrapMode(const Material* material) {
  return GetCommon(material, &TextureSampler::texCoordUWrap);
}

Wrapping::Mode Tools::GetTexCoordVWrapMode(const Material* material) {
  return GetCommon(material, &TextureSampler::texCoordVWrap);
}

unsigned Tools::SetSampling(Material* material, const TextureSampler* sampler) {
  return sampler ? SetAll(material, std::identity(), *sampler) : 0;
}

unsigned Tools::SetBorderColor(Material* material, const QORVisColorf& color) {
  return SetAll(material, &TextureSampler::borderColor, color);
}

unsigned Tools::SetMinFilterType(Material* material, Filtering::Type filter) {
  return SetAll(material, &TextureSampler::minFilter, filter);
}

unsigned Tools::SetMagFilterType(Material* material, Filtering::Type filter) {
  return SetAll(material, &TextureSampler::magFilter, filter);
}

unsigned Tools::SetMipFilterType(Material* material, Filtering::Type filter) {
  return SetAll(material, &TextureSampler::mipFilter, filter);
}

unsigned Tools::SetTexCoordUWrapMode(Material* material, Wrapping::Mode wrap) {
  return SetAll(material, &TextureSampler::texCoordUWrap, wrap);
}

unsigned Tools::SetTexCoordVWrapMode(Material* material, Wrapping::Mode wrap) {
  return SetAll(material, &TextureSampler::texCoordVWrap, wrap);
}
