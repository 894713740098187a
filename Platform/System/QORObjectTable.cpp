#include "System/QORObjectTable.h"

#include <utility>

QORObjectTable::Shard& QORObjectTable::ShardOf(const QORBaseUnknown* object) {
  constexpr size_t count = 64;
  static Shard* const shards = new Shard[count];  // objects die until the very end of the process
  return shards[reinterpret_cast<uintptr_t>(object) / 64 % count];
}

void QORObjectTable::Forget(QORBaseUnknown* object) {
  Record record;
  {
    Shard& shard = ShardOf(object);
    const std::lock_guard lock(shard.mutex);
    object->m_flags.fetch_and(~QORBaseUnknown::InTable, std::memory_order_relaxed);
    if (const auto it = shard.records.find(object); it != shard.records.end()) {
      record = std::move(it->second);
      shard.records.erase(it);
    }
  }
  if (record.self) {
    record.self->Clear();
    record.self->Release();
  }
  if (record.extended) record.extended->Release();
  for (QORBaseUnknown* extension : record.extensions) extension->Release();
}
