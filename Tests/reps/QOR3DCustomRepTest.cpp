/*
 * Checks the rep that holds a list of primitives with their attributes: the order of its slots,
 * its references, the end of its primitives, the events it sends and its bounds. Markers that
 * count themselves show whether all have ended, and a colour for each slot shows whether
 * attributes move along with their primitive. The rep shares ownership of a primitive; RemoveGP
 * and Modify leave the one that went out to the caller, who has to release it. Large lists are
 * checked against a plain vector that gets the same edits.
 */
#include <algorithm>
#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>
#include <ranges>

#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORRepWeakRef.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "occurrence/VisSGObserver.h"
#include "primitives/PrimitiveSupport.h"
#include "primitives/QOR3DMarkerGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"

namespace {

// A primitive that counts its living instances and lets tests read its reference count. The count
// is shared by all tests, so a marker left over in one would make later checks for zero fail.
class Marker : public QOR3DMarkerGP {
 public:
  Marker() { ++alive; }
  ~Marker() override { --alive; }
  uint32_t References() const { return m_cRef; }
  static inline int alive = 0;
};

QORGraphicAttributeSet Colored(unsigned color) {
  QORGraphicAttributeSet attributes;
  attributes.SetColor(color);
  return attributes;
}

// The object is built in a block from malloc, so whoever ends it has to use free and not delete.
QORGraphicAttributeSet* OnHeap(unsigned color) {
  void* const block = std::malloc(sizeof(QORGraphicAttributeSet));
  return new (block) QORGraphicAttributeSet(Colored(color));
}

unsigned ColorOf(const QOR3DCustomRep& rep, int index) {
  QORGraphicAttributeSet attributes;
  rep.GetAttribut(index, attributes);
  return attributes.GetColor();
}

}  // namespace

TEST(QOR3DCustomRep, KeepsPrimitivesInOrder) {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  EXPECT_TRUE(rep->GetBoundingElement().IsInfinite());
  Marker* markers[20];
  for (int i = 0; i < 20; ++i) {
    // The colour equals the number of the marker, so a slot that lost its own attributes would
    // show.
    markers[i] = new Marker;
    ASSERT_EQ(rep->AddGP(markers[i], Colored(i)), S_OK);
  }
  // Down to one, which lies in the rep itself, and up again.
  for (int i = 0; i < 19; ++i) {
    ASSERT_EQ(rep->GetGP(0), markers[i]);
    EXPECT_EQ(ColorOf(*rep, 0), static_cast<unsigned>(i));
    ASSERT_EQ(rep->RemoveGP(markers[i]), S_OK);
    // RemoveGP leaves a reference with the caller, and without this the marker would outlive the
    // test.
    markers[i]->Release();
  }
  EXPECT_EQ(rep->GetGPSize(), 1);
  EXPECT_EQ(ColorOf(*rep, 0), 19u);
  QORGraphicPrimitive* more[] = {new Marker, new Marker};
  QORGraphicAttributeSet* attributes[] = {OnHeap(30), OnHeap(31)};
  EXPECT_EQ(rep->AddListOfGPs(more, attributes, 2), S_OK);
  // Marker 19 is still in slot 0, so the second of the new ones is in slot 2.
  EXPECT_EQ(rep->GetGeomIndex(more[1]), 2);
  EXPECT_EQ(ColorOf(*rep, 2), 31u);
  // An index of -1 reads the attributes of the first slot, whereas asking for a primitive past the
  // end gives null.
  EXPECT_EQ(ColorOf(*rep, -1), 19u);
  EXPECT_EQ(rep->GetGP(3), nullptr);
  rep->Destroy();
  EXPECT_EQ(Marker::alive, 0);
}

TEST(QOR3DCustomRep, HasOneReferenceHoweverManySlots) {
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  Marker* const twice = new Marker;
  Marker* const other = new Marker;
  rep->AddGP(twice, Colored(1));
  rep->AddGP(other, {});
  rep->AddGP(twice, Colored(2));
  // The later slot goes; both the caller and the earlier slot have a reference.
  EXPECT_EQ(rep->RemoveGP(twice), S_OK);
  EXPECT_EQ(ColorOf(*rep, 0), 1u);
  // One reference came to the test through RemoveGP, the other is the rep's for the slot that is
  // left.
  EXPECT_EQ(twice->References(), 2u);
  rep->AddGP(twice, {});
  EXPECT_EQ(rep->Modify(other, twice, nullptr), S_OK);
  EXPECT_EQ(rep->RemoveGP(other), E_FAIL);
  other->Release();
  // All three slots now hold this marker, and still the rep counts as one holder beside the test.
  EXPECT_EQ(twice->References(), 2u);
  twice->Release();
  rep->Destroy();
  EXPECT_EQ(Marker::alive, 0);
}

// They may tell it of their end.
TEST(QOR3DCustomRep, PrimitivesEndBeforeAHostsOwnRep) {
  struct Own : QOR3DCustomRep {
    // A derived destructor runs before that of its base, and the counter dies with it. If the base
    // alone let go of the primitives, they would write to a counter that is gone.
    ~Own() override { EXPECT_EQ(primitives, 0); }
    int primitives = 0;
  };
  struct Counted : Marker {
    explicit Counted(Own& rep) : rep(rep) { ++rep.primitives; }
    ~Counted() override { --rep.primitives; }
    Own& rep;
  };
  // The rep may be ended by itself or along with its bag, and the primitives have to go first in
  // both cases.
  for (const bool withItsBag : {false, true}) {
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    Own* const rep = new Own;
    rep->AddGP(new Counted(*rep), {});
    bag->AddChild(*rep);
    if (!withItsBag) rep->Destroy();
    bag->Destroy();
  }
}

// As where the last element of a dialog closes it.
TEST(QOR3DCustomRep, PrimitivesMayDeleteTheBagAsTheyEnd) {
  struct Last : Marker {
    explicit Last(QORRep& bag) : bag(&bag) {}
    ~Last() override {
      // The lock gives nothing if the bag has already gone. Otherwise the holder keeps the bag's
      // memory until Destroy has returned.
      if (const QORHolder<QORRep> found(bag.LockRep()); found) found->Destroy();
    }
    const QORRep_WR bag;
  };
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  rep->AddGP(new Last(*bag), {});
  bag->AddChild(*rep);
  // The rep is still ending when its last primitive ends the bag around it, so the bag meets a
  // child that is halfway gone.
  rep->Destroy();
  EXPECT_EQ(Marker::alive, 0);
}

// Large lists have an index, and close and open gaps. Held against a plain list of markers and colours.
TEST(QOR3DCustomRep, FindsPrimitivesOfLargeListsAfterAnyEdits) {
  // The fixed seed gives the same edits in each run, so a failure can be repeated.
  std::mt19937 random(1);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  std::vector<std::pair<Marker*, unsigned>> expected;
  constexpr auto markerOf = &std::pair<Marker*, unsigned>::first;
  const auto findLast = [&](const Marker* marker) {
    // Removing and replacing act on the last slot of a marker. The base of a reverse iterator lies
    // one behind its element, hence the step back.
    return std::ranges::find(expected | std::views::reverse, marker, markerOf).base() - 1;
  };
  const auto add = [&](Marker* marker) {
    const unsigned color = random() % 200;
    ASSERT_EQ(rep->AddGP(marker, Colored(color)), S_OK);
    expected.emplace_back(marker, color);
  };
  for (int i = 0; i < 2000; ++i) add(new Marker);
  // The list grows from 2000 to 3000, shrinks to 900 and grows to 2500, so gaps are made and
  // filled at many sizes.
  for (const int limit : {3000, 900, 2500}) {
    const bool grows = std::ssize(expected) < limit;
    while (grows ? std::ssize(expected) < limit : std::ssize(expected) > limit) {
      // One pick in three is among the first five slots, so that edits gather at the front, where
      // the most slots follow.
      Marker* const marker = expected[random() % 3 ? random() % expected.size() : random() % 5].first;
      const unsigned edit = random() % 8;
      // Of eight numbers, four add a new marker while growing and one while shrinking; 4 repeats a
      // marker, 5 replaces one and the rest remove. That makes a gain of 3 in 8 steps, or a loss
      // of 3.
      if (edit < (grows ? 4 : 1)) {
        add(new Marker);
      } else if (edit == 4) {
        add(marker);
      } else if (edit == 5) {
        const auto place = findLast(marker);
        Marker* const other = new Marker;
        ASSERT_EQ(rep->Modify(marker, other), S_OK);
        place->first = other;
        marker->Release();
      } else {
        const auto place = findLast(marker);
        ASSERT_EQ(rep->RemoveGP(marker), S_OK);
        expected.erase(place);
        marker->Release();
      }
      const int known = static_cast<int>(random() % expected.size());
      const auto first = std::ranges::find(expected, expected[known].first, markerOf);
      // Looking up gives the first slot of a marker that has several, unlike removing, which takes
      // the last.
      ASSERT_EQ(rep->GetGeomIndex(expected[known].first), first - expected.begin());
    }
    ASSERT_EQ(rep->GetGPSize(), std::ssize(expected));
    for (int i = 0; i < rep->GetGPSize(); ++i) {
      ASSERT_EQ(rep->GetGP(i), expected[i].first);
      ASSERT_EQ(ColorOf(*rep, i), expected[i].second);
    }
  }
  rep->Destroy();
  EXPECT_EQ(Marker::alive, 0);
}

TEST(QOR3DCustomRep, ObserversHearWhatCameAndWent) {
  struct Observer : VisSGObserver {
    void RegisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void UnregisterSceneGraphEdge(QORRep&, QORRep&) override {}
    void FeatureModified(QORRep&, const VisSGOccurrenceUpdateData& change) override {
      if (change.kind != VisSGFeature_Geometry) return;
      added += change.objectValue;
      removed += change.objectValue2;
    }
    int added = 0, removed = 0;
  } observer;
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  observer.RegisterRootRep(*rep);
  Marker* const marker = new Marker;
  rep->AddGP(marker, {});
  EXPECT_EQ(rep->Modify(marker, marker, nullptr), S_OK);
  rep->RemoveGP(marker);
  marker->Release();
  // Adding counts once, and replacing a marker by itself counts once on both sides; the removal
  // then makes it two each.
  EXPECT_EQ(observer.added, 2);
  EXPECT_EQ(observer.removed, 2);
  observer.UnregisterRep(*rep);
  rep->Destroy();
}

// Bags go by the box that a sphere knows, so it matters what is moved within the sphere, too. Once points
// have left it, further primitives count as well.
TEST(QOR3DCustomRep, BoundsFollowEditedVertices) {
  constexpr float Along[] = {-5, 0, 0, 5, 0, 0, 5, 0.1f, 0, -5, 0.1f, 0};
  // The same rod, stood upright. At y = 0 it still lies within the sphere around Along, but the
  // box within that sphere is a different one.
  const auto turned = [](float y) {
    return std::array{0.f, y - 4.9f, 0.f, 0.f, y + 4.9f, 0.f, 0.1f, y + 4.9f, 0.f, 0.1f, y - 4.9f, 0.f};
  };
  for (const int primitives : {1, 2}) {
    QOR3DFaceGP* const face = MakeSquare(Along);
    QOR3DCustomRep* const rod = QOR3DCustomRep::CreateRep(face, {});
    if (primitives == 2) rod->AddGP(MakeSquare(), {});
    rod->SetBoundingElement(QORGetSphereAround(Along, 4));
    QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
    bag->AddChild(*rod);
    // Asked for before the edit, so that the bag has old bounds to give up.
    bag->GetBoundingElement();
    for (const float y : {0, 20, 40}) {
      const auto points = turned(y);
      {
        // The helper ends with this block, which closes the edit before the bounds are read.
        QORVizVertexBufferEditHelper edit;
        ASSERT_EQ(edit.Reset(face->GetVertexBuffer(), rod), S_OK);
        std::ranges::copy(points, edit.GetVertices());
      }
      const QOR3DBoundingSphere& sphere = bag->GetBoundingElement();
      for (size_t i = 0; i < points.size(); i += 3)
        EXPECT_LE(sphere.GetCenter().DistanceTo(QORMathPointf(&points[i])), 1.0001f * sphere.GetRadius());
      // Alone, the rod keeps a radius of about 4.9 wherever it goes. The second square stays
      // behind, so for y = 20 the sphere must stretch between them and may reach 13.
      EXPECT_LT(sphere.GetRadius(), primitives == 1 || y == 0 ? 5.1f : y / 2 + 3);
    }
    constexpr float Beyond[] = {0, 90, 0, 1, 90, 0, 1, 91, 0, 0, 91, 0};
    rod->AddGP(MakeSquare(Beyond), {});
    // A primitive added after the edits has to widen bounds that were set by hand at first.
    EXPECT_TRUE(bag->GetBoundingElement().Holds(Beyond, 4));
    bag->Destroy();
  }
}
