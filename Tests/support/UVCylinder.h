/*
 * Builds a closed six-sided cylinder as a UV rep, with faces, edges and a point that know the
 * exact shapes they approximate. MakeCylinder lays out four rings of six vertices, two for the
 * side and two for the caps, and makes the faces from them. It then links each circle to the two
 * faces that meet there, and MakeSet groups the primitives by type. The order matters: rings are
 * closed only after the caps have been made from them.
 */
#pragma once

#include <algorithm>
#include <numbers>

#include "mesh/QORVizOptimizedVertexBuffer.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVShapePrimitives.h"

namespace UVCylinder {

constexpr double Pi = std::numbers::pi;
constexpr unsigned Sides = 6;
// How far a side lies inside the circle at its middle: 1 - cos(30 degrees) = 0.134 for six sides
// and radius 1.
constexpr float Sag = 0.134f;

inline QORVizPrimitiveSet* MakeSet(QORVizGeomType type, QORGraphicAttributeSet look,
                                   const std::vector<QORVizPrimitive*>& primitives) {
  auto** const array = static_cast<QORVizPrimitive**>(std::malloc(primitives.size() * sizeof(void*)));
  std::ranges::copy(primitives, array);
  auto* const set =
      new QORVizSimplePrimitiveSet(static_cast<unsigned>(primitives.size()), array, &look, type, 0);
  // The set stays the holder of the primitives; the references from their creation end here.
  for (QORVizPrimitive* const primitive : primitives) primitive->Release();
  return set;
}

// Of radius 1 along z from -1 to 0, with six sides: the side, both caps, the circles between them, and a
// point. The caps have vertices of their own. With `tangents` the circles are known only by these.
inline QORVizUV3DRep* MakeCylinder(bool tangents = false) {
  std::vector<QORMathVectorf> points, normals;
  std::vector<unsigned> strip, rings[4];
  for (unsigned i = 0; i < 4 * Sides; ++i) {
    const double angle = 2 * Pi * (i % Sides) / Sides;
    normals.emplace_back(std::cos(angle), std::sin(angle), 0);
    // Rings 0 and 2 lie at z = -1, rings 1 and 3 at z = 0. Vertex 7, for example, is in ring 1 at
    // 60 degrees.
    points.push_back(normals.back() - QORMathVectorf(0, 0, i / Sides % 2 == 0));
    rings[i / Sides].push_back(i);
  }
  // Alternates between the upper and lower ring and ends where it began: 6, 0, 7, 1 and so on to
  // 11, 5, 6, 0.
  for (unsigned i = 0; i <= Sides; ++i) strip.insert(strip.end(), {Sides + i % Sides, i % Sides});
  const auto makeFace = [](const std::vector<unsigned>& corners, const float* normal, QORUVGeometry* shape) {
    const auto length = static_cast<unsigned>(corners.size());
    // The same corners serve as one strip if there is no normal, and as one fan if there is.
    return new QORVizUV3DCanonicalFace(nullptr, 0, corners.data(), !normal, &length, corners.data(),
                                       normal != nullptr, &length, 2, normal, 1, 0, nullptr,
                                       Held<QORUVGeometry>(shape).get());
  };
  const float down[] = {0, 0, -1}, up[] = {0, 0, 1};
  QORVizUV3DFace* const faces[] = {
      makeFace(strip, nullptr, new QORUVCylinder({}, {0, 0, 1}, 1)),
      makeFace({rings[2].rbegin(), rings[2].rend()}, down, new QORUVPlane(0, 0, 1, 1)),
      makeFace(rings[3], up, new QORUVPlane(0, 0, 1, 0))};
  std::vector<QORVizPrimitive*> edges;
  // Edges need the first vertex again at the end, hence Sides + 1 indices; in the fans above it
  // would add an empty triangle.
  for (std::vector<unsigned>& ring : rings) ring.push_back(ring[0]);
  for (unsigned end = 0; end < 2; ++end) {
    QORVizUV3DEdge* edge;
    if (tangents) {
      auto* const standard = new QORVizUV3DStdEdge(rings[end].data(), Sides + 1, 2, 1, 1, 1, 0);
      auto* const all = static_cast<QORMathVectorf*>(QORVizArrayPool::AllocateArray(12 * (Sides + 1)));
      // Along the circle, counterclockwise: at the normal (1, 0, 0) this is (0, 1, 0). The last
      // one uses the next ring's first normal, which has the same direction as normals[0].
      for (unsigned i = 0; i <= Sides; ++i) all[i] = QORMathVectorf(up) ^ normals[i];
      standard->SetTangents(&all->x);
      edge = standard;
    } else {
      auto* const canonical = new QORVizUV3DCanonicalEdge(rings[end].data(), Sides + 1, 2, 1, 1, 1, 0);
      canonical->SetGeometry(Held<QORUVGeometry>(new QORUVCircle({0, 0, end - 1.f}, {0, 0, 1}, 1)).get());
      edge = canonical;
    }
    for (QORVizUV3DFace* const face : {faces[0], faces[1 + end]}) edge->AddFace(face), face->AddEdge(edge);
    // The cap has its own vertices at the same places, so the edge needs a second row of indices:
    // ring 0 goes with ring 2, and ring 1 with ring 3.
    edge->ChangeIndicesInFace2(rings[2 + end].data(), 2);
    edge->SetId(10 + end);
    edges.push_back(edge);
  }
  QORVizPrimitiveSet* const sets[] = {
      MakeSet(QORVizFace, FaceLook(0xFF0000FF), {faces[0], faces[1], faces[2]}),
      MakeSet(QORVizInternalSharpEdge, LineLook(0xFFFFFFFF), edges),
      MakeSet(QORVizSurfacicPoint, LineLook(0xFFFFFFFF), {new QORVizUVIndexed3DMarker(3 * Sides + 1, DOT)})};
  QORVizUV3DRep* const rep = QORVizUV3DRep::CreateRep();
  // Just the 12 vertices of the side come with normals, as the caps bring one for the whole face.
  rep->SetVertexBuffer(Held<QORVizVertexBuffer>(new QORVizOptimizedMutableVertexBuffer(
                                                    4 * Sides, 2 * Sides, &points[0].x, &normals[0].x,
                                                    nullptr, 0, nullptr, nullptr))
                           .get());
  rep->SetSets(3, sets);
  // The rims are sqrt(1 + 0.25), about 1.12, away from this centre.
  rep->SetBoundingElement({{0, 0, -0.5f}, 1.2f});
  rep->SetMesh0Quality(Sag);
  return rep;
}

}  // namespace UVCylinder
