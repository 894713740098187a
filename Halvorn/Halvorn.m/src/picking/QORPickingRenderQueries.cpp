// What the picking render answers to reps and primitives that ask whether they can be hit.

#include <algorithm>
#include <cmath>
#include <span>

#include "System/QORHostMode.h"
#include "System/QORRecord.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORPredicates.h"
#include "geometry/VisPolygonAlgorithms.h"
#include "graph/QORParentsLock.h"
#include "mesh/QORVizFaceTree.h"
#include "picking/QORBoxReach.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickedCaps.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Whether all four corners pass.
bool AllCorners(const QOR2DBoundingBox& box, auto&& passes) {
  return passes(box.xmin, box.ymin) && passes(box.xmax, box.ymin) && passes(box.xmax, box.ymax) &&
         passes(box.xmin, box.ymax);
}

// Sessions that were recorded before the mode of IsDrawable had a meaning are replayed without it.
bool ReplaysWithoutModes() {
  const QORRecord* const record = QORRecord::GetMain();
  if (!record || !record->IsReplay()) return false;
  int level = 0;
  record->GetSoftwareRecordLevel("IADRecordLevel", level);
  return level == 0;
}

// Behind the eye nothing has a place in the picture, and just before it none that can be told. What remains
// of the polygon reaches so far around the cursor, at a depth of 1.
void CutAroundEye(const QOR3DViewpoint& view, const QORMathVector& toCursor, double reach,
                  std::vector<QORMathPoint>& polygon) {
  // Held as a vector, the eye gives the offset of a plane through it as eye * inwards. What stays
  // has (p - eye) * inwards of at least `least`.
  const QORMathVector sight(view.GetSightDirection()), right(view.GetRightDirection()),
      up(view.GetUpDirection()), eye = view.GetEyePosition() - QORMathPoint();
  const auto cut = [&](const QORMathVector& inwards, double least) {
    VisPolygonAlgorithms::Cut(polygon, -inwards.x, -inwards.y, -inwards.z, eye * inwards + least);
  };
  cut(sight, 2 * QORGetDefaultTolerance().GetEpsilon());
  // At a depth of 1 these planes leave what lies within reach of the cursor to either side. With
  // the cursor 0.5 to the right and a reach of 10, the cuts along `right` leave -9.5 to 10.5. The
  // planes pass through the eye, so the limits widen in proportion to the depth.
  for (const QORMathVector& side : {right, -right, up, -up})
    cut(side + sight * (reach - side * toCursor / (sight * toCursor)), 0);
}

}  // namespace

bool QORPickingRender::IsPickable(const QORGraphicAttributeSet& attributes) {
  return _ignoreNoPickFlag || !attributes.Has(QORGraphicAttributeSet::NotPickable);
}

// The callers have tested IsPickable already, so this refuses nothing and returns 1, which lets it
// end an && chain. With _pathsEndHere the rep is not added to the path.
int QORPickingRender::Accept(const QORGraphicAttributeSet& attributes, const QORRep& rep) {
  SetCurrentAttribute(attributes, 1);
  if (!_pathsEndHere) _current_path->Load(&rep);
  return 1;
}

// Both callers load the sub-elements after this, because the last entry of the path must still be
// the rep whose type is asked for below. Refused attributes change nothing.
bool QORPickingRender::ApplyInMode(const QORGraphicAttributeSet& attributes, int mode) {
  if (!IsPickable(attributes)) return false;
  const bool decides = !ReplaysWithoutModes();
  SetCurrentAttribute(attributes, decides);
  // A mode other than 1 marks the path for the Z buffer, except where it ends in an overlay rep or
  // in none. A mark once set is not taken back here.
  if (decides && mode != 1 && !_current_path->GetZBuffer()) {
    const QORRep* const rep = (*_current_path)[_current_path->Size() - 1];
    _current_path->SetZBuffer(rep && rep->GetRepGAS().GetType() != QORTypeOverlay);
  }
  return true;
}

int QORPickingRender::IsDrawable(const list<int>& subElements) {
  if (!_pathsEndHere) _current_path->Load(subElements);
  return 1;
}

int QORPickingRender::IsDrawable(int subElement) {
  if (!_pathsEndHere) _current_path->Load(subElement);
  return 1;
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes) {
  if (!IsPickable(attributes)) return 0;
  SetCurrentAttribute(attributes, 1);
  return 1;
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, QORGraphicMaterial*) {
  return IsDrawable(attributes);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                                 QORGraphicMaterial*) {
  return IsPickable(attributes) && Accept(attributes, rep);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements) {
  return IsDrawable(attributes) && IsDrawable(subElements);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, int subElement) {
  return IsDrawable(attributes) && IsDrawable(subElement);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const list<int>& subElements,
                                 int mode) {
  return ApplyInMode(attributes, mode) && IsDrawable(subElements);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, int subElement, int mode) {
  return ApplyInMode(attributes, mode) && IsDrawable(subElement);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                                 const QORRep& rep, QORGraphicMaterial*) {
  if (!IsPickable(attributes) || IsOutside3DViewport(sphere)) return 0;
  Accept(attributes, rep);
  // The scissor test comes last, so a rep whose polygon leaves out the cursor is refused with its
  // attributes and path entry already set. The overload with a box and a rep refuses before it
  // sets anything.
  return _scissorPolygon.empty() || !IsOutsideScissorPolygon();
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const float* center, float radius,
                                 int subElement) {
  if (!IsPickable(attributes)) return 0;
  // An element that the caps may cut is accepted even if its sphere lies outside the window. This
  // overrides the window test, not the attributes.
  const bool isCut = _caps && _caps->MayCut(QORMathPoint(center), radius);
  return (isCut || !IsOutside3DViewport(center, radius)) && IsDrawable(attributes, subElement);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                                 const QORRep& rep) {
  if (!IsPickable(attributes)) return 0;
  if (IsOnSheet() ? IsOutside2DViewport(box) : IsOutside3DViewport(QOR3DBoundingSphere(box))) return 0;
  if (rep.IsAScissorRep() && !_scissorPolygon.empty() && IsOutsideScissorPolygon()) return 0;
  return Accept(attributes, rep);
}

int QORPickingRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox& box,
                                 int subElement) {
  if (!IsPickable(attributes)) return 0;
  if (IsOnSheet() ? IsOutside2DViewport(box) : IsOutside3DViewport(QOR3DBoundingSphere(box))) return 0;
  return IsDrawable(attributes, subElement);
}

// All but what IsInsideTriangle and ClipSegment refuse.
bool QORPickingRender::FindElements(const QORBoxTree& boxes, std::vector<unsigned>& found) {
  // False means that the boxes cannot narrow the choice; `found` is then untouched and the caller
  // has to test each element. True leaves mere candidates, as a box can reach into the window
  // while its element does not.
  const Trap& trap = GetTrap();
  if (trap.flattening || trap.window.GetNbPlanes() < 6) return false;
  const QORWindowReach window(trap.window);
  boxes.Find([&](const QORBoxTree::Box& box) { return !window.IsOutside(box); }, found);
  return true;
}

bool QORPickingRender::FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) {
  const Trap& trap = GetTrap();
  // With _useWindowSizeForFaces at 1 a triangle beside the middle ray can still be hit through a
  // corner of the window, so the whole window counts. In the other two cases FindElements returns
  // false at once.
  if (_useWindowSizeForFaces == 1 || trap.flattening || trap.window.GetNbPlanes() < 6)
    return FindElements(mesh.tree->GetBoxes(), found);
  if (mesh.tree == _metAhead.tree.get())
    found = _metAhead.triangles;
  else
    FindMet(mesh, found);
  return true;
}

void QORPickingRender::FindMet(const Mesh& mesh, std::vector<unsigned>& found) const {
  const QORBoxTree& boxes = mesh.tree->GetBoxes();
  // The walk has two stages: the ray sorts out nodes of the tree by their boxes, then Meets looks
  // at the corners of each triangle that is left.
  const QORLineReach ray(_trap._pickOrigin, _trap._pickRay, boxes);
  boxes.Find([&ray](const QORBoxTree::Node& node, unsigned count) { return ray.GetMet(node, count); },
             [&](unsigned number) {
               const auto [a, b, c] = mesh.tree->GetCorners(mesh.view, number);
               return Meets(mesh.vertices, a, b, c);
             },
             found);
}

int QORPickingRender::IsToSmall(const QOR3DBoundingSphere& sphere) {
  if (!QORRepRender::IsToSmall(sphere)) return IsBehindSeeThruPlane(sphere);
  // Without A2X, or with a radius that is zero, negative or NaN, the rep is dropped. Otherwise it
  // goes on with _skipDepth at 1 or more, which makes methods such as Draw3DCylinder return at
  // once.
  if (!isA2X() || !(sphere.GetRadius() > 0)) return 1;
  // The markers of the rep can still be hit.
  _skipDepth = std::max(_skipDepth, 1);
  return 0;
}

// The finest one.
int QORPickingRender::Get3DLODNumber(const QOR3DBoundingSphere&, int, const float*) const {
  return 0;
}

// The window in space.

bool QORPickingRender::IsOutsideSupportPlanes(const QOR3DBoundingSphere& sphere) const {
  if (_supportPlanesViewport.GetNbPlanes() == 0 || sphere.IsInfinite() || sphere.IsContain()) return false;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  if (_supportPlanesViewport.IsOutside(center, radius)) return true;
  if (!GetTopMatrix() || sphere.GetRadiusMM() != 0) return false;
  // The sphere is wider there than its content, where the matrix stretches that.
  QOR3DViewport planes = _supportPlanesViewport;
  // A copy of the planes goes to the sphere, not the sphere to the planes. Under a matrix that
  // stretches x tenfold, a ball of radius 1 reaches 10 along x but still 1 along y; a sphere in
  // the outer frame must be wide enough for x, while the moved planes meet the ball as it is.
  planes.MoveInto(*GetTopMatrix());
  return planes.IsOutside(QORMathPoint(sphere.GetCenter()), sphere.GetRadius());
}

bool QORPickingRender::IsInsideSupportPlanes(const QOR3DBoundingSphere& sphere) const {
  if (_supportPlanesViewport.GetNbPlanes() == 0) return true;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  return _supportPlanesViewport.IsInside(center, radius);
}

int QORPickingRender::IsInside(const QOR3DBoundingSphere& sphere) {
  return IsInside3DViewport(sphere) && IsInsideSupportPlanes(sphere);
}

int QORPickingRender::IsOutside(float x, float y, float z) {
  const QOR4x4Matrix* const top = GetTopMatrix();
  const QORMathPoint point(x, y, z);
  return _supportPlanesViewport.IsOutside(top ? *top * point : point, 0);
}

int QORPickingRender::IsInside3DViewport(const float* center, const float& radius) {
  return IsInside3DViewport(QOR3DBoundingSphere(QORMathPointf(center), radius));
}

int QORPickingRender::IsInside3DViewport(const QOR3DBoundingSphere& sphere) {
  // Under a flattening matrix the answer is no, without a test. That does not mean outside, which
  // IsOutside3DViewport finds out in its own way.
  return !IsFlattened() && QORRepRender::IsInside(sphere);
}

int QORPickingRender::IsOutside3DViewport(const float* center, const float& radius) {
  return IsOutside3DViewport(QOR3DBoundingSphere(QORMathPointf(center), radius));
}

int QORPickingRender::IsOutside3DViewport(const QOR3DBoundingSphere& sphere) {
  if (!IsFlattened() || IsOnSheet() || sphere.IsEmpty())
    return IsSphereOutside(sphere) || IsOutsideSupportPlanes(sphere);
  // These spheres cannot be placed with the plain radius used below, so they are kept: a 0 costs
  // further tests but loses no hit.
  if (sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadiusMM() != 0) return 0;
  // No direction is stretched by more than the three axes together.
  const Trap& trap = GetTrap();
  const double* const m = trap.flattening->GetElements();
  // The root of the summed squares is an upper bound for the stretch. A matrix that flattens z to
  // nothing has axis lengths of 1, 1 and 0, which gives about 1.414, so a radius of 10 becomes
  // 14.14: too large rather than too small.
  const double stretch =
      std::hypot(QORMathVector(m).Norm(), QORMathVector(m + 4).Norm(), QORMathVector(m + 8).Norm());
  const QORMathPoint center = trap.Place(QORMathPoint(sphere.GetCenter()));
  const double radius = sphere.GetRadius() * stretch;
  return trap.window.IsOutside(center, radius) ||
         (!_outerFlattening && _supportPlanesViewport.IsOutside(center, radius));
}

// The window on a sheet. It lies in the frame of the root, where it is a rectangle: points are taken there.

QORMathPoint2Df QORPickingRender::ToSheet(float x, float y) const {
  const QORMathPointf point(GetTrap().Place(QORMathPoint(x, y, 0)));
  return GetCurrentPath().Get2DMatrix() * QORMathPoint2Df(point.x, point.y);
}

int QORPickingRender::IsOutside2DViewport(const QORMathPoint2Df& point) {
  // Off a sheet the answer is 0, so IsInside2DViewport for a point has to ask IsOnSheet itself
  // before it turns this answer round.
  if (!IsOnSheet()) return 0;
  const QORMathPoint2Df p = ToSheet(point.x, point.y);
  // Points on the border are inside. Written as a negation, the test also puts a NaN coordinate
  // outside.
  return !(p.x >= _2DBoxViewport[0].x && p.x <= _2DBoxViewport[1].x && p.y >= _2DBoxViewport[0].y &&
           p.y <= _2DBoxViewport[1].y);
}

int QORPickingRender::IsOutside2DViewport(float x, float y) {
  return IsOutside2DViewport(QORMathPoint2Df(x, y));
}

int QORPickingRender::IsOutside2DViewport(const QOR2DBoundingBox& box) {
  const QOR2DViewport* const viewport = Get2DViewport();
  return viewport && !IsFlattened() && viewport->IsOutside(box, GetMMFromModelRatio());
}

int QORPickingRender::IsInside2DViewport(const float* point) {
  return IsOnSheet() && !IsOutside2DViewport(point[0], point[1]);
}

int QORPickingRender::IsInside2DViewport(const QOR2DBoundingBox& box, float ratio) {
  const QOR2DViewport* const viewport = Get2DViewport();
  // The window is a rectangle and thus convex, so a box with its four corners inside lies inside
  // whole, even when the path turns it. Under a flattening matrix the corners decide alone.
  return viewport && (IsFlattened() || viewport->IsInside(box, ratio)) &&
         AllCorners(box, [this](float x, float y) { return !IsOutside2DViewport(x, y); });
}

// The scissor polygon and its like, in pixels.

QORPickingRender::Nearest QORPickingRender::FindNearest(const QORMathPoint2D& pixel,
                                                        const QORMathPoint2D& from, const QORMathPoint2D& to,
                                                        double first, double last) {
  // The position is 0 at `from` and 1 at `to`. For the pixel (13, 4) and the line from (0, 0) to
  // (10, 0) it is 130 / 100 = 1.3, held to 1 when last is 1: the nearest point is (10, 0), at a
  // distance of 5. A line without length takes `first` and avoids a division by zero.
  const QORMathVector2D line = to - from;
  const double square = line.SquareNorm();
  const double position = square > 0 ? std::clamp((pixel - from) * line / square, first, last) : first;
  const QORMathPoint2D nearest = from + line * position;
  return {pixel.DistanceTo(nearest), position, nearest};
}

QORMathPoint2Df QORPickingRender::ToPixel(const QORMathPointf& point) const {
  // Takes points in the frame of the rep. One that is placed already has to go to PlacedToPixel,
  // or the matrix would be applied twice.
  return PlacedToPixel(IsFlattened() ? QORMathPointf(GetTrap().Place(QORMathPoint(point))) : point);
}

QORMathPoint2Df QORPickingRender::PlacedToPixel(const QORMathPointf& point) const {
  QORMathPoint2Df pixel;
  const QORMathVector2Df size = GetPictureSize();
  (IsFlattened() ? GetOuterViewpoint() : GetViewpoint())
      ->ComputePixelFromModel(point, pixel, size.x, size.y, _mmInSupportUnit, _pixelRatioWH);
  return pixel;
}

bool QORPickingRender::IsPixelOutsideScissorPolygon(const QORMathPoint2Df& pixel) const {
  // Each entry is one nested scissor, and being outside one of them is enough. Within an entry the
  // winding numbers add up, so a hole that turns the other way cancels the polygon around it: 1 -
  // 1 = 0 is outside. An entry without polygons hides nothing.
  return std::ranges::any_of(_scissorPolygon, [&pixel](const std::vector<Polygon>& polygons) {
    int winding = 0;
    for (const Polygon& polygon : polygons)
      winding += GetWindingNumber2D(pixel, polygon.data(), static_cast<int>(polygon.size() / 2));
    return !polygons.empty() && winding == 0;
  });
}

int QORPickingRender::IsOutsideScissorPolygon() {
  return IsPixelOutsideScissorPolygon({_pickWindow.x, _pickWindow.y});
}

int QORPickingRender::IsOutsideScissorPolygon(const QORMathPointf& point) {
  return !_scissorPolygon.empty() && GetUnmovedViewpoint() && IsPixelOutsideScissorPolygon(ToPixel(point));
}

int QORPickingRender::IsInsideScissorPolygon(const QOR2DBoundingBox& box) {
  return AllCorners(box,
                    [this](float x, float y) { return !IsOutsideScissorPolygon(QORMathPointf(x, y, 0)); });
}

bool QORPickingRender::IsPixelShown(const QORMathPoint2Df& pixel) const {
  return !IsPixelOutsideScissorPolygon(pixel) && !IsPixelClipped(pixel);
}

bool QORPickingRender::IsPixelShownBetween(const QORMathPoint2Df& from, const QORMathPoint2Df& to) const {
  // The way is walked in steps of about a pixel, since a scissor polygon need not be convex and
  // may show the middle of a line but neither end.
  const QORMathVector2Df way = to - from;
  if (!std::isfinite(way.Norm())) return false;
  constexpr float MaxSteps = 1 << 16;  // an end may lie far outside the picture
  // A way of 2.5 pixels takes 3 steps and so up to 4 samples, both ends included. Beyond 65536
  // pixels the steps grow longer, not more numerous. A way of length 0 takes one sample, and the 1
  // in the divisor avoids 0 / 0.
  const float steps = std::min(std::ceil(way.Norm()), MaxSteps);
  for (float i = 0; i <= steps; ++i)
    if (IsPixelShown(from + way * (i / std::max(steps, 1.f)))) return true;
  return false;
}

bool QORPickingRender::IsSegment3DNotClipped(QORMathPoint a, QORMathPoint b) const {
  const QORCuts& cuts = GetTrap().clipping;
  if (!cuts.ClipByPlanes(a, b)) return false;
  if (a == b) {
    return cuts.IsInRegions(a) && (_scissorPolygon.empty() || IsPixelShown(PlacedToPixel(QORMathPointf(a))));
  }
  // The planes have cut the segment exactly, so sampling is needed just for the scissor polygon
  // and the regions.
  if (_scissorPolygon.empty() && cuts.IsOnlyPlanes()) return true;
  const QORMathPoint2Df from = PlacedToPixel(QORMathPointf(a)), to = PlacedToPixel(QORMathPointf(b));
  if (cuts.IsOnlyPlanes()) return IsPixelShownBetween(from, to);
  constexpr float MostSteps = 1 << 10;
  // At least one step keeps i / steps defined, and 1024 bounds the work. The samples are spread
  // evenly in space, not in the picture, because the regions are asked about points in space.
  const float steps = std::clamp(std::ceil(from.DistanceTo(to)), 1.f, MostSteps);
  for (float i = 0; i <= steps; ++i) {
    const QORMathPoint point = a + (b - a) * (i / steps);
    if (cuts.IsInRegions(point) &&
        (_scissorPolygon.empty() || IsPixelShown(PlacedToPixel(QORMathPointf(point)))))
      return true;
  }
  return false;
}

// Polygons come as in QORRep::GetScissorPolygon: how many there are, the number of points of each, the
// points.
void QORPickingRender::DrawScissor(float* polygon, const QORGraphicAttributeSet&) {
  // The entry is made before any return, because EndDrawScissor pops one whatever happened here.
  // Refused input leaves it empty, and so without effect.
  std::vector<Polygon>& polygons = _scissorPolygon.emplace_back();
  if (_skipDepth || !polygon || !GetUnmovedViewpoint()) return;
  // The numbers belong to a rep, which may come from a file.
  const auto isCount = [](float number) { return number >= 0 && number <= 1 << 20; };
  // The sign of the first number is dropped, but a NaN or a count above 1048576 ends here, before
  // it serves as a length.
  if (!isCount(std::abs(polygon[0]))) return;
  const std::span<const float> counts(polygon + 1, static_cast<size_t>(std::abs(polygon[0])));
  if (!std::ranges::all_of(counts, isCount)) return;
  // With {2, 3, 4, ...} the counts are 3 and 4 and the points begin at index 3: 6 floats for the
  // first polygon, then 8 for the second.
  const float* point = polygon + 1 + counts.size();
  for (const float count : counts) {
    const size_t length = 2 * static_cast<size_t>(count);
    polygons.push_back(ProjectScissor({point, length}));
    point += length;
  }
}

QORPickingRender::Polygon QORPickingRender::ProjectScissor(std::span<const float> points) const {
  Polygon pixels;
  QORViewpoint& viewpoint = *GetOuterViewpoint();
  if (!viewpoint.Is3D()) {
    for (size_t i = 0; i < points.size(); i += 2) {
      const QORMathPoint2Df pixel = ToPixel(QORMathPointf(points[i], points[i + 1], 0));
      pixels.insert(pixels.end(), {pixel.x, pixel.y});
    }
    return pixels;
  }
  auto& view = static_cast<QOR3DViewpoint&>(viewpoint);
  // The corners are needed in the frame of the outer viewpoint. The top matrix takes them there;
  // under a flattening matrix, Place of the ray does.
  const QOR4x4Matrix* const top = IsFlattened() ? nullptr : GetTopMatrix();
  std::vector<QORMathPoint> corners;
  for (size_t i = 0; i < points.size(); i += 2) {
    const QORMathPoint corner(points[i], points[i + 1], 0);
    corners.push_back(top ? *top * corner : GetRay().Place(corner));
  }
  const QORMathVector2Df size = GetPictureSize();
  if (view.GetProjectionType() != QORProjectionParallel) {
    constexpr double FarthestPixel = 1e6;
    // The size of a pixel turns the limit of a million pixels into a length at a depth of 1. Up to
    // about there a float still tells sixteenths of a pixel, which corners close beside the eye
    // would lose.
    const double pixel = view.GetScaleFactor(size.x, size.y, _mmInSupportUnit, _pixelRatioWH);
    CutAroundEye(view, _ray.end - view.GetEyePosition(), FarthestPixel * pixel, corners);
  }
  for (const QORMathPoint& corner : corners) {
    QORMathPoint2D pixel;
    view.ComputePixelFromModel(corner, pixel, size.x, size.y, _mmInSupportUnit, _pixelRatioWH);
    pixels.insert(pixels.end(), {pixel.x, pixel.y});
  }
  return pixels;
}

void QORPickingRender::BeginPixelScissor(float left, float top, float width, float height) {
  const float right = left + width, bottom = top + height;
  _scissorPolygon.push_back({{left, top, right, top, right, bottom, left, bottom}});
}

void QORPickingRender::EndDrawScissor() {
  if (!_scissorPolygon.empty()) _scissorPolygon.pop_back();
}

bool QORPickingRender::IsDraftingFrameRep(const QORRep& rep) {
  if (!rep.IsAKindOf("QORDbuViewFrameRep")) return false;
  // The lock has to outlast the loop, which reads the parents one by one until a null ends the
  // list.
  const QORParentsLock lock;
  for (int i = 0; const QORRep* const parent = rep.GetRepParents(i); ++i) {
    if (parent->IsAKindOf("QORDrwViewRep")) return true;
  }
  return false;
}

// A view of a drawing may show only a rectangle.

int QORPickingRender::IsCursorOutsideClipped2DViewport() {
  return IsPixelClipped({_pickWindow.x, _pickWindow.y});
}

bool QORPickingRender::IsPixelClipped(const QORMathPoint2Df& pixel) const {
  QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  QORMathPoint2Df lowerLeft, upperRight;
  if (!viewpoint || !viewpoint->GetClippedViewport(lowerLeft, upperRight)) return false;
  // Pixel rows count downwards, so the lower left corner has the larger y. With lowerLeft (10,
  // 200) and upperRight (110, 50) the pixel (60, 100) is shown and (60, 220) is clipped. The
  // border counts as clipped.
  return !(lowerLeft.x < pixel.x && pixel.x < upperRight.x && upperRight.y < pixel.y &&
           pixel.y < lowerLeft.y);
}

int QORPickingRender::IsOutsideClipped2DViewport(const float* point) {
  // Without a 2D viewpoint the answer is 0, so IsInsideClipped2DViewport then takes a box as
  // inside.
  return point && Get2DViewpoint() && IsPixelClipped(ToPixel(QORMathPointf(point[0], point[1], 0)));
}

int QORPickingRender::IsInsideClipped2DViewport(const QOR2DBoundingBox& box) {
  return AllCorners(box, [this](float x, float y) {
    const float point[] = {x, y};
    return !IsOutsideClipped2DViewport(point);
  });
}
