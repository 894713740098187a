#include "composites/QORSGOptionManager.h"

#include <array>
#include <cstdlib>
#include <string_view>

#include "System/QORGetEnv.h"
#include "System/QORNumericLocale.h"
#include "composites/QORSGContext.h"

namespace {

struct Default {
  QORUnicodeString name;
  float value;
  bool isFromEnvironment;
};

Default GetEffectiveDefault(const char* name, float builtIn) {
  const char* const text = QORGetEnv(name);
  if (!text) return {name, builtIn, false};
  const std::string_view word = text;
  const bool isTrue = word == "TRUE" || word == "YES";
  return {name, isTrue ? 1.0f : std::strtof(text, nullptr), true};  // 0 for other words
}

// Read once: the process may change its environment later.
const std::array<Default, QORSGStaticOptionCount>& GetDefaults() {
#define QOROptionValue(Name, Value) GetEffectiveDefault(#Name, Value),
  static const auto& defaults = *[] {
    const QORNumericLocaleC numeric;
    return new std::array<Default, QORSGStaticOptionCount>{QORSGStaticOptions(QOROptionValue)};
  }();
#undef QOROptionValue
  return defaults;
}

const Default* FindDefault(QORSGStaticOptionEnum option) {
  return option >= 0 && option < QORSGStaticOptionCount ? &GetDefaults()[option] : nullptr;
}

const Default* FindDefault(const QORUnicodeString& name) {
  for (const Default& option : GetDefaults()) {
    if (option.name == name) return &option;
  }
  return nullptr;
}

HRESULT Answer(const Default* option, float& value) {
  if (!option) return E_FAIL;
  value = option->value;
  return S_OK;
}

}  // namespace

bool QORSGOptionManagerDefaultImpl::DoesOptionExist(const QORUnicodeString& name) const {
  return _options.contains(name);
}

bool QORSGOptionManagerDefaultImpl::DoesOptionExist(QORSGStaticOptionEnum option) const {
  const Default* const known = FindDefault(option);
  return known && DoesOptionExist(known->name);
}

HRESULT QORSGOptionManagerDefaultImpl::GetOptionValue(const QORUnicodeString& name, float& value) const {
  const auto own = _options.find(name);
  if (own != _options.end()) {
    value = own->second;
    return S_OK;
  }
  const auto& fallback = QORSGContext::Get(QORSGContext::Default).GetSGOptionManager();
  if (fallback && fallback.Get() != this) return fallback->GetOptionValue(name, value);
  return Answer(FindDefault(name), value);
}

HRESULT QORSGOptionManagerDefaultImpl::GetOptionValue(QORSGStaticOptionEnum option, float& value) const {
  const Default* const known = FindDefault(option);
  if (!known) return E_FAIL;
  const auto own = _options.find(known->name);
  if (own != _options.end()) {
    value = own->second;
    return S_OK;
  }
  const auto& fallback = QORSGContext::Get(QORSGContext::Default).GetSGOptionManager();
  if (fallback && fallback.Get() != this) return fallback->GetOptionValue(option, value);
  return Answer(known, value);
}

HRESULT QORSGOptionManagerDefaultImpl::SetOptionValue(const QORUnicodeString& name, float value) {
  _options[name] = value;
  return S_OK;
}

HRESULT QORSGOptionManagerDefaultImpl::SetOptionValue(QORSGStaticOptionEnum option, float value) {
  const Default* const known = FindDefault(option);
  return known ? SetOptionValue(known->name, value) : E_INVALIDARG;
}

HRESULT QORSGOptionManagerDefaultImpl::GetAllOptions(Options& options) const {
  options.insert(options.end(), _options.begin(), _options.end());
  return S_OK;
}

void QORSGOptionManagerDefaultImpl::InitWithDefaultLDHOptions() {
  for (const Default& option : GetDefaults()) _options.try_emplace(option.name, option.value);
}

void QORSGOptionManagerDefaultImpl::InitWithEnvLDHOptions() {
  for (const Default& option : GetDefaults()) {
    if (option.isFromEnvironment) _options.try_emplace(option.name, option.value);
  }
}

HRESULT GetSGOptionValueFromContext(QORSGContext* context, QORSGStaticOptionEnum option, float& value) {
  if (!context || !context->GetSGOptionManager()) return E_FAIL;
  return context->GetSGOptionManager()->GetOptionValue(option, value);
}

HRESULT GetSGOptionValueFromDefaultContext(QORSGStaticOptionEnum option, float& value) {
  return GetSGOptionValueFromContext(&QORSGContext::Get(QORSGContext::Default), option, value);
}
