#pragma once

#include "System/QORExport.h"

// A buffer of the graphics device.
struct QORVisGPUStorage {
  unsigned ID = 0;
};

// Keeps count of the geometry that lives on the GPU, by number and memory space.
class QOR_EXPORT QORVisGPUStorageManager {
 public:
  // What a storage holds.
  static constexpr unsigned s_VertexStreamType = 0, s_IndexStreamType = 1, s_PrimitiveType = 2,
                            s_RawBufferType = 3;

  // The render engine keeps its buffers itself: one record stands for all of them.
  QORVisGPUStorage* GetStorage(unsigned identifier, unsigned space);
  // For whoever gives up geometry that a render may have copied.
  static void sFreeStorageInAllManagers(unsigned storage, unsigned space);
};
