#include "Engine/VisSceneGraphFactory.h"

#include <atomic>

namespace {
constinit std::atomic<VisSceneGraphFactory*> processFactory{nullptr};
}

VisSceneGraphFactory::VisSceneGraphFactory() {
  VisSceneGraphFactory* none = nullptr;
  processFactory.compare_exchange_strong(none, this);
}

VisSceneGraphFactory::~VisSceneGraphFactory() {
  VisSceneGraphFactory* self = this;
  processFactory.compare_exchange_strong(self, nullptr);
}

HRESULT VisSceneGraphFactory::GetSceneGraphFactory(VisSceneGraphFactory*& factory) {
  factory = processFactory;
  return factory ? S_OK : E_FAIL;
}
