/*
 * Keeps a list of stacks without duplicates and passes a change on to them in the order in which
 * they were attached.
 */
#include "ambiance/QORVisAttachedStacks.h"

#include <algorithm>

#include "environment/QORVisInfiniteEnvironmentStack.h"

void QORVisAttachedStacks::Attach(QORVisInfiniteEnvironmentStack* stack) {
  if (std::ranges::find(_stacks, stack) == _stacks.end()) _stacks.push_back(stack);
}

// Detaching a stack that is not listed does nothing.
void QORVisAttachedStacks::Detach(QORVisInfiniteEnvironmentStack* stack) {
  std::erase(_stacks, stack);
}

void QORVisAttachedStacks::SetModify(bool recomputeDeferredDraw) const {
  // A subscriber of one support may change which stacks there are.
  for (size_t i = 0; i < _stacks.size(); ++i) _stacks[i]->SetModify(recomputeDeferredDraw);
}
