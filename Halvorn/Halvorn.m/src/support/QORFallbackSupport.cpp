#include "support/QORFallbackSupport.h"

#include <atomic>

#include "support/l_QORSupport.h"

QORImplementClass(QORFallbackSupport, QORSupport);

QORFallbackSupport::QORFallbackSupport(int width, int height, const void* device)
    : QORSupport(width, height, device) {
  constexpr int Looks = 4;
  for (int look = 0; look < Looks; ++look) GetLetter().SetGASLookMaterial(nullptr, look);
}

QORFallbackSupport::QORFallbackSupport(const QORFallbackSupport& source) : QORSupport(source) {}

QORFallbackSupport::~QORFallbackSupport() = default;

// Made without a lock: hosts are told of its materials, and other threads may draw their first frame
// meanwhile.
const QORFallbackSupport& QORFallbackSupport::GetInstance() {
  static constinit std::atomic<const QORFallbackSupport*> instance = nullptr;
  const QORFallbackSupport* known = instance;
  if (known) return *known;
  auto* const made = new QORFallbackSupport(100, 100, nullptr);
  if (instance.compare_exchange_strong(known, made)) return *made;
  made->Release();
  return *known;
}
