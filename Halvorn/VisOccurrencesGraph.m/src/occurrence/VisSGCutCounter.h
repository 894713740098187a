#pragma once

#include <array>
#include <cstdint>

#include "Engine/VisSGFilterVisitor.h"

// Counts the cuts that an engine prepares for: sections, volumes by the full screen, and curves.
struct VisSGCutCounter : VisSGFilterVisitor {
  static constexpr unsigned FullScreenMethod = 3;

  void VisitClippingSections() override { ++counts[0]; }
  void BeginClippingVolumes(const void*, unsigned method, unsigned,
                            const QORVisClippingVolumesDataComputer*) override {
    counts[1] += method == FullScreenMethod;
  }
  void VisitClippingCurve(int, const float*, const float*, int) override { ++counts[2]; }

  std::array<uint32_t, 3> counts{};
};
