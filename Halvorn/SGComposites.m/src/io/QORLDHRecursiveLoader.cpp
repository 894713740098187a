/*
 * Walks branches of the scene graph and forces the content of the reps it takes in or out of
 * memory. A load or unload call goes through Visit, which starts a fresh record in _visited and
 * _places; GetRingsOfAccepted then turns the accepted reps into composite rings of the loader's
 * context. Unloading does this once, while LoadAll repeats it as long as loading changes the
 * graph. The composites in _held are independent of that record and stay until ForceRelease.
 */
#include "io/QORLDHRecursiveLoader.h"

#include "composites/QORCompModelIdentification.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGPLMHelper.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORRepPath.h"
#include "io/QORCompOutOfCore.h"
#include "io/QORLDHLoadFilter.h"
#include "io/QORSGResourcesManager.h"
#include "reps/QOR3DBagRep.h"

namespace {

// The first failure counts, whatever follows.
void Note(HRESULT& result, HRESULT step) {
  if (FAILED(step)) result = E_FAIL;
}

QOR3DBagRep* AsBag(QORRep& rep) {
  return rep.GetMetaObject()->IsAKindOf(QOR3DBagRep::MetaObject()) ? static_cast<QOR3DBagRep*>(&rep)
                                                                   : nullptr;
}

// The bag's own matrix is the left factor, what was gathered above it the right one. A bag without
// a matrix leaves the place unchanged.
QOR4x4Matrix Below(const QOR4x4Matrix& matrix, const QOR3DBagRep& bag) {
  return bag.GetMatrix() ? *bag.GetMatrix() * matrix : matrix;
}

// The managers come from the default context, whichever context the loader was given; _context
// only selects the rings.
QORSGContext& Services() {
  return QORSGContext::Get(QORSGContext::Default);
}

}  // namespace

QORLDHRecursiveLoader::QORLDHRecursiveLoader(QORSGContext& context, bool holds)
    : _context(context), _holds(holds) {}

QORLDHRecursiveLoader::QORLDHRecursiveLoader(const QORLDHRecursiveLoader& other) = default;

QORLDHRecursiveLoader::~QORLDHRecursiveLoader() {
  ClearVisitedReps();
  ForceRelease();
}

// Both go together: _places has bare pointers, and it is _visited that keeps those reps alive. A
// place left behind could match a new rep at the same address, which would then be skipped.
void QORLDHRecursiveLoader::ClearVisitedReps() {
  _visited.clear();
  _places.clear();
}

HRESULT QORLDHRecursiveLoader::ForceLoad(QORRep* rep) {
  return rep ? ForceLoad(std::vector{rep}) : E_FAIL;
}
HRESULT QORLDHRecursiveLoader::ForceLoad(const std::vector<QORRep*>& reps) {
  // Passed as a function because LoadAll has to walk again after loading.
  return LoadAll([&] { return Visit(reps); });
}
HRESULT QORLDHRecursiveLoader::ForceLoad(QORRepPath& path) {
  return ForceLoad(path, QORLDHBaseLoadFilter());
}
HRESULT QORLDHRecursiveLoader::ForceLoad(QORRepPath& path, const QORLDHBaseLoadFilter& filter) {
  return ForceLoad(std::vector{&path}, filter);
}
HRESULT QORLDHRecursiveLoader::ForceLoad(const std::vector<QORRepPath*>& paths) {
  // The temporary filter lives until the call returns, which covers the repeated walks that refer
  // to it.
  return ForceLoad(paths, QORLDHBaseLoadFilter());
}
HRESULT QORLDHRecursiveLoader::ForceLoad(const std::vector<QORRepPath*>& paths,
                                         const QORLDHBaseLoadFilter& filter) {
  return LoadAll([&] { return Visit(paths, filter); });
}

HRESULT QORLDHRecursiveLoader::ForceUnload(QORRep* rep) {
  return rep ? ForceUnload(std::vector{rep}) : E_FAIL;
}
HRESULT QORLDHRecursiveLoader::ForceUnload(const std::vector<QORRep*>& reps) {
  HRESULT result = Visit(reps);
  // Unloads what was reached even if part of the walk failed.
  Note(result, ForceUnloadOnVisitedReps());
  return result;
}
HRESULT QORLDHRecursiveLoader::ForceUnload(QORRepPath& path) {
  return ForceUnload(path, QORLDHBaseLoadFilter());
}
HRESULT QORLDHRecursiveLoader::ForceUnload(QORRepPath& path, const QORLDHBaseLoadFilter& filter) {
  return ForceUnload(std::vector{&path}, filter);
}
HRESULT QORLDHRecursiveLoader::ForceUnload(const std::vector<QORRepPath*>& paths) {
  return ForceUnload(paths, QORLDHBaseLoadFilter());
}
HRESULT QORLDHRecursiveLoader::ForceUnload(const std::vector<QORRepPath*>& paths,
                                           const QORLDHBaseLoadFilter& filter) {
  HRESULT result = Visit(paths, filter);
  Note(result, ForceUnloadOnVisitedReps());
  return result;
}

// Loading made the resources manager forget these composites, so they are registered again before
// the own references go. The set is emptied even after failures, so a second call has nothing to
// do.
HRESULT QORLDHRecursiveLoader::ForceRelease() {
  HRESULT result = S_OK;
  const QORCompositeTPtr<QORSGResourcesManager> resources = Services().GetSGResourcesManager();
  for (const OutOfCorePtr& composite : _held) {
    if (resources) Note(result, resources->RegisterForGarbageCollect(*composite));
  }
  _held.clear();
  return result;
}

HRESULT QORLDHRecursiveLoader::Visit(const std::vector<QORRep*>& reps) {
  ClearVisitedReps();
  HRESULT result = S_OK;
  for (QORRep* const rep : reps) Note(result, VisitRep(rep, QORLDHBaseLoadFilter(), QOR4x4Matrix()));
  return result;
}

HRESULT QORLDHRecursiveLoader::Visit(const std::vector<QORRepPath*>& paths,
                                     const QORLDHBaseLoadFilter& filter) {
  ClearVisitedReps();
  HRESULT result = S_OK;
  for (QORRepPath* const path : paths) Note(result, VisitRepPath(path, filter));
  return result;
}

HRESULT QORLDHRecursiveLoader::VisitRepPath(QORRepPath* path, const QORLDHBaseLoadFilter& filter) {
  if (!path) return E_INVALIDARG;
  QOR4x4Matrix matrix;
  // The last rep's own matrix is left out, since VisitRep expects the place of the rep and adds
  // that matrix for the children. The filter isn't asked about the reps above the last.
  const int last = path->Size() - 1;
  for (int i = 0; i < last; ++i) {
    QORRep* const rep = (*path)[i];
    if (!rep) return E_INVALIDARG;  // died meanwhile
    if (const QOR3DBagRep* const bag = AsBag(*rep)) matrix = Below(matrix, *bag);
  }
  return VisitRep((*path)[last], filter, matrix);
}

// Assemblies that are shared on many levels stand in far more places than they differ in.
bool QORLDHRecursiveLoader::IsNewPlace(const QORRep& rep, const QOR4x4Matrix& matrix) {
  // With a single parent, a rep comes up again below it only when that parent is walked again, so
  // it needs no entry. For the others this saves much: ten levels of two bags, each holding both
  // bags of the next level at the same place, have 1024 paths to the bottom but only 20 places.
  // Matrices are compared exactly.
  if (rep.GetNbParents() < 2) return true;
  Place place{&rep, {}};
  matrix.GetMatrix(place.second.data());
  return _places.insert(place).second;
}

HRESULT QORLDHRecursiveLoader::VisitRep(QORRep* rep, const QORLDHBaseLoadFilter& filter,
                                        const QOR4x4Matrix& matrix) {
  if (!rep) return E_INVALIDARG;
  const bool isAccepted = filter(rep, matrix);
  // The entry is made even for a refused rep, because the parent looks it up with at() afterwards.
  // The reference survives the recursion, as an unordered_map doesn't move its elements when it
  // grows.
  Visited& visited = _visited.try_emplace(rep, Visited{rep}).first->second;
  if (!isAccepted || visited.isWhole || !IsNewPlace(*rep, matrix)) return S_OK;
  visited.isAccepted = true;

  QOR3DBagRep* const bag = AsBag(*rep);
  const list<QORRep>* const children = bag ? bag->GetChildren() : nullptr;
  const QOR4x4Matrix below = children ? Below(matrix, *bag) : matrix;
  HRESULT result = S_OK;
  bool isWhole = true;
  for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i) {
    Note(result, VisitRep(child, filter, below));
    isWhole &= _visited.at(child).isWhole;
  }
  // A rep is whole once it and everything below it has been accepted, and then no other place can
  // add anything. If a child is refused at the first place of a bag, the bag isn't whole, so a
  // second place goes down again and may still take that child.
  visited.isWhole = isWhole;
  return result;
}

QORLDHRecursiveLoader::Rings QORLDHRecursiveLoader::GetRingsOfAccepted() const {
  Rings rings;
  for (const auto& [rep, visited] : _visited) {
    QORSGCompositeRing* const head = visited.isAccepted ? rep->GetCompositeRing() : nullptr;
    QORSGCompositeRing::Ptr ring = head ? head->GetChainedRingForContext(_context) : nullptr;
    if (ring) rings.push_back(std::move(ring));
  }
  return rings;
}

// Until nothing new has come with what was loaded.
HRESULT QORLDHRecursiveLoader::LoadAll(const std::function<HRESULT()>& visit) {
  // Keeps the rings alive for the whole call. Otherwise a new ring could get the address of a dead
  // one in isKnown and would never be loaded.
  Rings known;
  std::unordered_set<const QORSGCompositeRing*> isKnown;
  HRESULT result = S_OK;
  for (bool isFirst = true;; isFirst = false) {
    Note(result, visit());
    Rings rings = GetRingsOfAccepted();
    // insert both asks and remembers, so duplicates within a round go too. If loading one assembly
    // brings three parts, the second round finds four rings, drops the known one and loads three.
    std::erase_if(rings, [&](const auto& ring) { return !isKnown.insert(ring.Get()).second; });
    if (rings.empty() && !isFirst) return result;
    known.insert(known.end(), rings.begin(), rings.end());
    // Read before loading, so that a change made by the loading shows. If there is none, another
    // walk would find nothing new.
    const uint64_t structure = QORGraphRevision::Structure.Get();
    Note(result, ForceLoadOnVisitedReps(rings));
    if (QORGraphRevision::Structure.Get() == structure) return result;
  }
}

// Works in two stages: the models of all rings are announced to the helper and the announcement is
// closed, and only then are the out-of-core states forced. Without a helper nothing is loaded, and
// that counts as success.
HRESULT QORLDHRecursiveLoader::ForceLoadOnVisitedReps(const Rings& rings) {
  const QORCompositeTPtr<QORSGPLMHelper> helper = Services().GetSGPLMHelper();
  if (!helper) return S_OK;
  for (const QORSGCompositeRing::Ptr& ring : rings) {
    const QORSGCompositeRing::CompositePtr view = ring->GetView(QORCompModelIdentification::Trait());
    QORCompositeTPtr<QORCompModelIdentification> model = static_cast<QORCompModelIdentification*>(view.Get());
    if (model) helper->NotifyForcedLoad(model);
  }
  helper->EndForcedLoad(true);

  HRESULT result = S_OK;
  const QORCompositeTPtr<QORSGResourcesManager> resources = Services().GetSGResourcesManager();
  for (const QORSGCompositeRing::Ptr& ring : rings) {
    QOROnStackBorrowPtr<QORCompOutOfCore> outOfCore;
    if (FAILED(ring->BorrowViewFromTag(QORCompOutOfCore::Trait().GetTraitTag(), outOfCore)) || !outOfCore)
      continue;
    Note(result, outOfCore->ForceLoadState(true));
    if (!_holds || !resources) continue;
    // The own reference is taken before the manager is told to forget the composite. This happens
    // even if forcing its state failed.
    _held.insert(outOfCore.Ptr());
    Note(result, resources->Forget(*outOfCore.Ptr()));
  }
  return result;
}

// Leaves _held alone: a loader that holds still has these composites until ForceRelease.
HRESULT QORLDHRecursiveLoader::ForceUnloadOnVisitedReps() {
  HRESULT result = S_OK;
  for (const QORSGCompositeRing::Ptr& ring : GetRingsOfAccepted()) {
    QOROnStackBorrowPtr<QORCompOutOfCore> outOfCore;
    if (SUCCEEDED(ring->BorrowViewFromTag(QORCompOutOfCore::Trait().GetTraitTag(), outOfCore)) && outOfCore)
      Note(result, outOfCore->ForceLoadState(false));
  }
  return result;
}
