#include "strategies/vStrategyManager.h"

#include <cstdlib>

#include "System/QORGetEnv.h"

auto vStrategyManager::GetLayouts(bool primitiveRestart, const char* forced) -> Layouts {
  if (!forced)
    return primitiveRestart ? Layouts{TriList, EdgeLineStrip, LineListAndStrip}
                            : Layouts{TriList, EdgeLineList, LineList};
  const long bits = std::strtol(forced, nullptr, 10);
  return {static_cast<FaceLayout>(bits & 3), static_cast<EdgeLayout>(bits >> 2 & 1),
          static_cast<LineLayout>(bits >> 3 & 1)};
}

auto vStrategyManager::GetLayouts(bool primitiveRestart) -> Layouts {
  constexpr const char* Variable = "VisSurfacicRepGPStrategy";
  static const Layouts layouts[] = {GetLayouts(false, QORGetEnv(Variable)),
                                    GetLayouts(true, QORGetEnv(Variable))};
  return layouts[primitiveRestart];
}
