/*
 * Finds the main 3D viewpoint of a support and the root bag of a viewpoint, and collects the
 * matrices on the ways up from a rep. The climb is a recursion over parents that appends to one
 * shared vector and remembers reps from which the target can't be reached.
 */
#include "graph/QORSGHelper.h"

#include <unordered_set>

#include "graph/QORParentsLock.h"
#include "reps/QOR3DBagRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

QOR3DViewpoint* QORSGHelper::GetMain3DViewpoint(QORSupport* support) {
  if (!support) return nullptr;
  for (QORViewpoint* const viewpoint : support->GetListOfViewpoint()) {
    if (QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint)) return main;
  }
  return nullptr;
}

QOR3DBagRep* QORSGHelper::GetRootRep(QOR3DViewpoint* viewpoint) {
  const QORSceneGraph* const graph = viewpoint ? viewpoint->GetBagSG() : nullptr;
  return graph ? QORSysDynamicCast<QOR3DBagRep>(graph->GetRootRep()) : nullptr;
}

QOR4x4Matrix QORSGHelper::GetMatrix(const QORRep& rep) {
  const QOR4x4Matrix* const placement = rep.GetPlacement();
  return placement ? *placement : QOR4x4Matrix();
}

// Shared reps multiply the ways: one that is known to lead elsewhere is not followed again.
static void AddMatricesUpward(const QORRep* rep, const QORRep* target, std::vector<QOR4x4Matrix>& matrices,
                              std::unordered_set<const QORRep*>& deadEnds) {
  if (!rep || deadEnds.contains(rep)) return;
  const QOR4x4Matrix local = QORSGHelper::GetMatrix(*rep);
  // A way ends at the target, whose own parents are not looked at. If start and target are the
  // same rep, the answer is its one matrix.
  if (rep == target) return matrices.push_back(local);
  const size_t first = matrices.size();
  for (int i = 0, count = rep->GetNbParents(); i < count; ++i) {
    AddMatricesUpward(rep->GetRepParents(i), target, matrices, deadEnds);
  }
  // Nothing was appended since first, so no parent leads to the target.
  if (matrices.size() == first) deadEnds.insert(rep);
  // Entries before first belong to other ways and stay untouched. For a start A in B in target C,
  // C yields C, B makes it B * C, and A makes it A * (B * C).
  for (size_t i = first; i < matrices.size(); ++i) matrices[i] = local * matrices[i];
}

std::vector<QOR4x4Matrix> QORSGHelper::GetMatricesUpward(const QORRep* start, const QORRep* target) {
  std::vector<QOR4x4Matrix> matrices;
  std::unordered_set<const QORRep*> deadEnds;
  // Held for the whole climb, because the number of parents is read once before they are visited
  // by index.
  const QORParentsLock lock;
  if (target) AddMatricesUpward(start, target, matrices, deadEnds);
  return matrices;
}
