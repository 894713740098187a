#pragma once

#include "base/QORVizAllocator.h"

// Base of what the handle of an iteration points to. Each iteration has its own, so that they may nest.
struct IterationState {
  static void* operator new(size_t size) noexcept { return QORVizObjectPool::AllocateObject(size); }
  static void operator delete(void* state, size_t size) { QORVizObjectPool::ReleaseObject(state, size); }
};

inline HRESULT BeginState(void*& handle, void* state) {
  handle = state;
  return state ? S_OK : E_OUTOFMEMORY;
}

template <class State>
HRESULT EndState(void* handle) {
  delete static_cast<State*>(handle);
  return handle ? S_OK : E_INVALIDARG;
}
