#pragma once

#include "filters/QORVisScissorFilter.h"

// A scissor of one or more closed polygons, which may be concave. One that turns the other way is a hole.
class QOR_EXPORT QORVisPolygonalScissorFilter : public QORVisScissorFilter {
 public:
  // Without a point it keeps everything.
  static QORVisPolygonalScissorFilter* Create(int polygonCount, const int* counts, const float* points,
                                              const QORMathPointf& origin, const QORMathDirectionf& u,
                                              const QORMathDirectionf& v,
                                              const QORGraphicAttributeSet& attributes);
  static QORVisPolygonalScissorFilter* Create(int pointCount, const float* points,
                                              const QORMathPointf& origin, const QORMathDirectionf& u,
                                              const QORMathDirectionf& v,
                                              const QORGraphicAttributeSet& attributes);

  static constexpr unsigned _sQORVisPolygonalScissorFilterType = 16;
  static unsigned GetFilterType() { return _sQORVisPolygonalScissorFilterType; }
  int IsATypeOfFilter(unsigned type) const override;
  static constexpr unsigned char Kind = 178;
  unsigned char GetType() const override { return Kind; }

  // A first polygon without points changes nothing.
  void SetPolygonAndPlane(int polygonCount, const int* counts, const float* points,
                          const QORMathPointf& origin, const QORMathDirectionf& u, const QORMathDirectionf& v,
                          const QORGraphicAttributeSet& attributes);
  void SetPolygonAndPlane(int pointCount, const float* points, const QORMathPointf& origin,
                          const QORMathDirectionf& u, const QORMathDirectionf& v,
                          const QORGraphicAttributeSet& attributes);
  // The arrays stay the filter's, and its counts are floats. The second form tells of the first polygon.
  void GetPolygonAndPlane(int& polygonCount, float** counts, float** points, QORMathPointf& origin,
                          QORMathDirectionf& u, QORMathDirectionf& v,
                          QORGraphicAttributeSet* attributes) const;
  void GetPolygonAndPlane(int* pointCount, float** points, QORMathPointf& origin, QORMathDirectionf& u,
                          QORMathDirectionf& v, QORGraphicAttributeSet* attributes) const;

 protected:
  QORVisPolygonalScissorFilter(int polygonCount, const int* counts, const float* points,
                               const QORMathPointf& origin, const QORMathDirectionf& u,
                               const QORMathDirectionf& v, const QORGraphicAttributeSet& attributes);
  ~QORVisPolygonalScissorFilter() override;
};
