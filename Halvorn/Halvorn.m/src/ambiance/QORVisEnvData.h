#pragma once

#include <cstdint>

#include "Math/QORMathPoint.h"
#include "ambiance/QORVisColor.h"

// The blocks that an environment is made of. They hold what a support looks at.

// A light from infinitely far.
struct QORVisLightEnvData {
  enum ShadowType : int { GroundShadow = 0, InterObjectShadow = 1, MixShadows = 2 };

  QORMathDirectionf _direction{0, 0, -1};
  QORVisColor _color{255, 255, 255, 255};
  float _intensity = 1;
  float _kDiff = 0.6f;
  uint32_t _shadowActivation = 1;
  ShadowType _shadowType = GroundShadow;
  uint32_t _geometryActivation = 1;
  uint32_t _lampSwitch = 1;  // 0: the light moves with the eye
};

// The ground under the model.
struct QORVisPlaneEnvData {
  enum PositionMode : int {
    QORVisPositionAutomatic = 0,
    QORVisPositionHalfManual = 1,
    QORVisPositionHalfManualWithZBuffer = 2,
    QORVisPositionAutomaticRadiusManualWithZBuffer = 3,
    QORVisPositionManual = 4,
    QORVisPositionManualWithZBuffer = 5
  };

  // Whether it is shown, and lies below the model wherever that is.
  bool IsAutomaticPosition() const {
    return IsShown() && (_positionMode == QORVisPositionAutomatic ||
                         _positionMode == QORVisPositionAutomaticRadiusManualWithZBuffer);
  }
  bool IsShown() const { return _activation && (_gridActivation || _groundActivation); }

  uint32_t _activation = 1;
  PositionMode _positionMode = QORVisPositionHalfManualWithZBuffer;
  QORMathPoint _origin;
  QORMathDirectionf _normal{0, 0, 1};
  QORMathDirectionf _direction{1, 0, 0};
  float _radius = 0;
  uint32_t _groundActivation = 1;
  float _mirrorCoef = 0;
  uint32_t _gridActivation = 1;
  uint32_t _gridNum = 20;
  uint32_t _subGridNum = 4;
};

// Light from all sides alike.
struct QORVisUniformGIEnvData {
  uint32_t _activation = 1;
  float _coef = 1;
  uint32_t _automaticColor = 1;  // the colour follows the background and the lights
  QORVisColor _color{100, 100, 100, 255};
};
