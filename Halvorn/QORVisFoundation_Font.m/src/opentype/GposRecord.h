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

// Places pairs of glyphs as a "GPOS" table says: kerning of single pairs, marks on their bases and on other
// marks, and other widths for East Asian punctuation.
class QOR_EXPORT GposRecord {
 public:
  explicit GposRecord(const SfntBytes& table) : _table(table) {}

  struct Pair {
    int first, second;  // glyphs
    char firstClass;    // see SfntFontData::GetGdefGlyphClass
  };
  // S_OK when the table settles the pair, also when nothing is to be moved. Else the "kern" table counts.
  // With an attachment, the second glyph is a mark and the two values are the points that meet.
  HRESULT GetLoadedGPOSInfo(const Pair& pair, const char* scriptTag, GPOSInfo& firstAdjust,
                            GPOSInfo& secondAdjust, bool& isAttachment);

 private:
  struct Subtable {
    uint16_t lookupType;
    bool isKerning;
    bool startsFeature;
    SfntBytes bytes;
  };
  struct Script {
    HRESULT result = E_FAIL;  // of all pairs, when there are no subtables
    std::vector<Subtable> subtables;
  };

  const Script& GetScript(const char* tag);
  Script ReadScript(const char* tag) const;
  void ReadFeature(const SfntBytes& feature, bool isKerning, std::vector<Subtable>& subtables) const;

  SfntBytes _table;
  std::map<uint32_t, Script> _scripts;  // those that texts used
};
