#pragma once

#include <cstdint>

#include "System/QORUnicodeString.h"

// What font files say about a font and its glyphs, in font units. See QORFont::GetFontMetrics and its kin.

struct QORFontHorHeader {
  uint16_t advanceWidthMax = 0;
  int16_t minLeftSideBearing = 0, minRightSideBearing = 0, xMaxExtent = 0;
};

struct QORFontVerHeader {
  uint16_t advanceHeightMax = 0;
  int16_t minTopSideBearing = 0, minBottomSideBearing = 0, yMaxExtent = 0;
};

struct QORGlyphHorHeader {
  uint16_t advanceWidth = 0;
  int16_t leftSideBearing = 0, rightSideBearing = 0, xExtent = 0;
};

struct QORGlyphVerHeader {
  uint16_t advanceHeight = 0;
  int16_t topSideBearing = 0, bottomSideBearing = 0, yExtent = 0;
};

struct QORFontMetrics {
  int32_t widthClass = 0;  // 1 to 9
  int32_t weight = 0;      // 100 to 900
  int32_t firstChar = 0, lastChar = 0;
  int32_t ascender = 0, descender = 0, capHeight = 0, stemWidth = 0;
  uint16_t numberOfWidths = 0;
  int32_t* widths = nullptr;  // of each glyph; the caller frees them with delete[]
};

struct QORFontNames {
  QORUnicodeString familyName, subfamilyName, fullName, postScriptName, uniqueId, version, trademark, notice;
};

struct QORFontPanose {
  int32_t familyType = 0, serifStyle = 0, weight = 0, proportion = 0, contrast = 0;
  int32_t strokeVariation = 0, armStyle = 0, letterform = 0, midline = 0, xHeight = 0;
};

struct QORFontPostScriptInfo {
  float italicAngle = 0;  // whole degrees
  int32_t underlinePosition = 0, underlineThickness = 0;
  uint32_t isFixedPitch = 0;
};
