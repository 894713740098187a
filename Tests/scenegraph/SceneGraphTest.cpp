/*
 * Exercises a scene graph: the IDs that lead to its reps and back, the cursors that read or edit
 * it, the names and metadata kept beside the reps, its files, and the reps it shares with a
 * viewpoint. The tests build trees with Bag and Leaf, usually under the root of a Model, act
 * through its transactions or managers, and compare the result with the tree itself. A read-write
 * transaction collects edits, which reach the tree at Commit. In the tree new children come first,
 * so positions count back from the latest addition. Some tests add threads, and one compares
 * random edits with a simple model.
 */
#include <cstring>
#include <gmock/gmock.h>
#include <random>
#include <set>
#include <thread>

#include "System/QORHolder.h"
#include "System/QORUuid.h"
#include "base/QORVisBaseEnv.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepWeakRef.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/QORSGReadWriteTransaction.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "support/ForgedFile.h"
#include "support/OwnProcess.h"
#include "support/ReportCapture.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"

namespace {

// Makes an empty bag, and with a parent hangs it into the tree at once. An id of 0 stands for
// none, so IDs then name the bag by its position or uuid.
QOR3DBagRep* Bag(QORRep* parent = nullptr, unsigned id = 0) {
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  bag->SetZRWId(id);
  if (parent) parent->AddChild(bag);
  return bag;
}

QORRep* Leaf(QORRep* parent = nullptr, unsigned id = 0) {
  QORRep* const leaf = MakeSquare(0, 0, 0, 1, 0xFF0000FF);
  leaf->SetZRWId(id);
  if (parent) parent->AddChild(leaf);
  return leaf;
}

// A graph that owns its root, with transactions that are closed in the end.
struct Model : QORSceneGraph {
  Model() {
    AttachTo(root);
    // Where references are counted, the one from the creation is given back, and the graph's hold
    // alone keeps the root alive.
    if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) root->Release();
  }
  ~Model() override {
    // Runs before the base class ends, so the transactions are closed while the graph still
    // exists. Either may be null here, when a test opened none.
    CloseTransaction(reader);
    CloseTransaction(editor);
  }

  QORSGReadOnlyTransaction& Read() {
    CloseTransaction(reader);
    CreateReadOnlyTransaction(reader);
    return *reader;
  }
  // Closes the former editor, and steps it had not committed are lost, which EditAtRandom relies
  // on. A reference from an earlier call must not be used afterwards.
  QORSGReadWriteTransaction& Edit() {
    CloseTransaction(editor);
    CreateReadWriteTransaction(editor);
    return *editor;
  }
  std::string ID(QORRep* rep) {
    QORUnicodeString id;
    GetImpl()->GetElementID(id, rep);
    return id.ConvertToChar();
  }
  QORRep* Find(const std::string& id) {
    QORRep* rep;
    GetImpl()->GetElementFromID(id.c_str(), rep);
    return rep;
  }
  std::string Value(QORRep* rep, const char* key) {
    // This text remains when there is no such entry, and tests look for it.
    QORUnicodeString value = "none";
    GetMetadataManager()->GetData(rep, key, value);
    return value.ConvertToChar();
  }

  QORRep* const root = Bag();
  QORSGReadOnlyTransaction* reader = nullptr;
  QORSGReadWriteTransaction* editor = nullptr;
};

TEST(ElementIDs, HaveTheirFormsAndLeadBack) {
  Model model;
  QORRep* const shadowed = Leaf(model.root, 17);
  QOR3DBagRep* const bag = Bag(model.root);
  QORRep* const inner = Leaf(bag, 17);
  QORRep* const plain = Leaf(bag);
  QOR3DBagRep *const twin = Bag(bag), *const unique = Bag(bag);
  const QORUuid uuid;
  twin->SetUuid(uuid);
  unique->SetUuid(uuid);
  const std::string text = uuid.ToString().ConvertToChar();
  // An id or uuid is used where it leads back to its own rep, otherwise the position is. The 17 is
  // met at inner first, so shadowed becomes reps[1]; twin loses the uuid to unique in the same
  // way. The leaf 4 is added below unique while the list is built and shifts no other position.
  const std::pair<QORRep*, std::string> ids[] = {
      {model.root, "rootrep"},           {shadowed, "rootrep/reps[1]"},
      {inner, "rootrep/reps[0]/#17"},    {plain, "rootrep/reps[0]/reps[2]"},
      {twin, "rootrep/reps[0]/reps[1]"}, {Leaf(unique, 4), "#" + text + "/#4"}};
  for (const auto& [rep, id] : ids) {
    EXPECT_EQ(model.ID(rep), id);
    EXPECT_EQ(model.Find(id), rep) << id;
  }
  EXPECT_EQ(model.Find("rootrep/"), model.root);
  // IDs that are given out avoid 0, yet it can be looked up. It leads to the plain leaf although
  // bags have 0 too.
  EXPECT_EQ(model.Find("#0"), plain);
  // A position must be a number below the count, so reps[2] fails for two children. Ids have no
  // leading zeros, and one slash may end a path, but not two.
  for (const char* wrong :
       {"", "/rootrep", "reps[-1]", "reps[x]", "reps[", "reps[2]", "#017", "#", "rootrep//"})
    EXPECT_FALSE(model.Find(wrong)) << wrong;

  // A path of a million steps. The word rootrep returns to the root wherever it stands, so the
  // path ends at inner; a lookup that called itself for each step could run out of stack.
  std::string endless;
  for (int i = 0; i < 500000; ++i) endless += "rootrep/#17/";
  EXPECT_EQ(model.Find(endless), inner);

  // The stranger hangs below outside first. The root holds it as well, but no ID is given for a
  // rep whose first parent lies outside the graph, and the old text is cleared so that nobody
  // takes it for the answer.
  QORRep* const outside = Bag();
  QORRep* const stranger = Leaf(outside);
  model.root->AddChild(stranger);
  QORUnicodeString id = "old";
  EXPECT_TRUE(model.GetImpl()->ContainsRep(stranger));
  EXPECT_EQ(model.GetImpl()->GetElementID(id, stranger), E_INVALIDARG);
  EXPECT_TRUE(id.IsEmpty());
  outside->Destroy();
}

TEST(ElementIDs, LeadBackWhileALargeGraphChanges) {
  Model model;
  // A fixed seed repeats the same edits on each run. With 60 ids for 600 reps duplicates are
  // frequent, and since new reps go below the first five bags, these grow large.
  std::mt19937 random(1);
  std::vector<QORRep*> bags{model.root}, reps;
  for (int step = 0; step < 600; ++step) {
    QORRep* const parent = bags[random() % std::min<size_t>(bags.size(), 5)];
    const unsigned id = random() % 60;
    reps.push_back(step % 9 ? Leaf(parent, id) : bags.emplace_back(Bag(parent, id)));
    for (int edit = 0; edit < 3; ++edit) {
      // The first pass edits nothing, the second changes an id, the third may add a parent. The
      // edited rep is asked first and then seven others, since one change can alter where the ids
      // of other reps lead.
      QORRep* const rep = reps[random() % reps.size()];
      if (edit == 1) rep->SetZRWId(random() % 60);
      if (edit == 2 && step % 5 == 0) bags[random() % bags.size()]->AddChild(rep);
      for (int i = 0; i < 8; ++i) {
        QORRep* const asked = i ? reps[random() % reps.size()] : rep;
        ASSERT_EQ(model.Find(model.ID(asked)), asked) << model.ID(asked);
      }
    }
  }
}

TEST(SceneGraph, MeetsSharedRepsOnce) {
  Model model, other;
  QORRep* bottom = model.root;
  // Each level has two bags that share the bag of the next, so 2 to the power of 60 paths lead to
  // the bottom. A search that followed each path instead of marking what it has met would not end
  // in practice.
  for (int level = 0; level < 60; ++level) {
    QORRep *const left = Bag(bottom), *const right = Bag(bottom);
    right->AddChild(bottom = Bag(left));
  }
  EXPECT_FALSE(other.GetImpl()->ContainsRep(bottom));
  EXPECT_FALSE(model.Find("#5"));
  EXPECT_EQ(other.Edit().MoveToRep(bottom), E_FAIL);
  // The root below its own descendant would close a cycle.
  EXPECT_EQ(model.Edit().AppendChildRep(model.root, bottom), E_INVALIDARG);
}

TEST(SceneGraph, KeepsItsRootWhenTheLastWindowCloses) {
  Model model;
  Leaf(model.root);
  auto* const root = static_cast<QOR3DRep*>(model.root);
  // The stage ends with each round. In the second one it shows a bag around the root, and that
  // link must go too, or the root would keep a parent.
  for (const bool isWrapped : {false, true, false}) {
    Stage stage;
    stage.Add(isWrapped ? MakeBag({}, root) : root);
    stage.Draw();
    EXPECT_EQ(stage.At(100, 75), 0xFF0000FF);
  }
  EXPECT_EQ(model.root->GetNbParents(), 0);
  EXPECT_EQ(model.GetRootRep()->GetChildren()->Size(), 1);
}

TEST(SceneGraph, AViewpointShowsWhateverBecomesTheRoot) {
  const TemporaryDirectory directory;
  const QORUnicodeString path = directory.Path("scene.qmv").c_str();
  constexpr uint32_t Red = 0xFF0000FF, Green = 0x00FF00FF;
  {
    // The root's matrix moves the green square one unit to the right. Both the square and the
    // matrix have to come back from the file.
    Model model;
    model.root->AddChild(MakeSquare(0, 0, 0, 1, Green));
    static_cast<QOR3DBagRep*>(model.root)->SetMatrix(QOR4x4Matrix(QORMathVectorf(1, 0, 0)));
    ASSERT_EQ(model.SaveToQMV(path), S_OK);
  }
  Stage stage;
  // Looks at two pixels: one on the left, where the red squares appear, and one on the right,
  // where the moved green one does. 0xFF is the background.
  const auto look = [&stage] {
    stage.Draw();
    return std::pair(stage.At(75, 75), stage.At(145, 75));
  };
  QOR3DRep* const former = MakeSquare(-0.5f, 0, 0, 0.2f, Red);
  // A weak reference, which tells when the former content ends without keeping it alive.
  const QORRep_WR isAlive(former);
  stage.Add(former);
  QORSceneGraph& graph = *stage.GetViewpoint().GetSceneGraph();
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(graph.LoadFromQMV(path), S_OK);
    EXPECT_EQ(look(), std::pair(0xFFu, Green));
    EXPECT_FALSE(isAlive.GiveRep());
  }
  // What is added belongs to the model.
  stage.Add(MakeSquare(-1.5f, 0, 0, 0.2f, Red));
  // The new square shows at x -0.5, because the root's matrix adds 1 to its -1.5.
  EXPECT_EQ(look(), std::pair(Red, Green));
  ASSERT_EQ(graph.SaveToQMV(path), S_OK);
  graph.Clear();
  EXPECT_EQ(look(), std::pair(0xFFu, 0xFFu));
  ASSERT_EQ(graph.LoadFromQMV(path), S_OK);
  EXPECT_EQ(look(), std::pair(Red, Green));
  // Without the model there is no matrix, so a square at -0.5 now shows in the same place, and
  // adding it makes a new root.
  graph.Clear();
  stage.Add(MakeSquare(-0.5f, 0, 0, 0.2f, Red));
  EXPECT_EQ(look(), std::pair(Red, 0xFFu));
  EXPECT_TRUE(graph.GetRootRep());
}

// The caller gives back the reference of its creation as he likes, but only once.
TEST(SceneGraph, RootsEndByReleaseOrDestroy) {
  if (!QORVisBaseEnv::IsQORRepAddRefReleaseMode()) GTEST_SKIP();
  const std::pair<const char*, void (*)(QORRep&)> ways[] = {
      {"Release", [](QORRep& root) { root.Release(); }},
      {"Destroy", [](QORRep& root) { root.Destroy(); }},
      {"Destroy, after others held it",
       [](QORRep& root) {
         // A hold that comes and goes must leave the creation's reference for Destroy to give
         // back.
         QORHold(&root).reset();
         root.Destroy();
       }},
      {"Release, and Destroy by somebody who holds it",
       [](QORRep& root) {
         root.Release();
         // The creation's reference is gone by now, so Destroy must not take off that of a graph.
         QORHold(&root)->Destroy();
       }},
      {"Release, and Destroy by somebody who held it before", [](QORRep& root) {
         const auto held = QORHold(&root);
         root.Release();
         held->Destroy();
       }}};
  for (const auto& [way, giveBack] : ways) {
    // The reference is given back either before the first graph lets go or between the two. In
    // both cases one reference is left, that of the other graph, and the leaf ends with it.
    for (const bool isFirst : {false, true}) {
      QORSceneGraph graph, other;
      QOR3DBagRep* const root = Bag();
      const QORRep_WR known(Leaf(root));
      graph.AttachTo(root);
      other.AttachTo(root);
      if (isFirst) giveBack(*root);
      graph.Clear();
      EXPECT_TRUE(known.GiveRep()) << way;
      if (!isFirst) giveBack(*root);
      EXPECT_EQ(root->GetRefCount(), 1u) << way;
      other.Clear();
      EXPECT_FALSE(known.GiveRep()) << way;
    }
  }
}

// A part of what is shown becomes the root, be it held by that alone.
TEST(SceneGraph, WorksOnASubAssembly) {
  for (const bool isGivenBack : {false, true}) {
    Stage stage;
    QOR3DBagRep *const whole = Bag(), *const part = Bag(whole);
    Leaf(part);
    stage.Add(whole);
    if (isGivenBack) part->Release();
    QORSceneGraph& graph = *stage.GetViewpoint().GetSceneGraph();
    // The former content goes away here, and with it perhaps the last owner of part, so part must
    // be held before that. Its parents and references come out the same whether the test gave its
    // reference back or not.
    EXPECT_EQ(graph.AttachTo(part), S_OK);
    EXPECT_EQ(part->GetNbParents(), 1);
    EXPECT_EQ(part->GetRefCount(), 2u);
    EXPECT_EQ(part->GetChildren()->Size(), 1);
  }
}

TEST(ReadOnlyTransaction, MovesAndTellsOfTheCurrentRep) {
  Model model;
  // The latest child comes first: child 0 of the root is the bag second, and in that bag beside
  // stands before part.
  QORRep *const first = Bag(model.root), *const second = Bag(model.root), *const part = Leaf(first);
  second->AddChild(part);
  QORRep* const beside = Leaf(second);
  model.GetIndex()->AddRepToIndex(part, "part");
  model.GetMetadataManager()->SetData(part, "mass", "3");

  QORSGReadOnlyTransaction& cursor = model.Read();
  EXPECT_EQ(cursor.GetChildRepCount(), 2u);
  // A move that fails leaves the cursor where it was, so the next one still starts at the root.
  EXPECT_EQ(cursor.MoveToChildRep(2), E_FAIL);
  EXPECT_EQ(cursor.MoveToChildRep(0), S_OK);
  EXPECT_EQ(cursor.MoveToPrevSibling(), E_FAIL);
  EXPECT_EQ(cursor.GetCurrentRep(), second);
  EXPECT_EQ(cursor.MoveToNextSibling(), S_OK);
  EXPECT_EQ(cursor.MoveToNextSibling(), E_FAIL);
  EXPECT_EQ(cursor.GetCurrentRep(), first);
  EXPECT_EQ(cursor.MoveToRep(part), S_OK);
  // The part has two parents; the argument says among whose children the sibling is looked for.
  EXPECT_EQ(cursor.MoveToPrevSibling(second), S_OK);
  EXPECT_EQ(cursor.GetCurrentRep(), beside);

  EXPECT_EQ(cursor.MoveToRep("rootrep/reps[1]/reps[0]"), S_OK);
  EXPECT_TRUE(cursor.IsCurrentAQOR3DCustomRep() && !cursor.IsCurrentAQOR3DBagRep());
  EXPECT_EQ(cursor.GetPrimitiveCount(), 1u);
  EXPECT_EQ(cursor.GetPrimitive(0), part->GetGeomElement(0));
  QORUnicodeString name, value;
  EXPECT_TRUE(cursor.GetRepIndexID(name) == S_OK && name == "part");
  EXPECT_TRUE(cursor.GetRepMetadata("mass", value) == S_OK && value == "3");
  // The clone belongs to the caller and not to the graph, so the cursor can't move to it and the
  // test destroys it.
  QORRep* const clone = cursor.CloneCurrentRep();
  EXPECT_TRUE(clone->GetGeomElement(0));
  EXPECT_EQ(cursor.MoveToRep(clone), E_FAIL);
  clone->Destroy();
  // Parents, unlike children, count in the order in which they were added: position 0 is the bag
  // first, position 1 the bag second.
  EXPECT_EQ(cursor.MoveToParentRep(2), E_FAIL);
  EXPECT_EQ(cursor.MoveToParentRep(1), S_OK);
  EXPECT_EQ(cursor.GetCurrentRep(), second);

  model.Clear();
  EXPECT_EQ(model.Read().GetRepDimension(), -1);
  EXPECT_EQ(model.Read().MoveToChildRep(0), E_FAIL);
  EXPECT_EQ(model.Edit().SetRepIndexID("nothing"), E_FAIL);
}

TEST(ReadWriteTransaction, AppliesAtCommitAndStopsAtAFailure) {
  Model model;
  QORRep *const old = Leaf(model.root), *const bag = Bag(), *const part = QOR3DCustomRep::CreateRep();
  QORGraphicPrimitive* const gp = old->GetGeomElement(0);
  gp->AddRef();
  QORSGReadWriteTransaction& edit = model.Edit();
  EXPECT_EQ(edit.AppendChildRep(part, bag), E_FAIL) << "a bag comes before its parts";
  edit.AppendChildRep(bag);
  edit.AppendChildRep(part, bag);
  EXPECT_EQ(edit.SetRepIndexID("part", part), E_FAIL);
  // Before the commit the appended bag counts as child 1, behind old; once committed it is child
  // 0, as the ID of part shows below.
  edit.MoveToChildRep(1);
  EXPECT_EQ(edit.MoveToPrevSibling(), S_OK);
  EXPECT_EQ(edit.GetCurrentRep(), old);
  edit.MoveToRep(part);
  edit.SetRepIndexID("part");
  edit.AddGPToRep(gp);
  // Until the commit the steps exist in the transaction alone.
  EXPECT_EQ(bag->GetNbParents(), 0);
  EXPECT_EQ(edit.Commit(), S_OK);
  EXPECT_EQ(model.ID(model.GetIndex()->GetRep("part")), "rootrep/reps[0]/reps[0]");
  EXPECT_EQ(part->GetGeomElement(0), gp);

  edit.SetRepMetadata("before", "1");
  // The bag holds no primitive, so this step fails, though only at the commit. The step before it
  // stays applied, and the one after it is skipped.
  edit.RemoveGPFromRep(gp, bag);
  edit.SetRepMetadata("after", "1");
  EXPECT_EQ(edit.Commit(), E_FAIL);
  EXPECT_TRUE(edit.HasRepMetadata("before") && !edit.HasRepMetadata("after"));
  edit.Rollback();

  QORRep* const dropped = Leaf();
  edit.AppendChildRep(dropped, bag);
  edit.Rollback();
  edit.MoveToRep(bag);
  EXPECT_EQ(edit.GetChildRepCount(), 2u);
  dropped->Destroy();
  EXPECT_EQ(edit.MoveToChildRep(1), E_FAIL);
  EXPECT_EQ(bag->GetChildren()->Size(), 1);
}

TEST(ReadWriteTransaction, ForgetsOnlyRepsThatLeave) {
  Model model;
  QORRep *const left = Bag(model.root), *const right = Bag(model.root);
  QORRep *const shared = Leaf(left), *const own = Leaf(left);
  right->AddChild(shared);
  const std::pair<QORRep*, const char*> names[] = {{shared, "shared"}, {own, "a"}, {own, "b"}};
  for (const auto& [rep, name] : names) {
    model.GetIndex()->AddRepToIndex(rep, name);
    model.GetMetadataManager()->SetData(rep, "name", name);
  }
  QORSGReadWriteTransaction& edit = model.Edit();
  edit.MoveToRep(own);
  // Takes away the cursor's rep along with left, so the cursor goes back to the root. With 0 the
  // removed rep lives on, and left still holds own; with 1, as used below, it ends.
  edit.RemoveRep(left, 0);
  EXPECT_EQ(edit.GetCurrentRep(), model.root);
  EXPECT_EQ(edit.Commit(), S_OK);
  // Both names of own are gone, while shared keeps its name because right still holds it.
  EXPECT_EQ(model.GetIndex()->GetIndexSize(), 1u);
  EXPECT_EQ(model.Value(own, "name"), "none");
  EXPECT_EQ(model.Value(shared, "name"), "shared");

  const QORRep_WR watched(shared);
  edit.AppendChildRep(left);
  // The part leaves both of its parents, so nothing keeps it alive.
  edit.RemoveRep(shared, 1);
  EXPECT_EQ(edit.Commit(), S_OK);
  EXPECT_FALSE(watched.GiveRep());
  EXPECT_EQ(left->GetChildren()->Size(), 1);
}

TEST(ReadWriteTransaction, MovesPartsWithNamesAndMetadata) {
  Model model;
  QORRep *const here = Bag(model.root), *const there = Bag(model.root), *const group = Bag(here);
  QORRep* const part = Leaf(group);
  for (const char* const name : {"part", "other"}) model.GetIndex()->AddRepToIndex(part, name);
  model.GetMetadataManager()->SetData(part, "mass", "3");
  model.GetMetadataManager()->SetData(part, "place", "here");

  QORSGReadWriteTransaction& edit = model.Edit();
  // Leaving and coming back within one commit counts as a move, so the parts inside keep their
  // names and metadata, except where a later step sets them anew.
  edit.RemoveRep(group, 0);
  edit.AppendChildRep(group, there);
  // The moved part has this name too. The explicit step wins, and a report tells of the name.
  edit.SetRepIndexID("other", here);
  edit.SetRepMetadata("place", "there", part);
  ReportCapture reports;
  EXPECT_EQ(edit.Commit(), S_OK);
  EXPECT_EQ(model.GetIndex()->GetRep("part"), part);
  EXPECT_EQ(model.GetIndex()->GetRep("other"), here);
  EXPECT_EQ(reports.Take().at(0).detail, "other");
  EXPECT_EQ(model.Value(part, "mass"), "3");
  EXPECT_EQ(model.Value(part, "place"), "there");

  // Split over two commits it is no move: the first commit drops the name, and the return doesn't
  // restore it.
  edit.RemoveRep(group, 0);
  EXPECT_EQ(edit.Commit(), S_OK);
  edit.AppendChildRep(group, here);
  EXPECT_EQ(edit.Commit(), S_OK);
  EXPECT_FALSE(model.GetIndex()->GetRep("part"));
}

// What it deletes may end on another thread, which held it last.
TEST(ReadWriteTransaction, KeepsTheNamesOfWhatItMovesWhileOtherPartsEnd) {
  constexpr int PartCount = 2000;
  for (int round = 0; round < 40; ++round) {
    Model model;
    QORRep* const there = Bag(model.root);
    QORSGReadWriteTransaction& edit = model.Edit();
    std::vector<QORRep*> held;
    for (int i = 0; i < PartCount; ++i) {
      QORRep* const part = Bag(model.root);
      model.GetIndex()->AddRepToIndex(part, std::to_string(i).c_str());
      // Even parts are moved, odd ones deleted. The references in held keep the odd ones until the
      // other thread lets go.
      edit.RemoveRep(part, i % 2);
      if (i % 2)
        held.push_back(QORHold(part).release());
      else
        edit.AppendChildRep(part, there);
    }
    // Waits until the commit has taken out the last held part, then releases them, so that parts
    // can end on this thread while the commit is still at work. Declared last, the thread is
    // joined before the model ends.
    const std::jthread other([&held] {
      while (held.back()->GetNbParents() != 0) {
      }
      for (QORRep* const part : held) part->Release();
    });
    EXPECT_EQ(edit.Commit(), S_OK);
    // The 1000 moved parts keep their names, and the 1000 deleted ones lose theirs.
    EXPECT_EQ(model.GetIndex()->GetIndexSize(), PartCount / 2);
  }
}

TEST(SceneGraph, IdentifiesPartsWhileDeletedBagsThatShareThemEnd) {
  for (int round = 0; round < 20; ++round) {
    Model model;
    QORRep* const there = Bag(model.root);
    std::vector<QORRep*> held, parts;
    for (int i = 0; i < 2000; ++i) {
      held.push_back(QORHold(Bag(model.root)).release());
      parts.push_back(Bag(held.back()));
      there->AddChild(parts.back());
      // Takes the bag out of the graph, but the reference in held keeps it alive, so it remains
      // the first parent of its part until the other thread lets go.
      held.back()->Destroy();
    }
    const std::jthread other([&held] {
      for (QORRep* const bag : held) bag->Release();
    });
    // Asks for as long as the last bag is still a parent. The answers in between aren't compared;
    // asking must merely work while parents vanish. Afterwards the way through there is the one
    // left.
    while (parts.back()->GetNbParents() > 1)
      for (QORRep* const part : parts) model.ID(part);
    EXPECT_EQ(model.ID(parts.back()), "rootrep/reps[0]/reps[0]");
  }
}

// After an undo the host has given back what it held.
TEST(ReadWriteTransaction, MovesPartsWhoseDeletionWasUndone) {
  Model model;
  QORRep *const here = Bag(model.root), *const there = Bag(model.root), *const part = Leaf(here);
  QORSGReadWriteTransaction& edit = model.Edit();
  {
    // While this hold lasts, the deleted part survives and can be put back.
    const QORHolder<QORRep> held = QORHold(part);
    edit.RemoveRep(part, 1);
    EXPECT_EQ(edit.Commit(), S_OK);
    edit.AppendChildRep(part, here);
    EXPECT_EQ(edit.Commit(), S_OK);
  }
  model.GetIndex()->AddRepToIndex(part, "part");
  // Between these two steps no parent holds the part and the host's hold is gone, so the undone
  // deletion must not have left it without a reference.
  edit.RemoveRep(part, 0);
  edit.AppendChildRep(part, there);
  EXPECT_EQ(edit.Commit(), S_OK);
  EXPECT_EQ(there->GetChildren()->Size(), 1);
  EXPECT_EQ(model.GetIndex()->GetRep("part"), part);
}

// Bags by number; the plain model is the set of their links.
void EditAtRandom() {
  Model model;
  std::mt19937 random(2);
  std::vector<QORRep*> reps{model.root};
  using Links = std::set<std::pair<size_t, size_t>>;
  Links committed;
  // Collects top and what hangs below it, in passes until one adds nothing. With the links 0-2,
  // 1-3 and 2-1, bag 3 is found from 0 in the second pass, since 1-3 comes up before 1 is known.
  const auto below = [](const Links& links, size_t top) {
    std::set<size_t> found{top};
    for (size_t size = 0; std::exchange(size, found.size()) != found.size();) {
      for (const auto& [parent, child] : links) {
        if (found.contains(parent)) found.insert(child);
      }
    }
    return found;
  };
  while (reps.size() < 14) reps.push_back(Bag());
  for (int round = 0; round < 300; ++round) {
    Links links = committed;
    QORSGReadWriteTransaction& edit = model.Edit();
    for (int step = 0; step < 8; ++step) {
      // The root, number 0, is not chosen as a child, but a bag may be offered to itself.
      const size_t parent = random() % reps.size(), child = 1 + random() % (reps.size() - 1);
      const std::set<size_t> inside = below(links, 0);
      if (random() % 5 == 0) {
        // Removal succeeds for a rep inside the graph and cuts its links to parents inside; links
        // from bags outside stay.
        ASSERT_EQ(edit.RemoveRep(reps[child], 0) == S_OK, inside.contains(child));
        std::erase_if(links, [&](auto link) { return link.second == child && inside.contains(link.first); });
      } else if (!links.contains({parent, child})) {
        // An addition needs a parent inside the graph and must not close a cycle. The set below a
        // child includes the child, so a bag within itself is refused too.
        const bool isSound = inside.contains(parent) && !below(links, child).contains(parent);
        ASSERT_EQ(edit.AppendChildRep(reps[child], reps[parent]) == S_OK, isSound);
        if (isSound) links.insert({parent, child});
      }
      // The cursor has to count the steps that are not yet committed, as links does.
      if (SUCCEEDED(edit.MoveToRep(reps[parent]))) {
        ASSERT_EQ(edit.GetChildRepCount(), std::ranges::count(links, parent, &Links::value_type::first));
      }
      if (random() % 4 == 0) {
        ASSERT_EQ(edit.Commit(), S_OK);
        committed = links;
      }
    }
    // Reads the tree itself, while the last steps may still wait for a commit; they must not show
    // here. The next call of Edit drops them.
    Links real;
    for (size_t parent = 0; parent < reps.size(); ++parent) {
      for (QORRep* const child : *reps[parent]->GetChildren())
        real.insert({parent, std::ranges::find(reps, child) - reps.begin()});
    }
    ASSERT_EQ(real, committed);
  }
  // Bags are emptied first, so that none ends through another before its own Destroy.
  for (size_t i = 1; i < reps.size(); ++i) reps[i]->Empty();
  for (size_t i = 1; i < reps.size(); ++i) reps[i]->Destroy();
}

TEST(ReadWriteTransaction, AgreesWithAPlainModel) {
  EditAtRandom();
  // A second run has this setting at 0, because the rules for ending a rep depend on the mode;
  // Model asks for it before releasing its root.
  ExpectNoFailureWith("QORRep_AddRef_Release", "0", EditAtRandom);
}

TEST(IndexAndMetadata, KeepTheirOrderAndDropDestroyedReps) {
  Model model;
  QORSceneGraphIndex& index = *model.GetIndex();
  QORSceneGraphMetaDataManager& metadata = *model.GetMetadataManager();
  QORRep *const b = Leaf(model.root), *const a = Leaf(model.root), *const ab = Leaf(model.root);
  // When b asks for the name a, it is taken, and the first holder keeps it. Metadata keys belong
  // to their rep, so there b does get a, b and c.
  for (const auto& [rep, name] : {std::pair{b, "b"}, {a, "a"}, {ab, "ab"}, {b, "a"}, {b, "c"}}) {
    index.AddRepToIndex(rep, name);
    metadata.SetData(rep, name, "1");
  }
  QORUnicodeString key, value;
  EXPECT_TRUE(index.GetRepID(b, key) == S_OK && key == "b");
  EXPECT_EQ(index.GetRep("a"), a);
  // Sorted by name the index reads a, ab, b, c, so position 1 is ab. The keys of b are sorted as
  // well, which puts b at 1.
  EXPECT_EQ(index.GetIndexedRep(1), ab);
  EXPECT_TRUE(metadata.GetData(b, 1, key, value) == S_OK && key == "b");
  std::vector<QORRep*> selected;
  metadata.SimpleSelect(selected, "a", "1");
  EXPECT_THAT(selected, testing::UnorderedElementsAre(a, b));
  for (const unsigned position : {1u, 2u})
    EXPECT_LT(metadata.GetElement(position - 1), metadata.GetElement(position));

  // The name and metadata must go with the rep, or a new one at the same address would inherit
  // them.
  ab->Destroy();
  QORRep* const successor = Leaf(model.root);  // likely at the same address
  EXPECT_EQ(index.GetRepID(successor, key), E_FAIL);
  EXPECT_EQ(metadata.GetDataCount(successor), 0u);
  EXPECT_EQ(index.GetIndexedRep(1), b);
  EXPECT_FALSE(metadata.GetElement(2));
  a->Destroy();
  index.AddRepToIndex(successor, "a");
  EXPECT_EQ(index.GetRep("a"), successor);
}

TEST(IndexAndMetadata, AnswerAllWhoAskFirst) {
  constexpr unsigned Count = 2000;
  for (int round = 0; round < 10; ++round) {
    Model model;
    std::vector<QORRep*> parts;
    for (unsigned i = 0; i < Count; ++i) {
      parts.push_back(Bag(model.root));
      model.GetIndex()->AddRepToIndex(parts[i], std::to_string(i).c_str());
    }
    // 7 and 2000 have no common factor, so each part gets its entry once, in an order unlike that
    // of creation.
    for (unsigned i = 0; i < Count; ++i) model.GetMetadataManager()->SetData(parts[i * 7 % Count], "a", "b");
    Model unnamed;
    // The four readers are the first to query the finished models, and they do so at once, so work
    // put off until the first question is done under competition. Declared last, they are joined
    // before the models end.
    std::vector<std::jthread> readers;
    for (int reader = 0; reader < 4; ++reader) {
      readers.emplace_back([&] {
        EXPECT_EQ(0u, unnamed.GetIndex()->GetIndexSize() + unnamed.GetMetadataManager()->GetElementsCount());
        std::set<QORRep*> elements;
        unsigned named = 0, found = 0;
        for (unsigned i = 0; i < Count; ++i) {
          QORUnicodeString id;
          QORRep* rep = nullptr;
          model.GetImpl()->GetElementID(id, parts[i]);
          model.GetImpl()->GetElementFromID(id, rep);
          found += rep == parts[i];
          QORUnicodeString name;
          model.GetIndex()->GetRepID(parts[i], name);
          named += name == QORUnicodeString(std::to_string(i).c_str());
          // The positions must yield 2000 different reps; a list still being put in order could
          // give one twice.
          elements.insert(model.GetMetadataManager()->GetElement(i));
        }
        EXPECT_EQ(Count, named);
        EXPECT_EQ(Count, found);
        EXPECT_EQ(Count, elements.size());
      });
    }
  }
}

TEST(SceneFiles, HoldNamesAndMetadataUnlessDamaged) {
  const TemporaryDirectory directory;
  const QORUnicodeString path = directory.Path("scene.qmv").c_str();
  {
    Model model, grafted;
    // Both leaves have the id 17, so it can't tell them apart once the scenes are joined. The
    // stray leaf is in neither graph, and its name and metadata must not come back from the file.
    QORRep *const bolt = Leaf(model.root, 17), *const nut = Leaf(grafted.root, 17), *const stray = Leaf();
    model.GetIndex()->AddRepToIndex(bolt, "болт");
    model.GetIndex()->AddRepToIndex(stray, "stray");
    model.GetMetadataManager()->SetData(stray, "名前", "lost");
    model.GetMetadataManager()->SetData(bolt, "名前", "βίδα");
    grafted.GetIndex()->AddRepToIndex(nut, "nut");
    // More than 65535 entries, the largest unsigned 16-bit number; that many remain after loading.
    for (int i = 0; i < 66000; ++i)
      grafted.GetMetadataManager()->SetData(nut, std::to_string(100000 + i).c_str(), "");
    model.Edit().AppendChildScene(grafted);
    ASSERT_EQ(model.editor->Commit(), S_OK);
    ASSERT_EQ(model.SaveToQMV(path), S_OK);
    stray->Destroy();
  }
  Model loaded;
  ASSERT_EQ(loaded.LoadFromQMV(path), S_OK);
  // Repeated after each refused file, since a failed load must leave the former content as it was.
  const auto check = [&] {
    EXPECT_EQ(loaded.GetIndex()->GetIndexSize(), 2u);
    EXPECT_EQ(loaded.ID(loaded.GetIndex()->GetRep("болт")), "rootrep/reps[1]");
    EXPECT_EQ(loaded.Value(loaded.GetIndex()->GetRep("болт"), "名前"), "βίδα");
    EXPECT_EQ(loaded.GetMetadataManager()->GetDataCount(loaded.GetIndex()->GetRep("nut")), 65535u);
  };
  check();

  for (const std::string container : {"SGIndex", "SGMetadata"}) {
    for (const bool isCut : {true, false}) {
      const std::string forged =
          Forge(directory.Read("scene.qmv"), [&](const std::string& at, std::string& bytes) {
            if (at != container + "/MainDataStream") return;
            // Even a single missing byte at the end has to make the load fail.
            if (isCut) return bytes.pop_back();
            // Millions of empty entries, which the size of the file doesn't pay for.
            const int count = 2000000;
            // One byte, a count of four bytes, then three zero bytes for each of two million
            // entries: 6000005 bytes in all.
            bytes.assign(5 + 3 * count, 0);
            std::memcpy(&bytes[1], &count, sizeof count);
          });
      EXPECT_EQ(loaded.GetImpl()->LoadFromQMV(forged.data(), static_cast<int>(forged.size())), E_FAIL);
      check();
    }
  }
}

TEST(SceneFiles, HoldWhatBelongsToARootThatIsNoBag) {
  const TemporaryDirectory directory;
  const QORUnicodeString path = directory.Path("leaf.qmv").c_str();
  Model model, loaded;
  QORRep* const leaf = Leaf();
  // Replaces the bag at the root by a leaf. The graph holds it from here on, so the creation's
  // reference can be given back.
  model.AttachTo(leaf);
  leaf->Release();
  model.GetIndex()->AddRepToIndex(leaf, "part");
  model.GetMetadataManager()->SetData(leaf, "mass", "3");
  ASSERT_EQ(model.SaveToQMV(path), S_OK);
  ASSERT_EQ(loaded.LoadFromQMV(path), S_OK);
  EXPECT_EQ(loaded.GetIndex()->GetRep("part"), loaded.GetRootRep());
  EXPECT_EQ(loaded.Value(loaded.GetRootRep(), "mass"), "3");
}

TEST(SceneFiles, HoldNamesOfPartsThatStoodElsewhereFirst) {
  const Model library;
  Model model;
  QORRep* const bag = Bag(model.root);
  constexpr int Count = 40;
  for (int i = 0; i < Count; ++i) {
    // Two of three parts hang below the library first. Their first parent is outside the graph, a
    // case in which GetElementID gives no ID, so saving must not depend on one.
    QORRep* const part = Leaf(i % 3 ? library.root : nullptr);
    bag->AddChild(part);
    // The layer number comes back with the part and shows that the name went to the right one.
    part->SetLayerNumber(i);
    model.GetIndex()->AddRepToIndex(part, std::to_string(i).c_str());
    model.GetMetadataManager()->SetData(part, "number", std::to_string(i).c_str());
  }
  const TemporaryDirectory directory;
  const QORUnicodeString path = directory.Path("parts.qmv").c_str();
  ASSERT_EQ(model.SaveToQMV(path), S_OK);
  ASSERT_EQ(model.LoadFromQMV(path), S_OK);
  for (int i = 0; i < Count; ++i) {
    QORRep* const part = model.GetIndex()->GetRep(std::to_string(i).c_str());
    ASSERT_TRUE(part) << i;
    EXPECT_EQ(part->GetLayerNumber(), i);
    EXPECT_EQ(model.Value(part, "number"), std::to_string(i));
  }
}

// Whatever searched the bag for each part would take minutes.
TEST(SceneGraph, HandlesALargeBagInLinearTime) {
  constexpr unsigned Count = 100000;
  const TemporaryDirectory directory;
  const QORUnicodeString path = directory.Path("large.qmv").c_str();
  Model model, loaded;
  for (unsigned i = 0; i < Count; ++i) {
    // Even parts have no id, so their IDs rest on the position.
    QORRep* const part = Bag(nullptr, i % 2 ? i : 0);
    QORSGReadWriteTransaction& edit = model.Edit();
    edit.AppendChildRep(part);
    edit.MoveToRep(part);
    // 7919 and 100000 have no common factor, so no name occurs twice: part 99999 is named 92081.
    // The product stays below 792 million and fits 32 bits.
    edit.SetRepIndexID(std::to_string(i * 7919 % Count).c_str());
    edit.SetRepMetadata("number", std::to_string(i).c_str());
    ASSERT_EQ(edit.Commit(), S_OK);
  }
  ASSERT_EQ(model.SaveToQMV(path), S_OK);
  ASSERT_EQ(loaded.LoadFromQMV(path), S_OK);
  QORSGReadOnlyTransaction& cursor = loaded.Read();
  // Children come newest first, so i counts down from the end; arriving at 0 shows that none was
  // skipped.
  unsigned i = Count;
  for (HRESULT moved = cursor.MoveToChildRep(0); moved == S_OK; moved = cursor.MoveToNextSibling()) {
    QORUnicodeString name;
    cursor.GetRepIndexID(name);
    ASSERT_EQ(name.ConvertToChar(), std::to_string(--i * 7919 % Count));
    ASSERT_EQ(loaded.Value(cursor.GetCurrentRep(), "number"), std::to_string(i));
    // Here i is a position in the order of names, which mostly gives a rep far from the cursor.
    QORRep* const indexed = loaded.GetIndex()->GetIndexedRep(i);
    ASSERT_EQ(loaded.Find(loaded.ID(indexed)), indexed);
  }
  EXPECT_EQ(i, 0u);
}

}  // namespace
