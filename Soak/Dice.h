#pragma once

#include <cstdint>
#include <initializer_list>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What one call of a scene chooses. A choice depends on the number of the call and its own name alone, so
// that others can be added, or left plain, without a change of it. Left plain are those that a reduction
// tries to do without, and those that a known difference switches off.
class Dice {
 public:
  Dice(uint32_t number, const std::set<std::string>& plain) : _number(number), _plain(plain) {}

  // True once in so many times.
  bool Chance(const char* name, unsigned oneIn);
  // The first is the plain one.
  template <class T>
  T One(const char* name, std::initializer_list<std::pair<const char*, T>> of) {
    const size_t index = IsPlain(name) ? 0 : Roll(name) % of.size();
    if (index != 0) Note(name, of.begin()[index].first);
    return of.begin()[index].second;
  }
  int Below(const char* name, int end);
  float Between(const char* name, float low, float high, float plain);
  uint32_t Color(const char* name);

  // By name, with their values, those that aren't plain.
  using Choices = std::vector<std::pair<std::string, std::string>>;
  const Choices& GetChoices() const { return _choices; }

 private:
  bool IsPlain(const char* name) const { return _plain.contains(name); }
  uint32_t Roll(const std::string& name);
  void Note(const char* name, const std::string& value) { _choices.emplace_back(name, value); }

  const uint32_t _number;
  const std::set<std::string>& _plain;
  std::map<std::string, uint32_t> _rolls;  // by name
  Choices _choices;
};
