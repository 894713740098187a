#pragma once

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <optional>
#include <random>
#include <vector>

#include "System/QORGetEnv.h"

// Visits the parts of a rep in their order. A test may set an environment variable to a number: that seeds a
// new random order for every visit, on which no picture may depend.
class QORShuffle {
 public:
  explicit QORShuffle(const char* variable) {
    if (const char* const seed = QORGetEnv(variable)) _random.emplace(std::atoi(seed));
  }

  bool IsOn() const { return _random.has_value(); }

  // Calls `visit` with the numbers from 0 to count - 1.
  void Visit(int count, auto&& visit) {
    if (!_random) {
      for (int i = 0; i < count; ++i) visit(i);
      return;
    }
    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::shuffle(order.begin(), order.end(), *_random);
    for (const int i : order) visit(i);
  }

 private:
  std::optional<std::mt19937> _random;
};
