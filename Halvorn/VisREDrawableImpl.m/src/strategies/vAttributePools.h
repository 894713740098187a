#pragma once

#include <vector>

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
  static Key GetKey(const vGfxAttribGAS& look);
  static Key GetKey(const vGfxAttribMat& look);
  static Key GetKey(const vGfxAttribPoint& look);

  template <class Look>
  uint32_t Refer(QORPermanentVector<Look>& pool, const Look& look);
  Key GetKeyOf(uint32_t word) const;
  // Where its word is, or 0 for a new one.
  uint32_t& Find(const Key& key);

  QORPermanentVector<vGfxAttribGAS> _attributes;
  QORPermanentVector<vGfxAttribMat> _materials;
  QORPermanentVector<vGfxAttribPoint> _points;
  QORPermanentVector<vGfxAttribSGXa> _extras;
  // Words by the hash of what they refer to: a rep may have a look for each of many primitives.
  std::vector<uint32_t> _words;
  size_t _wordCount = 0;
};
