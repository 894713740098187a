/*
 * Builds the same small box in two forms, a vertex buffer rep with primitive sets and a surfacic
 * rep with graphic primitives, so that their results can be compared with each other and with
 * Volume and Area. Corners is the one source of coordinates. MakeBoxFace gives the sides,
 * MakeBuffer the vertices, and the two body functions add a marker, a line and an edge at the same
 * places.
 */
#pragma once

#include <cmath>
#include <vector>

#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "support/Held.h"
#include "surfacic/QORSurfacicRep.h"

// One box as a face, and as bodies that also have an edge, a wire and a point.
namespace BoxBodies {

// A box of 1 x 2 x 3: bit k of a vertex's number tells its side on axis k. The ninth vertex is no number.
inline constexpr float Corners[] = {0, 0, 0, 1, 0, 0, 0, 2, 0, 1, 2, 0,   0, 0,
                                    3, 1, 0, 3, 0, 2, 3, 1, 2, 3, 0, NAN, 0};
// 1 * 2 * 3 = 6, and 2 * (1 * 2 + 1 * 3 + 2 * 3) = 22.
inline constexpr double Volume = 6, Area = 22;

// Two sides as triangles, two as strips and two as fans, among runs that are too short.
template <class Index>
QORViz3DFace* MakeBoxFace(bool packed) {
  // Packed indices are vertex numbers, others are offsets into the floats: vertex 7 stays 7 or
  // becomes 21.
  const auto indices = [&](std::vector<Index> numbers) {
    for (Index& number : numbers) number *= packed ? 1 : 3;
    return numbers;
  };
  // The strip of 2 and the fan of 1 make no triangle. They sit before other runs, so a reader that
  // skips them without moving past their indices gets the next side wrong.
  const unsigned stripLengths[] = {4, 2, 4}, fanLengths[] = {1, 4, 4};
  // Triangles give the sides at z = 0 and z = 3, strips those at y = 0 and y = 2, fans those at x
  // = 0 and x = 1. The index size goes in as sizeof(Index) / 2: 0 for bytes, 1 for 16 bits, 2 for
  // 32 bits.
  return new QORViz3DFace(indices({0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6}).data(), 4,
                          indices({0, 1, 4, 5, 0, 1, 2, 6, 3, 7}).data(), 3, stripLengths,
                          indices({7, 0, 4, 6, 2, 1, 3, 7, 5}).data(), 3, fanLengths, sizeof(Index) / 2,
                          nullptr, packed, 0, nullptr);
}

// Eight vertices leave out the one that is no number; nine take it in, though no side refers to
// it.
inline Held<QORVizVertexBuffer> MakeBuffer(unsigned vertices = 8) {
  return Held<QORVizVertexBuffer>(new QORViz3DFaceMutableVertexBuffer(
      vertices, 0, const_cast<float*>(Corners), nullptr, nullptr, 0, nullptr, nullptr, 1));
}

inline QOR3DFaceGP* MakeFaceGP(QORViz3DFace* face, unsigned vertices = 8) {
  return new QOR3DFaceGP(MakeBuffer(vertices).get(), face);
}

inline QORVizPrimitiveSet* MakeSet(QORVizPrimitive* primitive, QORVizGeomType type) {
  // Keeps the primitive until the set has been built.
  const Held<QORVizPrimitive> own(primitive);
  auto** const array = static_cast<QORVizPrimitive**>(std::malloc(sizeof primitive));
  *array = primitive;
  return new QORVizSimplePrimitiveSet(1, array, nullptr, type, 0);
}

inline QORVizVertexBufferRep* MakePackedBody() {
  // Float offsets of vertices 0, 1 and 7, while the marker below takes the vertex number 7 itself.
  const unsigned offsets[] = {0, 3, 21};
  QORVizPrimitiveSet* const sets[] = {MakeSet(new QORVizIndexed3DMarker(7, CROSS), QORVizFreePoint),
                                      MakeSet(new QORViz3DLine(Corners, 2, 1, 1, 0), QORVizWireEdge),
                                      MakeSet(new QORViz3DEdge(offsets, 3, 0, 1), QORVizEdge),
                                      MakeSet(MakeBoxFace<uint8_t>(true), QORVizFace)};
  QORVizVertexBufferRep* const rep = QORVizVertexBufferRep::CreateRep();
  rep->SetVertexBuffer(MakeBuffer().get());
  rep->SetSets(4, sets);
  rep->SetSag(0.5f);
  return rep;
}

inline QORSurfacicRep* MakeSurfacicBody() {
  const int offsets[] = {0, 3, 21};
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  QOR3DFaceGP* const face = MakeFaceGP(MakeBoxFace<uint16_t>(false));
  // 21 floats on is vertex 7, the far corner (1, 2, 3), where the packed body has its marker too.
  rep->AddGeomElt(QORFreePoint, new QOR3DMarkerGP(Corners + 21, 1, CROSS, 1), nullptr);
  rep->AddGeomElt(QORWireEdge, new QOR3DLineGP(Corners, 2, 1, 1), nullptr);
  rep->AddGeomFace(face, nullptr);
  // The edge is built on the face, so its offsets 0, 3 and 21 mean vertices 0, 1 and 7 of that
  // face's buffer.
  rep->AddGeomEdge(new QOR3DEdgeGP(face, nullptr, offsets, 3));
  return rep;
}

}  // namespace BoxBodies
