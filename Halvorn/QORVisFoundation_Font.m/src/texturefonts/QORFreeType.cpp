/*
 * Decides once whether FreeType is used, makes its factory, and reads characters out of UTF-16
 * text.
 */
#include "texturefonts/QORFreeType.h"

#include <cstring>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "System/QORUnicodeString.h"
#include "texturefonts/QORFreeTypeFactory.h"

namespace {

bool IsSwitchedOff() {
  const char* const value = QORGetEnv("QORVidDontUseFreeType");
  // strchr would also find the closing 0, so an empty value is ruled out first.
  return value && *value && std::strchr("123456789TtYy", *value);
}

// Recorded sessions are replayed with the texts that they had.
bool IsAllowedBySession() {
  constexpr char key[] = "QORVidUseFreeType";
  QORRecord* const record = QORRecord::GetMain();
  if (record && record->IsCapture()) {
    // The level is recorded so that a replay makes the same choice.
    record->SetSoftwareRecordLevel(key, 1);
    return true;
  }
  if (record && record->IsReplay()) {
    int level = 0;
    record->GetSoftwareRecordLevel(key, level);
    return level != 0;
  }
  return !(QORGetEnv("BVK_TKZ_IN") && QORGetEnv("BVK_TKZ_OUT") && QORGetEnv("BVK_TKZ_TMP"));
}

}  // namespace

char32_t QORFreeType::GetCharacter(const QORUnicodeString& text, size_t place) {
  const auto isFirst = [](char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; };
  const auto isSecond = [](char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; };
  const char16_t* const units = text.ConvertToUCChar();
  const char16_t unit = units[place];
  // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600. A half without its partner comes back
  // unchanged.
  if (isFirst(unit) && isSecond(units[place + 1]))  // the text ends with 0
    return 0x10000 + ((char32_t{unit} - 0xD800) << 10) + (units[place + 1] - 0xDC00);
  return isSecond(unit) && place > 0 && isFirst(units[place - 1]) ? SecondHalf : unit;
}

bool QORFreeType::QORVidUseFreeType() {
  // Later changes to the environment have no effect. When switched off, the session isn't asked
  // and no level is recorded.
  static const bool isUsed = !IsSwitchedOff() && IsAllowedBySession();
  return isUsed;
}

HRESULT QORFreeType::CreateFreeTypeFactory(QORFreeTypeFactory** factory) {
  *factory = new QORFreeTypeFactory;
  if (*factory && SUCCEEDED((*factory)->CreateLibrary())) return S_OK;
  // On failure the caller gets null and nothing to release.
  if (*factory) (*factory)->Release();
  *factory = nullptr;
  return E_FAIL;
}
