/*
 * Checks free functions that measure, compare and convert reps, and those that read and write
 * scenes as QMV data. Small scenes with known positions and tessellation values go in, and the
 * answers are compared with numbers worked out by hand. The QMV test passes one scene through a
 * file, a buffer and a second buffer generated from the first, and expects the sag and the names
 * to survive. Buffers handed out by these calls are released with std::free.
 */
#include <cstdlib>
#include <cstring>
#include <gtest/gtest.h>

#include "format/QORQmvHeader.h"
#include "format/QORQmvServices.h"
#include "format/QORReadWriteQmv.h"
#include "meshtools/QORRepServices.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORVid3DBagRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "support/BoxBodies.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"

namespace {

using namespace BoxBodies;

struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Scene = std::unique_ptr<QOR3DBagRep, Destroyer>;

TEST(RepServices, MeasureWhatCounts) {
  QOR3DRep* const endless = QOR3DCustomRep::CreateRep();
  QOR3DRep* const ball = MakeBall(1, 0, 0, 1, 0xFFFFFFFF);
  ball->SetBoundingElement({{1, 0, 0}, 1});
  QORVid3DBagRep* const dialog = QORVid3DBagRep::CreateRep();
  // The matrices add up: the ball at (1, 0, 0) is moved by 2 in its dialog and by 1 in the root,
  // which gives (1, 3, 0).
  dialog->SetMatrix(QOR4x4Matrix(QORMathVectorf(0, 2, 0)));
  dialog->AddChild(*ball);
  const Scene root(MakeBag(QOR4x4Matrix(QORMathVectorf(0, 1, 0)), dialog));
  root->AddChild(endless);
  // The endless rep has no finite sphere. The flag leaves it out, so the ball alone sets the
  // result.
  const QOR3DBoundingSphere sphere = GetBoundingSphere(root.get(), QORRefuseInfinite);
  EXPECT_EQ(sphere.GetCenter(), QORMathPointf(1, 3, 0));
  EXPECT_NEAR(sphere.GetRadius(), 1, 1e-6);
  EXPECT_TRUE(IsRepValid(endless, 0) && !IsRepValid(endless, QORRefuseInfinite) && !IsRepValid(nullptr, 0));
  ball->SetShowMode(1, 0);
  // With the ball hidden nothing finite is left to measure, and the sphere is empty.
  EXPECT_TRUE(GetBoundingSphere(root.get(), QORRefuseInfinite).IsEmpty());
}

TEST(RepServices, FindFilters) {
  QOR3DSemanticBagRep* const wires = QOR3DSemanticBagRep::CreateRep(QOR3DSemanticBagRep::Wires);
  const Scene root(MakeBag(QOR4x4Matrix(), wires));
  // A filter for another kind of semantic bag must pass this one by.
  QORVisSetSemanticFilter(root.get(), QOR3DSemanticBagRep::Points, 1);
  EXPECT_FALSE(wires->IsFiltered());
  QORVisSetSemanticFilter(root.get(), QOR3DSemanticBagRep::Wires, 1);
  EXPECT_TRUE(wires->IsFiltered());
  unsigned char hidden[4096];
  // Fails on a scene without a layer filter just as on null.
  EXPECT_EQ(QORVisGetLayerFilter(root.get(), hidden), E_FAIL);
  EXPECT_EQ(QORVisGetLayerFilter(nullptr, hidden), E_FAIL);
}

TEST(RepServices, CompareFacesCornerByCorner) {
  // The two faces differ in the width of their indices, which must not count as a difference.
  const Held<QOR3DFaceGP> box(MakeFaceGP(MakeBoxFace<uint16_t>(true)));
  const Held<QOR3DFaceGP> same(MakeFaceGP(MakeBoxFace<uint32_t>(false)));
  const unsigned offsets[] = {0, 6, 3};
  const Held<QOR3DFaceGP> other(MakeFaceGP(
      new QORViz3DFace(offsets, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, nullptr)));
  EXPECT_EQ(Compare2Faces(box.get(), same.get()), 0);
  EXPECT_EQ(Compare2Faces(box.get(), other.get()), 1 + 1);
  EXPECT_EQ(Compare2Faces(box.get(), nullptr), -1);
}

TEST(RepServices, ConvertTextsAndFindViewers) {
  // The byte E9 becomes the character with the same number, as in Latin-1.
  const std::unique_ptr<char16_t[]> wide(ConvertCharPtrToUnicode("\xE9t"));
  EXPECT_EQ(std::u16string(wide.get()), u"\u00E9t");
  // Narrowing keeps the low byte: 0x0141 becomes 0x41, which is the letter A.
  const std::unique_ptr<char[]> narrow(ConvertUnicodeToCharPtr(u"\u0141"));
  EXPECT_STREQ(narrow.get(), "A");
  // Just a recognizable value. It is passed through and compared, not dereferenced.
  auto* const viewer = reinterpret_cast<QORViewer*>(1);
  EXPECT_EQ(QORVizGetVizViewer(viewer), nullptr);
  QORVizSetViewerAccessFunc([](QORViewer* own) { return reinterpret_cast<QORVizViewer*>(own); });
  EXPECT_EQ(QORVizGetVizViewer(viewer), reinterpret_cast<QORVizViewer*>(viewer));
  // The function is set for the whole process, so it is taken out again for other tests.
  QORVizSetViewerAccessFunc(nullptr);
}

TEST(QmvServices, TellHowFilesWereTessellated) {
  const TemporaryDirectory directory;
  const std::string path = directory.Path("box.qmv"), missing = directory.Path("none.qmv");
  QORSurfacicRep *const rough = MakeSurfacicBody(), *const exact = MakeSurfacicBody();
  rough->SetGeomSag(0.5f);
  const Held<QOR3DBagRep> root(MakeBag(QOR4x4Matrix(), exact));
  root->AddChild(rough);
  // The rough body decides, although the exact one comes first in the bag.
  EXPECT_EQ(QORVisGetSag(root.get()), 0.5f);
  EXPECT_EQ(QORVisGetSag(nullptr), 0);
  ASSERT_EQ(QORWriteQmv(root.get(), path.c_str(), {}, nullptr, 0), 0);
  char* files[] = {const_cast<char*>(missing.c_str()), const_cast<char*>(path.c_str())};
  float* sags;
  // A file that is not there gives 0 in its place and does not stop the next one from being read.
  QORVisGetSag(files, 2, sags);
  EXPECT_TRUE(sags[0] == 0 && sags[1] == 0.5f);
  std::free(sags);
  // Without files the output is set to null, so the pointer freed above does not stay in it.
  QORVisGetSag(nullptr, 2, sags);
  EXPECT_EQ(sags, nullptr);

  char *first, *second;
  int size, secondSize;
  ASSERT_EQ(QORWriteQmv(root.get(), first, size, {}, nullptr, 0), 0);
  ASSERT_EQ(QORVisGenerateQmv(first, size, second, secondSize, {}), 0);
  EXPECT_EQ(QORVisGetSag(second, secondSize), 0.5f);
  std::free(second);
  // Ten bytes cut the data short, which must be reported as an error.
  EXPECT_NE(QORVisGenerateQmv(first, 10, second, secondSize, {}), 0);
  std::free(first);

  QORSceneGraph named;
  named.AttachTo(root.get());
  // The name lies in the index of the scene graph, not in the rep, so it has to come through
  // saving, generating and loading separately.
  named.GetIndex()->AddRepToIndex(exact, "exact");
  QORQMVSetting settings(QORQMVSetting::Usual);
  unsigned bytes;
  ASSERT_EQ(named.GetImpl()->SaveToQMV(first, bytes, settings, nullptr, 0), S_OK);
  ASSERT_EQ(QORVisGenerateQmv(first, bytes, second, secondSize, {}), 0);
  std::free(first);
  ASSERT_EQ(named.GetImpl()->LoadFromQMV(second, secondSize), S_OK);
  EXPECT_TRUE(named.GetIndex()->GetRep("exact"));
  std::free(second);

  // The answer is 0 while the bodies have no ZRWId set here, and 1 once both have one.
  EXPECT_EQ(ComputeCacheVersionFromQMV(*root), 0u);
  for (QORSurfacicRep* const body : {rough, exact}) body->SetZRWId(5);
  EXPECT_EQ(ComputeCacheVersionFromQMV(*root), 1u);
}

TEST(QmvServices, CompareHeadersWithTheSession) {
  QORQmvHeader header;
  EXPECT_EQ(CompareQmvHeaderWithSession(nullptr, 1), E_FAIL);
  for (const unsigned char mode : {0, 1}) {
    ASSERT_EQ(header.FillFromSession(1101330, mode), S_OK);
    EXPECT_EQ(CompareQmvHeaderWithSession(&header, mode), S_OK);
  }
  // Inverts one setting, so the header disagrees with the session whatever the session has.
  header.SetWireGaps(!header.GetWireGaps());
  EXPECT_EQ(CompareQmvHeaderWithSession(&header, 1), E_FAIL);
  // One below the version used above, and the different wire gaps no longer count.
  header.SetVersionNumber(1101329);
  EXPECT_EQ(CompareQmvHeaderWithSession(&header, 1), S_OK);
  int mode;
  double sag, curves;
  header.Get3DSagInformations(mode, sag, curves);
  // The sag still counts for the lower version: a change of 0.001 is enough to fail.
  header.Set3DSagInformations(mode, sag + 0.001, curves);
  EXPECT_EQ(CompareQmvHeaderWithSession(&header, 1), E_FAIL);
}

}  // namespace
