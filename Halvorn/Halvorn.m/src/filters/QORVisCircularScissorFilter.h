/*
 * Declares a scissor filter whose outline is given as a centre and a radius in the coordinates of
 * a plane, which the origin and the directions u and v place in space. The polygon made from them
 * lives in the letter of the base class; SetCircleAndPlane replaces it as a whole, and
 * GetCircleAndPlane gives the circle back.
 */
#pragma once

#include "filters/QORVisScissorFilter.h"

// A round scissor. It is drawn, and saved, as a polygon of the fixed 2D accuracy.
class QOR_EXPORT QORVisCircularScissorFilter : public QORVisScissorFilter {
 public:
  static QORVisCircularScissorFilter* Create(const float* center, float radius, const QORMathPointf& origin,
                                             const QORMathDirectionf& u, const QORMathDirectionf& v,
                                             const QORGraphicAttributeSet& attributes);

  static constexpr unsigned _sQORVisCircularScissorFilterType = 4;
  static unsigned GetFilterType() { return _sQORVisCircularScissorFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  // A null centre leaves circle, plane and attributes as they were.
  void SetCircleAndPlane(const float* center, float radius, const QORMathPointf& origin,
                         const QORMathDirectionf& u, const QORMathDirectionf& v,
                         const QORGraphicAttributeSet& attributes);
  // The centre stays the filter's.
  void GetCircleAndPlane(float** center, float* radius, QORMathPointf& origin, QORMathDirectionf& u,
                         QORMathDirectionf& v, QORGraphicAttributeSet* attributes);

 protected:
  QORVisCircularScissorFilter(const float* center, float radius, const QORMathPointf& origin,
                              const QORMathDirectionf& u, const QORMathDirectionf& v,
                              const QORGraphicAttributeSet& attributes);
  ~QORVisCircularScissorFilter() override;

 private:
  // Overwritten by each call of GetCircleAndPlane, so pointers handed out earlier show the newer
  // centre.
  float _center[2] = {};  // where the getter shows it
};
