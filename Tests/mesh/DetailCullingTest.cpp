/*
 * Checks whether faces, edges and lines notice that they touch a small box, as needed for culling
 * details. BoxRender stands in for the renderer and answers the primitives' questions with real
 * intersection tests against a unit cube. The fixture supplies a square of 100 units whose corners
 * the primitives refer to by index, so the box can lie inside a triangle or on a segment without
 * containing a vertex.
 */
#include <gtest/gtest.h>

#include "MeshTestSupport.h"
#include "geometry/QORIntersectBox.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORViz3DLine.h"
#include "render/QORRepRender.h"
#include "support/QORSupport.h"

namespace {

// Looks at a cube with edges of length 1 around `centre`.
class BoxRender : public QORRepRender {
 public:
  BoxRender(const QORSupport& support, float x, float y) : QORRepRender(support), _centre{x, y, 0} {}

  using QORRepRender::IsDrawable;
  // Tests one point against the cube, with its faces counted as inside.
  int IsDrawable(float x, float y, float z) override {
    return std::abs(x - _centre[0]) <= 0.5f && std::abs(y - _centre[1]) <= 0.5f && std::abs(z) <= 0.5f;
  }
  int CheckTriangleVersusBox(const float* triangle, QOR4x4Matrix* matrix, float tolerance) override {
    return QORIntersectTriangleBox(_centre, axes, half, triangle, matrix, tolerance);
  }
  int CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices, int indexType,
                                  QOR4x4Matrix* matrix, float tolerance) override {
    return QORIntersectTriangleStripBox(_centre, axes, half, vertices, count, indices, indexType, matrix,
                                        tolerance);
  }
  int CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices, int indexType,
                                QOR4x4Matrix* matrix, float tolerance) override {
    return QORIntersectTriangleFanBox(_centre, axes, half, vertices, count, indices, indexType, matrix,
                                      tolerance);
  }
  int CheckPolylineVersusBox(const float* vertices, int count, int segmentsLeftOut, const void* indices,
                             int indexType, int stride, QOR4x4Matrix* matrix, float tolerance) override {
    return QORIntersectPolylineBox(_centre, axes, half, vertices, count, segmentsLeftOut, indices, indexType,
                                   stride, matrix, tolerance);
  }

 private:
  // The cube is aligned with the coordinate axes, and half holds half its edge lengths, as the
  // intersection functions take a centre, axes and half sizes.
  static constexpr float axes[] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  static constexpr float half[] = {0.5f, 0.5f, 0.5f};
  float _centre[3];
};

class DetailCulling : public testing::Test {
 protected:
  // The vertex buffer has to be set before the culling, because faces and edges hold mere indices
  // and find their coordinates through the renderer.
  int Cull(QORVizPrimitive& primitive, float x, float y) {
    BoxRender render(*_support, x, y);
    render.SetCurrentVertexBuffer(_square.get());
    return primitive.DetailCulling(&render);
  }

  // A square of 100 units, far larger than the box.
  float _corners[12] = {0, 0, 0, 100, 0, 0, 0, 100, 0, 100, 100, 0};
  // Refers to the corners above, so those must be declared first.
  const Owned<QORVizVertexBuffer> _square{
      new QORViz3DFaceMutableVertexBuffer(4, 0, _corners, nullptr, nullptr, 0, nullptr, nullptr, 0)};
  const Owned<QORSupport> _support{new QORSupport(100, 100, nullptr)};
};

TEST_F(DetailCulling, FindsFacesAroundTheBox) {
  // Three descriptions of the same square. The list and the strip split it along the diagonal from
  // corner 1 to corner 2, the fan along the one from 0 to 3.
  const uint8_t triangles[] = {0, 1, 2, 1, 3, 2}, strip[] = {0, 1, 2, 3}, fan[] = {0, 1, 3, 2};
  const unsigned length = 4;
  const Owned asTriangles(
      new QORViz3DFace(triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1, 0, nullptr));
  const Owned asStrip(
      new QORViz3DFace(nullptr, 0, strip, 1, &length, nullptr, 0, nullptr, 0, nullptr, 1, 0, nullptr));
  const Owned asFan(
      new QORViz3DFace(nullptr, 0, nullptr, 0, nullptr, fan, 1, &length, 0, nullptr, 1, 0, nullptr));
  for (QORViz3DFace* face : {asTriangles.get(), asStrip.get(), asFan.get()}) {
    // Without a vertex buffer there are no coordinates to test, so the answer is no, and the face
    // must stay packed.
    BoxRender blind(*_support, 0, 0);
    EXPECT_FALSE(face->DetailCulling(&blind));
    EXPECT_TRUE(face->IsPacked());
    EXPECT_TRUE(Cull(*face, 100, 100));
    // No corner is near here or at 80, 80; for the list and the strip, the two places lie in
    // different triangles.
    EXPECT_TRUE(Cull(*face, 20, 20));
    EXPECT_TRUE(Cull(*face, 80, 80));
    // The box begins at x = 101.5, which is 1.5 beyond the square.
    EXPECT_FALSE(Cull(*face, 102, 50));
  }
}

TEST_F(DetailCulling, FindsEdgesThroughTheBox) {
  // Runs along the bottom to corner 1 and then up the right side to corner 3; it is not closed.
  const uint8_t vertices[] = {0, 1, 3};
  const Owned edge(new QORViz3DEdge(vertices, 3, 0, 1, 1, 1, 0));
  // The packed form comes first, since unpacking changes the edge for the checks that follow.
  for (const bool packed : {true, false}) {
    if (!packed) edge->Unpack();
    EXPECT_TRUE(Cull(*edge, 50, 0));
    EXPECT_TRUE(Cull(*edge, 100, 30));
    EXPECT_FALSE(Cull(*edge, 50, 30));
    EXPECT_FALSE(Cull(*edge, 50, 50));  // only its ends lie on both sides
  }
}

// Files hold some edges as lines.
TEST_F(DetailCulling, FindsEdgesAndLinesRightBesideTheBox) {
  const uint8_t vertices[] = {0, 1};
  // The edge finds its points through the vertex buffer, the line is given the same first two
  // corners directly.
  const Owned<QORVizPrimitive> edge(new QORViz3DEdge(vertices, 2, 0, 1, 1, 1, 0)),
      line(new QORViz3DLine(_corners, 2, QORLineOpen, 1, 0));
  for (QORVizPrimitive* const primitive : {edge.get(), line.get()}) {
    // The box ends 0.005 above the segment here and 0.02 above it in the next check, so the
    // tolerance must lie between the two.
    EXPECT_TRUE(Cull(*primitive, 50, 0.505f));
    EXPECT_FALSE(Cull(*primitive, 50, 0.52f));
  }
}

}  // namespace
