/*
 * Walks what is below a bag and gives the first reason, as text for the log, that keeps it from
 * being merged, or null. The bag itself has to pass only the checks of its class, since its look
 * stays around the batches; what is below must pass those of its look too. Two more predicates
 * answer for a single material application.
 */
#include "batching/MergeRules.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "composites/QORCompAlternateRep.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DBagRepWithBox.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QOR3DPLMBagRep.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "shapes/QOR3DCanonicalShapes.h"
#include "shapes/QOR3DCurvedPipeRep.h"
#include "shapes/QOR3DCylinderRep.h"
#include "surfacic/QORSurfacicRep.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

namespace {

using IsPlain = bool (*)(const QORRep& rep);

bool Always(const QORRep&) {
  return true;
}
// The static casts in these checks rely on the table, which pairs each check with classes that it
// fits.
bool HasNoFilters(const QORRep& rep) {
  return static_cast<const QOR3DFilterBagRep&>(rep).GetFilters().empty();
}
bool HasNoLevels(const QORRep& rep) {
  return static_cast<const QOR3DLodBagRep&>(rep).GetLodRepCount() == 0;
}
bool HasNoScale(const QORRep& rep) {
  // Starts at 1, so that a call that sets nothing counts as no scale.
  float scale = 1;
  static_cast<const QOR3DBagRepWithToleranceScale&>(rep).GetToleranceScale(scale);
  return scale == 1;
}
bool HasNoModes(const QORRep& rep) {
  return !static_cast<const Vis3DNodeGroupRep&>(rep).GetVisAttribute();
}

const std::unordered_map<const QORMetaClass*, IsPlain>& GetClasses() {
  // Allocated once and never freed, so that the table outlasts the destruction of static objects
  // at exit.
  static const auto& classes = *new std::unordered_map<const QORMetaClass*, IsPlain>{
      {QOR3DBagRep::MetaObject(), Always},
      {QOR3DFinalBagRep::MetaObject(), Always},
      {QOR3DBagRepWithBox::MetaObject(), Always},
      {QOR3DFilterBagRep::MetaObject(), HasNoFilters},
      {QOR3DPLMBagRep::MetaObject(), HasNoFilters},
      {QOR3DLodBagRep::MetaObject(), HasNoLevels},
      {QOR3DBagRepWithToleranceScale::MetaObject(), HasNoScale},
      {Vis3DNodeGroupRep::MetaObject(), HasNoModes},

      {QORSurfacicRep::MetaObject(), Always},
      {QORVizSurfacicRepProxy::MetaObject(), Always},
      {VisPrimitiveGroupRep::MetaObject(), Always},
      {QOR3DCylinderRep::MetaObject(), Always},
      {QOR3DCurvedPipeRep::MetaObject(), Always},
      {QOR3DCanonicalCuboidRep::MetaObject(), Always},
      {QOR3DCanonicalSphereRep::MetaObject(), Always},
      {QOR3DCanonicalPartialSphereRep::MetaObject(), Always},
      {QOR3DCanonicalCylinderRep::MetaObject(), Always},
      {QOR3DCanonicalConeRep::MetaObject(), Always},
      {QOR3DCanonicalTorusRep::MetaObject(), Always},
      {QOR3DCanonicalPartialTorusRep::MetaObject(), Always},
      {QOR3DCanonicalCurvedPipeRep::MetaObject(), Always},
  };
  return classes;
}

// Whether something else may be drawn in place of the rep.
bool HasSubstitute(const QORRep& rep) {
  QORSGCompositeRing* ring = rep.GetCompositeRing();
  // The part of the ring for the render engine takes the place of the whole ring and may be null,
  // hence the second test.
  if (ring) ring = ring->GetReserved(QORSGContext::RenderEngine);
  QOROnStackBorrowPtr<QORCompAlternateRep> substitute;
  if (ring) ring->BorrowViewFromTag(QORCompAlternateRep::Trait().GetTraitTag(), substitute);
  return substitute.Ptr() != nullptr;
}

// What a render keeps beside the material that the rep applies.
bool HasMaterialState(QORRep& rep) {
  return std::ranges::any_of(rep.GetListOfMaterialApplication(), [](const QORMaterialApplication* each) {
    return each->GetVisuImpl()->MovesTextures() || each->GetVisuImpl()->GetIBLParameters();
  });
}

const char* RefuseClass(QORRep& rep) {
  // The lookup takes the exact meta object, so a class derived from a listed one is refused until
  // it is listed itself.
  const auto found = GetClasses().find(rep.GetMetaObject());
  if (found == GetClasses().end()) return "some parts are of classes that draw in ways of their own";
  if (!found->second(rep)) return "some bags draw what is in them in ways of their own";
  if (HasMaterialState(rep)) return "some parts move their textures, or have a light of their own";
  // Renders then impose neither, while an occurrence has both.
  const QORGraphicAttributeSet& own = rep.GetRepGAS();
  // Either mode alone passes; only both together are refused.
  return own.GetHighlightMode() && own.GetLowlightMode() ? "some parts are highlighted and lowlighted"
                                                         : nullptr;
}

// What is around a batch holds for all that is in it; these say something else.
const char* RefuseLook(const QORRep& rep) {
  constexpr unsigned Merged = QORInheritHighlight | QORInheritColor | QORInheritThickness |
                              QORInheritLineType | QORInheritASMColor | QORInheritAlpha;
  if (rep.ViewMode(QORViewAnyBits, nullptr)) return "some parts have view modes of their own";
  // Masking out the mergeable bits leaves those that a batch can't reproduce; a single one is
  // enough to refuse.
  if (rep.GetInheritanceMode() & ~Merged) return "some bags impose more than colours and lines";
  if (!rep.IsIn3DBackground()) return "some parts don't belong to the background";
  return HasSubstitute(rep) ? "others are drawn in place of some parts" : nullptr;
}

}  // namespace

const char* MergeRules::RefuseContent(QORRep& bag, bool mayCopy) {
  if (const char* const reason = RefuseClass(bag)) return reason;
  // The reps whose children are still to be checked. Each was itself checked before it was pushed.
  std::vector<QORRep*> left{&bag};
  std::unordered_set<const QORRep*> shared;
  while (!left.empty()) {
    list<QORRep>* const children = left.back()->GetChildren();
    left.pop_back();
    // A null entry ends the list, and a rep without a list ends the loop at once.
    for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i) {
      // Without this test, a bag whose only parent is below it would be pushed again and again,
      // since the set below holds only reps with several parents.
      if (child == &bag) return "a bag is in itself";
      if (child->GetNbParents() > 1) {
        if (!mayCopy) return "some parts occur several times";
        // A part under three bags is checked at the first and skipped at the other two, along with
        // all below it. Reps with one parent need no entry, as they are reached only through that
        // parent.
        if (!shared.insert(child).second) continue;
      }
      if (const char* const reason = RefuseClass(*child)) return reason;
      if (const char* const reason = RefuseLook(*child)) return reason;
      left.push_back(child);
    }
  }
  return nullptr;
}

// No material counts as not projected, so callers may pass null.
bool MergeRules::IsProjected(const VisMaterialApplication* application) {
  return application && application->IsProjected();
}

bool MergeRules::HasOperator(const VisMaterialApplication* application) {
  return application && application->FindMappingOperator();
}
