/*
 * Questions the host in steps: whether the support is a graphic window, then for its multipipe
 * data, and with that data for the role or index. Each output is preset, so a step that yields
 * nothing leaves neither slave nor active, or -1.
 */
#include "culling/QORMultipipe.h"

#include "base/HalvornToVisuFConnectTool.h"
#include "support/QORSupport.h"

using HostTool = HalvornToVisuFConnectTool;

namespace {

bool IsGraphicWindow(const QORSupport& support) {
  QORMetaClass* window = nullptr;
  HostTool::MetaObject_QORGraphicWindow(window);
  return window && support.GetMetaObject()->IsAKindOf(window);
}

VisMultipipeData* GetData(const QORSupport& window) {
  VisMultipipeData* data = nullptr;
  HostTool::GetMultipipeData(&window, data);
  return data;
}

}  // namespace

QORMultipipe::Role QORMultipipe::GetRole(const QORSupport& support) {
  VisMultipipeData* const data = IsGraphicWindow(support) ? GetData(support) : nullptr;
  if (!data) return {};
  int isSlave = 0, isActive = 0;
  HostTool::IsMultipipeActivated(data, isActive);
  HostTool::IsSlaveWindow(&support, isSlave);
  return {isSlave != 0, isActive != 0};
}

int QORMultipipe::GetSlaveWindowIndex(const QORSupport& support) {
  int index = -1;
  if (!IsGraphicWindow(support)) return index;
  QORSupport* master = nullptr;
  HostTool::GetMasterGWForPassiveStereoCulling(&support, master);
  // A master's data is used when the host names one; otherwise the window's own.
  if (VisMultipipeData* const data = GetData(master ? *master : support))
    HostTool::GetSlaveWindowIndex(data, index);
  return index;
}
