/*
 * Forces small graphs of reps in and out of memory through QORLDHRecursiveLoader and checks which
 * of them were reached by rep, by path and through filters. Each rep made by the fixture carries a
 * ring with a Data composite that records the state forced on it, and GetLoaded() turns these
 * records into a set of reps to compare. The default context is shared with other tests, so the
 * fixture installs its own helper and resources manager there and takes them out at the end.
 */
#include <gtest/gtest.h>
#include <set>

#include "composites/QORCompModelIdentification.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGPLMHelper.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "io/QORCompOutOfCore.h"
#include "io/QORLDHLoadFilter.h"
#include "io/QORLDHRecursiveLoader.h"
#include "io/QORSGResourcesManagerDefaultImpl.h"
#include "reps/QOR3DBagRep.h"

namespace {

QORSGContext& Context() {
  return QORSGContext::Get(QORSGContext::Default);
}

struct Data : QORSGCompositeHost1<QORCompOutOfCore, QORSGComposite> {
  HRESULT ScheduleJobs(unsigned char, float, QORSGMsgLoopJobs&) override { return S_OK; }
  // The state is set before the result is returned, so a composite told to fail still counts as
  // loaded in GetLoaded(). onLoad is emptied before it is called and therefore runs once.
  HRESULT ForceLoadState(bool load) override {
    isLoaded = load;
    if (load && onLoad) std::exchange(onLoad, nullptr)();
    return result;
  }
  unsigned char GetLoadState() override { return isLoaded; }
  void SetVisibleAtFrame(unsigned char) override {}

  bool isLoaded = false;
  HRESULT result = S_OK;
  std::function<void()> onLoad;
};

struct Helper : QORSGCompositeHost1<QORSGPLMHelper, QORSGComposite> {
  void ForgetContext(QORSGContext*) override {}
  void NotifyForcedLoad(QORCompositeTPtr<QORCompModelIdentification>& model) override {
    models.insert(model.Get());
  }
  bool IsDownloadAllowed() override { return true; }
  void EndForcedLoad(bool) override { ++ends; }

  std::set<QORCompModelIdentification*> models;
  int ends = 0;
};

// Who may be collected.
struct Resources : QORSGResourcesManagerDefaultImpl {
  HRESULT RegisterForGarbageCollect(QORCompOutOfCore& composite) override {
    collected.insert(&composite);
    return S_OK;
  }
  HRESULT Forget(QORCompOutOfCore& composite) override {
    collected.erase(&composite);
    return S_OK;
  }
  // A multiset shows when a composite is registered twice, whereas erase() removes all its entries
  // at once.
  std::multiset<QORCompOutOfCore*> collected;
};

struct Refuse : QORLDHBaseLoadFilter {
  // Refuses one rep the first time it is asked about and takes it from then on. The place is noted
  // before the decision, so the size is 1 at the first question and 2 at the second; clearing
  // places starts this anew.
  bool operator()(QORRep* rep, const QOR4x4Matrix& matrix) const override {
    double elements[16];
    matrix.GetMatrix(elements);
    places[rep].push_back(elements[12]);
    return rep != refused || places[rep].size() > 1;
  }
  QORRep* refused = nullptr;
  mutable std::map<QORRep*, std::vector<double>> places;  // how far along x, for each time asked
};

// root holds left and right, which both hold shared; that holds leaf. Left and right are moved.
class QORLDHRecursiveLoaderTest : public testing::Test {
 protected:
  // The members are initialised before this body runs, so the loader already exists when the
  // helper and the manager are installed and has to look them up in the context later.
  QORLDHRecursiveLoaderTest() {
    Context().SetSGPLMHelper(helper.Get());
    Context().SetSGResourcesManager(resources.Get());
    left->SetMatrix(QOR4x4Matrix(QORMathVectorf(10, 0, 0)));
    right->SetMatrix(QOR4x4Matrix(QORMathVectorf(20, 0, 0)));
    root->AddChild(*left);
    root->AddChild(*right);
    left->AddChild(*shared);
    right->AddChild(*shared);
    shared->AddChild(*leaf);
  }
  ~QORLDHRecursiveLoaderTest() override {
    root->Destroy();
    Context().SetSGPLMHelper(nullptr);
    Context().SetSGResourcesManager(former);
  }

  QOR3DBagRep* Make() {
    QOR3DBagRep* const rep = QOR3DBagRep::CreateRep();
    const QORSGCompositeRing::Ptr ring = new QORSGCompositeRingDefaultImpl(Context());
    const QORCompositeTPtr<Data> composite = new Data;
    ring->AddComposite(composite, QORRingAnnounce);
    ring->AddComposite(new QORCompModelIdentificationDefaultImpl, QORRingAnnounce);
    ring->SetAssociation(rep, QORAssociateRing);
    data[rep] = composite;
    return rep;
  }
  std::set<QORRep*> GetLoaded() const {
    std::set<QORRep*> loaded;
    for (const auto& [rep, composite] : data) {
      if (composite->isLoaded) loaded.insert(rep);
    }
    return loaded;
  }

  // Has to be declared before the reps, because their initialisers call Make(), which writes to
  // this map.
  std::map<QORRep*, QORCompositeTPtr<Data>> data;
  QOR3DBagRep *const root = Make(), *const left = Make(), *const right = Make(), *const shared = Make(),
                     *const leaf = Make();
  const QORCompositeTPtr<Helper> helper = new Helper;
  // Read before the constructor's body installs the fixture's manager, so that the destructor can
  // put the earlier one back.
  const QORCompositeTPtr<QORSGResourcesManager> former = Context().GetSGResourcesManager();
  const QORCompositeTPtr<Resources> resources = new Resources;
  QORLDHRecursiveLoader loader{Context(), false};
};

}  // namespace

TEST_F(QORLDHRecursiveLoaderTest, LoadsAndUnloadsBranches) {
  using Reps = std::set<QORRep*>;
  EXPECT_EQ(loader.ForceLoad(left), S_OK);
  EXPECT_EQ(GetLoaded(), (Reps{left, shared, leaf}));
  EXPECT_EQ(helper->models.size(), 3u);
  EXPECT_EQ(helper->ends, 1);
  // The null entry turns the result into E_FAIL, but leaf is unloaded all the same.
  EXPECT_EQ(loader.ForceUnload(std::vector<QORRep*>{leaf, nullptr}), E_FAIL);
  EXPECT_EQ(GetLoaded(), (Reps{left, shared}));
  EXPECT_EQ(loader.ForceLoad(static_cast<QORRep*>(nullptr)), E_FAIL);

  QORRepPath path;
  path.AddRep(*root, 0);
  path.AddRep(*right, 0);
  EXPECT_EQ(loader.ForceUnload(path), S_OK);
  // The path ends at right, so right and all below it are unloaded. That takes shared away from
  // left too, which stays loaded itself.
  EXPECT_EQ(GetLoaded(), (Reps{left}));
  data[shared]->result = E_UNEXPECTED;
  // Both the null path and the failing composite call for E_FAIL, yet neither stops the pass:
  // leaf, below the one that fails, is loaded.
  EXPECT_EQ(loader.ForceLoad(std::vector<QORRepPath*>{nullptr, &path}), E_FAIL);
  EXPECT_EQ(GetLoaded(), (Reps{left, right, shared, leaf}));

  Context().SetSGPLMHelper(nullptr);
  data[shared]->result = S_OK;
  EXPECT_EQ(loader.ForceUnload(root), S_OK);
  // Without a helper the call succeeds but loads nothing, while unloading just before worked.
  EXPECT_EQ(loader.ForceLoad(root), S_OK);
  EXPECT_EQ(GetLoaded(), Reps());
}

TEST_F(QORLDHRecursiveLoaderTest, FollowsWhatTheFilterTakes) {
  QORRepPath path;
  path.AddRep(*root, 0);
  path.AddRep(*left, 0);
  Refuse filter;
  filter.refused = shared;
  EXPECT_EQ(loader.ForceLoad(path, filter), S_OK);
  // The path reaches shared in one place only, so its single refusal also keeps leaf, which is
  // below it, from being loaded.
  EXPECT_EQ(GetLoaded(), (std::set<QORRep*>{left}));

  filter.places.clear();
  QORRepPath whole;
  whole.AddRep(*root, 0);
  EXPECT_EQ(loader.ForceLoad(whole, filter), S_OK);
  EXPECT_EQ(filter.places[shared], (std::vector<double>{10, 20}));  // refused below left, taken below right
  // Leaf was not asked at 10, because shared had been refused there.
  EXPECT_EQ(filter.places[leaf], std::vector<double>{20});
  EXPECT_EQ(GetLoaded().size(), 5u);

  // What is moved within an assembly goes where that is turned.
  left->SetMatrix(QOR4x4Matrix(QORMathVector(0, 1, 0), QORMathVector(-1, 0, 0), QORMathVector(0, 0, 1),
                               QORMathVector(10, 0, 0)));
  // Left turns x into y, so this move by 5 goes along y and leaf stays at x = 10; adding up the
  // moves without the turn would give 15. Having been taken there, leaf is not asked again for its
  // place below right, at 25.
  shared->SetMatrix(QOR4x4Matrix(QORMathVectorf(5, 0, 0)));
  filter.refused = nullptr, filter.places.clear();
  EXPECT_EQ(loader.ForceLoad(whole, filter), S_OK);
  EXPECT_EQ(filter.places[leaf], std::vector<double>{10});
}

TEST_F(QORLDHRecursiveLoaderTest, LoadsWhatTheFilterTakesInAnyPlaceAndWhatComesWithIt) {
  QOR3DBagRep *const moved = Make(), *const other = Make(), *const late = Make(), *const never = Make();
  moved->SetMatrix(QOR4x4Matrix(QORMathVectorf(10, 0, 0)));
  // By way of left, other is at 10 + 10 = 20 and leaf at 10; by way of right they are at 30 and
  // 20. Each is thus taken in one place only, and not by the same way.
  shared->AddChild(*moved), moved->AddChild(*other), moved->AddChild(*never);
  // The child appears only while leaf is being loaded, so the loader has to look at the children
  // after the load.
  data[leaf]->onLoad = [&] { leaf->AddChild(*late); };
  // 2^40 ways lead to the parts, all to the same two places.
  QOR3DBagRep* top = root;
  // Each round doubles the ways down to root without moving anything, so a loader that walked
  // every way would not finish in reasonable time.
  for (int i = 0; i < 40; ++i) {
    QOR3DBagRep *const above = Make(), *const one = Make(), *const two = Make();
    one->AddChild(*top), two->AddChild(*top), above->AddChild(*one), above->AddChild(*two);
    top = above;
  }
  struct At20 : QORLDHBaseLoadFilter {
    bool operator()(QORRep* rep, const QOR4x4Matrix& matrix) const override {
      double elements[16];
      matrix.GetMatrix(elements);
      return rep != never && (!parts.contains(rep) || elements[12] == 20);
    }
    std::set<QORRep*> parts;
    QORRep* never;
  } filter;
  filter.parts = {leaf, other}, filter.never = never;
  QORRepPath path;
  path.AddRep(*top, 0);
  EXPECT_EQ(loader.ForceLoad(path, filter), S_OK);
  EXPECT_TRUE(data[leaf]->isLoaded && data[other]->isLoaded && data[late]->isLoaded);
  EXPECT_FALSE(data[never]->isLoaded);
  while (QORRep* const above = root->GetRepParents(0)) above->RemoveChild(*root);
  // Root has been taken out of its parents first, since the fixture's destructor destroys it.
  top->Destroy();
}

TEST_F(QORLDHRecursiveLoaderTest, HoldsWhatItLoaded) {
  for (const auto& [rep, composite] : data) resources->RegisterForGarbageCollect(*composite);
  {
    QORLDHRecursiveLoader holding(Context(), true);
    holding.ForceLoad(shared);
    holding.ForceLoad(shared);
    // Five less shared and leaf. Loading them again changes nothing.
    EXPECT_EQ(resources->collected.size(), 3u);
    EXPECT_EQ(holding.ForceRelease(), S_OK);
    // Each is registered once on release, though it was loaded twice; otherwise the multiset would
    // hold seven.
    EXPECT_EQ(resources->collected.size(), 5u);
    holding.ForceLoad(leaf);
    EXPECT_EQ(resources->collected.size(), 4u);
  }
  // The destructor of the loader has released leaf without a call to ForceRelease().
  EXPECT_EQ(resources->collected.size(), 5u);
}
