/*
 * Reads environment variables, handing out either a pointer to a kept string or a copy for the
 * caller to free.
 */
#include "System/QORGetEnv.h"

#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>
#include <unordered_set>

const char* QORGetEnv(const char* name) {
  const char* value = name ? std::getenv(name) : nullptr;
  if (!value) return nullptr;
  if (!*value) return "";
  // Callers keep the pointers, so every value met stays for ever.
  static constinit std::mutex mutex;
  // Rehashing moves no element of an unordered_set, so earlier pointers hold; equal values share
  // one string.
  static auto& values = *new std::unordered_set<std::string>;
  const std::lock_guard lock(mutex);
  return values.emplace(value).first->c_str();
}

int QORGetEnvValue(const char* name, char** value) {
  const char* found = name ? std::getenv(name) : nullptr;
  if (value) *value = found ? strdup(found) : nullptr;
  return found ? 0 : 1;
}
