#pragma once

#include <string_view>

#include "System/QORExport.h"

// Characters that a glyph stands for; 0 for none.
struct GlyphCodes {
  char16_t first = 0, second = 0;
};

// The characters of a glyph by its usual name, or one such as "uni20AC". ".notdef" stands for "_".
QOR_EXPORT GlyphCodes DetermineUnicodeCode(std::string_view name);

// The glyph that a code names in Adobe's standard encoding, which composed characters use; empty for none.
std::string_view GetStandardEncodingName(unsigned char code);
