#pragma once

#include "opentype/SfntBytes.h"

// The part of a "cmap" table that gives the glyphs of 16-bit characters, or those of symbols: segments of
// characters, each with a number to add to them or with a place in a list of glyphs.
class CharacterMap {
 public:
  CharacterMap() = default;
  explicit CharacterMap(const SfntBytes& table);

  bool IsEmpty() const { return segCount == 0; }
  bool IsForSymbols() const { return isSymbolFont; }
  // Symbols lie from U+F020 to U+F0FF; texts may name them by their low byte alone. Answers that byte for a
  // symbol, else the code.
  char16_t Fold(char16_t code) const;
  // 0 for a character that the font lacks.
  int FindGlyph(char16_t code) const;

 private:
  int FindInSegments(char16_t code) const;

  bool isSymbolFont = false;
  size_t segCount = 0;
  SfntArray<uint16_t> endCode, startCode, idDelta;
  SfntArray<uint16_t> idRangeOffset;  // the list of glyphs follows without a gap
};
