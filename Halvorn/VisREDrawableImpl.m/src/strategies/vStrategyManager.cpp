/*
 * Holds the strategy objects and picks among them by layout. A getter for faces, edges or lines
 * asks for the layouts under the given restart flag and uses the fitting member as an index, so
 * the order of the objects has to follow the enumerations. The layouts are worked out once for
 * both values of the flag, from the environment variable if it is set.
 */
#include "strategies/vStrategyManager.h"

#include <cstdlib>

#include "System/QORGetEnv.h"
#include "strategies/vImplDrawable_EdgeGPStrategy.h"
#include "strategies/vImplDrawable_FaceGPStrategy.h"
#include "strategies/vImplDrawable_LineGPStrategy.h"
#include "strategies/vImplDrawable_MarkerGPStrategy.h"

namespace {

// The four have no fields and differ in nothing but their addresses.
constexpr vImplDrawable_FaceGPStrategy faces[4];
constexpr vImplDrawable_EdgeGPStrategy edges[] = {vImplDrawable_EdgeGPStrategy(false),
                                                  vImplDrawable_EdgeGPStrategy(true)};
constexpr vImplDrawable_LineGPStrategy lines[] = {vImplDrawable_LineGPStrategy(false),
                                                  vImplDrawable_LineGPStrategy(true)};
constexpr vImplDrawable_MarkerGPStrategy markers;

}  // namespace

const vImplDrawable_FaceGPStrategy* const vStrategyManager::s_FaceStrategies[] = {faces, faces + 1, faces + 2,
                                                                                  faces + 3};
const vImplDrawable_EdgeGPStrategy* const vStrategyManager::s_EdgeStrategies[] = {edges, edges + 1};
const vImplDrawable_LineGPStrategy* const vStrategyManager::s_LineStrategies[] = {lines, lines + 1};
const vImplDrawable_MarkerGPStrategy* const vStrategyManager::s_MarkerStrategies[] = {&markers};

const vImplDrawable_FaceGPStrategy& vStrategyManager::GetFaceStrategy(bool primitiveRestart) {
  return faces[GetLayouts(primitiveRestart).faces];
}

const vImplDrawable_EdgeGPStrategy& vStrategyManager::GetEdgeStrategy(bool primitiveRestart) {
  return edges[GetLayouts(primitiveRestart).edges];
}

const vImplDrawable_LineGPStrategy& vStrategyManager::GetLineStrategy(bool primitiveRestart) {
  return lines[GetLayouts(primitiveRestart).lines];
}

const vImplDrawable_MarkerGPStrategy& vStrategyManager::GetMarkerStrategy(bool) {
  return markers;
}

auto vStrategyManager::GetLayouts(bool primitiveRestart, const char* forced) -> Layouts {
  if (!forced)
    return primitiveRestart ? Layouts{TriList, EdgeLineStrip, LineListAndStrip}
                            : Layouts{TriList, EdgeLineList, LineList};
  // A forced value overrules the restart flag altogether. "13" is 1101 in binary: TriStrip for the
  // faces, EdgeLineStrip and LineListAndStrip. Text that doesn't start with a number reads as 0,
  // which means lists throughout.
  const long bits = std::strtol(forced, nullptr, 10);
  return {static_cast<FaceLayout>(bits & 3), static_cast<EdgeLayout>(bits >> 2 & 1),
          static_cast<LineLayout>(bits >> 3 & 1)};
}

auto vStrategyManager::GetLayouts(bool primitiveRestart) -> Layouts {
  constexpr const char* Variable = "VisSurfacicRepGPStrategy";
  // Read at the first call and then kept, so a later change of the variable can't make a stream be
  // filled otherwise than it was laid out.
  static const Layouts layouts[] = {GetLayouts(false, QORGetEnv(Variable)),
                                    GetLayouts(true, QORGetEnv(Variable))};
  return layouts[primitiveRestart];
}
