// How the picking render takes primitives apart.

#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizDynamicPrimitive.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "picking/QORBoxReach.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORDynamicGP.h"
#include "viewpoint/QORViewpoint.h"

namespace {

// Reads indices where they lie.
struct Indices {
  const void* array;
  unsigned type;  // 0, 1, 2: 8, 16, 32 bits
  bool packed;    // vertex numbers, else float offsets

  size_t operator[](size_t i) const {
    // Types other than 0 and 1 are read as 32 bits wide. The value is widened to size_t before it
    // is scaled, so a large vertex number cannot overflow 32 bits.
    const size_t stored = type == 0   ? static_cast<const uint8_t*>(array)[i]
                          : type == 1 ? static_cast<const uint16_t*>(array)[i]
                                      : static_cast<const uint32_t*>(array)[i];
    // Both forms end as an offset in floats: packed index 5 becomes 15, while an unpacked index
    // already holds 15.
    return packed ? 3 * stored : stored;
  }
};

// The vertices that indices address; null for those that a buffer lacks.
struct Vertices {
  const float* floats;
  size_t count;  // of floats
  Indices indices;

  const float* operator()(int i) const {
    const size_t offset = indices[i];
    // All three floats have to lie in the buffer. With 12 floats, offset 9 still gives a point and
    // offset 12 gives null, which the pick functions take as a segment to skip.
    return offset + 3 <= count ? floats + offset : nullptr;
  }
};

// Calls `f` with the corners of each triangle and the number of its element, from 1: a triangle, a fan or a
// strip. `end` is called after each element; both answer whether to go on.
template <class Index>
bool ForEachTriangle(const QORViz3DFaceView& view, auto f, auto end) {
  using View = QORViz3DFaceView;
  // Makes a reader for one section. The width of an index is fixed by the template, so the inner
  // loops don't choose it again for each index.
  const auto read = [&view](View::Section section) {
    return [array = static_cast<const Index*>(view.indices[section]),
            factor = view.packed ? 3u : 1u](size_t i) { return size_t{array[i]} * factor; };
  };
  int element = 0;
  const auto triangle = read(View::Triangles);
  for (size_t i = 0; i < 3 * size_t{view.count[View::Triangles]}; i += 3) {
    ++element;
    // A false from `f` leaves at once, without `end` for the element at hand. PickFace relies on
    // this order and adds the path of such a hit after the walk.
    if (!f(triangle(i), triangle(i + 1), triangle(i + 2), element)) return false;
    end();
  }
  const auto fan = read(View::Fans);
  size_t start = 0;
  // `start` moves on by the length of the fan just done before `k` grows, and only then is `end`
  // called. A fan of fewer than three vertices yields no triangle but still uses up an element
  // number.
  for (unsigned k = 0; k < view.count[View::Fans]; start += view.lengths[View::Fans][k++], end()) {
    ++element;
    // Each triangle shares the first vertex: a fan of 5 gives (0,1,2), (0,2,3) and (0,3,4).
    for (size_t i = 2; i < view.lengths[View::Fans][k]; ++i)
      if (!f(fan(start), fan(start + i - 1), fan(start + i), element)) return false;
  }
  const auto strip = read(View::Strips);
  start = 0;
  for (unsigned k = 0; k < view.count[View::Strips]; start += view.lengths[View::Strips][k++], end()) {
    ++element;
    for (size_t i = 2; i < view.lengths[View::Strips][k]; ++i) {
      // Every second triangle of a strip swaps its first two corners, so that all keep the same
      // winding: i = 2 gives (0,1,2) and i = 3 gives (2,1,3).
      const size_t odd = i % 2;
      if (!f(strip(start + i - 2 + odd), strip(start + i - 1 - odd), strip(start + i), element)) return false;
    }
  }
  return true;
}

bool ForEachTriangle(const QORViz3DFaceView& view, auto f, auto end) {
  return view.indexType == 0   ? ForEachTriangle<uint8_t>(view, f, end)
         : view.indexType == 1 ? ForEachTriangle<uint16_t>(view, f, end)
                               : ForEachTriangle<uint32_t>(view, f, end);
}

// The same for some triangles, given by their numbers in a tree.
bool ForEachFound(const QORViz3DFaceView& view, const QORVizFaceTree& tree, std::span<const unsigned> found,
                  auto f, auto end) {
  using View = QORViz3DFaceView;
  // Starts at 1 and grows by the size of each section passed, to agree with the numbers of
  // ForEachTriangle. With 10 triangles and 2 fans, element 0 of the strips becomes 1 + 10 + 2 =
  // 13.
  unsigned elementsBefore = 1;
  for (const auto section : {View::Triangles, View::Fans, View::Strips}) {
    const std::span<const unsigned> numbers = tree.Select(found, section);
    for (size_t i = 0; i < numbers.size(); ++i) {
      const unsigned element = tree.Locate(numbers[i]).element;
      const auto [a, b, c] = tree.GetCorners(view, numbers[i]);
      if (!f(a, b, c, static_cast<int>(elementsBefore + element))) return false;
      // An element ends where the next found triangle belongs to another one, or where the section
      // ends. This needs the found triangles of one element to stand next to each other; otherwise
      // it would be ended more than once. Elements without a found triangle get no `end`.
      if (i + 1 == numbers.size() || tree.Locate(numbers[i + 1]).element != element) end();
    }
    elementsBefore += view.count[section];
  }
  return true;
}

}  // namespace

// Faces and edges lie over a vertex buffer.

void QORPickingRender::Draw3DFace(QOR3DFaceGP& gp) {
  // DrawQORViz3DFace takes its vertices from the current buffer, so this has to be set first. The
  // former buffer is put back at the end for whoever drew this face.
  QORVizVertexBuffer* const outer = SetCurrentVertexBuffer(gp.GetVertexBuffer());
  int owned = 0;
  QORViz3DFace* const face = gp.GetVizPrimitive(owned);
  // Has to come before the draw, which looks for a tree: one built earlier may not fit a face that
  // is being edited.
  if (face && gp.IsInEdition()) QORVizFaceTree::Forget(*face);
  DrawQORViz3DFace(face);
  if (owned) face->Release();
  SetCurrentVertexBuffer(outer);
}

void QORPickingRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  Draw3DFace(gp);
}

void QORPickingRender::DrawQORViz3DFace(QORViz3DFace* face) {
  const QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  QORViz3DFaceView view;
  // An empty buffer must not get through to PickFace, which subtracts 3 from the unsigned count of
  // floats. With a count of 0 that would wrap around and the range check would pass nearly any
  // index.
  if (!buffer || !buffer->GetVerticesReadOnly() || buffer->GetNumberOfVertices() == 0 || !face ||
      !face->GetView(view))
    return;
  const float* normals = nullptr;
  if (WantsNormals()) {
    const QORVizFaceVertices vertices(view, buffer);
    // With one normal for the whole face the pointer stays null, and no normals per vertex are
    // handed on.
    if (!vertices.GetFaceNormal()) normals = vertices.GetNormals().data();
  }
  // What Find returns lives until the end of this statement, so the bare tree pointer in the mesh
  // holds for the whole call of PickFace but must not be kept beyond it.
  PickFace({view, buffer->GetVerticesReadOnly(), size_t{3} * buffer->GetNumberOfVertices(), normals,
            QORVizFaceTree::Find(view, *buffer).get()});
}

void QORPickingRender::PickFace(const Mesh& mesh) {
  if (_skipDepth) return;
  CutMesh(mesh);
  const auto& [view, vertices, count, normals, tree] = mesh;
  _vertexNormals = normals;
  bool hit = false;
  std::optional<QORWindowReach> window;
  // A first pick asks it for each triangle.
  const auto test = [&](size_t a, size_t b, size_t c, int element) __attribute__((always_inline)) {
    // Offsets count floats, so the largest valid one is count - 3. A triangle with a corner beyond
    // the buffer is passed over and the walk goes on.
    if (std::max({a, b, c}) > count - 3) return true;
    if (window && window->IsOutside(vertices + a, vertices + b, vertices + c)) return true;
    _corners[0] = a, _corners[1] = b, _corners[2] = c;
    if (!PickTriangle3D(vertices + a, vertices + b, vertices + c, nullptr, element)) return true;
    hit = true;
    return !StopsAfterFirstPick();
  };
  const auto endElement = [&] {
    // When triangles are recorded singly, each element that was hit gets its own path here, and
    // clearing `hit` keeps the next element from inheriting it. Otherwise `hit` stays set to the
    // end and the whole face gets one path.
    if (!hit || !(_subSubElementsMode & Triangles)) return;
    AddPickPath();
    hit = false;
  };
  std::vector<unsigned> found;
  // If the tree search succeeds and finds nothing, no triangle is tested. Only when there is no
  // tree, or the search declines, are all triangles walked.
  if (tree && FindTriangles(mesh, found)) {
    ForEachFound(view, *tree, found, test, endElement);
  } else {
    // The quick window test is prepared only for faces large enough to merit a tree; in small ones
    // each triangle goes straight to the full test.
    if (QORVizFaceTree::IsWorthwhile(view)) window = GetReach();
    ForEachTriangle(view, test, endElement);
  }
  // The normals belong to this mesh alone, so the pointer must not outlast it.
  _vertexNormals = nullptr;
  if (hit) AddPickPath();
}

bool QORPickingRender::MeetsNone(const Mesh& mesh) const {
  const auto isMissed = [&](size_t a, size_t b, size_t c, int) {
    // Here true means missed, so the walk stops at the first triangle that is met. The range check
    // has to stand first, as it keeps Meets from reading outside the buffer; such triangles count
    // as missed, just as PickFace skips them.
    return std::max({a, b, c}) > mesh.count - 3 || !Meets(mesh.vertices, a, b, c);
  };
  return ForEachTriangle(mesh.view, isMissed, [] {});
}

void QORPickingRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  QORVizVertexBuffer* const outer = SetCurrentVertexBuffer(gp.GetVertexBuffer());
  int owned = 0;
  QORViz3DEdge* const edge = gp.GetVizPrimitive(owned);
  DrawQORViz3DEdge(edge);
  if (owned) edge->Release();
  SetCurrentVertexBuffer(outer);
}

// Tests all elements of a line or marker, and records each, or else the nearest; of several at one depth the
// first one.
void QORPickingRender::PickElements(int count, bool recordsEach, auto pick, auto record) {
  int nearest = -1, last = -1;
  std::vector<int> hits;
  // The first pass runs with this switched off; the answer decides whether hits are kept for a
  // second pass.
  const bool looksForFront = LookForFront(false);
  for (int i = 0; i < count; ++i) {
    // The depth before the test is compared with the depth after it. If three hits leave the path
    // at depths 5, 3 and 3, the second becomes the nearest and the third, not being less, does not
    // replace it.
    const float known = _current_path->GetDeep();
    if (!pick(i)) continue;
    // With each hit recorded on its own, `nearest` stays at -1 and the function ends after the
    // loop.
    if (recordsEach) {
      record(i);
      continue;
    }
    if (nearest < 0 || _current_path->GetDeep() < known) nearest = i;
    last = i;
    if (looksForFront) hits.push_back(i);
  }
  if (nearest < 0) return;
  // A later hit on another element may have left its own data in the path. The path is cleared and
  // the nearest element tested again, so that `record` works on that element's data.
  if (nearest != last && !TestsAllElements()) {
    ForgetHit(*_current_path);
    pick(nearest);
  }
  record(nearest);
  // One hit has no rival, and without the search for the front the list is empty. Otherwise all
  // hits are tested again with the search on, the nearest is recorded once more, and the search is
  // switched off.
  if (hits.size() < 2) return;
  LookForFront(true);
  for (const int i : hits) pick(i);
  record(nearest);
  LookForFront(false);
}

// Most segments and triangles need no test of their own.
std::optional<QORWindowReach> QORPickingRender::GetReach() const {
  // An empty result only means that there is no quick test: callers then give each element the
  // full one.
  if (IsOnSheet() || LooksBeyondWindow() || JudgesWholeElements()) return {};
  const Trap& trap = GetTrap();
  if (trap.flattening || trap.window.GetNbPlanes() < 6) return {};
  return QORWindowReach(trap.window);
}

template <class GetPoint>
void QORPickingRender::PickPolyline(int count, bool closed, GetPoint getPoint) {
  // Four points make 4 segments when closed, the last from point 3 back to point 0, and 3 when
  // open. An open line of no points gives -1, and the loop in PickElements does not run.
  const int segments = closed ? count : count - 1;
  const auto neighbour = [&](int i) -> const float* {
    // Adding `count` first keeps the remainder from being negative: for -1 among 4 points it gives
    // 3.
    if (closed) return getPoint((i + count) % count);
    return i >= 0 && i < count ? getPoint(i) : nullptr;
  };
  std::optional<QORWindowReach> window = GetReach();
  const auto pick = [&](int i) {
    const float *const a = getPoint(i), *const b = neighbour(i + 1);
    // All segments pass 0 as their number because the polyline counts as one element; separate
    // segments in PickLines are numbered from 1.
    return a && b && !(window && window->IsOutside(a, b)) && PickLine3D(a, b, 1, nullptr, 0);
  };
  const auto record = [&](int i) {
    if (!TestsAllElements())
      SetPickPathLineNormal(getPoint(i), neighbour(i + 1), neighbour(i - 1), neighbour(i + 2));
    RecordLine();
  };
  PickElements(segments, false, pick, record);
}

void QORPickingRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  const QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  const float* const vertices = buffer ? buffer->GetVerticesReadOnly() : nullptr;
  if (_skipDepth || !vertices || !edge) return;
  const void* indices;
  unsigned count, type;
  edge->GetReadOnly(indices, count, type, 0);
  if (!indices) return;
  const Vertices points{vertices, 3 * size_t{buffer->GetNumberOfVertices()},
                        Indices{indices, type, edge->IsPacked() != 0}};
  const int last = static_cast<int>(count) - 1;
  // The edge is walked from its end: with 4 points, segment 0 runs from point 3 to point 2. As
  // PickElements keeps the first of equals, a tie goes to the segment nearer the end.
  if (!IsOnSheet()) PickPolyline(last + 1, false, [&](int i) { return points(last - i); });
}

void QORPickingRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  float* vertices;
  void* indices;
  unsigned vertexCount, count, type;
  unsigned char packed;
  gp.GetVertices(vertices, vertexCount);
  gp.GetIndices(indices, count, packed, type);
  if (_skipDepth || !vertices || !indices) return;
  PickIndexedLine(static_cast<int>(count), gp.GetLineType(),
                  Vertices{vertices, 3 * size_t{vertexCount}, Indices{indices, type, packed != 0}});
}

void QORPickingRender::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  Draw3DIndexedLine(gp);
}

// Lines and markers.

template <class GetPoint>
void QORPickingRender::PickLines(int count, int kind, GetPoint getPoint) {
  if (_skipDepth || count < 2) return;
  // Kind 0 means separate segments, 1 an open polyline, and 2 or more a closed one. The check
  // above also keeps a closed line from dividing by a count of zero.
  if (kind != 0) return PickPolyline(count, kind >= 2, getPoint);
  std::optional<QORWindowReach> window = GetReach();
  const auto pick = [&](int i) {
    // Points are taken in pairs, so 7 points make 3 segments and the last point is left out.
    const float *const a = getPoint(2 * i), *const b = getPoint(2 * i + 1);
    return a && b && !(window && window->IsOutside(a, b)) && PickLine3D(a, b, 1, nullptr, i + 1);
  };
  const auto record = [this](int) {
    if (!TestsAllElements()) _current_path->SetNormal(QORMathDirectionf(1, 0, 0));
    RecordLine();
  };
  PickElements(count / 2, _subSubElementsMode & Segments && !TestsAllElements(), pick, record);
}

void QORPickingRender::PickIndexedLine(int count, int kind,
                                       const std::function<const float*(int)>& getPoint) {
  // Passes a reference, as the callable is handed on by value and a std::function would be copied
  // each time. It is used only during this call.
  PickLines(count, kind, std::cref(getPoint));
}

void QORPickingRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) {
  if (points) PickLines(count, kind, [points](int i) { return points + 3 * size_t(i); });
}

void QORPickingRender::DrawQORViz3DLine(QORViz3DLine* line) {
  if (!line) return;
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
  ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(kind), TessNone);
}

void QORPickingRender::ImmediateDraw3DMarker(const float* points, int count, QORSymbolType) {
  const int kind = _depthTestKind == QORVizDefaultElements ? 1 : 0;
  const auto pick = [&](int i) { return PickPoint3D(points + 3 * size_t(i), 0, nullptr, i + 1); };
  const auto record = [this, kind](int) { AddPickPath(kind); };
  // Without points the count becomes 0, so `pick` never computes an address from null.
  PickElements(points ? count : 0, _subSubElementsMode & Points && !TestsAllElements(), pick, record);
}

void QORPickingRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  if (!marker) return;
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  ImmediateDraw3DMarker(points, count, symbol);
}

void QORPickingRender::DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) {
  const QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  if (!marker || !buffer) return;
  unsigned index;
  QORSymbolType symbol;
  marker->Get(index, &symbol);
  // The index is checked before it becomes an address. The marker is then drawn as a single point,
  // so its element number is 1 whatever its index.
  if (index < buffer->GetNumberOfVertices())
    ImmediateDraw3DMarker(buffer->GetVerticesReadOnly() + 3 * size_t{index}, 1, symbol);
}

// Dynamic primitives draw themselves for the window of their viewpoint, which may be a part of the picture.

template <class Primitive>
void QORPickingRender::PickDynamic(Primitive& primitive) {
  QORViewpoint* const viewpoint = GetViewpoint();
  if (_skipDepth || !viewpoint) return;
  const float width = _width, height = _height;
  // The size of the picture is taken before the width and height are changed below.
  const QORMathVector2Df outer = std::exchange(_dynamicPrimitiveWindow, GetPictureSize());
  int x, y, ownWidth, ownHeight;
  viewpoint->GetGLViewport(x, y, ownWidth, ownHeight);
  // A viewport without area leaves the size of the picture in force.
  if (ownWidth >= 1 && ownHeight >= 1) {
    _width = static_cast<float>(ownWidth);
    _height = static_cast<float>(ownHeight);
  }
  // The primitive draws back into this render, which may lead here again; each call puts back the
  // values that it found.
  primitive.ImmediateDraw(*this, viewpoint, GetViewport());
  _width = width;
  _height = height;
  _dynamicPrimitiveWindow = outer;
}

void QORPickingRender::DrawDynamicGP(QORDynamicGP& gp) {
  PickDynamic(gp);
}

void QORPickingRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  PickDynamic(primitive);
}
