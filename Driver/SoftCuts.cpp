/*
 * Keeps the cuts in force while a picture is replayed: a scissor, masks of polygons, sets of
 * planes, and filters that cut by pixel. A change first calls Leave, which finishes the waiting
 * drawing under the old cuts and, where caps need them, stores these; then the state in _now
 * changes and Update hands it to the geometry, the raster and the caps. The raster asks back
 * through Keeps and CutsAll. Caps and rims are drawn later, by entering the stored states one
 * after the other and returning to _now at the end.
 */
#include "SoftCuts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

#include "Math/QORMathPlane.h"
#include "SoftAreas.h"
#include "SoftCutCurves.h"
#include "SoftCutMesh.h"
#include "SoftCutSpheres.h"
#include "SoftTessellation.h"
#include "SoftView.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSphereFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "filters/l_QORVisCurveClippingFilter.h"

using namespace SoftLanes;

namespace {

// For triangles on the box around the sections, which get no cap. Walls are numbered from 0.
constexpr int NoWall = -1;

// Takes a plane through the model. Normals go by the cofactors, which need no division and so no
// invertible matrix; they carry the sign of the determinant, which is taken out again for
// mirroring models. Mirrored in x, the normal (1, 0, 0) becomes (-1, 0, 0), while (0, 1, 0) stays.
// The length of the normal is not kept at one.
template <class Number>
SoftPlane Place(const Number* point, const Number* normal, const SoftMatrix& model) {
  double normals[3][3];
  model.GetCofactors(normals);
  const double determinant =
      model.m[0][0] * normals[0][0] + model.m[0][1] * normals[0][1] + model.m[0][2] * normals[0][2];
  SoftPlane plane{};
  for (int i = 0; i < 3; ++i) {
    const double component =
        normal[0] * normals[0][i] + normal[1] * normals[1][i] + normal[2] * normals[2][i];
    plane.equation[i] = determinant < 0 ? -component : component;
    // Makes the height of the moved point itself zero.
    plane.equation[3] -= plane.equation[i] * model.Get(point, i);
  }
  return plane;
}

// Which hold nothing yet: the sides of the wall move them out.
std::vector<SoftPlane> FindEnds(const QORMathPlane& wall, const SoftMatrix& model) {
  const QORMathVector along = wall.GetFirstDirection(), across = wall.GetSecondDirection();
  std::vector<SoftPlane> ends;
  for (const QORMathVector& way : {across, -across, along, -along}) {
    SoftPlane& end = ends.emplace_back(Place(&wall.GetOrigin().x, &way.x, model));
    // The model may have stretched the normal; divided by its length, the equation gives heights
    // as distances.
    const double length = QORMathVector(end.equation).Norm();
    for (double& factor : end.equation) factor /= length;
  }
  return ends;
}

// Of a wall, which lies to their left. Those that lie in another section, too, are its borders.
void AddSides(const QORVisTriangle3D& triangle, const SoftMatrix& model, auto&& meetsAtAnAngle,
              SoftCaps::Wall& wall) {
  const auto place = [&model](const QORMathPoint& point) {
    return QORMathPoint(model.Get(&point.x, 0), model.Get(&point.x, 1), model.Get(&point.x, 2));
  };
  for (int i = 0; i < 3; ++i) {
    const QORVisPolyhedronVertex &from = *triangle.GetVertex(i), &to = *triangle.GetVertex((i + 1) % 3);
    const auto holdsSide = [&](QORVisSectionId id) { return to.IsInsideSection(id) && meetsAtAnAngle(id); };
    SoftCaps::Segment side{place(from.GetVertex()), place(to.GetVertex())};
    // Mirroring would put the wall to the right of its sides.
    if (model.IsMirroring()) std::swap(side.from, side.to);
    wall.part.segments.push_back(side);
    // Moves an end outwards until the corner is no longer outside: a height of -2 adds 2 to the
    // equation. Looking at one end of each side is enough, since each corner of the triangle
    // begins one side.
    for (SoftPlane& end : wall.ends) end.equation[3] -= std::min(0., end.GetHeight(&side.from.x));
    if (std::ranges::any_of(from.GetSections(), holdsSide)) wall.borders.push_back(side);
  }
}

// A filter that begins again behind an uncut part has come back to its place by another way.
bool IsSamePlace(const SoftMatrix& a, const SoftMatrix& b) {
  // The tolerance goes by the largest element of the first matrix: where that is 1000, elements
  // may differ by 1e-9.
  const std::span first(&a.m[0][0], 15), second(&b.m[0][0], 15);
  double largest = 0;
  for (const double element : first) largest = std::max(largest, std::abs(element));
  return std::ranges::equal(first, second,
                            [&](double x, double y) { return std::abs(x - y) <= 1e-12 * largest; });
}

}  // namespace

// Starts with no planes and no caps. The recent cuts must go, because they were built for the
// former mapping to the picture and the former visible rectangle.
void SoftCuts::BeginView(const SoftView& view) {
  _shown = view.shown.Intersect({0, 0, _raster.GetWidth(), _raster.GetHeight()});
  _toPicture = _geometry.GetModelToPicture();
  _caps.SetView(view.toEye, _toPicture);
  _knownPlanes.clear();
  _recentCuts.clear();
  ForgetCaps();
  KeepPlanes(0);
  RemoveScissor();
}

// A replay that is out of time leaves out the ends of its filters.
void SoftCuts::EndElements() {
  // Has to come before the cuts are dropped, as what still waits belongs under them.
  Leave();
  if (_now.pixelCuts.empty() && _planeSets.empty()) return;
  _now.pixelCuts.clear();
  KeepPlanes(0);
}

// Scissors.

void SoftCuts::SetScissor(const SoftRaster::Rectangle& scissor) {
  Leave();
  _now.scissor = _shown.Intersect(scissor);
  Clip();
}

// The scissor itself stays in _now while drawing is hidden, so that it is in force again
// afterwards.
void SoftCuts::Clip() {
  _raster.SetClip(_isHidden ? SoftRaster::Rectangle() : _now.scissor);
}

void SoftCuts::Hide(bool on) {
  _isHidden = on;
  Clip();
}

// Planes cut what is seen through the polygons, not these themselves; and either side of them will do.
void SoftCuts::PushPolygons(const float* polygons, const SoftMatrix& model) {
  Leave();
  // The count comes first, then the length of each polygon, then the points. With 2, 4, 3 there
  // are two polygons of four and three points, which start at the fourth float.
  const int count = static_cast<int>(std::abs(polygons[0]));
  const std::vector<int> lengths(polygons + 1, polygons + 1 + count);
  const bool isOutlined = _geometry.IsOutlined();
  _geometry.SetOutlined(false);
  _geometry.SetBackFacesHidden(false);
  _geometry.SetPlanes(nullptr, 0);
  _geometry.SetModel(model);
  _geometry.SetFlat(true);
  // Not by Clip, which would leave the mask empty while drawing is hidden.
  _raster.SetClip(_now.scissor);
  _raster.BeginMask();
  const SoftAreas::Mesh mesh = SoftAreas::MakeMesh(
      SoftTessellation(polygons + 1 + count, count, lengths.data(), SoftTessellation::NonZero));
  _geometry.DrawFace(mesh->points, mesh->pointCount, nullptr, 0, mesh->face);
  _raster.EndMask();
  Clip();
  _geometry.SetFlat(false);
  _geometry.SetOutlined(isOutlined);
  // Puts back the planes that were taken away for the mask.
  _geometry.SetPlanes(_now.planes.data(), static_cast<int>(_now.planes.size()));
}

void SoftCuts::PopPolygons() {
  // The mask must still be there for what waits, and for the copy of the masks that Leave may
  // take.
  Leave();
  _raster.RemoveMask();
}

// Planes.

// A set of planes below may repeat those from above.
void SoftCuts::AddPlanes(const VisClipPlaneDesc& set, const SoftMatrix& model) {
  Leave();
  // Remembers the sizes before this set, which is all that KeepPlanes needs to take the set away
  // again.
  _planeSets.emplace_back(_now.planes.size(), _cappedPlanes.size());
  for (int i = 0; i < std::min(set.count, set.MaxPlanes); ++i) {
    const int id = set.runIds[i];
    // A plane met before under its id is taken over as it was first placed, so that it compares
    // equal below. A negative id is never looked up, and its plane is placed anew.
    const auto known = id < 0 ? _knownPlanes.end() : std::ranges::find(_knownPlanes, id, &KnownPlane::id);
    if (known != _knownPlanes.end()) {
      _now.planes.push_back(known->plane);
    } else {
      _now.planes.push_back(Place(set.points[i], set.normals[i], model));
      _knownPlanes.push_back({id, _now.planes.back()});
    }
    const bool isCapped = set.flags[i] & VisClipPlaneDesc::Capped;
    // A plane gets one cap even if several sets name it. The set that named it first owns it, so
    // removing an inner set leaves the cap in place.
    if (isCapped && !std::ranges::count(_cappedPlanes, _now.planes.back()))
      _cappedPlanes.push_back(_now.planes.back());
  }
  Update();
}

void SoftCuts::RemovePlanes() {
  Leave();
  // An end without a beginning is ignored.
  if (!_planeSets.empty()) KeepPlanes(_planeSets.size() - 1);
}

void SoftCuts::KeepPlanes(size_t setCount) {
  if (setCount < _planeSets.size()) {
    // With sets of two and three planes the stored sizes are 0 and 2, so keeping one set leaves
    // two planes. Update runs even if no set goes, which EndElements relies on when only cuts by
    // pixel were left.
    _now.planes.resize(_planeSets[setCount].first);
    _cappedPlanes.resize(_planeSets[setCount].second);
    _planeSets.resize(setCount);
  }
  Update();
}

// Cuts by pixel.

template <class Letter>
void SoftCuts::Push(Letter* letter, const SoftMatrix& model) {
  if (!letter) return;
  Leave();
  // A cut is known again by its filter and its place, which saves building its mesh anew.
  const auto recent = std::ranges::find_if(
      _recentCuts, [&](const auto& cut) { return cut->letter == letter && IsSamePlace(cut->model, model); });
  if (recent != _recentCuts.end()) {
    _now.pixelCuts.push_back(*recent);
  } else {
    constexpr size_t MostRecentCuts = 16;
    // Shared, because stored states in _left go on using a cut after it has left the recent ones.
    // The bare pointers in wallOwners hold as long as the pixelCuts beside them.
    const auto cut = std::make_shared<PixelCut>(letter, model);
    Build(*cut, *letter);
    if (_recentCuts.size() == MostRecentCuts) _recentCuts.pop_back();
    _recentCuts.push_back(cut);
    _now.pixelCuts.push_back(cut);
  }
  Update();
}
// The template is defined here, so each kind of filter needs its line here and a Build of its own.
template void SoftCuts::Push(l_QORVisClippingSectionsFilter*, const SoftMatrix&);
template void SoftCuts::Push(l_QORVisClippingVolumesFilter*, const SoftMatrix&);
template void SoftCuts::Push(l_QORVisClippingSphereFilter*, const SoftMatrix&);
template void SoftCuts::Push(l_QORVisCurveClippingFilter*, const SoftMatrix&);

// Takes away the innermost cut that fits, even if others were pushed after it. Without one nothing
// changes, and Leave isn't called.
void SoftCuts::PopLast(auto&& isIt) {
  const auto last = std::ranges::find_if(_now.pixelCuts | std::views::reverse, isIt);
  if (last == _now.pixelCuts.rend()) return;
  Leave();
  // The base of a reverse iterator lies one behind its element, hence the step before it.
  _now.pixelCuts.erase(std::next(last).base());
  Update();
}

void SoftCuts::Pop(const void* letter) {
  PopLast([letter](const auto& cut) { return cut->letter == letter; });
}

void SoftCuts::PopCurves() {
  PopLast([](const auto& cut) { return cut->isCurves; });
}

// What can't be computed cuts nothing.
void SoftCuts::Build(PixelCut& cut, l_QORVisClippingSectionsFilter& letter) const {
  const QORVisProfileSectionManager& manager = letter.GetSectionManager();
  const auto* const surfaces = manager.GetEndlessSurfaces();
  // On this and the other early returns the cut has no cutter, and Keeps passes over it.
  if (!surfaces) return;
  const SoftMatrix toPicture = cut.model * _toPicture;
  std::vector<SoftCutMesh::Corner> corners;
  std::vector<SoftCutMesh::Triangle> triangles;
  std::map<QORVisSectionId, int> numbers;
  std::vector<QORMathDirection> keptSides;  // of the walls
  SoftMatrix fromPicture;
  if (!_toPicture.GetInverse(fromPicture)) return;
  const bool isMirrored = toPicture.IsMirroring();
  // Adds a triangle with three corners of its own, mapped to the picture, and notes which way
  // round it is seen: 0 if its plane stands edge-on to the eye, otherwise 1 or -1. The sign comes
  // from whether the corners run around the given normal and whether that normal points along the
  // depth, turned over for a mirroring mapping.
  const auto add = [&](const QORVisTriangle3D& triangle, int wall, const SoftPlane& plane,
                       const QORMathVector& normal) {
    const auto first = static_cast<unsigned>(corners.size());
    // Walls reach so far that only their planes tell how the eye sees them.
    const double turn = triangle.ComputeNormal() * normal * plane.Before(fromPicture).equation[2];
    triangles.push_back({{first, first + 1, first + 2},
                         wall,
                         turn == 0                  ? 0
                         : (turn > 0) != isMirrored ? 1
                                                    : -1});
    for (int i = 0; i < 3; ++i) {
      const QORMathPoint& corner = triangle.GetVertex(i)->GetVertex();
      toPicture.Map(&corner.x, corners.emplace_back().data());
    }
  };
  for (const auto& [onSections, onBox] : *surfaces) {
    for (const QORVisTriangle3D* const triangle : onSections) {
      const QORVisSectionId id = triangle->GetSections().front();
      // The number is the index that the wall is about to get. The walls, keptSides and the planes
      // for the mesh all go by it.
      const auto [number, isNew] = numbers.try_emplace(id, cut.walls.size());
      if (isNew) {
        QORVisClippingGeom* geom;
        QORMathPlane plane;
        QORMathVector cutSide;
        if (SUCCEEDED(letter.GetClippingGeom(id.geom, geom)))
          geom->GetSectionPlane(id.section, plane, cutSide);
        // The filter tells the side that is cut away, while planes here point to what is kept.
        keptSides.emplace_back(-cutSide);
        cut.walls.push_back(
            {Place(&plane.GetOrigin().x, &keptSides.back().x, cut.model), {}, FindEnds(plane, cut.model)});
      }
      add(*triangle, number->second, cut.walls[number->second].plane, keptSides[number->second]);
    }
    for (const QORVisTriangle3D* const triangle : onBox) {
      const QORMathVector& normal = manager.GetBox().GetNormal(triangle->GetSections().front().section);
      add(*triangle, NoWall, Place(&triangle->GetVertex(0)->GetVertex().x, &normal.x, cut.model), normal);
    }
  }
  // A second pass, because a side can border on a wall of a later surface: the numbers must be
  // complete before neighbours are looked up.
  for (const QORVisZoneSurface& surface : *surfaces) {
    for (const QORVisTriangle3D* const triangle : surface.onSections) {
      const int wall = numbers.at(triangle->GetSections().front());
      const auto meetsAtAnAngle = [&](QORVisSectionId id) {
        constexpr double LeastSine = 0.5;  // with less two walls look like one
        const auto other = numbers.find(id);
        // Unit directions at 90 degrees give 1 and count, at 20 degrees they give 0.34 and don't.
        // A wall against itself gives 0, so it is never its own border.
        return other != numbers.end() && (keptSides[other->second] ^ keptSides[wall]).Norm() >= LeastSine;
      };
      AddSides(*triangle, cut.model, meetsAtAnAngle, cut.walls[wall]);
    }
  }
  std::vector<SoftPlane> planes;
  for (const SoftCaps::Wall& wall : cut.walls) planes.push_back(wall.plane.Before(fromPicture));
  cut.cutter = std::make_unique<SoftCutMesh>(corners, triangles, SoftCutMesh::KeepsWound, _shown, planes);
}

// Whatever the method: the mesh is all that it takes.
void SoftCuts::Build(PixelCut& cut, l_QORVisClippingVolumesFilter& letter) const {
  const SoftMatrix toPicture = cut.model * _toPicture;
  // The inverse only serves as a test: volumes that are flattened in the picture cut nothing.
  if (SoftMatrix fromPicture; !toPicture.GetInverse(fromPicture)) return;
  std::vector<SoftCutMesh::Corner> corners;
  std::vector<SoftCutMesh::Triangle> triangles;
  for (unsigned i = 0; const QORVisClippingVolume* const volume = letter.GetVolume(i); ++i) {
    // Indices of a volume count from its own first vertex. Behind a volume of 8 vertices, index 2
    // becomes 10.
    const unsigned first = static_cast<unsigned>(corners.size());
    for (const QORMathPoint& point : std::span(volume->GetVertices(), volume->GetVerticesCount()))
      toPicture.Map(&point.x, corners.emplace_back().data());
    for (const auto& [normal, at, padding] : std::span(volume->GetTriangles(), volume->GetTrianglesCount()))
      triangles.push_back({{first + at[0], first + at[1], first + at[2]}});
  }
  const bool keepsInside = letter.GetClippingDirectionMode() == l_QORVisClippingVolumesFilter::KeepsInside;
  // One mesh for the volumes together. No walls are entered, so these cuts get no caps.
  cut.cutter = std::make_unique<SoftCutMesh>(
      corners, triangles, keepsInside ? SoftCutMesh::KeepsOdd : SoftCutMesh::KeepsEven, _shown);
}

void SoftCuts::Build(PixelCut& cut, l_QORVisClippingSphereFilter& letter) const {
  SoftMatrix fromPicture;
  // Without spheres, or with a mapping that can't be turned back, the cut stays without a cutter.
  if (letter.GetNumClippingSpheres() == 0 || !(cut.model * _toPicture).GetInverse(fromPicture)) return;
  auto spheres = std::make_unique<SoftCutSpheres>();
  QORMathPoint center;
  float radius;
  for (unsigned i = 0; letter.GetClippingSphereInfo(i, center, radius); ++i)
    spheres->Add(&center.x, radius, fromPicture);
  cut.cutter = std::move(spheres);
}

void SoftCuts::Build(PixelCut& cut, l_QORVisCurveClippingFilter& letter) const {
  // Set before the return below, so that PopCurves finds a cut without curves, too.
  cut.isCurves = true;
  const l_QORVisCurveClippingFilter::Curves& data = letter.GetCurves();
  SoftMatrix fromPicture;
  // The option decides whether the curves stand in the frame of the model or in that of the world.
  if (data.count == 0 || !(data.option ? cut.model * _toPicture : _toPicture).GetInverse(fromPicture)) return;
  auto curves = std::make_unique<SoftCutCurves>();
  const float* points = data.points;
  // The points of the curves follow one another, three floats each, with one vector for each
  // curve. After a first curve of 4 points the second starts at float 12; the step must use the
  // count of the old i before i moves on.
  for (unsigned i = 0; i < data.count; points += 3 * data.pointCounts[i++])
    curves->Add(points, data.pointCounts[i], data.vectors + 3 * i, fromPicture);
  cut.cutter = std::move(curves);
}

// A cap lies on the very border of its own cut, which only says where the wall is; and all planes have cut it
// before.
Ints SoftCuts::Keeps(int x, int y, Ints asked, Floats nearest, Floats farthest) const {
  if (_cappedWall < 0) {
    for (const SoftPlane& plane : _entered->pixelPlanes) {
      const double first[] = {x + 0.5, y + 0.5, 0};
      // Heights at depth 0 in the centres of four pixels side by side.
      const Floats start = static_cast<float>(plane.GetHeight(first)) +
                           Floats{0, 1, 2, 3} * static_cast<float>(plane.equation[0]);
      const float rise = static_cast<float>(plane.equation[2]);
      // Heights change evenly with depth, so something between the two depths is kept exactly if
      // one of them is. A start of -3 with a rise of 10 gives -1 at depth 0.2 and 1 at 0.4, so the
      // pixel stays.
      asked &= (start + rise * nearest >= 0) | (start + rise * farthest >= 0);
    }
  }
  for (const auto& cut : _entered->pixelCuts) {
    if (!cut->cutter) continue;
    // The cap of a plane has no owner among the cuts, so each of them applies to it in full.
    if (_cappedWall < 0 || _entered->wallOwners[_cappedWall].cut != cut.get())
      asked = cut->cutter->Keeps(x, y, asked, nearest, farthest);
    else if (!_areRims)
      asked &= static_cast<const SoftCutMesh&>(*cut->cutter)
                   .Crosses(x, y, _entered->wallOwners[_cappedWall].number);
  }
  return asked;
}

bool SoftCuts::CutsAll(const SoftRaster::Rectangle& area, float nearest, float farthest) const {
  // True if a single cut removes the whole area. False promises nothing: several cuts may do so
  // together, and the planes by pixel are not looked at.
  return std::ranges::any_of(_entered->pixelCuts, [&](const auto& cut) {
    return cut->cutter && cut->cutter->CutsAll(area, nearest, farthest);
  });
}

// All kinds.

// What waits is cut as before.
void SoftCuts::Leave() {
  // Comes before any change to _now, while the raster still has the cutter, clip and masks that
  // the waiting drawing needs.
  _raster.FinishWaiting();
  if (!_caps.LeaveCuts()) return;
  // One state for each time that LeaveCuts says yes: the caps name it later by its index in _left.
  _left.push_back(_now);
  // The raster holds the masks in force, not _now, so they are copied into the stored state.
  _left.back().masks = _raster.GetMasks();
}

void SoftCuts::Update() {
  _geometry.SetPlanes(_now.planes.data(), static_cast<int>(_now.planes.size()));
  _now.pixelPlanes.clear();
  SoftMatrix fromPicture;
  // Planes beyond MaxPlanes are turned into the picture's coordinates for Keeps to test by pixel.
  if (_now.planes.size() > SoftGeometry::MaxPlanes && _toPicture.GetInverse(fromPicture)) {
    for (const SoftPlane& plane : std::span(_now.planes).subspan(SoftGeometry::MaxPlanes))
      _now.pixelPlanes.push_back(plane.Before(fromPicture));
  }
  const bool cutsPixels = !_now.pixelCuts.empty() || !_now.pixelPlanes.empty();
  _raster.SetCutter(cutsPixels ? static_cast<const SoftCutter*>(this) : nullptr);
  std::vector<SoftCaps::Wall> walls;
  for (const SoftPlane& plane : _cappedPlanes) walls.push_back({plane});
  // Walls and owners run in parallel: capped planes come first, without a cut, then the walls of
  // each cut. With two capped planes and a cut of three walls, index 3 is wall 1 of that cut.
  _now.wallOwners.assign(walls.size(), {});
  for (const auto& cut : _now.pixelCuts) {
    for (int number = 0; const SoftCaps::Wall& wall : cut->walls) {
      walls.push_back(wall);
      _now.wallOwners.push_back({cut.get(), number++});
    }
  }
  _caps.SetWalls(walls);
}

// Caps.

void SoftCuts::Enter(Cuts& cuts) {
  if (&cuts == _entered) return;
  // The raster's own masks are parked in the state that is entered. Exchanging again brings them
  // back and returns the state its own, so one state has to be left before the next is entered,
  // and _left must not change meanwhile.
  if (_entered != &_now) _raster.ExchangeMasks(_entered->masks);
  if (&cuts != &_now) _raster.ExchangeMasks(cuts.masks);
  _entered = &cuts;
  _raster.SetClip(cuts.scissor);
  const bool cutsPixels = !cuts.pixelCuts.empty() || !cuts.pixelPlanes.empty();
  _raster.SetCutter(cutsPixels ? static_cast<const SoftCutter*>(this) : nullptr);
}

void SoftCuts::ForgetCaps() {
  // Both go together, since the caps refer to _left by index.
  _caps.Forget();
  _left.clear();
}

void SoftCuts::DrawCaps(bool areClear) {
  if (_left.empty()) return;
  _caps.Draw(areClear, [this](SoftCaps::Place place) { return Enter(place); });
  // Back to ordinary drawing, for which Keeps tests the planes by pixel again.
  _cappedWall = -1;
  Enter(_now);
}

std::span<const SoftPlane> SoftCuts::Enter(SoftCaps::Place place) {
  Enter(_left[place.cuts]);
  _cappedWall = place.wall;
  // From here on Keeps treats this wall's own cut differently. The planes returned belong to the
  // entered state.
  return _entered->planes;
}

void SoftCuts::DrawRims() {
  if (_left.empty()) return;
  _geometry.SetPlanes(nullptr, 0);  // which have clipped the rims already
  _raster.BeginOutlines();
  SoftRaster::LineStyle style = _geometry.GetLook().lineStyle;
  std::vector<float> points;
  _areRims = true;
  _caps.ForEachRim([this](SoftCaps::Place place) { return Enter(place); },
                   [&](std::span<const SoftCaps::Segment> rim, uint32_t color, bool isFromBehind) {
                     const QORMathPoint& start = rim[0].from;  // near it floats are exact
                     SoftMatrix model;
                     // The rim is drawn relative to its start. At 1000000 floats are 0.0625 apart,
                     // so finer steps between its points would be lost without this.
                     std::copy_n(&start.x, 3, model.m[3]);
                     _geometry.SetModel(model);
                     _geometry.SetLineColor(color);
                     style.isOutline = isFromBehind;
                     _geometry.SetLineStyle(style);
                     points.clear();
                     for (const auto& [from, to] : rim)
                       for (const QORMathVector& place : {from - start, to - start})
                         for (int axis = 0; axis < 3; ++axis)
                           points.push_back(static_cast<float>(place[axis]));
                     _geometry.DrawLine(points.data(), static_cast<int>(points.size() / 3), QORLineSegments);
                     // The next rim may enter other cuts, so these lines have to be drawn before
                     // that.
                     _raster.FinishWaiting();
                   });
  _cappedWall = -1, _areRims = false;
  Enter(_now);
  // Brings back the planes that were taken away for the rims.
  _geometry.SetPlanes(_now.planes.data(), static_cast<int>(_now.planes.size()));
}
