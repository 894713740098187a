/*
 * Checks that a host may wait, inside a callback, for another thread that does the same work. Each
 * case runs its work once on the test's thread; the callback then starts it again elsewhere and
 * waits for the end. A lock held during the callback would stop that thread and show up as a
 * timeout.
 */
#include <future>
#include <thread>

#include "Math/QORMathTransformation.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "graph/QORRepCallbackManager.h"
#include "support/PlacedVisitor.h"
#include "support/QORSupport.h"
#include "support/Roads.h"
#include "support/Stage.h"
#include "support/UVCylinder.h"

namespace {

void MeasureView(Stage& stage) {
  QOR3DBoundingBoxRender render(stage.GetSupport(), {}, QOR3DBoundingBoxRender::BoxOnly, false);
  render.Draw(stage.GetSupport().GetListOfViewpoint(), 0, 0);
}

void DrawByEngine(Stage& stage) {
  Take(stage, Engine);
  stage.Draw();
}

void ReadRefined(Stage&) {
  PlacedVisitor visitor;
  visitor.VisitTriangles(1);
  QORVizUV3DRep* const cylinder = UVCylinder::MakeCylinder();
  visitor.Visit(*cylinder);
  cylinder->Destroy();
}

}  // namespace

// No lock is held as a host is told of these: it may wait for a thread that does the same.
TEST(ToldHosts, MayWaitForOtherThreads) {
  using Manager = QORRepCallbackManager;
  struct Host {
    void (*work)(Stage&);
    const std::thread::id own = std::this_thread::get_id();
    int count = 0;
    // Kept beyond the callback, because the destructor of such a future waits for its thread and
    // would hang there if a lock were held.
    std::vector<std::future<void>> others{};  // which end once nobody holds them up
    void OnEvent(const char*, void*, QORNotification*, void*, int) {
      // Events from the helper threads end here, or each would start another.
      if (std::this_thread::get_id() != own) return;
      ++count;
      // Once one wait has failed, further ones would only cost ten seconds each.
      if (testing::Test::HasFailure()) return;
      others.push_back(std::async(std::launch::async, [this] {
        Stage stage;
        work(stage);
      }));
      EXPECT_EQ(others.back().wait_for(std::chrono::seconds(10)), std::future_status::ready);
    }
  };
  constexpr std::pair<const char* (*)(), void (*)(Stage&)> cases[] = {
      {Manager::VISU_MANAGER_3DBAG_REP_DELETED, MeasureView},
      {Manager::VISU_MANAGER_3DBAG_REP_DELETED, DrawByEngine},
      {Manager::VISU_MANAGER_VIZVERTEXBUFFER_DELETED, ReadRefined}};
  for (const auto& [event, work] : cases) {
    SCOPED_TRACE(event());
    Stage stage;
    Host host{work};
    const int id = AddCallback(&host, Manager::GetQORRepCallbackManager(), event(), &Host::OnEvent);
    work(stage);
    // The callback points to the local host and must be gone before it.
    Manager::GetQORRepCallbackManager()->RemoveCallback(id);
    // Without an event the test would pass and prove nothing.
    EXPECT_GT(host.count, 0);
  }
}
