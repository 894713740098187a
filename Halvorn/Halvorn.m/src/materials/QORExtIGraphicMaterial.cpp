/*
 * Keeps a stack of material applications, each under a key, for the extended object, and answers
 * questions about the current material from its last entry. Adding and removing go through a
 * lookup by material, key and layer, and are framed by _RemoveCallbacks and _AddCallbacks, since a
 * change of order changes which materials are seen. Notifications of those materials arrive in
 * InterpreteMaterialNotification and leave through Dispatch as model events. The layer mode
 * decides whether a new application goes on top by itself or has to win against the present top; a
 * locked stack keeps its top when something is added.
 */
#include "materials/QORExtIGraphicMaterial.h"

#include <algorithm>

#include "Engine/QORModelEvents.h"
#include "System/QORHolder.h"
#include "System/QORTie.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"

QORImplementInterface(QORIGraphicMaterial, "{3B6F2C94-81D7-4E05-A3C8-5F19D0E47B62}");
QORImplementClass(QORExtIGraphicMaterial, QORBaseUnknown, QORMetaClass::DataExtension);

namespace {

// Given to applications that are added without a layer, and answered by GetTopLayer for an empty
// stack.
constexpr unsigned NoLayer = VisMaterialApplication::NoLayer;

// Connects the interface to the extension: each method hands its arguments to the method of the
// same name and keeps no state of its own. A method that the interface gains has to be forwarded
// here as well.
class TIEQORIGraphicMaterialQORExtIGraphicMaterial final
    : public QORTie<QORIGraphicMaterial, QORExtIGraphicMaterial> {
 public:
  using QORTie::QORTie;

  void AddGraphicMaterial(QORGraphicMaterial* material, int inheritance, QORString key) override {
    Implementation()->AddGraphicMaterial(material, inheritance, key);
  }
  void AddGraphicMaterialWithLayer(QORGraphicMaterial* material, int inheritance, QORString key,
                                   unsigned layer) override {
    Implementation()->AddGraphicMaterialWithLayer(material, inheritance, key, layer);
  }
  void AddMaterialApplication(const QORMaterialApplication& application, QORString key) override {
    Implementation()->AddMaterialApplication(application, key);
  }
  void SetGraphicMaterial(QORGraphicMaterial* material) override {
    Implementation()->SetGraphicMaterial(material);
  }
  void RemoveGraphicMaterial(QORGraphicMaterial* material, QORString key, int keep) override {
    Implementation()->RemoveGraphicMaterial(material, key, keep);
  }
  void RemoveGraphicMaterialWithLayer(QORGraphicMaterial* material, QORString key, unsigned layer,
                                      int keep) override {
    Implementation()->RemoveGraphicMaterialWithLayer(material, key, layer, keep);
  }
  void RemoveMaterialApplication(const QORMaterialApplication& application, QORString key) override {
    Implementation()->RemoveMaterialApplication(application, key);
  }
  void RemoveAll(QORString key, int keep) override { Implementation()->RemoveAll(key, keep); }
  QORGraphicMaterial* GetGraphicMaterial() const override { return Implementation()->GetGraphicMaterial(); }
  int GetInheritanceMode() const override { return Implementation()->GetInheritanceMode(); }
  unsigned GetTopLayer() const override { return Implementation()->GetTopLayer(); }
  void SetInheritanceMode(int mode, QORGraphicMaterial* material) override {
    Implementation()->SetInheritanceMode(mode, material);
  }
  unsigned char GetLayerMode() const override { return Implementation()->GetLayerMode(); }
  unsigned GetStackSize() const override { return Implementation()->GetStackSize(); }
  void GetElementsFromStack(const unsigned& index, QORMaterialApplication& application,
                            QORString& key) const override {
    Implementation()->GetElementsFromStack(index, application, key);
  }
  void Lock() override { Implementation()->Lock(); }
  void Unlock() override { Implementation()->Unlock(); }
};

}  // namespace

QORBaseUnknown* CreateTIEQORIGraphicMaterialQORExtIGraphicMaterial(QORBaseUnknown* object) {
  return QORCreateTie<TIEQORIGraphicMaterialQORExtIGraphicMaterial>(object);
}

// One element of the stack with its subscription. It is held by pointer, so reordering the stack
// moves the pointers and leaves the callback number with its application.
struct QORExtIGraphicMaterial::Entry {
  Entry(const QORMaterialApplication& application, const QORString& key)
      : application(application), key(key) {}
  // Also in a locked stack: the material may outlive the extension.
  ~Entry() { Unsubscribe(); }

  QORGraphicMaterial* GetMaterial() const { return application.GetGraphicMaterial(); }
  void Unsubscribe() {
    // The number is cleared as it is used, so a second call, such as the one from the destructor
    // after _RemoveCallbacks, does nothing. Zero means not subscribed.
    if (callback) RemoveCallback(GetMaterial(), std::exchange(callback, 0));
  }

  QORMaterialApplication application;
  const QORString key;
  int callback = 0;
};

QORExtIGraphicMaterial::QORExtIGraphicMaterial() = default;
QORExtIGraphicMaterial::~QORExtIGraphicMaterial() = default;

QORExtIGraphicMaterial::QORExtIGraphicMaterial(const QORExtIGraphicMaterial& source)
    : QORBaseUnknown(source) {
  *this = source;
}

QORExtIGraphicMaterial& QORExtIGraphicMaterial::operator=(const QORExtIGraphicMaterial& source) {
  if (this == &source) return *this;
  // Clearing destroys the entries, which ends their subscriptions even when this stack is locked.
  _stack.clear();
  for (const auto& entry : source._stack)
    _stack.push_back(std::make_unique<Entry>(entry->application, entry->key));
  _isLocked = source._isLocked;
  _layerMode = source._layerMode;
  // Has to come after the entries and the lock are copied, since it reads both.
  _AddCallbacks();
  return *this;
}

// Adding.

void QORExtIGraphicMaterial::AddGraphicMaterial(QORGraphicMaterial* material, int inheritance,
                                                QORString key) {
  InitMaterial(material, inheritance, key);
}

void QORExtIGraphicMaterial::AddGraphicMaterialWithLayer(QORGraphicMaterial* material, int inheritance,
                                                         QORString key, unsigned layer) {
  // The mode is switched on before adding, because InitMaterialApplication reads it to decide
  // about the top.
  SetLayerMode(1);
  InitMaterialWithLayer(material, inheritance, key, layer);
}

void QORExtIGraphicMaterial::AddMaterialApplication(const QORMaterialApplication& application,
                                                    QORString key) {
  SetLayerMode(1);
  InitMaterialApplication(application, key);
}

// Unlike the other adding methods this one also sends an event. The fixed key means that setting
// the same material again finds its old entry instead of adding another.
void QORExtIGraphicMaterial::SetGraphicMaterial(QORGraphicMaterial* material) {
  if (!material) return;
  InitMaterial(material, 0, "OldStuff");
  Dispatch(MaterialSet);
}

void QORExtIGraphicMaterial::InitMaterial(QORGraphicMaterial* material, int inheritance,
                                          const QORString& key) {
  InitMaterialWithLayer(material, inheritance, key, NoLayer);
}

void QORExtIGraphicMaterial::InitMaterialWithLayer(QORGraphicMaterial* material, int inheritance,
                                                   const QORString& key, unsigned layer) {
  InitMaterialApplication(QORMaterialApplication(material, inheritance, layer), key);
}

// All ways of adding end here. An application without a material is ignored, so entries in the
// stack have one, and GetTop()->GetGraphicMaterial() isn't null.
void QORExtIGraphicMaterial::InitMaterialApplication(const QORMaterialApplication& application,
                                                     const QORString& key) {
  if (!application.GetGraphicMaterial()) return;
  _RemoveCallbacks();
  // Without layers the latest application wins. With layers it must be above the present top, and
  // in a locked stack it never wins.
  const bool takesTop = !_isLocked && (!_layerMode || (GetTop() && application.IsAbove(*GetTop())));
  if (const auto same = Find(application, key); same == _stack.end()) {
    // What doesn't win goes directly below the top, not to a sorted place: adding c, which loses,
    // to a, b gives a, c, b. Only the top is kept in its proper place. An empty stack has no top
    // to go below, so the first entry goes to the end even when locked.
    _stack.insert(takesTop || _stack.empty() ? _stack.end() : _stack.end() - 1,
                  std::make_unique<Entry>(application, key));
  } else if (takesTop) {
    (*same)->application.SetMaterialInheritance(application.GetMaterialInheritance());
    // Brings the known entry to the top and keeps the order of the others: a, b, c with a added
    // again becomes b, c, a.
    std::rotate(same, same + 1, _stack.end());
  }
  _AddCallbacks();
}

// Removing.

void QORExtIGraphicMaterial::RemoveGraphicMaterial(QORGraphicMaterial* material, QORString key, int keep) {
  RemoveGraphicMaterialWithLayer(material, key, NoLayer, keep);
}

void QORExtIGraphicMaterial::RemoveGraphicMaterialWithLayer(QORGraphicMaterial* material, QORString key,
                                                            unsigned layer, int keep) {
  // With keep set the material gains a reference before its entry goes, so dropping the entry
  // can't bring its count to zero.
  if (material && keep) material->AddRef();
  // The inheritance of 1 is only a filler, as Find doesn't compare it.
  RemoveMaterialApplication(QORMaterialApplication(material, 1, layer), key);
}

void QORExtIGraphicMaterial::RemoveMaterialApplication(const QORMaterialApplication& application,
                                                       QORString key) {
  // Looked up before the callbacks are touched, so a request that matches nothing leaves the
  // subscriptions alone. Ending subscriptions doesn't alter the stack, so the iterator stays
  // valid.
  const auto same = Find(application, key);
  if (same == _stack.end()) return;
  _RemoveCallbacks();
  const bool wasOnTop = same + 1 == _stack.end();
  _stack.erase(same);
  // Below the top the entries aren't sorted, so in layer mode the successor has to be searched
  // for. If a, c, b remain and c is above both others, the stack becomes a, b, c. Without layers
  // the entry next below simply becomes the top.
  if (wasOnTop && _layerMode && !_stack.empty()) {
    auto best = _stack.begin();
    for (auto entry = best; entry != _stack.end(); ++entry)
      if ((*entry)->application.IsAbove((*best)->application)) best = entry;
    std::rotate(best, best + 1, _stack.end());
  }
  _AddCallbacks();
}

void QORExtIGraphicMaterial::RemoveAll(QORString key, int keep) {
  _RemoveCallbacks();
  // The references are taken in a pass of their own, before any entry is destroyed.
  for (const auto& entry : _stack)
    if (keep && entry->key == key) entry->GetMaterial()->AddRef();
  std::erase_if(_stack, [&](const auto& entry) { return entry->key == key; });
  _AddCallbacks();
}

// The stack.

const QORMaterialApplication* QORExtIGraphicMaterial::GetTop() const {
  return _stack.empty() ? nullptr : &_stack.back()->application;
}

QORExtIGraphicMaterial::Stack::iterator QORExtIGraphicMaterial::Find(
    const QORMaterialApplication& application, const QORString& key) {
  // The same material may be in the stack several times under other keys or layers. Inheritance
  // isn't part of the identity, which is why adding again can update it.
  return std::ranges::find_if(_stack, [&](const auto& entry) {
    return entry->GetMaterial() == application.GetGraphicMaterial() && entry->key == key &&
           entry->application.GetLayer() == application.GetLayer();
  });
}

int QORExtIGraphicMaterial::IsInStack(const QORGraphicMaterial* material) const {
  return std::ranges::find(_stack, material, &Entry::GetMaterial) != _stack.end();
}

QORGraphicMaterial* QORExtIGraphicMaterial::GetGraphicMaterial() const {
  return GetTop() ? GetTop()->GetGraphicMaterial() : nullptr;
}

int QORExtIGraphicMaterial::GetInheritanceMode() const {
  return GetTop() ? GetTop()->GetMaterialInheritance() : 0;
}

unsigned QORExtIGraphicMaterial::GetTopLayer() const {
  return GetTop() ? GetTop()->GetLayer() : NoLayer;
}

// With a material, changes every entry that has it, whatever its key or layer; with null, just the
// top one. No event is sent.
void QORExtIGraphicMaterial::SetInheritanceMode(int mode, QORGraphicMaterial* material) {
  for (const auto& entry : _stack)
    if (material ? entry->GetMaterial() == material : entry == _stack.back())
      entry->application.SetMaterialInheritance(mode);
}

unsigned char QORExtIGraphicMaterial::GetLayerMode() const {
  return _layerMode;
}

unsigned QORExtIGraphicMaterial::GetStackSize() const {
  return static_cast<unsigned>(_stack.size());
}

void QORExtIGraphicMaterial::GetElementsFromStack(const unsigned& index, QORMaterialApplication& application,
                                                  QORString& key) const {
  // Index 0 is the bottom. Beyond the end both outputs keep their values, so callers should check
  // GetStackSize first.
  if (index >= _stack.size()) return;
  application = _stack[index]->application;
  key = _stack[index]->key;
}

void QORExtIGraphicMaterial::Lock() {
  // Subscriptions stay as they are from here on, because _AddCallbacks and _RemoveCallbacks do
  // nothing while locked.
  _isLocked = true;
}

void QORExtIGraphicMaterial::Unlock() {
  _isLocked = false;
}

// Events.

void QORExtIGraphicMaterial::_AddCallbacks() {
  if (_isLocked) return;
  // Goes down from the top and stops after the first entry without a projector, which covers the
  // rest. With materials m0 and m1 below decals d2 and d3, it subscribes to d3, d2 and m1, but not
  // to m0.
  for (size_t i = _stack.size(); i-- > 0;) {
    Entry& entry = *_stack[i];
    // Overwrites the number, so an earlier subscription must have been ended by _RemoveCallbacks,
    // or it could no longer be removed.
    entry.callback = AddCallback(this, entry.GetMaterial(), QORMaterialNotification::ClassName(),
                                 &QORExtIGraphicMaterial::InterpreteMaterialNotification);
    if (!entry.application.GetVisuImpl()->GetDecalProjector()) return;
  }
}

void QORExtIGraphicMaterial::_RemoveCallbacks() {
  if (_isLocked) return;
  // Goes over the whole stack, as entries without a subscription are skipped by Unsubscribe.
  for (const auto& entry : _stack) entry->Unsubscribe();
}

void QORExtIGraphicMaterial::InterpreteMaterialNotification(const char*, void*, QORNotification* notification,
                                                            void*, int) {
  // The cast relies on _AddCallbacks subscribing to this class of notification alone. Types other
  // than the two named below are passed on as MaterialSet.
  const auto type = static_cast<QORMaterialNotification*>(notification)->GetMaterialNotificationType();
  Dispatch(type == QORMaterialChanged          ? MaterialChanged
           : type == QORMaterialMappingChanged ? MappingChanged
                                               : MaterialSet);
}

void QORExtIGraphicMaterial::Dispatch(Change change) {
  QORBaseUnknown* const object = GetImpl();
  void* found = nullptr;
  // An object that doesn't offer model events is simply not told.
  if (FAILED(object->QueryInterface(QORIModelEvents::ClassId(), &found))) return;
  const QORHolder<QORIModelEvents> events(static_cast<QORIModelEvents*>(found));
  const QORHolder<QORModifyAttribut> event(
      new QORModifyAttribut(object, this, QORIGraphicMaterial::ClassId(), change, {}));
  events->Dispatch(*event);
}
