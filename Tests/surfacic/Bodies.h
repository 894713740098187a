#pragma once

#include <array>
#include <cstring>
#include <vector>

#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "surfacic/QORSurfacicRep.h"

constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF, Blue = 0x0000FFFF, White = 0xFFFFFFFF;

// A square in the plane z = 0 from (left, -0.5) on, with vertices of its own.
inline QOR3DFaceGP* MakeFace(float left, float width = 1, bool isPlanar = false) {
  const float right = left + width;
  const float points[] = {left, -.5f, 0, right, -.5f, 0, right, .5f, 0, left, .5f, 0};
  const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
  const int triangles[] = {0, 3, 6, 0, 6, 9}, fan[] = {0, 3, 6, 9}, length = 4;
  if (isPlanar)
    return new QOR3DPlanarFaceGP(points, 12, normals, nullptr, 0, nullptr, 0, nullptr, fan, 1, &length,
                                 nullptr, 0, 0x15, nullptr, nullptr);
  return new QOR3DFaceGP(points, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                         nullptr, 0, 0x15, nullptr, nullptr);
}

// The upper side of such a square.
inline QOR3DEdgeGP* MakeEdge(QOR3DFaceGP* face) {
  const int ends[] = {6, 9};
  return new QOR3DEdgeGP(face, nullptr, ends, 2);
}

// A red, a green and a planar blue square side by side from x = -1.5 on, each with a white edge.
inline Held<QORSurfacicRep> MakeBody() {
  Held<QORSurfacicRep> body(QORSurfacicRep::CreateRep());
  for (int i = 0; const uint32_t color : {Red, Green, Blue}) {
    body->AddGeomFace(MakeFace(i - 1.5f, 1, color == Blue), QORAllocateAttributes(FaceLook(color)));
    body->AddGeomEdge(MakeEdge(body->GeomFace(i++)));
  }
  body->SetGeomEdgesAttribut({0xFF043410, White});
  return body;
}

// The positions that the indices name, in their order.
inline std::vector<float> Points(const QORGraphicPrimitive* gp) {
  std::vector<unsigned> vertices;
  const auto* const face = QORSysDynamicCast<QOR3DFaceGP>(gp);
  const auto* const edge = QORSysDynamicCast<QOR3DEdgeGP>(gp);
  face ? QORVizRenumbering::CollectVertices(*QORVizRenumbering::GetIndices(*face), vertices)
       : QORVizRenumbering::CollectVertices(*edge, vertices);
  const float* const all = (face ? face->GetVertexBuffer() : edge->GetVertexBuffer())->GetVerticesReadOnly();
  std::vector<float> points;
  for (const unsigned vertex : vertices) points.insert(points.end(), all + 3 * vertex, all + 3 * vertex + 3);
  return points;
}

// Of all faces and edges.
inline std::vector<std::vector<float>> Shape(QORRep& rep) {
  std::vector<std::vector<float>> shape;
  for (int i = 0; const QORGraphicPrimitive* const gp = rep.GetGeomElement(i); ++i)
    shape.push_back(Points(gp));
  return shape;
}
