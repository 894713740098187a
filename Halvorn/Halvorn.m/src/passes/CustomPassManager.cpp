/*
 * Keeps passes, targets and cameras in tables whose indices are their identifiers, so a deleted
 * object leaves a null slot that is filled again later. A new entry is also noted in the open
 * group, from which Clean deletes it. EndGroup calls Prepare, which sorts the passes into lists by
 * location for the engine. The Need methods tell what has to be built anew until the Reset methods
 * are called. The filters of a rep are not kept in the manager but in a composite on the render
 * ring of the rep.
 */
#include "passes/CustomPassManager.h"

#include <algorithm>

#include "ambiance/QORVisInfiniteEnvironment.h"
#include "composites/QORCompCustomPassFilter.h"
#include "composites/QORSGCompositeRingOVL.h"
#include "graph/QORRep.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

// Takes the first null slot, or appends when there is none: {A, null, C} gives 1, {A, B} gives 2.
// The identifier may thus have belonged to an object deleted before.
template <class Owner>
unsigned Store(std::vector<Owner>& table, Owner object, std::vector<unsigned>& group) {
  const auto id = static_cast<unsigned>(std::find(table.begin(), table.end(), nullptr) - table.begin());
  (id < table.size() ? table[id] : table.emplace_back()) = std::move(object);
  group.push_back(id);
  return id;
}

template <class Owner>
typename Owner::pointer Find(const std::vector<Owner>& table, unsigned id) {
  return id < table.size() ? table[id].get() : nullptr;
}

// Free slots are passed over. std::invoke lets the test be a lambda or a pointer to a member
// function.
bool Any(const auto& table, auto test) {
  return std::ranges::any_of(table, [&](const auto& object) { return object && std::invoke(test, *object); });
}

}  // namespace

CustomPassManager::CustomPassManager() = default;
CustomPassManager::~CustomPassManager() = default;

CustomPassManager::CustomPassManager(const CustomPassManager& other) {
  Copy(&other);
}

CustomPassManager& CustomPassManager::operator=(const CustomPassManager& other) {
  Copy(&other);
  return *this;
}

void CustomPassManager::Copy(const CustomPassManager* other) {
  // Copying from itself would delete the source in the next step.
  if (!other || other == this) return;
  _CleanAll();
  // Null slots are copied too, or the identifiers after them would shift and no longer fit the
  // groups.
  for (const auto& target : other->_targets)
    _targets.emplace_back(target ? new CustomRenderTargetDesc(*target) : nullptr);
  for (const auto& pass : other->_passes) _passes.emplace_back(pass ? pass->Clone() : nullptr);
  for (const auto& camera : other->_cameras)
    _cameras.emplace_back(camera ? new CustomPassCamera(*camera) : nullptr);
  _allocatedSkipFlags = other->_allocatedSkipFlags;
  _groups = other->_groups;
  // The lists by location are not copied, since they point to the passes of the other manager;
  // Prepare must fill them from the clones.
  _structureChanged = true;
}

unsigned CustomPassManager::AddCustomPass(CustomPassDesc* pass) {
  if (!pass) return NoPass;
  // A new pass may still be Clean, so its own mode would not show that it was added.
  _structureChanged = true;
  return Store(_passes, std::unique_ptr<CustomPassDesc>(pass), _groups[_currentGroup].passes);
}

// The engine may read the sorted lists before they are prepared again.
void CustomPassManager::DeletePass(unsigned id) {
  for (auto& passes : _passesAtLocation) std::erase(passes, _passes[id].get());
  _passes[id] = nullptr;
  _structureChanged = true;
}

int CustomPassManager::RemoveCustomPass(unsigned id) {
  if (id >= _passes.size()) return -1;
  DeletePass(id);
  // Otherwise Clean on the old group would delete a later pass that was given the same identifier.
  for (auto& [name, group] : _groups) std::erase(group.passes, id);
  return 0;
}

const CustomPassDesc* CustomPassManager::_GetCustomPassDesc(unsigned id) const {
  return Find(_passes, id);
}

unsigned CustomPassManager::GenerateRenderTarget(const CustomRenderTargetDesc& desc) {
  const std::string prefix = _currentGroup.empty() ? "" : _currentGroup + "_";
  auto target = std::make_unique<CustomRenderTargetDesc>(desc);
  // In group fx the name depth becomes fx_depth; without a group it stays depth.
  target->name = prefix + desc.name;
  // Writing into the old target keeps its identifier and its address. A description without a name
  // skips the search, so each such call makes a new target.
  for (unsigned id = 0; !desc.name.empty() && id < _targets.size(); ++id) {
    if (!_targets[id] || _targets[id]->name != target->name) continue;
    *_targets[id] = *target;
    return id;
  }
  const unsigned id = Store(_targets, std::move(target), _groups[_currentGroup].targets);
  if (desc.name.empty()) _targets[id]->name += "CustomRendeTarget_" + std::to_string(id);
  return id;
}

const CustomRenderTargetDesc* CustomPassManager::GetRenderTarget(unsigned id) const {
  return Find(_targets, id);
}

unsigned CustomPassManager::AddCamera(QOR3DViewpoint* viewpoint, CustomPassCamera::UpdateCallback update,
                                      CustomPassCamera::PassThroughCallback passThrough) {
  QORHolder<CustomPassCamera> camera(
      new CustomPassCamera(viewpoint, std::move(update), std::move(passThrough)));
  return Store(_cameras, std::move(camera), _groups[_currentGroup].cameras);
}

const CustomPassCamera* CustomPassManager::GetCamera(unsigned id) const {
  return Find(_cameras, id);
}

void CustomPassManager::SetCameraCallBacks(unsigned id, CustomPassCamera::UpdateCallback update,
                                           CustomPassCamera::PassThroughCallback passThrough) {
  CustomPassCamera* const camera = Find(_cameras, id);
  if (!camera) return;
  camera->SetCallBack(std::move(update));
  camera->SetCallBackPassThrough(std::move(passThrough));
}

int CustomPassManager::NotifyCamera(unsigned id, QOR3DViewpoint* first, QOR3DViewpoint* second,
                                    CustomPassCamera::EUpdateReason reason) const {
  const CustomPassCamera* const camera = GetCamera(id);
  return camera ? camera->Notify(id, first, second, reason) : 0;
}

int CustomPassManager::NotifyCameraPassThrough(unsigned id, const double* m1, const double* m2, double* out1,
                                               double* out2) const {
  const CustomPassCamera* const camera = GetCamera(id);
  // Without a camera out1 and out2 are left unwritten, unlike with a camera that has no callback.
  return camera ? camera->NotifyPassThrough(id, m1, m2, out1, out2) : 0;
}

void CustomPassManager::EndGroup() {
  _currentGroup.clear();
  // The passes of the group enter the sorted lists here; those added outside a group wait for
  // another call of Prepare.
  Prepare();
}

void CustomPassManager::Clean(const char* name) {
  // Leaves an empty group under the name. As the key stays, _CleanAll can call this while it walks
  // over the map.
  const Group group = std::exchange(_groups[name ? name : ""], {});
  for (const unsigned id : group.cameras) _cameras[id] = nullptr;
  for (const unsigned id : group.targets) _targets[id] = nullptr;
  for (const unsigned id : group.passes) DeletePass(id);
  _allocatedSkipFlags &= ~group.skipFlags;
}

void CustomPassManager::_CleanAll() {
  for (const auto& [name, group] : _groups) Clean(name.c_str());
  _targets.clear();
  _passes.clear();
  _cameras.clear();
  _groups.clear();
}

unsigned CustomPassManager::GenerateSkipFlag() {
  for (unsigned bit = 0; bit < _allocatedSkipFlags.size(); ++bit) {
    if (_allocatedSkipFlags[bit]) continue;
    _allocatedSkipFlags.set(bit);
    _groups[_currentGroup].skipFlags.set(bit);
    // With bits 0 and 1 taken, bit 2 is free and the answer is 3, as 0 must stay for no flag.
    return bit + 1;
  }
  return 0;
}

void CustomPassManager::EnableSkipFlag(const unsigned& flag, bool on) {
  // For 0 the subtraction would wrap around and set would throw.
  if (flag != 0) _enabledSkipFlags.set(flag - 1, on);
}

void CustomPassManager::DisableAllSkipFlags(const char* name) {
  // Null does nothing here, while Clean takes it for the group without a name. Unlike the index
  // operator, find adds no group for an unknown name.
  const auto group = name ? _groups.find(name) : _groups.end();
  if (group != _groups.end()) _enabledSkipFlags &= ~group->second.skipFlags;
}

void CustomPassManager::UpdateDefaultFormats(QORSupport& support, bool withStencil) {
  using Format = VKL::vTextureFormat;
  constexpr auto PlainColor = static_cast<Format::Type>(14);  // four bytes
  constexpr auto FloatRange = static_cast<QORVisHDRData::EMode>(3);
  constexpr int WideColorAlgo = 4;
  _depthFormat = withStencil ? Format::Depth24Stencil8 : Format::Depth16;
  l_QORSupport& letter = support.GetLetter();
  const QORVisInfiniteEnvironment* const environment = letter.GetResultInfEnv();
  if (!environment) return;
  const QORVisHDRData::EMode range = environment->GetHDRMode(true);
  const bool isWide = range == QORVisHDRData::HighDynamicRange || letter.IsAlgoActivated(WideColorAlgo);
  _colorFormat = range == FloatRange ? Format::RGBA32F : isWide ? Format::RGBA16F : PlainColor;
}

void CustomPassManager::Prepare() {
  for (auto& passes : _passesAtLocation) passes.clear();
  for (const auto& pass : _passes) {
    // The cast turns a negative location into a huge number, so one comparison guards both ends of
    // the array.
    if (pass && static_cast<size_t>(pass->GetLocation()) < _passesAtLocation.size())
      _passesAtLocation[pass->GetLocation()].push_back(pass.get());
  }
  // Stable, so that equal priorities keep the order of identifiers: priorities 5, 0, 5 for passes
  // 0, 1, 2 give the order 1, 0, 2.
  for (auto& passes : _passesAtLocation) std::ranges::stable_sort(passes, {}, &CustomPassDesc::GetPriority);
}

auto CustomPassManager::GetPassesAtLocation(CustomPassDesc::EPassLocation location) const
    -> const std::vector<const CustomPassDesc*>& {
  return _passesAtLocation.at(location);
}

bool CustomPassManager::NeedGenerate() const {
  return _structureChanged || Any(_passes, [](const CustomPassDesc& pass) {
           return pass.GetDirtyMode() == CustomPassDesc::NeedsGeneration;
         });
}

bool CustomPassManager::NeedUpdateParameters() const {
  // Also true for NeedsGeneration, but not for the mere addition or removal of a pass, which only
  // NeedGenerate reports.
  return Any(_passes,
             [](const CustomPassDesc& pass) { return pass.GetDirtyMode() != CustomPassDesc::Clean; });
}

bool CustomPassManager::NeedUpdateCamera() const {
  return Any(_cameras, &CustomPassCamera::IsInvalid);
}

bool CustomPassManager::IsNormalMapNeeded() const {
  return Any(_passes, &CustomPassDesc::IsNormalMapNeeded);
}

void CustomPassManager::ResetUpdate() {
  _structureChanged = false;
  for (const auto& pass : _passes) {
    if (pass) pass->ResetDirty();
  }
}

void CustomPassManager::ResetUpdateCamera() {
  for (const auto& camera : _cameras) {
    if (camera) camera->SetValid();
  }
}

// try_emplace keeps the number that a filter got first, and the size grows only with new ones: the
// values 7, 9, 7, 4 get the numbers 0, 1, 0, 2.
void CustomPassManager::UpdateCustomFiltersMap() {
  _customFilters.clear();
  for (const auto& pass : _passes) {
    if (!pass || pass->GetPassType() != CustomPassDesc::RenderSGPass) continue;
    for (const CustomPassFilter& filter : static_cast<CustomPassRenderSGDesc&>(*pass).GetCustomFilters())
      _customFilters.try_emplace(filter.Value(), static_cast<unsigned>(_customFilters.size()));
  }
}

bool CustomPassManager::ApplyCustomFilterOnRep(QORRep* rep, const CustomPassFilter& filter) {
  return ApplyCustomFiltersOnRep(rep, {filter});
}

bool CustomPassManager::ApplyCustomPassInfoOnRep(QORRep* rep, const std::vector<uint32_t>& ids) {
  std::vector<CustomPassFilter> filters;
  for (const uint32_t id : ids) filters.push_back(CustomPassFilter(id));
  return ApplyCustomFiltersOnRep(rep, filters);
}

bool CustomPassManager::RemoveAllCustomFiltersOnRep(QORRep* rep) {
  return ApplyCustomFiltersOnRep(rep, {});
}

// Null without one.
static QORCompCustomPassFilter* FindFilters(QORSGCompositeRing* ring) {
  QOROnStackBorrowPtr<QORCompCustomPassFilter> composite;
  if (ring) ring->BorrowViewFromTag(QORCompCustomPassFilter::Trait().GetTraitTag(), composite);
  return composite.Ptr();
}

bool CustomPassManager::ApplyCustomFiltersOnRep(QORRep* rep, const std::vector<CustomPassFilter>& filters) {
  constexpr uint32_t CustomPassFiltersProperty = 10;
  const QORSGCompositeRing::Ptr ring = QORSGGetRenderRing(rep, true);
  if (!ring) return true;
  // Added once; later calls find the composite and replace its list.
  if (!FindFilters(ring.Get()))
    ring->AddComposite(QORSGCompositeRing::CompositePtr(new QORCompCustomPassFilterImpl), QORRingAnnounce);
  FindFilters(ring.Get())->SetFilters(filters);
  // Told after the list is set, so that whoever answers the change reads the new filters.
  QORTellChange(*rep, {.kind = VisSGFeature_RenderProperties, .parameter = CustomPassFiltersProperty});
  return true;
}

const std::vector<CustomPassFilter>& CustomPassManager::GetRepCustomFilters(QORRep* rep) {
  // Never destroyed, so references to it stay good even while the program ends.
  static const auto& none = *new std::vector<CustomPassFilter>;
  QORCompCustomPassFilter* const composite = FindFilters(QORSGGetRenderRing(rep, false).Get());
  return composite ? composite->GetFilters() : none;
}
