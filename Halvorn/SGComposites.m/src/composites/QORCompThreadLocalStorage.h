#pragma once

#include <unordered_map>

#include "System/QORResourceLock.h"
#include "System/QORUnicodeString.h"
#include "composites/QORSGCompositeHost.h"

// Pointers that each thread keeps for itself, under names. A name keeps its place in every thread's storage
// for good, so names should be few.
class QOR_EXPORT QORCompThreadLocalStorage : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"37DE18E3-B631-4A08-BEF9-C11DFCBB87C8", QORTraitRawInfo::Manager};
  }

  virtual HRESULT SetData(const QORUnicodeString& name, void* value) = 0;
  // Null where this thread has set nothing.
  virtual void* GetData(const QORUnicodeString& name) = 0;
};

class QOR_EXPORT QORCompThreadLocalStorageDefaultImpl
    : public QORSGCompositeHost1<QORCompThreadLocalStorage, QORSGComposite> {
 public:
  HRESULT SetData(const QORUnicodeString& name, void* value) override;
  void* GetData(const QORUnicodeString& name) override;

 private:
  bool FindKey(const QORUnicodeString& name, int& key);

  QORResourceLock _lock;
  std::unordered_map<QORUnicodeString, int> _keys;
};
