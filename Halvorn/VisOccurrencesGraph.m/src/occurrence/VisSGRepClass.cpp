/*
 * Derives from the meta class of a rep how the occurrence graph treats it, and remembers the
 * answers in each thread. Of looks for the meta object among the answers of its thread and calls
 * Classify when it isn't there. Classify matches the name of the class against the lists and asks
 * for its base classes by name. The environment variables it uses are read once, so a class gets
 * the same answer for the life of the process.
 */
#include "occurrence/VisSGRepClass.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "System/QORGetEnv.h"
#include "graph/QORRep.h"

namespace {

// By name: the classes lie in all layers.
constexpr const char* LeafOrNodeClasses[] = {"QOR3DBagRep",
                                             "QOR3DLDHBagRep",
                                             "QOR3DLodBagRep",
                                             "QOR3DBagRepWithToleranceScale",
                                             "QOR3DFilterBagRepWithToleranceScale",
                                             "Vis3DNodeGroupRep",
                                             "QORVisActor"};
// A family takes in derived classes, whereas the lists of classes want the exact name. A class
// derived from QOR3DBagRep is thus no leaf or node by that alone; it has to be listed or belong to
// a family.
constexpr const char* LeafOrNodeFamilies[] = {"QOR3DFinalBagRep", "QOR3DFilterBagRep", "QOR3DPLMBagRep"};
constexpr const char* LeafClasses[] = {"QOR3DLDHGeomRep",      "QORSurfacicRep",   "QORVizSurfacicRepProxy",
                                       "VisPrimitiveGroupRep", "QOR3DCylinderRep", "QOR3DCurvedPipeRep"};
constexpr const char* LeafFamilies[] = {"QOR3DCanonicalRep", "QOR3DReferencePlaneRep"};

bool IsSet(const char* variable) {
  const char* const value = QORGetEnv(variable);
  // Unset, "0" and a text that isn't a number all count as off.
  return value && std::atoi(value) != 0;
}

VisSGRepClass Classify(const QORMetaClass& meta) {
  // Initialised once even when several threads arrive together, as the language guarantees for
  // local statics.
  static const bool observesCustomReps =
      IsSet("VisSGObserver_3DCustomRep") || IsSet("VisSGObserver_3DCustomRep_GP");
  static const bool entersAllBags = [] {
    const char* const value = QORGetEnv("VisNoOccurrenceGraph");
    // Only the exact text "0" lets the graph enter the QOR3DNoOccObsPLMBagRep family; with the
    // variable unset it stays out.
    return value && std::string_view(value) == "0";
  }();
  const auto is = [&](std::string_view name) { return name == meta.GetMetaName(); };
  const auto isKindOf = [&](const char* name) { return meta.IsAKindOf(name) != 0; };
  using enum VisSGOccurrenceNode::RegisteredTypes;
  const bool isEither =
      std::ranges::any_of(LeafOrNodeClasses, is) || std::ranges::any_of(LeafOrNodeFamilies, isKindOf);
  // The first match decides the type, so being a bag goes before being an actor or a light source.
  return {.registeredType = isKindOf("QOR3DBagRep")           ? Bag
                            : isKindOf("QORVisActor")         ? Actor
                            : isKindOf("QOR3DLightSourceRep") ? LightSource
                                                              : Other,
          .mayBeLeaf = isEither || std::ranges::any_of(LeafClasses, is) ||
                       std::ranges::any_of(LeafFamilies, isKindOf) ||
                       (observesCustomReps && is("QOR3DCustomRep")),
          .mayBeNode = isEither || is("QORQMVRep"),
          .isLeftOut = isKindOf("QOR2DRep") || (!entersAllBags && isKindOf("QOR3DNoOccObsPLMBagRep")),
          .getsSonsLate = isKindOf("QOR3DLDHBagRep"),
          .isFilterBag = isKindOf("QOR3DFilterBagRep"),
          .isPLMBag = isKindOf("QOR3DPLMBagRep"),
          .isCustomRep = isKindOf("QOR3DCustomRep"),
          .isReferencePlane = isKindOf("QOR3DReferencePlaneRep"),
          .isIsoBag = isKindOf("QORISO3DBagRep")};
}

}  // namespace

// Culling threads ask too. A scene has few classes; the oldest answer gives way. Whoever makes a node asks a
// dozen times for the same one.
VisSGRepClass VisSGRepClass::Of(const QORRep& rep) {
  constexpr unsigned Size = 32;
  struct Answers {
    const QORMetaClass* metas[Size];
    VisSGRepClass classes[Size];
    unsigned count, last;
  };
  // Every thread has a table of its own, which spares a lock. It starts out zeroed, and a null
  // meta matches no rep's class.
  static constinit thread_local Answers answers{};
  Answers& known = answers;
  const QORMetaClass* const meta = rep.GetMetaObject();
  if (known.metas[known.last] == meta) return known.classes[known.last];
  const auto found = std::ranges::find(known.metas, meta);
  if (found == std::end(known.metas)) {
    // Slots are refilled in turn, however often an answer was used: the 33rd class finds count at
    // 32 and replaces slot 0.
    known.last = known.count++ % Size;
    known.classes[known.last] = Classify(*meta);
    // Written after the answer, so if Classify throws, the slot still holds its old pair.
    known.metas[known.last] = meta;
  } else {
    known.last = static_cast<unsigned>(found - known.metas);
  }
  return known.classes[known.last];
}
