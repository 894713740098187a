#pragma once

#include "System/QORHolder.h"
#include "scenegraph/QORVisProbeShape.h"
#include "textures/IVisTexturePtr.h"

// Tells a renderer where to take a picture of the surroundings for reflections, or gives it one, and in which
// space that counts. Probes don't change.
class QOR_EXPORT QORVisReflectionProbe : public QORVisSceneObject {
 public:
  static constexpr QORMathVectorf kNullOffset{};

  // Null unless the rate lies above 0 and up to 1. The map may be null, and stays the caller's.
  static QORVisReflectionProbe* Create(const QORVisProbeShape& shape, float influenceRate,
                                       const QORMathVectorf& shotPosOffset, const IVisTexture* reflectionMap,
                                       unsigned priority, bool isParallaxCorrected);

  const QORVisProbeShape& GetShape() const { return *_shape; }
  const QORMathVectorf& GetShotPosOffset() const { return _shotPosOffset; }
  float GetInfluenceRate() const { return _influenceRate; }
  unsigned GetPriority() const { return _priority; }
  bool IsParallaxCorrected() const { return _isParallaxCorrected; }
  // A new texture with the same texels, for the caller to hold or destroy; null without a map.
  IVisTexture* GetReflectionMap() const;

 private:
  QORVisReflectionProbe() = default;

  QORHolder<const QORVisProbeShape> _shape;
  QORMathVectorf _shotPosOffset;
  IVisTexturePtr _map;
  float _influenceRate = 1;
  unsigned _priority = 0;
  bool _isParallaxCorrected = false;
};
