/*
 * Converts a sampler's texture transform between six floats and a matrix, and compares samplers;
 * both conversions must keep the order U axis, V axis, origin.
 */
#include "materials/VisMaterialTextureSampler.h"

#include "geometry/QOR3x3Matrix.h"

QOR3x3Matrix VisMaterialTextureSampler::GetTransform() const {
  const Components& c = GetTransformComponents();
  return {QORMathVector2Df(c[0], c[1]), QORMathVector2Df(c[2], c[3]), QORMathPoint2Df(c[4], c[5])};
}

VisMaterialTextureSampler::Components VisMaterialTextureSampler::GetComponents(
    const QOR3x3Matrix& transform) {
  QORMathVector2Df u, v;
  QORMathPoint2Df origin;
  transform.GetComponents(u, v, origin);
  return {u.x, u.y, v.x, v.y, origin.x, origin.y};
}

bool VisMaterialTextureSampler::operator==(const VisMaterialTextureSampler& other) const {
  // The floats of the transforms must match exactly; there is no tolerance.
  return minFilter == other.minFilter && magFilter == other.magFilter && mipFilter == other.mipFilter &&
         wrapU == other.wrapU && wrapV == other.wrapV && borderColor == other.borderColor &&
         _transform == other._transform;
}
