/*
 * Composes the letters of a text and, where the visual mode is on, puts them in display order.
 * Only a text with a unit from 0x590 on takes the long way: UTF-16 to whole characters, through
 * FriBidi as one paragraph, and back to UTF-16. Otherwise, and when FriBidi fails, the composed
 * text is returned in its given order.
 */
#include "twod/ConvertRTL.h"

#include <algorithm>
#include <fribidi.h>
#include <string>
#include <vector>

#include "System/QORGetEnv.h"
#include "System/QORLetterMarks.h"

namespace {

bool IsSupported() {
  // The environment is read at the first call only, so a later change has no effect in a running
  // process. Case doesn't matter: "VISU" works too.
  static const bool supported = [] {
    QORUnicodeString mode(QORGetEnv("RTL_TEXT_SUPPORT"));
    mode.ToLower();
    return mode == "visu";
  }();
  return supported;
}

std::u32string ToCharacters(const QORUnicodeString& text) {
  std::u32string characters;
  const char16_t* const units = text.ConvertToUCChar();
  for (int i = 0; i < text.GetLengthInChar(); ++i) {
    char32_t character = units[i];
    // FriBidi wants whole characters, so a surrogate pair becomes one: 0xD83D 0xDE00 gives 0x10000
    // + 0xF400 + 0x200 = 0x1F600. A surrogate without its partner passes through as it is.
    if ((character & 0xFC00) == 0xD800 && (units[i + 1] & 0xFC00) == 0xDC00)
      character = 0x10000 + ((character & 0x3FF) << 10) + (units[++i] & 0x3FF);
    characters += character;
  }
  return characters;
}

}  // namespace

QORUnicodeString ConvertRTL(const QORUnicodeString& given) {
  const QORUnicodeString text = QORComposeLetters(given);
  constexpr char16_t firstRightToLeft = 0x590;
  const char16_t* const units = text.ConvertToUCChar();
  if (!IsSupported() || std::none_of(units, units + text.GetLengthInChar(),
                                     [](char16_t unit) { return unit >= firstRightToLeft; }))
    return text;

  const std::u32string characters = ToCharacters(text);
  const std::vector<FriBidiChar> logical(characters.begin(), characters.end());
  std::vector<FriBidiChar> visual(logical.size() + 1);
  // Neutral, so FriBidi takes the direction of the paragraph from the text itself.
  FriBidiParType direction = FRIBIDI_PAR_ON;
  if (!fribidi_log2vis(logical.data(), static_cast<FriBidiStrIndex>(logical.size()), &direction,
                       visual.data(), nullptr, nullptr, nullptr))
    return text;

  std::u16string shown;
  for (size_t i = 0; i < logical.size(); ++i) {
    const FriBidiChar character = visual[i];
    if (character == FRIBIDI_CHAR_FILL) continue;  // the place of a letter that another one has taken in
    if (character >= 0x10000) {
      // The reverse of ToCharacters: 0x1F600 gives 0xD800 + 0x3D and 0xDC00 + 0x200.
      shown += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
      shown += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
    } else {
      shown += static_cast<char16_t>(character);
    }
  }
  QORUnicodeString converted;
  converted.BuildFromUCChar(shown.data(), static_cast<int>(shown.size()));
  return converted;
}
