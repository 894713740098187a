// What the environment and recorded sessions change in picking. A process reads most of it once, so those
// cases run in processes of their own.

#include <cstdlib>
#include <gtest/gtest.h>

#include "System/QORRecord.h"
#include "picking/PickSupport.h"
#include "primitives/QOR3DLineGP.h"
#include "settings/QORVisualizationSettings.h"
#include "support/OwnProcess.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DPolygonGP.h"
#include "viewpoint/QOR2DViewpoint.h"

namespace {

constexpr uint32_t Red = 0xCC3311FF;
constexpr float CenterX = Stage::Width / 2.f, CenterY = Stage::Height / 2.f;

// The name by which the picking render knows the handles of segments.
class PlkSegmentManipulatorRep : public QOR3DCustomRep {
  QORDeclareClass;
};
QORImplementClass(PlkSegmentManipulatorRep, QOR3DCustomRep);

// The window reaches 0.02 units from the middle, and 0.015 more when it is widened. The line lies between.
bool OnlyHandlesAreHitFromFartherAway() {
  // The mode stays set after this function returns, so call it only in a process of its own.
  QORSetAccuratePickingMode(1);
  const float ends[] = {-1, 0.03f, 0, 1, 0.03f, 0};
  Stage stage;
  QOR3DCustomRep* const handle = new PlkSegmentManipulatorRep;
  handle->AddGP(new QOR3DLineGP(ends, 2, 1, 1), {0xFF040410, Red});
  // The sphere reaches down to 1.03 - 1 = 0.03, just like the line, so the bounds too lie outside
  // the normal window and must be tested with the wider one.
  handle->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 1.03f, 0), 1, 0));
  // The same line without the handle's class comes before and after the handle. A window that
  // stayed wide after the handle would hit the second one.
  stage.Add(MakeRep(new QOR3DLineGP(ends, 2, 1, 1), {0xFF040410, Red}));
  stage.Add(handle);
  stage.Add(MakeRep(new QOR3DLineGP(ends, 2, 1, 1), {0xFF040410, Red}));
  const Pick pick(stage.GetSupport(), CenterX, CenterY, 1);
  return pick.Count() == 1 && GetLeaf(*pick.Best()) == handle;
}

bool AFullListKeepsTheNearest() {
  Stage stage;
  // The first three squares already fill the list with 1, -2 and 0. To keep the nearest, 3 must
  // push out -2, and 2 must push out 0.
  for (const float z : {1.f, -2.f, 0.f, 3.f, -1.f, 2.f}) stage.Add(MakeSquare(0, 0, z, 1, Red));
  QORPickPathList hits;
  hits.SetMaxPickLimit(3);
  QORPickingRender render(stage.GetSupport(), CenterX + 5, CenterY, 0, 0, hits);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
  hits.SortGraphicAttributeSet(QORPickNearest);
  std::vector<float> heights;
  for (QORPickPath* hit : hits.GetPickPathList()) {
    heights.push_back(std::round(hit->GetIntersection().z));
    // The centre of the bounds tells which square the path names. An entry that is replaced needs
    // its rep and its point renewed together.
    if (static_cast<QOR3DRep*>(GetLeaf(*hit))->GetBoundingElement().GetCenter().z != heights.back())
      return false;
  }
  return heights == std::vector<float>{3, 2, 1};
}

bool AnAreaIsHitWhereTheViewClipsIt() {
  const float corners[] = {-50, -50, 50, -50, 50, 50, -50, 50};
  Stage stage;
  QOR2DViewpoint* const sheet =
      new QOR2DViewpoint(QORMathPoint2Df(), 1 / stage.GetSupport().GetMMInSupportUnit());
  sheet->AddRep(QOR2DCustomRep::CreateRep(new QOR2DPolygonGP(corners, 4, 1, 0, nullptr, nullptr, nullptr),
                                          {0xFF041400, Red}));
  sheet->CreateClippedViewport({-10, -10}, {10, 10}, 1);
  stage.GetSupport().AddViewpoint(sheet, 1);
  // 30 to the right lies past the clip, which ends at 10, but within the area, which ends at 50.
  return Pick(stage.GetSupport(), CenterX + 30, CenterY, 1).Count() != 0;
}

}  // namespace

TEST(PickingSwitchesDeathTest, AFullListMayKeepTheBestHits) {
  ExpectWith("PICKPATH_PSEUDO_SORT", "1", AFullListKeepsTheNearest);
}

TEST(PickingSwitchesDeathTest, AccuratePickingMayWidenTheWindowForHandles) {
  ExpectWith("EasySegmentManipulatorForAccuratePicking", "1", OnlyHandlesAreHitFromFartherAway);
}

TEST(PickingSwitchesDeathTest, OldSessionsHitAreasOutsideClippedViews) {
  static constexpr const char* Feature = "TestCursorOutsideClipped2DViewport";
  ExpectWith("RollbackTestCursorOutsideClipped2DViewport", "1", AnAreaIsHitWhereTheViewClipsIt);
  ExpectInOwnProcess([] {
    // An empty recording has no level for the feature, so the replay keeps the old behaviour and
    // the area is hit.
    QORRecord::StartReplay({});
    return AnAreaIsHitWhereTheViewClipsIt();
  });
  ExpectInOwnProcess([] {
    QORRecord::StartReplay({{Feature, 1}});
    return !AnAreaIsHitWhereTheViewClipsIt();
  });
  ExpectInOwnProcess([] {
    // A capture runs the current behaviour and must note the feature at level 1, or a later replay
    // would fall back to the old one.
    QORRecord::StartCapture();
    return !AnAreaIsHitWhereTheViewClipsIt() && QORRecord::Stop()[Feature] == 1;
  });
}

TEST(PickingSwitches, OldSessionsSortElementsAsTheirRep) {
  Stage stage;
  QOR3DCustomRep* const rep = MakeSquare(0, 0, 0, 1, Red);
  stage.Add(rep);
  // Drives the render by hand: the rep is announced with a default look and its element with that
  // of a face. The depth flag of the hit tells which of the two was used.
  const auto isSortedByDepth = [&] {
    QORPickPathList hits;
    QORPickingRender render(stage.GetSupport(), CenterX, CenterY, 1, 1, hits);
    render.BeginDraw(stage.GetViewpoint());
    render.IsDrawable(QORGraphicAttributeSet(), *rep, nullptr);
    render.IsDrawable(FaceLook(Red), 0, 1);
    rep->GetGP(0)->Draw(render);
    render.EndDraw(stage.GetViewpoint());
    return hits.GetPathCount() == 1 && hits.GetPickPathList()[0]->GetZBuffer();
  };
  QORRecord::StartReplay({});
  EXPECT_FALSE(isSortedByDepth());
  QORRecord::StartReplay({{"IADRecordLevel", 1}});
  EXPECT_TRUE(isSortedByDepth());
  // This case has no process of its own, so the replay must end here.
  QORRecord::Stop();
}
