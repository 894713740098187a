/*
 * Finds which occurrences show in a window of a support, and has them turned into pick paths.
 * GPUPick gets the identifiers from ReadIdentifiers, which checks the window, moves its centre
 * into the viewport and calls the virtual _GetOutputData; on eSuccess the support's identifier
 * handler makes the paths. m_VpMap holds the viewpoints read so far, each with one callback for
 * its destruction.
 */
#include "picking/VisGPUIDManager.h"

#include "System/QORCheck.h"
#include "drawing/QORGraphicsDriver.h"
#include "picking/VisSGUniqueOccurrenceIDHandler.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

VisGPUIDManager* VisGPUIDManager::GetInstance() {
  // The first answer is kept for good, even a null one, so CreateGPUIDManager runs only once.
  static VisGPUIDManager* const s_instance = CreateGPUIDManager();
  return s_instance;
}

VisGPUIDManager::~VisGPUIDManager() {
  // A viewpoint that outlives the manager would otherwise call back into a deleted object.
  for (QOR3DViewpoint* const viewpoint : m_VpMap) RemoveSubscriberCallbacks(this, viewpoint);
}

void VisGPUIDManager::GPUPick(const QORSupport& support, QOR3DViewpoint& viewpoint, int x, int y,
                              int halfWidth, int halfHeight, QORPickPathList& paths, Result& result) {
  using Handler = VisSGUniqueOccurrenceIDHandler;
  const Handler* const idMgr = support.GetLetter().GetUniqueOccurrenceIDManager();
  if (!QORCheckPointer(idMgr)) return;
  Identifiers ids;
  result = ReadIdentifiers(support, viewpoint, x, y, halfWidth, halfHeight, ids);
  if (result != eSuccess || ids.empty()) return;
  const auto resolve = support.GetLetter().GetGPUPickingData().fast ? &Handler::GetRepPathFromID
                                                                    : &Handler::GetGPPickPathFromID;
  (idMgr->*resolve)(viewpoint, ids, x, y, halfWidth, halfHeight, ids.contains(BackgroundID), paths, result);
}

auto VisGPUIDManager::ReadIdentifiers(const QORSupport& support, QOR3DViewpoint& viewpoint, int x, int y,
                                      int halfWidth, int halfHeight, Identifiers& identifiers) -> Result {
  identifiers.clear();
  float width, height;
  support.GetWidthAndHeight(width, height);
  const auto fits = [](double center, double half, double size) {
    // The whole window must lie inside: in a width of 100, centre 90 with half 10 just fits,
    // centre 5 with half 10 does not.
    return center - half >= 0 && center + half <= size;
  };
  if (!support.ViewMode(QORViewFaces) || !fits(x, halfWidth, width) || !fits(y, halfHeight, height))
    return eFailure;
  // The second value is true only for a new entry, so repeated picks don't add the callback again.
  if (m_VpMap.insert(&viewpoint).second) {
    AddCallback(this, &viewpoint, QORViewpoint::VIEWPOINT_DESTROYED(), &VisGPUIDManager::_OnViewpointDeleteCB,
                &viewpoint);
  }

  int left, bottom, portWidth, portHeight;
  viewpoint.GetGLViewport(left, bottom, portWidth, portHeight);
  if (portWidth > 0 && portHeight > 0) {
    x -= left;
    // Turns the distance from the support's top into one from the viewport's top. With height 600,
    // bottom 100 and portHeight 400, y 150 is 450 above the support's bottom, 350 above the
    // viewport's, and so becomes 50.
    y = portHeight - (static_cast<int>(height) - y - bottom);
  }
  // Must come before _GetOutputData, which has no support among its arguments and gets it through
  // GetSupport.
  _support = &support;
  _GetOutputData(viewpoint, identifiers, x, y, halfWidth, halfHeight);
  // A single unreadable pixel fails the whole window, whatever else was found. An empty set still
  // counts as eSuccess, and GPUPick then stops without touching the paths.
  if (identifiers.contains(InvalidID)) return eFailure;
  return identifiers.size() == 1 && identifiers.contains(BackgroundID) ? eBackground : eSuccess;
}

void VisGPUIDManager::CleanUp(QOR3DViewpoint* iViewpoint) {
  // The viewpoint still lives here, so its callback has to go too; the rest is the same as at its
  // destruction.
  if (m_VpMap.contains(iViewpoint)) RemoveSubscriberCallbacks(this, iViewpoint);
  _OnViewpointDeleteCB(nullptr, nullptr, nullptr, iViewpoint, 0);
}

// The viewpoint is only an address by now.
void VisGPUIDManager::_OnViewpointDeleteCB(const char*, void*, QORNotification*, void* viewpoint, int) {
  auto* const iViewpoint = static_cast<QOR3DViewpoint*>(viewpoint);
  _CleanUp(iViewpoint);
  if (QORCheckTrue(m_VpMap.count(iViewpoint) == 1)) m_VpMap.erase(iViewpoint);
}

bool VisGPUIDManager::_GetOutputData(QOR3DViewpoint&, Identifiers&, int, int, int, int) {
  // Reached only where a deriving class has no reader of its own; the identifiers stay as they
  // are.
  return Check_TRUE_Failed__("0", __FILE__, __LINE__);
}

void VisGPUIDManager::_CleanUp(QOR3DViewpoint*) {
  Check_TRUE_Failed__("0", __FILE__, __LINE__);
}
