/*
 * Lets nested edits on a thread share the outermost one, which gathers each postponed observer
 * once and runs its deferred tasks at the end.
 */
#include "occurrence/VisSGEdgeEdit.h"

#include "occurrence/VisSGOccurrenceObserver.h"

static constinit thread_local VisSGEdgeEdit* outermost = nullptr;

void VisSGEdgeEdit::Begin() {
  if (!outermost) outermost = this;
}

void VisSGEdgeEdit::End() {
  if (outermost != this) return;
  // Cleared before the loop, so that edits made by the tasks start an outermost edit of their own
  // and do not add to the list being walked.
  outermost = nullptr;
  for (VisSGOccurrenceObserver* const observer : _waiting) {
    observer->FlushDeferredTasks();
    observer->Release();
  }
}

bool VisSGEdgeEdit::Postpone(VisSGOccurrenceObserver& observer) {
  if (!outermost) return false;
  if (std::ranges::count(outermost->_waiting, &observer) == 0)
    outermost->_waiting.emplace_back(&observer)->AddRef();
  return true;
}
