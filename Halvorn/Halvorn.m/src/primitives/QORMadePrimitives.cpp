#include "primitives/QORMadePrimitives.h"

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
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DIndexedLineGPIterator.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORMeshArrays.h"
#include "primitives/VisBufferRuns.h"
#include "primitives/VisPrimitive.h"
#include "render/QORRender.h"
#include "support/QORFallbackSupport.h"

namespace {

using Made = QORHolder<QORGraphicPrimitive>;

Made MakeLine(const std::vector<float>& points, int kind) {
  return Made(new QOR3DLineGP(points.data(), static_cast<int>(points.size() / 3), QORCopyPoints, kind));
}

Made WithIdentifierOf(const QORGraphicPrimitive& source, Made made) {
  made->SetZRWId(source.GetZRWId());
  return made;
}

Made MakeMarker(const std::vector<float>& points, QORSymbolType symbol) {
  return Made(new QOR3DMarkerGP(points.data(), static_cast<int>(points.size() / 3), symbol, QORCopyPoints));
}

// Offsets of floats; normals are those of all vertices, one for all, or none.
struct Faces {
  Made Make() const {
    const auto size = [](const auto& array) { return static_cast<int>(array.size()); };
    return Made(new QOR3DFaceGP(vertices.data(), size(vertices), normals.data(), size(normals),
                                triangles.data(), size(triangles) / 3, strips.data(), size(stripLengths),
                                stripLengths.data(), fans.data(), size(fanLengths), fanLengths.data(),
                                nullptr, 3, QORCopyArrays, nullptr, nullptr));
  }

  std::vector<float> vertices, normals;
  std::vector<int> triangles, strips, stripLengths, fans, fanLengths;
};

// Reads the index sets of a primitive, whose positions are known.
class VisPrimitiveReader {
 public:
  explicit VisPrimitiveReader(const VisPrimitive& primitive) {
    VisVerticesDescription* vertices = nullptr;
    primitive.GetVerticesDescription(vertices);
    const QORHolder<VisVerticesDescription> held(vertices);
    if (!vertices || !VisCopyVectors(*vertices, VisVertexComponent_Position, _faces.vertices)) return;
    VisCopyVectors(*vertices, VisVertexComponent_Normal, _faces.normals);
    if (_faces.normals.size() != _faces.vertices.size()) _faces.normals.clear();
    VisForEachIndexSet(primitive, [&](unsigned, VisIndicesDescription* indices, unsigned drawType) {
      if (VisIndexRun run; run.Read(indices, static_cast<unsigned>(_faces.vertices.size() / 3)))
        run.ForEachStrip(drawType,
                         [&](unsigned first, unsigned length) { Add(drawType, run, first, length); });
      return true;
    });
  }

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
    const auto offset = [&](unsigned i) { return size_t{3} * run[first + i]; };
    const auto append = [&](std::vector<int>& offsets) {
      for (unsigned i = 0; i < length; ++i) offsets.push_back(static_cast<int>(offset(i)));
    };
    const auto addPoint = [&](std::vector<float>& points, unsigned i) {
      const float* const point = _faces.vertices.data() + offset(i);
      points.insert(points.end(), point, point + 3);
    };
    const auto isThere = [&](unsigned i) { return offset(i) < _faces.vertices.size(); };
    if (drawType == VisDrawType_Triangles) {
      length -= length % 3;
      append(_faces.triangles);
    } else if (drawType & VisDrawTypeMask_Triangles) {
      const bool isFan = drawType & (VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart);
      if (length < 3) return;
      append(isFan ? _faces.fans : _faces.strips);
      (isFan ? _faces.fanLengths : _faces.stripLengths).push_back(static_cast<int>(length));
    } else if (drawType & VisDrawTypeMask_Lines) {
      const bool isLoop = drawType & (VisDrawType_LineLoop | VisDrawType_LineLoopRestart);
      const unsigned end = isLoop ? length + 1 : length, step = drawType == VisDrawType_Lines ? 2 : 1;
      for (unsigned i = 1; i < end; i += step) {
        if (!isThere(i - 1) || !isThere(i % length)) continue;
        addPoint(_segments, i - 1);
        addPoint(_segments, i % length);
      }
    } else {
      for (unsigned i = 0; i < length; ++i)
        if (isThere(i)) addPoint(_points, i);
    }
  }

  Faces _faces;
  std::vector<float> _segments, _points;
};

// What a primitive draws by itself, as one line.
class LineCatcher final : public QORRender {
 public:
  LineCatcher() : QORRender(QORFallbackSupport::GetInstance()) {}

  void ImmediateDraw3DLine(const float* line, int count, int kind, TessFlag) override {
    points.assign(line, line + size_t{3} * count);
    this->kind = kind;
  }

  std::vector<float> points;
  int kind = QORLineOpen;
};

void AddMoved(std::vector<float>& out, const float* points, size_t count, const QOR4x4Matrix& matrix) {
  for (const float* const end = points + 3 * count; points < end; points += 3) {
    const QORMathPointf moved(matrix * QORMathPoint(points));
    out.insert(out.end(), {moved.x, moved.y, moved.z});
  }
}

Made MoveMesh(const QOR3DBoundingGP& gp, const QOR4x4Matrix& matrix) {
  const QORMeshOfPrimitive mesh(gp);
  Faces moved;
  if (mesh.vertices) AddMoved(moved.vertices, mesh.vertices, mesh.vertexFloats / 3, matrix);
  const bool isMirrored = matrix.GetDeterminant() < 0;
  mesh.GetView().ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
    if (isMirrored) std::swap(b, c);
    for (const unsigned vertex : {a, b, c}) moved.triangles.push_back(static_cast<int>(3 * vertex));
  });
  for (int i = 0; mesh.normals && i + 2 < mesh.normalFloats; i += 3) {
    const float* const n = mesh.normals + i;
    const QORMathDirectionf normal(QORMathDirection(QORMoveNormal(matrix, {n[0], n[1], n[2]})));
    moved.normals.insert(moved.normals.end(), {normal.x, normal.y, normal.z});
  }
  return moved.Make();
}

}  // namespace

QORHolder<QORGraphicPrimitive> QORMakePrimitive(QORVizPrimitive& packed, QORVizVertexBuffer* buffer) {
  const float* points = nullptr;
  QORSymbolType symbol;
  if (auto* const face = dynamic_cast<QORViz3DFace*>(&packed)) {
    if (face->GetVertexBuffer()) buffer = face->GetVertexBuffer();
    return Made(buffer ? new QOR3DFaceGP(buffer, new QORViz3DFace(*face)) : nullptr);
  }
  if (const auto* const line = dynamic_cast<QORViz3DLine*>(&packed)) {
    unsigned count, kind;
    line->GetReadOnly(&points, &count, &kind);
    return Made(new QOR3DLineGP(points, static_cast<int>(count), QORCopyPoints,
                                count == 2 ? QORLineOpen : static_cast<int>(kind)));
  }
  if (const auto* const marker = dynamic_cast<QORViz3DMarker*>(&packed)) {
    int count;
    marker->GetReadOnly(&points, &count, &symbol);
    return Made(new QOR3DMarkerGP(points, count, symbol, QORCopyPoints));
  }
  std::vector<float> corners;
  const auto add = [&](unsigned vertex) {
    const float* const all = buffer ? buffer->GetVerticesReadOnly() : nullptr;
    if (all && vertex < buffer->GetNumberOfVertices())
      corners.insert(corners.end(), all + size_t{3} * vertex, all + size_t{3} * vertex + 3);
  };
  if (auto* const edge = dynamic_cast<QORViz3DEdge*>(&packed)) {
    if (edge->GetVertexBuffer()) buffer = edge->GetVertexBuffer();
    const QORViz3DEdgeIndicesIterator indices(edge);
    for (unsigned i = 0; i < indices.GetNbIndices(); ++i) add(indices.GetIndex(i));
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

QORHolder<QORGraphicPrimitive> QORMakeLine(const QORGraphicPrimitive& gp) {
  std::vector<float> points;
  int kind = QORLineOpen;
  if (const auto* const arc = QORSysDynamicCast<QOR3DArcEllipseGP>(&gp); arc && !arc->IsFixed()) {
    LineCatcher line;
    const_cast<QOR3DArcEllipseGP*>(arc)->ImmediateDraw(line, nullptr, nullptr);
    points = std::move(line.points), kind = line.kind;
  } else if (const auto* const indexed = QORSysDynamicCast<QOR3DIndexedLineGP>(&gp)) {
    float* vertices;
    unsigned count;
    indexed->GetVertices(vertices, count);
    const QOR3DIndexedLineGPIterator indices(const_cast<QOR3DIndexedLineGP*>(indexed));
    for (unsigned i = 0; vertices && i < indices.GetNbIndices(); ++i) {
      if (const size_t vertex = indices.GetIndex(i); vertex < count)
        points.insert(points.end(), vertices + 3 * vertex, vertices + 3 * vertex + 3);
    }
    kind = indexed->GetLineType();
  }
  return points.empty() ? nullptr : WithIdentifierOf(gp, MakeLine(points, kind));
}

QORHolder<QORGraphicPrimitive> QORMakeMoved(const QORGraphicPrimitive& gp, const QOR4x4Matrix& matrix) {
  if (const auto* const mesh = dynamic_cast<const QOR3DBoundingGP*>(&gp))
    return WithIdentifierOf(gp, MoveMesh(*mesh, matrix));
  const float* points;
  std::vector<float> moved;
  int count;
  if (const auto* const line = dynamic_cast<const QOR3DLineGP*>(&gp)) {
    int kind;
    line->GetReadOnly(&points, &count, &kind);
    AddMoved(moved, points, static_cast<size_t>(count), matrix);
    return WithIdentifierOf(gp, MakeLine(moved, kind));
  }
  const auto* const marker = dynamic_cast<const QOR3DMarkerGP*>(&gp);
  if (!marker) return nullptr;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  AddMoved(moved, points, static_cast<size_t>(count), matrix);
  return WithIdentifierOf(gp, MakeMarker(moved, symbol));
}
