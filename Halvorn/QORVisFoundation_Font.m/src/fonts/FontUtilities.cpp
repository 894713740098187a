/*
 * Small independent helpers for the font code: they ask the system about installed fonts, parse
 * hexadecimal text, load a file and look at the state of the session recorder.
 */
#include "fonts/FontUtilities.h"

#include <cstring>

#include "Image/QORScreenFont.h"
#include "System/QORFiles.h"
#include "System/QORRecord.h"

void GetTrueTypeGeneralInformation(const QORUnicodeString& fullName, int& height, int& averageWidth,
                                   int& weight, int& italic, int& characterSet, int& pitchAndFamily,
                                   QORUnicodeString& faceName) {
  constexpr int MaxName = 49;
  faceName = {};
  QORInstalledFont font;
  if (!QORScreenFont::FindInstalledFont(fullName.GetSubString(0, MaxName), font)) return;
  const QORScreenFont screenFont({font.family, 0, font.weight, font.italic});
  height = screenFont.GetMetrics().height;
  averageWidth = screenFont.GetMetrics().averageWidth;
  weight = font.weight;
  italic = font.italic;
  characterSet = font.characterSet;
  pitchAndFamily = font.pitchAndFamily;
  faceName = font.family.GetSubString(0, MaxName);
}

int UnicodeDetermination(const char* fontName, int weight, int italic, const QORUnicodeString& faceName) {
  // Five characters are compared, so any name that begins this way counts as a symbol font without
  // asking the system. A null name goes straight to the system's answer.
  if (fontName && strncmp(fontName, "SymbC", 5) == 0) return 0;
  return !QORScreenFont({faceName, 60, weight, italic != 0}).IsSymbolFont();
}

int HexaStringToInt(const char* text, int& value) {
  value = 0;
  const size_t length = text ? strlen(text) : 0;
  // An odd length is refused before any digit is read: "ABC" returns 1 with value 0.
  if (length == 0 || length % 2 != 0) return 1;
  const auto digit = [](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    return -1;
  };
  // Unsigned, so that more than eight digits wrap instead of overflowing: "0112345678" gives
  // 0x12345678.
  uint32_t read = 0;
  for (size_t i = 0; i < length; i += 2) {
    const int high = digit(text[i]), low = digit(text[i + 1]);
    // A bad low digit counts as 0 and a bad high one drops its pair: "4G" leaves 64 and "1AG0"
    // leaves 26, both with result 1.
    if (high >= 0) read = (read * 16 + high) * 16 + (low >= 0 ? low : 0);
    value = static_cast<int>(read);
    if (high < 0 || low < 0) return 1;
  }
  return 0;
}

bool ReadFontText(const std::string& path, std::string& text) {
  std::vector<char> content;
  // On failure `text` keeps its former content.
  if (path.empty() || QORReadFile(path.c_str(), content) != 0) return false;
  text.assign(content.data(), content.size());
  return true;
}

bool IsSessionRecorded() {
  const QORRecord* const record = QORRecord::GetMain();
  return record && (record->IsCapture() || record->IsReplay());
}
