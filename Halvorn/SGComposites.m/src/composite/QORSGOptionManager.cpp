/*
 * Answers option queries from a table that is filled once, at the first call, so later changes to
 * the environment have no effect.
 */
#include "composite/QORSGOptionManager.h"

#include <array>
#include <cstdlib>
#include <string_view>

#include "System/QORGetEnv.h"
#include "System/QORNumericLocale.h"

namespace {

// A variable that is set but empty gives 0, not the built-in default.
float GetEffectiveDefault(const char* name, float builtIn) {
  const char* const text = QORGetEnv(name);
  if (!text) return builtIn;
  const std::string_view word = text;
  if (word == "TRUE" || word == "YES") return 1;
  return std::strtof(text, nullptr);  // 0 for other words
}

}  // namespace

HRESULT GetSGOptionValueFromDefaultContext(QORSGStaticOptionEnum option, float& value) {
#define QOROptionValue(Name, Default) GetEffectiveDefault(#Name, Default),
  static const auto values = [] {
    // Must come before the array, so that strtof reads "." as the decimal point.
    const QORNumericLocaleC numeric;
    return std::array<float, QORSGStaticOptionCount>{QORSGStaticOptions(QOROptionValue)};
  }();
#undef QOROptionValue
  if (option < 0 || option >= QORSGStaticOptionCount) return E_FAIL;
  value = values[option];
  return S_OK;
}
