/*
 * Finds hits on the caps that close solids where clipping planes cut them, and on contours where a
 * plane cuts faces seen edge-on. FindPlanes collects the planes and where the pick ray meets them.
 * Add cuts triangles into pieces of an outline for the current solid, until another rep or a call
 * of Close ends it. Close joins the pieces into rings, and CloseCut makes a hit on the ray or else
 * beside it. Two frames are in use: _planes, _limits and the outlines lie in that of _render._ray,
 * _here in that of the current element.
 */
#include "picking/QORPickedCaps.h"

#include <algorithm>
#include <cmath>

#include "filters/QORVisClippingFilter.h"
#include "mesh/QORVizFaceTree.h"
#include "picking/QORVisFilterPickPath.h"

namespace {

constexpr float CapDimension = 2 + 3;  // a face, through a filter

// Of points and planes that stand so far from the origin.
double GetRounding(const QORMathPoint& point) {
  // Grows with the coordinates, as the error of a double does: at (1000, 0, 0) it is about 1e-9.
  return 1e-12 * (1 + std::abs(point.x) + std::abs(point.y) + std::abs(point.z));
}

}  // namespace

// Planes.

bool QORPickedCaps::AreNeeded() {
  if (!_isKnown) FindPlanes();
  return !_planes.empty();
}

bool QORPickedCaps::ShowContours() {
  return AreNeeded() && std::ranges::any_of(_planes, &Plane::showsContour);
}

void QORPickedCaps::FindPlanes() {
  _isKnown = true;
  _isHere = false;
  _planes.clear();
  _limits.clear();
  const auto add = [this](const QORPlaneCut& cut, QORVisClippingFilter* filter, bool isCapped,
                          bool showsContour) {
    const double* const terms = cut.GetEquation();
    // Every plane becomes a limit, since it trims the caps of the others even if it shows nothing
    // itself. Only those with a cap or a contour go on to cut triangles.
    const Equation& equation = _limits.emplace_back(Equation{{terms[0], terms[1], terms[2], terms[3]}});
    if (isCapped || showsContour) _planes.push_back({equation, filter, isCapped, showsContour});
  };
  for (const QORPickingRender::PlaneSet& set : _render._planeSets) {
    // The flags of the first plane decide this for the whole set. Capping is decided plane by
    // plane, so number has to advance with each plane, skipped or not.
    if (_render._isUncut && set.flags[0] & VisClipPlaneDesc::SparesUncut) continue;
    const bool mayCap = set.filter && set.filter->IsCappingPickingActivated(),
               showsContour = set.filter && set.filter->IsContourPickingActivated();
    size_t number = 0;
    QORCuts(set.planes).ForEachPlane([&](const QORPlaneCut& cut) {
      const bool isCapped = set.flags[number++] & VisClipPlaneDesc::Capped;
      add(cut, set.filter, mayCap && isCapped, showsContour);
    });
  }
  _render._supportClipping.ForEachPlane(
      [&](const QORPlaneCut& cut) { add(cut, nullptr, _render._isSupportCapped, false); });
  // Once the planes are cleared, AreNeeded answers false and the rest has nothing to do. The rays
  // below can't be computed without the outer viewpoint.
  if (_planes.empty() || !_render.GetOuterViewpoint()) return _planes.clear();
  const auto [x, dx, y, dy] = _render._pickWindow;
  const QORMathVector toRight =
      _render.ComputeRay(*_render.GetOuterViewpoint(), x + 1, y).begin - _render._ray.begin;
  for (Plane& plane : _planes) FindPlace(plane, _render._ray, toRight);
}

// Depth runs from 0 at the begin of the ray to 1 at its end. With a height of 4 at the begin and
// -12 at the end, climb is -16 and depth 0.25. A plane seen edge-on is left as it was; the negated
// comparison sends NaN the same way.
void QORPickedCaps::FindPlace(Plane& plane, const QORPickingRender::Ray& ray, const QORMathVector& toRight) {
  const auto& [begin, end] = ray;
  const QORMathVector sight = end - begin, normal = plane.equation.GetNormal();
  const double climb = sight * normal;
  constexpr double EdgeOn = 1e-9;
  if (!(std::abs(climb) > EdgeOn * sight.Norm())) return;
  plane.depth = -plane.equation.GetHeight(begin) / climb;
  plane.isMet = plane.depth >= 0 && plane.depth <= 1;
  // The direction along lies in the plane and also in the sheet spanned by sight and toRight, so
  // it follows a row of pixels across the cut. The next line turns it to the side toRight points
  // to.
  plane.row = {begin + sight * plane.depth, normal ^ (sight ^ toRight), sight ^ toRight};
  if ((sight ^ plane.row.along) * plane.row.across < 0) plane.row.along = -plane.row.along;
}

// Index for index, _here goes with _planes. It holds for the top matrix of this moment only.
void QORPickedCaps::MoveHere() {
  _isHere = true;
  _here.clear();
  const QOR4x4Matrix* const top = _render.GetTopMatrix();
  for (const Plane& plane : _planes) {
    const QORPlaneCut cut(plane.equation.terms);
    _here.push_back(top ? cut.Before(top->GetElements()) : cut);
  }
}

bool QORPickedCaps::MayCut(const QORMathPoint& center, double radius) {
  if (!AreNeeded()) return false;
  if (!_isHere) MoveHere();
  return std::ranges::any_of(_here, [&](const QORPlaneCut& plane) {
    // Heights scale with the length of the normal, so the radius has to as well. The negated
    // comparison lets NaN count as a possible cut.
    return !(std::abs(plane.GetHeight(&center.x)) > QORPlaneCut::Widen(radius) * plane.GetNormal().Norm());
  });
}

void QORPickedCaps::FindCut(const QORBoxTree& boxes, std::vector<unsigned>& found) {
  if (!AreNeeded()) return;
  if (!_isHere) MoveHere();
  const auto mayCut = [this](const QORBoxTree::Box& box) {
    return std::ranges::any_of(_here, [&](const QORPlaneCut& plane) {
      const double* const terms = plane.GetEquation();
      // Compares the height of the box's middle with how far its corners reach along the normal.
      // For the terms (0, 0, 1, -5), a box with z from 4 to 8 has height 1 and reach 2 and may be
      // cut; one from 8 to 10 has 4 and 1 and is not.
      double height = terms[3], reach = 0, farthest = 0;
      for (int axis = 0; axis < 3; ++axis) {
        const double low = box.limits[0][axis], high = box.limits[1][axis], term = terms[axis];
        height += term * (low + high) / 2;
        reach += std::abs(term) * (high - low) / 2;
        farthest += std::max(std::abs(low), std::abs(high));
      }
      const double rounding = 2 * QORPlaneCut::CornerRounding * farthest * plane.GetNormal().Norm();
      return !(std::abs(height) > QORPlaneCut::Widen(reach) + rounding);
    });
  };
  std::vector<unsigned> cut;
  boxes.Find(mayCut, cut);
  // The merge needs both parts in ascending order, so found has to come in sorted. Numbers that it
  // held already are dropped again as duplicates.
  const auto middle = static_cast<ptrdiff_t>(found.size());
  found.insert(found.end(), cut.begin(), cut.end());
  std::inplace_merge(found.begin(), found.begin() + middle, found.end());
  found.erase(std::ranges::unique(found).begin(), found.end());
}

bool QORPickedCaps::MayShow(const QORMathPoint& center, double radius) {
  // Here the sphere is given in the frame of the ray, for MayCut in that of the element. The
  // margin keeps a sphere that the meeting point just touches.
  constexpr double Margin = 1e-6;
  return AreNeeded() && std::ranges::any_of(_planes, [&](const Plane& plane) {
           return plane.isMet && plane.row.origin.DistanceTo(center) <= radius * (1 + Margin);
         });
}

// Solids.

bool QORPickedCaps::TakeTriangles() {
  // Add makes none of these checks, so the answer is needed before triangles are handed over.
  const unsigned type = _render._currentAttribute.GetType();
  return AreNeeded() && _render._pickingEnabled && type != QORTypeOverlay &&
         (type != QORTypeSkin || _render._skinsBoundSolid) && !_render.IsOnSheet() && !_render.IsFlattened();
}

void QORPickedCaps::Add(const QORPickingRender::Mesh& mesh) {
  const auto add = [&](size_t a, size_t b, size_t c) {
    // Corners are offsets into the numbers, three to a vertex: with 12 numbers the last valid
    // offset is 9. The view counts in vertices, hence the factor 3 below, while the tree gives
    // offsets already.
    if (std::max({a, b, c}) <= mesh.count - 3) Add(mesh.vertices + a, mesh.vertices + b, mesh.vertices + c);
  };
  if (!mesh.tree)
    return mesh.view.ForEachTriangle([&](size_t a, size_t b, size_t c) { add(3 * a, 3 * b, 3 * c); });
  std::vector<unsigned> cut;
  FindCut(mesh.tree->GetBoxes(), cut);
  for (const unsigned number : cut) {
    const auto [a, b, c] = mesh.tree->GetCorners(mesh.view, number);
    add(a, b, c);
  }
}

void QORPickedCaps::Add(const float* a, const float* b, const float* c) {
  AddTriangle(a, b, c);
}

void QORPickedCaps::Add(const double* a, const double* b, const double* c) {
  AddTriangle(a, b, c);
}

// The solid is opened and the normal worked out only when a plane really meets the triangle, so
// that others cost no path. Opening may close the solid of another rep, and it has to come before
// anything is written to an outline.
template <class Number>
void QORPickedCaps::AddTriangle(const Number* a, const Number* b, const Number* c) {
  if (!_isHere) MoveHere();
  for (size_t i = 0; i < _planes.size(); ++i) {
    Outline* outline = nullptr;
    QORMathVector normal;
    const auto open = [&] {
      if (outline) return;
      const QORMathPoint corner(a);
      normal = (QORMathPoint(b) - corner) ^ (QORMathPoint(c) - corner);
      outline = &Open(normal).outlines[i];
    };
    const auto add = [&](QORPlaneCut::Piece piece) {
      open();
      auto& [from, to] = piece.segment;
      // The triangle was cut in the frame of the element, but rings and limits are compared in
      // that of the ray.
      if (const QOR4x4Matrix* const top = _render.GetTopMatrix()) from = *top * from, to = *top * to;
      outline->pieces.push_back(piece);
      if (piece.isExact && _planes[i].showsContour) AddContour(_planes[i], piece.segment, normal);
    };
    if (_here[i].Cut(a, b, c, add)) open(), outline->isEntered = true;
  }
}

QORPickedCaps::Solid& QORPickedCaps::Open(const QORMathVector& normal) {
  const QORPickPath& path = _render.GetCurrentPath();
  const QORRep* const rep = path[path.Size() - 1];
  // A change of rep ends the solid before it. Nothing follows the last one, so that needs a call
  // of Close.
  if (_solid && _solid->rep != rep) Close();
  if (!_solid) {
    _solid.emplace(rep, _render.MakeFacePath(normal), std::vector<Outline>(_planes.size()));
    _regions = QORCuts();
    _regions.Add(_render._filterClipping, false, _render._isUncut);
    // IsKept and ClipSegment test planes through _limits, so only the regions stay here.
    _regions.ClearPlanes();
  }
  return *_solid;
}

// What only its nearest point shows of a face is one hit.
void QORPickedCaps::AddContour(const Plane& plane, Segment segment, const QORMathVector& normal) {
  constexpr double EdgeOn = 1e-4;  // no pixel shows anything of such a face
  const QORMathVector& sight = _render.GetRay()._pickRay;
  // Kept is what has a positive height. A ray that runs with the normal comes from the removed
  // side, so it looks onto the cut.
  const bool isEntered = plane.equation.GetNormal() * (_render._ray.end - _render._ray.begin) > 0;
  if (!isEntered || !(std::abs(normal * sight) <= EdgeOn * normal.Norm() * sight.Norm()) ||
      !ClipSegment(segment))
    return;
  Contour contour{&plane, _render.MakeFacePath(normal), segment.from + (segment.to - segment.from) * 0.5, 0,
                  0};
  if (_render.FindBeside({&segment, 1}, contour.place, contour.distance)) {
    contour.away = contour.distance;
  } else {
    const QORMathVector line = _render._ray.end - _render._ray.begin;
    contour.away = ((contour.place - _render._ray.begin) ^ line).Norm();
  }
  // Plane and sub-element together tell whether it is the same contour; of two, the one with the
  // smaller away stays. The pointer is good only while _planes stays as it is.
  const auto known = std::ranges::find_if(_solid->contours, [&](const Contour& other) {
    return other.plane == &plane && other.path.GetCurrentSubElement() == contour.path.GetCurrentSubElement();
  });
  if (known == _solid->contours.end())
    _solid->contours.push_back(std::move(contour));
  else if (contour.away < known->away)
    *known = std::move(contour);
}

// Caps.

void QORPickedCaps::Close() {
  if (!_solid) return;
  // The outlines were laid out by the index of the planes, so _planes must not change between Open
  // and here.
  Solid solid = std::move(*_solid);
  _solid.reset();
  for (Contour& contour : solid.contours) {
    SetHit(contour.path, contour.place, GetDeep(contour.place), contour.distance);
    _render.Keep(new QORPickPath(contour.path));
  }
  for (size_t i = 0; i < _planes.size(); ++i) {
    const auto& [pieces, isEntered] = solid.outlines[i];
    if (!_planes[i].isCapped || !isEntered) continue;
    const QORPlaneCut::Rings rings = QORPlaneCut::CloseGaps(pieces);
    if (!rings.segments.empty()) CloseCut(_planes[i], solid.path, rings);
  }
}

void QORPickedCaps::CloseCut(const Plane& plane, const QORPickPath& solid,
                             const QORPlaneCut::Rings& outline) {
  QORMathPoint place = plane.row.origin;
  float distance = 0, deep = 0;
  // If the ray itself meets the cap, the distance stays 0. Otherwise the nearest part of the rim
  // within the window counts, and without one there is no hit.
  if (plane.isMet && IsKept(place) && HoldsPlace(plane, outline)) {
    deep = GetDeepOfShown(plane, QORPlaneCut::GetArea(outline.segments));
  } else {
    if (!_render.FindBeside(FindRimInSight(plane, outline), place, distance)) return;
    deep = GetDeep(place);
  }
  auto* const cap = new QORVisFilterPickPath(solid);
  // The solid lies on the positive side of the plane, so its cap faces the other way.
  const QORMathVector outwards = -plane.equation.GetNormal();
  QORMathVector u, v, w;
  QORMathPoint origin;
  cap->GetMatrix().GetComponents(u, v, w, origin);
  // Dot products with the axes multiply by the transposed matrix. That takes a normal into the
  // frame of the element correctly even if the matrix scales.
  cap->SetNormal(QORMathDirectionf(QORMathVectorf(QORMathVector(u * outwards, v * outwards, w * outwards))));
  cap->SetFrontSide(outwards * (_render._ray.end - _render._ray.begin) <= 0);
  cap->Load(-1);
  cap->SetFilter(plane.filter);
  cap->SetDimension(CapDimension);
  SetHit(*cap, place, deep, distance);
  // The rows are worked out on demand from an outline that lives only while Close handles this
  // plane, so the function must not be kept for later.
  _render.ShowCap(*cap, outwards, QORPlaneCut::GetArea(outline.segments),
                  [&](float row) { return FindInRow(plane, outline, row); });
  _render.Keep(cap);
}

bool QORPickedCaps::HoldsPlace(const Plane& plane, const QORPlaneCut::Rings& outline) {
  // Stretches are measured from the place itself, which is at 0. One from -1 to 0.5 holds it, one
  // from 0.5 to 2 doesn't. Where two stretches meet at 0, only the one that begins there counts.
  return std::ranges::any_of(QORPlaneCut::FindHeld(plane.row, outline),
                             [](const auto& stretch) { return stretch.first <= 0 && stretch.second > 0; });
}

// A cap ends at the outline of the solid, or where another plane cuts it. Other cuts may have any shape:
// there it is looked over in rows.
std::vector<QORPickedCaps::Segment> QORPickedCaps::FindRimInSight(const Plane& plane,
                                                                  const QORPlaneCut::Rings& outline) const {
  std::vector<Segment> rim;
  const auto add = [&](Segment segment, const Equation* cutting) {
    if (ClipSegment(segment, cutting)) rim.push_back(segment);
  };
  for (const Segment& segment : outline.segments) add(segment, nullptr);
  // An edge made by a limit lies in it, so that limit is passed along and left out when the edge
  // is clipped.
  for (const Equation& limit : _limits)
    for (const Segment& edge : QORPlaneCut::FindEdges(outline, plane.equation.terms, limit.terms))
      add(edge, &limit);
  if (_regions.IsEmpty()) return rim;
  constexpr float MostSteps = 16;
  const auto [x, dx, y, dy] = _render._pickWindow;
  // The step is at least one pixel: a dy of 4 gives 9 rows, a dy of 40 gives 17 rows that are 5
  // apart.
  for (float row = -dy; row <= dy; row += std::max(1.f, 2 * dy / MostSteps))
    std::ranges::copy(FindInRow(plane, outline, y + row), std::back_inserter(rim));
  return rim;
}

std::vector<QORPickedCaps::Segment> QORPickedCaps::FindInRow(const Plane& plane,
                                                             const QORPlaneCut::Rings& outline,
                                                             float row) const {
  QORViewpoint& viewpoint = *_render.GetOuterViewpoint();
  const float x = _render._pickWindow.x;
  const QORPickingRender::Ray ray = _render.ComputeRay(viewpoint, x, row);
  // Each row needs a ray of its own. FindPlace writes to the copy, so the plane keeps its place on
  // the pick ray.
  Plane there = plane;
  FindPlace(there, ray, _render.ComputeRay(viewpoint, x + 1, row).begin - ray.begin);
  const auto& [origin, along, across] = there.row;
  std::vector<Segment> stretches;
  for (const auto& [from, to] : QORPlaneCut::FindHeld(there.row, outline)) {
    Segment stretch{origin + along * from, origin + along * to};
    if (ClipSegment(stretch)) stretches.push_back(stretch);
  }
  return stretches;
}

bool QORPickedCaps::IsKept(const QORMathPoint& point) const {
  // The plane of the cap is itself among the limits. Without the tolerance, rounding could put a
  // point of the cap outside its own plane.
  const double rounding = GetRounding(point);
  return std::ranges::all_of(_limits,
                             [&](const Equation& limit) { return limit.GetHeight(point) >= -rounding; }) &&
         _regions.IsInRegions(point);
}

// To what lies in the window, too. One that lies in a limit isn't cut by it.
bool QORPickedCaps::ClipSegment(Segment& segment, const Equation* own) const {
  auto& [from, to] = segment;
  if (!_render._window.ClipSegment(from, to)) return false;
  const double rounding = std::max(GetRounding(from), GetRounding(to));
  for (const Equation& limit : _limits) {
    // Compared by address, so own has to point into _limits and not to a copy.
    if (&limit == own) continue;
    // One formula serves both ends. Heights of -1 and 3 move the start to a quarter of the way,
    // and 3 and -1 move the end to three quarters.
    const double start = limit.GetHeight(from) + rounding, end = limit.GetHeight(to) + rounding;
    if (start < 0 && end < 0) return false;
    if (start >= 0 && end >= 0) continue;
    (start < 0 ? from : to) = from + (to - from) * (start / (start - end));
  }
  return _regions.IsEmpty() || _regions.ClipSegment(from, to);
}

float QORPickedCaps::GetDeep(const QORMathPoint& place) const {
  // Projects the place onto the ray, so one beside it gets a depth too, on the same scale from 0
  // to 1 as the depth of a plane.
  const QORMathVector sight = _render._ray.end - _render._ray.begin;
  return static_cast<float>((place - _render._ray.begin) * sight / sight.SquareNorm());
}

// Of several in one place the smaller one shows, and has to lie in front by a trifle.
float QORPickedCaps::GetDeepOfShown(const Plane& plane, double area) {
  constexpr double SamePlace = 1e-7;
  constexpr float Trifle = 1e-6f;
  // Both start values lie outside the range of depths and mean that nothing was found. At depth
  // 0.5 a first cap of area 10 gets 0.5, a second of area 4 gets 0.499999, and a third of area 6
  // goes halfway between them. Among equal areas the later one comes in front.
  float front = -1, back = 2;
  for (const Shown& other : _shown) {
    if (std::abs(other.depth - plane.depth) > SamePlace) continue;
    if (other.area < area)
      front = std::max(front, other.deep);
    else
      back = std::min(back, other.deep);
  }
  const float deep = front < 0 && back > 1 ? static_cast<float>(plane.depth)
                     : front < 0           ? back - Trifle
                     : back > 1            ? front + Trifle
                                           : (front + back) / 2;
  _shown.push_back({plane.depth, area, deep});
  return deep;
}

// The path holds the place in the frame of the element.
void QORPickedCaps::SetHit(QORPickPath& path, const QORMathPoint& place, float deep, float distance) {
  QOR4x4Matrix toElement;
  path.GetMatrix().GetInvertedMatrix(toElement);
  path.SetIntersection(toElement * place);
  path.SetDeep(deep);
  path.SetDistance(distance);
}
