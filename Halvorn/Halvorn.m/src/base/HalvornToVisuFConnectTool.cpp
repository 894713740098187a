/*
 * Keeps the registered host and the process-wide switch for working without graphics: the
 * environment sets the switch at its first use, and a host that ends unregisters itself unless a
 * later one has taken its place.
 */
#include "base/HalvornToVisuFConnectTool.h"

#include <atomic>

#include "base/QORVisBaseEnv.h"

constinit HalvornToVisuFConnectTool* HalvornToVisuFConnectTool::_implInstance = nullptr;

static std::atomic<bool>& NonVisuMode() {
  static std::atomic<bool> _isNonVisuMode = QORVisBaseEnv::IsQORVisNoGraphicalAPI() != 0;
  return _isNonVisuMode;
}

HalvornToVisuFConnectTool::HalvornToVisuFConnectTool() {
  RegisterImplInstance(this);
}

HalvornToVisuFConnectTool::~HalvornToVisuFConnectTool() {
  if (_implInstance == this) RegisterImplInstance(nullptr);
}

bool HalvornToVisuFConnectTool::IsNonVisuMode() {
  return NonVisuMode();
}

void HalvornToVisuFConnectTool::SetNonVisuMode(bool on) {
  NonVisuMode() = on;
}
