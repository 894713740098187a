#pragma once

#include <cstdint>
#include <unordered_set>

#include "System/QORExport.h"

class QOR3DViewpoint;
class QORNotification;
class QORPickPathList;
class QORSupport;

// Picks from a picture in which every pixel holds the identifier of the occurrence that it shows. The driver
// derives from it and reads that picture. For the main thread.
class QOR_EXPORT VisGPUIDManager {
 public:
  using Identifiers = std::unordered_set<uint32_t>;
  static constexpr uint32_t BackgroundID = 0xFFFFFFFF;
  static constexpr uint32_t InvalidID = 0xFFFFFFFE;  // the pixel could not be read

  enum Result : int {
    eSuccess = 0,
    eHit = 1,
    eBackground = 2,
    eHitAndBackground = 3,
    eFailure = 4,  // pick by geometry instead
    eUndefined = 5
  };

  // Null when the driver has no such picture.
  static VisGPUIDManager* GetInstance();
  VisGPUIDManager(const VisGPUIDManager&) = delete;
  VisGPUIDManager& operator=(const VisGPUIDManager&) = delete;
  virtual ~VisGPUIDManager();

  // The paths of what ReadIdentifiers finds: down to the reps where the support picks fast, else to
  // primitives.
  void GPUPick(const QORSupport& support, QOR3DViewpoint& viewpoint, int x, int y, int halfWidth,
               int halfHeight, QORPickPathList& paths, Result& result);
  // What lies in a window of the support, given by its centre, counted from the top, and half its size.
  // eSuccess: the identifiers, if any, are to be turned into paths.
  Result ReadIdentifiers(const QORSupport& support, QOR3DViewpoint& viewpoint, int x, int y, int halfWidth,
                         int halfHeight, Identifiers& identifiers);
  // Lets go of what is kept for a viewpoint; its end does so too.
  void CleanUp(QOR3DViewpoint* iViewpoint);

 protected:
  VisGPUIDManager() = default;

  // The support whose pixels are read.
  const QORSupport* GetSupport() const { return _support; }
  // The centre lies in the viewpoint's viewport, where it has one.
  virtual bool _GetOutputData(QOR3DViewpoint& viewpoint, Identifiers& identifiers, int x, int y,
                              int halfWidth, int halfHeight);
  virtual void _CleanUp(QOR3DViewpoint* viewpoint);

 private:
  void _OnViewpointDeleteCB(const char*, void* sender, QORNotification*, void* viewpoint, int);

  std::unordered_set<QOR3DViewpoint*> m_VpMap;
  const QORSupport* _support = nullptr;
};
