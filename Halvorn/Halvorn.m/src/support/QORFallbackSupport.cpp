#include "support/QORFallbackSupport.h"

#include "support/l_QORSupport.h"

QORImplementClass(QORFallbackSupport, QORSupport);

QORFallbackSupport::QORFallbackSupport(int width, int height, const void* device)
    : QORSupport(width, height, device) {
  constexpr int Looks = 4;
  for (int look = 0; look < Looks; ++look) GetLetter().SetGASLookMaterial(nullptr, look);
}

QORFallbackSupport::QORFallbackSupport(const QORFallbackSupport& source) : QORSupport(source) {}

QORFallbackSupport::~QORFallbackSupport() = default;

const QORFallbackSupport& QORFallbackSupport::GetInstance() {
  static const QORFallbackSupport* const instance = new QORFallbackSupport(100, 100, nullptr);
  return *instance;
}
