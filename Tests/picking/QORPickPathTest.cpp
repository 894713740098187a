/*
 * Checks the path that leads to a hit, and the list that collects, sorts and thins out such paths.
 * Make builds a path from the values that the sorting cases vary, and Sort returns the order of
 * the ids, so that expectations read as numbers. Paths are counted by reference: one that a list
 * accepts belongs to the list, and one that it refuses or gives back is released by the test.
 */
#include <gtest/gtest.h>

#include "picking/QORPickPathList.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "support/Stage.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

// The defaults describe a face that is sorted by depth, so each case names only what differs.
struct Hit {
  float dimension = 2;
  float depth = 1;
  int priority = 107;
  int zBuffer = 1;
  float distance = 0;
};

QORPickPath* Make(const Hit& hit, QORViewpoint* viewpoint = nullptr) {
  QORPickPath* const path = new QORPickPath(viewpoint);
  path->SetDimension(hit.dimension);
  path->SetDeep(hit.depth);
  path->SetPriority(hit.priority);
  path->SetZBuffer(hit.zBuffer);
  path->SetDistance(hit.distance);
  return path;
}

// The numbers that the paths had when they were added.
std::vector<int> Sort(std::initializer_list<Hit> hits, QORPickPriority priority) {
  QORPickPathList list;
  int id = 0;
  for (const Hit& hit : hits) {
    QORPickPath* const path = Make(hit);
    path->SetId(id++);
    list += path;
  }
  list.SortGraphicAttributeSet(priority);
  std::vector<int> order;
  for (const QORPickPath* path : list.GetPickPathList()) order.push_back(path->GetId());
  return order;
}

}  // namespace

// Push goes one level down and Load replaces what is at the current level. So loading first twice
// leaves one entry, and inner then takes its place.
TEST(QORPickPath, FollowsAWalk) {
  QOR3DBagRep *const bag = QOR3DBagRep::CreateRep(), *const inner = QOR3DBagRep::CreateRep();
  QOR3DCustomRep *const first = MakeSquare(0, 0, 0, 1, 0), *const second = MakeSquare(0, 0, 0, 1, 0);
  const auto reps = [](QORPickPath& path) {
    std::vector<QORRep*> result;
    for (int i = 0; i < path.Size(); ++i) result.push_back(path[i]);
    return result;
  };
  QORPickPath path(bag);
  path.Push();
  path.Load(first);
  path.Load(first);
  EXPECT_EQ(reps(path), (std::vector<QORRep*>{bag, first}));
  path.Load(inner);
  path.Push();
  path.Load(second);
  // A number is the element within the last rep and adds no entry.
  path.Load(7);
  EXPECT_EQ(reps(path), (std::vector<QORRep*>{bag, inner, second}));
  EXPECT_EQ(path.GetCurrentSubElement(), 7);

  QORPickPath copy(path);
  path.Pop();
  path.Load(-1);
  EXPECT_EQ(reps(path), (std::vector<QORRep*>{bag, inner}));
  EXPECT_FALSE(path.HasSubElement());
  EXPECT_EQ(reps(copy), (std::vector<QORRep*>{bag, inner, second}));
  EXPECT_EQ(copy.GetCurrentSubElement(), 7);
  // Paths don't keep their reps alive: after these releases the copy has to notice that they are
  // gone.
  for (QORRep* rep : {static_cast<QORRep*>(bag), static_cast<QORRep*>(inner), static_cast<QORRep*>(first),
                      static_cast<QORRep*>(second)})
    rep->Release();
  EXPECT_FALSE(copy.IsValid());
}

TEST(QORPickPath, HitsInTheFrameOfTheRoot) {
  QORPickPath path;
  path.SetIntersection(QORMathPoint(1, 2, 3));
  path.SetNormal(QORMathDirectionf(0, 1, 0));
  path.SetTangent(QORMathDirectionf(1, 0, 0));
  // The columns are the images of the axes, so (1, 2, 3) goes to 1 * (0, 2, 0) + 2 * (-2, 0, 0) +
  // 3 * (0, 0, 2) + (10, 0, 0) = (6, 2, 6).
  path.SetMatrix(QOR4x4Matrix(QORMathVector(0, 2, 0), QORMathVector(-2, 0, 0), QORMathVector(0, 0, 2),
                              QORMathVector(10, 0, 0)));
  EXPECT_EQ(path.GetGlobalIntersectionPoint(), QORMathPoint(6, 2, 6));
  EXPECT_EQ(path.GetGlobalNormal(), QORMathDirectionf(-1, 0, 0));
  path.SetDimension(4);  // a line, through a filter
  EXPECT_EQ(path.GetDimension(), 1);
  EXPECT_EQ(path.GetGlobalNormal(), QORMathDirectionf(0, 1, 0)) << "the tangent";

  // A slope that gets three times as long, and lies in a mirror.
  path.SetDimension(2);
  path.SetNormal(QORMathDirectionf(-1, 0, 1)), path.SetTangent(QORMathDirectionf(1, 0, 1));
  // Normals go by the inverse transpose: (-1, 0, 1) becomes (-1/3, 0, 1), which has the direction
  // of (-1, 0, 3). The tangent goes by the matrix itself, to (3, 0, 1). Both have the length
  // sqrt(10). The mirrored y must not turn the normal round.
  path.SetMatrix(QOR4x4Matrix(QORMathVector(3, 0, 0), QORMathVector(0, -1, 0), QORMathVector(0, 0, 1), {}));
  EXPECT_NEAR(path.GetGlobalNormal().x, -1 / std::sqrt(10), 1e-6);
  EXPECT_NEAR(path.GetGlobalNormal().z, 3 / std::sqrt(10), 1e-6);
  EXPECT_NEAR(path.GetGlobalTangentVector().x, 3 / std::sqrt(10), 1e-6);

  path.SetMatrix(QOR4x4Matrix());
  path.SetMatrix(QOR3x3Matrix(QORMathVector2Df(0, 2), QORMathVector2Df(-2, 0), QORMathPoint2Df(10, 0)));
  // The matrix of the plane takes (1, 2) to (6, 2), and the hit's z of 3 is dropped.
  EXPECT_EQ(path.GetGlobalIntersectionPoint(), QORMathPoint(6, 2, 0));
}

TEST(QORPickPath, CopiesKeepTheirMatrices) {
  const QOR4x4Matrix moved(QORMathVectorf(1, 2, 3)),
      turned(QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0), QORMathVector(0, 0, 1), QORMathVector(5, 0, 0));
  const QOR3x3Matrix onSheet(QORMathVector2Df(4, 5));
  const QORMathPoint point(1, 1, 1);
  for (const QOR4x4Matrix& matrix : {moved, turned}) {
    QORPickPath path, assigned;
    path.SetMatrix(matrix);
    path.SetMatrix(onSheet);
    path.SetPrimitiveItem(3, 4);
    path.SetIntersection(point);
    const QORPickPath copy(path);
    assigned = path;
    // The original changes after it was copied. A copy that shared its matrices would now see
    // identities.
    path.ForgetHit();
    path.SetMatrix(QOR4x4Matrix());
    path.SetMatrix(QOR3x3Matrix());
    EXPECT_TRUE(path.GetMatrix().IsIdentity() && path.Get2DMatrix().IsIdentity());
    for (const QORPickPath* const other : {&copy, static_cast<const QORPickPath*>(&assigned)}) {
      // With both matrices set, the one of space decides: (1, 1, 1) goes to (2, 3, 4) under the
      // first and to (4, 1, 1) under the second.
      EXPECT_EQ(other->GetGlobalIntersectionPoint(), matrix * point);
      EXPECT_TRUE(other->GetMatrix().IsEqualTo(matrix));
      EXPECT_EQ(other->Get2DMatrix().GetTranslation(), QORMathVector2Df(4, 5));
      int item = 0;
      unsigned kind = 0;
      other->GetPrimitiveItem(item, kind);
      EXPECT_EQ(item, 3);
      EXPECT_EQ(kind, 4u);
    }
  }
}

TEST(QORPickPathList, HoldsOneReferenceUpToItsLimit) {
  QORPickPathList list;
  list.SetMaxPickLimit(2);
  QORPickPath* paths[3];
  // The third path is beyond the limit and refused, so its one reference stays with the test.
  for (QORPickPath*& path : paths) list += path = Make({});
  EXPECT_EQ(list.GetPathCount(), 2);
  EXPECT_FALSE(list.IsContained(paths[2]));
  paths[2]->Release();
  {
    const QORPickPathList copy(list);
    EXPECT_EQ(paths[0]->GetRefNbr(), 2);
  }
  EXPECT_EQ(paths[0]->GetRefNbr(), 1);
  EXPECT_TRUE(list.GetOverlapInformation());
  // Both hits were at depth 1 and overlapped. At 0.5 this one lies alone in front.
  paths[1]->SetDeep(0.5f);
  EXPECT_FALSE(list.GetOverlapInformation());
  // Removal hands the list's reference back, so the test has to release it.
  list -= paths[0];
  paths[0]->Release();
  EXPECT_EQ(list.GetPathCount(), 1);
}

TEST(QORPickPathList, SortsByWhatTheCallerPrefers) {
  const std::initializer_list<Hit> hits = {{.dimension = 2, .depth = 0.2f, .distance = 2},
                                           {.dimension = 1, .depth = 0.4f, .distance = 3},
                                           {.dimension = 0, .priority = 54, .zBuffer = 0},
                                           {.dimension = 1, .depth = 0.6f, .distance = 1},
                                           {.dimension = 1, .depth = 0.2f, .distance = 4}};
  // Hit 2 is not sorted by depth and leads. The others follow at 0.2, 0.2, 0.4 and 0.6.
  EXPECT_EQ(Sort(hits, QORPickNearest), (std::vector<int>{2, 4, 0, 1, 3}))
      << "lines before faces at one depth";
  EXPECT_EQ(Sort(hits, QORPickThinnest), (std::vector<int>{2, 4, 1, 3, 0}));
  EXPECT_EQ(Sort(hits, QORPickClosest), (std::vector<int>{2, 3, 1, 4, 0}));
  for (const int zBuffer : {0, 1})
    EXPECT_EQ(Sort({{.zBuffer = zBuffer}, {.zBuffer = zBuffer}, {.zBuffer = zBuffer, .distance = 1}},
                   QORPickClosest),
              (std::vector<int>{1, 0, 2}))
        << "of equals, what was drawn last";
}

TEST(QORPickPathList, HiddenHitsComeBehindOrGo) {
  QORPickPathList list;
  QORPickPath *const face = Make({}), *const line = Make({.dimension = 1}),
                     *const hiddenLine = Make({.dimension = 1}), *const hiddenFace = Make({});
  hiddenLine->SetAsHidden(1, QORVizPickPathHiddenMode(1));
  hiddenFace->SetAsHidden(1, QORVizPickPathHiddenMode(1));
  // Added worst first, so that the order can only come from sorting. The hidden face goes, while
  // the hidden line follows the visible one but still precedes the face.
  for (QORPickPath* path : {hiddenFace, hiddenLine, face, line}) list += path;
  list.SortGraphicAttributeSet(QORPickClosest);
  ASSERT_EQ(list.GetPathCount(), 3);
  EXPECT_EQ(list.GetPickPathList()[0], line);
  EXPECT_EQ(list.GetPickPathList()[1], hiddenLine);
  EXPECT_EQ(list.GetPickPathList()[2], face);
}

// Viewpoints are drawn one over the other: what is added later lies in front.
TEST(QORPickPathList, DrawingsBehindAModelAreDropped) {
  const Stage stage;
  QOR2DViewpoint* const sheet = new QOR2DViewpoint;
  const Hit flat = {.priority = -5, .zBuffer = 0};
  for (const bool inFront : {false, true}) {
    QORPickPathList list;
    // Added before the model, the sheet lies behind it and its hit goes, whatever its priority of
    // -5. Added after the model, it stays and leads.
    if (!inFront) list += Make(flat, sheet);
    list += Make({}, &const_cast<Stage&>(stage).GetViewpoint());
    if (inFront) list += Make(flat, sheet);
    list.SortGraphicAttributeSet(QORPickNearest);
    EXPECT_EQ(list.GetPathCount(), inFront ? 2 : 1);
    EXPECT_EQ(list.GetPickPathList()[0]->GetPriority(), inFront ? -5 : 107);
  }
  sheet->Release();
}

TEST(QORPickPathList, KeepsFacesAtPickedEdges) {
  const auto makeFace = [] {
    const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0};
    const int triangle[] = {0, 3, 6};
    return new QOR3DFaceGP(points, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                           nullptr, 0, 0x15, nullptr, nullptr);
  };
  QOR3DFaceGP* const faces[] = {makeFace(), makeFace(), makeFace()};
  const int ends[] = {0, 3};
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  for (QOR3DFaceGP* face : faces) rep->AddGP(face, FaceLook(0));
  // The edge joins faces 0 and 2. Of the four hits only the one on face 1 lies at no picked edge,
  // and it goes.
  rep->AddGP(new QOR3DEdgeGP(faces[0], faces[2], ends, 2), LineLook(0));

  QORPickPathList list;
  for (int i = 0; i < 4; ++i) {
    QORPickPath* const path = Make({.dimension = i == 3 ? 1.f : 2.f});
    path->Load(rep);
    path->Load(i);
    list += path;
  }
  list.SelectFacesFromConnectedEdges();
  ASSERT_EQ(list.GetPathCount(), 3);
  EXPECT_EQ(list.GetPickPathList()[0]->GetCurrentSubElement(), 0);
  EXPECT_EQ(list.GetPickPathList()[1]->GetCurrentSubElement(), 2);
  rep->Release();
}
