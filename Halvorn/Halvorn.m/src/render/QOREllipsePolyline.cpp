/*
 * Turns an elliptic arc into points in three steps: it finds the size of a pixel at the ellipse,
 * derives from it how many chords keep the sag small enough, and then walks the arc by turning a
 * unit vector through equal steps.
 */
#include "render/QOREllipsePolyline.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>

#include "Math/QORMathConstant.h"
#include "geometry/QORAngles.h"
#include "render/QORRender.h"

// Model units for a pixel where the ellipse comes nearest to the eye; less than 0 when it passes it.
static double GetLeastPixel(const QORRender& render, const QORMathPoint& centre, const QORMathVector& u,
                            const QORMathVector& v) {
  // Without a 3D viewpoint one ratio serves for the whole ellipse.
  if (!render.Get3DViewpoint()) return render.GetPixelFromModelRatio();
  const auto at = [&](const QORMathPoint& point) -> double {
    return render.GetPixelFromModelRatio(QORMathPointf(point));
  };
  const double here = at(centre);
  // Takes the ratio as linear in the position, so over the ellipse it falls by at most the
  // hypotenuse of its changes along u and v. With 10 at the centre and changes of 3 and 4, the
  // least is 5; with 4 at the centre it is -1.
  return here - std::hypot(at(centre + u) - here, at(centre + v) - here);
}

// Of a whole turn, so that they rise by up to the sag.
static double CountChords(double radius, double sag) {
  // Floats can't hold anything finer.
  sag = std::clamp(sag, radius * std::numeric_limits<float>::epsilon(), radius);
  // Rounds to the nearest whole number. A negative sag has been clamped to the finest one by now,
  // so an ellipse that passes the eye gets the most chords.
  return std::floor(QOR2PI / QORGetChordAngle(sag, radius) + 0.5);
}

int GetPolylinesFormEllipse(QORRender& render, const QORMathPointf& centre, float radius1, float radius2,
                            const QORMathVectorf& normal, const QORMathVectorf& axis, float start, float end,
                            int fixedCount, float*& points, int& capacity, unsigned scaled) {
  constexpr double Sag = 0.25;  // pixels
  // The limit keeps 3 * count within an int.
  constexpr double ChordsWithoutView = 400, MostPoints = std::numeric_limits<int>::max() / 3;
  const double sweep = double{end} - start, ratio = scaled ? render.GetMMFromModelRatio(centre) : 1;
  // The axis need not be perpendicular to the normal: `along` is the part of it that is.
  const QORMathDirection across(QORMathVector(normal) ^ QORMathVector(axis)),
      along(across ^ QORMathVector(normal));
  const QORMathVector u = along * (radius1 * ratio), v = across * (radius2 * ratio);
  const double radius = std::max(std::abs(radius1), std::abs(radius2)) * ratio;
  // Written as a negation so that a radius that is not a number ends here too.
  if (!(radius > 0)) return 0;
  const double chords = fixedCount || !render.GetViewpoint()
                            ? ChordsWithoutView
                            : CountChords(radius, Sag * GetLeastPixel(render, centre, u, v));
  // A quarter turn at 400 chords a turn gives 102.5, so 102 points; a sweep of 0 gives 2 equal
  // points. The test below turns away larger negative sweeps, and its lower bound keeps count - 1
  // from being 0.
  const double wanted = chords * sweep / QOR2PI + 2.5;
  if (!(wanted >= 2 && wanted <= MostPoints)) return 0;
  const int count = static_cast<int>(wanted);
  if (count > capacity) {
    // Allocated before the old array goes, so that on failure the caller keeps its array and
    // capacity.
    float* const larger = new (std::nothrow) float[3 * count];
    if (!larger) return 0;
    delete[] points;
    points = larger;
    capacity = count;
  }

  const double step = sweep / (count - 1), cosine = std::cos(step), sine = std::sin(step);
  double x = std::cos(start), y = std::sin(start);
  for (int i = 0; i < count; ++i) {
    const QORMathPointf point(QORMathPoint(centre) + u * x + v * y);
    for (int k = 0; k < 3; ++k) points[3 * i + k] = point[k];
    // Turns (x, y) by one step without calling cos and sin again; `next` holds the new x back
    // because y still needs the old one.
    const double next = x * cosine - y * sine;
    y = x * sine + y * cosine;
    x = next;
  }
  return count;
}
