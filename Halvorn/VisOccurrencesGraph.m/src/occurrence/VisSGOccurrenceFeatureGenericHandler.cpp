/*
 * Makes, replaces and removes one kind of feature on an observer's nodes. New nodes come through
 * Equip; edits come through UpdateFeature, which marks each alive occurrence stale when the
 * handler is deferred and otherwise runs Update on it. Update works from the edited node down,
 * because a son's feature is made from what applies to its father.
 */
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

#include "occurrence/VisSGOccurrenceObserver.h"

using Handler = VisSGOccurrenceFeatureGenericHandler;

const NodesSet& Handler::GetOccurrences(QORRep& rep) const {
  static const NodesSet& none = *new NodesSet;
  const NodesSet* const nodes = GetObserver().GetOccurrencesNodes(rep);
  return nodes ? *nodes : none;
}

bool Handler::Serves(const Node& node) const {
  // An unobserved inner node is served unless the handler has OnlyObserved; an unobserved leaf
  // never is.
  return node.IsObservable() || (!node.IsCullable() && !(_conditions & OnlyObserved));
}

auto Handler::CreateFeature(QORRep& rep, Node* father, bool observed, bool terminal) -> Feature* {
  if ((_conditions & OnlyObserved && !observed) || (_conditions & OnlyTerminal && !terminal)) return nullptr;
  return _CreateFeature(rep, father, observed, terminal);
}

auto Handler::CreateFor(Node& node) -> Feature* {
  return Serves(node)
             ? CreateFeature(*node.GetSGNode(), node.GetFather(), node.IsObservable(), node.IsCullable())
             : nullptr;
}

void Handler::Equip(Node& node) {
  node.AddFeature(CreateFor(node));
  Settled(node);
}

void Handler::EraseFeature(Node& node) {
  if (Feature* const feature = node.RemoveFeature(_kind)) DestroyFeature(*feature);
}

bool Handler::Refresh(Node& node) {
  // The new one first: what both use keeps its id.
  Feature* const fresh = CreateFor(node);
  // Nothing before and nothing now means no change. A feature that merely disappears counts as
  // one, since the sons then fall back to what applies further up.
  const bool differs = fresh || node.HasFeatureId(_kind);
  EraseFeature(node);
  node.AddFeature(fresh);
  return differs;
}

void Handler::RefreshBranch(Node& node) {
  Refresh(node);
  node.SetFeatureStale(_kind, false);
  Settled(node);
  // The sons come after their father, whose new feature theirs may build on.
  node.ForEachAliveSon([this](Node& son) { RefreshBranch(son); });
}

bool Handler::Update(Node& node) {
  const bool differs = Refresh(node);
  node.SetFeatureStale(_kind, false);
  Settled(node);
  if (differs) node.ForEachAliveSon([this](Node& son) { RefreshBranch(son); });
  // What a leaf draws may have changed in ways that no feature shows.
  if (differs || node.IsCullable()) Notify(node);
  return differs;
}

void Handler::Notify(Node& top) {
  GetObserver().SendUpdateNotification(top, _kind);
}

void Handler::UpdateFeature(const VisSGOccurrenceUpdateData&, QORRep& rep) {
  ForEachOccurrence(rep, [this](Node& node) {
    _timing == Deferred ? node.SetFeatureStale(_kind, true) : void(Update(node));
  });
}
