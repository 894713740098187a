/*
 * Gives each material application a number, counts its uses by observer, and tells those observers
 * when its material or mapping operator changes. AddRefMat finds the number by the application's
 * address or takes a free slot, and ReleaseMat gives both back after the last use. Meanwhile Watch
 * keeps one callback per publisher, shared by the numbers that depend on it, and OnMaterialUpdate
 * goes from the publisher through those numbers to the observers in their slots. A number is its
 * index in the slots plus one, which leaves 0 for none.
 */
#include "occurrence/VisSGMaterialUpdateSubscriber.h"

#include <array>
#include <set>
#include <unordered_map>

#include "System/QORCheck.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMappingOperator.h"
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
    // Keys into the subscriptions, by place. They say what to unsubscribe from, even if the
    // application has since got another material.
    std::array<QOREventSubscriber*, 2> watched = {};  // the material, and the application's own operator
    std::vector<Use> uses;
  };
  // One callback for a material or an operator, however many applications have it.
  struct Subscription {
    QORHandler<QOREventSubscriber> publisher;
    int callback;
    std::set<uint32_t> ids;
  };

  // Null for a freed slot, and for 0 too: 0 - 1 wraps to 4294967295, which lies beyond the slots.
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
  // The callbacks carry this object's address, so none may outlive it.
  for (const auto& [key, subscription] : m_Impl->subscriptions)
    RemoveCallback(subscription.publisher, subscription.callback);
}

uint32_t Subscriber::AddRefMat(VisSGOccurrenceObserver& observer, VisMaterialApplication* iApplication) {
  if (!QORCheckPointer(iApplication)) return 0;
  uint32_t& id = m_Impl->m_IdMap[iApplication];
  // A new entry reads as 0, which is never given out as a number.
  if (id == 0) {
    // Index 4 of the allocator becomes number 5, kept in slots[4]; the slots grow to 5 if there
    // were fewer.
    id = m_Impl->allocator.Alloc(1) + 1;
    if (id > m_Impl->slots.size()) m_Impl->slots.resize(id);
    m_Impl->slots[id - 1].application = iApplication;
  }
  auto& uses = m_Impl->slots[id - 1].uses;
  const auto use = std::ranges::find(uses, &observer, &Impl::Use::observer);
  use == uses.end() ? uses.push_back({&observer, 1}) : void(++use->count);
  // Done at each use, not just the first, so that a material replaced in the meantime is picked
  // up. With the same publishers it changes nothing.
  if (_subscribes) Watch(id);
  return id;
}

void Subscriber::Watch(uint32_t id) {
  const VisMaterialApplication& application = *m_Impl->slots[id - 1].application;
  Watch(id, 0, application.GetGraphicMaterial());
  Watch(id, 1, application.GetExplicitMappingOperator(VisMaterialEnum::eUVSlot_Default));
}

// Moves one place of a slot to another publisher, or to none for null. The former loses its
// callback with its last number.
void Subscriber::Watch(uint32_t id, size_t place, QOREventSubscriber* publisher) {
  QOREventSubscriber* const former = std::exchange(m_Impl->slots[id - 1].watched[place], publisher);
  if (former == publisher) return;
  if (former) {
    Impl::Subscription& subscription = m_Impl->subscriptions.at(former);
    subscription.ids.erase(id);
    if (subscription.ids.empty()) {
      RemoveCallback(former, subscription.callback);
      m_Impl->subscriptions.erase(former);
    }
  }
  if (!publisher) return;
  Impl::Subscription& subscription = m_Impl->subscriptions[publisher];
  // Subscriptions without numbers are erased, so an empty set means that the entry was made just
  // now and has no callback yet.
  if (subscription.ids.empty()) {
    subscription.publisher = publisher;
    // The publisher is also passed as the callback's data: it is the key by which OnMaterialUpdate
    // finds the numbers.
    subscription.callback = AddCallback(this, publisher, QORMaterialNotification::ClassName(),
                                        &Subscriber::OnMaterialUpdate, publisher);
  }
  subscription.ids.insert(id);
}

void Subscriber::ReleaseMat(VisSGOccurrenceObserver& observer, uint32_t id) {
  Impl::Slot* const slot = m_Impl->Find(id);
  // 0 stands for no material and is passed over without a check; a number that isn't in use goes
  // through QORCheckPointer.
  if (id == 0 || !QORCheckPointer(slot)) return;
  const auto use = std::ranges::find(slot->uses, &observer, &Impl::Use::observer);
  if (!QORCheckTrue(use != slot->uses.end())) return;
  if (--use->count == 0) slot->uses.erase(use);
  // Other observers, or other uses by this one, still need the number.
  if (!slot->uses.empty()) return;
  for (const size_t place : {0, 1}) Watch(id, place, nullptr);
  // The address is the key of the map, so the entry must go before the slot lets go of the
  // application.
  m_Impl->m_IdMap.erase(slot->application.Get());
  m_Impl->allocator.Free(id - 1, 1);
  slot->application = nullptr;
}

void Subscriber::ReleaseMat(VisSGOccurrenceObserver& observer, VisMaterialApplication* iMat) {
  if (!QORCheckPointer(iMat)) return;
  const auto iter = m_Impl->m_IdMap.find(iMat);
  if (QORCheckTrue(iter != m_Impl->m_IdMap.end())) ReleaseMat(observer, iter->second);
}

void Subscriber::OnMaterialUpdate(const char*, void*, QORNotification*, void* publisher, int) {
  // Gathered first: a notifier may take or give back uses.
  std::vector<std::pair<VisSGOccurrenceObserver*, uint32_t>> users;
  // The entry is there, since it lives as long as the callback.
  for (const uint32_t id : m_Impl->subscriptions.at(publisher).ids) {
    for (const Impl::Use& use : m_Impl->slots[id - 1].uses) users.emplace_back(use.observer, id);
  }
  // The range is half-open: number 5 is sent as 5 to 6.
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

// The slots are reused but don't shrink, so this is the highest number reached so far.
uint32_t Subscriber::GetMaxMaterialId() const {
  return static_cast<uint32_t>(m_Impl->slots.size());
}

uint64_t Subscriber::GetSize() const {
  return sizeof *this + sizeof(Impl) + m_Impl->slots.size() * (sizeof(Impl::Slot) + sizeof(Impl::Use)) +
         m_Impl->m_IdMap.bucket_count() * 3 * sizeof(void*);
}
