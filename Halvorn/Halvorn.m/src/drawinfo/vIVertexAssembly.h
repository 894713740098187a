#pragma once

#include <cstdint>

#include "System/QORExport.h"

// Streams of vertices and indices that a graphics device draws ranges of. The streams are still to come.
class QOR_EXPORT vIVertexAssembly {
 public:
  // Bits that choose among the shaders of the device.
  unsigned GetShaderOption() const { return _shaderOption; }
  void SetShaderOption(unsigned option) { _shaderOption |= option; }

 protected:
  friend class QORCacheOfDestroyedElements;
  virtual ~vIVertexAssembly() = default;

 private:
  uint16_t _shaderOption = 0;
};
