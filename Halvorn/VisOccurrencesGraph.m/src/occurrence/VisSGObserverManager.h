#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class QORRep;
class QORViewpoint;
class VisSGOccurrenceObserver;

// Which observer follows a root rep, for whoever draws that rep. It holds no references; an observer that
// ends leaves it. For the thread that edits the scene.
class QOR_EXPORT VisSGObserverManager {
 public:
  // E_FAIL when the rep has one, or for the others when it has none.
  static HRESULT RegisterObserver(const QORRep* rootRep, VisSGOccurrenceObserver* observer);
  static HRESULT GetObserver(const QORRep* rootRep, VisSGOccurrenceObserver*& observer);
  static HRESULT UnregisterObserver(const QORRep* rootRep);
  // That of the viewpoint's bag; for the clone that a frame draws, that of the original. Null without one.
  static VisSGOccurrenceObserver* GetObserver(QORViewpoint& viewpoint);

 private:
  friend class VisSGOccurrenceObserver;
  static void Forget(const VisSGOccurrenceObserver* observer);
};

// The number of nodes, and the bytes of the tree, the pools and the hooks. Zeros without an observer.
QOR_EXPORT void GetViewpointObserverStats(QORViewpoint* viewpoint, uint64_t stats[4]);
