/*
 * Copies a post-process pass and searches its texture slots by target, which is the value, not the
 * key.
 */
#include "passes/CustomPassPostProcessDesc.h"

#include <algorithm>

CustomPassDesc* CustomPassPostProcessDesc::Clone() const {
  return new CustomPassPostProcessDesc(*this);
}

bool CustomPassPostProcessDesc::IsMapBound(unsigned target) const {
  return std::ranges::any_of(_textureSlots, [&](const auto& slot) { return slot.second == target; });
}
