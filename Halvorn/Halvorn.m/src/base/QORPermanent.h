#pragma once

// Holds a global that is there before any initialiser runs and is never destroyed, so that constructors and
// destructors of other globals may use it:  constinit QORPermanent<std::vector<int>> numbers;
template <class T>
union QORPermanent {
  constexpr QORPermanent() : value() {}
  ~QORPermanent() {}

  T value;
};
