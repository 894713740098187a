#pragma once

#include <string_view>

// Characters that a glyph stands for; 0 for none. QORType1Font::sDetermineUnicodeCode finds them by its name.
struct GlyphCodes {
  char16_t first = 0, second = 0;
};

// The glyph that a code names in Adobe's standard encoding, which composed characters use; empty for none.
std::string_view GetStandardEncodingName(unsigned char code);
