/*
 * Turns what primitives draw into plain faces, lines and markers that can be read without a view.
 * QORListShown draws a primitive into a Catcher, a render that converts what it is given with the
 * makers here, moves it by the current matrix and sorts it into surfaces, lines and markers. Join
 * then leaves at most one primitive of each sort. The makers for packed forms, VisPrimitives and
 * moved copies also work on their own.
 */
#include "primitives/QORMadePrimitives.h"

#include <array>
#include <string>

#include "System/QORNewOrThrow.h"
#include "System/QORReportOnce.h"
#include "base/QORVizMetaClass.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORToMatrix.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DEdgeIndicesIterator.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DIndexedLineGPIterator.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORMeshArrays.h"
#include "primitives/VisBufferRuns.h"
#include "primitives/VisPrimitive.h"
#include "render/QORRender.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/QORFallbackSupport.h"

namespace {

using Made = QORHolder<QORGraphicPrimitive>;

// The vector holds x, y and z in turn, so nine floats make three points. They are copied because
// callers pass temporary vectors.
Made MakeLine(const std::vector<float>& points, int kind) {
  return Made(
      QORNewOrThrow<QOR3DLineGP>(points.data(), static_cast<int>(points.size() / 3), QORCopyPoints, kind));
}

// The makers here set no identifier, so whatever stands in for a source primitive must pass
// through this to stay recognisable.
Made WithIdentifierOf(const QORGraphicPrimitive& source, Made made) {
  made->SetZRWId(source.GetZRWId());
  return made;
}

Made MakeMarker(const std::vector<float>& points, QORSymbolType symbol) {
  return Made(QORNewOrThrow<QOR3DMarkerGP>(points.data(), static_cast<int>(points.size() / 3), symbol,
                                           QORCopyPoints));
}

Made MakeLine(const QOR3DEdgeGP& edge) {
  int owned;
  QORViz3DEdge* const packed = edge.GetVizPrimitive(owned);
  return packed ? QORMakePrimitive(*packed, edge.GetVertexBuffer()) : nullptr;
}

// Calls with the two ends of each segment.
void ForEachSegment(unsigned count, int kind, auto&& add) {
  // Four points give 0-1, 1-2, 2-3 when open, also 3-0 when closed, and 0-1, 2-3 as separate
  // segments. The modulo leads the last step back to 0. With no points nothing is called, and an
  // odd last point of separate segments is dropped.
  const unsigned end = kind == QORLineClosed ? count + 1 : count, step = kind == QORLineSegments ? 2 : 1;
  for (unsigned i = 1; i < end; i += step) add(i - 1, i % count);
}

// Offsets of floats; normals are those of all vertices, one for all, or none.
struct Faces {
  // The face copies the arrays, so this object may go afterwards.
  Made Make() const {
    const auto size = [](const auto& array) { return static_cast<int>(array.size()); };
    return Made(QORNewOrThrow<QOR3DFaceGP>(
        vertices.data(), size(vertices), normals.data(), size(normals), triangles.data(), size(triangles) / 3,
        strips.data(), size(stripLengths), stripLengths.data(), fans.data(), size(fanLengths),
        fanLengths.data(), nullptr, 3, QORCopyArrays, nullptr, nullptr));
  }

  std::vector<float> vertices, normals;
  // Offsets are three times the vertex number: vertex 2 starts at float 6. Strips lie one after
  // the other, and the lengths tell where each one ends; the same holds for fans.
  std::vector<int> triangles, strips, stripLengths, fans, fanLengths;
};

// Reads the index sets of a primitive, whose positions are known.
class VisPrimitiveReader {
 public:
  explicit VisPrimitiveReader(const VisPrimitive& primitive) {
    VisVerticesDescription* vertices = nullptr;
    primitive.GetVerticesDescription(vertices);
    // Releases the description on each way out, the early return included.
    const QORHolder<VisVerticesDescription> held(vertices);
    // Without positions nothing is read, and Make then returns an empty list.
    if (!vertices || !VisCopyVectors(*vertices, VisVertexComponent_Position, _faces.vertices)) return;
    VisCopyVectors(*vertices, VisVertexComponent_Normal, _faces.normals);
    // Normals are kept only when there is one for each vertex.
    if (_faces.normals.size() != _faces.vertices.size()) _faces.normals.clear();
    VisForEachIndexSet(primitive, [&](unsigned, VisIndicesDescription* indices, unsigned drawType) {
      if (VisIndexRun run; run.Read(indices, static_cast<unsigned>(_faces.vertices.size() / 3)))
        run.ForEachStrip(drawType,
                         [&](unsigned first, unsigned length) { Add(drawType, run, first, length); });
      return true;
    });
  }

  // Gives three primitives at most, however many index sets there were. Points get the symbol DOT.
  std::vector<Made> Make() const {
    std::vector<Made> made;
    if (!_faces.triangles.empty() || !_faces.strips.empty() || !_faces.fans.empty())
      made.push_back(_faces.Make());
    if (!_segments.empty()) made.push_back(MakeLine(_segments, QORLineSegments));
    if (!_points.empty()) made.push_back(MakeMarker(_points, DOT));
    return made;
  }

 private:
  void Add(unsigned drawType, const VisIndexRun& run, unsigned first, unsigned length) {
    // Widened before the multiplication, so that a large index cannot overflow 32 bits.
    const auto offset = [&](unsigned i) { return size_t{3} * run[first + i]; };
    const auto append = [&](std::vector<int>& offsets) {
      for (unsigned i = 0; i < length; ++i) offsets.push_back(static_cast<int>(offset(i)));
    };
    const auto addPoint = [&](std::vector<float>& points, unsigned i) {
      const float* const point = _faces.vertices.data() + offset(i);
      points.insert(points.end(), point, point + 3);
    };
    // Lines and points fetch their positions at once, so they leave out indices beyond the last
    // vertex.
    const auto isThere = [&](unsigned i) { return offset(i) < _faces.vertices.size(); };
    if (drawType == VisDrawType_Triangles) {
      // Drops an unfinished last triangle: 8 indices become 6. The lambda append holds length by
      // reference and sees the shorter value.
      length -= length % 3;
      append(_faces.triangles);
    } else if (drawType & VisDrawTypeMask_Triangles) {
      const bool isFan = drawType & (VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart);
      // Fewer than three indices make no triangle; returning here keeps the offsets and the
      // lengths in step.
      if (length < 3) return;
      append(isFan ? _faces.fans : _faces.strips);
      (isFan ? _faces.fanLengths : _faces.stripLengths).push_back(static_cast<int>(length));
    } else if (drawType & VisDrawTypeMask_Lines) {
      const bool isLoop = drawType & (VisDrawType_LineLoop | VisDrawType_LineLoopRestart);
      const int kind = isLoop ? QORLineClosed : drawType == VisDrawType_Lines ? QORLineSegments : QORLineOpen;
      // Strips and loops are split into segments, so that lines of different index sets fit into
      // one primitive without being joined to each other. A segment that lacks an end is left out
      // whole.
      ForEachSegment(length, kind, [&](unsigned from, unsigned to) {
        if (!isThere(from) || !isThere(to)) return;
        addPoint(_segments, from);
        addPoint(_segments, to);
      });
    } else {
      for (unsigned i = 0; i < length; ++i)
        if (isThere(i)) addPoint(_points, i);
    }
  }

  Faces _faces;
  std::vector<float> _segments, _points;
};

// The count is in points, not floats. Results are appended, so out may already hold others.
void AddMoved(std::vector<float>& out, const float* points, size_t count, const QOR4x4Matrix& matrix) {
  for (const float* const end = points + 3 * count; points < end; points += 3) {
    const QORMathPointf moved(matrix * QORMathPoint(points));
    out.insert(out.end(), {moved.x, moved.y, moved.z});
  }
}

// As separate triangles.
Faces MoveMesh(const QOR3DBoundingGP& gp, const QOR4x4Matrix& matrix) {
  const QORMeshOfPrimitive mesh(gp);
  Faces moved;
  if (mesh.vertices) AddMoved(moved.vertices, mesh.vertices, mesh.vertexFloats / 3, matrix);
  // A negative determinant means that the matrix mirrors, as a scale of -1 along x does. Triangle
  // 0, 1, 2 then becomes 0, 2, 1, which keeps its front in front.
  const bool isMirrored = matrix.GetDeterminant() < 0;
  mesh.GetView().ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
    if (isMirrored) std::swap(b, c);
    for (const unsigned vertex : {a, b, c}) moved.triangles.push_back(static_cast<int>(3 * vertex));
  });
  // Works for one normal per vertex and for a single one, which stays single. Normals have their
  // own way of moving, since under an uneven scale they would not stay perpendicular if moved like
  // points.
  for (int i = 0; mesh.normals && i + 2 < mesh.normalFloats; i += 3) {
    const float* const n = mesh.normals + i;
    const QORMathDirectionf normal(QORMathDirection(QORMoveNormal(matrix, {n[0], n[1], n[2]})));
    moved.normals.insert(moved.normals.end(), {normal.x, normal.y, normal.z});
  }
  return moved;
}

// The cast is unchecked: parts must be bounding primitives, which Catch ensures by its sorting.
Made JoinSurfaces(const std::vector<Made>& parts) {
  Faces all;
  for (const Made& part : parts) {
    // Called for its separate triangles rather than for a move; strips and fans of several parts
    // need no joining that way.
    const Faces more = MoveMesh(static_cast<const QOR3DBoundingGP&>(*part), {});
    // Shifts the offsets of this part behind the vertices gathered so far: after a part of 4
    // vertices they start at 12.
    const int first = static_cast<int>(all.vertices.size());
    for (const int offset : more.triangles) all.triangles.push_back(first + offset);
    all.vertices.insert(all.vertices.end(), more.vertices.begin(), more.vertices.end());
    // A single normal is repeated for each vertex of its part, for the joined face needs one per
    // vertex.
    const size_t copies = more.normals.size() == 3 ? more.vertices.size() / 3 : 1;
    for (size_t i = 0; i < copies; ++i)
      all.normals.insert(all.normals.end(), more.normals.begin(), more.normals.end());
  }
  // One part without normals is enough to make the sizes differ; then the whole face goes without.
  if (all.normals.size() != all.vertices.size()) all.normals.clear();
  return all.Make();
}

Made JoinLines(const std::vector<Made>& parts) {
  std::vector<float> segments;
  for (const Made& part : parts) {
    const float* points;
    int count, kind;
    static_cast<const QOR3DLineGP&>(*part).GetReadOnly(&points, &count, &kind);
    // Parts may be open, closed or separate segments; the last is the only kind that can hold them
    // all in one line.
    ForEachSegment(static_cast<unsigned>(count), kind, [&](unsigned from, unsigned to) {
      for (const unsigned end : {from, to})
        segments.insert(segments.end(), points + size_t{3} * end, points + size_t{3} * end + 3);
    });
  }
  return MakeLine(segments, QORLineSegments);
}

Made JoinMarkers(const std::vector<Made>& parts) {
  std::vector<float> all;
  for (const Made& part : parts) {
    const float* points;
    int count;
    QORSymbolType unused;
    static_cast<const QOR3DMarkerGP&>(*part).GetReadOnly(&points, &count, &unused);
    all.insert(all.end(), points, points + size_t{3} * count);
  }
  // The first part decides the symbol for all, so the list must not be empty. Join calls this with
  // two parts or more.
  return MakeMarker(all, static_cast<const QOR3DMarkerGP&>(*parts[0]).GetSymbolType());
}

bool IsArcInModel(const QORGraphicPrimitive& gp) {
  const auto* const arc = QORSysDynamicCast<QOR3DArcEllipseGP>(&gp);
  // Such an arc keeps its shape in every view and is read, although it is a dynamic primitive.
  return arc && !arc->IsFixed();
}

// Keeps what a primitive draws, in the frame of that primitive.
class Catcher final : public QORRender {
 public:
  Catcher() : QORRender(QORFallbackSupport::GetInstance()) {}

  std::vector<Made> Join(const QORGraphicPrimitive& source) const {
    // The order must match that of _caught: surfaces, lines, markers.
    constexpr Made (*joins[])(const std::vector<Made>&) = {JoinSurfaces, JoinLines, JoinMarkers};
    std::vector<Made> joined;
    for (size_t kind = 0; kind < _caught.size(); ++kind) {
      const std::vector<Made>& parts = _caught[kind];
      // A single part is handed out as it is, with its own identifier. It may be the source itself
      // and not a copy, so the receiver must not change it.
      if (parts.size() == 1) joined.push_back(QORHold(parts[0].get()));
      if (parts.size() > 1) joined.push_back(WithIdentifierOf(source, joins[kind](parts)));
    }
    return joined;
  }
  // Whether anything was drawn that is known here, if only as something that readers don't get.
  bool HasMet() const { return _hasMet; }

  QORRender* PushMatrix(QOR4x4Matrix& matrix) override {
    // An entry holds the whole product down to its level, so Catch needs just the last one and
    // PopMatrix merely drops it.
    _places.push_back(_places.empty() ? matrix : matrix * _places.back());
    return this;
  }
  QORRender* PushMatrix(QOR3x3Matrix&) override {
    // The matrix has no effect here, but an entry is pushed all the same, for PopMatrix removes
    // one without asking which sort it was.
    _places.push_back(_places.empty() ? QOR4x4Matrix() : _places.back());
    return this;
  }
  void PopMatrix(QORRender*) override { _places.pop_back(); }

  void Draw3DFace(QOR3DFaceGP& gp) override { CatchGP(gp); }
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override { CatchGP(gp); }
  void Draw3DCylinder(QOR3DCylinderGP& gp, int) override { CatchGP(gp); }
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override { CatchGP(gp); }
  void Draw3DLine(QOR3DLineGP& gp) override { CatchGP(gp); }
  void Draw3DMarker(QOR3DMarkerGP& gp) override { CatchGP(gp); }
  void Draw3DEdge(QOR3DEdgeGP& gp) override { Catch(MakeLine(gp)); }
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override {
    float* vertices;
    unsigned count;
    gp.GetVertices(vertices, count);
    const QOR3DIndexedLineGPIterator indices(&gp);
    std::vector<float> points;
    // Null vertices end the loop at once, and indices beyond the last vertex are skipped.
    for (unsigned i = 0; vertices && i < indices.GetNbIndices(); ++i) {
      if (const size_t vertex = indices.GetIndex(i); vertex < count)
        points.insert(points.end(), vertices + 3 * vertex, vertices + 3 * vertex + 3);
    }
    // Passing null still counts as met, so an empty line does not lead to a report.
    Catch(points.empty() ? nullptr : WithIdentifierOf(gp, MakeLine(points, gp.GetLineType())));
  }
  void Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) override { Draw3DIndexedLine(gp); }
  void ImmediateDraw3DLine(const float* line, int count, int kind, TessFlag) override {
    // Copied, since the array belongs to the caller and may not last longer than the call.
    Catch(MakeLine({line, line + size_t{3} * count}, kind));
  }
  void DrawQORViz3DFace(QORViz3DFace* face) override { CatchPacked(face); }
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override { CatchPacked(edge); }
  void DrawQORViz3DLine(QORViz3DLine* line) override { CatchPacked(line); }
  void DrawQORViz3DMarker(QORViz3DMarker* marker) override { CatchPacked(marker); }
  void DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) override { CatchPacked(marker); }
  void DrawVisPrimitive(VisPrimitive& primitive) override {
    // A primitive that yields nothing makes no call of Catch and so does not count as met.
    for (Made& made : QORMakePrimitives(primitive)) Catch(std::move(made));
  }
  void DrawLightSource(QOR3DLightSourceGP&) override { _hasMet = true; }
  void DrawDynamicGP(QORDynamicGP& gp) override {
    _hasMet = true;
    // The arc draws its pieces back into this render, which catches them like any others.
    if (IsArcInModel(gp)) gp.ImmediateDraw(*this, nullptr, nullptr);
  }

 private:
  void CatchGP(QORGraphicPrimitive& gp) { Catch(QORHold(&gp)); }
  void CatchPacked(QORVizPrimitive* packed) {
    if (packed) Catch(QORMakePrimitive(*packed, GetCurrentVertexBuffer()));
  }
  void Catch(Made made) {
    // Set before the test for null: what is known but cannot be converted must not be reported as
    // unknown.
    _hasMet = true;
    // Makes a moved copy, so the primitive that was drawn stays untouched. Without a matrix the
    // primitive itself is kept.
    if (made && !_places.empty()) made = QORMakeMoved(*made, _places.back());
    if (!made) return;
    // Whatever is neither bounding nor point counts as a line. The join functions cast according
    // to this choice, so a new kind needs a place of its own here.
    const int kind = made->IsAKindOf(QORVizMetaBounding) ? 0 : made->IsAKindOf(QORVizMetaPoint) ? 2 : 1;
    _caught[kind].push_back(std::move(made));
  }

  std::array<std::vector<Made>, 3> _caught;  // surfaces, lines, markers
  std::vector<QOR4x4Matrix> _places;
  bool _hasMet = false;
};

}  // namespace

QORHolder<QORGraphicPrimitive> QORMakePrimitive(QORVizPrimitive& packed, QORVizVertexBuffer* buffer) {
  const float* points = nullptr;
  QORSymbolType symbol;
  if (auto* const face = dynamic_cast<QORViz3DFace*>(&packed)) {
    // A buffer of the packed form itself goes before the one passed in. With neither, a face
    // cannot be made and the result is null.
    if (face->GetVertexBuffer()) buffer = face->GetVertexBuffer();
    return Made(buffer ? QORNewOrThrow<QOR3DFaceGP>(buffer, QORNewOrThrow<QORViz3DFace>(*face)) : nullptr);
  }
  if (const auto* const line = dynamic_cast<QORViz3DLine*>(&packed)) {
    unsigned count, kind;
    line->GetReadOnly(&points, &count, &kind);
    // A closed line of two points would run 0-1 and back 1-0 over the same segment, so it is made
    // open.
    return Made(QORNewOrThrow<QOR3DLineGP>(points, static_cast<int>(count), QORCopyPoints,
                                           count == 2 ? QORLineOpen : static_cast<int>(kind)));
  }
  if (const auto* const marker = dynamic_cast<QORViz3DMarker*>(&packed)) {
    int count;
    marker->GetReadOnly(&points, &count, &symbol);
    return Made(QORNewOrThrow<QOR3DMarkerGP>(points, count, symbol, QORCopyPoints));
  }
  std::vector<float> corners;
  // Holds buffer by reference, so the edge's own buffer, set further down, is the one it reads. A
  // missing buffer or a vertex out of range adds nothing.
  const auto add = [&](unsigned vertex) {
    const float* const all = buffer ? buffer->GetVerticesReadOnly() : nullptr;
    if (all && vertex < buffer->GetNumberOfVertices())
      corners.insert(corners.end(), all + size_t{3} * vertex, all + size_t{3} * vertex + 3);
  };
  if (auto* const edge = dynamic_cast<QORViz3DEdge*>(&packed)) {
    if (edge->GetVertexBuffer()) buffer = edge->GetVertexBuffer();
    const QORViz3DEdgeIndicesIterator indices(edge);
    for (unsigned i = 0; i < indices.GetNbIndices(); ++i) add(indices.GetIndex(i));
    // An edge becomes a line with its own copy of the points, no longer tied to the buffer.
    return corners.empty() ? nullptr : MakeLine(corners, QORLineOpen);
  }
  const auto* const marker = dynamic_cast<QORVizIndexed3DMarker*>(&packed);
  if (!marker) return nullptr;
  unsigned vertex;
  marker->Get(vertex, &symbol);
  add(vertex);
  return corners.empty() ? nullptr : MakeMarker(corners, symbol);
}

std::vector<QORHolder<QORGraphicPrimitive>> QORMakePrimitives(const VisPrimitive& primitive) {
  return VisPrimitiveReader(primitive).Make();
}

bool QORIsReadable(const QORGraphicPrimitive& gp) {
  // Asks the kind only and draws nothing, so it costs far less than QORListShown.
  const QORVizMetaClass& kind = gp.MetaClass();
  return kind.IsAKindOf(QORVizMetaBounding) || kind.IsAKindOf(QORVizMetaEdge) ||
         kind.IsAKindOf(QORVizMetaCurve) || kind.IsAKindOf(QORVizMetaPoint);
}

std::vector<QORHolder<QORGraphicPrimitive>> QORListShown(const QORGraphicPrimitive& gp) {
  // Dynamic primitives other than arcs in the model have no shape without a view, and 2D ones are
  // left out as well; both give an empty list.
  const bool dependsOnView = QORSysDynamicCast<QORDynamicGP>(&gp) && !IsArcInModel(gp);
  if (dependsOnView || gp.IsAKindOf(QORVizMeta2DPrimitive)) return {};
  // Draw is not const, though the primitive is only read here.
  auto& drawn = const_cast<QORGraphicPrimitive&>(gp);
  Catcher catcher;
  drawn.Draw(catcher);
  // Reports only when nothing known was drawn although the primitive says that there is something
  // of interest. DetailCulling is not asked otherwise.
  if (!catcher.HasMet() && drawn.DetailCulling(&catcher)) QORReportUnread(gp.IsA());
  return catcher.Join(gp);
}

void QORReportUnread(const char* className) {
  QORReportOnce("Readers of geometry don't get all that objects of this class show", __FILE__, __LINE__,
                className);
}

QORHolder<QORGraphicPrimitive> QORMakeMoved(const QORGraphicPrimitive& gp, const QOR4x4Matrix& matrix) {
  // The face gets separate triangles even if the source had strips or fans, and cylinders and
  // pipes become faces, too.
  if (const auto* const mesh = dynamic_cast<const QOR3DBoundingGP*>(&gp))
    return WithIdentifierOf(gp, MoveMesh(*mesh, matrix).Make());
  if (const auto* const edge = dynamic_cast<const QOR3DEdgeGP*>(&gp)) {
    const Made line = MakeLine(*edge);
    // Calls itself once with the line made from the edge. That line has no identifier of the edge,
    // so it is set on the result.
    return line ? WithIdentifierOf(gp, QORMakeMoved(*line, matrix)) : nullptr;
  }
  const float* points;
  std::vector<float> moved;
  int count;
  if (const auto* const line = dynamic_cast<const QOR3DLineGP*>(&gp)) {
    int kind;
    line->GetReadOnly(&points, &count, &kind);
    AddMoved(moved, points, static_cast<size_t>(count), matrix);
    // Only the points move; the kind stays, so a closed line remains closed.
    return WithIdentifierOf(gp, MakeLine(moved, kind));
  }
  const auto* const marker = dynamic_cast<const QOR3DMarkerGP*>(&gp);
  // Other primitives cannot be moved and give null, which Catch then leaves out.
  if (!marker) return nullptr;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  AddMoved(moved, points, static_cast<size_t>(count), matrix);
  return WithIdentifierOf(gp, MakeMarker(moved, symbol));
}
