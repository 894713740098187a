#pragma once

#include "ambiance/QORVisEnvBlock.h"
#include "ambiance/QORVisParameters.h"

class QOR3DBoundingSphere;

// The ground under the model: its place, colour, mirror, horizon and grid. In a comparison the settings of
// what is switched off don't count.
class QOR_EXPORT QORVisPlaneEnvData : public QORVisEnvBlock {
 public:
  enum Shape : uint32_t { eInfinitePlane = 0, eSphere = 1 };
  enum PositionMode : uint32_t {
    QORVisPositionAutomatic = 0,   // below the scene, and of its size
    QORVisPositionHalfManual = 1,  // through _origin, and of the size of the scene
    QORVisPositionHalfManualWithZBuffer = 2,
    QORVisPositionAutomaticRadiusManualWithZBuffer = 3,
    QORVisPositionManual = 4,
    QORVisPositionManualWithZBuffer = 5
  };
  enum ColorMode : uint32_t { QORVisColorAutomatic = 0, QORVisColorManual = 1, QORVisBiColorManual = 2 };
  // Texture and MultiTexture are of older stores only.
  enum QORVisPlaneTextureType : uint32_t {
    NoTexture = 0,
    Texture = 1,
    MultiTexture = 2,
    Shader = 3,
    FacticeCatcher = 4,
    Invisible = 5
  };

  bool IsShown() const { return _activation && (_gridActivation || _groundActivation); }

  QORVisFields Fields() override;

  uint32_t _activation = 1;
  uint32_t _type = eInfinitePlane;
  QORMathDirectionf _normal{0, 0, 1};
  QORMathDirectionf _direction{1, 0, 0};
  uint32_t _positionMode = QORVisPositionHalfManualWithZBuffer;
  QORMathPoint _origin;
  int32_t _altitudeRatio = 5;  // the gap below the scene, in hundredths of its diagonal
  uint32_t _backFaceActivation = 0;
  uint32_t _colorMode = QORVisBiColorManual;
  float _intensity = 1;
  uint32_t _fadingStrength = 3;
  uint32_t _radialRatioFading = 20;
  uint32_t _radiusNeverNull = 0;
  float _radiusRatio = 1;
  float _radius = 0;
  uint32_t _radiusFadingMode = 0;
  float _height = 6369999872.f;  // the radius of a sphere
  uint32_t _option = 0;

  uint32_t _groundActivation = 1;
  float _groundRadiusRatio = 1;
  QORVisColor _color{255, 255, 255, 255};
  float _kDiff = 1;
  float _kAmb = 1;
  uint32_t _lightColorActivation = 1;

  float _mirrorCoef = 0;
  float _mirrorBlur = 0;
  uint32_t _mirrorBlurNum = 1;
  bool _mirrorBlurAlphaMode = false;
  float _mirrorScaleFactor = 1;
  bool _mirrorFilterFireFly = false;
  float _mirrorFilterFireFlyStrength = 100;
  float _mirrorFilterFireFlyThreshold = 0.5f;
  int32_t _shadowMode = 2;

  uint32_t _backgroundGeneration = 1;  // whether it goes on to the horizon
  uint32_t _skyLineFading = 10;
  QORVisColor _colorBackgound{255, 255, 255, 255};
  QORString _backgroundShader;
  QORVisParameters _backgroundParameters;

  uint32_t _gridActivation = 1;
  uint32_t _gridNum = 20;
  QORVisColor _gridCol{0, 0, 0, 255};
  uint32_t _subGridNum = 4;
  QORVisColor _subGridCol{0, 0, 0, 128};
};

class QOR_EXPORT QORVisPlaneTextureEnvData : public QORVisEnvBlock {};

class QOR_EXPORT QORVisPlaneShaderEnvData : public QORVisPlaneTextureEnvData {
 public:
  static constexpr auto Type = QORVisPlaneEnvData::Shader;

  QORVisFields Fields() override;

  uint32_t _tesselation = 2;
  bool _lightingActivation = true;
  bool _prePassZ = false;
  bool _useGroundBe = false;
  QORString _shaderFile;
  QORVisParameters _parameters;
};

// A ground of which only shadows and reflections are seen.
class QOR_EXPORT QORVisPlaneFacticeCatcherEnvData : public QORVisPlaneTextureEnvData {
 public:
  static constexpr auto Type = QORVisPlaneEnvData::FacticeCatcher;

  QORVisFields Fields() override;

  uint32_t _shadowCatcher = 1;
  uint32_t _mirrorCatcher = 1;
};

class QOR_EXPORT QORVisPlaneInvisibleEnvData : public QORVisPlaneTextureEnvData {
 public:
  static constexpr auto Type = QORVisPlaneEnvData::Invisible;
};

// A ground with its texture, as an environment holds it. It knows where it lies.
class QOR_EXPORT QORVisPlaneEnvExtendedData : public QORVisPlaneEnvData {
 public:
  void Modify(const QORVisPlaneEnvData& base) { QORVisPlaneEnvData::operator=(base); }

  QORVisPlaneTextureType GetTextureType() const { return _texture.GetType(); }
  QORVisPlaneTextureEnvData* GetTextureData() const { return _texture.GetAny(); }
  QORVisPlaneShaderEnvData* GetShaderData() const { return _texture.Get<QORVisPlaneShaderEnvData>(); }
  QORVisPlaneFacticeCatcherEnvData* GetFacticeCatcherData() const {
    return _texture.Get<QORVisPlaneFacticeCatcherEnvData>();
  }
  QORVisPlaneInvisibleEnvData* GetInvisibleData() const {
    return _texture.Get<QORVisPlaneInvisibleEnvData>();
  }
  template <std::derived_from<QORVisPlaneTextureEnvData> Variant>
  void ModifyTexture(const Variant& texture) {
    _texture.Set(texture);
  }
  void RemoveTexture() { _texture.Remove(); }

  // Whether it is shown, and lies below the model wherever that is.
  bool IsAutomaticPosition() const;
  bool IsPrePassZNecessary() const {
    return _forcePrePassZ || (GetShaderData() && GetShaderData()->_prePassZ);
  }
  // The box that places the ground, from that of the scene, of which only the lowest face need be known.
  void ComputeBoundingBox(QORMathVector& min, QORMathVector& max, const QORMathVector& sceneMin,
                          const QORMathVector& sceneMax, const QOR3DBoundingSphere& sphere) const;
  void ComputePosition(QORMathPoint& origin, QORMathVector& normal, QORMathVector& first,
                       QORMathVector& second, float& scale, const QORMathVector& min,
                       const QORMathVector& max) const;

  QORMathVector2Df _inPlaneOffset;  // of a manual position
  uint32_t _forcePrePassZ = 0;
  uint32_t _depthOption = 1;  // the driver's; off for catchers that are placed by hand

 private:
  QORVisSlot<QORVisPlaneTextureEnvData, QORVisPlaneShaderEnvData, QORVisPlaneFacticeCatcherEnvData,
             QORVisPlaneInvisibleEnvData>
      _texture;
};
