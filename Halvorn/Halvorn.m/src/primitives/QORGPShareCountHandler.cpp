/*
 * Keeps the holders of a primitive in one atomic word, next to flag bits. The first slot is a flag
 * and each further one a count, so three slots are the flag and a count of 2, which CountHolders
 * adds up to 3.
 */
#include "primitives/QORGPShareCountHandler.h"

#include "System/QORCheck.h"
#include "base/SGLifeTracker.h"
#include "primitives/QORGraphicPrimitive.h"

void QORGPShareCountHandler::IncreaseShareCount(QORGraphicPrimitive& gp) {
  gp._share.fetch_add(1, std::memory_order_relaxed);
  SGLifeTracker::Tell(&gp, SGLifeTracker::Shared);
}

void QORGPShareCountHandler::DecreaseShareCount(QORGraphicPrimitive& gp) {
  // Test and subtraction must see the same value, hence the loop: taking 1 from a count of zero
  // would borrow from the flag bits.
  uint32_t share = gp._share.load(std::memory_order_relaxed);
  do {
    if ((share & QORGraphicPrimitive::ShareCount) == 0) {
      CheckFailure__("ShareCount handling error", __FILE__, __LINE__);
      return;
    }
  } while (!gp._share.compare_exchange_weak(share, share - 1, std::memory_order_relaxed));
  SGLifeTracker::Tell(&gp, SGLifeTracker::Unshared);
}

void QORGPShareCountHandler::EnterSlot(QORGraphicPrimitive& gp) {
  constexpr uint32_t InSlot = QORGraphicPrimitive::InSlot;
  if (gp._share.fetch_or(InSlot, std::memory_order_relaxed) & InSlot) IncreaseShareCount(gp);
}

void QORGPShareCountHandler::LeaveSlot(QORGraphicPrimitive& gp) {
  constexpr uint32_t InSlot = QORGraphicPrimitive::InSlot;
  // Of three slots the first to leave clears the flag, and the next two take the count from 2 to
  // 0.
  if ((gp._share.fetch_and(~InSlot, std::memory_order_relaxed) & InSlot) == 0) DecreaseShareCount(gp);
}

unsigned QORGPShareCountHandler::CountHolders(const QORGraphicPrimitive& gp) {
  const uint32_t share = gp._share.load(std::memory_order_relaxed);
  return (share & QORGraphicPrimitive::ShareCount) + ((share & QORGraphicPrimitive::InSlot) != 0);
}
