#pragma once

#include <mutex>
#include <unordered_map>
#include <vector>

#include "System/QORSysWeakRef.h"

// What only few objects have, beside the objects themselves. Used by the object root and its adaptors alone.
struct QORObjectTable {
  struct Adaptor {
    IID iid;
    QORBaseUnknown* adaptor;
  };
  struct Record {
    QORSysWeakRef* self = nullptr;            // shared by all who watch the object
    QORSysWeakRef* extended = nullptr;        // the object that this one extends
    std::vector<Adaptor> adaptors;            // they hold the object, not the other way round
    std::vector<QORBaseUnknown*> extensions;  // data extensions, one reference on each
  };

  // Calls `change` with the object's record, made on demand. It runs under a lock: no calls to objects from
  // there.
  template <class F>
  static auto Change(const QORBaseUnknown* object, F&& change) {
    Shard& shard = ShardOf(object);
    const std::lock_guard lock(shard.mutex);
    object->m_flags.fetch_or(QORBaseUnknown::InTable, std::memory_order_relaxed);
    return change(shard.records[object]);
  }
  static bool Has(const QORBaseUnknown* object) {
    return object->m_flags.load(std::memory_order_relaxed) & QORBaseUnknown::InTable;
  }
  static void Forget(QORBaseUnknown* object);

  static bool AddRefIfAlive(QORBaseUnknown* object) { return object->AddRefIfAlive(); }

 private:
  struct Shard {
    std::mutex mutex;
    std::unordered_map<const QORBaseUnknown*, Record> records;
  };
  static Shard& ShardOf(const QORBaseUnknown* object);
};
