/*
 * Holds what ties a material to geometry, chooses among several applications the one that shows,
 * and reports changes. A change is stored first and then goes to MaterialApplicationModified,
 * whose notification PassOn hands to the VisMaterialNotifDispatcher and to the application's own
 * subscribers. Notifications of the material and the projectors' operators enter through the same
 * PassOn once GetCallbackManager has made a manager, so code that swaps these publishers calls
 * Listen(false) before and Listen(true) after. Mapping getters read a shared default until a first
 * change makes an own VisMaterialMapping.
 */
#include "materials/VisMaterialApplication.h"

#include <algorithm>
#include <atomic>

#include "Engine/VisJSON.h"
#include "System/QORCallbackManager.h"
#include "System/QORCheck.h"
#include "base/QORVisualizationScheduler.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialIBLParameters.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialMapping.h"
#include "materials/VisMaterialNotifDispatcher.h"
#include "textures/IVisTexture.h"

QORImplementClass(VisMaterialApplication, QORVizBaseIUnknown);

// Subscribers tell it from the manager of a material by its class.
class VisMaterialApplicationCallbackManager final : public QORCallbackManager {
  QORDeclareClass;
};

QORImplementClass(VisMaterialApplicationCallbackManager, QORCallbackManager);

namespace {

// Null unless it holds a physically based material.
const VisMaterialHolder* AsFilledHolder(const QORGraphicMaterial* material) {
  if (!material || material->GetMatType() != REVisMaterial) return nullptr;
  // The type check above is what permits this cast, as static_cast checks nothing at run time. The
  // test for a held material matters too, because callers go on to use the performance material
  // without a check of their own.
  const auto* const holder = static_cast<const VisMaterialHolder*>(material);
  return holder->GetVisMaterial() ? holder : nullptr;
}

// Null for plain materials and empty holders, so two of these count as having the same model in
// SetGraphicMaterial.
const VisMaterialModel* GetDrawnModel(const QORGraphicMaterial* material) {
  const VisMaterialHolder* const holder = AsFilledHolder(material);
  return holder ? holder->GetPerformanceMaterial()->GetMaterialModel() : nullptr;
}

}  // namespace

VisMaterialApplication::VisMaterialApplication() {
  VisMaterialNotifDispatcher::GetInstance().MaterialApplicationCreated(this);
}

// The members have their defaults when the assignment runs, so Listen finds no callback manager
// and subscribes to nothing. A copy starts without subscribers.
VisMaterialApplication::VisMaterialApplication(const VisMaterialApplication& source)
    : QORVizBaseIUnknown(source) {
  *this = source;
}

// What handlers point to is shared with the source, while the mapping is copied in depth, so that
// later slot changes in one application leave the other alone. The target keeps its own callback
// manager and its own silence.
VisMaterialApplication& VisMaterialApplication::operator=(const VisMaterialApplication& source) {
  if (this == &source) return *this;
  // Must come while _material and _projectors still name the old publishers. After the assignment
  // Listen could no longer find them, and they would go on calling PassOn.
  Listen(false);
  _material = source._material;
  _projectors = source._projectors;
  Listen(true);
  _decal = source._decal;
  _iblParameters = source._iblParameters;
  _lightMap = source._lightMap;
  m_MappingInfo.reset(source.m_MappingInfo ? new VisMaterialMapping(*source.m_MappingInfo) : nullptr);
  _layer = source._layer;
  std::ranges::copy(source._uvTranslation, _uvTranslation);
  _uvRotation = source._uvRotation;
  _uvScale = source._uvScale;
  _uvSemantic = source._uvSemantic;
  _inheritance = source._inheritance;
  // Layer, inheritance, material and operators are equal by now, so IsMapped answers for the copy
  // as it does for the source.
  _mappedAs = source._mappedAs.load();
  _lightMapMode = source._lightMapMode;
  _decalAttached = source._decalAttached;
  _decalApplied = source._decalApplied;
  return *this;
}

VisMaterialApplication::~VisMaterialApplication() {
  VisMaterialNotifDispatcher::GetInstance().MaterialApplicationDeleted(this);
  // Publishers may outlive the application and would call PassOn on a dead object, so it
  // unsubscribes while it still holds them.
  Listen(false);
  if (_callbackManager) _callbackManager->Release();
}

uint32_t VisMaterialApplication::AddRef() {
  return ++std::atomic_ref(m_cRef);
}

// At zero the scheduler is asked first. If it answers true it has taken the object over, otherwise
// the object is deleted here. Either way it may be gone afterwards, which is why the count is set
// before and a literal 0 is returned.
uint32_t VisMaterialApplication::Release() {
  if (const uint32_t count = --std::atomic_ref(m_cRef)) return count;
  m_cRef = 1;  // as the base expects it at the end
  if (!QORVisualizationScheduler::DestroyMaterialApplication(this)) delete this;
  return 0;
}

// Sends only if the value differs, and after it is stored, so that listeners who ask back already
// see the new one.
template <class T>
void VisMaterialApplication::Change(T& member, T value) {
  if (std::exchange(member, value) != value) MaterialApplicationModified(QORMaterialChanged);
}

void VisMaterialApplication::SetGraphicMaterial(QORGraphicMaterial* material) {
  if (material == _material) return;
  // Slots are kept per parameter number, which means something only within one model. The
  // comparison needs the old material and therefore stands before the assignment. Replacing a
  // material by another with the same drawn model keeps the slots.
  if (m_MappingInfo && !m_MappingInfo->GetParameterUVSlots().empty() &&
      GetDrawnModel(material) != GetDrawnModel(_material))
    m_MappingInfo->ClearParameterUVSlots();
  Listen(false);
  _material = material;
  Listen(true);
  MaterialApplicationModified(QORMaterialChanged);
}

const VisMaterial* VisMaterialApplication::GetNonPerformanceMaterial() const {
  const VisMaterialHolder* const holder = AsFilledHolder(_material);
  return holder ? holder->GetVisMaterial() : nullptr;
}

const VisMaterial* VisMaterialApplication::GetPerformanceMaterial() const {
  const VisMaterialHolder* const holder = AsFilledHolder(_material);
  return holder ? holder->GetPerformanceMaterial() : nullptr;
}

void VisMaterialApplication::SetLayer(uint32_t layer) {
  Change(_layer, layer);
}

void VisMaterialApplication::SetInheritance(uint32_t inheritance) {
  // The mask keeps the two bits that Serialize and GetMappingState reserve for it, so 5 becomes 1.
  // The type is given explicitly because the member and the masked value would deduce different
  // ones.
  Change<uint8_t>(_inheritance, inheritance & 3);
}

// An inheritance of 0 never wins. Otherwise the layers decide if they differ: a new layer 3 beats
// a current 5. On equal layers below NoLayer the newcomer wins. From NoLayer on the inheritance
// decides: 2 wins, 1 wins only against 0, and 3 does not win.
bool VisMaterialApplication::DoesNewMaterialWin(uint32_t currentInheritance, uint32_t currentLayer,
                                                uint32_t newInheritance, uint32_t newLayer) {
  if (newInheritance == 0) return false;
  if (newLayer != currentLayer) return newLayer < currentLayer;
  return newLayer < NoLayer || newInheritance == 2 || (newInheritance == 1 && currentInheritance == 0);
}

void VisMaterialApplication::SetDecalProjector(const QORDecalProjector* projector, bool applied,
                                               bool attached) {
  // Clearing the flags before the comparison makes a second removal of the projector equal to the
  // stored state, so that it sends nothing.
  if (!projector) applied = attached = false;
  if (projector == _decal && applied == _decalApplied && attached == _decalAttached) return;
  _decal = projector;
  _decalApplied = applied;
  _decalAttached = attached;
  MaterialApplicationModified(QORMaterialChanged);
}

void VisMaterialApplication::SetIBLParameters(const QORMaterialIBLParameters* parameters) {
  if (parameters == _iblParameters) return;
  _iblParameters = parameters;
  MaterialApplicationModified(QORMaterialChanged);
}

// Sent as a mapping change, which MaterialApplicationModified also forwards to the subscribers of
// the material. There is no comparison, so setting the same texture again sends too.
void VisMaterialApplication::SetLightMapTexture(const IVisTexturePtr& texture) {
  _lightMap = texture;
  MaterialApplicationModified(QORMaterialMappingChanged);
}

bool VisMaterialApplication::SetLightMapMode(VisMaterialEnum::LightMapMode mode) {
  if (mode > VisMaterialEnum::eLightMapModeOn) return false;
  _lightMapMode = static_cast<uint8_t>(mode);
  MaterialApplicationModified(QORMaterialChanged);
  return true;
}

void VisMaterialApplication::SetUVTranslation(float u, float v) {
  if (u == _uvTranslation[0] && v == _uvTranslation[1]) return;
  _uvTranslation[0] = u, _uvTranslation[1] = v;
  MaterialApplicationModified(QORMaterialChanged);
}

void VisMaterialApplication::SetUVRotation(float rotation) {
  Change(_uvRotation, rotation);
}

void VisMaterialApplication::SetUVScale(float scale) {
  // A NaN fails this comparison as well and leaves the old scale; 0 is accepted.
  if (scale >= 0) Change(_uvScale, scale);
}

// The last entry of the list is the one on top, so the search runs backwards: with three entries
// it visits 2, 1 and 0, and with none it doesn't start. Entries that are null or have no
// implementation are passed over, as are decals.
static VisMaterialApplication* FindOnTop(const list<QORMaterialApplication>& applications, auto isWanted) {
  for (int i = applications.Size(); i-- > 0;) {
    VisMaterialApplication* const each = applications[i] ? applications[i]->GetVisuImpl() : nullptr;
    if (each && !each->GetDecalProjector() && isWanted(*each)) return each;
  }
  return nullptr;
}

VisMaterialApplication* VisMaterialApplication::ChooseForRep(
    const list<QORMaterialApplication>& applications) {
  // The first pass looks past applications without a material. If A has one and B on top of it has
  // none, A is chosen; if neither has one, the second pass gives B.
  VisMaterialApplication* const shown = FindOnTop(
      applications, [](const VisMaterialApplication& each) { return each.GetGraphicMaterial() != nullptr; });
  return shown ? shown : FindOnTop(applications, [](const VisMaterialApplication&) { return true; });
}

std::vector<QORHandler<VisMaterialApplication>> VisMaterialApplication::ListDecalsOfFace(
    const list<QORMaterialApplication>& applications) {
  std::vector<QORHandler<VisMaterialApplication>> decals;
  for (int i = applications.Size(); i-- > 0;) {
    VisMaterialApplication* const each = applications[i]->GetVisuImpl();
    if (!each->GetDecalProjector() || !each->IsDecalApplied()) continue;
    const VisMaterialApplication* const own = ChooseForRep(applications);
    // Only a lower layer of the face's own material hides a decal. With the own material on layer
    // 2, a decal on layer 3 is left out and one on layer 2 is listed.
    const bool isCovered = own && own->GetGraphicMaterial() && own->GetLayer() < each->GetLayer();
    if (!isCovered) decals.emplace_back(each);
  }
  return decals;
}

VisMaterialApplication* VisMaterialApplication::FindLightMap(
    const list<QORMaterialApplication>& applications) {
  return FindOnTop(applications,
                   [](const VisMaterialApplication& each) { return each.GetLightMapTexture() != nullptr; });
}

bool VisMaterialApplication::MovesTextures() const {
  return _uvTranslation[0] != 0 || _uvTranslation[1] != 0 || _uvRotation != 0 || _uvScale != 1;
}

// Mappings.

const VisMaterialMapping& VisMaterialApplication::_GetMapping() const {
  return m_MappingInfo ? *m_MappingInfo : VisMaterialMapping::GetDefault();
}

// Makes the own mapping on demand. Call it only for a real change: from then on
// _IsDefaultMappingInfo is false, and streams and summaries show that.
VisMaterialMapping& VisMaterialApplication::GetOwnMapping() {
  if (!m_MappingInfo) m_MappingInfo = std::make_unique<VisMaterialMapping>();
  return *m_MappingInfo;
}

int VisMaterialApplication::AddMapping(const VisMappingOperatorInfo& info, int index) {
  // An index that isn't there leads to a search for an equal mapping, so that the same one isn't
  // stored twice, and a match in the shared default avoids an own copy. Appending sends nothing;
  // SetMappingOnUVSlot does so when a slot turns to the new mapping.
  if (!_GetMapping().Has(index)) {
    const int id = _GetMapping().FindMapping(info);
    return id != VisMaterialMapping::InvalidMappingID ? id : GetOwnMapping().AddMapping(info);
  }
  GetOwnMapping().UpdateMapping(index, info);
  MaterialApplicationModified(QORMaterialMappingChanged);
  return index;
}

const VisMappingOperatorInfo& VisMaterialApplication::GetMapping(int id) const {
  return _GetMapping().GetMapping(id);
}

int VisMaterialApplication::GetNumberOfMappings() const {
  return _GetMapping().GetNumberOfMappings();
}

int VisMaterialApplication::GetMappingOnUVSlot(UVSlot slot) const {
  return _GetMapping().GetMappingOnUVSlot(slot);
}

bool VisMaterialApplication::IsProjected() const {
  if (!_material) return false;
  // A physical holder decides by its own mapping operator alone. For other materials either the
  // mapping function of the material or the implicit operator on the default slot is enough; a
  // negative index means that no mapping can be looked up there.
  if (const auto* const holder = dynamic_cast<const QORPhysicalMaterialHolder*>(_material.Get()))
    return holder->GetMaterial() &&
           holder->GetMaterial()->GetMappingOperator() != KLT::MappingOperator::eNone;
  const int mapping = GetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default);
  return _material->GetMappingFunction() != QORNoMapping ||
         (mapping >= 0 && GetMapping(mapping).m_ImplicitMOP != VisMaterialEnum::eMappingNone);
}

void VisMaterialApplication::SetMappingOnUVSlot(UVSlot slot, int id) {
  // Testing for equality before GetOwnMapping keeps an application on the shared default when
  // nothing would change.
  if (!VisMaterialMapping::IsSlot(slot) || GetMappingOnUVSlot(slot) == id) return;
  GetOwnMapping().SetMappingOnUVSlot(slot, id);
  MaterialApplicationModified(QORMaterialMappingChanged);
}

void VisMaterialApplication::ResetMappingOnUVSlot(UVSlot slot) {
  // Without an own mapping the slots already are at their defaults.
  if (m_MappingInfo) SetMappingOnUVSlot(slot, m_MappingInfo->GetStandardMapping(slot));
}

void VisMaterialApplication::SetParameterUVSlot(int parameter, UVSlot iSlot) {
  // An unset parameter reads as the default slot, so setting it to that slot ends here and makes
  // no own mapping.
  if (!QORCheckTrue(iSlot >= VisMaterialEnum::eUVSlot_None && iSlot < VisMaterialEnum::NB_UV_SLOTS) ||
      GetParameterUVSlot(parameter) == iSlot)
    return;
  GetOwnMapping().SetParameterUVSlot(parameter, iSlot);
  MaterialApplicationModified(QORMaterialMappingChanged);
}

VisMaterialEnum::UVSlot VisMaterialApplication::GetParameterUVSlot(int parameter, bool) const {
  const auto& slots = _GetMapping().GetParameterUVSlots();
  const auto found = slots.find(parameter);
  return found != slots.end() ? found->second : VisMaterialEnum::eUVSlot_Default;
}

std::vector<int> VisMaterialApplication::GetParameterListWithModifiedUVSlot(bool) const {
  std::vector<int> parameters;
  for (const auto& [parameter, slot] : _GetMapping().GetParameterUVSlots()) parameters.push_back(parameter);
  return parameters;
}

HRESULT VisMaterialApplication::AddTCProjector(const VisTCProjector& iProjector, int) {
  if (!QORCheckTrue(iProjector.GetName().GetLengthInChar() > 0)) return E_INVALIDARG;
  const auto old = std::ranges::find(_projectors, iProjector.GetName(), &VisTCProjector::GetName);
  const bool replaces = old != _projectors.end();
  // The same name with the same operator changes nothing, so nothing is sent, though the answer is
  // S_FALSE as for a replacement.
  if (replaces && old->GetApplicativeMOP() == iProjector.GetApplicativeMOP()) return S_FALSE;
  // The operator about to be replaced must lose its subscription while the projector still refers
  // to it.
  Listen(false);
  if (replaces)
    *old = iProjector;
  else
    _projectors.push_back(iProjector);
  Listen(true);
  MaterialApplicationModified(QORMaterialMappingChanged);
  return replaces ? S_FALSE : S_OK;
}

const VisTCProjector& VisMaterialApplication::GetTCProjector(const QORUnicodeString& name) const {
  // Allocated once and never freed, so the reference handed out stays valid even while the program
  // ends.
  static const auto& none = *new VisTCProjector;
  const auto found = std::ranges::find(_projectors, name, &VisTCProjector::GetName);
  return found != _projectors.end() ? *found : none;
}

// Goes from the slot to its mapping, from there to the name m_TCName, and by that name to a
// projector. If no projector has the name, the empty one gives null.
QORMappingOperator* VisMaterialApplication::GetExplicitMappingOperator(UVSlot slot) const {
  return GetTCProjector(GetMapping(GetMappingOnUVSlot(slot)).m_TCName).GetApplicativeMOP();
}

QORMappingOperator* VisMaterialApplication::FindMappingOperator() const {
  QORMappingOperator* const own =
      _projectors.empty() ? nullptr : GetExplicitMappingOperator(VisMaterialEnum::eUVSlot_Default);
  return own || !_material ? own : _material->GetMappingOperator();
}

// Packs into one number what decides about computed coordinates: the lowest bit tells whether
// there is a material, then come inheritance and layer, and above them the operator's state. Layer
// 5 with inheritance 1 gives rank 21, and with a material but no operator the result is 42 ^ 1 =
// 43. A new application has NoLayer and so a state other than 0, which is why the initial
// _mappedAs of 0 reads as not mapped.
uint64_t VisMaterialApplication::GetMappingState() const {
  const QORMappingOperator* const mapping = FindMappingOperator();
  const uint64_t state = mapping ? mapping->GetState() : 0, rank = uint64_t{_layer} << 2 | _inheritance;
  return state << 34 ^ rank << 1 ^ (_material ? 1 : 0);
}

// Descriptions.

HRESULT VisMaterialApplication::Serialize(QORUnicodeString& text) const {
  // Inheritance takes the values 0 to 3, so the flags begin at 4. Inheritance 1 with an applied
  // decal and light map mode 1 gives 1 + 8 + 16 = 25.
  constexpr uint32_t DecalAttached = 4, DecalApplied = 8, LightMapModeOn = 16;
  VisJSONValue json(VisJSONValue::recordKind);
  json["class"] = "VisMaterialApplication";
  json["hasDecal"] = _decal.Get() != nullptr;
  json["hasLightmap"] = _lightMap != nullptr;
  json["hasDefaultMapping"] = _IsDefaultMappingInfo();
  json["layer"] = _layer;
  json["flags"] = _inheritance | _decalAttached * DecalAttached | _decalApplied * DecalApplied |
                  _lightMapMode * LightMapModeOn;
  // Any material gets an entry, which stays an empty value unless a filled holder describes itself
  // in it. Without a material the key is absent.
  if (_material) json["material"] = VisJSONValue();
  if (const VisMaterialHolder* const holder = AsFilledHolder(_material)) holder->Serialize(json["material"]);
  text = VisCompactJSONWriter::Write(json).c_str();
  return S_OK;
}

HRESULT VisMaterialApplication::CompareSerialization(const VisMaterialApplication& other, int& result) const {
  QORUnicodeString own, others;
  Serialize(own);
  other.Serialize(others);
  result = (own > others) - (own < others);
  return S_OK;
}

uint32_t VisMaterialApplication::GetSizeInBytes(bool includeOwn) const {
  constexpr uint32_t Own = 128, Projector = 16, Operator = 40;
  uint32_t size = (includeOwn ? Own : 0) + VisMaterialMapping::GetDefault().GetSizeInBytes(includeOwn);
  // A projector whose name takes 4 bytes and that has an operator adds 16 + 4 + 40 = 60.
  for (const VisTCProjector& projector : _projectors)
    size +=
        Projector + projector.GetName().GetLengthInByte() + (projector.GetApplicativeMOP() ? Operator : 0);
  return size + (m_MappingInfo ? m_MappingInfo->GetSizeInBytes(includeOwn) : 0);
}

// Notifications.

QORCallbackManager* VisMaterialApplication::GetCallbackManager() {
  // The pointer has to be set before Listen(true), which returns at once without a manager. Until
  // this first call the material and operators aren't subscribed to, and their changes don't reach
  // PassOn.
  if (!_callbackManager) {
    _callbackManager = new VisMaterialApplicationCallbackManager;
    Listen(true);
  }
  return _callbackManager;
}

// To the material and the operators, once somebody may listen to the application.
void VisMaterialApplication::Listen(bool on) {
  if (!_callbackManager) return;
  const auto listenTo = [&](QOREventSubscriber* publisher) {
    RemoveSubscriberCallbacks(this, publisher);  // an operator may serve several projectors
    if (on)
      AddCallback(this, publisher, QORMaterialNotification::ClassName(), &VisMaterialApplication::PassOn);
  };
  listenTo(_material);
  for (const VisTCProjector& projector : _projectors) listenTo(projector.GetApplicativeMOP());
}

// Serves both as the callback for the publishers and as the way out for own changes. The
// dispatcher hears of a change even if the application has no subscribers.
void VisMaterialApplication::PassOn(const char*, void*, QORNotification* notification, void*, int) {
  VisMaterialNotifDispatcher::GetInstance().MaterialApplicationUpdated(this, notification);
  if (_callbackManager) _callbackManager->DispatchCallbacks(nullptr, notification, this);
}

void VisMaterialApplication::MaterialApplicationModified(QORMaterialNotificationType type) {
  if (_isSilent) return;
  QORMaterialNotification notification(type);
  PassOn(nullptr, this, &notification, nullptr, 0);
  // Some listen to materials only, and must know where the texture lies.
  if (type != QORMaterialMappingChanged || !_material) return;
  // A material without a callback manager has nobody to tell, and none is made for it here.
  if (QORCallbackManager* const manager = _material->GetExistingCallbackManager()) {
    VisMaterialNotifDispatcher::GetInstance().MaterialApplicationUpdated(this, &notification);
    manager->DispatchCallbacks(nullptr, &notification, this);
  }
}
