#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

// What a Type 1 font tells of its design, in the units of its charstrings: the heights that letters line up
// at, and the widths of their stems.
struct Type1PrivateDictionary {
  struct Zone {
    int16_t bottom, top;
  };

  Type1PrivateDictionary() = default;
  // From the private text up to its charstrings. What it lacks keeps the usual value.
  explicit Type1PrivateDictionary(std::string_view text);

  // The first of BlueValues is that of the base line; OtherBlues lie below it.
  std::vector<Zone> BlueValues, OtherBlues, FamilyBlues, FamilyOtherBlues;
  double BlueScale = 0.039625;
  int16_t BlueShift = 7, BlueFuzz = 1;
  double StdHW = -1, StdVW = -1;  // negative when the font doesn't tell
  std::vector<double> StemSnapH, StemSnapV;
  int16_t LanguageGroup = 0;  // 1 for ideographs
};
