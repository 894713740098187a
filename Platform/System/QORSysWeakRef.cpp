/*
 * Gives out the one weak reference of an object, kept in its table record, and turns it back into
 * a counted pointer while the object lives.
 */
#include "System/QORSysWeakRef.h"

#include "System/QORObjectTable.h"

QORSysWeakRef* QORBaseUnknown::GetComponentWeakRef() const {
  return QORObjectTable::Change(this, [this](QORObjectTable::Record& record) {
    if (!record.self) record.self = new QORSysWeakRef(const_cast<QORBaseUnknown*>(this));
    // The count starts at 1 for the record itself, so the first caller makes it 2.
    record.self->AddRef();
    return record.self;
  });
}

QORBaseUnknown* QORSysWeakRef::GetComponent() {
  QORBaseUnknown* object;
  {
    const std::lock_guard lock(m_mutex);
    object = m_object.load(std::memory_order_relaxed);
    if (!object || !QORObjectTable::AddRefIfAlive(object)) return nullptr;
  }
  // Classes may do more in their AddRef than count: the reference that stays is taken there.
  object->AddRef();
  // Gives back the count from AddRefIfAlive, bypassing overrides that never saw it taken.
  object->QORBaseUnknown::Release();
  return object;
}

uint32_t QORSysWeakRef::AddRef() {
  return m_holders.fetch_add(1, std::memory_order_relaxed) + 1;
}

uint32_t QORSysWeakRef::Release() {
  const uint32_t holders = m_holders.fetch_sub(1, std::memory_order_acq_rel) - 1;
  if (holders == 0) delete this;
  return holders;
}

void QORSysWeakRef::Clear() {
  const std::lock_guard lock(m_mutex);
  m_object.store(nullptr, std::memory_order_release);
}
