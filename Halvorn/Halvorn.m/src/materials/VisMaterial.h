#pragma once

#include "base/QORVizBaseIUnknown.h"

// A physically based material. Its model, and with it its parameters, are still to come.
class QOR_EXPORT VisMaterial : public QORVizBaseIUnknown {
 public:
  // After the last one the material lives on as long as a frame may use it.
  uint32_t Release() override;
};
