/*
 * Records per edge what first happened to it and whether that still stands, until Take hands over
 * the result and empties the table.
 */
#include "occurrence/VisSGEdgesOperations.h"

#include <algorithm>

#include "graph/QORRep.h"

using Edges = VisSGEdgesOperations;

auto Edges::Mark(QORRep& parent, QORRep& child, operation what) -> MarkedEdgeInfo& {
  // Used only for an edge not yet recorded; a known one keeps its initial operation and
  // wasObservable.
  const MarkedEdgeInfo first{&parent, &child, what, what, child.IsObservable() != 0, 0};
  MarkedEdgeInfo& edge = _edges.try_emplace({&parent, &child}, first).first->second;
  // An edge added and then deleted becomes neutral; added once more, it is an addition again, with
  // a newer time.
  edge.current = edge.initial == what ? what : operation::neutral;
  edge.time = ++_time;
  return edge;
}

auto Edges::MarkSceneGraphEdgeForAddition(QORRep& parent, QORRep& child) -> MarkedEdgeInfo& {
  return Mark(parent, child, operation::addition);
}

auto Edges::MarkSceneGraphEdgeForDeletion(QORRep& parent, QORRep& child) -> MarkedEdgeInfo& {
  return Mark(parent, child, operation::deletion);
}

auto Edges::UnmarkSceneGraphEdgeForAddition(QORRep& parent, QORRep& child) -> operation {
  return _edges.erase({&parent, &child}) ? operation::neutral : operation::deletion;
}

auto Edges::GetEdgeInfo(QORRep& parent, QORRep& child) -> MarkedEdgeInfo* {
  const auto found = _edges.find({&parent, &child});
  return found == _edges.end() ? nullptr : &found->second;
}

size_t Edges::ClearEntriesOfEdgesStartingWithParent(QORRep& parent) {
  const size_t before = _edges.size();
  // The map sorts by parent first, so the edges of one parent lie side by side.
  auto edge = _edges.lower_bound({&parent, nullptr});
  while (edge != _edges.end() && edge->second.parent == &parent) edge = _edges.erase(edge);
  return before - _edges.size();
}

auto Edges::Take() -> std::vector<MarkedEdgeInfo> {
  std::vector<MarkedEdgeInfo> edges;
  for (const auto& [reps, edge] : _edges) edges.push_back(edge);
  Clear();
  // The map is in the order of addresses, so the order of the marks has to be restored by time.
  std::ranges::sort(edges, {}, &MarkedEdgeInfo::time);
  return edges;
}
