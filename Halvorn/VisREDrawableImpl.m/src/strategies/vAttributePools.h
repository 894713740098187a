#pragma once

#include <unordered_map>

#include "drawinfo/vDrawInformation.h"

// The looks of draw information that is being built, each once.
class QOR_EXPORT vAttributePools {
 public:
  // Each answers the attribute word of a DrawRecord.
  uint32_t Refer(const QORGraphicAttributeSet& attributes);
  uint32_t Refer(const vGfxAttribMat& material);
  uint32_t Refer(const vGfxAttribPoint& point);
  uint32_t Refer(const vGfxAttribSGXa& extras);

  // Takes the pools and the draws over. Null without memory.
  vDrawInformation* CreateDrawInformation(const std::vector<GPIdxMap>& maps, vDrawDesc& draws);

 private:
  struct Key {
    friend bool operator==(const Key&, const Key&) = default;

    DrawRecord::Pool pool;
    QORGraphicAttributeSet attributes;
    uint64_t more;
  };
  struct Hash {
    size_t operator()(const Key& key) const;
  };

  template <class Look>
  uint32_t Refer(const Key& key, std::vector<Look>& pool, const Look& look);

  std::vector<vGfxAttribGAS> _attributes;
  std::vector<vGfxAttribMat> _materials;
  std::vector<vGfxAttribPoint> _points;
  std::vector<vGfxAttribSGXa> _extras;
  std::unordered_map<Key, uint32_t, Hash> _words;
};
