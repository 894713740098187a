/*
 * Exercises the scene graph's base rep together with its weak references and paths. A rep starts
 * with one reference from its creation, each parent link adds another, and Destroy gives back the
 * first while taking the rep out of its parents. Observers, the manager and the manipulator's host
 * are told of changes along the way. Weak references and paths do not keep a rep alive, so they
 * have to notice its death. Small subclasses make lifetimes, invalidations and reported changes
 * countable.
 */
#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <memory>
#include <random>
#include <thread>
#include <vector>

#include "Engine/IVisSG.h"
#include "Engine/VisSGTypes.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVizBaseAbstractManager.h"
#include "graph/QORLastLink.h"
#include "graph/QORRep.h"
#include "graph/QORRepPath.h"
#include "graph/QORRepWeakRef.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGObserver.h"

namespace {

// The least that a grouping rep does.
class Bag : public QORRep {
 public:
  list<QORRep>* GetChildren() override { return &children; }
  int IsInvalid() override { return invalid; }
  // Counts only the step from valid to invalid and tells no parent, so any invalidation that
  // reaches a parent comes from the base class.
  void SetInvalid() override {
    if (!invalid) ++invalidations;
    invalid = 1;
  }
  // The parent link comes first; it is what takes the reference on the child. A negative position
  // from the list means that the append failed.
  HRESULT AddChild(QORRep& child) override {
    child.AddParent(*this);
    return children.AppendItem(&child) < 0 ? E_FAIL : S_OK;
  }
  using QORRep::AddChild;

  list<QORRep> children;
  int invalid = 0, invalidations = 0;
};

// Reports its own death through a flag of the caller, which must outlive the leaf.
struct Leaf : QORRep {
  explicit Leaf(bool& alive) : alive(alive) { alive = true; }
  ~Leaf() override { alive = false; }
  bool& alive;
};

class Observer : public VisSGObserver {
 public:
  // Edges are counted up and down, so the number is that of the edges standing now, however often
  // they were rebuilt.
  void RegisterSceneGraphEdge(QORRep&, QORRep&) override { ++edges; }
  void UnregisterSceneGraphEdge(QORRep&, QORRep&) override { --edges; }
  void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData& change) override {
    changes.push_back(change);
  }

  int edges = 0;
  std::vector<VisSGOccurrenceUpdateData> changes;
};

}  // namespace

TEST(QORRep, Size) {
  // Scenes hold millions of them.
  EXPECT_EQ(sizeof(QORRep), 64u);
  struct Derived : QORRep {
    uint32_t word;
  };
  // The extra word fits into padding at the end of the base, so the base's own data must end by
  // byte 60. A new field there would make every such subclass grow.
  EXPECT_EQ(sizeof(Derived), 64u);
}

TEST(QORRep, ParentLinksHoldReferences) {
  QORRep* const rep = QORRep::CreateRep();
  Bag* const first = new Bag;
  Bag* const second = new Bag;
  EXPECT_EQ(rep->AddParent(static_cast<QORRep*>(nullptr)), E_INVALIDARG);
  EXPECT_EQ(rep->AddParent(rep), E_INVALIDARG);
  EXPECT_EQ(rep->AddParent(first), S_OK);
  EXPECT_EQ(rep->AddParent(first), E_FAIL);
  // One reference from the creation and one from the link: the three refused calls took none.
  EXPECT_EQ(rep->GetRefCount(), 2u);
  EXPECT_EQ(rep->AddParent(second), S_OK);
  EXPECT_EQ(rep->GetNbParents(), 2);
  EXPECT_EQ(rep->GetRepParents(2), nullptr);

  void* iterator;
  QORRep* parent;
  // Iteration runs from the newest parent to the oldest, opposite to the order of the indexes.
  rep->StartIterationOnParents(iterator);
  EXPECT_EQ(rep->GetNextParent(iterator, parent), S_OK);
  EXPECT_EQ(parent, second);
  EXPECT_EQ(rep->GetNextParent(iterator, parent), S_OK);
  EXPECT_EQ(parent, first);
  EXPECT_EQ(rep->GetNextParent(iterator, parent), E_FAIL);

  uint32_t left = 0;
  EXPECT_EQ(rep->RemoveParent(*first, &left), S_OK);
  // The value left over is the reference count, not the number of parents: 3 before, and 2 now for
  // the creation and the second link.
  EXPECT_EQ(left, 2u);
  EXPECT_EQ(rep->RemoveParent(first), E_FAIL);
  EXPECT_EQ(rep->GetRefCount(), 2u);
  rep->RemoveParent(*second);
  EXPECT_EQ(rep->GetNbParents(), 0);
  EXPECT_EQ(rep->AddParent(first), S_OK);
  // The copy of the list belongs to the caller, who has to delete it.
  const std::unique_ptr<list<QORRep>> copy(rep->GetParentListCopy());
  EXPECT_EQ((*copy)[0], first);
  rep->Destroy();
  first->Destroy();
  second->Destroy();
}

// Plays random links and unlinks against a plain vector as the model. Removing a parent must close
// the gap without reordering the others, and a parent linked again goes to the end.
TEST(QORRep, ManyParentsKeepTheirOrder) {
  std::vector<Bag> bags(1000);
  QORRep* const rep = QORRep::CreateRep();
  std::vector<QORRep*> parents;
  const auto link = [&](Bag& bag) {
    bag.AddChild(*rep);
    parents.push_back(&bag);
  };
  for (Bag& bag : bags) link(bag);
  // A fixed seed makes a failing round come back on each run.
  std::mt19937 random(1);
  for (int round = 1; round <= 6000; ++round) {
    Bag& bag = bags[random() % bags.size()];
    const auto place = std::ranges::find(parents, &bag);
    if (place == parents.end()) {
      EXPECT_EQ(rep->RemoveParent(&bag), E_FAIL);
      link(bag);
    } else {
      EXPECT_EQ(rep->AddParent(&bag), E_FAIL);
      EXPECT_EQ(rep->RemoveParent(&bag), S_OK);
      // Each bag has this one rep as its only possible child, so emptying the list is enough
      // before the bag may be linked again.
      bag.children.Empty();
      parents.erase(place);
    }
    ASSERT_EQ(rep->GetNbParents(), static_cast<int>(parents.size()));
    // The count is checked in each round, the full order only in every 500th, which makes 12
    // comparisons in 6000 rounds.
    if (round % 500 != 0) continue;
    for (size_t i = 0; i < parents.size(); ++i) ASSERT_EQ(rep->GetRepParents(i), parents[i]);
  }
  // The bags live in the vector and die with it, so the rep has to leave them before that.
  rep->Destroy();
}

TEST(QORRep, DestroyLeavesTheGraph) {
  bool alive;
  Leaf* const leaf = new Leaf(alive);
  Bag* const bag = new Bag;
  bag->AddChild(*leaf);
  leaf->AddRef();
  leaf->Destroy();
  EXPECT_TRUE(alive);  // somebody still holds it
  // Destroy unlinks at once, even while another holder keeps the object in memory.
  EXPECT_EQ(bag->children.Size(), 0);
  EXPECT_EQ(bag->invalidations, 1);
  leaf->Release();
  EXPECT_FALSE(alive);

  // The reference of the creation was given back already: the link is the last one.
  Leaf* const linked = new Leaf(alive);
  bag->AddChild(*linked);
  linked->Release();
  // With the creation's reference gone, Destroy must not give it back a second time; dropping the
  // link is what ends the leaf.
  linked->Destroy();
  EXPECT_FALSE(alive);
  EXPECT_EQ(bag->children.Size(), 0);
  bag->Destroy();
}

// While other scenes come to share it, and let go of it again.
TEST(QORRep, StaysTheGraphsBesideOtherThreads) {
  Bag *const bag = new Bag, *const shares = new Bag;
  bool alive;
  QORRep* const part = new Leaf(alive);
  part->AddParent(*bag);
  // Counts the other thread's finished rounds, so the main loop lasts until 50,000 links and
  // unlinks have run beside it.
  std::atomic<int> rounds = 0;
  {
    // At the end of this block the jthread asks for the stop and joins, so the rep is destroyed
    // when no other thread uses it.
    const std::jthread other([&](const std::stop_token& end) {
      for (; !end.stop_requested(); ++rounds) {
        part->AddParent(*shares);
        part->RemoveParent(*shares);
      }
    });
    while (rounds < 50'000) QORHoldLeaving(*part);
  }
  part->Destroy();
  // Shows that the two threads left no reference too many behind.
  EXPECT_FALSE(alive);
  bag->Destroy();
  shares->Destroy();
}

TEST(QORRep, BagsTakeTheLowestTypeOfTheirChildren) {
  Bag* const bag = new Bag;
  std::vector<QORRep*> reps;
  // The lowest type comes last, so the bag cannot just keep that of its first child. Bag's own
  // AddChild does not touch attributes; the result comes from the base class.
  for (const unsigned type : {2u, 3u, 1u}) {
    QORGraphicAttributeSet attributes;
    attributes.SetType(type);
    reps.push_back(QORRep::CreateRep());
    reps.back()->SetGraphicAttributeSet(attributes);
    bag->AddChild(*reps.back());
  }
  EXPECT_EQ(bag->GetRepGAS().GetType(), 1u);
  for (QORRep* rep : reps) rep->Destroy();
  bag->Destroy();
}

TEST(QORRep, InterfaceLiesBeforeTheRep) {
  Bag* const bag = new Bag;
  QORRep* const rep = QORRep::CreateRep();
  rep->AddParent(bag);
  void* out = nullptr;
  ASSERT_EQ(rep->QueryInterface(IID_IVisSGNode, &out), S_OK);
  IVisSGNode* const node = static_cast<IVisSGNode*>(out);
  // The interface sits 8 bytes before the rep, so converting between the two is plain pointer
  // arithmetic and depends on this distance.
  EXPECT_EQ(static_cast<char*>(out) + 8, reinterpret_cast<char*>(rep));
  EXPECT_EQ(node->GetObject(), rep);
  // Creation, parent link and the interface handed out make three.
  EXPECT_EQ(rep->GetRefCount(), 3u);
  unsigned color = 0;
  EXPECT_EQ(node->GetAttribute(VisAttributeID_ColorIndex, VisDataType_UInt32, &color), S_OK);
  EXPECT_EQ(color, 253u);

  void* state;
  IVisSGNode* parent = nullptr;
  node->StartIterationOnParents(state);
  EXPECT_EQ(node->GetNextParent(state, parent), S_OK);
  EXPECT_EQ(parent, bag->GetIVisSGNode());
  // The iteration hands out each parent with a reference that the caller must release.
  parent->Release();
  EXPECT_EQ(node->GetNextParent(state, parent), E_FAIL);
  EXPECT_EQ(parent, nullptr);
  node->Release();
  rep->Destroy();
  bag->Destroy();
}

TEST(QORRep, ObserversHearEachChangeOnce) {
  Observer observer;
  Bag* const root = new Bag;
  QORRep* const rep = QORRep::CreateRep();
  observer.RegisterRootRep(*root);
  root->AddChild(*rep);
  EXPECT_EQ(observer.edges, 1);
  observer.CreateHookAndAttach(*rep);
  // Drops whatever attaching has reported, so the indexes below start at the first change made
  // here.
  observer.changes.clear();

  // 253 is the colour a new rep already has, so nothing changes and nothing is reported.
  rep->SetColor(253);
  EXPECT_EQ(observer.changes.size(), 0u);
  rep->SetColor(13);
  ASSERT_EQ(observer.changes.size(), 1u);
  EXPECT_EQ(observer.changes[0].kind, VisSGFeature_Attributes);
  EXPECT_TRUE(observer.changes[0].dropDrawInformation);

  rep->SetInheritanceMode(4);
  rep->SetInheritanceMode(8);
  EXPECT_EQ(rep->GetInheritanceMode(), 0u);
  rep->SetInheritanceMode(5);
  EXPECT_EQ(rep->GetInheritanceMode(), 5u);
  // One report for the colour and three for the inheritance calls, although the mode still read 0
  // after the first two of them.
  EXPECT_EQ(observer.changes.size(), 4u);
  EXPECT_FALSE(observer.changes[3].dropDrawInformation);
  rep->SetWorldScalable(0);
  EXPECT_EQ(observer.changes[4].kind, VisSGFeature_Matrix);
  EXPECT_EQ(observer.changes[4].parameter, 2u);

  // The observer's mirror is built anew around the change of status.
  VisSGObservableStatus::SetObservable(*rep, 1);
  EXPECT_TRUE(rep->IsObservable());
  // Removing and adding the edge again cancel out, so the count stays at one.
  EXPECT_EQ(observer.edges, 1);

  rep->Destroy();
  EXPECT_EQ(observer.edges, 0);
  root->Destroy();
  EXPECT_FALSE(observer.HasRootRep());
}

TEST(QORRep, HidingInvalidatesUpwards) {
  Bag* const bag = new Bag;
  Bag* const child = new Bag;
  bag->AddChild(*child);
  child->SetShowMode(1, 0);
  EXPECT_TRUE(child->IsHidden());
  // The first call marks the child itself, and Bag passes nothing on, so the outer bag stays
  // valid.
  EXPECT_TRUE(child->invalid);
  EXPECT_FALSE(bag->invalid);
  child->SetShowMode(1, 0);  // invalid already: its parents must hear of it
  EXPECT_TRUE(bag->invalid);
  EXPECT_EQ(child->GetSizeInBytes(3), 128u);
  EXPECT_EQ(child->GetSizeInBytes(0), 0u);
  child->Destroy();
  bag->Destroy();
}

TEST(QORRep, ManagerAndHostForgetARep) {
  struct Manager : QORVizBaseAbstractManager {
    void UnreferenceRep(QORRep*, QORModelIdentificator& identificator, int) override {
      last = identificator.GetIntId();
    }
    void UnreferenceViewpoint(QORViewpoint*) override {}
    void Reserved() override {}
    int64_t last = 0;
  } manager;
  struct Host : HalvornToVisuFConnectTool {
    bool DereferenceRepImpl(QORManipulator*& manipulator, QORRep*) override {
      last = manipulator;
      return true;
    }
    QORManipulator* last = nullptr;
  } host;
  HalvornToVisuFConnectTool::SetNonVisuMode(false);
  sSetVizBaseManager(&manager);

  QORRep* const rep = QORRep::CreateRep();
  QORModelIdentificator identificator(42);
  // Just a distinct address: the host stores it and the test compares it, and neither follows it.
  QORManipulator* const manipulator = reinterpret_cast<QORManipulator*>(&host);
  rep->SetNewId(identificator);
  rep->SetManipulator(manipulator);
  // Replacing the manipulator is what makes the host hear of the old one.
  rep->SetManipulator(nullptr);
  EXPECT_EQ(host.last, manipulator);
  rep->Destroy();
  EXPECT_EQ(manager.last, 42);
  // The manager is a local object, so the global pointer to it must be cleared before it goes out
  // of scope.
  sSetVizBaseManager(nullptr);
}

TEST(QORRepWeakRef, OneForAllHolders) {
  QORRep* const rep = QORRep::CreateRep();
  QORRepWeakRef* const ref = rep->GetRepWeakRef();
  // Both calls return the same object, and each adds a reference, hence the two releases below.
  EXPECT_EQ(rep->GetRepWeakRef(), ref);
  ref->Release();
  QORRep_WR handle(rep), never;
  handle = rep;
  EXPECT_TRUE(handle == rep);
  EXPECT_TRUE(never == nullptr);
  ref->Release();
  rep->Destroy();
  EXPECT_TRUE(!handle);
  EXPECT_EQ(handle.GiveRep(), nullptr);
  EXPECT_FALSE(handle == nullptr);  // it had a rep once
}

// Lets one thread lock the rep over and over while another destroys it. A lock gives either a
// living rep with a reference or null, and null ends the reader's loop.
TEST(QORRepWeakRef, OutlivesItsRepAcrossThreads) {
  for (int round = 0; round < 200; ++round) {
    QORRep* const rep = QORRep::CreateRep();
    const QORRep_WR handle(rep);
    std::atomic<bool> go = false;
    std::thread reader([&] {
      go = true;
      while (QORRep* const locked = handle.LockRep()) {
        // Reading a default value through the locked pointer shows that the rep is still intact
        // while the lock holds it.
        EXPECT_EQ(locked->GetLayerNumber(), -1);
        locked->Release();
      }
    });
    // Waits until the reader runs, so that the destruction falls into its loop; 200 rounds vary
    // the moment.
    while (!go) {
    }
    rep->Destroy();
    reader.join();
  }
}

TEST(QORRepPath, WalksAndDeadReps) {
  QORRep* const a = QORRep::CreateRep();
  QORRep* const b = QORRep::CreateRep();
  QORRep* const c = QORRep::CreateRep();
  const auto path = [](std::initializer_list<QORRep*> reps) {
    QORRepPath built;
    for (QORRep* rep : reps) built.AddRep(*rep, 0);
    return built;
  };
  QORRepPath ab = path({a, b, a});
  // The second a is not added, since a path holds each rep once.
  EXPECT_EQ(ab.Size(), 2);
  ab.InitToTopRep();
  // The cursor starts before the first element, so there is no current rep until NextElement is
  // called.
  EXPECT_EQ(ab.GetCurrentRep(), nullptr);
  EXPECT_EQ(ab.NextElement(), a);
  EXPECT_EQ(ab.NextElement(), b);
  EXPECT_EQ(ab.NextElement(), nullptr);
  ab.InitToLeafRep();
  EXPECT_EQ(ab.NextElement(), b);

  const struct {
    QORRepPath other;
    int contained;
  } cases[] = {{path({a, b}), 1}, {path({b}), 1}, {path({a, b, c}), 1},
               {path({b, a}), 1}, {path({c}), 0}, {path({a, c}), 0}};
  // The order of the reps does not matter, and a longer path through both a and b counts as
  // contained, whereas a and c without b does not.
  for (const auto& [other, contained] : cases) {
    QORRepPath copy(other);
    EXPECT_EQ(ab.Contains(copy), contained);
  }
  QORRepPath justA = path({a});
  EXPECT_TRUE(ab.Contains(justA));
  EXPECT_EQ(ab.GetManipulatedRep(), a);
  int face = 7;
  list<int> faces;
  faces.AppendItem(&face);
  QORRepPath narrowed = path({b});
  narrowed.SetSubElementList(faces);
  // A path narrowed to a face is contained only once this path carries the same list.
  EXPECT_FALSE(ab.Contains(narrowed));
  ab.SetSubElementList(faces);
  EXPECT_TRUE(ab.Contains(narrowed));

  ab.RemoveRep(*a);
  EXPECT_EQ(ab.Size(), 1);
  b->Destroy();
  // The path does not keep its reps alive: the dead one reads as null and makes the whole path
  // invalid.
  EXPECT_FALSE(ab.IsValid());
  EXPECT_EQ(ab[0], nullptr);
  a->Destroy();
  c->Destroy();
}
