#pragma once

#include <unordered_map>
#include <vector>

#include "picking/VisGPUIDManager.h"

// Reads identifiers from pictures that it draws when they are first wanted, of what the engine of a support
// draws. What the engine leaves to the display lists has none.
class SoftIdentifiers final : public VisGPUIDManager {
 protected:
  bool _GetOutputData(QOR3DViewpoint& viewpoint, Identifiers& identifiers, int x, int y, int halfWidth,
                      int halfHeight) override;
  void _CleanUp(QOR3DViewpoint* viewpoint) override { _pictures.erase(viewpoint); }

 private:
  struct Picture {
    uint64_t number = 0;  // by the engine
    int width = 0, height = 0;
    int left = 0, top = 0;  // of the viewport
    std::vector<uint32_t> pixels;
  };

  std::unordered_map<const QOR3DViewpoint*, Picture> _pictures;
};
