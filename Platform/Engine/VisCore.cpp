/*
 * Keeps the pointer to the process's factory: a new factory takes the slot if it is empty, and a
 * destroyed one clears it if it was the holder.
 */
#include "Engine/VisCore.h"

#include <atomic>

namespace {
constinit std::atomic<VisCoreFactory*> processFactory{nullptr};
}

VisRawBuffer::~VisRawBuffer() = default;
VisVerticesDescription::~VisVerticesDescription() = default;
VisIndicesDescription::~VisIndicesDescription() = default;

VisCoreFactory::VisCoreFactory() {
  VisCoreFactory* none = nullptr;
  processFactory.compare_exchange_strong(none, this);
}

VisCoreFactory::~VisCoreFactory() {
  VisCoreFactory* self = this;
  processFactory.compare_exchange_strong(self, nullptr);
}

HRESULT VisCoreFactory::GetCoreFactory(VisCoreFactory*& factory) {
  factory = processFactory;
  return factory ? S_OK : E_FAIL;
}
