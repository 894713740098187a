#pragma once

#include <atomic>

#include "System/QORExport.h"

class QOR3DViewpoint;
class QORSupport;

// Accompanies a support while it draws the six faces of a cube map. Hosts derive from it to act around each
// face. It is counted from 1, on any thread; a copy has a count of its own.
class QOR_EXPORT QORVisEnvMapGenConfig {
 public:
  QORVisEnvMapGenConfig() = default;
  QORVisEnvMapGenConfig(const QORVisEnvMapGenConfig& other) : _cleaning(other._cleaning) {}
  QORVisEnvMapGenConfig& operator=(const QORVisEnvMapGenConfig& other) {
    _cleaning = other._cleaning;
    return *this;
  }

  void AddRef() { ++_count; }
  void Release() {
    if (--_count == 0) delete this;
  }

  virtual void BeginCubeMapFaceRender(QORSupport&, QOR3DViewpoint&) {}
  virtual void EndCubeMapFaceRender(QORSupport&, QOR3DViewpoint&) {}
  unsigned GetEnvironmentCleaning() const { return _cleaning; }
  void SetEnvironmentCleaning(unsigned cleaning) { _cleaning = cleaning; }

 protected:
  virtual ~QORVisEnvMapGenConfig() = default;

 private:
  std::atomic<unsigned> _count = 1;
  unsigned _cleaning = 0;
};
