#include "primitives/QORGPShareCountHandler.h"

#include "System/QORCheck.h"
#include "base/SGLifeTracker.h"
#include "primitives/QORGraphicPrimitive.h"

void QORGPShareCountHandler::IncreaseShareCount(QORGraphicPrimitive& gp) {
  gp._share.fetch_add(1, std::memory_order_relaxed);
  SGLifeTracker::Tell(&gp, SGLifeTracker::Shared);
}

void QORGPShareCountHandler::DecreaseShareCount(QORGraphicPrimitive& gp) {
  uint32_t share = gp._share.load(std::memory_order_relaxed);
  do {
    if ((share & ~QORGraphicPrimitive::InEdition) == 0) {
      CheckFailure__("ShareCount handling error", __FILE__, __LINE__);
      return;
    }
  } while (!gp._share.compare_exchange_weak(share, share - 1, std::memory_order_relaxed));
  SGLifeTracker::Tell(&gp, SGLifeTracker::Unshared);
}
