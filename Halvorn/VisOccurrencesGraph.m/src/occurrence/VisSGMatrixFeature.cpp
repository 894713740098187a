/*
 * Keeps the global matrices of occurrences in a pool, with features only where a matrix or the
 * scalability changes; other nodes go by the nearest feature above. Make multiplies the rep's
 * matrix by the one it is relative to, and Refresh replaces a feature but hands on its pool entry,
 * so that the id stays valid. Notify leads the followers through a moved branch with world
 * matrices, which GetWorldMatrix reads from the pool or, where the pool holds relative ones,
 * multiplies out from the reps.
 */
#include "occurrence/VisSGMatrixFeature.h"

#include "System/QORCheck.h"
#include "occurrence/VisSGOccurrenceObserver.h"

using Handler = VisSGMatrixHandler;

const QOR4x4Matrix* Handler::GetLocalMatrix(const QORRep& rep) {
  const QOR4x4Matrix* const matrix = rep.GetPlacement();
  // An identity counts as no matrix, which spares a feature and an entry of the pool.
  return matrix && !matrix->IsIdentity() ? matrix : nullptr;
}

QOR4x4Matrix Handler::ComputeWorldMatrix(const QORRep& rep, const Node* father) {
  std::vector<const QOR4x4Matrix*> matrices{GetLocalMatrix(rep)};
  for (; father; father = father->GetFather())
    matrices.push_back(GetLocalMatrix(*father->GetLastKnownSGNode()));
  std::erase(matrices, nullptr);
  if (matrices.empty()) return {};
  QOR4x4Matrix world = *matrices.back();
  // The outermost matrix comes last in the list. With A of the rep, B of its father and C of the
  // root, world goes from C to B * C to A * B * C, the same order as in Make.
  for (size_t i = matrices.size() - 1; i-- > 0;) world = *matrices[i] * world;
  return world;
}

// The flag is set by the constructors of the two kinds, so it tells whether the cast is valid.
VisSGUnscalableMatrixFeature* Handler::ToUns(VisSGMatrixFeature* iFeat) {
  return QORCheckTrue(!iFeat->IsScalable()) ? static_cast<VisSGUnscalableMatrixFeature*>(iFeat) : nullptr;
}

void Handler::GetMatrix(const VisSGMatrixFeature* feature, QOR4x4Matrix& matrix) const {
  if (feature) matrix = _pool->GetMatrix(feature->_poolId);
}

void Handler::AddFeatureObserver(const VisSGMatrixFeatureObserver* observer) {
  // Notify has a fixed array with one context for each follower, so a sixth isn't taken.
  if (observer && QORCheckTrue(_followers.size() < observer->MatrixFeatureObserversCount))
    _followers.emplace_back(observer->Duplicate());
}

VisSGMatrixFeature* Handler::Make(QORRep& rep, Node* father, uint32_t poolId) {
  const QOR4x4Matrix* const local = GetLocalMatrix(rep);
  // Without a matrix of its own the rep needs no entry, so a former one goes back to the pool.
  if (!local) _pool->RemoveMatrix(std::exchange(poolId, 0));
  if (!local && rep.IsWorldScalable()) return nullptr;
  VisSGMatrixFeature* const above = Node::Nearest<VisSGMatrixFeature>(father);
  const bool isBelowScalable = !above || above->IsScalable();
  if (local) {
    // What lies below an anchor is relative to it, so the anchor's own matrix is left out.
    // Directly below anchor A, a rep with matrix B gets B; a rep with C below that one gets C * B.
    const uint32_t reference =
        above && (isBelowScalable || ToUns(above)->anchor != above) ? above->_poolId : 0;
    const QOR4x4Matrix global = reference ? *local * _pool->GetMatrix(reference) : *local;
    // An entry handed over is overwritten in place, which keeps its id.
    poolId ? _pool->UpdateMatrix(poolId, global) : void(poolId = _pool->AddMatrix(global));
  } else if (!isBelowScalable) {
    // The feature above already says unscalable and has the right matrix and anchor.
    return nullptr;
  }
  VisSGMatrixFeature* feature;
  if (isBelowScalable && rep.IsWorldScalable()) {
    feature = VisSGDefaultMatrixFeature::Create(GetObserver());
  } else {
    feature = VisSGUnscalableMatrixFeature::Create(GetObserver());
    // Below an unscalable feature the anchor is passed down. The first unscalable one is its own
    // anchor if it has a matrix; otherwise it takes the feature above, or null for the world.
    ToUns(feature)->anchor = !isBelowScalable ? ToUns(above)->anchor : local ? feature : above;
  }
  feature->_local = local;
  feature->_poolId = poolId;
  feature->SetRepWorldScalable(rep.IsWorldScalable());
  return feature;
}

void Handler::DestroyFeature(Feature& feature) {
  auto& own = static_cast<VisSGMatrixFeature&>(feature);
  _pool->RemoveMatrix(own._poolId);
  own.IsScalable() ? static_cast<VisSGDefaultMatrixFeature&>(own).Destroy(GetObserver())
                   : ToUns(&own)->Destroy(GetObserver());
}

void Handler::UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) {
  // The rep may have freed the former one.
  ForEachOccurrence(rep, [&](Node& node) {
    if (auto* const feature = node.Own<VisSGMatrixFeature>()) feature->SetLocalMat(GetLocalMatrix(rep));
  });
  VisSGOccurrenceFeatureGenericHandler::UpdateFeature(change, rep);
}

bool Handler::Refresh(Node& node) {
  if (!Serves(node)) return false;
  auto* const former = node.Own<VisSGMatrixFeature>();
  // Taken out of the feature first, or DestroyFeature would free the entry that Make is to reuse.
  const uint32_t poolId = former ? std::exchange(former->_poolId, 0) : 0;
  EraseFeature(node);
  // Losing a feature is a change as well, even if Make returns none.
  return node.AddFeature(Make(*node.GetSGNode(), node.GetFather(), poolId)) || former;
}

void Handler::Settled(Node& node) {
  if (node.IsLeaf() && node.IsObservable())
    node.NodeAsLeaf()->GetFeaturesCache().UpdateMatrixFeature(Node::Nearest<VisSGMatrixFeature>(&node));
}

QOR4x4Matrix Handler::GetWorldMatrix(const Node* node) const {
  const auto* const feature = Node::Nearest<VisSGMatrixFeature>(node);
  // Below an unscalable feature the pool may hold matrices relative to an anchor, so those are
  // computed from the reps instead. Above the root, entry 0 applies.
  if (!node || (node->IsObservable() && (!feature || feature->IsScalable())))
    return _pool->GetMatrix(feature ? feature->_poolId : 0);
  return ComputeWorldMatrix(*node->GetSGNode(), node->GetFather());
}

void Handler::Notify(Node& top) {
  // By index in the followers, whose table must stay the same until the last Terminate.
  void* contexts[VisSGMatrixFeatureObserver::MatrixFeatureObserversCount];
  const QOR4x4Matrix above = GetWorldMatrix(top.GetFather());
  for (size_t i = 0; i < _followers.size(); ++i)
    contexts[i] = _followers[i]->Initialize(top.GetFather(), above);
  Lead({contexts, _followers.size()}, top);
  for (size_t i = 0; i < _followers.size(); ++i) _followers[i]->Terminate(contexts[i]);
  VisSGOccurrenceFeatureGenericHandler::Notify(top);
}

// Calls nest: for a node A with a son B, a follower gets DescendBranch for A and B, then EndBranch
// for B and A. Nodes without its feature are skipped, but their sons are still visited.
void Handler::Lead(std::span<void*> contexts, Node& node) {
  const auto forEachConcerned = [&](auto&& action) {
    for (size_t i = 0; i < contexts.size(); ++i) {
      if (node.HasFeatureId(_followers[i]->ApplicableFeature())) action(*_followers[i], contexts[i]);
    }
  };
  forEachConcerned([&](auto& follower, void* context) {
    follower.DescendBranch(context, node, GetWorldMatrix(&node), true);
  });
  node.ForEachAliveSon([&](Node& son) { Lead(contexts, son); });
  forEachConcerned([&](auto& follower, void* context) { follower.EndBranch(context, node); });
}
