#include "batching/VisREAssemblyBatcher.h"

#include <algorithm>

#include "Engine/VKLKernel.h"
#include "base/QORVizStaticCodeExtension.h"
#include "batching/BatchPlan.h"
#include "batching/VisREIntermediateBatchBufferFactory.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialMapping.h"
#include "occurrence/VisSGAttributesFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"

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

bool Refuse(const char* reason) {
  VKL::LogDefault(VKL::vLogLevel_Information, "Batching will fail, %s.", reason);
  return false;
}

// These, and the bare bases, are never merged.
bool IsPlainCustomRep(const QORRep& rep) {
  return QOR3DCustomRep::MetaObject()->IsAKindOf(rep.GetMetaObject());
}

// Whether a part can't be merged, or stands elsewhere too, or a bag around it does. Then nobody needs to
// observe them all, which would take far longer.
bool HasUnfitParts(QORRep& rep) {
  std::vector<QORRep*> left{&rep};
  while (!left.empty()) {
    list<QORRep>* const children = left.back()->GetChildren();
    left.pop_back();
    for (int i = 0; QORRep* const child = children ? (*children)[i] : nullptr; ++i) {
      if (child == &rep || child->GetNbParents() > 1 || IsPlainCustomRep(*child)) return true;
      left.push_back(child);
    }
  }
  return false;
}

// Whether the corners of the sphere's cube, behind the matrix, are still near what a float holds of them.
bool IsPrecisionPreserved(const QOR3DBoundingSphere& sphere, const QOR4x4Matrix& matrix) {
  constexpr double Tolerance = 0.1;
  for (const double side : {-1, 1}) {
    QORMathPoint corner(sphere.GetCenter());
    const QORMathVector radius(side * sphere.GetRadius(), side * sphere.GetRadius(),
                               side * sphere.GetRadius());
    corner = matrix * (corner + radius);
    for (const double each : {corner.x, corner.y, corner.z}) {
      if (!(std::abs(each - static_cast<float>(each)) <= Tolerance)) return false;
    }
  }
  return true;
}

// Whether a filter changes which colours are imposed on the occurrence. It acts by what stands above the
// batches.
bool HasColorFilter(const VisSGOccurrenceNode& occurrence) {
  for (const VisSGOccurrenceNode* node = occurrence.GetFather(); node; node = node->GetFather()) {
    QORRep& rep = *node->GetSGNode();
    int modes = 0;
    if (VisSGRepClass::Of(rep).isFilterBag &&
        SUCCEEDED(static_cast<QOR3DFilterBagRep&>(rep).GetGASInheritFilterValue(modes)) && modes != 0)
      return true;
  }
  return false;
}

// Whether a rep on the way to the occurrence is highlighted and lowlighted at once: renders then impose
// neither, while the occurrence has both.
bool HasOpposedHighlights(const VisSGOccurrenceNode& occurrence) {
  for (const VisSGOccurrenceNode* node = &occurrence; node; node = node->GetFather()) {
    const QORGraphicAttributeSet& own = node->GetSGNode()->GetRepGAS();
    if (own.GetHighlightMode() && own.GetLowlightMode()) return true;
  }
  return false;
}

QORGraphicAttributeSet FindImposedColor(const VisSGOccurrenceNode& occurrence) {
  QORGraphicAttributeSet color;
  for (const VisSGOccurrenceNode* node = &occurrence; node; node = node->GetFather()) {
    const QORRep& rep = *node->GetSGNode();
    if (rep.GetInheritanceMode() & (QORInheritColor | QORInheritASMColor)) color = rep.GetRepGAS();
  }
  return color;
}

// Whether textures lie by the place of the geometry in its own frame, which a merged part has no more.
bool IsProjected(const VisMaterialApplication* application) {
  QORGraphicMaterial* const material = application ? application->GetGraphicMaterial() : nullptr;
  if (!material) return false;
  if (const auto* const holder = dynamic_cast<const QORPhysicalMaterialHolder*>(material))
    return holder->GetMaterial() &&
           holder->GetMaterial()->GetMappingOperator() != KLT::MappingOperator::eNone;
  const int mapping = application->GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default);
  return mapping >= 0 && application->GetMapping(mapping).m_ImplicitMOP != VisMaterialEnum::eMappingNone;
}

}  // namespace

auto Batcher::Clamp(BatchingParameters parameters) -> BatchingParameters {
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
  _observer->RegisterRootRep(rep);
}

Batcher::~VisREAssemblyBatcher() {
  SetObserver(nullptr, false);
}

Batcher* Batcher::CreateAndBatch(QORRep& rep, const BatchingParameters& parameters, bool mayCopy) {
  if (!mayCopy && HasUnfitParts(rep))
    return Refuse("some parts can't be merged, or occur several times"), nullptr;
  auto* const batcher = new Batcher(rep, parameters);
  if (batcher->CollectAssemblies()) {
    VKL::LogDefault(VKL::vLogLevel_Information, "Batching succeeded for rep %p", static_cast<void*>(&rep));
    return batcher;
  }
  batcher->Destroy();
  return nullptr;
}

// Collecting.

// What stands left in a product acts first.
QOR4x4Matrix Batcher::GetPlacement(const Node& node) const {
  QOR4x4Matrix placement;
  for (const Node* each = &node; each && !each->IsRootNode(); each = each->GetFather()) {
    if (const QOR4x4Matrix* const local = VisSGMatrixHandler::GetLocalMatrix(*each->GetLastKnownSGNode()))
      placement *= *local;
  }
  return placement;
}

bool Batcher::CollectAssemblies() {
  _observer->UpdatePostProcess();
  const Node* const root = _observer->GetRoot();
  if (!root || root->IsCullable() || !root->IsFullyCompiled() || _occurrences.empty()) return false;
  if (_hasUnsupported) return Refuse("some parts are cut, lit or painted in ways of their own");
  _plan = std::make_unique<BatchPlan>(_parameters);
  UnmovedInfos unmoved;
  for (Occurrence& occurrence : _occurrences) {
    occurrence.placement = GetPlacement(*occurrence.node);
    if (!Collect(occurrence, unmoved)) return false;
  }
  _plan->Arrange();
  _unbuiltCount = _plan->GetBatchCount();
  for (unsigned i = 0; i < _unbuiltCount; ++i) {
    _matrices.push_back(_plan->GetMatrix(i));
    _spheres.push_back(_plan->GetSphere(i));
  }
  return _isBatched = _unbuiltCount != 0;
}

bool Batcher::Collect(const Occurrence& occurrence, UnmovedInfos& unmoved) {
  QORRep& rep = *occurrence.node->GetSGNode();
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, &rep);
  if (!drawable || !rep.IsA3DRep() || IsPlainCustomRep(rep)) return false;
  const auto* const matrix = Node::Nearest<VisSGMatrixFeature>(occurrence.node);
  if (matrix && !matrix->IsScalable()) return Refuse("some parts keep their size");
  if (HasColorFilter(*occurrence.node)) return Refuse("filters change the colours of some parts");
  if (HasOpposedHighlights(*occurrence.node)) return Refuse("some parts are highlighted and lowlighted");
  const auto* const look = Node::Nearest<VisSGAttributesFeature>(occurrence.node);
  if (look && look->IsFiltered()) return true;
  const auto* const coat = Node::Nearest<VisSGMaterialFeature>(occurrence.node);
  if (coat && coat->GetDecalNode()) return Refuse("some parts have decals");

  BatchPart part;
  part.sphere = static_cast<QOR3DRep&>(rep).GetBoundingElement();
  if (!IsPrecisionPreserved(part.sphere, occurrence.placement))
    return Refuse("will lose precision if we batch");
  part.own = rep.GetRepGAS();
  if (look) {
    part.attributes = look->GetGraphicAttributeSet();
    part.inheritance = static_cast<int>(look->GetFlagsForRender());
    part.imposedColor = FindImposedColor(*occurrence.node);
  }
  if (coat)
    part.material = _observer->GetMaterialUpdateSubscriber()->GetMaterialApplication(coat->GetMaterialId());

  const bool isMoved = _parameters.m_BakeOccurrenceMatrices && !occurrence.placement.IsIdentity();
  if (isMoved) {
    part.placement = occurrence.placement;
    if (part.placement.GetDeterminant() < 0)
      return Refuse("cannot modify face winding but applied matrix changes face winding");
  }
  if (!isMoved) part.info = unmoved[&rep];
  if (!part.info) {
    VisREIntermediateBatchBufferFactory factory(VKL::vTMatrix44<double>(part.placement.GetElements()),
                                                isMoved);
    vDrawInformation* info = nullptr;
    const HRESULT result = drawable->ComputeDrawInfoWithFactory(
        rep, 0, info, factory, vIDrawable::KeptByCaller, vImplDrawableUtils::GetRepDrawableData(rep));
    if (FAILED(result) || !info) return Refuse("some parts can't be drawn");
    part.info.reset(info, [](vDrawInformation* each) { each->Destroy(); });
    if (!isMoved) unmoved[&rep] = part.info;
    if (!BatchPlan::CanMerge(*info)) return Refuse("some parts are symbols or instances");
  }
  if (isMoved &&
      (IsProjected(part.material) ||
       (part.info->GetPoolSize(DrawRecord::MaterialPool) != 0 &&
        std::ranges::any_of(part.info->GetMaterialPool(), IsProjected, &vGfxAttribMat::GetMaterial))))
    return Refuse("textures that are projected on moved parts would lie elsewhere");
  _plan->Add(std::move(part), _parameters.m_BakeOccurrenceMatrices ? QOR4x4Matrix() : occurrence.placement);
  return true;
}

// Building.

vDrawInformation* Batcher::GetBatchDrawInfo(unsigned batch, vIDrawable::BufferFactory& factory) {
  if (!_plan || batch >= GetBatchCount()) return nullptr;
  vDrawInformation* const info = _plan->BuildBatchDrawInfo(batch, factory);
  if (info && --_unbuiltCount == 0) _plan.reset();
  return info;
}

void Batcher::EnumerateMaterials(vIDrawable::MaterialEnumerator& enumerator) const {
  const VisSGMaterialUpdateSubscriber& materials = *_observer->GetMaterialUpdateSubscriber();
  for (uint32_t id = 1; id <= materials.GetMaxMaterialId(); ++id) {
    if (VisMaterialApplication* const application = materials.GetMaterialApplication(id))
      enumerator.EnumerateMaterialsCallback(application);
  }
}

// Edits.

void* Batcher::OnOccurrenceCreated(Observer*, Node* node, const Flags& flags) {
  if (_isBatched) {
    RequestUnbatch();
    return nullptr;
  }
  constexpr VisSGFeatureFlags Supported = {VisSGFeature_Matrix, VisSGFeature_Material,
                                           VisSGFeature_Attributes, VisSGFeature_Geometry};
  _hasUnsupported = _hasUnsupported || !flags.HasNoOtherFeatureFlagsThan(Supported);
  _occurrences.push_back({node, {}});
  return reinterpret_cast<void*>(_occurrences.size());
}

void Batcher::OnOccurrenceDeleted(Observer*, void*) {
  RequestUnbatch();
}

// Where the bag itself moved, its parts have moved with it.
void Batcher::OnOccurrenceModified(Observer*, Node* node, const Flags& flags, void* userData) {
  const size_t number = reinterpret_cast<uintptr_t>(userData);
  const bool onlyMoved = flags == Flags(VisSGFeature_Matrix) && number - 1 < _occurrences.size();
  if (!onlyMoved || !GetPlacement(*node).IsEqualTo(_occurrences[number - 1].placement)) RequestUnbatch();
}

void Batcher::OnResourcesModified(Observer* observer, VisSGFeatureType kind, unsigned, unsigned) {
  if (kind != VisSGFeature_Material) return;
  RequestUnbatch();
  observer->FlushDeferredTasks();
}

void Batcher::RequestUnbatch() {
  if (!_isBatched || std::exchange(_isUnbatching, true)) return;
  _observer->PushDeferedTask(new VisREUnbatchTask(_rep));
}

void Batcher::Unbatch() {
  QORRep* const rep = _rep.GiveRep();
  _isDisabled = true;
  SetCompilable(false);
  SetObserver(nullptr, false);
  _observer->UnregisterRep(*rep);
  _occurrences = {};
  _plan.reset();
  // The composite drops the batches, and keeps the batcher, which says that there are none.
  SetFlag(SurvivesClear, true);
  vImplDrawableUtils::GetComposite(*rep)->ClearVDrawInformations();
  SetFlag(SurvivesClear, false);
  VisSGObservableStatus::SetObservable(*rep, 0);
  VisSGObservableStatus::SetObservable(*rep, 1);
}
