#include "occurrence/VisSGAnnotationFilterFeature.h"

#include <unordered_map>
#include <unordered_set>

#include "Engine/VisSGFilterVisitor.h"
#include "filters/QORVisAnnotation.h"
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

struct VisSGAnnotationCollector : VisSGFilterVisitor {
  int GetVisitType() override { return VisitAnnotations; }
  void VisitAnnotation(const QORVisAnnotation& annotation) override { annotations.push_back(&annotation); }

  std::vector<const QORVisAnnotation*> annotations;
};

std::vector<const QORVisAnnotation*> AnnotationsOf(const QORRep& rep) {
  VisSGAnnotationCollector collector;
  if (VisSGRepClass::Of(rep).isFilterBag) static_cast<const QOR3DFilterBagRep&>(rep).Visit(collector);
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
  bool _UpdatePostProcess(const Context& context, Node& node) override {
    const bool isStale = node.IsFeatureStale(Own::FeatureId);
    IncrementCounters(isStale);
    node.SetFeatureStale(Own::FeatureId, false);
    _edits += isStale;
    if (node.HasFeatureId(Own::FeatureId)) FollowPaths(node);
    // Once for all edits of paths, which come by thousands.
    if (isStale && ConcernAll(AnnotationsOf(*node.GetSGNode())))
      GetObserver().SendUpdateNotification(node, Own::FeatureId);
    Deliver(node);
    const bool isLedInto = _ledInto.erase(&node) != 0;
    if (_edits != 0 && !node.HasSons() && (isLedInto || node.Has(Node::AnnotatedWithin)))
      GetObserver().SendUpdateNotification(node, Own::FeatureId);
    node.Set(Node::AnnotatedWithin, isLedInto);

    const bool rescans = isStale || node.HasFeatureId(Own::FeatureId);
    _rescans += rescans;
    uint64_t below = 0;
    node.ForEachAliveSon([&](Node& son) {
      if (son.IsPostProcDirty(GetPPShift()) || (_rescans && son.Has(Node::AnnotatedInHierarchy)))
        UpdatePostProcess(context, son);
      below |= son.GetFlags();
    });
    _rescans -= rescans;
    _edits -= isStale;
    node.Set(Node::AnnotatedInHierarchy,
             below & Node::AnnotatedInHierarchy || isLedInto || HasOwnAnnotations(node));
    node.SetHasAFForceShowInHierarchy(below & (Node::AFForceShow | Node::AFForceShowInHierarchy),
                                      &GetObserver());
    return true;
  }

  static bool HasOwnAnnotations(const Node& node) {
    return node.GetFeatureFlags().HasAnyFlagsOf({Own::FeatureId, VisSGFeature_AnnotationValue});
  }

  void FollowPaths(Node& bag) {
    _bag = &bag;
    for (const QORVisAnnotation* const annotation : AnnotationsOf(*bag.GetSGNode()))
      (_annotation = annotation)->Visit(*this);
  }

  int GetVisitType() override { return VisitAllPaths; }

  void VisitPath(const QORRepPath& path, const QORVisAnnotationValue& value) override {
    VisSGOccurrenceObserver::Nodes nodes;
    GetObserver().GetNodeListForRepPath(GetObserver(), path, nodes, _bag);
    if (nodes.empty()) return;
    const bool isWhole = std::ssize(nodes) == path.Size();
    if (!isWhole && !nodes.back()->IsCullable()) return;
    for (Node* const node : nodes) node->SetPostProcDirty(GetPPShift(), true);
    if (isWhole)
      _found[nodes.back()].push_back({_annotation, value, static_cast<unsigned>(nodes.size())});
    else
      _ledInto.insert(nodes.back());
  }

  void Deliver(Node& node) {
    auto found = _found.extract(&node);
    auto* const values = static_cast<VisSGAnnotationValueHandler*>(
        GetObserver().GetFeatureHandler(VisSGFeature_AnnotationValue));
    if (values) values->SetRecords(node, found ? std::move(found.mapped()) : Records());
  }

  std::unordered_map<const Node*, Records> _found;  // for nodes further down
  std::unordered_set<const Node*> _ledInto;         // likewise: drawn as a whole, though a path ends within
  int _rescans = 0, _edits = 0;
  Node* _bag = nullptr;
  const QORVisAnnotation* _annotation = nullptr;
};

}  // namespace

size_t Own::FindElseAddFilter(const QORVisAnnotation* annotation, bool& added) {
  const size_t position = std::ranges::find(_annotations, annotation) - _annotations.begin();
  added = position == _annotations.size();
  if (added) AddFilter(annotation);
  return position;
}

auto VisSGAnnotationFilterHandler::_CreateFeature(QORRep& rep, Node*, bool, bool) -> Feature* {
  const std::vector<const QORVisAnnotation*> annotations = AnnotationsOf(rep);
  Own* const feature = annotations.empty() ? nullptr : Own::Create(GetObserver());
  for (const QORVisAnnotation* const annotation : annotations) feature->AddFilter(annotation);
  return feature;
}

bool VisSGAnnotationFilterHandler::Refresh(Node& node) {
  const Own* const former = node.Own<VisSGAnnotationFilterFeature>();
  if (former && former->GetAnnoteFilters() == AnnotationsOf(*node.GetSGNode())) return false;
  return VisSGHandlerOf::Refresh(node);
}

void VisSGAnnotationFilterHandler::Settled(Node& node) {
  const Own* const feature = node.Own<VisSGAnnotationFilterFeature>();
  const bool shows = feature && std::ranges::count(feature->GetAnnoteFilters(), QORVisAnnotation::ForceShow,
                                                   &QORVisAnnotation::GetMode);
  if (shows != node.HasAFForceShow()) node.SetHasAFForceShowInHierarchyUptoRoot(shows, &GetObserver());
}

void VisSGAnnotationFilterHandler::UpdateFeature(const VisSGOccurrenceUpdateData&, QORRep& rep) {
  ForEachOccurrence(rep, [&](Node& node) {
    const bool differs = Refresh(node);
    Settled(node);
    node.SetFeatureStale(GetFeatureId(), true);
    if (differs) Notify(node);
  });
}

VisSGPostProcessHandler* CreateAsyncAnnotationFilterPostProcess(VisSGOccurrenceObserver& observer) {
  return new AnnotationPostProcess(observer);
}
