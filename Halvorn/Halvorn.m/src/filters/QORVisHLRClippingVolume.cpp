/*
 * Describes a clipping volume by planes, by a flat profile swept along the sight, or by the letter
 * of a filter. Visibility tells where a rep lies with respect to planes or profile, and falls back
 * to AcrossOrUnknown when it cannot decide. ComputeEquivalentFilter gives a filter for the volume:
 * the first two kinds build it when first asked and keep it, the third in its constructor. The
 * base class then hands it out together with the bounding sphere.
 */
#include "filters/QORVisHLRClippingVolume.h"

#include <algorithm>
#include <cstdlib>

#include "Math/QORMathBox.h"
#include "Math/QORMathPlane.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisPolygonalScissorFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisFilter.h"
#include "geometry/QORPredicates.h"
#include "render/QORRepRender.h"
#include "reps/QOR3DRep.h"
#include "support/QORFallbackSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORVisHLRClippingVolume, QORBaseUnknown);
QORImplementClass(QORVisHLRClippingVolumeByPlanes, QORVisHLRClippingVolume);
QORImplementClass(QORVisHLRClippingVolumeBy2DProfile, QORVisHLRClippingVolume);
QORImplementClass(QORVisHLRClippingVolumeByLetter, QORVisHLRClippingVolume);

namespace {

// Pushes another letter as if it stood in its place.
class PlacedLetter final : public l_QORVisFilter {
 public:
  PlacedLetter(l_QORVisFilter& letter, const QOR4x4Matrix& placement)
      : _letter(QORHold(&letter)), _placement(placement) {}

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  // The placement holds just while the letter is pushed, so the reps below are drawn with the
  // render's own matrix. The pop needs no matrix for that reason.
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override {
    QORRender* const placed = render.PushMatrix(_placement);
    _letter->Push(render, stack);
    render.PopMatrix(placed);
  }
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override { _letter->Pop(render, stack); }

 private:
  // Keeps the letter alive for as long as a filter may push it.
  const QORHolder<l_QORVisFilter> _letter;
  QOR4x4Matrix _placement;
};

// Needed because the constructors of QORVisFilter that take a letter are protected.
class PlacedFilter final : public QORVisFilter {
 public:
  PlacedFilter(l_QORVisFilter& letter, const QOR4x4Matrix& placement)
      : QORVisFilter(new PlacedLetter(letter, placement)) {}
};

}  // namespace

QORVisHLRClippingVolume::QORVisHLRClippingVolume(const QOR3DBoundingSphere& sphere) : _sphere(sphere) {}
QORVisHLRClippingVolume::~QORVisHLRClippingVolume() = default;

// The caller gets a reference of its own. The filter is null, still with S_OK, when the derived
// class has made none, as for an empty list of planes.
HRESULT QORVisHLRClippingVolume::ComputeEquivalentFilter(QORVisFilter*& filter, QOR3DBoundingSphere& sphere) {
  sphere = _sphere;
  filter = QORHold(_filter.get()).release();
  return S_OK;
}

// Draws the rep into a render that gathers its box, with the matrix applied when there is one. The
// box is written on success alone; a null rep, one of radius 0 and a drawing without a box fail.
HRESULT QORVisHLRClippingVolume::ComputeBoundingBox(QOR3DRep* rep, const QOR4x4Matrix* matrix,
                                                    QORMathBox& box) {
  if (!rep || rep->GetBoundingElement().GetRadius() == 0) return E_FAIL;
  QOR3DBoundingBoxRender render(QORFallbackSupport::GetInstance(), QORMathTransformation(),
                                QOR3DBoundingBoxRender::BoxOnly, false);
  if (matrix) render.SetMatrix(*matrix);
  rep->Draw(render, 0);
  QORMathPoint low, high;
  if (FAILED(render.GetBoundingBox(low, high))) return E_FAIL;
  box = {low, high};
  return S_OK;
}

// Identifiers may be null; otherwise there must be one for each plane, as that many are read. The
// destructor deletes the planes in the list.
QORVisHLRClippingVolumeByPlanes::QORVisHLRClippingVolumeByPlanes(const list<QORMathPlane>& planes,
                                                                 const QOR3DBoundingSphere& sphere,
                                                                 const int* identifiers)
    : QORVisHLRClippingVolume(sphere),
      _planes(planes),
      _identifiers(identifiers, identifiers ? identifiers + planes.Size() : nullptr) {}

QORVisHLRClippingVolumeByPlanes::~QORVisHLRClippingVolumeByPlanes() {
  for (const QORMathPlane* const plane : _planes) delete plane;
}

// The identifiers point into the volume itself and are valid only while it lives; null means that
// there are none.
void QORVisHLRClippingVolumeByPlanes::GetDefinition(list<QORMathPlane>& planes, QOR3DBoundingSphere& sphere,
                                                    const int*& identifiers) const {
  planes = _planes;
  sphere = _sphere;
  identifiers = _identifiers.empty() ? nullptr : _identifiers.data();
}

// A null rep counts as Inside, with S_FALSE. A rep whose box cannot be computed is
// AcrossOrUnknown, with S_OK.
HRESULT QORVisHLRClippingVolumeByPlanes::Visibility(QOR3DRep* rep, const QOR4x4Matrix* matrix, int& place) {
  place = Inside;
  if (!rep) return S_FALSE;
  QORMathBox box;
  if (FAILED(ComputeBoundingBox(rep, matrix, box))) {
    place = AcrossOrUnknown;
    return S_OK;
  }
  for (const QORMathPlane* const plane : _planes) {
    // A crossing does not end the loop, since a later plane may still put the box outside, which
    // is final.
    if (box.IsIntersecting(*plane) == 1) {
      // Normals point to the side that is kept. For a plane through the origin with normal (0, 0,
      // 1), an uncrossed box centred at z = -5 gives -5 and is Outside, while one at z = 5 leaves
      // the place as it was.
      place = AcrossOrUnknown;
    } else if ((box.GetBoxCenter() - plane->GetOrigin()) * plane->GetNormal() <= 0) {
      place = Outside;
      break;
    }
  }
  return S_OK;
}

HRESULT QORVisHLRClippingVolumeByPlanes::ComputeEquivalentFilter(QORVisFilter*& filter,
                                                                 QOR3DBoundingSphere& sphere) {
  if (!_filter && _planes.Size() != 0) {
    // Flattened to three floats a plane, in the order of the list, which is the order of the
    // identifiers too.
    std::vector<float> points, normals;
    for (const QORMathPlane* const plane : _planes) {
      for (int axis = 0; axis < 3; ++axis) {
        points.push_back(static_cast<float>(plane->GetOrigin()[axis]));
        normals.push_back(static_cast<float>(plane->GetNormal()[axis]));
      }
    }
    _filter.reset(
        QORVisClippingFilter::Create(_planes.Size(), points.data(), normals.data(), nullptr,
                                     _identifiers.empty() ? nullptr : _identifiers.data(),
                                     VisClipPlaneDesc::CutsAllLines | VisClipPlaneDesc::SparesUncut));
  }
  return QORVisHLRClippingVolume::ComputeEquivalentFilter(filter, sphere);
}

// Expects two floats for each corner, or null for an empty profile. The product is formed in
// size_t, so that where this is wider than unsigned a large count does not wrap.
QORVisHLRClippingVolumeBy2DProfile::QORVisHLRClippingVolumeBy2DProfile(unsigned count, const float* points,
                                                                       const QOR4x4Matrix& placement,
                                                                       const QOR3DBoundingSphere& sphere,
                                                                       const QOR3DViewpoint& viewpoint)
    : QORVisHLRClippingVolume(sphere),
      _profile(points, points ? points + size_t{2} * count : nullptr),
      _placement(placement),
      _viewpoint(new QOR3DViewpoint(viewpoint)) {}

QORVisHLRClippingVolumeBy2DProfile::~QORVisHLRClippingVolumeBy2DProfile() = default;

const QORMathDirectionf& QORVisHLRClippingVolumeBy2DProfile::GetSightDirection() const {
  return _viewpoint->GetSightDirection();
}

// The profile lies in the plane z = 0 of its placement; corner 3 takes floats 6 and 7.
QORMathPoint QORVisHLRClippingVolumeBy2DProfile::GetPoint(size_t index) const {
  return _placement * QORMathPoint(_profile[2 * index], _profile[2 * index + 1], 0);
}

// A plane across the sight that touches the sphere: in front of it for side -1, behind it for side
// 1. With the centre at the origin, radius 10 and sight (0, 0, -1), side -1 goes through (0, 0,
// 10). The normal faces against the sight for both.
QORMathPlane QORVisHLRClippingVolumeBy2DProfile::GetEnd(const QORMathVector& sight, int side) const {
  return {QORMathPoint(_sphere.GetCenter()) + sight * (side * _sphere.GetRadius()), -sight};
}

// Compares the rep's bounding sphere with the profile as seen along the sight, so depth plays no
// part. This holds for a parallel projection; in perspective, or for an infinite sphere, the place
// stays AcrossOrUnknown with S_OK. Fewer than three corners enclose nothing and fail.
HRESULT QORVisHLRClippingVolumeBy2DProfile::Visibility(QOR3DRep* rep, const QOR4x4Matrix* matrix,
                                                       int& place) {
  place = AcrossOrUnknown;
  if (!rep || GetCount() < 3) return E_FAIL;
  QOR3DBoundingSphere sphere = rep->GetBoundingElement();
  if (_viewpoint->GetProjectionType() == QORProjectionPerspective || sphere.IsInfinite()) return S_OK;
  if (matrix) sphere *= *matrix;
  const QORMathPlane near = GetEnd(GetSightDirection(), -1);
  const auto project = [&](const QORMathPoint& point) {
    QORMathPoint2D projected;
    near.Project(point, projected.x, projected.y);
    return projected;
  };
  // The outline around the centre of the sphere.
  const QORMathPoint2D center = project(sphere.GetCenter());
  std::vector<float> outline;
  // Starting from the last corner brings in the edge that closes the outline.
  QORMathVector2D before = project(GetPoint(GetCount() - 1)) - center;
  for (size_t i = 0; i < GetCount(); ++i) {
    const QORMathVector2D corner = project(GetPoint(i)) - center, edge = corner - before;
    // Finds the point of the edge nearest to the centre, which is the origin here. From (-4, 3) to
    // (4, 3) the edge is (8, 0), and 32 / 64 = 0.5 gives (0, 3) at distance 3: a sphere of radius
    // 5 is across, one of radius 2 goes on to the next edge. The clamp keeps the point between the
    // corners, and an edge without length takes its corner instead of dividing by 0.
    const double nearest =
        edge.SquareNorm() > 0 ? std::clamp(-(before * edge) / edge.SquareNorm(), 0.0, 1.0) : 0;
    if ((before + edge * nearest).Norm() < sphere.GetRadius()) return S_OK;
    outline.insert(outline.end(), {static_cast<float>(corner.x), static_cast<float>(corner.y)});
    before = corner;
  }
  // No edge cuts the sphere, so it lies wholly on one side, and its centre decides for the whole.
  place =
      IsInsidePolygon2D(QORMathPoint2Df(), outline.data(), static_cast<int>(GetCount())) ? Inside : Outside;
  return S_OK;
}

HRESULT QORVisHLRClippingVolumeBy2DProfile::ComputeEquivalentFilter(QORVisFilter*& filter,
                                                                    QOR3DBoundingSphere& sphere) {
  if (!_filter) {
    QORMathVectorf u, v, w;
    QORMathPointf origin;
    _placement.GetComponents(u, v, w, origin);
    // The filter has directions in place of the axes.
    std::vector<float> points = _profile;
    // The lengths of the axes move into the points, or the scale of the placement would be lost.
    // With u of length 2 and v of length 1, (3, 5) becomes (6, 5).
    for (size_t i = 0; i < points.size(); ++i) points[i] *= (i % 2 ? v : u).Norm();
    _filter.reset(QORVisPolygonalScissorFilter::Create(static_cast<int>(GetCount()), points.data(), origin,
                                                       QORMathDirectionf(u), QORMathDirectionf(v),
                                                       QORGraphicAttributeSet()));
  }
  return QORVisHLRClippingVolume::ComputeEquivalentFilter(filter, sphere);
}

// Yields the corners of both ends of the volume, first the end in front of the sphere, then the
// one behind. The count is that of one end: a profile of 4 corners gives 4, but 8 points in 24
// floats. The caller owns the array and must release it with std::free. An empty profile or a
// failed allocation gives null, 0 and E_FAIL.
HRESULT QORVisHLRClippingVolumeBy2DProfile::ComputeVertex(float*& vertices, int& count) {
  vertices = GetCount() ? static_cast<float*>(std::malloc(2 * GetCount() * 3 * sizeof(float))) : nullptr;
  count = vertices ? static_cast<int>(GetCount()) : 0;
  if (!vertices) return E_FAIL;
  const bool inPerspective = _viewpoint->GetProjectionType() == QORProjectionPerspective;
  const QORMathVector sight = inPerspective && _viewpoint->IsProjectionDirection()
                                  ? _viewpoint->GetProjectionDirection()
                                  : GetSightDirection();
  float* vertex = vertices;
  for (const int side : {-1, 1}) {
    const QORMathPlane end = GetEnd(sight, side);
    for (size_t i = 0; i < GetCount(); ++i) {
      // In a parallel projection the corner slides along the sight onto the end. In perspective it
      // goes where the ray from the eye through the corner meets the end, so the two ends differ
      // in size; without a single meeting point the parallel result stays.
      QORMathPoint point = end.Project(GetPoint(i));
      const QORMathLine ray(_viewpoint->GetOrigin(), GetPoint(i));
      if (double t, u, v; inPerspective && end.Intersect(ray, t, u, v) == 1) point = ray.EvalPoint(t);
      for (int axis = 0; axis < 3; ++axis) *vertex++ = static_cast<float>(point[axis]);
    }
  }
  return S_OK;
}

QORVisHLRClippingVolumeByLetter::QORVisHLRClippingVolumeByLetter(l_QORVisFilter& letter,
                                                                 const QOR4x4Matrix& placement,
                                                                 const QOR3DBoundingSphere& sphere)
    : QORVisHLRClippingVolume(sphere) {
  // Made at once, as the letter is not kept elsewhere in the volume; the base class's
  // ComputeEquivalentFilter then has a filter to hand out.
  _filter.reset(new PlacedFilter(letter, placement));
}

QORVisHLRClippingVolumeByLetter::~QORVisHLRClippingVolumeByLetter() = default;
