#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "System/QORExport.h"

// The characters of the fonts of one collection, such as Adobe's Japanese one: maps 16-bit codes to the
// numbers that CID-keyed fonts give their glyphs (CIDs). CMap files lie in the folders "PostScript" of the
// font roots.
class QOR_EXPORT QORCMAP {
 public:
  // Of the newest file for a collection; null without one. Read when first asked for, and kept until the
  // environment is reset. Errors in a file are reported, and what could be read counts.
  static const QORCMAP* sFind(std::string_view registry, std::string_view ordering);
  static void sBuildCMapTable();
  static void sResetCMapTable();

  bool CodeToCID(char16_t code, int& cid) const;
  bool CIDToCode(int cid, char16_t& code) const;

 private:
  // The high and the low byte of a code lie each within its own bounds.
  struct Range {
    unsigned char highFirst, highLast, lowFirst, lowLast;
    int cid;
    int GetWidth() const { return lowLast - lowFirst + 1; }
  };
  struct Character {
    char16_t code;
    int cid;
  };
  struct File;
  static std::vector<File>& GetFiles();

  // Up to the end of the map, or only up to its ranges.
  static std::string ReadCMapText(bool headerOnly, const std::string& path);
  static void ParseCMapHeader(std::string_view header, File& file);

  explicit QORCMAP(const File& file);
  void ParseRanges(const std::string& path, std::string_view text);

  std::vector<Range> _ranges;
  std::vector<Character> _characters;
};
