#pragma once

#include "System/QORExport.h"

class QOR3DViewpoint;

enum QORVisEyeType : int { QORVisNoEye = 0, QORVisLeftEye = 1, QORVisRightEye = 2 };

class QOR_EXPORT QORViewpointFactory {
 public:
  // Sets up the target as the view of one eye of the main viewpoint. Odd modes place the eyes that far apart,
  // even ones by the distance of the focus.
  static void CreateStereoViewpoint(QOR3DViewpoint& target, QOR3DViewpoint& main, QORVisEyeType eye, int mode,
                                    float separation);
};
