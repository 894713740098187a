/*
 * Picks the private dictionary's entries out of the text by their keys. Lists are cut to fixed
 * maximum counts, and pairs of numbers become zones. A key that isn't found leaves a list empty or
 * a single value at its default.
 */
#include "outlines/Type1PrivateDictionary.h"

#include "outlines/PostScriptText.h"

namespace {

std::vector<double> ReadList(std::string_view text, std::string_view key, size_t maxCount) {
  std::string_view value;
  std::vector<double> numbers;
  if (FindValue(text, key, value)) FindNumbers(value, numbers);
  numbers.resize(std::min(numbers.size(), maxCount));
  return numbers;
}

std::vector<Type1PrivateDictionary::Zone> ReadZones(std::string_view text, std::string_view key,
                                                    size_t maxCount) {
  const std::vector<double> numbers = ReadList(text, key, 2 * maxCount);
  std::vector<Type1PrivateDictionary::Zone> zones;
  // An odd last number is dropped: -15 0 700 715 450 gives the zones -15 to 0 and 700 to 715.
  for (size_t i = 0; i + 1 < numbers.size(); i += 2)
    zones.push_back({ToFontUnits(numbers[i]), ToFontUnits(numbers[i + 1])});
  return zones;
}

}  // namespace

Type1PrivateDictionary::Type1PrivateDictionary(std::string_view text) {
  constexpr size_t maxBlues = 7, maxOtherBlues = 5, maxStems = 12;
  BlueValues = ReadZones(text, "/BlueValues", maxBlues);
  OtherBlues = ReadZones(text, "/OtherBlues", maxOtherBlues);
  FamilyBlues = ReadZones(text, "/FamilyBlues", maxBlues);
  FamilyOtherBlues = ReadZones(text, "/FamilyOtherBlues", maxOtherBlues);
  StemSnapH = ReadList(text, "/StemSnapH", maxStems);
  StemSnapV = ReadList(text, "/StemSnapV", maxStems);
  // A single width is written as a list too, so an empty one keeps -1.
  if (const auto width = ReadList(text, "/StdHW", 1); !width.empty()) StdHW = width[0];
  if (const auto width = ReadList(text, "/StdVW", 1); !width.empty()) StdVW = width[0];
  std::string_view value;
  if (FindValue(text, "/BlueScale", value)) BlueScale = ToNumber(value);
  if (FindValue(text, "/BlueShift", value)) BlueShift = ToFontUnits(ToNumber(value));
  if (FindValue(text, "/BlueFuzz", value)) BlueFuzz = ToFontUnits(ToNumber(value));
  // Comes out as 1 or 0; any other group counts as 0.
  LanguageGroup = FindValue(text, "/LanguageGroup", value) && TakeWord(value) == "1";
}
