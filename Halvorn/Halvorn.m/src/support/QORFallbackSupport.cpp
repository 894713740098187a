#include "support/QORFallbackSupport.h"

QORImplementClass(QORFallbackSupport, QORSupport);

QORFallbackSupport::QORFallbackSupport(int width, int height, const void* device)
    : QORSupport(width, height, device) {}

QORFallbackSupport::QORFallbackSupport(const QORFallbackSupport& source) : QORSupport(source) {}

QORFallbackSupport::~QORFallbackSupport() = default;

const QORFallbackSupport& QORFallbackSupport::GetInstance() {
  static const QORFallbackSupport* const instance = new QORFallbackSupport(100, 100, nullptr);
  return *instance;
}
