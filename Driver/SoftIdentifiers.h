#pragma once

#include <unordered_map>
#include <vector>

#include "SoftRaster.h"
#include "picking/VisGPUIDManager.h"

// Reads identifiers from pictures of what the engine of a support draws, and draws as much of these as is
// wanted. What the engine leaves to the display lists has none.
class SoftIdentifiers final : public VisGPUIDManager {
 protected:
  bool _GetOutputData(QOR3DViewpoint& viewpoint, Identifiers& identifiers, int x, int y, int halfWidth,
                      int halfHeight) override;
  void _CleanUp(QOR3DViewpoint* viewpoint) override { _pictures.erase(viewpoint); }

 private:
  struct Picture {
    uint64_t number = 0;           // by the engine
    SoftRaster::Rectangle area{};  // that is known
    std::vector<uint32_t> pixels;
  };

  std::unordered_map<const QOR3DViewpoint*, Picture> _pictures;
};
