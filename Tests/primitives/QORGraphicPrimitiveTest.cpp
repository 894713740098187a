/*
 * Exercises the state and the services that graphic primitives have in common: decoration and id,
 * their copies and streams, reference and share counts, interfaces and visitors. A bounding
 * primitive serves for most cases, with Held keeping its reference, while a marker and a face
 * stand in where an interface or a chain of kinds is needed. Two counts are kept apart here:
 * references decide how long the object lives, shares are raised and lowered through
 * QORGPShareCountHandler. Dropping the last reference under a lock hands the object to the
 * scheduler, which keeps it until the unlock.
 */
#include <cstdlib>
#include <gtest/gtest.h>
#include <string>
#include <thread>

#include "Engine/IVisSG.h"
#include "base/QORVisualizationScheduler.h"
#include "primitives/PrimitiveSupport.h"
#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORGPShareCountHandler.h"
#include "primitives/QORIGPVisitor.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"

namespace {

using GP = Held<QOR3DBoundingGP>;

// The buffer belongs to the caller and goes back with free, after its bytes are copied. A null
// buffer has to come with length 0, or the string would read past the empty literal.
std::string Decoration(const QORGraphicPrimitive& gp) {
  char* bytes;
  int length;
  gp.GetDecoration(bytes, length);
  const std::string text(bytes ? bytes : "", length);
  std::free(bytes);
  return text;
}

}  // namespace

TEST(QORGraphicPrimitive, Decoration) {
  const GP gp(new QOR3DBoundingGP);
  char* bytes;
  int length;
  EXPECT_EQ(gp->GetDecoration(bytes, length), E_FAIL);
  gp->SetDecoration("hello", 5);
  gp->SetZRWId(7);
  // Raised so that the 0 expected of the copy shows that shares aren't copied along with the
  // fields.
  QORGPShareCountHandler::IncreaseShareCount(*gp);

  const GP copy(new QOR3DBoundingGP(*gp));
  // Changing the original after the copy shows that the copy has bytes of its own.
  gp->SetDecoration("other", 5);
  EXPECT_EQ(Decoration(*copy), "hello");
  EXPECT_EQ(copy->GetZRWId(), 7u);
  EXPECT_EQ(copy->GetShareCount(), 0u);

  // A length that a stream couldn't tell from the marker changes nothing.
  gp->SetDecoration(std::string(70000, 'x').c_str(), 65535);
  EXPECT_EQ(Decoration(*gp), "other");

  // The marker leaves the primitive decorated but without bytes to give: the call succeeds with a
  // null pointer.
  gp->SetDecoration(QORGraphicPrimitive::GetUnknownDecoration(), 9);
  EXPECT_TRUE(gp->IsDecoration());
  EXPECT_EQ(gp->GetDecoration(bytes, length), S_OK);
  EXPECT_EQ(bytes, nullptr);
}

TEST(QORGraphicPrimitive, StreamsItsFieldsByVersion) {
  const GP gp(new QOR3DBoundingGP);
  gp->SetZRWId(0x12345678);
  gp->SetDecoration("ab", 2);
  // One primitive is written at four versions: the first carries neither field, the next two bring
  // back the id alone, the last both.
  const struct {
    int version;
    unsigned id;
    const char* decoration;
  } cases[] = {
      {1100100, 0, ""}, {1100200, 0x12345678, ""}, {1100700, 0x12345678, ""}, {210042400, 0x12345678, "ab"}};
  for (const auto& c : cases) {
    const GP copy(new QOR3DBoundingGP);
    EXPECT_TRUE(Restore(*gp, *copy, c.version)) << c.version;
    EXPECT_EQ(copy->GetZRWId(), c.id) << c.version;
    EXPECT_EQ(Decoration(*copy), c.decoration) << c.version;
  }
  // One byte means that there is a decoration which nobody knows.
  gp->SetDecoration("a", 1);
  const GP copy(new QOR3DBoundingGP);
  EXPECT_TRUE(Restore(*gp, *copy, 210042400));
  EXPECT_TRUE(copy->IsDecoration());
  EXPECT_EQ(Decoration(*copy), "");
}

static void ReleaseWhileDestructionsAreLocked() {
  QORVisualizationScheduler::CreateInstance();
  QORVisualizationScheduler::LockCachedDestructions();
  QOR3DBoundingGP* const gp = new QOR3DBoundingGP;
  gp->AddRef();
  EXPECT_EQ(gp->Release(), 1u);
  EXPECT_EQ(gp->Release(), 0u);
  // The count is already 0, yet the object waits in the scheduler. After the unlock gp serves as a
  // mere address to look up, since the object may be gone.
  EXPECT_TRUE(QORVisualizationScheduler::IsStoredGP(gp));
  QORVisualizationScheduler::UnlockCachedDestructions();
  EXPECT_FALSE(QORVisualizationScheduler::IsStoredGP(gp));
}

TEST(QORGraphicPrimitive, StaysAliveWhileDestructionsAreLocked) {
  ReleaseWhileDestructionsAreLocked();
  // Links of reps may hold no references: frames draw primitives all the same.
  ExpectNoFailureWith("QORRep_AddRef_Release", "0", ReleaseWhileDestructionsAreLocked);
}

TEST(QORGraphicPrimitive, CountsSharesOnManyThreads) {
  const GP gp(new QOR3DBoundingGP);
  // Each run adds 20000 and takes off 19999, so two runs leave 2. An update lost between the
  // threads would leave another number.
  const auto share = [&] {
    for (int i = 0; i < 20000; ++i) QORGPShareCountHandler::IncreaseShareCount(*gp);
    for (int i = 0; i < 19999; ++i) QORGPShareCountHandler::DecreaseShareCount(*gp);
  };
  std::thread other(share);
  share();
  other.join();
  EXPECT_EQ(gp->GetShareCount(), 2u);
  QORGPShareCountHandler::DecreaseShareCount(*gp);
  QORGPShareCountHandler::DecreaseShareCount(*gp);
  ReportCapture reports;
  // Nothing is left to take off here, and the count must stay at 0 instead of going below it.
  QORGPShareCountHandler::DecreaseShareCount(*gp);
  EXPECT_EQ(gp->GetShareCount(), 0u);
  EXPECT_EQ(gp->IsInEdition(), 0);
}

TEST(QORGraphicPrimitive, InterfaceLiesBeforeTheObject) {
  const Held<QOR3DMarkerGP> marker(new QOR3DMarkerGP);
  IVisSG3DPoint* const point = marker->GetIVisSG3DPoint();
  EXPECT_EQ(reinterpret_cast<char*>(point) + 8, reinterpret_cast<char*>(marker.get()));
  EXPECT_EQ(point->GetObject(), marker.get());
  EXPECT_EQ(point->SetSymbolType(STAR), S_OK);
  EXPECT_EQ(marker->GetSymbolType(), STAR);
  void* found = nullptr;
  EXPECT_EQ(marker->QueryInterface(IID_IVisSG3DPoint, &found), S_OK);
  EXPECT_EQ(found, point);
  // QueryInterface took a reference, unlike GetIVisSG3DPoint, so giving it back leaves the one of
  // Held.
  EXPECT_EQ(point->Release(), 1u);
}

TEST(QORGPDefaultVisitor, HandsKindsToTheirMoreGeneralOnes) {
  struct Visitor : QORGPDefaultVisitor {
    void VisitGraphicPrimitive(const QORGraphicPrimitive& gp) override { generic = &gp; }
    void Visit3DBoundingGP(const QOR3DBoundingGP& gp) override {
      bounding = &gp;
      // A face arrives here as a bounding primitive; this call passes it on to
      // VisitGraphicPrimitive. Without it generic would stay null.
      QORGPDefaultVisitor::Visit3DBoundingGP(gp);
    }
    const QORGraphicPrimitive* generic = nullptr;
    const QOR3DBoundingGP* bounding = nullptr;
  } visitor;
  const Held<QOR3DFaceGP> face(MakeSquare());
  face->Visit(visitor);
  EXPECT_EQ(visitor.bounding, face.get());
  EXPECT_EQ(visitor.generic, face.get());
}
