/*
 * Decides which points and segments survive a set of cuts, given by planes and by the regions that
 * filters keep. Push wraps a filter in a Region, together with the matrix that takes a point into
 * that filter's frame, and Pop takes it off again. A point must pass all planes and all regions; a
 * segment is clipped by the planes first, and what is left is then sampled against the regions.
 * Sections, volumes and spheres refer to their filters, which must outlive the regions and the
 * copies that Add makes, while curves copy what they need.
 */
#include "filters/QORCuts.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <optional>
#include <ranges>

#include "Math/QORMathPlane.h"
#include "drawing/QORDrawRender.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSphereFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "filters/l_QORVisCurveClippingFilter.h"
#include "geometry/QORBoxTree.h"
#include "geometry/QORPredicates.h"
#include "graph/QORVizElementType.h"

// What a filter keeps, in the frame where its geometry is given.
class QORCuts::Region {
 public:
  virtual ~Region() = default;
  virtual bool Holds(const QORMathPoint& point) const = 0;
};

class QORCuts::Sections final : public Region {
 public:
  explicit Sections(const l_QORVisClippingSectionsFilter& letter) : _manager(letter.GetSectionManager()) {}
  bool Holds(const QORMathPoint& point) const override { return !_manager.IsCut(point); }

 private:
  const QORVisProfileSectionManager& _manager;
};

// A point is inside when the way up from it passes the skins of all volumes an odd number of times.
class QORCuts::Volumes final : public Region {
 public:
  explicit Volumes(const l_QORVisClippingVolumesFilter& letter)
      : _letter(letter),
        _keepsInside(letter.GetClippingDirectionMode() == l_QORVisClippingVolumesFilter::KeepsInside) {}

  bool Holds(const QORMathPoint& point) const override {
    if (!_tree) Read();
    const QORMathPointf place(point);
    const float at[] = {place.x, place.y, place.z};
    std::vector<unsigned> found;
    _tree->Find(
        [&](const QORBoxTree::Box& box) {
          // Corners were rounded to float for the boxes, so a point right at a border gets a small
          // margin. The underside of a box is not asked for: a triangle high above the point still
          // counts.
          const auto reaches = [&](int side, int axis) {
            const float margin = 1e-6f * std::abs(at[axis]);
            return side ? box.limits[1][axis] >= at[axis] - margin : box.limits[0][axis] <= at[axis] + margin;
          };
          return reaches(0, 0) && reaches(1, 0) && reaches(0, 1) && reaches(1, 1) && reaches(1, 2);
        },
        found);
    // In a closed volume the way up leaves once, which is odd; where two volumes overlap it leaves
    // both, which is even and counts as outside. Without any triangles each point is outside.
    const bool isInside =
        std::ranges::count_if(found, [&](unsigned i) { return IsBelow(point, _triangles[i]); }) % 2;
    return isInside == _keepsInside;
  }

 private:
  using Triangle = std::array<QORMathPoint, 3>;

  // Runs once, at the first question. Volumes that change later are not seen, and copies of the
  // region share the result.
  void Read() const {
    for (unsigned i = 0; const QORVisClippingVolume* const volume = _letter.GetVolume(i); ++i) {
      const QORMathPoint* const vertices = volume->GetVertices();
      for (unsigned t = 0; t < volume->GetTrianglesCount(); ++t) {
        const auto [a, b, c] = volume->GetTriangles()[t].indices;
        _triangles.push_back({vertices[a], vertices[b], vertices[c]});
      }
    }
    std::vector<unsigned> numbers(_triangles.size());
    std::iota(numbers.begin(), numbers.end(), 0);
    _tree.emplace(std::move(numbers), [&](unsigned i) {
      QORBoxTree::Box box;
      for (const QORMathPoint& corner : _triangles[i]) {
        const QORMathPointf rounded(corner);
        box.Add(&rounded.x);
      }
      return box;
    });
  }

  // The way passes an edge on the same side for both triangles that share it.
  static bool IsBelow(const QORMathPoint& point, const Triangle& triangle) {
    // Seen from above, each edge to the right of the point flips the answer. An edge has its lower
    // end but not its upper one, so a corner between a rising and a further rising edge counts
    // once, and level edges drop out.
    bool isWithin = false;
    for (int i = 0; i < 3; ++i) {
      const QORMathPoint *low = &triangle[i], *high = &triangle[(i + 1) % 3];
      // With the ends in a fixed order, both triangles at an edge compute the very same crossing,
      // rounding included.
      if (low->y > high->y) std::swap(low, high);
      if (low->y > point.y || high->y <= point.y) continue;
      isWithin ^= low->x + (high->x - low->x) * ((point.y - low->y) / (high->y - low->y)) > point.x;
    }
    if (!isWithin) return false;
    const QORMathVector normal = (triangle[1] - triangle[0]) ^ (triangle[2] - triangle[0]);
    // The normal enters twice, so the winding doesn't matter: 1 below a level triangle this is -1
    // for a normal of either (0, 0, 1) or (0, 0, -1). A point on the plane isn't below it, nor is
    // any below an upright triangle.
    return ((point - triangle[0]) * normal) * normal.z < 0;
  }

  const l_QORVisClippingVolumesFilter& _letter;
  const bool _keepsInside;
  // Only for those who ask.
  mutable std::vector<Triangle> _triangles;
  mutable std::optional<QORBoxTree> _tree;
};

class QORCuts::Spheres final : public Region {
 public:
  explicit Spheres(const l_QORVisClippingSphereFilter& letter) : _letter(letter) {}
  bool Holds(const QORMathPoint& point) const override {
    QORMathPoint center;
    float radius;
    for (unsigned i = 0; _letter.GetClippingSphereInfo(i, center, radius); ++i)
      if (radius > 0 && center.DistanceTo(point) <= radius) return true;
    // Without spheres all is kept; with none but empty ones, nothing is.
    return _letter.GetNumClippingSpheres() == 0;
  }

 private:
  const l_QORVisClippingSphereFilter& _letter;
};

class QORCuts::Curves final : public Region {
 public:
  explicit Curves(const l_QORVisCurveClippingFilter& letter) {
    const l_QORVisCurveClippingFilter::Curves& data = letter.GetCurves();
    _keepsAll = data.count == 0;
    const float* points = data.points;
    // The step to the next curve's points stands in the loop header, so that skipped curves are
    // stepped over too.
    for (unsigned i = 0; i < data.count; points += 3 * data.pointCounts[i++]) {
      const QORMathVector sweep(data.vectors + 3 * i);
      // Such a curve encloses nothing, but still keeps _keepsAll off. The negated comparison also
      // turns away a length that is not a number.
      if (data.pointCounts[i] < 3 || !(sweep.Norm() > 0)) continue;
      Curve& curve = _curves.emplace_back(QORMathPlane(QORMathPoint(points), sweep / sweep.Norm()));
      for (unsigned point = 0; point < data.pointCounts[i]; ++point) {
        const QORMathPoint2Df corner = curve.Project(QORMathPoint(points + 3 * point));
        curve.corners.insert(curve.corners.end(), {corner.x, corner.y});
      }
    }
  }
  bool Holds(const QORMathPoint& point) const override {
    return _keepsAll || std::ranges::any_of(_curves, [&](const Curve& curve) {
             return IsInsidePolygon2D(curve.Project(point), curve.corners.data(),
                                      static_cast<int>(curve.corners.size() / 2));
           });
  }

 private:
  // As it is seen along its vector.
  struct Curve {
    QORMathPoint2Df Project(const QORMathPoint& point) const {
      // Taken from the curve's first point before rounding to float, so that places far from the
      // origin keep their precision.
      const QORMathVector way = point - across.GetOrigin();
      return {static_cast<float>(way * across.GetFirstDirection()),
              static_cast<float>(way * across.GetSecondDirection())};
    }
    QORMathPlane across;
    std::vector<float> corners;
  };

  bool _keepsAll;
  std::vector<Curve> _curves;
};

// Filters.

void QORCuts::AddPlanes(const QOR3DViewport& planes, bool cutsOverlays, bool sparesUncut) {
  constexpr int Most = QOR3DViewport::MaxPlanes;
  double a[Most], b[Most], c[Most], d[Most];
  int count = Most;
  planes.GetPlanesEquation(a, b, c, d, count);
  for (int i = 0; i < count; ++i) {
    // Signs are turned because a cut keeps the side where the height is 0 or more.
    const double equation[] = {-a[i], -b[i], -c[i], -d[i]};
    _planes.push_back({QORPlaneCut(equation), cutsOverlays, sparesUncut});
  }
}

// Below a matrix that flattens nothing is cut, as in the picture.
void QORCuts::Push(const auto& letter, std::shared_ptr<const Region> region, const QOR4x4Matrix& placement,
                   bool sparesUncut) {
  const bool cutsOverlays =
      QORDrawRender::IsClippingAllowed(QORVizDefaultElements, letter.GetClippingDescFlags(), false);
  QOR4x4Matrix toRegion{QORMathVector(), QORMathVector(), QORMathVector(), QORMathVector()};
  placement.GetInvertedMatrix(toRegion);  // unless it has none
  // The entry is still pushed, without a region, so that the matching Pop finds it and not an
  // outer one of the same letter.
  if (toRegion.GetDeterminant() == 0) region = nullptr;
  _regions.push_back({&letter, std::move(region), toRegion, cutsOverlays, sparesUncut});
}

void QORCuts::Push(const l_QORVisClippingSectionsFilter& letter, const QOR4x4Matrix& placement) {
  Push(letter, std::make_shared<Sections>(letter), placement, true);
}

void QORCuts::Push(const l_QORVisClippingVolumesFilter& letter, const QOR4x4Matrix& placement) {
  Push(letter, std::make_shared<Volumes>(letter), placement, letter.GetClippingDescFlags() & SparesUncut);
}

void QORCuts::Push(const l_QORVisClippingSphereFilter& letter, const QOR4x4Matrix& placement) {
  Push(letter, std::make_shared<Spheres>(letter), placement, letter.GetClippingDescFlags() & SparesUncut);
}

void QORCuts::Push(const l_QORVisCurveClippingFilter& letter, const QOR4x4Matrix& placement) {
  // Without the option the curves are not placed by the matrix, but taken in the frame of the cuts
  // themselves.
  Push(letter, std::make_shared<Curves>(letter), letter.GetCurves().option ? placement : QOR4x4Matrix(),
       letter.GetClippingDescFlags() & SparesUncut);
}

void QORCuts::Pop(const void* letter) {
  // The innermost entry goes: of A, B, A the last one. A letter that was never pushed changes
  // nothing.
  const auto last = std::ranges::find(_regions | std::views::reverse, letter, &PlacedRegion::letter);
  if (last != _regions.rend()) _regions.erase(std::next(last).base());
}

void QORCuts::Clear() {
  _planes.clear();
  _regions.clear();
}

void QORCuts::Add(const QORCuts& others, bool ofOverlays, bool ofUncut) {
  const auto counts = [=](const auto& cut) {
    return (!ofOverlays || cut.cutsOverlays) && !(ofUncut && cut.sparesUncut);
  };
  std::ranges::copy_if(others._planes, std::back_inserter(_planes), counts);
  // Copies share their Region, so volumes are read once for all of them. `others` must be another
  // object, as its lists are read while these grow.
  std::ranges::copy_if(others._regions, std::back_inserter(_regions), counts);
}

void QORCuts::MoveInto(const QOR4x4Matrix& frame) {
  for (Plane& plane : _planes) plane.cut = plane.cut.Before(frame.GetElements());
  // A point passes `frame` first, back to where the cuts were, and then the old matrix.
  for (PlacedRegion& region : _regions) region.toRegion = frame * region.toRegion;
}

// Questions.

bool QORCuts::Keeps(const QORMathPoint& point, const QORMathPoint& corner, const QORMathVector& toSecond,
                    const QORMathVector& toThird, bool isOfSolid) const {
  const QORMathPoint second = corner + toSecond, third = corner + toThird;
  return std::ranges::all_of(_planes,
                             [&](const Plane& plane) {
                               // For a flat piece within the plane, rounding would decide on the
                               // height of its point, so KeepsFlat may answer for the whole piece
                               // instead. The regions look at the point alone.
                               return plane.cut.KeepsFlat(&corner.x, &second.x, &third.x, isOfSolid)
                                   .value_or(plane.cut.GetHeight(&point.x) >= 0);
                             }) &&
         IsInRegions(point);
}

bool QORCuts::IsInsidePlanes(const QORMathPoint& point) const {
  return std::ranges::all_of(_planes, [&](const Plane& plane) { return plane.cut.GetHeight(&point.x) >= 0; });
}

bool QORCuts::IsInRegions(const QORMathPoint& point) const {
  return std::ranges::all_of(_regions, [&](const PlacedRegion& placed) {
    return !placed.region || placed.region->Holds(placed.toRegion * point);
  });
}

bool QORCuts::ClipByPlanes(QORMathPoint& a, QORMathPoint& b) const {
  // Planes work one after another on the same ends, so after a false answer these may have moved
  // and are of no use.
  return std::ranges::all_of(_planes, [&](const Plane& plane) { return plane.cut.Clip(a, b); });
}

bool QORCuts::ClipSegment(QORMathPoint& a, QORMathPoint& b) const {
  if (!ClipByPlanes(a, b)) return false;
  if (_regions.empty()) return true;
  constexpr int Steps = 32, Halvings = 8;
  const QORMathPoint start = a;
  const QORMathVector way = b - a;
  const auto holds = [&](double at) { return IsInRegions(start + way * at); };
  int middle = Steps / 2;
  // Tries the places from the middle outwards, 16, 17, 15, 18 and so on to 32 and 0, and gives up
  // when all 33 are cut. Only the piece around the first one found is answered, even if the
  // regions leave several.
  for (int i = 1; !holds(double{1} * middle / Steps); ++i) {
    if (i > Steps) return false;
    middle += i % 2 ? i : -i;
  }
  // To the last place that is kept, towards either end.
  const auto findEnd = [&](int step) {
    // If the search got as far as 0 or 32, all other places are cut, so there is no need to walk
    // from there.
    int i = middle;
    while (i != 0 && i != Steps && holds(double(i + step) / Steps)) i += step;
    double kept = double(i) / Steps;
    if (i == (step < 0 ? 0 : Steps)) return kept;
    double cut = double(i + step) / Steps;
    // Eight halvings of 1/32 leave an error of at most 1/8192 of the length. The answer is a place
    // that was found kept, never one beyond the border.
    for (int halving = 0; halving < Halvings; ++halving) {
      const double between = (kept + cut) / 2;
      (holds(between) ? kept : cut) = between;
    }
    return kept;
  };
  const double from = findEnd(-1), to = findEnd(1);
  // An end that wasn't cut stays exactly as it was, without rounding.
  if (from > 0) a = start + way * from;
  if (to < 1) b = start + way * to;
  return true;
}
