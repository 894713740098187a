// Names and styles of PostScript fonts, as lists show them.
#include <algorithm>
#include <cmath>

#include "outlines/QORPostScriptFont.h"

namespace {

// Long forms stand before their short ones, because the first match is taken: with "Ital" before
// "Italic", removing it would leave "ic" in the name. The weights below follow the same rule.
constexpr std::string_view ItalicWords[] = {"Italic", "italic", "ITALIC", "Oblique", "oblique", "OBLIQUE",
                                            "Ital",   "ital",   "ITAL",   "Obli",    "obli",    "OBLI"};
constexpr std::string_view WeightWords[] = {"Regular", "regular", "REGULAR", "Regu", "regu", "REGU",
                                            "Roman",   "roman",   "ROMAN",   "Roma", "roma", "ROMA",
                                            "Book",    "book",    "BOOK",    "Bold", "bold", "BOLD"};

// For letters of any locale.
constexpr bool IsUpper(char c) {
  return c >= 'A' && c <= 'Z';
}
constexpr bool IsLower(char c) {
  return c >= 'a' && c <= 'z';
}

template <class Words, class Test>
std::string_view FindWord(const Words& words, Test test) {
  const auto* const found = std::find_if(std::begin(words), std::end(words), test);
  // Empty when no word passes, which RemoveWord takes as nothing to do.
  return found == std::end(words) ? std::string_view() : *found;
}

void RemoveWord(std::string_view word, std::string& name) {
  // An empty word would be found at 0, and a space or hyphen at the start of the name would be
  // lost below.
  const size_t at = word.empty() ? name.npos : name.find(word);
  if (at == name.npos) return;
  name.erase(at, word.size());
  // A space or hyphen beside it goes along: the one behind it, or at the end the one before it.
  const size_t beside = at < name.size() ? at : at - 1;
  // "New Serif Bold" without "Bold" ends in a space at 9, which goes too. If the name is now
  // empty, at - 1 wraps to a huge number and the size check stops the access.
  if (beside < name.size() && (name[beside] == ' ' || name[beside] == '-')) name.erase(beside, 1);
}

}  // namespace

void QORPostScriptFont::sFillItalicInformation(EnvOutlineFontHeaderType& header, std::string_view& longWord,
                                               std::string_view& shortWord) {
  longWord = shortWord = {};
  // The angle alone decides. An upright font keeps a word such as "Italic" in its name.
  header.IsItalic = std::abs(header.ItalicAngle) > 0.1f;
  if (!header.IsItalic) return;
  const auto find = [](const std::string& name) {
    return FindWord(ItalicWords, [&](std::string_view word) { return name.find(word) != name.npos; });
  };
  longWord = find(header.FullName);
  shortWord = find(header.FontName);
}

void QORPostScriptFont::sFillBoldInformation(const EnvOutlineFontHeaderType& header,
                                             std::string_view& longWord, std::string_view& shortWord) {
  // Only a weight that equals a listed word is removed later; "Medium" isn't listed and stays in
  // the name.
  longWord = FindWord(WeightWords, [&](std::string_view word) { return word == header.Weight; });
  // "Book" of "Bookface" tells nothing, nor does what stands before the hyphen, as in "NimbusRoman-Bold".
  const size_t style = header.FontName.find('-') + 1;  // 0 without one
  // In "NimbusRoman-Bold" the search starts at 12, so "Roman" isn't found and "Bold" is. A capital
  // may follow, as in "BoldItalic", but a small letter may not.
  shortWord = FindWord(WeightWords, [&](std::string_view word) {
    const size_t at = header.FontName.find(word, style);
    if (at == std::string::npos) return false;
    const size_t end = at + word.size();
    return end == header.FontName.size() || !IsLower(header.FontName[end]);
  });
}

void QORPostScriptFont::sSupressItalicAndBoldStringFromLongTabName(std::string_view italicWord,
                                                                   std::string_view weightWord,
                                                                   std::string& name) {
  RemoveWord(italicWord, name);
  RemoveWord(weightWord, name);
}

HRESULT QORPostScriptFont::sComputeWidthFromLongTabName(std::string_view name, int16_t& width) {
  constexpr std::pair<std::string_view, int16_t> words[] = {
      {"Compressed", -3}, {"Compact", -3}, {"Narrow", -3}, {"Condensed", -2}, {"Extended", 2}};
  width = 0;
  // The order of the table decides, not that of the name. Without a match the width is still set,
  // to 0.
  for (const auto& [word, value] : words) {
    if (name.find(word) == name.npos) continue;
    width = value;
    return S_OK;
  }
  return E_FAIL;
}

void QORPostScriptFont::sModifyShortTabNameToOurTaste(std::string& name) {
  constexpr size_t maxLength = 59;
  std::erase(name, '-');
  // A space goes between a small letter and a capital. Both loops stop inserting at the length
  // limit that sFillTabNames sets for short names.
  for (size_t i = 0; i + 1 < name.size() && name.size() < maxLength; ++i) {
    if (IsLower(name[i]) && IsUpper(name[i + 1])) name.insert(i + 1, 1, ' ');
  }
  // Parts a row of capitals from the word behind it: in "ITCNew" the N at 3 stands between C and
  // e, which gives "ITC New".
  for (size_t i = 1; i + 1 < name.size() && name.size() < maxLength; ++i) {
    if (IsUpper(name[i - 1]) && IsUpper(name[i]) && IsLower(name[i + 1])) name.insert(i, 1, ' ');
  }
}

void QORPostScriptFont::sFillTabNames(EnvOutlineFontHeaderType& header, std::string_view longName,
                                      std::string_view shortName, bool isMenuName, bool isBold) {
  constexpr size_t maxLongName = 99, maxShortName = 59;
  header.LongTabName = longName.substr(0, maxLongName);
  header.ShortTabName = shortName.substr(0, maxShortName);
  std::string_view longItalic, shortItalic, longWeight, shortWeight;
  // Needs the slant angle and the names in the header, so these must be set before.
  sFillItalicInformation(header, longItalic, shortItalic);
  sFillBoldInformation(header, longWeight, shortWeight);
  header.IsBold = isBold;
  sSupressItalicAndBoldStringFromLongTabName(longItalic, longWeight, header.LongTabName);
  if (!isMenuName) {
    // Before the words are removed, so that the spaces exist: "NewSerif-Bold" becomes "New Serif
    // Bold" and then "New Serif".
    sModifyShortTabNameToOurTaste(header.ShortTabName);
    sSupressItalicAndBoldStringFromShortTabName(shortItalic, shortWeight, header.ShortTabName);
  }
  // The result can be ignored, since a name without such a word leaves the normal width 0.
  sComputeWidthFromLongTabName(header.LongTabName, header.Width);
}
