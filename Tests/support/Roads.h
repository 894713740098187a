/*
 * Switches a stage between three ways of drawing and compares the pictures that result. Take sets
 * the road before a picture is drawn; CountDifferences then counts the pixels that LooksAs doesn't
 * accept.
 */
#pragma once

#include <cstdlib>
#include <vector>

#include "quality/VisQualityData.h"
#include "support/Stage.h"
#include "support/l_QORSupport.h"

// The ways that a scene can take to the picture.
enum Road { DisplayLists, DrawInformation, Engine };
// In the order of Road, whose values are the indices.
inline constexpr const char* roadNames[] = {"display lists", "draw information", "engine"};

inline void Take(Stage& stage, Road road) {
  l_QORSupport& letter = stage.GetSupport().GetLetter();
  VisQualityData quality = letter.GetCurrentQuality(true);
  // Both switches are set on each call, so a stage can go from one road to another in any order.
  // Display lists are what is left with both off.
  quality.ForceCompiledPath = road == DrawInformation;
  letter.ModifyQuality(VisQuality::Static, quality);
  letter.ForceActivateOptimizedRendering(road == Engine);
}

// Within what the roads round differently.
inline bool LooksAs(uint32_t a, uint32_t b, int levels = 2) {
  const auto isOff = [&](int shift) {
    return std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > levels;
  };
  // The lowest byte isn't compared. With 2 levels, 0x80 and 0x82 in a channel still match, 0x80
  // and 0x83 don't.
  return !isOff(8) && !isOff(16) && !isOff(24);
}

inline int CountDifferences(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
  int count = 0;
  // Needs b to be at least as long as a.
  for (size_t i = 0; i < a.size(); ++i) count += !LooksAs(a[i], b[i]);
  return count;
}
