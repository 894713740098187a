/*
 * Collects the looks of primitives in pools and answers for each a word, made of pool and index,
 * that a DrawRecord carries. Refer looks up the key of a look in a hash table and appends to the
 * pool only when the key is new; materials with decals and the extras bypass the table.
 * CreateDrawInformation finally hands the pools over. The words given out are places in them, so
 * entries must not be removed or reordered before that.
 */
#include "strategies/vAttributePools.h"

#include <algorithm>
#include <bit>
#include <utility>

auto vAttributePools::GetKey(const vGfxAttribGAS& look) -> Key {
  return {DrawRecord::GASPool, look.gas, 0};
}
auto vAttributePools::GetKey(const vGfxAttribMat& look) -> Key {
  return {DrawRecord::MaterialPool, look.gas, reinterpret_cast<uintptr_t>(look.GetMaterial())};
}
auto vAttributePools::GetKey(const vGfxAttribPoint& look) -> Key {
  // The type fills the upper half and the bits of the size the lower: type 2 with size 1.0 gives
  // 0x000000023F800000. Sizes are compared by their bits, so 0.0 and -0.0 are two looks.
  return {DrawRecord::PointPool, look.gas,
          uint64_t{look.pointType} << 32 | std::bit_cast<uint32_t>(look.pointSize)};
}

// Reads the key back from the pool, so the table needs to hold only words. Extras are never
// entered there, which leaves points as the last case.
auto vAttributePools::GetKeyOf(uint32_t word) const -> Key {
  DrawRecord draw{};
  draw.attribute = word;
  const uint32_t index = draw.GetPoolIndex();
  return draw.GetPool() == DrawRecord::GASPool        ? GetKey(_attributes[index])
         : draw.GetPool() == DrawRecord::MaterialPool ? GetKey(_materials[index])
                                                      : GetKey(_points[index]);
}

uint32_t& vAttributePools::Find(const Key& key) {
  constexpr uint64_t Odd = 0x9E3779B97F4A7C15;
  const uint64_t hash = (std::bit_cast<uint64_t>(key.attributes) ^ key.more * Odd) * Odd + key.pool;
  const size_t mask = _words.size() - 1;
  // The shift keeps as many top bits as the table needs: with 16 places the mask is 15 and the top
  // 4 of 64 bits remain. The size must therefore be a power of two. The search steps past other
  // keys and ends at a zero word at the latest, which exists because Refer keeps the table at most
  // half full.
  size_t place = (hash ^ hash >> 32) * Odd >> std::countl_zero(mask);
  while (_words[place] != 0 && !(GetKeyOf(_words[place]) == key)) place = (place + 1) & mask;
  return _words[place];
}

template <class Look>
uint32_t vAttributePools::Refer(QORPermanentVector<Look>& pool, const Look& look) {
  // Grows before the call of Find below, which needs a table that isn't empty and whose reference
  // a later growth would leave dangling. Sizes run 16, 64, 256, and the second comes when 8 words
  // are in.
  if (2 * _wordCount >= _words.size()) {
    constexpr size_t LeastSize = 16;
    const std::vector<uint32_t> former =
        std::exchange(_words, std::vector<uint32_t>(std::max(LeastSize, 4 * _words.size())));
    for (const uint32_t word : former) {
      if (word != 0) Find(GetKeyOf(word)) = word;
    }
  }
  const Key key = GetKey(look);
  uint32_t& word = Find(key);
  if (word != 0) return word;
  DrawRecord draw{};
  draw.SetAttribute(key.pool, static_cast<uint32_t>(pool.size()));
  pool.push_back(look);
  ++_wordCount;
  return word = draw.attribute;
}

uint32_t vAttributePools::Refer(const QORGraphicAttributeSet& attributes) {
  return Refer(_attributes, {attributes});
}

// Decals belong to one face, and so are not shared.
uint32_t vAttributePools::Refer(const vGfxAttribMat& material) {
  if (material.decals.empty()) return Refer(_materials, material);
  DrawRecord draw{};
  draw.SetAttribute(DrawRecord::MaterialPool, static_cast<uint32_t>(_materials.size()));
  _materials.push_back(material);
  return draw.attribute;
}

uint32_t vAttributePools::Refer(const vGfxAttribPoint& point) {
  return Refer(_points, point);
}

// These name buffers of one primitive, and so are not shared.
uint32_t vAttributePools::Refer(const vGfxAttribSGXa& extras) {
  DrawRecord draw{};
  draw.SetAttribute(DrawRecord::SGXaPool, static_cast<uint32_t>(_extras.size()));
  _extras.push_back(extras);
  return draw.attribute;
}

vDrawInformation* vAttributePools::CreateDrawInformation(const std::vector<GPIdxMap>& maps,
                                                         vDrawDesc& draws) {
  vDrawInformation* const info = vDrawInformation::Create(maps, !_attributes.empty(), !_materials.empty(),
                                                          !_points.empty(), !_extras.empty());
  // Nothing has been handed over yet, so the pools and the draws stay as they were.
  if (!info) return nullptr;
  info->AdoptDrawDesc(draws);
  if (!_attributes.empty()) info->GetGASPool().swap(_attributes);
  if (!_materials.empty()) info->GetMaterialPool().swap(_materials);
  if (!_points.empty()) info->GetGASPointPool().swap(_points);
  if (!_extras.empty()) info->GetSGXaAttribPool().swap(_extras);
  // These words refer to entries of pools that are now given away, and GetKeyOf could no longer
  // read them.
  _words.clear();
  _wordCount = 0;
  return info;
}
