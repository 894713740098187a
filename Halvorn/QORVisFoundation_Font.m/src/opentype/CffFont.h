#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"
#include "System/QORSysTypes.h"
#include "opentype/SfntBytes.h"

struct GlyphOutline;

// A list of byte strings, as it stands in the font file.
class CffIndex {
 public:
  CffIndex() = default;
  CffIndex(const SfntBytes& table, size_t offset);

  size_t GetCount() const { return _count; }
  // Empty beyond the list, and for damaged entries.
  SfntBytes operator[](size_t number) const;
  // Where the next thing in the table starts.
  size_t GetEnd() const { return _end; }

 private:
  size_t GetOffset(size_t number) const;

  size_t _count = 0, _offsetSize = 0, _end = 0;
  SfntBytes _offsets, _data;
};

// What the programs of a group of glyphs share.
struct CffPrivateDict {
  int stdVW = -1;  // width of upright stems
  // The advance of a glyph that tells none, and what the others count theirs from.
  int defaultWidthX = 0, nominalWidthX = 0;
  CffIndex localSubrs;
};

// The first font of a "CFF " table: programs that draw the glyphs, and the subroutines that they share. The
// glyphs of a CID-keyed font belong to groups that have subroutines of their own; other fonts are one group.
class QOR_EXPORT CffFont {
 public:
  // After E_FAIL the font has no glyphs.
  HRESULT InitOpenTypeCFFFonts(const SfntBytes& table);

  bool IsCIDKeyed() const { return isCIDKeyed; }
  int GetStdVW() const { return fdRecords.front().stdVW; }

  SfntBytes GetCharString(int glyph) const { return charStrings[static_cast<size_t>(glyph)]; }
  const CffIndex& GetGlobalSubrs() const { return globalSubrs; }
  const CffPrivateDict& GetPrivateDict(int glyph) const;

 private:
  struct FontDict;

  HRESULT CreateCFFCharStrings(const SfntBytes& table, const FontDict& font);
  HRESULT CreateCIDKeyedCharStrings(const SfntBytes& table, const FontDict& font);
  static CffPrivateDict ReadPrivateDictData(const SfntBytes& table, const FontDict& font);
  void ReadPrivateDictDataForCIDFonts(const SfntBytes& table, const CffIndex& fdArray);
  size_t GetFdIndex(int glyph) const;

  bool isCIDKeyed = false;
  CffIndex charStrings, globalSubrs;
  std::vector<CffPrivateDict> fdRecords{1};  // one for each group, never none
  SfntBytes fdSelect;                        // tells the group of each glyph
};

// Runs the program of a glyph. E_FAIL for a damaged one; its outline is empty.
QOR_EXPORT HRESULT InterpretType2CharString(const CffFont& font, int glyph, GlyphOutline& outline);
