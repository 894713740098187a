/*
 * Keeps one decoration version for the whole process in an atomic, which takes its start from the
 * environment on first use; the switch that deactivates decorations is read once and then stays.
 */
#include "sections/QORSGDecorationOptions.h"

#include <atomic>

#include "System/QORGetEnv.h"

namespace {

std::atomic<int>& DecorationVersion() {
  static std::atomic<int> version =
      QORGetEnv("DecorationsRollBackToV3") ? QORSGDecorationOptions::Floats : QORSGDecorationOptions::Doubles;
  return version;
}

}  // namespace

int QORSGDecorationOptions::GetDecorationVersion() {
  return DecorationVersion();
}

HRESULT QORSGDecorationOptions::SetDecorationVersion(int version) {
  int former = DecorationVersion();
  // Fails if another thread stored something else since the read above.
  return DecorationVersion().compare_exchange_strong(former, version) ? S_OK : E_FAIL;
}

bool QORSGDecorationOptions::AreDecorationsDeactivated() {
  static const bool areDeactivated = QORGetEnv("DecorationsDeactivated") != nullptr;
  return areDeactivated;
}
