/*
 * Draws repeatable choices by hashing, so that no name disturbs the rolls of another. Chance,
 * Below and Between, and Color by way of One, ask first whether a name is plain, and a plain name
 * uses up no roll. Results that count as not plain are noted in the order in which they were
 * chosen.
 */
#include "Dice.h"

#include <array>
#include <cstdio>

bool Dice::Chance(const char* name, unsigned oneIn) {
  const bool isTrue = !IsPlain(name) && Roll(name) % oneIn == 0;
  if (isTrue) Note(name, "");
  return isTrue;
}

int Dice::Below(const char* name, int end) {
  const int value = IsPlain(name) ? 0 : static_cast<int>(Roll(name) % static_cast<unsigned>(end));
  if (value != 0) Note(name, std::to_string(value));
  return value;
}

float Dice::Between(const char* name, float low, float high, float plain) {
  if (IsPlain(name)) return plain;
  // 24 bits fit a float exactly, so the fraction stays below one: at most 16777215 / 16777216.
  const float value = low + (high - low) * static_cast<float>(Roll(name) >> 8) / (1 << 24);
  char text[32];
  std::snprintf(text, sizeof text, "%.6g", value);
  Note(name, text);
  return value;
}

uint32_t Dice::Color(const char* name) {
  return One<uint32_t>(name, {{"orange", 0xFF8000FF},
                              {"red", 0xE01010FF},
                              {"green", 0x10E010FF},
                              {"blue", 0x1010E0FF},
                              {"cyan", 0x10E0E0FF},
                              {"white", 0xFFFFFFFF},
                              {"grey", 0x808080FF}});
}

uint32_t Dice::Roll(const std::string& name) {
  // The count of earlier rolls under this name makes a repeated choice differ from the first.
  uint64_t hash = _number * 0x9E3779B97F4A7C15u + _rolls[name]++;
  const auto mix = [&] {
    hash = (hash ^ hash >> 30) * 0xBF58476D1CE4E5B9u;
    hash = (hash ^ hash >> 27) * 0x94D049BB133111EBu;
    hash ^= hash >> 31;
  };
  mix();
  for (const char letter : name) hash += static_cast<unsigned char>(letter), mix();
  return static_cast<uint32_t>(hash >> 32);
}
