#pragma once

#include <cstdint>

#include "System/QORExport.h"

// The colours behind the 256 colour indices. Those of the background, of highlighted, lowlighted and edited
// elements and of handles are the user's settings of the moment, until somebody sets them here. Index 253
// contrasts with the background, index 254, which SetBackgroundColor of a support also tells ray tracers.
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
  // Of a colour that the settings give: whether it is theirs, and to make it so again.
  bool FollowsSetting(int index) const;
  void FollowSetting(int index);
  // The index of black or white, whichever shows on this background.
  int GetForegroundColor(float red, float green, float blue) const;

 private:
  void ReadColor(int index, float* color) const;

  float _colors[256][3];
  uint32_t _following =
      ~0u;  // a bit for each of the last 32 colours: whether it is worked out when asked for
};
