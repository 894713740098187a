#include "strategies/vAttributePools.h"

#include <bit>

size_t vAttributePools::Hash::operator()(const Key& key) const {
  constexpr uint64_t Odd = 0x9E3779B97F4A7C15;
  return std::bit_cast<uint64_t>(key.attributes) + (key.more * Odd + key.pool) * Odd;
}

template <class Look>
uint32_t vAttributePools::Refer(const Key& key, std::vector<Look>& pool, const Look& look) {
  DrawRecord draw{};
  draw.SetAttribute(key.pool, static_cast<uint32_t>(pool.size()));
  const auto [place, isNew] = _words.try_emplace(key, draw.attribute);
  if (isNew) pool.push_back(look);
  return place->second;
}

uint32_t vAttributePools::Refer(const QORGraphicAttributeSet& attributes) {
  return Refer({DrawRecord::GASPool, attributes, 0}, _attributes, {attributes});
}

uint32_t vAttributePools::Refer(const vGfxAttribMat& material) {
  return Refer({DrawRecord::MaterialPool, material.gas, reinterpret_cast<uintptr_t>(material.GetMaterial())},
               _materials, material);
}

uint32_t vAttributePools::Refer(const vGfxAttribPoint& point) {
  const uint64_t shape = uint64_t{point.pointType} << 32 | std::bit_cast<uint32_t>(point.pointSize);
  return Refer({DrawRecord::PointPool, point.gas, shape}, _points, point);
}

// These name buffers of one primitive, and so are not shared.
uint32_t vAttributePools::Refer(const vGfxAttribSGXa& extras) {
  return Refer({DrawRecord::SGXaPool, extras.gas, _extras.size()}, _extras, extras);
}

vDrawInformation* vAttributePools::CreateDrawInformation(const std::vector<GPIdxMap>& maps,
                                                         vDrawDesc& draws) {
  vDrawInformation* const info = vDrawInformation::Create(maps, !_attributes.empty(), !_materials.empty(),
                                                          !_points.empty(), !_extras.empty());
  if (!info) return nullptr;
  info->AdoptDrawDesc(draws);
  if (!_attributes.empty()) info->GetGASPool().swap(_attributes);
  if (!_materials.empty()) info->GetMaterialPool().swap(_materials);
  if (!_points.empty()) info->GetGASPointPool().swap(_points);
  if (!_extras.empty()) info->GetSGXaAttribPool().swap(_extras);
  _words.clear();
  return info;
}
