#include "reps/QORReplaceReps.h"

#include <new>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "composites/QORSGContext.h"
#include "graph/QORRepWeakRef.h"
#include "occurrence/VisSGEdgeEdit.h"
#include "occurrence/VisSGObservableStatus.h"
#include "reps/QOR3DBagRep.h"

namespace {

using Rings = std::vector<QORSGCompositeRing::Ptr>;

// All but the engine's, which belongs to what is drawn.
Rings GetRingsOfHosts(const QORRep& rep) {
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

void MoveComposites(QORRep& from, QORRep& to) {
  for (const auto& ring : GetRingsOfHosts(from)) to.SetCompositeRing(ring.Get());
  const QORSGCompositeRing::Ptr drawn = QORSGGetRenderRing(&from, false);
  if (!drawn) return;
  const auto filters = drawn->GetViewFromTag(QORCompCustomPassFilter::Trait().GetTraitTag());
  if (filters) QORSGGetRenderRing(&to, true)->AddComposite(filters, QORRingSilent);
}

void MoveChildren(QORRep& from, QORRep& to) {
  const list<QORRep>* const children = from.GetChildren();
  for (int i = 0; children && i < children->Size(); ++i) to.AddChild(*(*children)[i]);
}

}  // namespace

void QORCopySettings(const QORRep& from, QORRep& to) {
  const bool isObservable = to.IsObservable();
  const auto* const source = QORSysDynamicCast<QOR3DBagRep>(&from);
  auto* const bag = source ? QORSysDynamicCast<QOR3DBagRep>(&to) : nullptr;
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
    for (const auto& ring : GetRingsOfHosts(*made)) ring->SetAssociation(nullptr, QORAssociateRing);
  }
}

// Bag by bag: each of its children is looked at once, however many of them change.
void QORTakePlaces(std::span<const QORReplacement> replacements) {
  const VisSGEdgeEdit edit;  // tasks of observers wait until each has its place
  std::unordered_map<QORRep*, QORRep*> successors;
  std::unordered_set<QORRep*> bags;
  for (const auto& [former, made] : replacements) {
    successors[former] = made;
    MoveComposites(*former, *made);
    for (int i = 0; QORRep* const bag = former->GetRepParents(i); ++i) bags.insert(bag);
    QORHolder<QORRepWeakRef>(former->GetRepWeakRef())->SetRep(made);
  }
  for (QORRep* const bag : bags) {
    if (!bag->GetChildren()) continue;
    const QORGraphicAttributeSet attributes = bag->GetRepGAS();
    list<QORRep> children;
    for (QORRep* const child : *bag->GetChildren()) {
      const auto found = successors.find(child);
      children.AppendItem(found == successors.end() ? child : found->second);
    }
    const auto forEachNew = [&](auto&& action) {
      for (QORRep* const child : *bag->GetChildren()) {
        const auto found = successors.find(child);
        if (found != successors.end()) action(*found->second);
      }
    };
    try {
      forEachNew([bag](QORRep& child) { child.AddParent(*bag); });
    } catch (const std::bad_alloc&) {
      forEachNew([bag](QORRep& child) { child.RemoveParent(*bag); });
      throw;
    }
    bag->GetChildren()->swap(children);
    for (QORRep* const child : children) {
      if (successors.contains(child)) child->RemoveParent(*bag);
    }
    bag->SetGraphicAttributeSet(attributes);
  }
}

void QORReplaceReps(std::span<const QORReplacement> replacements) {
  QORTakeSettings(replacements);
  QORTakePlaces(replacements);
  for (const auto& [former, made] : replacements) former->Destroy();
}
