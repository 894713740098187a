#pragma once

#include <map>
#include <memory>
#include <set>
#include <span>
#include <vector>

#include "System/QORSysTypes.h"
#include "opentype/GposLookup.h"

// What a "GPOS" table says about pairs of glyphs, for each script in its default language: kerning, marks on
// their letters and on other marks, and the narrow forms of signs of full width.
class GposRecord {
 public:
  // Null for a table without such features, and for a damaged one.
  static std::unique_ptr<GposRecord> LoadGposFeatures(const SfntBytes& table);

  // Which of the glyphs before it carries a mark, or -1. The points are those that meet, on either of them.
  int AttachMark(std::span<const GposCarrier> carriers, int mark, const char* scriptTag, GPOSInfo& onCarrier,
                 GPOSInfo& onMark) const;
  // Succeeds when the pair is kerned here, or when the second glyph is a mark that the first one carries:
  // then markAttachment is set and the adjustments are the points that meet. With E_FAIL the "kern" table
  // counts; the adjustments then tell how the first glyph could be made narrower.
  HRESULT PositionPair(const GposPair& pair, const char* scriptTag, bool& markAttachment) const;

 private:
  class Loader;
  struct GposFeature {
    uint32_t tag;
    std::vector<const GposLookup*> lookups;
  };
  using Features = std::vector<GposFeature>;

  struct Script {
    Features features;
    std::set<uint16_t> lookups;  // of all features, in the order in which they count
  };

  // That of all scripts for a script that the font doesn't list; else null.
  const Script* FindScript(const char* scriptTag) const;
  // Answers whether a lookup knew the pair.
  static bool Adjust(const Features& features, uint32_t tag, const GposPair& pair);

  std::map<uint32_t, Script> scripts;      // by tag
  std::map<uint16_t, GposLookup> lookups;  // by number; features share them
};
