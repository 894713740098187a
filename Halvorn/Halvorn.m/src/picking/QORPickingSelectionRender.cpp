/*
 * Selects whole reps by a window instead of finding the nearest element. A rep without children
 * becomes the open leaf, and its parts are sorted into three places: inside the window, outside
 * it, or clipped away. Bounds are placed first, and only where they don't settle the matter are
 * points, lines and triangles placed one by one, until the verdict is decided. The places gather
 * in one set of bits that is cleared for the next leaf. When the leaf ends, it is recorded with a
 * single hit if the verdict selects it. On a sheet all this is measured in pixels, in space after
 * moving points into the trap.
 */
#include "picking/QORPickingSelectionRender.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathBox.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QORPredicates.h"
#include "mesh/QORVizFaceTree.h"
#include "picking/QORBoxReach.h"
#include "picking/QORLasso.h"
#include "picking/QORPickPathList.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DRep.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

constexpr float LargestHalfSize = 1e6f;  // of windows, in pixels

// One sum is enough, since an infinite coordinate or one that isn't a number carries through it;
// opposite infinities give no number either.
bool IsFinite(const QORMathPoint& point) {
  return std::isfinite(point.x + point.y + point.z);
}

}  // namespace

QORPickingSelectionRender::QORPickingSelectionRender(const QORSupport& support, float x, float y, float dx,
                                                     float dy, QORPickPathList& hits, const Verdict& verdict)
    : QORPickingRender(support, x, y, std::min(dx, LargestHalfSize), std::min(dy, LargestHalfSize), hits),
      _verdict(verdict) {
  // Every selected rep adds a path, so the list must not stop at a limit.
  hits.SetMaxPickLimit(QORPickPathList::NoPickLimit);
  const PickWindow window = GetWindowWithBorder();
  _pixelWindow = QOR3DViewport(QOR2DViewport(x - window.dx, x + window.dx, y - window.dy, y + window.dy));
}

// Hosts still read the window that they gave.
void QORPickingSelectionRender::BeginDraw(QORViewpoint& viewpoint) {
  // The base class sets up its view with the border included. Then the given window goes back into
  // both members, so that GetWindowWithBorder adds the border once and not twice.
  const PickWindow given = std::exchange(_pickWindow, GetWindowWithBorder());
  QORPickingRender::BeginDraw(viewpoint);
  _pickWindow = _savedPickWindow = given;
}

// The flag is overruled only if both the render and the verdict allow it.
bool QORPickingSelectionRender::IsRefused(const QORGraphicAttributeSet& attributes) const {
  return attributes.Has(QORGraphicAttributeSet::NotPickable) &&
         !(_ignoreNoPickFlag && _verdict.mayIgnoreNoPickFlag);
}

// The visit of a rep.

int QORPickingSelectionRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  // Reps drawn while a leaf is open belong to it: they neither clear its places nor become leaves
  // themselves.
  if (!_leaf) {
    _places = 0;
    _isLeafInside = false;
    if (!rep.GetChildren()) _leaf = &rep;
  }
  return QORPickingRender::DrawRepresentation(rep, mode, data);
}

int QORPickingSelectionRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  // The leaf is recorded before the base class ends the rep, and only by the rep that opened it,
  // not by those drawn within it.
  if (_leaf == &rep) {
    if (IsSelected()) Record(rep);
    _leaf = nullptr;
  }
  if (!_leaf) _places = 0;
  return QORPickingRender::EndDrawRepresentation(rep, data);
}

void QORPickingSelectionRender::Record(QORRep& rep) {
  QORPickPath& path = GetCurrentPath();
  path.Load(-1);
  // The hit lies at the centre of the bounds, not on an element, so it may be a spot where nothing
  // is drawn. On a sheet the depth stays 0.
  const QORMathPointf centre =
      rep.IsA3DRep() ? static_cast<QOR3DRep&>(rep).GetBoundingElement().GetCenter()
                     : QOR3DBoundingSphere(static_cast<QOR2DRep&>(rep).GetBoundingElement()).GetCenter();
  const QORMathPoint middle = GetRay().Place(QORMathPoint(centre));
  float depth = 0;
  if (!IsOnSheet()) GetDepth(middle, depth);
  SetPickPath(middle, QORMathDirectionf(QORMathVectorf(middle - GetRay()._pickOrigin)), depth, 0, 0);
  AddPickPath();
}

// Answers whether the content of the rep is still to be looked at.
int QORPickingSelectionRender::Visit(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                                     const QORBoundingElement& bounds, unsigned places) {
  // For a rep within the open leaf, bounds with one clear place are noted in place of its content.
  // Being inside counts only if bounds are trusted; mixed places always need a look at the
  // content.
  if (_leaf != &rep && _leaf) {
    Accept(attributes, rep);
    const bool isSettled = places == Outside || places == Clipped || (places == Inside && TrustsBounds());
    if (isSettled) Note(places);
    return !isSettled && !IsDecided();
  }
  // Endless bounds can't lie wholly in a window, so they are dropped where anything outside is a
  // veto. Bounds without any wanted place are dropped as well, and a leaf then ends with no
  // places.
  const bool isEndless = bounds.IsInfinite() && _verdict.vetoing & Outside;
  if (isEndless || !(places & _verdict.wanted)) return 0;
  Accept(attributes, rep);
  // The bounds must give exactly the wanted places. If Inside is wanted, Inside | Outside still
  // leads on to the elements.
  const bool isSettled = places == _verdict.wanted && TrustsBounds();
  _isLeafInside = places == Inside;
  if (!isSettled || const_cast<QORRep&>(rep).GetChildren()) return 1;
  // The bounds now stand for the elements, which are not visited.
  _places = places;
  return 0;
}

int QORPickingSelectionRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QORRep& rep,
                                          QORGraphicMaterial*) {
  return !IsRefused(attributes) && Accept(attributes, rep);
}

int QORPickingSelectionRender::IsDrawable(const QORGraphicAttributeSet& attributes,
                                          const QOR3DBoundingSphere& sphere, const QORRep& rep,
                                          QORGraphicMaterial*) {
  return !IsRefused(attributes) && Visit(attributes, rep, sphere, PlaceSphere(sphere));
}

int QORPickingSelectionRender::IsDrawable(const QORGraphicAttributeSet& attributes,
                                          const QOR2DBoundingBox& box, const QORRep& rep) {
  if (IsRefused(attributes)) return 0;
  // In space a flat box is judged by the sphere around it.
  return Visit(attributes, rep, box, IsOnSheet() ? PlaceBox(box) : PlaceSphere(QOR3DBoundingSphere(box)));
}

int QORPickingSelectionRender::IsDrawable(const QORGraphicAttributeSet& attributes, const float*, float,
                                          int subElement) {
  // The bounds of a sub element aren't used; its elements are placed instead.
  return IsDrawable(attributes, subElement);
}

int QORPickingSelectionRender::IsDrawable(const QORGraphicAttributeSet& attributes, const QOR2DBoundingBox&,
                                          int subElement) {
  return IsDrawable(attributes, subElement);
}

bool QORPickingSelectionRender::IsPickable(const QORGraphicAttributeSet& attributes) {
  if (!IsRefused(attributes)) return !IsDecided();
  // Where some places veto, a refused element still counts as inside, though it isn't drawn.
  if (_verdict.vetoing) Note(Inside);
  return false;
}

// Places.

QORPickingRender::PickWindow QORPickingSelectionRender::GetWindowWithBorder() const {
  const auto [x, dx, y, dy] = _pickWindow;
  // These are half sizes, so the window grows by the border on each of its sides.
  return {x, dx + QORLasso::BorderWidth, y, dy + QORLasso::BorderWidth};
}

const QOR3DViewport& QORPickingSelectionRender::GetWindow() const {
  // Points must come from Locate, which uses pixels or the trap by the same condition.
  return IsOnSheet() ? _pixelWindow : GetTrap().window;
}

bool QORPickingSelectionRender::IsShown(const QORMathPoint& a, const QORMathPoint& b) const {
  if (!IsOnSheet()) return IsSegment3DNotClipped(a, b);
  return IsPixelShownBetween({static_cast<float>(a.x), static_cast<float>(a.y)},
                             {static_cast<float>(b.x), static_cast<float>(b.y)});
}

unsigned QORPickingSelectionRender::PlacePoint(const QORMathPoint& point) const {
  // Being cut away goes before any place: a hidden point is Clipped even in the middle of the
  // window.
  if (!IsFinite(point) || !IsShown(point, point)) return Clipped;
  return !_isBesideView && GetWindow().IsInside(point, 0) ? Inside : Outside;
}

// What remains of a line that is partly cut away may lie inside, but not what leaves the window out of sight.
unsigned QORPickingSelectionRender::PlaceSegment(const QORMathPoint& a, const QORMathPoint& b) const {
  if (!IsFinite(a) || !IsFinite(b)) return Clipped;
  QORMathPoint from = a, to = b;
  // Clipping shortens the copies to the part within the window. If nothing is left, the line is
  // judged as a whole.
  if (_isBesideView || !GetWindow().ClipSegment(from, to)) return IsShown(a, b) ? Outside : Clipped;
  unsigned places = IsShown(from, to) ? Inside : Clipped;
  // Each piece that was cut off is judged by itself. With a window from -10 to 10, a line from -30
  // to 0 leaves -10 to 0 as Inside, and its piece from -30 to -10 adds Outside, or Clipped if that
  // piece is hidden.
  if (from != a) places |= IsShown(a, from) ? Outside : Clipped;
  if (to != b) places |= IsShown(to, b) ? Outside : Clipped;
  // On a sheet the ends are placed once more as points, so an end that is cut away adds Clipped.
  return IsOnSheet() ? places | PlacePoint(a) | PlacePoint(b) : places;
}

unsigned QORPickingSelectionRender::PlaceTriangle(const QORMathPoint& a, const QORMathPoint& b,
                                                  const QORMathPoint& c) const {
  // In space the three corners alone decide; on a sheet the sides count too.
  if (!IsOnSheet()) return PlacePoint(a) | PlacePoint(b) | PlacePoint(c);
  const unsigned places = PlaceSegment(a, b) | PlaceSegment(b, c) | PlaceSegment(c, a);
  // It may surround the window.
  const double corners[] = {a.x, a.y, b.x, b.y, c.x, c.y};
  float polygon[6];
  std::ranges::transform(corners, polygon, [](double number) { return static_cast<float>(number); });
  // Around a window with its middle at (50, 50), the triangle (0, 0), (200, 0), (0, 200) may have
  // no side in it and yet cover it.
  const bool isAround = IsInsidePolygon2D({_pickWindow.x, _pickWindow.y}, polygon, 3);
  // The mask lets the middle add Inside or nothing, so a hidden middle doesn't make the triangle
  // Clipped.
  return isAround ? places | (PlacePoint({_pickWindow.x, _pickWindow.y, 0}) & Inside) : places;
}

int QORPickingSelectionRender::IsOutsideScissorPolygon() {
  const auto [x, dx, y, dy] = GetWindowWithBorder();
  const float low[] = {x - dx, y - dy}, high[] = {x + dx, y + dy};
  // One group of polygons is enough to hide the window if all its points lie beyond the same side.
  // Coordinates alternate between x and y, hence i % 2. The flags start as true, so a group
  // without polygons has to be excluded at the end.
  return std::ranges::any_of(_scissorPolygon, [&](const std::vector<Polygon>& polygons) {
    bool isBelow[] = {true, true}, isAbove[] = {true, true};
    for (const Polygon& polygon : polygons) {
      for (size_t i = 0; i < polygon.size(); ++i) {
        isBelow[i % 2] &= polygon[i] <= low[i % 2];
        isAbove[i % 2] &= polygon[i] >= high[i % 2];
      }
    }
    return !polygons.empty() && (isBelow[0] || isBelow[1] || isAbove[0] || isAbove[1]);
  });
}

// What bounds can tell while something cuts: whether there may be a part inside.
unsigned QORPickingSelectionRender::PlaceCut(unsigned places) {
  // Clipped is always added, because bounds can't tell how much is cut. Inside | Outside becomes
  // Outside | Clipped when the scissor polygons miss the window.
  return (IsOutsideScissorPolygon() ? places & ~Inside : places) | Clipped;
}

unsigned QORPickingSelectionRender::PlaceSphere(const QOR3DBoundingSphere& sphere) {
  if (IsOnSheet() || sphere.IsEmpty() || IsOutsideSupportPlanes(sphere)) return Clipped;
  const unsigned places = _isBesideView || IsOutside3DViewport(sphere) ? Outside
                          : IsInside3DViewport(sphere)                 ? Inside
                                                                       : Inside | Outside;
  // Even a sphere wholly in the window isn't plainly Inside if something may cut it.
  return MayCut() || !IsInsideSupportPlanes(sphere) ? PlaceCut(places) : places;
}

unsigned QORPickingSelectionRender::PlaceBox(const QOR2DBoundingBox& box) {
  if (box.IsEmpty()) return Clipped;
  // Such a box tells nothing, so every place stays possible and the elements have to decide.
  if (box.IsInfinite() || box.IsContain()) return Inside | Outside | Clipped;
  const float xs[] = {box.xmin, box.xmax}, ys[] = {box.ymin, box.ymax};
  QORMathPoint low, high;
  for (int i = 0; i < 4; ++i) {
    const float corner[] = {xs[i % 2], ys[i / 2]};
    // All four corners are moved, since the lowest corner of the box needn't be the lowest in
    // pixels. The range around them is then compared with the window.
    const QORMathPoint pixel = Locate(corner, 2);
    for (int axis = 0; axis < 2; ++axis) {
      low[axis] = i ? std::min(low[axis], pixel[axis]) : pixel[axis];
      high[axis] = i ? std::max(high[axis], pixel[axis]) : pixel[axis];
    }
  }
  // The part of the size given in millimetres doesn't scale with the box, so it is added after the
  // corners are in pixels.
  const QORMathVector margin(box.sizeMM * _mmInSupportUnit, box.sizeMM * _mmInSupportUnit, 0);
  low -= margin, high += margin;
  const auto [x, dx, y, dy] = GetWindowWithBorder();
  const bool isOutside = high.x < x - dx || low.x > x + dx || high.y < y - dy || low.y > y + dy;
  const bool isInside = low.x >= x - dx && high.x <= x + dx && low.y >= y - dy && high.y <= y + dy;
  const unsigned places = isOutside ? Outside : isInside ? Inside : Inside | Outside;
  QORMathPoint2Df corners[2];
  // The viewport is asked only whether it clips; the corners it fills in aren't used.
  const bool mayCut = MayCut() || Get2DViewpoint()->GetClippedViewport(corners[0], corners[1]);
  return mayCut ? PlaceCut(places) : places;
}

// Elements.

QORMathPoint QORPickingSelectionRender::Locate(const float* point, int dimension) const {
  // The third number is read only if there is one, as flat points may have just two.
  const QORMathPointf inSpace(point[0], point[1], dimension == 3 ? point[2] : 0);
  if (!IsOnSheet()) return GetTrap().Place(QORMathPoint(inSpace));
  const QORMathPoint2Df pixel = ToPixel(inSpace);
  return {pixel.x, pixel.y, 0};
}

// Where many triangles lie in one place, this is noted at once.
bool QORPickingSelectionRender::FindTriangles(const Mesh& mesh, std::vector<unsigned>& found) {
  const Trap& trap = GetTrap();
  // A box can stand for its triangles only where nothing cuts and the window has its plain six
  // planes. Otherwise the answer is false and the list stays as it was.
  if (IsOnSheet() || trap.flattening || trap.window.GetNbPlanes() != 6 || _isBesideView || MayCut())
    return false;
  const QORWindowReach window(trap.window);
  mesh.tree->GetBoxes().Find(
      [&](const QORBoxTree::Box& box) {
        if (IsDecided()) return false;
        const unsigned places = window.IsOutside(box)  ? Outside
                                : window.IsInside(box) ? PlaceBoxInWindow(box)
                                                       : Inside | Outside;
        // Only boxes that straddle the window are followed further. The others are noted as a
        // whole, and after a decision all are skipped.
        if (places == (Inside | Outside)) return true;
        Note(places);
        return false;
      },
      found);
  return true;
}

// The pick methods answer 0 even for an element inside, so that callers such as DrawVisPrimitive
// add no path and don't stop. The place that is noted is the whole result, and Record adds the
// path later.
int QORPickingSelectionRender::PickPoint3D(const float* point, float, const float*, const float*, int) {
  if (point && !IsOnSheet() && !IsDecided()) Note(PlacePoint(Locate(point, 3)));
  return 0;
}

int QORPickingSelectionRender::PickLine3D(const float* a, const float* b, float, const float*, int) {
  if (a && b && !IsOnSheet() && !IsDecided()) Note(PlaceSegment(Locate(a, 3), Locate(b, 3)));
  return 0;
}

int QORPickingSelectionRender::PickTriangle3D(const float* a, const float* b, const float* c, const float*,
                                              int) {
  if (!a || !b || !c || IsOnSheet() || IsDecided()) return 0;
  // One look suffices at most parts of a large window, which then needn't be moved to each.
  Note(_isLeafInside && std::isfinite(a[0] + a[1] + a[2])
           ? Inside
           : PlaceTriangle(Locate(a, 3), Locate(b, 3), Locate(c, 3)));
  return 0;
}

int QORPickingSelectionRender::PickPoint2D(const float* point, float) {
  // Flat elements are placed on a sheet and in space alike, whereas the 3D methods ignore a sheet.
  if (point && !IsDecided()) Note(PlacePoint(Locate(point, 2)));
  return 0;
}

int QORPickingSelectionRender::PickLine2D(const float* a, const float* b, float) {
  if (a && b && !IsDecided()) Note(PlaceSegment(Locate(a, 2), Locate(b, 2)));
  return 0;
}

int QORPickingSelectionRender::PickTriangle2D(const float* a, const float* b, const float* c, int) {
  if (a && b && c && !IsDecided()) Note(PlaceTriangle(Locate(a, 2), Locate(b, 2), Locate(c, 2)));
  return 0;
}

void QORPickingSelectionRender::ImmediateDraw2DMarker(const float* points, int count, QORSymbolType) {
  QORPickingRender::ImmediateDraw2DMarker(points, count, PLUS);  // whatever the symbol covers
}

void QORPickingSelectionRender::Draw2DGeometricText(QOR2DGeometricTextGP& gp) {
  // Four corners with x and y each. The text counts as this polygon, so blank space between its
  // letters counts too.
  float corners[8];
  gp.GetBoundingBox(corners);
  ImmediateDraw2DPolygon(corners, 4, 1, 0, nullptr, nullptr, nullptr, TessNone);
}

void QORPickingSelectionRender::DrawPointCloud(QOR3DPointCloudRep&, const QORMathBox& box) {
  QORMathPoint low, high;
  if (IsOnSheet() || FAILED(box.GetLimits(low, high))) return;
  constexpr int Corners = 8;
  QORMathPoint corners[Corners];
  for (int i = 0; i < Corners; ++i)
    corners[i] = GetTrap().Place({i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z});
  const auto isShown = [this](const QORMathPoint& point) { return IsShown(point, point); };
  const QORMathPoint middle = corners[0] + (corners[Corners - 1] - corners[0]) / 2;
  // The cloud is Clipped only if its middle and all eight corners are hidden; one that shows is
  // enough to go on.
  if (MayCut() && !isShown(middle) && std::ranges::none_of(corners, isShown)) return Note(Clipped);
  if (_isBesideView) return Note(Outside);
  double a[QOR3DViewport::MaxPlanes], b[QOR3DViewport::MaxPlanes], c[QOR3DViewport::MaxPlanes],
      d[QOR3DViewport::MaxPlanes];
  int planes = QOR3DViewport::MaxPlanes;
  GetTrap().window.GetPlanesEquation(a, b, c, d, planes);
  unsigned places = Inside;
  for (int i = 0; i < planes; ++i) {
    const auto beyond = std::ranges::count_if(corners, [&](const QORMathPoint& corner) {
      // A positive value lies beyond the plane. Eight corners beyond one plane put the cloud
      // outside; if 3 are beyond, it stays Inside | Outside.
      return a[i] * corner.x + b[i] * corner.y + c[i] * corner.z + d[i] > 0;
    });
    if (beyond == Corners) return Note(Outside);
    if (beyond) places |= Outside;
  }
  Note(places);
}

void QORPickingSelectionRender::DrawBlockCloud(QOR3DBlockCloudRep& cloud, const QORMathBox& box) {
  // Blocks aren't looked at one by one; the box of the cloud decides here as well.
  DrawPointCloud(cloud, box);
}
