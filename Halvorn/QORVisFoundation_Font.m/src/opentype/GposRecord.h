#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"
#include "opentype/SfntBytes.h"

// How a glyph of a pair is moved, in font units.
struct GPOSInfo {
  int dx = 0, dy = 0;
};

// Places pairs of glyphs as a "GPOS" table says: kerning, marks on their letters and on other marks.
class QOR_EXPORT GposRecord {
 public:
  explicit GposRecord(const SfntBytes& table) : _table(table) {}

  struct Pair {
    int first, second;  // glyphs
    char firstClass;    // see SfntFontData::GetGdefGlyphClass
  };
  // E_FAIL when the font doesn't kern the script here: then the "kern" table counts. With an attachment, the
  // second glyph is a mark and the two values are the points that meet.
  HRESULT GetLoadedGPOSInfo(const Pair& pair, const char* scriptTag, GPOSInfo& firstAdjust,
                            GPOSInfo& secondAdjust, bool& isAttachment);

 private:
  struct Subtable {
    uint16_t lookupType;
    int lookup;  // of a lookup, the first subtable that knows the pair counts
    SfntBytes bytes;
  };
  struct Script {
    bool hasKerning = false;
    std::vector<Subtable> subtables;  // those of marks come first
  };

  const Script& GetScript(const char* tag);
  Script ReadScript(const char* tag) const;
  void ReadFeature(const SfntBytes& feature, std::vector<Subtable>& subtables) const;

  SfntBytes _table;
  std::map<uint32_t, Script> _scripts;  // those that texts used
};
