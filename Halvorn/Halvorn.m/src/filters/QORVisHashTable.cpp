/*
 * Only the address counts: the hash takes its low 32 bits without the lowest two.
 */
#include "filters/QORVisHashTable.h"

#include <cstdint>

unsigned int QORVisHashIt(void* key) {
  return static_cast<unsigned int>(static_cast<int32_t>(reinterpret_cast<uintptr_t>(key)) >> 2);
}

int QORVisHashCompare(void* stored, void* wanted) {
  return stored == wanted;
}
