/*
 * Spreads the records of objects over shards, each with its own lock, and dissolves a record in
 * Forget.
 */
#include "System/QORObjectTable.h"

#include <utility>

#include "System/QORStripes.h"

QORObjectTable::Shard& QORObjectTable::ShardOf(const QORBaseUnknown* object) {
  static auto& shards = *new QORStripes<Shard>;
  return shards[object];
}

void QORObjectTable::Forget(QORBaseUnknown* object) {
  // Filled under the lock but released after it: a Release can run code that comes back to the
  // table and wants the same shard.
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
