#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"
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

// The first font of a "CFF " table: programs that draw the glyphs, and the subroutines that they share.
// Glyphs of a CID-keyed font belong to groups that have subroutines of their own.
class QOR_EXPORT CffFont {
 public:
  // False for a table without glyphs.
  bool InitOpenTypeCFFFonts(const SfntBytes& table);

  bool IsCIDKeyed() const { return _isCIDKeyed; }
  // Width of upright stems, or -1.
  int GetStdVW() const { return _groups.empty() ? -1 : _groups[0].stdVW; }

  SfntBytes GetCharString(int glyph) const { return _charStrings[static_cast<size_t>(glyph)]; }
  const CffIndex& GetGlobalSubrs() const { return _globalSubrs; }
  const CffIndex& GetLocalSubrs(int glyph) const;

 private:
  struct Group {
    CffIndex localSubrs;
    int stdVW = -1;
  };
  static Group ReadPrivateDictData(const SfntBytes& table, size_t offset, size_t size);
  size_t GetGroupNumber(int glyph) const;

  CffIndex _charStrings, _globalSubrs;
  std::vector<Group> _groups;
  SfntBytes _groupNumbers;  // FDSelect
  bool _isCIDKeyed = false;
};

// Runs the program of a glyph. False for a damaged one.
QOR_EXPORT bool InterpretType2CharString(const CffFont& font, int glyph, GlyphOutline& outline);
