#pragma once

#include "System/QORExport.h"

// What the render engine draws of a rep. Its content is still to come.
class QOR_EXPORT vDrawInformation {
 public:
  virtual ~vDrawInformation();
  // Ends it, or leaves that to the scheduler while a frame may still draw it.
  void Destroy();
};
