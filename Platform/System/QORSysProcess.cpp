#include "System/QORSysProcess.h"

#include <atomic>

namespace {

constinit std::atomic<int> theStage{0};
constinit std::atomic<int> theBatchMode{0};

}  // namespace

int QORDevelopmentStage(int) {
  return theStage.load(std::memory_order_relaxed);
}
void QORSetDevelopmentStage(int stage) {
  theStage = stage;
}

int QORSysGetBatchMode() {
  return theBatchMode.load(std::memory_order_relaxed);
}
void QORSysSetBatchMode(int mode) {
  theBatchMode = mode;
}
