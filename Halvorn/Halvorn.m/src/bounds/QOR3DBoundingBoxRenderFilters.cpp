// How points, segments and triangles reach the box through the filters that cut.

#include <cstdlib>
#include <ranges>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/QORMeasuredSurface.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/l_QORVisClippingFilter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"

namespace {

using Points = std::vector<QORMathPointf>;

// The flags of the render's own planes: they cut all kinds of lines too.
constexpr unsigned CutsEverything = 124;

// What all letters leave of a segment or a triangle, the innermost first. ask(letter, corners, pieces, count)
// is the letter's test for that kind.
template <class Letters, class Ask>
Points Clip(const Letters& letters, std::span<const QORMathPointf> element, Ask ask) {
  const size_t corners = element.size();
  Points kept(element.begin(), element.end());
  // Each letter gets what the previous one left, so a triangle cut into two makes the next letter
  // answer twice, for 6 points in steps of 3. Without letters the element comes back unchanged.
  for (const auto& letter : letters | std::views::reverse) {
    const Points before = std::exchange(kept, {});
    for (size_t i = 0; i < before.size(); i += corners) {
      QORMathPointf* pieces = nullptr;
      int count = 0;
      const int result = ask(*letter, &before[i], pieces, count);
      // A result other than kept or cut adds nothing, so an undecided element is dropped here just
      // like a filtered one.
      if (result == VisFilterResult_Kept) kept.insert(kept.end(), &before[i], &before[i] + corners);
      if (result == VisFilterResult_Cut && pieces && count > 0)
        kept.insert(kept.end(), pieces, pieces + count * corners);
      // The pieces have to go back through free even when the result made no use of them; a null
      // pointer is accepted.
      std::free(pieces);
    }
  }
  return kept;
}

// Asks the letters about a box until one removes it or can't tell.
template <class Letters, class Ask>
VisFilterResult AskAll(const Letters& letters, Ask ask) {
  VisFilterResult verdict = VisFilterResult_Kept;
  for (const auto& letter : letters | std::views::reverse) {
    const VisFilterResult result = ask(*letter);
    if (result == VisFilterResult_Undecided || result == VisFilterResult_Filtered) return result;
    // A cut is remembered, so that a later letter that keeps the box doesn't turn the verdict back
    // to kept.
    if (result == VisFilterResult_Cut) verdict = result;
  }
  return verdict;
}

QORExtent ExtentOf(const auto& points) {
  QORExtent extent;
  for (const QORMathPointf& point : points) extent.Add(point);
  return extent;
}

bool IsFinite(const QORMathPoint& point) {
  return QORExtent::Of(point).IsFinite();
}

}  // namespace

// The filters in force.

void QOR3DBoundingBoxRender::SetFiltersApply(int apply) {
  // The cast picks the overload for own planes, as a bare nullptr would fit the one for letters
  // equally well.
  if (!apply) RemoveClippingPlanes(static_cast<float*>(nullptr));
  _options.filtersApply = apply;
}

void QOR3DBoundingBoxRender::AddClippingPlanes(float* planes) {
  if (!planes) return;
  // The pointer is read as the address of a VisClipPlaneDesc, so a plain array of floats must not
  // be passed.
  const auto& set = *reinterpret_cast<const VisClipPlaneDesc*>(planes);
  SetOwnPlanes(set.count, set.points[0], set.normals[0], reinterpret_cast<const int*>(set.flags));
}

void QOR3DBoundingBoxRender::RemoveClippingPlanes(float*) {
  // The filter is taken off the stack while it still exists; only then may it be deleted.
  if (_ownPlanes) StackOwnPlanes(false);
  _ownPlanes.reset();
}

void QOR3DBoundingBoxRender::SetOwnPlanes(int count, const float* points, const float* normals,
                                          const int* flags) {
  RemoveClippingPlanes(static_cast<float*>(nullptr));
  _ownPlanes.reset(QORVisClippingFilter::Create(count, points, normals, flags, nullptr, CutsEverything));
  if (_ownPlanes) StackOwnPlanes(true);
}

// They are in place from the start, for when filters are switched on.
void QOR3DBoundingBoxRender::StackOwnPlanes(bool push) {
  // AddLetter and RemoveLetter ignore calls while filters are off, so the flag is raised for the
  // push or pop and put back afterwards.
  const bool applied = std::exchange(_options.filtersApply, true);
  push ? PushFilter(_ownPlanes.get()) : PopFilter(_ownPlanes.get());
  _options.filtersApply = applied;
}

void QOR3DBoundingBoxRender::AddClippingPlanes(l_QORVisClippingFilter* letter) {
  AddLetter(letter);
}

void QOR3DBoundingBoxRender::RemoveClippingPlanes(l_QORVisClippingFilter* letter) {
  RemoveLetter(letter);
}

void QOR3DBoundingBoxRender::AddClippingSections(l_QORVisClippingSectionsFilter* letter) {
  AddLetter(letter);
}

void QOR3DBoundingBoxRender::RemoveClippingSections(l_QORVisClippingSectionsFilter* letter) {
  RemoveLetter(letter);
}

// The letter is held while it is in the stack, and the placement in force at this moment is stored
// at the same index of _letterMatrices. Both lists must therefore grow and shrink together, and
// each change also drops _workerFilters.
void QOR3DBoundingBoxRender::AddLetter(l_QORVisFilter* letter) {
  if (!letter || !_options.filtersApply) return;
  _letters.push_back(QORHold(letter));
  _letterMatrices.push_back(Here().matrix);
  _workerFilters = nullptr;
}

void QOR3DBoundingBoxRender::RemoveLetter(l_QORVisFilter* letter) {
  const auto last = std::find_if(_letters.rbegin(), _letters.rend(),
                                 [&](const auto& held) { return held.get() == letter; });
  if (!_options.filtersApply || last == _letters.rend()) return;
  // Turns the reverse position into an index from the front: with three letters and a match at the
  // end, the distance is 3 and the index 2. A letter added twice loses its innermost entry.
  const auto index = _letters.rend() - last - 1;
  _letters.erase(_letters.begin() + index);
  _letterMatrices.erase(_letterMatrices.begin() + index);
  _workerFilters = nullptr;
}

// Their tests.

bool QOR3DBoundingBoxRender::IsPointFiltered(const QORMathPointf& point) {
  return GetfiltersComputing() &&
         std::ranges::any_of(_letters | std::views::reverse,
                             [&](const auto& letter) { return letter->IsPointFiltered(point, *this) != 0; });
}

VisFilterResult QOR3DBoundingBoxRender::IsBoxFiltered(const float* centre, const float* half) {
  if (!GetfiltersComputing()) return VisFilterResult_Kept;
  const QORExtent local = QORExtent::Around(QORMathPoint(centre), QORMathVector(half));
  QORMathPointf corners[8];
  // Letters take the corners of a box already placed, unlike points and segments, which they get
  // in the current frame. Eight corners instead of an extent keep a turned box from growing.
  for (int i = 0; i < 8; ++i) corners[i] = QORMathPointf(Here().matrix * local.GetCorner(i));
  return AskAll(_letters, [&](l_QORVisFilter& letter) { return letter.IsBoxFiltered(corners); });
}

// Narrows an extent that is cut.
VisFilterResult QOR3DBoundingBoxRender::GetBoxFiltered(QORExtent& extent) {
  if (!GetfiltersComputing()) return VisFilterResult_Kept;
  QORMathPointf corners[8];
  for (int i = 0; i < 8; ++i) corners[i] = QORMathPointf(extent.GetCorner(i));
  const VisFilterResult verdict =
      AskAll(_letters, [&](l_QORVisFilter& letter) { return letter.IsCoarseBoxFiltered(corners); });
  // The corner array is shared with the letters, and its first and last corners are read back as
  // the new lower and upper ones. An undecided verdict leaves the extent whole.
  if (verdict == VisFilterResult_Cut) extent = {corners[0], corners[7]};
  return verdict;
}

// Points. What lies inside the box is never shown to a filter.

void QOR3DBoundingBoxRender::InitializeExtremities(const float* points, int offset) {
  // A filtered point changes nothing, as the old box is emptied only after this test. The offset
  // counts floats, not points.
  if (IsPointFiltered(QORMathPointf(points + offset))) return;
  CollectCommands();
  _box = _box3D = {};
  EvaluateAsNewExtremityPoint(points, offset);
}

void QOR3DBoundingBoxRender::EvaluateAsNewExtremityPoint(const float* points, int offset) {
  AddPoint(QORMathPoint(points + offset), Surface);
}

void QOR3DBoundingBoxRender::AddPoint(const QORMathPoint& point, Kind kind) {
  const QORExtent placed = QORExtent::Of(Here().matrix * point);
  if (!IsInsideGlobalBox(placed, kind) && !IsPointFiltered(QORMathPointf(point)))
    UpdateGlobalBox(placed, kind);
}

void QOR3DBoundingBoxRender::AddPoints(const float* points, int count, Kind kind) {
  // Multiplying as size_t keeps 3 * i from overflowing an int, which it would from i = 715827883
  // on. Null points or a count of zero or less add nothing.
  for (int i = 0; points && i < count; ++i) AddPoint(QORMathPoint(points + size_t{3} * i), kind);
}

// Of a surface that the filters keep whole.
void QOR3DBoundingBoxRender::AddVertices(const QORMeasuredSurface& surface) {
  UpdateGlobalBox(surface.GetExtent(Here().matrix), Surface);
}

// Segments are cut in the current frame.

void QOR3DBoundingBoxRender::AddLine(const float* points, int count, int lineKind, Kind kind) {
  if (!points || count < 2 || lineKind < QORLineSegments || lineKind > QORLineClosed) return;
  const auto at = [points](size_t i) { return QORMathPointf(points + 3 * i); };
  // Separate segments take two points each, so of 5 points the last is left over and ignored. In
  // open and closed lines, neighbouring segments share a point.
  for (int i = 0; i + 1 < count; i += lineKind == QORLineSegments ? 2 : 1)
    EvaluateAsExtremityLine(at(i), at(i + 1), kind);
  if (lineKind == QORLineClosed) EvaluateAsExtremityLine(at(count - 1), at(0), kind);
}

void QOR3DBoundingBoxRender::EvaluateAsExtremityLine(const QORMathPointf& a, const QORMathPointf& b,
                                                     Kind kind) {
  // One bad end drops the whole segment. Draw3DIndexedLine counts on this, as it puts NaN points
  // in place of indices out of range.
  if (!IsFinite(a) || !IsFinite(b)) return;
  const auto place = [this](const auto& points) {
    QORExtent extent;
    for (const QORMathPointf& point : points) extent.Add(Here().matrix * QORMathPoint(point));
    return extent;
  };
  const QORMathPointf ends[] = {a, b};
  const QORExtent whole = place(ends);
  // The box is convex, so if both ends lie in it, no part of the segment, cut or not, can widen
  // it.
  if (IsInsideGlobalBox(whole, kind)) return;
  if (!GetfiltersComputing()) return UpdateGlobalBox(whole, kind);
  const auto ask = [this](l_QORVisFilter& letter, const QORMathPointf* p, QORMathPointf*& pieces,
                          int& count) { return letter.IsLineFiltered(p[0], p[1], *this, pieces, count); };
  UpdateGlobalBox(place(Clip(_letters, ends, ask)), kind);
}

// Triangles are cut in the frame of the box: meanwhile the letters see the identity.

void QOR3DBoundingBoxRender::AddSurface(const QORMeasuredSurface& surface) {
  // A triangle reaches no farther than its corners, so the vertices do when nothing is cut. A cut
  // makes new corners, which can only be found from the triangles.
  GetfiltersComputing() ? AddTriangles(surface) : AddVertices(surface);
}

void QOR3DBoundingBoxRender::AddTriangles(const QORMeasuredSurface& surface) {
  surface.ForEachTriangle([this](auto... corners) { EvaluateAsExtremityTriangle(corners...); });
}

void QOR3DBoundingBoxRender::EvaluateAsExtremityTriangle(const float* a, const float* b, const float* c) {
  const auto place = [this](const float* corner) { return Here().matrix * QORMathPointf(corner); };
  const QORMathPointf triangle[] = {place(a), place(b), place(c)};
  if (IsInsideGlobalBox(ExtentOf(triangle), Surface) || !std::ranges::all_of(triangle, IsFinite)) return;
  // From here to the decrement of _level no path may return, or the identity would stay in force
  // for what follows. The corners are already placed, and the identity keeps the letters from
  // placing them twice.
  PushPlacement() = Placement();
  // After a false answer Clip starts over from the uncut triangle, as the polygon has added
  // nothing to the box by then.
  if (!EvaluateAsPolygon(triangle)) {
    const auto ask = [this](l_QORVisFilter& letter, const QORMathPointf* p, QORMathPointf*& pieces,
                            int& count) {
      return letter.IsTriangleFiltered(p[0], p[1], p[2], *this, pieces, count);
    };
    UpdateGlobalBox(ExtentOf(Clip(_letters, triangle, ask)), Surface);
  }
  --_level;
}

// The quick way, which allocates nothing; false when a letter can't cut polygons.
bool QOR3DBoundingBoxRender::EvaluateAsPolygon(std::span<const QORMathPointf, 3> triangle) {
  _polygon.Clear();
  for (const QORMathPointf& corner : triangle) _polygon.AddPoint(corner);
  for (const auto& letter : _letters | std::views::reverse) {
    _keptPolygon.Clear();
    const int result = letter->IsPolygonFiltered(_polygon, _keptPolygon, *this);
    if (result == VisFilterResult_Undecided) return false;
    // Nothing is left to add, but the triangle is settled, so the caller must not try it again.
    if (result == VisFilterResult_Filtered) return true;
    // The cut polygon becomes the input of the next letter. A plane that takes one corner off a
    // triangle leaves a single polygon of 4 corners here, where triangles would need two pieces.
    if (result == VisFilterResult_Cut) _polygon.Swap(_keptPolygon);
  }
  UpdateGlobalBox(ExtentOf(_polygon.GetVertices()), Surface);
  return true;
}
