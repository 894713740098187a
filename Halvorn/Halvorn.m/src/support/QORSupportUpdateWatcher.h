#pragma once

#include <array>
#include <cstdint>

#include "System/QORExport.h"

class QORGraphicMaterial;
class QORViewpoint;
template <class T>
class list;

// Tells whether what was derived from a support's scene is still up to date. It hangs bags of its own above
// the root bags of the main 3D viewpoints, where they hear of every edit below. What shows the looks of the
// scene is also out of date once any material of the process has changed.
class QOR_EXPORT QORSupportUpdateWatcher {
 public:
  // What is derived. Drivers use further numbers up to 10; 7 and 10 follow the highlighted reps.
  enum Product : int { Sprites = 0, Introspection = 2, Shadows = 3, Environment = 5, RayTracingGeometry = 6 };

  QORSupportUpdateWatcher();
  QORSupportUpdateWatcher(const QORSupportUpdateWatcher&) = delete;
  QORSupportUpdateWatcher& operator=(const QORSupportUpdateWatcher&) = delete;
  ~QORSupportUpdateWatcher();

  // A viewpoint that is new puts everything out of date.
  void Refresh(const list<QORViewpoint>& viewpoints);

  // What reps without a material show. Its mapping operator computes texture coordinates for them as those
  // of materials do, also for whoever reads the reps without a frame, and so looks above them for it. May be
  // null.
  void SetDefaultMaterial(QORGraphicMaterial* material);

  void SetUpToDate(int product, bool upToDate);
  // Also true for a number that nobody watches.
  bool IsUpToDate(int product) const;

  // While locked, changes of the scene don't count. Locks nest.
  void Lock();
  void Unlock();

 private:
  class WatchBag;
  enum Kind { Main, Highlight, Dialog, KindCount };

  std::array<WatchBag*, KindCount> _bags;
  std::array<uint64_t, RayTracingGeometry + 1> _materials{};  // as they were when a product was made
  unsigned _locks = 0;
};
