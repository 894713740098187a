#pragma once

#include "System/QORExport.h"

// How selected objects are drawn: the plain technique recolours them, the advanced ones work on the picture.
class QOR_EXPORT QORVisHighlightRenderingData {
 public:
  int IsPlain() const { return _plain; }
  int IsAdvanced() const { return _advanced; }

 private:
  int _plain = 1;
  int _advanced = 0;
};
