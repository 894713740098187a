/*
 * Measures elapsed and processor time of a named interaction; the derived class also brackets it
 * with start and stop points. One mutex, shared by all instances, guards name and timer. Derived
 * methods hold it while they call base methods that lock it again, so it must let a thread lock it
 * repeatedly.
 */
#include "base/QORVizTimerInteraction.h"

#include <algorithm>
#include <mutex>

#include "System/QORSysHost.h"

constinit QORMutex QORVizTimerInteraction::_InteractionMutex;

static int32_t ToMilliseconds(uint64_t microseconds) {
  // Rounds down but never below 1: 400 microseconds give 1, and 2500 give 2.
  return static_cast<int32_t>(std::clamp<uint64_t>(microseconds / 1000, 1, INT32_MAX));
}

QORVizTimerInteraction::~QORVizTimerInteraction() = default;

HRESULT QORVizTimerInteraction::StartInteraction(const char* name) {
  const std::lock_guard lock(_InteractionMutex);
  _name = name ? std::optional<std::string>(name) : std::nullopt;
  _timer = ZMOSysTimer();
  return S_OK;
}

HRESULT QORVizTimerInteraction::StopInteraction(int32_t& elapsed, int32_t& processor) {
  const std::lock_guard lock(_InteractionMutex);
  uint64_t used, passed;
  _timer.GetTime(used, passed);
  elapsed = ToMilliseconds(passed);
  processor = ToMilliseconds(used);
  return S_OK;
}

const char* QORVizTimerInteraction::GetInteractionName() const {
  const std::lock_guard lock(_InteractionMutex);
  // The pointer holds only until the next StartInteraction replaces the name or the object dies.
  return _name ? _name->c_str() : nullptr;
}

QORVizPerfoInteraction::~QORVizPerfoInteraction() {
  MarkStop();
}

HRESULT QORVizPerfoInteraction::StartInteraction(const char* name) {
  const std::lock_guard lock(_InteractionMutex);
  const HRESULT result = QORVizTimerInteraction::StartInteraction(name);
  return FAILED(result) ? result : QORMakeStartPoint(this, GetInteractionName(), 0);
}

HRESULT QORVizPerfoInteraction::StopInteraction(int32_t& elapsed, int32_t& processor) {
  // Set first, so that both are 0 when MarkStop fails, as it does without a name.
  elapsed = processor = 0;
  const HRESULT result = MarkStop();
  return FAILED(result) ? result : QORVizTimerInteraction::StopInteraction(elapsed, processor);
}

HRESULT QORVizPerfoInteraction::MarkStop() {
  const std::lock_guard lock(_InteractionMutex);
  return GetInteractionName() ? QORMakeStopPoint(this, GetInteractionName(), 0) : E_FAIL;
}

HRESULT QORVizPerfoInteraction::GetMemoryUsed(uint32_t& used) {
  uint64_t resident, discounted, unused[4];
  int flag;
  const HRESULT result =
      QORGetMemoryInfo(unused[0], resident, unused[1], unused[2], discounted, unused[3], flag);
  // On failure `used` keeps the caller's value.
  if (SUCCEEDED(result)) used = static_cast<uint32_t>(resident - discounted);
  return result;
}
