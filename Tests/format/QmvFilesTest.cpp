#include <gtest/gtest.h>

#include "FileScene.h"
#include "System/QORUuid.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DCustomRep.h"
#include "support/Stage.h"
#include "twod/QOR2DTo3DRep.h"

// Written again, the scene gives the same bytes: all that files hold came back, sharing included.
TEST(QmvFiles, BringScenesBackInAllVersions) {
  const FileScene scene;
  const std::vector<uint32_t> picture = Draw(*scene.root);
  for (const int target : {0, 210041800, 2100000, 1102110, 1101410}) {
    SCOPED_TRACE(target);
    const std::string file = Save(*scene.root, target);
    ASSERT_FALSE(file.empty());
    const qmvFileStatus read = Load(file);
    ASSERT_EQ(read.status, 0);
    const Root root(read.root);
    EXPECT_TRUE(Save(*root, target) == file);
    EXPECT_TRUE(Draw(*root) == picture);
  }
}

TEST(QmvFiles, KeepClassesAndWhatIsShared) {
  const FileScene scene;
  const qmvFileStatus read = Load(Save(*scene.root));
  ASSERT_EQ(read.status, 0);
  const Root root(read.root);
  ASSERT_EQ(root->GetChildren()->Size(), scene.root->GetChildren()->Size());
  EXPECT_EQ(root->GetRefCount(), 1u);

  QOR3DBagRep& wrapped = Child<QOR3DBagRep>(*root, FileScene::Wrapped);
  QORUuid uuid;
  EXPECT_EQ(wrapped.GetUuid(uuid), S_OK);
  EXPECT_EQ(uuid, QORUuid("00112233-4455-6677-8899-aabbccddeeff"));
  EXPECT_TRUE(wrapped.GetMatrix()->IsEqualTo(QOR4x4Matrix(QORMathVectorf(0.3f, 0.4f, 0.5f))));
  EXPECT_TRUE(wrapped.GetRepGAS().GetHighlightMode());

  QOR3DCustomRep& part = Child<QOR3DCustomRep>(Child(*root, FileScene::Part), 0);
  EXPECT_EQ(&part, &Child(Child(*root, FileScene::PartAgain), 0));
  EXPECT_EQ(part.GetNbParents(), 2);
  EXPECT_EQ(part.GetLayerNumber(), 7);
  EXPECT_EQ(part.GetDIZId(), 1234u);
  auto* const face = static_cast<QOR3DFaceGP*>(part.GetGP(0));
  auto* const other = static_cast<QOR3DFaceGP*>(part.GetGP(1));
  EXPECT_EQ(face->GetVertexBuffer(), other->GetVertexBuffer());
  QOR3DBoundingGP *first, *second;
  static_cast<QOR3DEdgeGP*>(part.GetGP(2))->GetBoundingGPs(&first, &second);
  EXPECT_TRUE(first == face && second == other);

  QOR3DCustomRep& primitives = Child<QOR3DCustomRep>(*root, FileScene::Primitives);
  QOR3DCustomRep& same = Child<QOR3DCustomRep>(*root, FileScene::SamePrimitives);
  EXPECT_TRUE(same.GetGP(0) == primitives.GetGP(0) && same.GetGP(1) == primitives.GetGP(6));
  EXPECT_EQ(same.GetGP(1), same.GetGP(2));

  float scale;
  Child<QOR3DBagRepWithToleranceScale>(*root, FileScene::Scaled).GetToleranceScale(scale);
  EXPECT_EQ(scale, 0.25f);
  EXPECT_EQ(Child<QOR2DTo3DRep>(*root, FileScene::Sheet).GetStaticMode(), 2);
  EXPECT_TRUE(Child(*root, FileScene::Plain).IsHidden());
}

// Whatever a reader accepts can be drawn, and all else is refused without a root.
TEST(QmvFiles, DamagedOnesNeitherCrashNorHang) {
  const FileScene scene;
  const std::string file = Save(*scene.root);
  int accepted = 0;
  const auto check = [&](const std::string& damaged) {
    const qmvFileStatus read = Load(damaged, 2);
    ASSERT_EQ(read.status == 0, read.root != nullptr);
    const Root root(read.root);
    if (root) ++accepted, Draw(*root);
  };
  testing::internal::CaptureStderr();  // the library underneath complains there
  for (size_t i = 0; i < 50; ++i) check(file.substr(0, i * file.size() / 50));
  EXPECT_EQ(accepted, 0);
  unsigned random = 11;
  const auto next = [&](size_t below) { return (random = random * 1664525 + 1013904223) / 7 % below; };
  for (int round = 0; round < 1000; ++round) {
    std::string damaged = file;
    for (size_t i = next(3) + 1; i > 0; --i) {
      char& byte = damaged[next(file.size())];
      byte = static_cast<char>(next(2) ? byte ^ 1 << next(8) : next(256));
    }
    check(damaged);
  }
  testing::internal::GetCapturedStderr();
}

// With primitives that many reps share, which have to be read before those.
TEST(QmvFiles, SeveralThreadsReadTheSameScene) {
  const Root scene(QOR3DBagRep::CreateRep());
  QORGraphicPrimitive* shared = nullptr;
  for (int i = 0; i < 300; ++i) {
    QOR3DCustomRep* const ball = MakeBall(0, 0, 0, 1 + 0.01f * static_cast<float>(i), 0x80A0C0FF);
    if (i % 100 == 7) {
      shared = ball->GetGP(0);
    } else if (shared && i % 3 == 0) {
      shared->AddRef();
      ball->AddGP(shared, FaceLook(0xFF0000FF));
    }
    scene->AddChild(*MakeBag(QOR4x4Matrix(QORMathVectorf(static_cast<float>(i), 0, 0)), ball));
  }
  const std::string file = Save(*scene);
  for (const int threads : {1, 8, 8, 8}) {
    const qmvFileStatus read = Load(file, threads);
    ASSERT_EQ(read.status, 0);
    EXPECT_TRUE(Save(*Root(read.root)) == file);
  }

  const FileScene other;
  const std::string small = Save(*other.root);
  const char* const files[] = {file.data(), small.data(), "no file", small.data()};
  const int sizes[] = {static_cast<int>(file.size()), static_cast<int>(small.size()), 7,
                       static_cast<int>(small.size())};
  qmvFileStatus* const read = QORReadQmvFilesMT(files, sizes, 4, 0, 4, 6, QORQMVCompoundStorage);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(read[i].status, i == 2 ? 2 : 0);
    const Root root(read[i].root);
    EXPECT_TRUE(!root || Save(*root) == (i == 0 ? file : small));
  }
  std::free(read);
}
