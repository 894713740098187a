// What each kind of primitive adds to the box.

#include <cstdlib>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "bounds/QORMeasuredSurface.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizDynamicPrimitive.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizUV3DPrimitives.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DIndexedLineGPIterator.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "primitives/QORPlainGP.h"
#include "primitives/QORVizVoxelGP.h"
#include "primitives/VisPrimitiveRuns.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "surfacic/QORRefinementEngine.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DRectangleGP.h"

// Surfaces.

// Also gives the bounds in the frame of the box; empty ones where they tell nothing.
QOR3DBoundingBoxRender::Work QOR3DBoundingBoxRender::JudgeBounds(const QOR3DBoundingGP& gp,
                                                                 QORExtent& bounds) {
  // The flag is cleared on each call, also when the method returns early, so it holds for one
  // primitive only.
  const bool isExact = std::exchange(_isNextFaceExact, false);
  if (_options.constraint == NoBound) return Nothing;
  const float *const centre = gp.GetBoxCenter(), *const half = gp.GetBoxDimensions();
  bounds = Here().Map(centre, half);
  // Bounds without size are also those of a primitive without vertices.
  if (isExact || !bounds.IsFinite() || bounds.min == bounds.max) {
    // The caller hands these bounds on, so they are emptied before the surface itself is measured:
    // by its triangles while filters compute, else by its vertices.
    bounds = {};
    return GetfiltersComputing() ? Triangles : Vertices;
  }

  // A placement that keeps the axes maps the box exactly, while a turned box grows. A cube with
  // edges of 2, turned by 45 degrees about one axis, gets bounds 2.83 wide, but a ball of radius 1
  // stays 2 wide. The common part of both gives closer bounds.
  const bool isTight = Here().KeepsAxes();
  if (!isTight && gp.GetSphereRadius() > 0)
    bounds.Intersect(Here().MapBall(QORMathPoint(gp.GetSphereCenter()), gp.GetSphereRadius()));
  if (IsInsideGlobalBox(bounds, Surface)) return Nothing;
  // IsBoxFiltered places the box itself, so it gets the local centre and half sizes instead of the
  // mapped bounds.
  const VisFilterResult verdict = IsBoxFiltered(centre, half);
  if (verdict == VisFilterResult_Filtered) return Nothing;
  // A cut or undecided box doesn't tell how far the rest reaches, so the triangles have to be cut,
  // unless Defer() puts them off.
  if (verdict != VisFilterResult_Kept) return Defer() ? Nothing : Triangles;
  // Here the bounds stand for the vertices, which then needn't be read.
  if (isTight) {
    UpdateGlobalBox(bounds, Surface);
    return Nothing;
  }
  if (!Defer()) return Vertices;
  // Whatever lies within the bounds reaches at least up to their lower corner and down to their upper one.
  UpdateGlobalBox({bounds.max, bounds.min}, Surface);
  // With bounds from 2 to 5 along an axis, a box from 6 to 9 now starts at 5, since whatever lies
  // within the bounds has a part at 5 or below.
  return Nothing;
}

template <class GP>
void QOR3DBoundingBoxRender::AddBounded(GP& gp) {
  QORExtent bounds;
  const Work work = JudgeBounds(gp, bounds);
  if (work == Nothing) return;
  const QORMeasuredSurface surface(gp);
  // Only faces can go to Draw3DFace_MT. If it returns true it has taken the work, and nothing more
  // is added here.
  if constexpr (std::is_same_v<GP, QOR3DFaceGP>) {
    if (Draw3DFace_MT(gp, surface.GetSize(), bounds, work == Triangles)) return;
  }
  work == Vertices ? AddVertices(surface) : AddTriangles(surface);
}

void QOR3DBoundingBoxRender::Draw3DFace(QOR3DFaceGP& gp) {
  AddBounded(gp);
}

void QOR3DBoundingBoxRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  // Goes through Draw3DFace so that AddBounded is instantiated for QOR3DFaceGP; with the planar
  // type it would leave out Draw3DFace_MT.
  Draw3DFace(gp);
}

void QOR3DBoundingBoxRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  AddBounded(gp);
}

void QOR3DBoundingBoxRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  AddBounded(gp);
}

void QOR3DBoundingBoxRender::DrawQORViz3DFace(QORViz3DFace* face) {
  if (!IsFirstLook()) return;
  const QORMeasuredSurface surface(face, GetCurrentVertexBuffer());
  if (!DrawQORViz3DFace_MT(face, surface.GetSize())) AddSurface(surface);
}

// A refined face reaches no farther beyond the coarse one than that is large.
void QOR3DBoundingBoxRender::DrawQORVizUV3DFace(QORVizUV3DFace* face) {
  if (!IsFirstLook()) return;
  const QORMeasuredSurface coarse(face, GetCurrentVertexBuffer());
  const QORExtent extent = coarse.GetExtent(Here().matrix);
  // The margin is the diagonal of the coarse extent: one of 3 by 4 by 0 gets 5 on each side. If
  // even that lies inside the box, the refinement is spared.
  const double size = (extent.max - extent.min).Norm();
  const QORMathVector beyond(size, size, size);
  if (IsInsideGlobalBox({extent.min - beyond, extent.max + beyond}, Surface)) return;
  constexpr float Steps = 8;  // for each segment
  const auto measure = [this](const QORRefinementEngine::_MeshCBData_& mesh) {
    // Without filters the vertices of the refined mesh are enough, so its indices aren't read.
    if (!GetfiltersComputing()) return AddPoints(mesh.vertices, static_cast<int>(mesh.vertexCount), Surface);
    const auto corner = [&](unsigned i) {
      return mesh.vertices + size_t{3} * QORVizIndices::Get(mesh.indices, mesh.indexType, i);
    };
    for (unsigned i = 0; i < 3 * mesh.triangleCount; i += 3)
      EvaluateAsExtremityTriangle(corner(i), corner(i + 1), corner(i + 2));
  };
  QORVizVertexBuffer* const own = face->GetVertexBuffer();
  // The face's own vertex buffer takes precedence over the current one. Where Refine fails, the
  // coarse face counts instead.
  if (!QORRefinementEngine::Refine(face, own ? own : GetCurrentVertexBuffer(),
                                   Steps * Steps * QORVizGetUVQuality(), measure))
    AddSurface(coarse);
}

void QOR3DBoundingBoxRender::DrawQORVizVoxel(QORVizVoxelGP* gp) {
  if (!IsFirstLook() || !gp || !gp->GetOctree()) return;
  const auto watch = [this](const double* center, const double* halfEdges, bool isLast) {
    // Elements 0, 4 and 8 are the diagonal of three edge vectors with three numbers each, so the
    // cubes are taken to lie along the axes.
    const QORExtent cube =
        QORExtent::Around(QORMathPoint(center), {halfEdges[0], halfEdges[4], halfEdges[8]});
    QORExtent placed;
    for (int i = 0; i < 8; ++i) {
      if (isLast) AddPoint(cube.GetCorner(i), Surface);
      placed.Add(Here().matrix * cube.GetCorner(i));
    }
    // False for a cube that lies in the box by now, as no smaller cube within it could widen the
    // box.
    return !IsInsideGlobalBox(placed, Surface);
  };
  QORVizOctreeIterator(gp->GetOctree(), nullptr).VisitCubes(watch);
}

void QOR3DBoundingBoxRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  if (IsFirstLook()) AddSurface(QORMeasuredSurface(rep));
}

// Only the box of a cloud is known.
void QOR3DBoundingBoxRender::DrawPointCloud(QOR3DPointCloudRep& cloud) {
  QORExtent local, placed;
  if (!IsFirstLook() || FAILED(cloud.GetBoundingBox().GetLimits(local.min, local.max))) return;
  for (int i = 0; i < 8; ++i) placed.Add(Here().matrix * local.GetCorner(i));
  // A cut narrows the extent in place, while an undecided answer lets the whole of it count.
  if (GetBoxFiltered(placed) != VisFilterResult_Filtered) UpdateGlobalBox(placed, Surface);
}

void QOR3DBoundingBoxRender::DrawBlockCloud(QOR3DBlockCloudRep& cloud) {
  DrawPointCloud(cloud);
}

void QOR3DBoundingBoxRender::DrawVisPrimitive(VisPrimitive& primitive) {
  if (!IsFirstLook()) return;
  ForEachRun(primitive, VisDrawTypeMask_All, [this](unsigned type, const float* points, int count) {
    // Without filters the points of a run bound it whatever its type, and they count as Surface.
    // With filters, runs of points count as Marker and runs of lines as Line.
    if (!GetfiltersComputing()) return AddPoints(points, count, Surface);
    if (type & VisDrawTypeMask_Points) return AddPoints(points, count, Marker);
    if (type & VisDrawTypeMask_Lines) {
      // Loops also need the segment from the last point to the first. Of the other line types
      // VisDrawType_Lines has separate segments, and the rest are treated as open.
      const bool isLoop = type & (VisDrawType_LineLoop | VisDrawType_LineLoopRestart);
      return AddLine(points, count,
                     type == VisDrawType_Lines ? QORLineSegments
                     : isLoop                  ? QORLineClosed
                                               : QORLineOpen,
                     Line);
    }
    ForEachTriangleOfRun(type, points, count,
                         [this](auto... corners) { EvaluateAsExtremityTriangle(corners...); });
  });
}

// Lines.

void QOR3DBoundingBoxRender::Draw3DLine(QOR3DLineGP& gp) {
  if (!IsFirstLook() || !_options.hasLines) return;
  const float* points;
  int count, kind;
  gp.GetReadOnly(&points, &count, &kind);
  // Clipping needs the segments and thus the kind of line; otherwise the points alone give the
  // same extent.
  GetfiltersComputing() ? AddLine(points, count, kind, Line) : AddPoints(points, count, Line);
}

void QOR3DBoundingBoxRender::DrawQORViz3DLine(QORViz3DLine* line) {
  if (!IsFirstLook() || !_options.hasLines || !line) return;
  const float* points;
  unsigned count, kind;
  line->GetReadOnly(&points, &count, &kind);
  GetfiltersComputing() ? AddLine(points, count, kind, Line) : AddPoints(points, count, Line);
}

// Unlike other lines these count for the 3D box.
void QOR3DBoundingBoxRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  if (!IsFirstLook() || !_options.hasLines) return;
  float* vertices;
  unsigned vertexCount;
  gp.GetVertices(vertices, vertexCount);
  const QOR3DIndexedLineGPIterator indices(&gp);
  if (!vertices || indices.GetNbIndices() == 0) return;
  std::vector<QORMathPointf> points;
  for (unsigned i = 0; i < indices.GetNbIndices(); ++i) {
    const size_t vertex = indices.GetIndex(i);
    // An index out of range becomes a NaN point instead of being left out, which keeps pairs in
    // step. With 4 vertices and the indices 0, 99, 2, 3 as separate segments, only the first pair
    // is lost, whereas leaving out 99 would join 0 to 2.
    points.push_back(vertex < vertexCount ? QORMathPointf(vertices + 3 * vertex)
                                          : QORMathPointf(NAN, NAN, NAN));
  }
  // The points are read as one run of floats, three to each. At least one exists, because a line
  // without indices has already returned.
  AddLine(&points[0].x, static_cast<int>(points.size()), gp.GetLineType(), Surface);
}

void QOR3DBoundingBoxRender::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  Draw3DIndexedLine(gp);
}

// Markers.

void QOR3DBoundingBoxRender::Draw3DMarker(QOR3DMarkerGP& gp) {
  if (!IsFirstLook() || !_options.hasMarkers) return;
  const float* points;
  int count;
  QORSymbolType symbol;
  gp.GetReadOnly(&points, &count, &symbol);
  // A negative count reaches Draw3DMarker_MT as zero; AddPoints ignores it by itself.
  if (!Draw3DMarker_MT(gp, std::max(count, 0))) AddPoints(points, count, Marker);
}

void QOR3DBoundingBoxRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  if (!_options.hasMarkers || !marker) return;
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  ImmediateDraw3DMarker(points, count, symbol);
}

void QOR3DBoundingBoxRender::DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) {
  const QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  if (!_options.hasMarkers || !marker || !buffer || !buffer->GetVerticesReadOnly()) return;
  unsigned index;
  QORSymbolType symbol;
  marker->Get(index, &symbol);
  if (index < buffer->GetNumberOfVertices())
    ImmediateDraw3DMarker(buffer->GetVerticesReadOnly() + size_t{3} * index, 1, symbol);
}

// Sheets; outlines of shapes count as lines.

void QOR3DBoundingBoxRender::Draw2DMarker(QOR2DMarkerGP& gp) {
  if (_options.hasMarkers) QORRepRender::Draw2DMarker(gp);
}

void QOR3DBoundingBoxRender::Draw2DLine(QOR2DLineGP& gp) {
  if (_options.hasLines) QORRepRender::Draw2DLine(gp);
}

void QOR3DBoundingBoxRender::Draw2DRectangle(QOR2DRectangleGP& gp) {
  int fill;
  float x1, y1, x2, y2;
  gp.Get(&fill, &x1, &y1, &x2, &y2);
  // Without a fill only the outline remains, which counts as a line and needs that option.
  if (_options.hasLines || fill) QORRepRender::Draw2DRectangle(gp);
}

void QOR3DBoundingBoxRender::Draw2DPolygon(QOR2DPolygonGP& gp) {
  const float* points;
  int count, fill, primitiveCount;
  const int *kinds, *lengths, *indices;
  gp.Get(&points, &count, &fill, &primitiveCount, &kinds, &lengths, &indices);
  if (!_options.hasLines && !fill) return;
  // A filled polygon without primitives of its own would be cut as a fan, which can cover too much
  // of a concave shape, so the triangles of its area are used instead. The other cases take the
  // way of the base class.
  if (!fill || primitiveCount > 0 || !GetfiltersComputing()) return QORRepRender::Draw2DPolygon(gp);
  const QOR2DArea::Triangles& area = gp.GetArea();
  ImmediateDraw2DPolygon(area.points.GetFloats(), area.points.Size(), fill, area.kinds.Size(),
                         area.kinds.Get(), area.lengths.Get(), area.indices.Get(), TessNone);
}

// Draws an arc or arrow that lies in the model. Those that keep their size on the screen have no extent in
// it.
static bool DrawModelLine(QORRender& render, QORDynamicGP& gp) {
  // A fixed arc also gives true: it adds nothing, but the caller is then done with it.
  if (auto* const arc = QORSysDynamicCast<QOR3DArcEllipseGP>(&gp)) {
    if (!arc->IsFixed()) arc->ImmediateDraw(render, nullptr, nullptr);
    return true;
  }
  const auto* const arrow = QORSysDynamicCast<QOR3DArrowGP>(&gp);
  if (!arrow) return false;
  QORMathPointf origin;
  QORMathDirectionf direction;
  QORMathVectorf side;
  int length, headLength, offset;
  char* label = nullptr;
  arrow->Get(origin, direction, side, length, headLength, offset, label);
  // The label isn't needed here, but it is handed over by Get and has to be freed; free accepts
  // null.
  std::free(label);
  // Only the axis of the arrow counts, without the breadth of its head. An offset of 2 and a
  // length of 10 along a unit direction give a segment from 2 to 12 beyond the origin.
  const QORMathPointf start = origin + direction * static_cast<float>(offset),
                      ends[] = {start, start + direction * static_cast<float>(length)};
  render.ImmediateDraw3DLine(&ends[0].x, 2, QORLineOpen, TessNone);
  return true;
}

void QOR3DBoundingBoxRender::AddQuadrangle(const float corners[4][3]) {
  if (!GetfiltersComputing()) return AddPoints(corners[0], 4, Surface);
  // Both triangles share the diagonal from corner 0 to corner 2, so the corners must follow one
  // another around the edge.
  EvaluateAsExtremityTriangle(corners[0], corners[1], corners[2]);
  EvaluateAsExtremityTriangle(corners[0], corners[2], corners[3]);
}

// Without the texts whose box is known.
static bool IsOfSheet(QORDynamicGP& gp) {
  return dynamic_cast<QOR2DDynamicGP*>(&gp) || QORSysDynamicCast<QOR2DImagePixelGP>(&gp) ||
         QORSysDynamicCast<QOR2DPolyPolygonGP>(&gp);
}

void QOR3DBoundingBoxRender::DrawDynamicGP(QORDynamicGP& gp) {
  // DrawModelLine runs only if lines count, and its true result ends the work, since the arc or
  // arrow has then been handled. It may come before the test of the first look, as
  // ImmediateDraw3DLine makes that test itself.
  if (!_options.hasDynamics || (_options.hasLines && DrawModelLine(*this, gp)) || !IsFirstLook()) return;
  if (auto* const note = QORSysDynamicCast<QOR3DAnnotationTextGP>(&gp)) {
    // Without a 3D viewpoint the text's size in the model can't be worked out, so only its
    // position counts.
    if (Get3DViewpoint())
      note->ImmediateDraw(*this, GetViewpoint(), GetViewport());
    else
      AddPoint(QORMathPoint(note->GetPosition()), Marker);
  } else if (auto* const picture = QORSysDynamicCast<QOR3DImagePixelGP>(&gp)) {
    const float* place;
    QORPixelImage* image;
    int dx, dy;
    picture->Get(&place, &image, &dx, &dy);
    if (Get3DViewpoint())
      ImmediateDraw3DImagePixel(place, image, dx, dy, 0);
    else
      AddPoint(QORMathPoint(place), Marker);
  } else if (const auto* const text = QORSysDynamicCast<QORFreeTypeTextGP>(&gp)) {
    QORMathPointf low, high;
    text->GetBoundingBox(low, high);
    // The text is taken as flat, at the depth of its low corner.
    const float corners[4][3] = {
        {low.x, low.y, low.z}, {high.x, low.y, low.z}, {high.x, high.y, low.z}, {low.x, high.y, low.z}};
    AddQuadrangle(corners);
  } else if (auto* const flatText = QORSysDynamicCast<QOR2DGeometricTextGP>(&gp);
             flatText && _options.has2DReps) {
    float flat[8];
    flatText->GetBoundingBox(flat);
    // The eight numbers are four pairs of x and y; the depth left out becomes zero.
    const float corners[4][3] = {
        {flat[0], flat[1]}, {flat[2], flat[3]}, {flat[4], flat[5]}, {flat[6], flat[7]}};
    AddQuadrangle(corners);
  } else if (_options.has2DReps && GetViewpoint() && IsOfSheet(gp)) {
    gp.ImmediateDraw(*this, GetViewpoint(), nullptr);  // also what lies beside the view
  }
}

void QOR3DBoundingBoxRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  // Adds nothing unless the render has both a viewpoint and a viewport, as the primitive is drawn
  // with both.
  if (IsFirstLook() && _options.hasDynamics && _options.has2DReps && GetViewpoint() && GetViewport())
    primitive.ImmediateDraw(*this, GetViewpoint(), GetViewport());
}
