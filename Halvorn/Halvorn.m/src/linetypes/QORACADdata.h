#pragma once

#include "base/QORVizBaseIUnknown.h"

// Base of the tables that drafting data brings along: line types, line weights and layers.
class QOR_EXPORT QORACADdata : public QORVizBaseIUnknown {
 public:
  // After the last one the table lives on as long as a frame may use it.
  uint32_t Release() override;
  virtual void Empty() {}
};
