/*
 * Keeps one atomic creator for each entry, so threads may register and load concurrently.
 */
#include "Math/QORZRWDynamic.h"

#include <atomic>

static constinit std::atomic<QORZRWDynamic::Creator> s_Creators[2];

QORZRWDynamic::Creator QORZRWDynamic::Load(Entry entry) {
  return s_Creators[entry];
}

void QORZRWDynamic::Register(Entry entry, Creator creator) {
  s_Creators[entry] = creator;
}
