#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class IVisTexturePtr;

// Writes a texture as a DDS file in memory, with all its levels, faces, slices and layers.
class QOR_EXPORT vDDSExporter {
 public:
  virtual ~vDDSExporter() = default;

  // The caller frees the bytes with `::operator delete`. E_FAIL, and nothing is changed, for formats that
  // such files don't hold.
  HRESULT Export(const IVisTexturePtr& texture, char*& bytes, uint64_t& size);
};
