/*
 * Finds the parts of a rep's lines that no face hides. Prepare sizes or clears a depth picture
 * finer than the screen; AddFaces then has to draw each rep that may hide something before
 * FindLines is asked, since lines are tested against the depths in it. Both go through Read, which
 * lets the rep draw itself into this render, and _followsLines decides whether its callbacks fill
 * the depth picture or follow lines. In the second pass faces are gathered for their outlines,
 * which are followed after the rep's own lines. The result is a list of pieces in coordinates
 * relative to the given origin.
 */
#include "SoftHiddenLines.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>
#include <string_view>

#include "SoftBands.h"
#include "SoftBox.h"
#include "SoftEdgeIndices.h"
#include "SoftView.h"
#include "bounds/QORMeasuredSurface.h"
#include "filters/QORVisFilter.h"
#include "graph/QORRep.h"
#include "graph/QORSupportTypes.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DRep.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/QORFallbackSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Pixels of the depth picture for one of the other, as long as it doesn't get too large.
constexpr float Fineness = 2;
constexpr float MostPixels = 1 << 25;
// What is shorter than this is the work of rounding, unless the line itself is.
constexpr double ShortestPiece = 1.5 * Fineness;
constexpr double SmallestW = 1e-12;

// The same from either end.
uint64_t Identify(const float* a, const float* b) {
  // Adding 0.0f turns -0 into +0, so that equal points have equal bits. The two hashes are added
  // because a sum doesn't depend on the order of the ends. Points that differ by the least
  // rounding count as different.
  const auto hash = [](const float* point) {
    uint64_t value = 0;
    for (int axis = 0; axis < 3; ++axis)
      value = (value ^ std::bit_cast<uint32_t>(point[axis] + 0.0f)) * 0x9E3779B97F4A7C15u;
    return value ^ value >> 29;
  };
  return hash(a) + hash(b);
}

}  // namespace

void SoftHiddenLines::Prepare(SoftRaster& picture, const QOR3DViewpoint& viewpoint, const Screen& screen) {
  int x, y, viewWidth, viewHeight;
  viewpoint.GetGLViewport(x, y, viewWidth, viewHeight);
  const bool isPart = viewWidth > 0 && viewHeight > 0;
  const float width = isPart ? static_cast<float>(viewWidth) : screen.width;
  const float height = isPart ? static_cast<float>(viewHeight) : screen.height;
  // Up to 8388608 pixels the picture is twice as fine in each direction. Above that the factor
  // shrinks: for 4096 x 4096 it is sqrt(2), about 1.41. The inner maximum avoids a division by
  // zero.
  const float fineness = std::min(Fineness, std::sqrt(MostPixels / std::max(width * height, 1.0f)));
  // In a narrower picture, what is stored at once would reach into the next row, which may be another
  // thread's.
  const int columns = std::max(static_cast<int>(width * fineness), SoftLanes::Lanes),
            rows = std::max(static_cast<int>(height * fineness), 1);
  // With the size unchanged the storage is kept and only depths are cleared, band by band.
  if (columns == picture.GetWidth() && rows == picture.GetHeight())
    SoftBands::ForEachBand(picture, [&](SoftRaster::Rows rows) {
      picture.ClearDepth({0, rows.top, columns, rows.bottom});
    });
  else
    picture.Resize(columns, rows);
  picture.SetFaceOffset(1);
}

SoftHiddenLines::SoftHiddenLines(SoftRaster& picture, QOR3DViewpoint& viewpoint, const Screen& screen,
                                 const QORMathPoint& origin)
    : QORCutReceiver(QORFallbackSupport::GetInstance()),
      _raster(picture),
      _viewedFrom(viewpoint),
      _origin(origin) {
  // The view is laid over the picture as it is now, so Prepare must have given it its size before.
  const SoftRaster::Rectangle whole{0, 0, _raster.GetWidth(), _raster.GetHeight()};
  const SoftView view(viewpoint, whole,
                      {screen.width, screen.height, GetMMInSupportUnit(), screen.pixelRatio});
  _geometry.SetView(view.toEye, view.toClip, view.area);
  _geometry.SetLit(false);
  _cuts.BeginView(view);
  SetWidthAndHeight(screen.width, screen.height);
  BeginDraw(viewpoint);
}

SoftHiddenLines::~SoftHiddenLines() {
  // Takes the remaining volume filters off while the render is still between BeginDraw and
  // EndDraw.
  SetVolumes({});
  EndDraw(_viewedFrom);
}

int SoftHiddenLines::IsAKindOf(const char* className) const {
  // Answers to this name as well, so that code asking for that class by name accepts this render.
  return std::string_view(className) == "QORHardHLRCullingRender" || QORRepRender::IsAKindOf(className);
}

// Cuts.

void SoftHiddenLines::SetVolumes(Volumes volumes) {
  // Reps that follow each other under the same volumes keep their filters.
  if (std::ranges::equal(volumes, _volumes)) return;
  // The last filter pushed is the first to go, as on a stack.
  while (!_volumeFilters.empty()) {
    PopFilter(_volumeFilters.back().get());
    _volumeFilters.pop_back();
  }
  _volumes.assign(volumes.begin(), volumes.end());
  for (const auto& volume : _volumes) {
    QORVisFilter* filter = nullptr;
    QOR3DBoundingSphere sphere;
    // A volume without a filter cuts nothing but stays in _volumes, so that the comparison above
    // still works next time.
    if (FAILED(volume->ComputeEquivalentFilter(filter, sphere)) || !filter) continue;
    _volumeFilters.emplace_back(filter);
    PushFilter(filter);
  }
}

void SoftHiddenLines::AddClippingPlanes(float* planes) {
  // Two records are kept: _planes for Clip, which cuts lines, and _cuts for faces. The identity
  // matrix says that the planes are not moved by a model, and accordingly Clip compares them with
  // points that already have their position.
  VisClipPlaneDesc& set = _planes.emplace_back(*reinterpret_cast<const VisClipPlaneDesc*>(planes));
  std::ranges::fill(set.runIds, -1);
  _cuts.AddPlanes(set, SoftMatrix());
}

void SoftHiddenLines::RemoveClippingPlanes(float*) {
  _planes.pop_back();
  _cuts.RemovePlanes();
}

void SoftHiddenLines::DrawScissor(float* polygons, const QORGraphicAttributeSet&) {
  const QOR4x4Matrix* const top = GetTopMatrix();
  _cuts.PushPolygons(polygons, top ? SoftMatrix(*top) : SoftMatrix());
}

// Faces are cut in the picture, and lines where they are followed.
template <class Letter>
void SoftHiddenLines::BeginCut(Letter* letter) {
  // The matrix on top at this moment belongs to the cut, and none means identity. Both records
  // take the same letter, and EndCut has to remove it from both.
  const QOR4x4Matrix* const top = GetTopMatrix();
  _cuts.Push(letter, top ? SoftMatrix(*top) : SoftMatrix());
  _lineCuts.Push(*letter, top ? *top : QOR4x4Matrix());
}
// The body of the template is visible here alone, so each kind of filter that others pass needs
// its own line.
template void SoftHiddenLines::BeginCut(l_QORVisClippingSectionsFilter*);
template void SoftHiddenLines::BeginCut(l_QORVisClippingVolumesFilter*);
template void SoftHiddenLines::BeginCut(l_QORVisClippingSphereFilter*);
template void SoftHiddenLines::BeginCut(l_QORVisCurveClippingFilter*);

void SoftHiddenLines::EndCut(const void* letter) {
  _cuts.Pop(letter);
  _lineCuts.Pop(letter);
}

// Reps.

void SoftHiddenLines::Read(QORRep& rep, const QOR4x4Matrix& position, Volumes volumes, int viewMode) {
  // The volumes change before the matrix is pushed, so their filters aren't pushed under the
  // position of the rep.
  SetVolumes(volumes);
  _hasRead = false;
  _position = position;
  _geometry.SetModel(SoftMatrix(position));
  _viewMode = viewMode;
  constexpr int Inside = 1;  // the culling pass has seen it
  PushMatrix(_position);
  if (_followsLines) _outlines.SetView(*this, *Get3DViewpoint());
  rep.DrawShading(*this, Inside);
  // Outlines need all faces of the rep, so they wait until it has drawn itself. They still run
  // under its matrix and attributes.
  if (_followsLines && _outlines.HasFaces()) FollowOutlines();
  PopMatrix(this);
}

bool SoftHiddenLines::IsHidden(const QOR3DRep& rep, const QOR4x4Matrix& position) {
  const QOR3DBoundingSphere& sphere = rep.GetBoundingElement();
  // Only a finite sphere with a plain radius gives a box of known size. For others the answer is
  // no, which costs time but loses no lines.
  if (!sphere.HasVolume() || sphere.IsInfinite() || sphere.IsContain() || sphere.GetRadiusMM() != 0)
    return false;
  SoftBox box(&sphere.GetCenter().x, 1);
  // The box around the sphere reaches as far as the radius along each axis, so it is never smaller
  // than the sphere.
  std::ranges::fill(box.half, sphere.GetRadius());
  _geometry.SetModel(SoftMatrix(position));
  return _geometry.IsHidden(box, true);
}

void SoftHiddenLines::AddFaces(QORRep& rep, const QOR4x4Matrix& position, Volumes volumes) {
  _followsLines = false;
  Read(rep, position, volumes, QORViewFaces);
}

std::vector<SoftHiddenLines::Piece>& SoftHiddenLines::FindLines(QORRep& rep, const QOR4x4Matrix& position,
                                                                Volumes volumes) {
  _followsLines = true;
  // The result is a member that the next call empties, so the caller has to take what it needs
  // before that.
  _pieces.clear();
  _segments.clear();
  _lineLook = {};
  Read(rep, position, volumes, QORViewFaces | QORViewEdges);
  return _pieces;
}

// Faces.

void SoftHiddenLines::AddFace(const QORVizVertexBuffer* buffer, const QORViz3DFace* face) {
  // Set ahead of the checks, so that a face counts as read even when it turns out to be empty.
  _hasRead = true;
  QORViz3DFaceView view;
  if (!buffer || !face || !face->GetView(view)) return;
  // An outline lies between two faces, so a hidden one counts as well.
  if (_followsLines)
    _outlines.AddTesselation(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices(), view, face);
  else if (!_geometry.IsHidden(*buffer, false))
    _geometry.DrawFace(*buffer, view);
}

void SoftHiddenLines::Draw3DFace(QOR3DFaceGP& gp) {
  int isOwned = 0;
  QORVizPrimitive* const face = gp.GetVizPrimitive(isOwned);
  AddFace(gp.GetVertexBuffer(), static_cast<const QORViz3DFace*>(face));
  if (isOwned) face->Release();
}

void SoftHiddenLines::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  Draw3DFace(gp);
}

void SoftHiddenLines::DrawQORViz3DFace(QORViz3DFace* face) {
  // A face may carry its own vertices; otherwise those set last in the render apply.
  AddFace(face->HasVertexBuffer() ? face->GetVertexBuffer() : GetCurrentVertexBuffer(), face);
}

void SoftHiddenLines::AddTube(auto& gp) {
  _hasRead = true;
  const QORMeasuredSurface surface(gp);
  const size_t count = surface.GetVertexCount();
  // Both passes use the same kind of tessellation, so outlines fit the depths drawn earlier.
  if (_followsLines)
    _outlines.AddTesselation(surface.GetVertices(), static_cast<unsigned>(count), surface.GetView(), &gp);
  else
    _geometry.DrawFace(surface.GetVertices(), count, nullptr, 0, surface.GetView());
}

void SoftHiddenLines::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  AddTube(gp);
}
void SoftHiddenLines::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  AddTube(gp);
}

// Lines.

void SoftHiddenLines::Draw3DEdge(QOR3DEdgeGP& gp) {
  int isOwned = 0;
  QORViz3DEdge* const edge = gp.GetVizPrimitive(isOwned);
  if (!edge) return;
  FollowEdge(*edge, gp.GetVertexBuffer());
  if (isOwned) edge->Release();
}

void SoftHiddenLines::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  FollowEdge(*edge, GetCurrentVertexBuffer());
}

void SoftHiddenLines::FollowEdge(const QORViz3DEdge& edge, const QORVizVertexBuffer* buffer) {
  _hasRead = true;
  // When everything in the buffer is hidden, the edge is skipped as a whole before any point is
  // projected.
  if (!_followsLines || !buffer || edge.IsSeam() || _geometry.IsHidden(*buffer, true)) return;
  const SoftEdgeIndices indices(edge);
  const float* const points = buffer->GetVerticesReadOnly();
  const size_t pointCount = points ? buffer->GetNumberOfVertices() : 0;
  Follow(indices.count, QORLineOpen, [&](int i) {
    const size_t vertex = indices(i);
    // An index past the end gives null, and so does every index when there are no points. Follow
    // breaks the line there.
    return vertex < pointCount ? points + 3 * vertex : nullptr;
  });
}

void SoftHiddenLines::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  float* points;
  unsigned pointCount;
  gp.GetVertices(points, pointCount);
  const SoftEdgeIndices indices(gp);
  // Without points the count is 0, and Follow just notes that something was read.
  Follow(points ? indices.count : 0, gp.GetLineType(), [&](int i) {
    const size_t vertex = indices(i);
    return vertex < pointCount ? points + 3 * vertex : nullptr;
  });
}

void SoftHiddenLines::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  Draw3DIndexedLine(gp);
}

void SoftHiddenLines::DrawQORViz3DLine(QORViz3DLine* line) {
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
  ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(kind), TessNone);
}

void SoftHiddenLines::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) {
  Follow(points ? count : 0, kind, [points](int i) { return points + 3 * i; });
}

// Indices may name no vertex; the line is broken there.
template <class GetPoint>
void SoftHiddenLines::Follow(int count, int kind, GetPoint getPoint) {
  _hasRead = true;
  if (!_followsLines || count < 2) return;
  // The look of the latest line is remembered for the outlines, which have none of their own.
  _lineLook = GetCurrentAttribute();
  const bool isClosed = kind >= QORLineClosed;
  const float* before = nullptr;
  Vertex a;
  // A closed line takes one more round, back to its first point: 4 points give 0-1, 1-2, 2-3 and
  // 3-0.
  for (int i = 0; i < count + isClosed; ++i) {
    const float* const point = getPoint(i == count ? 0 : i);
    const Vertex b = point ? Project(point) : Vertex();
    // Separate segments end at odd indices, so 4 points give 0-1 and 2-3, and index 2 starts
    // afresh.
    const bool isSegment = before && point && (kind != QORLineSegments || i % 2 != 0);
    if (isSegment) {
      // Noted before it is known whether the segment is seen, so an outline that runs along a
      // hidden edge is left out, too.
      _segments.insert(Identify(before, point));
      Follow(a, b);
    } else {
      // A new line starts here. It counts as whole until something is cut off or hidden.
      EndPiece();
      _isWhole = true;
    }
    before = point;
    a = b;
  }
  EndPiece();
}

// They look like the lines of the rep.
void SoftHiddenLines::FollowOutlines() {
  _outlines.ComputeOutlines();
  const float* ends = nullptr;
  const void* const* tags = nullptr;
  int count = 0;
  _outlines.GetOutlines(ends, count, tags);
  const size_t lineCount = _pieces.size();
  _followsOutlines = true;
  for (const float* const last = ends + 6 * size_t(count); ends != last; ends += 6) {
    // The rep has drawn this one as a line already.
    if (_segments.contains(Identify(ends, ends + 3))) continue;
    _isWhole = true;
    Follow(Project(ends), Project(ends + 3));
    EndPiece();
  }
  _followsOutlines = false;
  if (_pieces.size() == lineCount) return;
  // Each outline is followed alone, so every piece it leaves has exactly two points. Put one after
  // the other, these form a valid list of segments, and all outlines become one piece.
  Piece outline{_lineLook, QORLineSegments, {}};
  for (size_t i = lineCount; i < _pieces.size(); ++i)
    outline.points.insert(outline.points.end(), _pieces[i].points.begin(), _pieces[i].points.end());
  _pieces.resize(lineCount);
  _pieces.push_back(std::move(outline));
}

SoftHiddenLines::Vertex SoftHiddenLines::Project(const float* point) const {
  Vertex vertex;
  // The place in the picture stays undivided by w, so that Clip can interpolate along the line
  // even where it passes behind the eye.
  _geometry.GetModelToPicture().Map(point, vertex.picture);
  vertex.point = _position * QORMathPoint(point);
  return vertex;
}

// Leaves what lies in the view and on the kept side of the planes.
bool SoftHiddenLines::Clip(const Vertex& a, const Vertex& b, double& from, double& to) const {
  from = 0, to = 1;
  // One sum finds any coordinate that is infinite or no number, which the comparisons below
  // couldn't handle.
  const double all =
      std::accumulate(a.picture, a.picture + 4, 0.0) + std::accumulate(b.picture, b.picture + 4, 0.0);
  if (!std::isfinite(all)) return false;
  const auto keep = [&](auto getHeight) {
    // The height over a border changes evenly along the line, and the part refers to the whole of
    // it, so borders can be applied one after the other. Heights of -1 and 3 move from to 0.25; 3
    // and -1 move to down to 0.75. Nothing is left once both ends are outside or the two parts
    // meet.
    const double start = getHeight(a), end = getHeight(b);
    if (!(start >= 0 || end >= 0)) return false;
    if (start < 0) from = std::max(from, start / (start - end));
    if (end < 0) to = std::min(to, start / (start - end));
    return from < to;
  };
  const double width = _raster.GetWidth(), height = _raster.GetHeight();
  // The first border keeps w above zero, so that Follow can divide by it at both ends. The others
  // are depth from 0 to w and the four sides of the picture, all multiplied by w.
  if (!keep([](const Vertex& v) { return v.picture[3] - SmallestW; }) ||
      !keep([](const Vertex& v) { return v.picture[2]; }) ||
      !keep([](const Vertex& v) { return v.picture[3] - v.picture[2]; }) ||
      !keep([](const Vertex& v) { return v.picture[0]; }) ||
      !keep([](const Vertex& v) { return v.picture[1]; }) ||
      !keep([=](const Vertex& v) { return width * v.picture[3] - v.picture[0]; }) ||
      !keep([=](const Vertex& v) { return height * v.picture[3] - v.picture[1]; }))
    return false;
  for (const VisClipPlaneDesc& set : _planes) {
    for (int i = 0; i < set.count; ++i) {
      const QORMathPoint origin(set.points[i]);
      const QORMathVector normal(set.normals[i]);
      // The kept side is the one the normal points to.
      if (!keep([&](const Vertex& v) { return (v.point - origin) * normal; })) return false;
    }
  }
  return true;
}

void SoftHiddenLines::Follow(const Vertex& a, const Vertex& b) {
  double from, to;
  if (!Clip(a, b, from, to)) {
    _isWhole = false;
    return EndPiece();
  }
  // The beginning is cut off, so what was followed up to here doesn't connect with what comes
  // next.
  if (from > 0) {
    _isWhole = false;
    EndPiece();
  }
  double start[4], end[4];  // the last one is w, the others are divided by it
  // Runs downwards because w, the last one, has to be known before the others are divided by it.
  for (int i = 3; i >= 0; --i) {
    const double step = b.picture[i] - a.picture[i];
    start[i] = a.picture[i] + step * from;
    end[i] = a.picture[i] + step * to;
    if (i < 3) start[i] /= start[3], end[i] /= end[3];
  }
  if (!std::isfinite(start[0] + start[1] + end[0] + end[1])) {
    _isWhole = false;
    return EndPiece();
  }
  // Steps are counted along the longer direction, so none passes over a pixel of it. From (0, 0)
  // to (10.2, 3) there are 11.
  const double length = std::max(std::abs(end[0] - start[0]), std::abs(end[1] - start[1]));
  const int steps = std::max(1, static_cast<int>(std::ceil(length)));
  // Places in the picture are not those on the line, where it recedes.
  const auto getPoint = [&](double step) {
    const double part = step / steps;
    // Halfway in the picture between w 1 and w 3 this gives 0.5 / 2 = 0.25, as the near part of a
    // line looks longer.
    const double onLine = part * start[3] / (end[3] + (start[3] - end[3]) * part);
    return a.point + (b.point - a.point) * (from + (to - from) * onLine);
  };
  const auto isSeen = [&](int step) {
    // Cuts are tested in space, at the middle of the step, just where the depth is tested in the
    // picture.
    if (!_lineCuts.IsEmpty() && !_lineCuts.Keeps(getPoint(step + 0.5))) return false;
    const double part = (step + 0.5) / steps;
    const auto at = [&](int i) { return start[i] + (end[i] - start[i]) * part; };
    const int x = static_cast<int>(at(0)), y = static_cast<int>(at(1));
    const float z = static_cast<float>(at(2));
    if (_raster.IsSeen(x, y, z)) return true;
    // An outline runs along the rim of its own faces, where rounding may put it on a pixel they
    // cover. So the four neighbours may show it, too.
    return _followsOutlines && (_raster.IsSeen(x - 1, y, z) || _raster.IsSeen(x + 1, y, z) ||
                                _raster.IsSeen(x, y - 1, z) || _raster.IsSeen(x, y + 1, z));
  };
  // Seen, hidden, seen stays one piece. With two hidden steps between, the first piece ends at
  // step 1 and the next begins at step 3. The look ahead stops at the end of the segment, so a
  // hidden last step always ends the piece.
  for (int i = 0; i < steps; ++i) {
    // A single pixel makes no gap.
    const bool seen = isSeen(i) || (!_piece.empty() && i + 1 < steps && isSeen(i + 1));
    if (seen) {
      if (_piece.empty()) Extend(getPoint(i));
      _pieceLength += length / steps;
    } else {
      _isWhole = false;
      if (!_piece.empty()) {
        // At step 0 the piece already ends at this point, which the segment before has added.
        if (i != 0) Extend(getPoint(i));
        EndPiece();
      }
    }
  }
  // The piece stays open here, so that the next segment goes on from this corner without adding it
  // again.
  if (!_piece.empty()) Extend(getPoint(steps));
  if (to < 1) {
    _isWhole = false;
    EndPiece();
  }
}

void SoftHiddenLines::Extend(const QORMathPoint& point) {
  // The origin is taken off before the numbers become floats, which are only 0.0625 apart near
  // 1000000.
  for (int axis = 0; axis < 3; ++axis) _piece.push_back(static_cast<float>(point[axis] - _origin[axis]));
}

void SoftHiddenLines::EndPiece() {
  // A single point makes no piece. What is left of a broken line has to be at least 3 pixels of
  // the depth picture long, while a line seen from end to end is kept however short it is.
  if (_piece.size() > 3 && (_isWhole || _pieceLength >= ShortestPiece))
    _pieces.emplace_back(GetCurrentAttribute(), QORLineOpen, std::move(_piece));
  // Also brings the vector back to a known state after its contents were moved away.
  _piece.clear();
  _pieceLength = 0;
}
