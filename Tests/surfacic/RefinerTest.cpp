/*
 * Checks how the process holds its refiner and fitter, how a refined result is packed, and that
 * two threads can be inside the refiner at once. StandIn turns either tool into a counted dummy,
 * SquareRefiner returns a fixed square, and Rival blocks until a second call arrives. The tests
 * replace tools that the whole process shares, so each has to put things back before it ends.
 */
#include <gtest/gtest.h>
#include <latch>

#include "Math/QORZRWDynamic.h"
#include "System/QORHolder.h"
#include "System/QORRunOnThreads.h"
#include "iterators/QORVizSceneGraphIterator.h"
#include "mesh/QORViz3DEdgeIndicesIterator.h"
#include "primitives/QOR3DLineGP.h"
#include "surfacic/QORMeshRefiner.h"
#include "surfacic/QORRefinementLevel.h"
#include "surfacic/QORVizUV3DRep.h"

namespace {

template <class Tool>
struct StandIn : Tool {
  // A static member of a template exists once per Tool, so refiners and fitters are counted
  // separately.
  static inline int alive = 0;
  // The caller gets a bare void pointer and can only turn it back into the type it was made from,
  // hence the cast to Tool before the conversion.
  static void* Create() { return static_cast<Tool*>(new StandIn); }

  StandIn() { ++alive; }
  ~StandIn() override { --alive; }
  void ReleaseRefinementData(void*) override {}
  // The comma stores the flag first and then returns S_OK.
  HRESULT SetRefOption_UnflipControlPoints(int on) override { return unflips = on, S_OK; }

  int unflips = 0;
};
using Refiner = StandIn<QORMeshRefiner>;
using Fitter = StandIn<QORMeshFitter>;

// The halves of a square, each with its own vertices, an edge on the second one, and a wire.
struct SquareRefiner : Refiner {
  static constexpr float Halves[2][9] = {{0, 0, 0, 1, 0, 0, 1, 1, 0}, {0, 0, 0, 1, 1, 0, 0, 1, 0}};

  using Refiner::RefineMesh;
  // Overrides the overload that fills a QORRefinementLevel. The test calls the inherited one with
  // a QORVizRefinementLevel, which ends up here and packs the result; the using-declaration keeps
  // that overload visible.
  HRESULT RefineMesh(unsigned, unsigned, const QORVizRefinementLevel&, QORRefinementLevel& output, float&,
                     void*&, QORRep*&) override {
    const float normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
    const int offsets[] = {0, 3, 6};
    for (const float* const half : Halves) {
      const QORHolder<QOR3DFaceGP> face(new QOR3DFaceGP(half, 9, normals, 9, offsets, 1, nullptr, 0, nullptr,
                                                        nullptr, 0, nullptr, nullptr, 0, QORCopyArrays,
                                                        nullptr, nullptr));
      output.AddFace(face.get());
    }
    // Offsets 3 and 6 of the second half: the edge runs from (1, 1, 0) to (0, 1, 0).
    output.AddEdge(QORHolder<QOR3DEdgeGP>(new QOR3DEdgeGP(output.GetFace(1), nullptr, offsets + 1, 2)).get());
    output.AddPrimitive(QORVizWireEdge, QORHolder<QOR3DLineGP>(new QOR3DLineGP(Halves[0], 3, 1, 1)).get());
    return S_OK;
  }
};

TEST(QORMeshRefiner, TheProcessHasOneToolAtATime) {
  const QORZRWDynamic::Creator usual = QORZRWDynamic::Load(QORZRWDynamic::CreateRefiner);
  // Drops the present tool, so that the next GetRefiner has to use the creator registered below.
  QORMeshRefiner::SetRefiner(nullptr);
  EXPECT_EQ(QORMeshFitter::GetFitter(), nullptr);
  QORZRWDynamic::Register(QORZRWDynamic::CreateRefiner, Refiner::Create);
  QORZRWDynamic::Register(QORZRWDynamic::CreateFitter, Fitter::Create);
  auto* const refiner = static_cast<Refiner*>(QORMeshRefiner::GetRefiner());
  // Setting the tool that is already in place must not destroy it.
  QORMeshRefiner::SetRefiner(refiner);
  EXPECT_TRUE(QORMeshRefiner::GetRefiner() == refiner && refiner->unflips == 1);
  EXPECT_EQ(static_cast<Fitter*>(QORMeshFitter::GetFitter())->unflips, 0);
  // Asking for the fitter has destroyed the refiner, so the pointer `refiner` must not be used
  // from here on.
  EXPECT_TRUE(Refiner::alive == 0 && Fitter::alive == 1);
  QORMeshFitter::SetFitter(nullptr);
  EXPECT_EQ(Fitter::alive, 0);
  // Later tests need the usual refiner again; for the fitter no creator stays behind.
  QORZRWDynamic::Register(QORZRWDynamic::CreateRefiner, usual);
  QORZRWDynamic::Register(QORZRWDynamic::CreateFitter, nullptr);
}

TEST(QORMeshRefiner, ItsResultIsPackedOverOneBuffer) {
  QORVizRefinementLevel input, output;
  float quality = 0;
  void* data = nullptr;
  QORRep* rep = nullptr;
  EXPECT_EQ(Refiner().RefineMesh(0, 7, input, output, quality, data, rep), E_NOTIMPL);
  ASSERT_EQ(SquareRefiner().RefineMesh(0, 7, input, output, quality, data, rep), S_OK);
  ASSERT_TRUE(output.GetNbFaces() == 2 && output.GetNbEdges() == 1 &&
              output.GetNbPrimitives(QORVizWireEdge) == 1);
  // Two triangles bring six corners, but (0, 0, 0) and (1, 1, 0) occur in both with equal normals,
  // which leaves four vertices.
  EXPECT_EQ(output.GetVertexBuffer()->GetNumberOfVertices(), 4u);
  const float* const vertices = output.GetVertexBuffer()->GetVerticesReadOnly();
  const auto isAt = [&](unsigned vertex, const float* point) {
    return std::equal(point, point + 3, vertices + 3 * vertex);
  };
  for (unsigned i = 0; i < 2; ++i) {
    QORViz3DFaceView view;
    ASSERT_TRUE(output.GetFace(i)->GetView(view));
    for (unsigned k = 0; k < 3; ++k)
      EXPECT_TRUE(isAt(view.At(view.Triangles, k), SquareRefiner::Halves[i] + 3 * k));
  }
  EXPECT_TRUE(isAt(QORViz3DEdgeIndicesIterator(output.GetEdge(0)).GetIndex(1), SquareRefiner::Halves[1] + 6));
}

// That of a host may wait for another thread that reads bodies.
TEST(QORMeshRefiner, ItServesThreadsAtOnce) {
  struct Rival : Refiner {
    using Refiner::RefineMesh;
    HRESULT RefineMesh(unsigned, unsigned, const QORVizRefinementLevel&, QORVizRefinementLevel&, float&,
                       void*&, QORRep*&) override {
      // Each call waits here until the other has arrived. If calls to the refiner took turns under
      // a lock, the first would never return and the test would hang.
      both.arrive_and_wait();
      return E_FAIL;
    }
    std::latch both{2};
  };
  QORMeshRefiner::SetRefiner(new Rival);
  const QORHolder<QORVizUV3DRep> body(QORVizUV3DRep::CreateRep());
  QORRunOnThreads(2, [&] {
    float sag = 0;
    EXPECT_EQ(CreateBodyIterator(*body, sag), nullptr);
  });
  QORMeshRefiner::SetRefiner(nullptr);
}

}  // namespace
