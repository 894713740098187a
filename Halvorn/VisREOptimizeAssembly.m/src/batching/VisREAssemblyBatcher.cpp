/*
 * Turns the parts below a bag into a few batches and gives them up after the first edit. An
 * observer reports the occurrences, CollectAssemblies places them and hands them to a BatchPlan,
 * and GetBatchDrawInfo builds all batches at the first request. Later callbacks that contradict
 * the batches lead to RequestUnbatch, which queues one deferred task that calls Unbatch. The flags
 * for these stages are only ever raised, so a batcher never batches again.
 */
#include "batching/VisREAssemblyBatcher.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "Engine/VKLKernel.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizStaticCodeExtension.h"
#include "batching/BatchPlan.h"
#include "batching/MergeRules.h"
#include "batching/VisREIntermediateBatchBufferFactory.h"
#include "drawinfo/vIVertexAssembly.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "materials/QORMaterialStack.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "occurrence/VisSGAttributesFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QORMapOnce.h"

using Batcher = VisREAssemblyBatcher;

namespace {

// Bags are always looked into, also those that could be batches of their own.
struct LeavesOnly final : VisSGObserverDefaultRepStatusHandler {
  LeavesOnly* Duplicate() const override { return new LeavesOnly; }
  bool IsAuthorizedAsLeaf(QORRep& rep) override {
    return !rep.IsAKindOf(QOR3DBagRep::ClassName()) &&
           VisSGObserverDefaultRepStatusHandler::IsAuthorizedAsLeaf(rep);
  }
};

// Holds the rep weakly and looks for the batcher only when it runs. If the rep is gone by then, or
// keeps other drawable data, nothing happens.
class VisREUnbatchTask final : public VisSGObserverDeferedTask {
 public:
  explicit VisREUnbatchTask(const QORRep_WR& rep) : _rep(rep) {}
  void Execute() override {
    const QORHolder<QORRep> rep(_rep.LockRep());
    auto* const batcher =
        rep ? dynamic_cast<Batcher*>(vImplDrawableUtils::GetRepDrawableData(*rep)) : nullptr;
    if (batcher) batcher->Unbatch();
  }

 private:
  const QORRep_WR _rep;
};

// Gives false, so that a caller can log and refuse in one return statement.
bool Refuse(const char* reason) {
  VKL::LogDefault(VKL::vLogLevel_Information, "Batching will fail, %s.", reason);
  return false;
}

// Gathers the way from the part up to the root, then adds the looks from the root down, so that
// the part's own comes last.
QORImposedLook FindImposed(const VisSGOccurrenceNode& occurrence) {
  std::vector<const QORRep*> way;
  for (const VisSGOccurrenceNode* node = &occurrence; node; node = node->GetFather())
    way.push_back(node->GetSGNode());
  QORImposedLook imposed;
  for (const QORRep* const rep : way | std::views::reverse)
    imposed.Add(rep->GetRepGAS(), QORImposedLook::GetKinds(rep->GetInheritanceMode(), rep->GetRepGAS()));
  return imposed;
}

}  // namespace

auto Batcher::Clamp(BatchingParameters parameters) -> BatchingParameters {
  // A request for 0 levels becomes 1, and one for 12 becomes 8.
  parameters.m_LODCount = std::clamp(parameters.m_LODCount, 1, 8);
  parameters.m_MaxBufferSize = std::clamp(parameters.m_MaxBufferSize, 0x100000, 0x20000000);
  return parameters;
}

Batcher::VisREAssemblyBatcher(QORRep& rep, const BatchingParameters& parameters)
    : vDrawableData(Compilable), _rep(&rep), _parameters(Clamp(parameters)) {
  const LeavesOnly leaves;
  _observer.reset(Observer::CreateObserver(&leaves, false));
  // A batch can't hear later of what it missed.
  _observer->ListenToMatrixFeature(false);
  _observer->ListenToMaterialFeature(false);
  _observer->ListenToAttributesFeature(false);
  _observer->ListenToGeometryFeature();
  _observer->ListenToAnnotationFilterFeature();
  _observer->ListenToRenderPropFeature();
  _observer->ListenToTextureMatrixFeature();
  _observer->ListenToFilterFeature();
  _observer->ListenToLayerPriorityFeature();
  // A part that no observer follows ends the batches too: they would hide it.
  _observer->NotifyUnobservable(true);
  SetObserver(_observer.get(), false);
  // Registered after the notifier and the features are set, so that what is found below the rep is
  // reported with them.
  _observer->RegisterRootRep(rep);
}

void Batcher::InfoDestroyer::operator()(vDrawInformation* info) const {
  info->Destroy();
}

Batcher::~VisREAssemblyBatcher() {
  // Detached while the members still exist, as a callback would use them.
  SetObserver(nullptr, false);
}

Batcher* Batcher::CreateAndBatch(QORRep& rep, const BatchingParameters& parameters, bool mayCopy) {
  // Before anybody observes them all, which takes far longer.
  if (const char* const reason = MergeRules::RefuseContent(rep, mayCopy)) return Refuse(reason), nullptr;
  auto* const batcher = new Batcher(rep, parameters);
  if (batcher->CollectAssemblies()) {
    VKL::LogDefault(VKL::vLogLevel_Information, "Batching succeeded for rep %p", static_cast<void*>(&rep));
    return batcher;
  }
  // The destructor is private, so a batcher that could not collect its parts goes through Destroy.
  batcher->Destroy();
  return nullptr;
}

// Frames that draw batches don't come to the parts.
bool Batcher::MapParts() {
  std::vector<QORRep*> left;
  // With no mapping operator in use the list stays empty, and the walk ends at once.
  if (QORMappingOperator::IsInUse()) left.push_back(_rep.GiveRep());
  while (!left.empty()) {
    QORRep& rep = *left.back();
    left.pop_back();
    // Valid coordinates end the walk on this branch: the children aren't pushed either.
    if (rep.GetIsValidTC()) continue;
    QORMapUnlessDone(rep);
    const list<QORRep>* const children = rep.GetChildren();
    for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i) left.push_back(child);
  }
  // Mapping can change a part, and the observer's report of that may have asked for the end of the
  // batches by now.
  return !_isUnbatching;
}

// Collecting.

// What stands left in a product acts first.
QOR4x4Matrix Batcher::GetPlacement(const Node& node) const {
  QOR4x4Matrix placement;
  // Goes from the part up and stops below the root, whose matrix moves the batches as a whole. A
  // part with matrix A in a bag with matrix B, itself below the root, gets A times B.
  for (const Node* each = &node; each && !each->IsRootNode(); each = each->GetFather()) {
    if (const QOR4x4Matrix* const local = VisSGMatrixHandler::GetLocalMatrix(*each->GetLastKnownSGNode()))
      placement *= *local;
  }
  return placement;
}

bool Batcher::CollectAssemblies() {
  // The observer has to bring its tree up to date before the root and the occurrences are read.
  _observer->UpdatePostProcess();
  const Node* const root = _observer->GetRoot();
  if (!root || root->IsCullable() || !root->IsFullyCompiled() || _occurrences.empty()) return false;
  if (_hasUnsupported) return Refuse("some parts are cut, lit or painted in ways of their own");
  _plan = std::make_unique<BatchPlan>(_parameters);
  // All placements are needed before the first part is collected, because FindMiddle takes the
  // spheres of all parts together.
  for (Occurrence& occurrence : _occurrences) occurrence.placement = GetPlacement(*occurrence.node);
  FindMiddle();
  UnmovedInfos unmoved;
  for (const Occurrence& occurrence : _occurrences) {
    if (!Collect(occurrence, unmoved)) return false;
  }
  _plan->Arrange();
  // Copied out of the plan, which GetBatchDrawInfo gives up, while matrices and spheres are still
  // asked for afterwards.
  for (unsigned i = 0; i < _plan->GetBatchCount(); ++i) {
    _matrices.push_back(_plan->GetMatrix(i));
    _spheres.push_back(_plan->GetSphere(i));
  }
  // An assignment: once this is true, a new occurrence ends the batches instead of joining the
  // list.
  return _isBatched = !_matrices.empty();
}

static QOR3DBoundingSphere GetPlacedSphere(QORRep& part, const QOR4x4Matrix& placement) {
  QOR3DBoundingSphere sphere = static_cast<QOR3DRep&>(part).GetBoundingElement();
  return sphere *= placement;
}

void Batcher::FindMiddle() {
  // Without baking, vertices stay in the frames of their parts, and no origin has to be chosen.
  if (!_parameters.m_BakeOccurrenceMatrices) return;
  QOR3DBoundingSphere all;
  for (const Occurrence& occurrence : _occurrences)
    all += GetPlacedSphere(*occurrence.node->GetSGNode(), occurrence.placement);
  // With its centre 1000 from the origin and a radius of 100, the middle is taken, since 1000
  // exceeds 200. With a radius of 600 it stays zero.
  const QORMathVector middle = QORMathPoint(all.GetCenter()) - QORMathPoint(0, 0, 0);
  // Near the bag's own origin, parts that aren't moved keep their vertices.
  if (middle.Norm() > 2 * all.GetRadius()) _middle = middle;
}

// Floats have 24 bits: only near the origin of a batch are vertices right to a thousandth of their part. Most
// parts share the middle; small ones far from it share an origin with what is around them.
QORMathVector Batcher::ChooseOrigin(const QOR3DBoundingSphere& part) const {
  constexpr double Reach = 1e-3 * 0x1p24;  // in radii
  // Rounded down to a power of two, so that parts of similar size use the same grid and can share
  // an origin. A radius of 1 reaches 16777.2 and gives cells of 16384; one of 0.01 gives cells of
  // 128.
  const double cell = std::exp2(std::floor(std::log2(Reach * part.GetRadius())));
  const auto choose = [&](double middle, double center) {
    // In cells of 16384, a part 5000 from the middle rounds to 0 and keeps the middle, while one
    // at 10000 rounds to 1 and gets an origin 16384 away. A radius of zero makes the cell zero and
    // the quotient infinite or NaN, which falls back to the middle.
    const double cells = std::round((center - middle) / cell);
    return std::isfinite(cells) && cells != 0 ? middle + cells * cell : middle;
  };
  const QORMathPointf& center = part.GetCenter();
  return QORMathVector(choose(_middle.x, center.x), choose(_middle.y, center.y), choose(_middle.z, center.z));
}

static QOR4x4Matrix Translate(const QORMathVector& by) {
  return QOR4x4Matrix(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1), by);
}

// Asks about the material that is put on the part and about those in its own pool, since a draw
// can use either.
static bool HasMaterial(const BatchPart& part, bool (*isSuch)(const VisMaterialApplication*)) {
  return isSuch(part.material) ||
         (part.info->GetPoolSize(DrawRecord::MaterialPool) != 0 &&
          std::ranges::any_of(part.info->GetMaterialPool(), isSuch, &vGfxAttribMat::GetMaterial));
}

// Whether the part names other texture coordinates for the material above it, in the batch or around it.
static bool NamesOtherSet(const VisSGMaterialFeature& coat, const VisMaterialApplication* material) {
  // Only a part that takes its material from above and names sets for it can disagree with that
  // material.
  if (coat.IsMaterialOwn() || coat.GetUVKeyMap().empty()) return false;
  QORMaterialStackEntry above;
  if (material) above.mappings = material->_GetMapping().GetExplicitMappings();
  return QORMaterialStackEntry{coat.GetUVKeyMap()}.FindMappedSet() != above.FindMappedSet();
}

static bool HasVertexColors(const vDrawInformation& info) {
  for (unsigned i = 0; i < info.GetNumVertexAssembly(); ++i)
    if (info.GetVertexAssembly(i)->GetVertexBuffer()->GetVBDesc().Find(vIDrawInfoStream::eColor)) return true;
  return false;
}

// False ends the whole attempt, not just this part. The cheap checks of features come first,
// before the draw information is computed.
bool Batcher::Collect(const Occurrence& occurrence, UnmovedInfos& unmoved) {
  QORRep& rep = *occurrence.node->GetSGNode();
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, &rep);
  if (!drawable) return false;
  const auto* const matrix = Node::Nearest<VisSGMatrixFeature>(occurrence.node);
  if (matrix && !matrix->IsScalable()) return Refuse("some parts keep their size");
  const auto* const look = Node::Nearest<VisSGAttributesFeature>(occurrence.node);
  // Not a failure: the part is left out of the plan, and the others can still merge.
  if (look && look->IsFiltered()) return true;
  const auto* const coat = Node::Nearest<VisSGMaterialFeature>(occurrence.node);
  if (coat && coat->GetDecalNode()) return Refuse("some parts have decals");

  BatchPart part;
  part.sphere = static_cast<QOR3DRep&>(rep).GetBoundingElement();
  part.own = rep.GetRepGAS();
  if (look) {
    part.imposed = FindImposed(*occurrence.node);
    part.isHidden = look->GetGraphicAttributeSet().GetShowMode();
    part.isFree = look->GetGraphicAttributeSet().GetShowFreeMode();
  }
  if (coat)
    part.material = _observer->GetMaterialUpdateSubscriber()->GetMaterialApplication(coat->GetMaterialId());
  if (coat && NamesOtherSet(*coat, part.material))
    return Refuse("some parts name the texture coordinates of the material above them");

  QOR4x4Matrix place = occurrence.placement;  // of the batch
  // The placement is split in two: what is baked into the vertices, and the origin that goes to
  // the batch. Multiplied, they give the whole placement again. For a part of radius 1 at x =
  // 20000 and a middle of zero, the origin is 16384 and the vertices move by the remaining 3616.
  if (_parameters.m_BakeOccurrenceMatrices) {
    const QORMathVector origin = ChooseOrigin(GetPlacedSphere(rep, occurrence.placement));
    place = Translate(origin);
    part.placement = occurrence.placement * Translate(-origin);
  }
  const bool isMoved = !part.placement.IsIdentity();
  // A mirroring such as a scale of -1 along x has a negative determinant and would turn the faces
  // around. Only the baked share is tested, so without baking a mirrored part passes with its
  // matrix left to the batch.
  if (part.placement.GetDeterminant() < 0)
    return Refuse("cannot modify face winding but applied matrix changes face winding");
  // For a rep seen for the first time this adds a null entry, which is filled below. Moved parts
  // are computed each time, as their vertices depend on the placement.
  if (!isMoved) part.info = unmoved[&rep];
  if (!part.info) {
    VisREIntermediateBatchBufferFactory factory(VKL::vTMatrix44<double>(part.placement.GetElements()),
                                                isMoved);
    vDrawInformation* info = nullptr;
    const HRESULT result = drawable->ComputeDrawInfoWithFactory(
        rep, 0, info, factory, vIDrawable::KeptByCaller, vImplDrawableUtils::GetRepDrawableData(rep));
    if (FAILED(result) || !info) return Refuse("some parts can't be drawn");
    // Owned from here on, so that each refusal below still destroys it.
    part.info.reset(info, [](vDrawInformation* each) { each->Destroy(); });
    if (!isMoved) unmoved[&rep] = part.info;
    // Tested only for new information: a shared one passed the first time, or collecting would
    // have ended there.
    if (!BatchPlan::CanMerge(*info)) return Refuse("some parts are symbols or instances");
  }
  if (part.info->GetPoolSize(DrawRecord::MaterialPool) != 0 &&
      std::ranges::any_of(part.info->GetMaterialPool(),
                          [](const vGfxAttribMat& look) { return !look.decals.empty(); }))
    return Refuse("some faces have decals");
  if (!rep.GetIsValidTC() && HasMaterial(part, MergeRules::HasOperator))
    return Refuse("some parts have yet to get their texture coordinates");
  if (part.imposed.kinds & QORImposedLook::Colors && HasVertexColors(*part.info))
    return Refuse("an imposed color covers those of some vertices");
  // Parts left in their own frame keep the place that the projection goes by, so they may have
  // such textures.
  if (isMoved && HasMaterial(part, MergeRules::IsProjected))
    return Refuse("textures that are projected on moved parts would lie elsewhere");
  // Added only after the last check, because the plan takes over the part.
  _plan->Add(std::move(part), place);
  return true;
}

// Building.

vDrawInformation* Batcher::GetBatchDrawInfo(unsigned batch, vIDrawable::BufferFactory& factory) {
  // They share streams, which must all be of one factory.
  if (const auto plan = std::exchange(_plan, nullptr)) {
    factory.AttachMemento(*_rep.GiveRep(), nullptr);
    // Taking the plan out of its member makes this happen once. All batches are built with the
    // first caller's factory, and those not asked for yet wait in the list.
    for (unsigned i = 0; i < GetBatchCount(); ++i) _infos.emplace_back(plan->BuildBatchDrawInfo(i, factory));
  }
  // Releasing passes ownership to the caller and leaves null behind, so a second request for the
  // same batch gets null. A number past the end does too, as does a request after Unbatch.
  return batch < _infos.size() ? _infos[batch].release() : nullptr;
}

void Batcher::EnumerateMaterials(vIDrawable::MaterialEnumerator& enumerator) const {
  const VisSGMaterialUpdateSubscriber& materials = *_observer->GetMaterialUpdateSubscriber();
  // Ids run from 1 up to and including the largest; those without an application are skipped.
  for (uint32_t id = 1; id <= materials.GetMaxMaterialId(); ++id) {
    if (VisMaterialApplication* const application = materials.GetMaterialApplication(id))
      enumerator.EnumerateMaterialsCallback(application);
  }
}

// Edits.

void* Batcher::OnOccurrenceCreated(Observer*, Node* node, const Flags& flags) {
  // The batches lack the new part. It gets null as its user data, which OnOccurrenceModified reads
  // as having no entry.
  if (_isBatched) {
    RequestUnbatch();
    return nullptr;
  }
  constexpr VisSGFeatureFlags Supported = {VisSGFeature_Matrix, VisSGFeature_Material,
                                           VisSGFeature_Attributes, VisSGFeature_Geometry};
  // Once raised it stays: one occurrence with another feature makes CollectAssemblies refuse the
  // whole bag.
  _hasUnsupported = _hasUnsupported || !flags.HasNoOtherFeatureFlagsThan(Supported);
  _occurrences.push_back({node, {}});
  // The index plus one, which keeps null free for occurrences without an entry: the first gets 1
  // and is found again at index 0.
  return reinterpret_cast<void*>(_occurrences.size());
}

void Batcher::OnOccurrenceDeleted(Observer*, void*) {
  RequestUnbatch();
}

// Where the bag itself moved, its parts have moved with it.
void Batcher::OnOccurrenceModified(Observer*, Node* node, const Flags& flags, void* userData) {
  // For null user data, 0 - 1 wraps to the largest size_t and fails the comparison with the size,
  // so such an occurrence never counts as only moved.
  const size_t number = reinterpret_cast<uintptr_t>(userData);
  const bool onlyMoved = flags == Flags(VisSGFeature_Matrix) && number - 1 < _occurrences.size();
  // Placements leave out the root, so a move of the whole bag compares equal and the batches stay.
  if (!onlyMoved || !GetPlacement(*node).IsEqualTo(_occurrences[number - 1].placement)) RequestUnbatch();
}

void Batcher::OnResourcesModified(Observer* observer, VisSGFeatureType kind, unsigned, unsigned) {
  if (kind != VisSGFeature_Material) return;
  RequestUnbatch();
  // Has the queued unbatching done now rather than at the observer's next turn.
  observer->FlushDeferredTasks();
}

void Batcher::RequestUnbatch() {
  // Before there are batches a request does nothing and doesn't raise the flag. Afterwards only
  // the first one gets past the exchange, so a burst of edits queues a single task.
  if (!_isBatched || std::exchange(_isUnbatching, true)) return;
  // Deferred because Unbatch detaches and unregisters the observer whose callback may be running
  // now.
  _observer->PushDeferedTask(new VisREUnbatchTask(_rep));
}

void Batcher::Unbatch() {
  QORRep* const rep = _rep.GiveRep();
  // Raised first, so that CheckBatching already denies the batches during all that follows.
  _isDisabled = true;
  SetCompilable(false);
  SetObserver(nullptr, false);
  // Unregistered only after the notifier is detached, so that the loss of the occurrences isn't
  // reported back here as an edit.
  _observer->UnregisterRep(*rep);
  // The entries point to nodes of the observer's tree and must not be used once the rep is
  // unregistered.
  _occurrences = {};
  _plan.reset();
  _infos.clear();
  QORCompDrawInformations& batches = *vImplDrawableUtils::GetComposite(*rep);
  // They read their parts when they are first drawn, which a frame under way may have yet to do.
  const bool areDrawn = QORVisualizationScheduler::GetCacheOfDestroyedElements();
  // The loop runs only if that cache exists, and it has to come before the composite drops the
  // batches it goes through.
  for (unsigned i = 0; areDrawn && i < batches.GetNumSubGeom(); ++i) {
    vDrawInformation* info = nullptr;
    if (SUCCEEDED(batches.GetVDrawInformation(i, info)) && info) info->PreserveTouchedGeometry();
  }
  // The composite drops the batches, and keeps the batcher, which says that there are none.
  SetFlag(SurvivesClear, true);
  batches.ClearVDrawInformations();
  // Lowered again at once, so that the exception holds for this clearing alone.
  SetFlag(SurvivesClear, false);
  // Comes last: observers that look again must find the batches gone and the batcher disabled, or
  // they would stop at the bag once more.
  VisSGObservableStatus::ObserveAnew(*rep);
}
