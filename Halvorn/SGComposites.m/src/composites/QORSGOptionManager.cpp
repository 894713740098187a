/*
 * Keeps numeric options by name and answers from three layers: the manager's own values, then the
 * manager of context 0, then a table of defaults that is built once from the built-in values and
 * the environment. Enumerators are turned into names and hashes through that table, so both ways
 * of asking meet in the same search. A mutex for each manager guards its own values, while the
 * table needs none once it is built.
 */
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
  // Computed from the name, which therefore has to be declared before it.
  uint32_t hash = name.ComputeHashKey();
};

Default GetEffectiveDefault(const char* name, float builtIn) {
  const char* const text = QORGetEnv(name);
  if (!text) return {name, builtIn, false};
  const std::string_view word = text;
  // Case matters: "YES" gives 1, but "yes" goes to strtof and gives 0. A number such as "0.5" is
  // taken as it is.
  const bool isTrue = word == "TRUE" || word == "YES";
  return {name, isTrue ? 1.0f : std::strtof(text, nullptr), true};  // 0 for other words
}

// Read once: the process may change its environment later.
const std::array<Default, QORSGStaticOptionCount>& GetDefaults() {
#define QOROptionValue(Name, Value) GetEffectiveDefault(#Name, Value),
  // Never deleted, so it stays usable while other static objects are destroyed. The list is the
  // one that makes the enum, so an enumerator is the index of its entry.
  static const auto& defaults = *[] {
    // Has to live until the array is filled, because strtof takes its decimal point from the
    // locale.
    const QORNumericLocaleC numeric;
    return new std::array<Default, QORSGStaticOptionCount>{QORSGStaticOptions(QOROptionValue)};
  }();
#undef QOROptionValue
  return defaults;
}

const Default* FindDefault(QORSGStaticOptionEnum option) {
  // The range is checked because callers can cast any number to the enum; the count itself is no
  // option.
  return option >= 0 && option < QORSGStaticOptionCount ? &GetDefaults()[option] : nullptr;
}

const Default* FindDefault(const QORUnicodeString& name, uint32_t hash) {
  for (const Default& option : GetDefaults()) {
    if (option.hash == hash && option.name == name) return &option;
  }
  return nullptr;
}

}  // namespace

const float* QORSGOptionManagerDefaultImpl::Find(const QORUnicodeString& name, uint32_t hash) const {
  for (auto [option, end] = _options.equal_range(hash); option != end; ++option) {
    // Different names may share a hash, so the name decides among the entries found.
    if (option->second.first == name) return &option->second.second;
  }
  return nullptr;
}

float& QORSGOptionManagerDefaultImpl::Add(const QORUnicodeString& name, float value) {
  const uint32_t hash = name.ComputeHashKey();
  if (const float* const own = Find(name, hash)) return const_cast<float&>(*own);
  // The reference stays valid when the map grows, but may be used only under the lock.
  return _options.emplace(hash, std::pair(name, value))->second.second;
}

bool QORSGOptionManagerDefaultImpl::DoesOptionExist(const QORUnicodeString& name) const {
  const std::lock_guard lock(_mutex);
  return Find(name, name.ComputeHashKey()) != nullptr;
}

bool QORSGOptionManagerDefaultImpl::DoesOptionExist(QORSGStaticOptionEnum option) const {
  const Default* const known = FindDefault(option);
  return known && DoesOptionExist(known->name);
}

HRESULT QORSGOptionManagerDefaultImpl::GetOptionValue(const QORUnicodeString& name, float& value) const {
  return _GetOptionValue(name, name.ComputeHashKey(), value);
}

HRESULT QORSGOptionManagerDefaultImpl::GetOptionValue(QORSGStaticOptionEnum option, float& value) const {
  const Default* const known = FindDefault(option);
  return known ? _GetOptionValue(known->name, known->hash, value) : E_FAIL;
}

HRESULT QORSGOptionManagerDefaultImpl::_GetOptionValue(const QORUnicodeString& name, uint32_t hash,
                                                       float& value) const {
  {
    // The lock ends with this block, before another manager is asked, so one thread never holds
    // two of these locks here.
    const std::lock_guard lock(_mutex);
    if (const float* const own = Find(name, hash)) {
      value = *own;
      return S_OK;
    }
  }
  const auto& fallback = QORSGContext::Get(QORSGContext::Default).GetSGOptionManager();
  // The comparison with this ends the chain: the manager of context 0 would otherwise ask itself
  // forever. The others return its answer, failure included.
  if (fallback && fallback.Get() != this) return fallback->_GetOptionValue(name, hash, value);
  const Default* const known = FindDefault(name, hash);
  if (known) value = known->value;
  return known ? S_OK : E_FAIL;
}

HRESULT QORSGOptionManagerDefaultImpl::SetOptionValue(const QORUnicodeString& name, float value) {
  const std::lock_guard lock(_mutex);
  // Names outside the static list are accepted too and become new options.
  Add(name, value) = value;
  return S_OK;
}

HRESULT QORSGOptionManagerDefaultImpl::SetOptionValue(QORSGStaticOptionEnum option, float value) {
  const Default* const known = FindDefault(option);
  return known ? SetOptionValue(known->name, value) : E_INVALIDARG;
}

HRESULT QORSGOptionManagerDefaultImpl::GetAllOptions(Options& options) const {
  const std::lock_guard lock(_mutex);
  // The order is that of the hash map, so callers can't rely on it.
  for (const auto& [hash, option] : _options) options.push_back(option);
  return S_OK;
}

void QORSGOptionManagerDefaultImpl::InitWithDefaultLDHOptions() {
  const std::lock_guard lock(_mutex);
  // From then on these values hide those of context 0, even where they are mere defaults.
  for (const Default& option : GetDefaults()) Add(option.name, option.value);
}

void QORSGOptionManagerDefaultImpl::InitWithEnvLDHOptions() {
  const std::lock_guard lock(_mutex);
  for (const Default& option : GetDefaults()) {
    // The remaining options still follow context 0.
    if (option.isFromEnvironment) Add(option.name, option.value);
  }
}

HRESULT GetSGOptionValueFromContext(QORSGContext* context, QORSGStaticOptionEnum option, float& value) {
  // Neither failure touches the value, so a caller may preset its own.
  if (!context || !context->GetSGOptionManager()) return E_FAIL;
  return context->GetSGOptionManager()->GetOptionValue(option, value);
}

HRESULT GetSGOptionValueFromDefaultContext(QORSGStaticOptionEnum option, float& value) {
  return GetSGOptionValueFromContext(&QORSGContext::Get(QORSGContext::Default), option, value);
}
