#pragma once

#include "System/QORExport.h"

// The colours behind the 256 colour indices. Index 253 contrasts with the background, index 254; the colours
// of highlighted, lowlighted and edited elements follow the user's settings.
class QOR_EXPORT QORColorMap {
 public:
  QORColorMap();
  QORColorMap(const QORColorMap& source);
  QORColorMap& operator=(const QORColorMap& source);
  virtual ~QORColorMap();

  // Components from 0 to 255, or from 0 to 1.
  void SetColor(int index, int red, int green, int blue);
  void SetColor(int index, float red, float green, float blue);
  void GetColor(int index, int* red, int* green, int* blue) const;
  void GetColor(int index, float* red, float* green, float* blue) const;
  // The index of black or white, whichever shows on this background.
  int GetForegroundColor(float red, float green, float blue) const;

 private:
  float _colors[256][3];
};
