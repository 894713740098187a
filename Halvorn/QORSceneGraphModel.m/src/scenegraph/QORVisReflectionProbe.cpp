/*
 * Creates probes, whose fields are set once in Create and only read afterwards.
 */
#include "scenegraph/QORVisReflectionProbe.h"

#include <new>

#include "textures/IVisTexture.h"

QORVisReflectionProbe* QORVisReflectionProbe::Create(const QORVisProbeShape& shape, float influenceRate,
                                                     const QORMathVectorf& shotPosOffset,
                                                     const IVisTexture* reflectionMap, unsigned priority,
                                                     bool isParallaxCorrected) {
  // A rate of 1 passes, 1.5 doesn't, nor does NaN or anything below Epsilon. All checks come
  // before the allocation, so a refusal has nothing to free.
  if (!IsPositive(influenceRate) || influenceRate > 1 || HasNaN(shotPosOffset)) return nullptr;
  auto* const probe = new (std::nothrow) QORVisReflectionProbe;
  if (!probe) return nullptr;
  probe->_shape = QORHold(&shape);
  probe->_shotPosOffset = shotPosOffset;
  // The probe keeps a link of its own, so the caller may drop the map afterwards.
  if (reflectionMap) probe->_map = reflectionMap->ShareLink();
  probe->_influenceRate = influenceRate;
  probe->_priority = priority;
  probe->_isParallaxCorrected = isParallaxCorrected;
  return probe;
}

IVisTexture* QORVisReflectionProbe::GetReflectionMap() const {
  return _map ? _map->ShareLink() : nullptr;
}
