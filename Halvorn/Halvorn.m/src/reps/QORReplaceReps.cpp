/*
 * Puts new reps in the places of former ones: in their parents' lists, behind their weak
 * references and under their composite rings. QORReplaceReps first copies children and settings,
 * then has QORTakePlaces swap the places, and destroys the former reps last. QORTakePlaces does
 * all that can fail before it touches a child list, and undoes it on an exception. Its last part
 * only swaps and removes.
 */
#include "reps/QORReplaceReps.h"

#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGContext.h"
#include "graph/QORLastLink.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRepWeakRef.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObservableStatus.h"
#include "reps/QOR3DBagRep.h"

namespace {

using Rings = std::vector<QORSGCompositeRing::Ptr>;

// All but the engine's, which belongs to what is drawn.
Rings GetRingsOfHosts(const QORRep& rep) {
  // Collected first and changed afterwards, so that no chain is altered while it is traversed. The
  // pointers also keep the rings alive in between.
  struct Collector final : QORSGTraverse<QORSGCompositeRing::Ptr> {
    bool operator()(QORSGCompositeRing::Ptr& ring) override {
      if (ring->GetContext() != &QORSGContext::Get(QORSGContext::RenderEngine)) rings.push_back(ring);
      return true;
    }
    Rings rings;
  } collector;
  if (const QORSGCompositeRing::Ptr ring = rep.GetCompositeRing()) ring->TraverseChain(collector);
  return std::move(collector.rings);
}

void MoveComposites(const Rings& rings, QORRep& from, QORRep& to) {
  for (const auto& ring : rings) to.SetCompositeRing(ring.Get());
  const QORSGCompositeRing::Ptr drawn = QORSGGetRenderRing(&from, false);
  if (!drawn) return;
  // The engine's ring stays behind; only its custom pass filters go over, to a ring that is made
  // for the successor if it has none.
  const auto filters = drawn->GetViewFromTag(QORCompCustomPassFilter::Trait().GetTraitTag());
  if (filters) QORSGGetRenderRing(&to, true)->AddComposite(filters, QORRingSilent);
}

// Without any memory.
void GiveBackComposites(const Rings& rings, QORRep& from, QORRep& to) {
  // The chain is cut from its rep before its rings are handed over one by one.
  if (QORSGCompositeRing* const head = from.GetCompositeRing())
    head->SetAssociation(nullptr, QORAssociateChain);
  // After a failure halfway, some rings may never have left; those are passed over.
  for (const auto& ring : rings)
    if (ring->GetAssociation() != &to) to.SetCompositeRing(ring.Get());
}

void MoveChildren(QORRep& from, QORRep& to) {
  const list<QORRep>* const children = from.GetChildren();
  for (int i = 0; children && i < children->Size(); ++i) to.AddChild(*(*children)[i]);
}

}  // namespace

void QORCopySettings(const QORRep& from, QORRep& to) {
  // The assignment may overwrite this, so it is remembered and put back.
  const bool isObservable = to.IsObservable();
  const auto* const source = QORSysDynamicCast<QOR3DBagRep>(&from);
  auto* const bag = source ? QORSysDynamicCast<QOR3DBagRep>(&to) : nullptr;
  // Only when both are bags are the settings of bags copied; otherwise those of a QOR3DRep, which
  // both must be.
  if (bag)
    bag->QOR3DBagRep::operator=(*source);
  else
    static_cast<QOR3DRep&>(to) = static_cast<const QOR3DRep&>(from);
  VisSGObservableStatus::SetObservable(to, isObservable);
  to.SetCompiledHierarchy(0);
}

void QORTakeSettings(std::span<const QORReplacement> replacements) {
  for (const auto& [former, made] : replacements) {
    MoveChildren(*former, *made);
    QORCopySettings(*former, *made);
    // Host rings found on the new rep after the copy are detached. Those of the former one go over
    // in QORTakePlaces.
    for (const auto& ring : GetRingsOfHosts(*made)) ring->SetAssociation(nullptr, QORAssociateRing);
  }
}

using Successors = std::unordered_map<QORRep*, QORRep*>;
using Bags = std::vector<std::pair<QORRep*, list<QORRep>>>;

// Answers the bags with what they are to hold. Each of their children is looked at once, however many change.
static Bags LinkSuccessors(std::span<const QORReplacement> replacements, const Successors& successors) {
  // The lists are built aside: a bag of {A, B, C} with X for B gets {A, X, C}, while its own list
  // stays untouched. A bag that holds several former reps is entered once.
  Bags bags;
  std::unordered_set<QORRep*> known;
  for (const auto& [former, made] : replacements) {
    for (int i = 0; QORRep* const bag = former->GetRepParents(i); ++i)
      if (bag->GetChildren() && known.insert(bag).second) bags.emplace_back(bag, list<QORRep>());
  }
  for (auto& [bag, children] : bags) {
    for (QORRep* const child : *bag->GetChildren()) {
      const auto found = successors.find(child);
      children.AppendItem(found == successors.end() ? child : found->second);
      if (found != successors.end()) found->second->AddParent(bag);  // whose look stays as it is
    }
  }
  return bags;
}

// The new reps must come without parents, because undoing takes away every parent they have. The
// result keeps the leaving reps held until the caller lets go of it.
std::vector<QORHolder<QORRep>> QORTakePlaces(std::span<const QORReplacement> replacements) {
  std::vector<QORHolder<QORRep>> leaving;
  for (const auto& [former, made] : replacements)
    if (auto held = QORHoldLeaving(*former)) leaving.push_back(std::move(held));
  const VisSGEdgeEdit edit;  // tasks of observers wait until each has its place
  Successors successors;
  Bags bags;
  size_t known = 0;  // whose weak references have gone over
  std::vector<Rings> composites;
  try {
    for (const auto& [former, made] : replacements) {
      successors[former] = made;
      QORHolder<QORRepWeakRef>(former->GetRepWeakRef())->SetRep(made);
      // Counted only after the reference has gone over, so that undoing turns back exactly these.
      ++known;
      composites.push_back(GetRingsOfHosts(*former));
    }
    // Before observers hear of the successors.
    for (size_t i = 0; i < known; ++i)
      MoveComposites(composites[i], *replacements[i].former, *replacements[i].made);
    // The last step that may fail.
    bags = LinkSuccessors(replacements, successors);
  } catch (...) {  // all keep their places, and get back what went over
    // Always the first one, as the list shrinks with each removal.
    for (const auto& [former, made] : replacements)
      while (QORRep* const bag = made->GetRepParents(0)) made->RemoveParent(*bag);
    for (const auto& [former, made] : replacements.first(known))
      QORHolder<QORRepWeakRef>(made->GetRepWeakRef())->SetRep(former);
    // There may be fewer ring lists than references that went over, so they are counted by
    // themselves.
    for (size_t i = 0; i < composites.size(); ++i)
      GiveBackComposites(composites[i], *replacements[i].made, *replacements[i].former);
    throw;
  }
  // The rest needs no memory.
  for (const auto& [former, made] : replacements) {  // their first places stay the first
    const QORParentsLock lock;
    // Parents were added in the order of the bags, which may differ from the former order. With
    // equal numbers the two lists are exchanged; one parent has no order to keep.
    if (former->GetNbParents() > 1 && former->GetNbParents() == made->GetNbParents())
      made->GetParents()->swap(*former->GetParents());
  }
  for (auto& [bag, children] : bags) {
    list<QORRep>& held = *bag->GetChildren();
    // Now the bag holds the successors, and the local list what it held before.
    held.swap(children);
    // Places that differ are those of replaced reps: of {A, B, C} against {A, X, C}, only B loses
    // the bag as a parent.
    for (int i = 0; i < children.Size(); ++i)
      if (children[i] != held[i]) children[i]->RemoveParent(*bag);
  }
  return leaving;
}

void QORReplaceReps(std::span<const QORReplacement> replacements) {
  QORTakeSettings(replacements);
  // Kept in a variable so that the former reps stay held while they are destroyed below.
  const auto leaving = QORTakePlaces(replacements);
  for (const auto& [former, made] : replacements) former->Destroy();
}
