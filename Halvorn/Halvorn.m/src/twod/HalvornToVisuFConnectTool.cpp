/*
 * Holds the two states of the process that each operation of the header asks before it calls a
 * host: the host built last and the mode without graphics.
 */
#include "twod/HalvornToVisuFConnectTool.h"

#include <atomic>

#include "base/QORVisBaseEnv.h"

constinit HalvornToVisuFConnectTool* HalvornToVisuFConnectTool::_implInstance = nullptr;

// The environment gives the first value when somebody first reads or sets the mode; after that
// only SetNonVisuMode changes it.
static std::atomic<bool>& NonVisuMode() {
  static std::atomic<bool> mode = QORVisBaseEnv::IsQORVisNoGraphicalAPI() != 0;
  return mode;
}

HalvornToVisuFConnectTool::HalvornToVisuFConnectTool() { _implInstance = this; }

HalvornToVisuFConnectTool::~HalvornToVisuFConnectTool() {
  // An older host that ends late must not unhook the newer one.
  if (_implInstance == this) _implInstance = nullptr;
}

bool HalvornToVisuFConnectTool::IsNonVisuMode() { return NonVisuMode(); }

void HalvornToVisuFConnectTool::SetNonVisuMode(bool on) { NonVisuMode() = on; }
