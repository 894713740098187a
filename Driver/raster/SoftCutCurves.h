#pragma once

#include <vector>

#include "Math/QORMathPoint.h"
#include "SoftCutter.h"
#include "SoftMatrix.h"

// Keeps what lies inside one of its closed curves, each swept along a vector without end.
class SoftCutCurves final : public SoftCutter {
 public:
  // Three floats a point. The matrix leads from the picture to their frame.
  void Add(const float* points, size_t count, const float* vector, const SoftMatrix& fromPicture);
  SoftLanes::Ints Keeps(int x, int y, SoftLanes::Ints asked, SoftLanes::Floats nearest,
                        SoftLanes::Floats farthest) const override;

 private:
  // As it is seen along its vector, scaled so that its edges lie in bands of height 1, from 0 on.
  struct Curve {
    struct Edge {
      QORMathPoint2D from, to;
    };
    QORMathPoint2D Project(double x, double y, double z) const;
    int GetBand(double height) const;
    bool Meets(const QORMathPoint2D& from, const QORMathPoint2D& to) const;

    SoftMatrix fromPicture;
    std::vector<std::vector<Edge>> bands;
  };

  std::vector<Curve> _curves;
};
