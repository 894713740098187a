/*
 * Closes solids that clipping planes, the walls, have cut open: it finds the outline of each cut
 * and fills it in the plane. AddLastingFace gathers faces, ReadFaces cuts their triangles by the
 * walls, and LeaveSolid stores the pieces of outline under a body. LeaveCuts ends a set of walls,
 * so it has to come before other walls take their place. Draw and ForEachRim first let CloseSolids
 * join the pieces into caps, then fill these or pass on their edges. Forget drops all that was
 * gathered.
 */
#include "SoftCaps.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftProjection.h"
#include "threading/QORParallelFor.h"

// The colours of a cap that more than its surface tells.
class SoftCaps::Painter final : public SoftRaster::Painter {
 public:
  // The triangle lies in the cap, and stands for all of it.
  Painter(const SoftTriangle& triangle, const SoftShader& shader) : _triangle(triangle), _shader(shader) {}
  // Bands of one cap are filled in parallel, so calls may overlap. Nothing is kept here between
  // them.
  void GetColors(int x, int y, int count, uint32_t* colors) override {
    _shader.Shade(_triangle, x, y, count, colors);
  }

 private:
  // Both are borrowed and have to outlast the filling.
  const SoftTriangle& _triangle;
  const SoftShader& _shader;
};

// Planes move by the inverse of the matrix that moves points. That is why the inverses are kept,
// for the limits in Fill and for normals in eye space.
void SoftCaps::SetView(const SoftMatrix& toEye, const SoftMatrix& toPicture) {
  _toPicture = toPicture;
  toPicture.GetInverse(_fromPicture);
  toEye.GetInverse(_fromEye);
}

// The look is copied here, but enters _looks only with the first face that uses it. Null leaves
// the last one in place and only clears _hasLook.
void SoftCaps::SetLook(const Look* look) {
  _hasLook = look;
  if (look) _look = *look, _isLookListed = false;
}

void SoftCaps::AddLastingFace(const float* points, size_t count, const QORViz3DFaceView& face,
                              const SoftBox* box) {
  constexpr size_t MostFaces = 1 << 14;
  // Faces that follow each other with the same look or model share one entry, whose number is the
  // last in the list.
  if (!std::exchange(_isLookListed, true)) _looks.push_back(_look);
  if (!std::exchange(_isModelListed, true)) _models.push_back(_model);
  _faces.push_back({points, count, box, face, _solid, static_cast<uint32_t>(_looks.size() - 1),
                    static_cast<uint32_t>(_models.size() - 1)});
  // Reading in batches bounds the list. The solid at its end may go on in the next batch, which
  // DropSolidsBeside and FindWeighed allow for.
  if (_faces.size() >= MostFaces) ReadFaces();
}

// Outlines.

bool SoftCaps::FindWallsThrough(SoftBox box, const SoftMatrix& model, std::vector<int>& walls) const {
  // No coordinate in the box is farther from zero than this sum, so it bounds the rounding of any
  // corner.
  double farthest = 0;
  for (int axis = 0; axis < 3; ++axis) farthest += std::abs(box.center[axis]) + box.half[axis];
  // The box grows by what the cutting may round, before and again after the move. A wall that
  // QORPlaneCut would find touched must not be missed here.
  for (double& half : box.half) half = QORPlaneCut::Widen(half) + 2 * QORPlaneCut::CornerRounding * farthest;
  box = box.GetMoved(model);
  constexpr double Rounding = 1e-9;
  for (int axis = 0; axis < 3; ++axis)
    box.half[axis] += Rounding * (box.half[axis] + std::abs(box.center[axis]));
  walls.clear();
  for (size_t i = 0; i < _walls.size(); ++i) {
    const SoftPlane& plane = _walls[i].plane;
    const double* const normal = plane.equation;
    // How far the box extends along the normal: halves of 1, 2 and 3 with the normal (0, 0, 1)
    // reach 3, so a centre at height 2.5 meets the wall and one at 4 doesn't.
    const double reach = box.half[0] * std::abs(normal[0]) + box.half[1] * std::abs(normal[1]) +
                         box.half[2] * std::abs(normal[2]);
    // Written as a negation so that NaN counts as meeting the wall.
    if (!(std::abs(plane.GetHeight(box.center)) > reach)) walls.push_back(static_cast<int>(i));
  }
  return !walls.empty();
}

// Empty for no points, and for more than are worth looking at. Callers then have to assume that
// the face may lie anywhere.
std::optional<SoftBox> SoftCaps::FindBox(const float* points, size_t count, const SoftBox* known) {
  if (known) return *known;
  return count != 0 && count <= MostPoints ? std::optional(SoftBox(points, count)) : std::nullopt;
}

// Errs towards true: a face without a box counts as meeting a wall.
bool SoftCaps::MayMeet(const float* points, size_t count, const SoftBox* box) {
  if (!points || count == 0) return false;
  // Faces of a mixed solid matter even when no wall meets them, since their areas help to choose
  // its colour.
  if (_solid.isMixed) return true;
  const std::optional<SoftBox> found = FindBox(points, count, box);
  return !found || FindWallsThrough(*found, _model, _metWalls);
}

// In runs, each of which few walls pass through.
std::vector<SoftCaps::Cut> SoftCaps::FindCuts(const Face& face) const {
  std::vector<Cut> cuts;
  std::vector<int> walls;
  const SoftMatrix& model = _models[face.model];
  // Where it has most of the vertices, a look at all of them is worth it.
  if (face.count != 0 && (face.box || face.view.GetIndexCount() >= face.count) &&
      !FindWallsThrough(face.box ? *face.box : SoftBox(face.points, face.count), model, walls))
    return cuts;
  // 32 triangles of nine floats. Each adds nine, so gathered meets this length exactly and can't
  // pass it.
  constexpr size_t RunLength = 9 * 32;
  float corners[RunLength];
  size_t gathered = 0;
  // The box of a run is far smaller than that of a large face, so most walls are ruled out before
  // any triangle is cut.
  const auto endRun = [&] {
    if (FindWallsThrough(SoftBox(corners, gathered / 3), model, walls))
      FindCuts({corners, gathered}, model, walls, cuts);
    gathered = 0;
  };
  face.view.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    // A triangle with an index beyond the vertices is left out whole.
    if (std::max({a, b, c}) >= face.count) return;
    for (const size_t vertex : {a, b, c}) {
      std::copy_n(face.points + 3 * vertex, 3, corners + gathered);
      gathered += 3;
    }
    if (gathered == RunLength) endRun();
  });
  // The last run is seldom full. An empty one must not get here, as a SoftBox needs at least one
  // point.
  if (gathered != 0) endRun();
  return cuts;
}

// Brings the wall to the model instead of the vertices to the wall, so that triangles are cut at
// their own coordinates and only the ends of the pieces are moved. It changes nothing but cuts,
// which lets faces be read in parallel.
void SoftCaps::FindCuts(std::span<const float> corners, const SoftMatrix& model,
                        const std::vector<int>& walls, std::vector<Cut>& cuts) const {
  // A mirroring matrix turns the triangles over. Exchanging the ends keeps the direction of the
  // outline the same as for other models.
  const bool isMirrored = model.IsMirroring();
  for (const int wall : walls) {
    const QORPlaneCut plane = QORPlaneCut(_walls[wall].plane.equation).Before(model.m[0]);
    const auto place = [&model](QORMathPoint& point) {
      point = {model.Get(&point.x, 0), model.Get(&point.x, 1), model.Get(&point.x, 2)};
    };
    const auto add = [&](Piece piece) {
      place(piece.segment.from), place(piece.segment.to);
      if (isMirrored) std::swap(piece.segment.from, piece.segment.to);
      cuts.push_back({wall, piece});
    };
    bool isEntered = false;
    for (const float* p = corners.data(); p != corners.data() + corners.size(); p += 9)
      isEntered |= plane.Cut(p, p + 3, p + 6, add);
    // An empty piece tells ReadFaces that the wall was entered. AddCap makes no cap without this.
    if (isEntered) cuts.push_back({wall, {}});
  }
}

// Beyond which the whole face lies, with its part of a border.
uint32_t SoftCaps::FindSidesBeyond(const Face& face) const {
  constexpr double Margin = 64;  // pixels, more than half of any border
  const std::optional<SoftBox> box = FindBox(face.points, face.count, face.box);
  // No known side, which keeps the solid.
  if (!box) return 0;
  return SoftProjection::FindSidesBeyond(*box, _models[face.model] * _toPicture,
                                         {0, 0, _raster.GetWidth(), _raster.GetHeight()}, Margin);
}

// An engine's block also brings solids that lie beside the view. A cap lies between the faces, so all of them
// have to be there, and beyond the same side.
void SoftCaps::DropSolidsBeside(bool isLastWhole) {
  size_t kept = 0;
  for (size_t first = 0, next; first < _faces.size(); first = next) {
    const Solid& solid = _faces[first].solid;
    // The first faces may continue a solid of the batch before, whose other faces have been read
    // already. It can't be judged as a whole any more.
    const bool isNew = first != 0 || solid.key != _openSolid.key;
    uint32_t sides = isNew && !solid.isScattered ? SoftProjection::Sides : 0;
    // Only sides that all faces share remain: left and top with left alone leaves left, and with
    // right alone leaves none. The loop goes on without sides to find the end of the solid.
    for (next = first; next < _faces.size() && _faces[next].solid.key == solid.key; ++next)
      if (sides != 0) sides &= FindSidesBeyond(_faces[next]);
    // The last solid may still get faces in the next batch, so it is dropped only if the caller
    // knows that it is whole.
    if (sides != 0 && (next != _faces.size() || isLastWhole)) continue;
    for (size_t i = first; i < next; ++i) _faces[kept++] = _faces[i];
  }
  _faces.resize(kept);
}

// The faces of mixed solids that are cut, or may be elsewhere; empty for none.
std::vector<bool> SoftCaps::FindWeighed(std::span<const std::vector<Cut>> cuts) const {
  std::vector<bool> weighed;
  for (size_t first = 0, next; first < _faces.size(); first = next) {
    const Solid& solid = _faces[first].solid;
    // The first solid may have been cut in the batch before, and a scattered one in another place;
    // neither shows in these cuts.
    bool isCut = solid.isScattered || first == 0;
    for (next = first; next < _faces.size() && _faces[next].solid.key == solid.key; ++next)
      isCut |= !cuts[next].empty();
    // The last solid may yet be cut in the next batch, so it is weighed too.
    if (!solid.isMixed || !(isCut || next == _faces.size())) continue;
    weighed.resize(_faces.size());
    std::fill(weighed.begin() + static_cast<ptrdiff_t>(first), weighed.begin() + static_cast<ptrdiff_t>(next),
              true);
  }
  return weighed;
}

// Each cross product is twice the area of its triangle. The factor doesn't matter, as FindMainLook
// only compares sums.
double SoftCaps::GetArea(const Face& face) {
  double area = 0;
  face.view.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    if (std::max({a, b, c}) >= face.count) return;
    const QORMathPoint corner(face.points + 3 * a);
    area +=
        ((QORMathPoint(face.points + 3 * b) - corner) ^ (QORMathPoint(face.points + 3 * c) - corner)).Norm();
  });
  return area;
}

// In the order in which they came, whoever looks at them.
void SoftCaps::ReadFaces(bool isLastWhole) {
  DropSolidsBeside(isLastWhole);
  constexpr size_t LeastIndices = 1 << 14;  // that are worth the effort
  size_t indexCount = 0;
  for (const Face& face : _faces) indexCount += face.view.GetIndexCount();
  // With a place for each face, threads write without a lock, and the loop below still takes the
  // results in the order of the faces.
  std::vector<std::vector<Cut>> cuts(_faces.size());
  std::vector<double> areas(_faces.size());
  const auto forEachFace = [&](auto&& read) {
    if (indexCount >= LeastIndices) return QORParallelFor(_faces.size(), read);
    for (size_t i = 0; i < _faces.size(); ++i) read(i);
  };
  forEachFace([&](size_t i) { cuts[i] = FindCuts(_faces[i]); });
  // Areas need a second pass, because only the finished cuts tell which solids have to be weighed.
  // The others keep an area of 0.
  if (const std::vector<bool> weighed = FindWeighed(cuts); !weighed.empty()) {
    forEachFace([&](size_t i) {
      if (weighed[i]) areas[i] = GetArea(_faces[i]);
    });
  }

  for (size_t i = 0; i < _faces.size(); ++i) {
    // The solid before has to be stored before this face adds to the same outlines and shares.
    if (_faces[i].solid.key != _openSolid.key || IsOtherMark(_faces[i].look)) LeaveSolid();
    _openSolid = _faces[i].solid;
    // Faces in a row with one look add to one share.
    if (_shares.empty() || _shares.back().look != _faces[i].look) _shares.push_back({_faces[i].look, 0});
    _shares.back().area += areas[i];
    for (const auto& [wall, piece] : cuts[i]) {
      if (piece)
        _walls[wall].outline.push_back(*piece);
      else
        _walls[wall].isEntered = true;
    }
    _hasOutlines |= !cuts[i].empty();
  }
  DropFaces();
}

// Marks have no solids. Equal ones are taken together.
bool SoftCaps::IsOtherMark(uint32_t look) const {
  return _looks[look].isMark && !_shares.empty() && !(_looks[look] == _looks[_shares.back().look]);
}

// Of a scattered one that isn't cut here, other faces may yet be.
void SoftCaps::LeaveSolid() {
  // Moves the outlines of the open solid from the walls to _outlines and _pieces, and leaves the
  // walls ready for the next one.
  const Solid solid = std::exchange(_openSolid, {});
  // Its shares wait under the key until CloseSolids knows whether any part was cut. Clearing them
  // here keeps them from being counted twice.
  if (solid.isScattered) {
    for (const Share& share : _shares) _scatteredShares.emplace_back(solid.key, share);
    _shares.clear();
  }
  if (_hasOutlines) {
    auto body = static_cast<uint32_t>(_bodies.size());
    // A scattered solid gets back the number of its first cut. With three bodies so far a new one
    // becomes 3 and is added below, while a known one stays, say, 1.
    if (solid.isScattered) body = _bodyNumbers.try_emplace(solid.key, body).first->second;
    if (body == _bodies.size()) _bodies.emplace_back();
    std::vector<Share>& shares = _bodies[body].shares;
    shares.insert(shares.end(), _shares.begin(), _shares.end());
    for (int wall = 0; wall < std::ssize(_walls); ++wall) {
      std::vector<Piece>& outline = _walls[wall].outline;
      const bool isEntered = std::exchange(_walls[wall].isEntered, false);
      if (outline.empty() && !isEntered) continue;
      // The outline notes where its pieces will begin, so it has to be made before they are
      // inserted. An index stays right when _pieces grows, as a pointer would not.
      _outlines.push_back(
          {body, {_cutsNumber, wall}, _pieces.size(), outline.size(), isEntered, _walls[wall]});
      _pieces.insert(_pieces.end(), outline.begin(), outline.end());
      outline.clear();
    }
  }
  _needsCuts |= std::exchange(_hasOutlines, false);
  _shares.clear();
}

// True if any solid was cut since the last call. Only then does the number advance, and the caps
// found so far keep the old one in their place, which enter receives later.
bool SoftCaps::LeaveCuts() {
  ReadFaces(true);
  LeaveSolid();
  if (!std::exchange(_needsCuts, false)) return false;
  ++_cutsNumber;
  return true;
}

// Caps.

uint32_t SoftCaps::GetColor(const SoftPlane& plane, const SoftSurface& surface) const {
  // Surfaces are lit in eye space, so the normal is taken there and brought back to length 1,
  // which a scaling view would change.
  const QORMathVector normal(plane.Before(_fromEye).equation), unit = normal * (1 / normal.Norm());
  return surface.GetColor(SoftLanes::Floats{static_cast<float>(unit.x), static_cast<float>(unit.y),
                                            static_cast<float>(unit.z), 0});
}

// That of the largest area. Of two that cover as much it is the same one, in whatever order they came.
uint32_t SoftCaps::FindMainLook(const Body& body) const {
  constexpr double Rounding = 1e-6;
  // Looks that are neither before nor after one another count as equal, and their areas are added
  // up.
  const auto isBefore = [this](const Share& a, const Share& b) {
    const Look &first = _looks[a.look], &second = _looks[b.look];
    const std::strong_ordering order = first.surface.Compare(second.surface);
    if (order != 0) return order < 0;
    return first.isClear != second.isClear ? first.isClear < second.isClear
                                           : std::less()(first.material, second.material);
  };
  std::vector<Share> shares = body.shares;
  if (shares.size() > 1) std::ranges::stable_sort(shares, isBefore);
  // Stays the answer if all areas are 0, as they are for solids that weren't weighed.
  uint32_t main = shares.front().look;
  double most = 0;
  for (size_t first = 0, next; first < shares.size(); first = next) {
    double area = 0;
    for (next = first; next < shares.size() && !isBefore(shares[first], shares[next]); ++next)
      area += shares[next].area;
    // A later look has to win by more than one part in a million: 100.00005 after 100 doesn't, so
    // rounding can't change the colour between pictures.
    if (area > most * (1 + Rounding)) most = area, main = shares[first].look;
  }
  return main;
}

// Cuts through what lies in several lists have their outline in pieces.
void SoftCaps::CloseSolids() {
  // This has to precede AddCap, since the body of a scattered solid has no shares until now, and
  // AddCap reads the first one. Shares of solids that were cut nowhere are dropped.
  for (const auto& [solid, share] : _scatteredShares) {
    const auto body = _bodyNumbers.find(solid);
    if (body != _bodyNumbers.end()) _bodies[body->second].shares.push_back(share);
  }
  _scatteredShares.clear();
  const auto getWall = [](const Outline& outline) { return std::pair(outline.body, outline.place.wall); };
  // Brings together the pieces of one body in one wall, even from several lists. Outlines of the
  // same wall in another set of cuts have the same key only if their body is the same.
  std::ranges::stable_sort(_outlines, {}, getWall);
  for (size_t first = 0, next; first < _outlines.size(); first = next) {
    for (next = first + 1; next < _outlines.size() && getWall(_outlines[next]) == getWall(_outlines[first]);)
      ++next;
    AddCap(std::span(_outlines).subspan(first, next - first));
  }
  // The caps have rings of their own, so the pieces can go. A second call finds nothing to add,
  // which allows both Draw and ForEachRim to begin with one.
  _outlines.clear();
  _pieces.clear();
  // From large to small, so that a part within another one is drawn after it.
  std::ranges::stable_sort(_caps, std::greater(), &Cap::area);
}

// By more than a hair. So are most caps of a fine profile, and most of each outline.
bool SoftCaps::IsBeside(std::span<const Segment> outline, const Wall& wall, double hair) {
  // One and the same end has to have all points outside. An outline that passes around a corner of
  // the wall is kept.
  return std::ranges::any_of(wall.ends, [&](const SoftPlane& end) {
    return std::ranges::all_of(outline, [&](const Segment& each) {
      return end.GetHeight(&each.from.x) < -hair && end.GetHeight(&each.to.x) < -hair;
    });
  });
}

void SoftCaps::AddCap(std::span<const Outline> outlines) {
  // Outlines that only touch the wall enclose nothing to fill.
  if (std::ranges::none_of(outlines, &Outline::isEntered)) return;
  const auto getPieces = [this](const Outline& outline) {
    return std::span<const Piece>(_pieces).subspan(outline.first, outline.count);
  };
  const Outline& first = outlines.front();
  std::span<const Piece> pieces = getPieces(first);
  std::vector<Piece> all;
  // A single outline is read where it lies; only several have to be copied together.
  if (outlines.size() > 1) {
    for (const Outline& outline : outlines) std::ranges::copy(getPieces(outline), std::back_inserter(all));
    pieces = all;
  }
  QORPlaneCut::Rings rings;
  // A closed solid has its gaps bridged and its direction made to agree with the wall. An open
  // look keeps just the exact pieces.
  if (!_looks[_bodies[first.body].shares.front().look].isOpen) {
    rings = QORPlaneCut::CloseGaps(pieces);
    // Where all triangles look inwards.
    if (QORPlaneCut::GetTurn(rings.segments) * QORMathVector(first.wall.plane.equation) < 0)
      for (auto& [from, to] : rings.segments) std::swap(from, to);
  } else {
    for (const Piece& piece : pieces)
      if (piece.isExact) rings.segments.push_back(piece.segment);
  }
  // FindHair reads the first segment, so the test for none has to come first.
  if (rings.segments.empty() || IsBeside(rings.segments, first.wall, FindHair(rings.segments))) return;
  const auto area = static_cast<float>(QORPlaneCut::GetArea(rings.segments));
  // An area that isn't finite would upset the sorting of the caps and the size of the triangle in
  // Fill.
  if (!std::isfinite(area)) return;
  const uint32_t look = FindMainLook(_bodies[first.body]);
  const uint32_t color = GetColor(first.wall.plane, _looks[look].surface);
  _caps.push_back({first.place, first.wall, std::move(rings), look, color, area});
}

void SoftCaps::Forget() {
  DropFaces();
  for (OpenWall& wall : _walls) wall.outline.clear(), wall.isEntered = false;
  _shares.clear();
  _openSolid = {};
  _hasOutlines = _needsCuts = false;
  _cutsNumber = 0;
  _caps.clear();
  _outlines.clear();
  _pieces.clear();
  _bodies.clear();
  _bodyNumbers.clear();
  _scatteredShares.clear();
  _looks.clear();
  // The current look stays but its entry is gone, so the next face has to list it again.
  _isLookListed = false;
}

// Filling.

// A part within another one shows over it. Where the other one is clear, it does so once more.
void SoftCaps::Draw(bool areClear, const Enter& enter) {
  CloseSolids();
  // Caps of areas 9, 6 and 2, of which only the second is clear: without areClear those of 9 and 2
  // are drawn, with it those of 6 and 2.
  bool isWithinClear = false;
  for (const Cap& cap : _caps) {
    const bool isClear = _looks[cap.look].isClear;
    isWithinClear |= isClear;
    if (areClear ? !isWithinClear : isClear) continue;
    const std::span<const SoftPlane> planes = enter(cap.place);
    FindCrossings(cap.outline.segments);
    // Fill reads the first and the last crossing, so there has to be one.
    if (!_crossings.empty()) Fill(cap, planes);
  }
}

// What of a segment lies inside an outline in its plane, or along it on the same side: a hair to the left.
void SoftCaps::AddInside(const Segment& segment, const QORMathVector& normal, double hair,
                         const QORPlaneCut::Rings& outline, std::vector<Segment>& inside) {
  const auto& [start, end] = segment;
  const QORMathVector along = end - start, across = along ^ normal;
  // A segment that runs exactly along the outline would be decided by rounding. Moved aside by a
  // hair, it is clearly in or out.
  const QORMathPoint beside = start - across * (hair / across.Norm());
  // The stretches count from 0 at the start to 1 at the end, and are cut to the segment: -0.2 to
  // 0.4 gives its first 0.4.
  for (const auto& [from, to] : QORPlaneCut::FindHeld({beside, along, across}, outline))
    if (from < 1 && to > 0)
      inside.push_back({start + along * std::max(from, 0.), start + along * std::min(to, 1.)});
}

// Wider than rounding at that distance, but narrow beside the cap.
double SoftCaps::FindHair(std::span<const Segment> outline) {
  constexpr double Rounding = 1e-6, Narrow = 1e-3;
  double length = 0;
  for (const auto& [from, to] : outline) length += (to - from).Norm();
  // For a length of 4 at a distance of 1000 this is about 0.001. At 10000 rounding would ask for
  // 0.01, and the limit of 0.004 applies. The outline must not be empty.
  return std::min(Rounding * ((outline[0].from - QORMathPoint()).Norm() + length), Narrow * length);
}

// The edges of a cap come from three sources: its outline, the lines along which other planes cut
// it, and the borders of the wall within it. Each is clipped by the planes in force before draw
// gets it.
void SoftCaps::ForEachRim(const Enter& enter, const DrawRim& draw) {
  constexpr double EdgeOn = 1e-3;
  CloseSolids();
  for (const Cap& cap : _caps) {
    const SoftPlane& own = cap.wall.plane;
    const std::span<const SoftPlane> planes = enter(cap.place);
    const Look& look = _looks[cap.look];
    const double hair = FindHair(cap.outline.segments);
    std::vector<Segment> rim;
    const auto add = [&](Segment segment, const QORPlaneCut::Rings& outline, const SoftPlane* limit) {
      const auto isKept = [&](const SoftPlane& plane) {
        // The cap's own plane and the one that made the edge are skipped: heights there are zero
        // but for rounding, which could clip the edge away. Clip shortens the segment for the
        // planes after it.
        return plane == own || &plane == limit || Clip(segment, plane);
      };
      if (!std::ranges::all_of(planes, isKept)) return;
      // An empty outline sets no limit, as for a wall that has no part.
      if (outline.segments.empty())
        rim.push_back(segment);
      else
        AddInside(segment, QORMathVector(own.equation), hair, outline, rim);
    };
    for (const Segment& segment : cap.outline.segments)
      if (!IsBeside({&segment, 1}, cap.wall, hair)) add(segment, cap.wall.part, nullptr);
    // An open look has no filled surface, so only its outline has edges.
    if (!look.isOpen) {
      for (const SoftPlane& plane : planes)
        for (const Segment& edge : QORPlaneCut::FindEdges(cap.outline, own.equation, plane.equation))
          add(edge, cap.wall.part, &plane);
      for (const Segment& border : cap.wall.borders) add(border, cap.outline, nullptr);
    }
    if (rim.empty()) continue;
    const QORMathVector normal(own.Before(_fromEye).equation);
    // The last argument is false for caps turned away and for those seen almost from the side.
    draw(rim, look.rimColor, normal.z > EdgeOn * normal.Norm());
  }
}

// To what the plane keeps, if anything.
bool SoftCaps::Clip(Segment& segment, const SoftPlane& plane) {
  auto& [from, to] = segment;
  const double start = plane.GetHeight(&from.x), end = plane.GetHeight(&to.x);
  if (start < 0 && end < 0) return false;
  // Heights of -1 and 3 give -1 / -4, so the start moves a quarter of the way. The heights differ
  // in sign here, so the divisor isn't 0.
  if (start < 0 || end < 0) (start < 0 ? from : to) = from + (to - from) * (start / (start - end));
  return true;
}

void SoftCaps::FindCrossings(std::span<const Segment> outline) {
  _crossings.clear();
  // What lies before the near plane is replaced by edges along it, from and to one point.
  double anchor[4];
  bool hasAnchor = false;
  for (const Segment& segment : outline) {
    double from[4], to[4];
    _toPicture.Map(&segment.from.x, from);
    _toPicture.Map(&segment.to.x, to);
    // Negative before the near plane, where dividing by the fourth coordinate would give a wrong
    // place.
    const double fromNear = from[2] + from[3], toNear = to[2] + to[3];
    const bool showsFrom = fromNear >= 0, showsTo = toNear >= 0;
    if (showsFrom != showsTo) {
      double* const hidden = showsFrom ? to : from;
      const double* const shown = showsFrom ? from : to;
      // Counted from the shown end: with 3 there and -1 at the hidden one, the plane is crossed at
      // 0.75.
      const double part = (showsFrom ? fromNear : toNear) / std::abs(fromNear - toNear);
      for (int i = 0; i < 4; ++i) hidden[i] = shown[i] + (hidden[i] - shown[i]) * part;
      if (!std::exchange(hasAnchor, true)) std::copy_n(hidden, 4, anchor);
      // An outline that leaves goes on to the anchor, and one that returns starts from it. A
      // closed outline does both equally often, so the winding still adds up to 0.
      showsFrom ? AddEdge(hidden, anchor) : AddEdge(anchor, hidden);
    }
    if (showsFrom || showsTo) AddEdge(from, to);
  }
  // By row first, which the runs in Fill and its search for bands need.
  std::ranges::sort(_crossings);
}

void SoftCaps::AddEdge(const double* from, const double* to) {
  const SoftRaster::Rectangle& clip = _raster.GetClip();
  const double fromY = from[1] / from[3], toY = to[1] / to[3];
  // Both ends are rounded alike and the bottom is left out, so two edges that meet share no row
  // and leave none between them.
  const int top = SoftFirstPixel(std::min(fromY, toY), clip.top, clip.bottom),
            bottom = SoftFirstPixel(std::max(fromY, toY), clip.top, clip.bottom);
  // Also ends level edges here, before the slope would divide by zero.
  if (top >= bottom) return;
  const double fromX = from[0] / from[3], slope = (to[0] / to[3] - fromX) / (toY - fromY);
  // The column is taken at the middle of the row. An edge beside the clip rectangle still counts,
  // since the winding needs its step.
  for (int row = top; row < bottom; ++row)
    _crossings.push_back({row, SoftFirstPixel(fromX + slope * (row + 0.5 - fromY), clip.left, clip.right),
                          toY > fromY ? 1 : -1});
}

void SoftCaps::Fill(const Cap& cap, std::span<const SoftPlane> planes) {
  const SoftPlane& own = cap.wall.plane;
  _limits.assign({{0, 0, -1, 0}});  // the far plane
  for (const SoftPlane& plane : planes) {
    // In picture space a limit can be tested along a row of pixels. The cap lies in its own plane,
    // which therefore can't limit it.
    if (plane != own) _limits.push_back(plane.Before(_fromPicture));
  }
  const Look& look = _looks[cap.look];
  if (!look.shader) return Fill(cap, nullptr);

  SoftMatrix toModel;
  // Without a way back to the model the shader has no points to work from, and the cap isn't
  // filled.
  if (!look.model.GetInverse(toModel)) return;
  const QORMathDirection normal(own.equation[0], own.equation[1], own.equation[2]);
  // Picks an axis that isn't nearly parallel to the normal, as their cross product would be close
  // to zero: a normal along x takes y, one along z takes x.
  const bool isAlongX = std::abs(normal.x) > 0.5;
  const QORMathDirection along(normal ^ QORMathVector(!isAlongX, isAlongX, 0));
  const QORMathVector across = normal ^ along;
  const QORMathPoint start = cap.outline.segments.front().from;
  // Makes the triangle about as large as the cap, so that its weights keep their precision over
  // the cap.
  const double size = std::sqrt(cap.area);
  const SoftPlane inModel = own.Before(look.model);
  const float normalInModel[] = {static_cast<float>(inModel.equation[0]),
                                 static_cast<float>(inModel.equation[1]),
                                 static_cast<float>(inModel.equation[2])};
  const QORMathPoint corners[] = {start, start + along * size, start + across * size};
  float points[3][3];
  double places[3][3];
  SoftTriangle triangle;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      points[i][j] = static_cast<float>(toModel.Get(&corners[i].x, j));
      places[i][j] = _toPicture.Get(&corners[i].x, j < 2 ? j : 3);
    }
    // The triangle points into these local arrays, which have to last until the filling is done.
    triangle.corners[i] = {0, points[i], normalInModel, 0};
  }
  triangle.FindWeights(places);
  triangle.paint.color = cap.color;
  Painter painter(triangle, *look.shader);
  Fill(cap, &painter);
}

void SoftCaps::Fill(const Cap& cap, SoftRaster::Painter* painter) {
  const auto plane = SoftProjection::GetDepths(cap.wall.plane.Before(_fromPicture));
  if (!plane) return;
  // Narrows one row to what all limits keep. Along a row the height above a limit changes by the
  // same rise from pixel to pixel, so each limit moves just one end.
  const auto fill = [&](int row, int left, int right) {
    const double start[] = {0, row + 0.5, plane->z + plane->zY * (row + 0.5)};
    for (const SoftPlane& limit : _limits) {
      const double height = limit.GetHeight(start), rise = limit.equation[0] + limit.equation[2] * plane->zX;
      // The height is the same in the whole row, which is kept or dropped at once.
      if (rise == 0 && height < 0) return;
      // With a height of -6 at x = 0 and a rise of 2, the limit is crossed at x = 3, and left
      // moves there. A falling height moves right instead.
      if (rise != 0) (rise > 0 ? left : right) = SoftFirstPixel(-height / rise, left, right);
    }
    if (left < right) _raster.FaceRun(row, left, right, *plane, cap.color, painter);
  };
  const auto fillRows = [&](auto first, auto last) {
    int winding = 0;
    for (auto next = first; first != last; first = next) {
      // Adds up the steps from left to right. Each sum holds up to the next crossing, and the last
      // crossing of a row has nothing after it, so the sum starts anew.
      winding += first->step;
      if (++next == last || next->row != first->row)
        winding = 0;
      else if (QORPlaneCut::IsInside(winding, cap.outline.turnAlike))
        fill(first->row, first->column, next->column);
    }
  };
  constexpr int LeastRows = 64;  // that are worth the effort
  if (_crossings.back().row - _crossings.front().row < LeastRows || !_raster.HasBands())
    return fillRows(_crossings.begin(), _crossings.end());
  // With a band height of 32, the rows 70 to 200 touch the bands 2 to 6, which makes five tasks.
  const int height = _raster.GetBandHeight(), firstBand = _crossings.front().row / height;
  QORParallelFor(_crossings.back().row / height - firstBand + 1, [&](size_t band) {
    const int top = (firstBand + static_cast<int>(band)) * height;
    // Bands begin and end between rows, so no row is split: each starts with a winding of 0, and
    // no two tasks write to the same row.
    const auto getFrom = [&](int row) {
      return std::ranges::lower_bound(_crossings, row, {}, &Crossing::row);
    };
    fillRows(getFrom(top), getFrom(top + height));
  });
}
