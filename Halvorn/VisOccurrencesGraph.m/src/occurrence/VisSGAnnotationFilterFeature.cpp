/*
 * Keeps the annotations of filter bags as features and follows their paths to the occurrences at
 * the ends. The handler rereads the annotations and marks nodes stale; the post-process then goes
 * from father to son. At a bag it files records for nodes further down and marks the way to them
 * dirty, and at each node it visits it delivers what was filed. On the way back up it gathers the
 * hierarchy flags that later runs use to find annotated branches.
 */
#include "occurrence/VisSGAnnotationFilterFeature.h"

#include <unordered_map>
#include <unordered_set>

#include "Engine/VisSGFilterVisitor.h"
#include "filters/QORVisAnnotation.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRepPath.h"
#include "occurrence/VisSGAnnotationValueFeature.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGPostProcessHandler.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QOR3DFilterBagRep.h"

namespace {

using Own = VisSGAnnotationFilterFeature;
using Node = VisSGOccurrenceNode;
using Records = VisSGAnnotationValueFeature::Records;

// Gathers the annotations in the order in which the bag's Visit reports them.
struct VisSGAnnotationCollector : VisSGFilterVisitor {
  int GetVisitType() override { return VisitAnnotations; }
  void VisitAnnotation(const QORVisAnnotation& annotation) override { annotations.push_back(&annotation); }

  std::vector<const QORVisAnnotation*> annotations;
};

std::vector<const QORVisAnnotation*> AnnotationsOf(const QORRep& rep) {
  VisSGAnnotationCollector collector;
  // The cast holds for filter bags alone; other reps yield an empty list.
  if (VisSGRepClass::Of(rep).isFilterBag) static_cast<const QOR3DFilterBagRep&>(rep).Visit(collector);
  // A member of a local isn't moved on return by itself, so without the move the list would be
  // copied.
  return std::move(collector.annotations);
}

// Modes that show or leave out what is beside the paths concern all below the bag.
bool ConcernAll(const std::vector<const QORVisAnnotation*>& annotations) {
  return std::ranges::any_of(annotations, [](const QORVisAnnotation* annotation) {
    return annotation->GetMode() != QORVisAnnotation::Plain &&
           annotation->GetMode() != QORVisAnnotation::NoMode;
  });
}

// Goes down from each annotated bag with work below it, to the ends of its paths and to the values there are.
class AnnotationPostProcess : public VisSGPostProcessHandler, VisSGFilterVisitor {
 public:
  explicit AnnotationPostProcess(VisSGOccurrenceObserver& observer)
      : VisSGPostProcessHandler(observer, VisSGPostProcess_AnnotationFilter, AllNodes) {}

 private:
  using Nodes = std::unordered_set<const Node*>;

  // Paths are followed before Deliver and before the sons, so that whatever a bag files is there
  // when its node is reached. As outer bags come first, their records also stand first in a node's
  // list.
  bool _UpdatePostProcess(const Context& context, Node& node) override {
    // Read before the flag is cleared; the rest of the visit goes by this copy.
    const bool isStale = node.IsFeatureStale(Own::FeatureId);
    IncrementCounters(isStale);
    node.SetFeatureStale(Own::FeatureId, false);
    _edits += isStale;
    if (node.HasFeatureId(Own::FeatureId)) FollowPaths(node);
    // Once for all edits of paths, which come by thousands.
    if (isStale && ConcernAll(AnnotationsOf(*node.GetSGNode())))
      GetObserver().SendUpdateNotification(node, Own::FeatureId);
    Deliver(node);
    const bool isLedInto = _ledInto.erase(&node) != 0, wasLedInto = node.Has(Node::AnnotatedWithin);
    // A node that paths led into before and still do is told again only if it or a node above it
    // was stale.
    if (isLedInto != wasLedInto || (_edits != 0 && isLedInto))
      GetObserver().SendUpdateNotification(node, Own::FeatureId);
    node.Set(Node::AnnotatedWithin, isLedInto);

    // Below such a node, sons with annotations are visited even if they aren't dirty. Otherwise a
    // node that a path no longer reaches would keep its old records.
    const bool rescans = isStale || node.HasFeatureId(Own::FeatureId);
    _rescans += rescans;
    uint64_t below = 0;
    node.ForEachAliveSon([&](Node& son) {
      if (son.IsPostProcDirty(GetPPShift()) || (_rescans && son.Has(Node::AnnotatedInHierarchy)))
        UpdatePostProcess(context, son);
      // Read after the son's own update, which may have changed its flags.
      below |= son.GetFlags();
    });
    // Both counts hold for the branch below this node and are taken back before its brothers are
    // visited.
    _rescans -= rescans;
    _edits -= isStale;
    node.Set(Node::AnnotatedInHierarchy,
             below & Node::AnnotatedInHierarchy || isLedInto || HasOwnAnnotations(node));
    node.SetHasAFForceShowInHierarchy(below & (Node::AFForceShow | Node::AFForceShowInHierarchy),
                                      &GetObserver());
    return true;
  }

  // Must come after Deliver, which may add or erase the value feature.
  static bool HasOwnAnnotations(const Node& node) {
    return node.GetFeatureFlags().HasAnyFlagsOf({Own::FeatureId, VisSGFeature_AnnotationValue});
  }

  void FollowPaths(Node& bag) {
    _bag = &bag;
    // VisitPath gets no annotation passed to it, so it is left in _annotation for the record.
    for (const QORVisAnnotation* const annotation : AnnotationsOf(*bag.GetSGNode()))
      (_annotation = annotation)->Visit(*this);
    // Looked up once for all paths of the bag, so that an end that several paths share is climbed
    // from once. The exchange leaves the map empty for the next bag.
    for (const auto& [end, tops] : std::exchange(_looseEnds, {})) LeadToOccurrences(*end, tops);
  }

  int GetVisitType() override { return VisitAllPaths; }

  void VisitPath(const QORRepPath& path, const QORVisAnnotationValue& value) override {
    VisSGOccurrenceObserver::Nodes nodes;
    GetObserver().GetNodeListForRepPath(GetObserver(), path, nodes, _bag);
    if (path.Size() == 0) return;
    Node& last = nodes.empty() ? *_bag : *nodes.back();
    // The path has a node for each of its reps, so its last node is the end. A path of 3 reps with
    // 3 nodes gives a record of depth 3; with 2 nodes it goes on to the cases below.
    if (std::ssize(nodes) == path.Size()) {
      _found[&last].push_back({_annotation, value, static_cast<unsigned>(nodes.size())});
      MarkWayTo(last);
    } else if (!nodes.empty() && last.IsCullable()) {
      // The way stops at a node that may be culled, so that node stands in for the end within it.
      LeadInto(last);
    } else if (QORRep* const end = path[path.Size() - 1]) {
      // With no node found at all, the bag itself is the place to search below.
      _looseEnds[end].insert(&last);
    }
  }

  // The bag must be above the end, as the walk stops nowhere else. The bag is left out, being
  // visited already.
  void MarkWayTo(Node& end) {
    for (Node* node = &end; node != _bag; node = node->GetFather())
      node->SetPostProcDirty(GetPPShift(), true);
  }

  void LeadInto(Node& node) {
    _ledInto.insert(&node);
    MarkWayTo(node);
  }

  // Wherever below one of these nodes a path may end. The annotation itself decides where it does.
  void LeadToOccurrences(QORRep& end, const Nodes& tops) {
    // Held for the whole climb, which reads the reps above.
    const QORParentsLock lock;
    std::vector<QORRep*> reps{&end};
    // A rep may be reached through several parents; this keeps it from being climbed from twice.
    std::unordered_set<const QORRep*> seen{&end};
    while (!reps.empty()) {
      QORRep& rep = *reps.back();
      reps.pop_back();
      if (const NodesSet* const nodes = GetObserver().GetOccurrencesNodes(rep); nodes && !nodes->IsEmpty()) {
        for (Node* const node : *nodes)
          if (IsBelow(*node, tops)) LeadInto(*node);
        // The climb ends at the first rep with occurrences, whether or not one of them is below
        // the tops.
        continue;
      }
      // Drawn with what holds it.
      for (int i = 0; QORRep* const above = rep.GetRepAbove(i); ++i)
        if (seen.insert(above).second) reps.push_back(above);
    }
  }

  static bool IsBelow(const Node& node, const Nodes& tops) {
    // Starts at the father, so a top isn't below itself.
    const Node* above = node.GetFather();
    while (above && !tops.contains(above)) above = above->GetFather();
    return above;
  }

  void Deliver(Node& node) {
    // Taken out of the map, as the node is done with. A node with nothing filed gets empty
    // records, which rids it of a former value.
    auto found = _found.extract(&node);
    auto* const values = static_cast<VisSGAnnotationValueHandler*>(
        GetObserver().GetFeatureHandler(VisSGFeature_AnnotationValue));
    if (values) values->SetRecords(node, found ? std::move(found.mapped()) : Records());
  }

  std::unordered_map<const Node*, Records> _found;  // for nodes further down
  Nodes _ledInto;                                   // likewise: a path may end somewhere within
  // Of paths that leave out reps: their last reps, and the nodes that they lead to before.
  std::unordered_map<QORRep*, Nodes> _looseEnds;
  // How many nodes on the present way down call for a rescan, and how many were stale.
  int _rescans = 0, _edits = 0;
  Node* _bag = nullptr;
  const QORVisAnnotation* _annotation = nullptr;
};

// The bags below the first one follow with it.
void FollowPathsAgain(Node& node) {
  // Stops at the first bag, since the post-process rescans the annotated nodes below it.
  if (node.HasFeatureId(Own::FeatureId)) return node.SetDirtyUptoRoot(VisSGPostProcess_AnnotationFilter);
  node.ForEachAliveSon([](Node& son) {
    if (son.Has(Node::AnnotatedInHierarchy)) FollowPathsAgain(son);
  });
}

}  // namespace

// The position is taken before the append: with 3 filters, an unknown one answers 3 and sets
// added.
size_t Own::FindElseAddFilter(const QORVisAnnotation* annotation, bool& added) {
  const size_t position = std::ranges::find(_annotations, annotation) - _annotations.begin();
  added = position == _annotations.size();
  if (added) AddFilter(annotation);
  return position;
}

auto VisSGAnnotationFilterHandler::_CreateFeature(QORRep& rep, Node*, bool, bool) -> Feature* {
  const std::vector<const QORVisAnnotation*> annotations = AnnotationsOf(rep);
  // Stays null for a rep without annotations, and the loop below then has nothing to do.
  Own* const feature = annotations.empty() ? nullptr : Own::Create(GetObserver());
  for (const QORVisAnnotation* const annotation : annotations) feature->AddFilter(annotation);
  return feature;
}

bool VisSGAnnotationFilterHandler::Refresh(Node& node) {
  const Own* const former = node.Own<VisSGAnnotationFilterFeature>();
  // Compares the pointers and their order. An edited path or mode within the same annotations
  // doesn't show here.
  if (former && former->GetAnnoteFilters() == AnnotationsOf(*node.GetSGNode())) return false;
  return VisSGHandlerOf::Refresh(node);
}

void VisSGAnnotationFilterHandler::Settled(Node& node) {
  const Own* const feature = node.Own<VisSGAnnotationFilterFeature>();
  const bool shows = feature && std::ranges::count(feature->GetAnnoteFilters(), QORVisAnnotation::ForceShow,
                                                   &QORVisAnnotation::GetMode);
  // The walk up to the root is spared unless the state changes.
  if (shows != node.HasAFForceShow()) node.SetHasAFForceShowInHierarchyUptoRoot(shows, &GetObserver());
}

void VisSGAnnotationFilterHandler::UpdateFeature(const VisSGOccurrenceUpdateData&, QORRep& rep) {
  ForEachOccurrence(rep, [&](Node& node) {
    const bool differs = Refresh(node);
    Settled(node);
    // Set even if Refresh found the same annotations, because their paths or modes may have
    // changed.
    node.SetFeatureStale(GetFeatureId(), true);
    if (differs) Notify(node);
  });
}

// Paths may leave a part that no observer follows, of whose edits nothing is told.
void VisSGAnnotationFilterHandler::CatchUp() {
  const uint64_t paths = QORGraphRevision::FilterPaths.Get();
  // The new revision is noted at once, so the graph is walked once per change of the counter.
  if (std::exchange(_paths, paths) != paths) FollowPathsAgain(*GetObserver().GetRootNode());
}

VisSGPostProcessHandler* CreateAsyncAnnotationFilterPostProcess(VisSGOccurrenceObserver& observer) {
  return new AnnotationPostProcess(observer);
}
