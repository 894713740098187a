#include "occurrence/VisSGMaterialUpdateSubscriber.h"

#include <set>
#include <unordered_map>

#include "System/QORCheck.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGPointerMap.h"
#include "occurrence/vCoalescentAllocator.h"

using Subscriber = VisSGMaterialUpdateSubscriber;

struct Subscriber::Impl {
  struct Use {
    VisSGOccurrenceObserver* observer;
    uint64_t count;
  };
  struct Slot {
    QORHandler<VisMaterialApplication> application;
    QORGraphicMaterial* watched = nullptr;
    std::vector<Use> uses;
  };
  // One callback for a material, however many applications have it.
  struct Subscription {
    QORHandler<QORGraphicMaterial> material;
    int callback;
    std::set<uint32_t> ids;
  };

  Slot* Find(uint32_t id) {
    return id - 1 < slots.size() && slots[id - 1].application ? &slots[id - 1] : nullptr;
  }

  AllocInjection::vCoalescentAllocator allocator;
  VisSGPointerMap<uint32_t> m_IdMap;
  std::vector<Slot> slots;  // by id - 1
  std::unordered_map<const void*, Subscription> subscriptions;
};

Subscriber::VisSGMaterialUpdateSubscriber(bool noSubscription)
    : m_Impl(new Impl), _subscribes(!noSubscription) {}

Subscriber::~VisSGMaterialUpdateSubscriber() {
  for (const auto& [key, subscription] : m_Impl->subscriptions)
    RemoveCallback(subscription.material, subscription.callback);
}

uint32_t Subscriber::AddRefMat(VisSGOccurrenceObserver& observer, VisMaterialApplication* iApplication) {
  if (!QORCheckPointer(iApplication)) return 0;
  uint32_t& id = m_Impl->m_IdMap[iApplication];
  if (id == 0) {
    id = m_Impl->allocator.Alloc(1) + 1;
    if (id > m_Impl->slots.size()) m_Impl->slots.resize(id);
    m_Impl->slots[id - 1].application = iApplication;
  }
  auto& uses = m_Impl->slots[id - 1].uses;
  const auto use = std::ranges::find(uses, &observer, &Impl::Use::observer);
  use == uses.end() ? uses.push_back({&observer, 1}) : void(++use->count);
  if (_subscribes) Watch(id, iApplication->GetGraphicMaterial());
  return id;
}

void Subscriber::Watch(uint32_t id, QORGraphicMaterial* material) {
  QORGraphicMaterial* const former = std::exchange(m_Impl->slots[id - 1].watched, material);
  if (former == material) return;
  if (former) {
    Impl::Subscription& subscription = m_Impl->subscriptions.at(former);
    subscription.ids.erase(id);
    if (subscription.ids.empty()) {
      RemoveCallback(former, subscription.callback);
      m_Impl->subscriptions.erase(former);
    }
  }
  if (!material) return;
  Impl::Subscription& subscription = m_Impl->subscriptions[material];
  if (subscription.ids.empty()) {
    subscription.material = material;
    subscription.callback = AddCallback(this, material, QORMaterialNotification::ClassName(),
                                        &Subscriber::OnMaterialUpdate, material);
  }
  subscription.ids.insert(id);
}

void Subscriber::ReleaseMat(VisSGOccurrenceObserver& observer, uint32_t id) {
  Impl::Slot* const slot = m_Impl->Find(id);
  if (id == 0 || !QORCheckPointer(slot)) return;
  const auto use = std::ranges::find(slot->uses, &observer, &Impl::Use::observer);
  if (!QORCheckTrue(use != slot->uses.end())) return;
  if (--use->count == 0) slot->uses.erase(use);
  if (!slot->uses.empty()) return;
  Watch(id, nullptr);
  m_Impl->m_IdMap.erase(slot->application.Get());
  m_Impl->allocator.Free(id - 1, 1);
  slot->application = nullptr;
}

void Subscriber::ReleaseMat(VisSGOccurrenceObserver& observer, VisMaterialApplication* iMat) {
  if (!QORCheckPointer(iMat)) return;
  const auto iter = m_Impl->m_IdMap.find(iMat);
  if (QORCheckTrue(iter != m_Impl->m_IdMap.end())) ReleaseMat(observer, iter->second);
}

void Subscriber::OnMaterialUpdate(const char*, void*, QORNotification*, void* material, int) {
  // Gathered first: a notifier may take or give back uses.
  std::vector<std::pair<VisSGOccurrenceObserver*, uint32_t>> users;
  for (const uint32_t id : m_Impl->subscriptions.at(material).ids) {
    for (const Impl::Use& use : m_Impl->slots[id - 1].uses) users.emplace_back(use.observer, id);
  }
  for (const auto& [observer, id] : users)
    observer->SendResourceUpdateNotification(VisSGFeature_Material, id, id + 1);
}

VisMaterialApplication* Subscriber::GetMaterialApplication(uint32_t id) const {
  const Impl::Slot* const slot = m_Impl->Find(id);
  return slot ? slot->application.Get() : nullptr;
}

QORGraphicMaterial* Subscriber::GetMaterial(uint32_t id) const {
  const VisMaterialApplication* const application = GetMaterialApplication(id);
  return application ? application->GetGraphicMaterial() : nullptr;
}

uint32_t Subscriber::GetMaxMaterialId() const {
  return static_cast<uint32_t>(m_Impl->slots.size());
}

uint64_t Subscriber::GetSize() const {
  return sizeof *this + sizeof(Impl) + m_Impl->slots.size() * (sizeof(Impl::Slot) + sizeof(Impl::Use)) +
         m_Impl->m_IdMap.bucket_count() * 3 * sizeof(void*);
}
