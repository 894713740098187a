/*
 * Hands out the frames of a picture to its steps in turn and tells when all have run often enough.
 * ResetSteps, AddStep, SetMinimumDraw and ComputeSteps build the list. InitSteps must follow,
 * since a new sticky step holds its first turn only once that has armed it. NextStep then picks a
 * step and counts its progress, and EndStep compares progress with the counts.
 */
#include "support/QORVisDeferredDrawStack.h"

#include <algorithm>
#include <utility>

void QORVisDeferredDrawStack::ResetSteps() {
  _steps.clear();
  _minimumDraw = 0;
}

void QORVisDeferredDrawStack::AddStep(EType type, int count, unsigned flags) {
  _steps.push_back({type, static_cast<uint32_t>(count), flags});
}

void QORVisDeferredDrawStack::SetMinimumDraw(unsigned count) {
  _minimumDraw = std::max(_minimumDraw, count);
}

void QORVisDeferredDrawStack::ComputeSteps() {
  if (_minimumDraw > 0) _steps.push_back({DrawStep, _minimumDraw, 0});
}

void QORVisDeferredDrawStack::InitSteps() {
  _current = None;
  _counter = -1;
  _currentType = NoStep;
  _currentFlags |= Init;
  _forceDraw = _forceFinish = false;
  for (Step& step : _steps) {
    step.held = step.flags & Sticky;
    if (!(step.flags & KeepProgress)) step.progress = 0;
  }
}

// The steps may have been replaced while the picture was under way.
QORVisDeferredDrawStack::Step* QORVisDeferredDrawStack::FindCurrentStep() {
  return _current >= 0 && _current < std::ssize(_steps) ? &_steps[_current] : nullptr;
}

int QORVisDeferredDrawStack::FindNextStep() const {
  const int count = static_cast<int>(_steps.size());
  for (int i = 1; i <= count; ++i) {
    // Starts after the current step and tries that one last. From None, which is -1, the first
    // index is 0.
    const int index = (_current + i) % count;
    if (!_steps[index].IsFinished()) return index;
  }
  return None;
}

int QORVisDeferredDrawStack::NextStep(bool& draw) {
  _currentFlags = 0;
  // A forced draw advances no step. While locked it stays owed, as the exchange is not reached.
  draw = _locks != 0 || std::exchange(_forceDraw, false);
  if (_locks == 0) ++_counter;
  if (draw) {
    _currentType = DrawStep;
    return _counter;
  }
  Step* step = FindCurrentStep();
  if (step) _currentType = step->type;
  // Two draw steps (D) and three ray tracing steps (R) run as D, R, D, R, R, or as D, R, R, R, D
  // when the second is sticky. A step that loses its turn is armed again for its next one.
  if (!step || !step->held || step->IsFinished()) {
    if (step) step->held = step->flags & Sticky;
    const int next = FindNextStep();
    if (next == None) return _counter;
    _current = next;
    step = &_steps[next];
  }
  _currentType = step->type;
  _currentFlags = step->flags;
  ++step->progress;
  draw = step->type == DrawStep;
  return _counter;
}

int QORVisDeferredDrawStack::EndStep() {
  if (!IsActivated()) return 1;
  Step* const step = FindCurrentStep();
  if (std::exchange(_forceFinish, false) && step) step->progress = step->count;
  if (_forceDraw || !std::ranges::all_of(_steps, &Step::IsFinished)) return 0;
  _current = None;
  return 1;
}

void QORVisDeferredDrawStack::ForceDrawOnNextStep() {
  if (IsActivated()) _forceDraw = true;
}

void QORVisDeferredDrawStack::UnlockCurrentStep() {
  if (Step* const step = FindCurrentStep()) step->held = false;
}

void QORVisDeferredDrawStack::Unlock() {
  if (_locks > 0) --_locks;
}

unsigned QORVisDeferredDrawStack::GetCurrentStepCount() const {
  unsigned count = 0;
  for (const Step& step : _steps) count += step.progress;
  return count;
}
